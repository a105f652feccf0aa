// The marks of some paragraphs, in pairs, and which characters are visible letters. Where the source shows, marks are letters
// like any other, unless more than a part of one is selected.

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
    // Looks at all paragraphs that `touched` touches. `selection`: the source shows around it. None: all marks are hidden.
    MarkedText(const MarkdownDocument& document, QStringView text, const Range& touched, std::optional<Range> selection = {});

    Range range;
    std::vector<MarkPair> pairs;                   // in order of their start, outer pairs before inner ones

    bool isMark(int at) const { return kindAt(at) == Kind::mark; }
    bool isWord(int at) const;                     // a visible letter that is no blank
    bool hasWords(const Range& within) const;
    // What counts as one letter for the caret: a picture, the number of a footnote, a character written by its name ("&amp;"),
    // else a character.
    Range letterAt(int at) const;
    const MarkPair* pairAt(int at) const;          // the pair that the mark there belongs to
    // The address of a link, or other source that shows only while the caret is in it: it is edited like any text.
    std::optional<Range> sourceAt(int caret) const;

   private:
    enum class Kind : uchar { letter, mark };
    Kind kindAt(int at) const { return range.contains(at) ? kinds[size_t(at - range.from)] : Kind::letter; }
    void fill(const Range& marks);
    bool showsSource(const MarkdownDocument::Span& span) const;
    bool takesMore(const Range& open, const Range& close) const;

    QStringView text;
    const std::optional<Range> selection;
    bool isInLine = false, isInTable = false;      // the selection
    std::vector<Kind> kinds;                       // of each unit
    std::vector<Range> wholes, sources;
};

}  // namespace qorv
