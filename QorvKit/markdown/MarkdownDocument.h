// The structure of a Markdown text: which kind each line is, what lies in which quote or list, and where the marks
// of emphasis, links and the like stand. It is made anew from the whole text after every key, so it is flat: a few
// lists, no string for a line or a span.
//
// All positions are UTF-16 units counted in the whole text. The document keeps no copy of the text: functions
// that answer with words take it again, the same text that was parsed. Any text gives a document, on any thread.

#pragma once

#include "diff/TextPosition.h"

#include <QHash>
#include <QMap>
#include <QString>
#include <QStringList>

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace qorv {

class MarkdownDocument {
   public:
    enum class Kind : uchar {
        paragraph, blank,
        heading,                                       // "# …", and the lines above an underline of "===" or "---"
        setextUnderline, thematicBreak,
        fenceOpen, code, fenceClose,                   // of all code blocks: see CodeBlock
        tableHeader, tableDelimiter, tableRow,
        html, footnote,                                // the first line of one: see noteLines
        definition,                                    // of a link: [label]: address
    };
    struct Line {
        Range range;                                   // without its line end
        int contentStart = 0;                          // of the text of a heading, footnote or code; else the first non-blank
        int contentEnd = 0;                            // of a heading's text, before the closing "#"; else the line's end
        int index = 0;                                 // of the code block, table or HTML block (these count from 0, too)
        int row = 0;                                   // in its table; the header's is 0
        int firstPrefix = 0;                           // use prefixes()
        int quoteDepth = 0, listDepth = 0;             // also those that a paragraph's later line has without their marks
        Kind kind = Kind::paragraph;
        uchar level = 0;                               // of a heading and its underline, 1 to 6
    };

    // What stands in front of a line's own content, the outermost first and without gaps.
    struct Prefix {
        enum class Kind : uchar {
            quote,                                     // "> "
            item,                                      // "- ", "12. ", "- [x] "
            indent,                                    // the blanks by which a later line belongs to an item or footnote
        };
        Range range;
        Range marker = {};                             // of an item: the bullet, or the number with its "." or ")"
        int number = 0;
        int box = -1;                                  // where a task's "[ ]" begins; -1: no task
        Kind kind = Kind::quote;
        bool isOrdered = false, isChecked = false;
    };

    // An opening mark lies from start to contentStart, a closing one from contentEnd to end; either may be empty.
    // In quotes and lists the content holds the prefixes of its later lines: see joinedText.
    struct Span {
        enum class Style : uchar { emphasis, strong, strike, code, link, image, autolink, html, escape, footnote, math };
        int start = 0, contentStart = 0, contentEnd = 0, end = 0;
        int link = -1;                                 // use url() and title()
        Style style = Style::emphasis;
    };

    struct CodeBlock {
        enum class Flavor : uchar { fenced, indented, frontMatter, math };
        Range lines;                                   // of line numbers, the fences with them
        Range info = {};                               // what stands behind the opening fence
        Flavor flavor = Flavor::fenced;
        bool isClosed = false;
        // The first word of `info` in lower case; "yaml" of front matter, "latex" of formulas.
        QString language(QStringView text) const;
    };
    enum class Alignment : uchar { none, left, center, right };
    struct Table {
        Range lines;                                   // of line numbers: header, delimiter, rows
        int columns = 0;
        int firstAlignment = 0, firstRow = 0;          // use alignments() and cells()
        int rows() const { return lines.length() - 1; }   // with the header, which is row 0
    };
    struct Heading {
        int line = 0;                                  // the first of several above an underline
        int level = 1;
        Range text;                                    // may be empty
    };

    MarkdownDocument() : MarkdownDocument(QStringView()) {}
    explicit MarkdownDocument(QStringView text);
    // Another into the same memory: to get it anew takes as long as to read. `writtenLine`: an empty item below a paragraph is
    // one there, though without words the notation takes its mark for text, or makes a heading of the paragraph.
    void read(QStringView text, int writtenLine = -1);

    std::vector<Line> lines;                           // never empty; a text that ends with a line feed has an empty last line
    std::vector<Span> spans;                           // by their start, an outer one before its inner ones
    std::vector<CodeBlock> codeBlocks;
    std::vector<Table> tables;
    std::vector<Heading> headings;

    std::span<const Prefix> prefixes(int line) const;
    int prefixEnd(int line) const;                     // where the line's own part begins, with its indentation
    std::span<const Alignment> alignments(const Table&) const;                 // one for each column
    std::span<const Range> cells(const Table&, int row) const;                 // without outer blanks; as many as the row has
    QStringView url(const Span&) const;                // of links, pictures and bare addresses; else empty
    QStringView title(const Span&) const;

    int lineIndex(int offset) const;                   // a line end belongs to the line before it
    int firstSpan(int offset) const;                   // the first that begins there or later

   private:
    friend class MarkdownBlocks;
    friend class MarkdownSpans;
    struct Link { Range url, title; };                 // in `addresses`
    int addLink(QStringView url, QStringView title);   // as written, with their escapes
    int addAddress(QStringView scheme, QStringView address);
    std::vector<Prefix> allPrefixes;
    std::vector<Alignment> allAlignments;
    std::vector<Range> allCells;
    std::vector<int> rowStarts;                        // of each table row in allCells
    std::vector<Link> links;                           // one for each address; uses of a definition share it
    std::u16string addresses;
};

// The footnote that begins on a line, with all that belongs to it but the blank lines at its end.
Range noteLines(const MarkdownDocument&, int line);

// The text of a range over several lines without the prefixes of the later ones.
QString joinedText(const MarkdownDocument&, QStringView text, Range);

// The first line of a quote that is an alert: "> [!NOTE]".
struct AlertTitle {
    Range words;                                       // without the brackets
    bool isWarning = false;
};
std::optional<AlertTitle> alertTitle(const MarkdownDocument&, QStringView text, int line);
// Whether the next line of text belongs to the same paragraph.
bool goesOnBelow(const MarkdownDocument&, int line);

// "$$ … $$" is large wherever it stands; with a line of a paragraph for itself it stands in the middle, as one between two "$$".
inline bool isLargeFormula(QStringView text, const MarkdownDocument::Span& span) { return text[span.start + 1] == u'$'; }
bool isFormulaLine(const MarkdownDocument&, QStringView text, const MarkdownDocument::Span&);

// Each paragraph, heading, footnote and table cell that a range touches.
std::vector<Range> runningTexts(const MarkdownDocument&, Range);

// What a reader sees of a range: no marks, no tags, each white space one blank. `places`: of each of its units in the text.
struct PlainText {
    QString words;
    std::vector<Range> places;
};
PlainText plainTextWithPlaces(const MarkdownDocument&, QStringView text, Range);
QString plainText(const MarkdownDocument&, QStringView text, Range);

QString markdownSlug(QStringView);                     // "Über uns!" is "über-uns"
// What links call each heading, no two the same: by the place where its line begins, or its tag in the author's own HTML.
QMap<int, QString> headingAnchors(const MarkdownDocument&, QStringView text);
// A picture beside the words, such as a badge, is no part of it.
QString headingTitle(const MarkdownDocument&, QStringView text, const MarkdownDocument::Heading&);
QString documentTitle(const MarkdownDocument&, QStringView text);              // of its first heading; empty: it has none

struct HtmlTag {
    QString name;                                      // in lower case; "!--" of a comment
    bool isClosing = false, isSelfClosing = false;
    QHash<QString, QString> attributes;                // by names in lower case; without a value: empty
};
std::optional<HtmlTag> htmlTag(const MarkdownDocument&, QStringView text, const MarkdownDocument::Span&);

}  // namespace qorv
