// The first pass over a Markdown text: which quotes and list items each line continues or opens, and to which block
// it belongs. What holds words goes into `runs`, in which MarkdownSpans then looks for emphasis, links and the like.

#pragma once

#include "markdown/MarkdownDocument.h"

namespace qorv {

namespace markers { struct Definition; }

class MarkdownBlocks {
   public:
    MarkdownBlocks(QStringView text, MarkdownDocument& document, int writtenLine);         // reads all of it

    // The text of a paragraph, heading, cell, footnote or HTML block: its segments up to those of the next run.
    struct Run { int firstSegment = 0; bool isHtml = false; };
    std::vector<Run> runs;
    std::vector<Range> segments;                       // mostly one for each line
    QHash<QString, int> definitions;                   // by labelKey: the number in MarkdownDocument::links

   private:
    using Kind = MarkdownDocument::Kind;
    using Prefix = MarkdownDocument::Prefix;
    struct Container {                                 // a quote, an item, or a footnote, which is like an item without a bullet
        int indent;                                    // columns from where its part of a line begins to the item's text
        bool isQuote = false;
    };

    // The block that the next line may go on with. Whatever opens or closes a container closes it first.
    struct Leaf {
        enum class Kind : uchar { none, paragraph, fenced, indented, formula, table, html } kind = Kind::none;
        int index = 0;                                 // of the code block, table or HTML block; of a paragraph its first line
        int firstSegment = 0;                          // of a paragraph
        char16_t fence = 0;
        int length = 0, indent = 0;                    // of the fence
        QStringView htmlEnd = {};                      // empty: a blank line
    };

    int readFrontMatter();
    void readLine();
    int matchContainers();
    void indent(int item);
    bool continuesLazily();
    bool continuesLeaf();
    void openContainers();
    void openQuote();
    bool openItem();
    void readLeaf();
    bool openBlock();
    bool isLinkOrNote() const;
    bool openLinkOrNote();
    std::optional<markers::Definition> readDefinition();
    bool underline();
    bool openTable();
    bool startsBlock() const;
    bool formulaCloses();
    void addRow(int at, int end);
    void closeLeaf();

    Range rawLine(int from) const;
    int afterLine(Range line) const;
    void moveTo(int position, int columnThere);
    void consume(int columns);
    int indentation() const { return contentColumn - column; }
    bool isBlank() const { return content == line.to; }
    bool isBreak();
    void addPrefix(Prefix);
    MarkdownDocument::Line& addLine(Kind, int contentStart, int index = 0);
    void addCode(MarkdownDocument::CodeBlock::Flavor, Range info = {});
    void addRun(Range segment, bool isHtml = false);

    const char16_t* text;
    int size;
    const int writtenLine;
    MarkdownDocument& document;
    std::vector<Container> open;
    std::vector<int> openQuotes, openNotes;            // their places in `open`
    Leaf leaf;
    int htmlBlocks = 0;
    int codeBlanks = 0;                                // blank lines at the end of indented code: they belong to it if it goes on

    // The line that is being read, the place in it and the next unit that is not blank. Measured once for all containers.
    Range line;
    int number = 0;
    int place = 0, column = 0;
    int content = 0, contentColumn = 0;
    int firstPrefix = 0, quoteDepth = 0, listDepth = 0;
    int breakFailedAt = -1;                            // a unit that prevents thematic breaks before it

    int definitionEnd = 0;                             // where one ends that goes on over several lines
    int formulaEnd = -1;                               // the last line with "$$" that was looked for
    int soughtLine = 0, soughtFrom = 0;                // where that search goes on
};

}  // namespace qorv
