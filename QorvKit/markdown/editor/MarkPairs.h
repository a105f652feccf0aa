// The marks of a stretch of text, in pairs, and which of its units are letters that somebody sees. Where the source shows, marks
// are letters like any other.

#pragma once

#include "markdown/MarkdownDocument.h"

#include <optional>
#include <vector>

namespace qorv {

struct MarkPair {
    Range open, close;                             // one of them may be empty
    MarkdownDocument::Span::Style style;
    Range all() const { return {open.from, close.to}; }
    Range words() const { return {open.to, close.from}; }
    bool isLook() const;                           // bold, italic and the like: without it the words say the same
};

class MarkedText {
   public:
    // With all paragraphs that the range touches. `selection`: it shows the source around it; none: no mark is shown.
    MarkedText(const MarkdownDocument& document, QStringView text, const Range& touched, std::optional<Range> selection = {});

    Range range;
    std::vector<MarkPair> pairs;                   // by their start, an outer one before its inner ones

    bool isMark(int at) const { return kindAt(at) == Kind::mark; }
    bool isWord(int at) const;                     // a letter that leaves a trace on paper
    bool hasWords(const Range& within) const;
    // What is seen as one: a picture, a note's number, a character written by its name. Else a character.
    Range letterAt(int at) const;
    const MarkPair* pairAt(int at) const;          // to which the mark there belongs
    // An address, or what else shows only while somebody works in it: it is edited like any text.
    std::optional<Range> sourceAt(int caret) const;

   private:
    enum class Kind : uchar { letter, mark };
    Kind kindAt(int at) const { return range.contains(at) ? kinds[size_t(at - range.from)] : Kind::letter; }
    void fill(const Range& marks);
    bool showsSource(const MarkdownDocument::Span& span) const;

    QStringView text;
    const std::optional<Range> selection;
    bool isInLine = false, isInTable = false;      // the selection
    std::vector<Kind> kinds;                       // of each unit
    std::vector<Range> wholes, sources;
};

}  // namespace qorv
