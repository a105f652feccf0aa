// How much Backspace, Delete and their like take when they delete a letter or a word.

#include "diff/EditableText.h"
#include "markdown/editor/Deletion.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkPairs.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Deletion {

using Kind = MarkdownDocument::Kind;

namespace {

// At the start of a line: the line break, with a backslash that stands before it. If the line above is a rule, it goes as a
// whole.
Range breakBefore(const MarkdownDocument& document, const QString& text, int caret) {
    const int index = document.lineIndex(caret);
    if (index == 0) return {caret, caret};
    const auto& above = document.lines[size_t(index) - 1];
    const bool isRule = above.kind == Kind::thematicBreak;
    const bool isBroken = goesOnBelow(document, index - 1) && text[above.range.to - 1] == u'\\';
    return {isRule ? above.range.from : above.range.to - isBroken, caret};
}

// At the end of a line: the line break and the marks of the next line. A rule below goes as a whole, with the blank line that
// keeps it from making a heading of this one.
Range breakBehind(const MarkdownDocument& document, const QString& text, int caret) {
    const int line = document.lineIndex(caret), last = int(document.lines.size()) - 1;
    if (line == last) return {caret, caret};
    const auto kindOf = [&](int index) { return document.lines[size_t(index)].kind; };
    const bool hasGap = line + 2 <= last && kindOf(line) == Kind::paragraph && kindOf(line + 1) == Kind::blank;
    const int next = hasGap && kindOf(line + 2) == Kind::thematicBreak ? line + 2 : line + 1;
    const auto& below = document.lines[size_t(next)];
    const bool isRule = below.kind == Kind::thematicBreak || below.kind == Kind::setextUnderline;
    return {caret, isRule ? below.range.to : std::min(firstLetter(document, text, next), below.range.to)};
}

// The visible letters of a stretch, and where each stands in the source. A picture counts as one.
struct ShownWords {
    QString words;
    std::vector<Range> places;

    ShownWords(const QString& text, const MarkedText& marked, const Range& within) {
        for (int at = within.from; at < within.to;) {
            if (marked.isMark(at)) {
                ++at;
                continue;
            }
            const Range letter = marked.letterAt(at);
            const bool isCharacter = letter.to == int(characterEnd(text, at));
            words += isCharacter ? text.sliced(at, letter.to - at) : QString(QChar::ObjectReplacementCharacter);
            places.resize(size_t(words.size()), letter);
            at = letter.to;
        }
    }
};

}  // namespace

Range before(const MarkdownDocument& document, const QString& text, int caret, Reach reach) {
    const int start = firstShown(document, text, document.lineIndex(caret));
    if (caret <= start) return breakBefore(document, text, caret);
    const MarkedText marked(document, text, {caret, caret}, Range{caret, caret});
    if (reach == Reach::letter) return marked.letterAt(caret - 1);
    const ShownWords shown(text, marked, {start, caret});
    if (shown.words.isEmpty()) return breakBefore(document, text, caret);
    const int from = wordBoundary(shown.words, int(shown.words.size()), false);
    return {shown.places[size_t(from)].from, caret};
}

Range behind(const MarkdownDocument& document, const QString& text, int caret, Reach reach) {
    const int line = document.lineIndex(caret), end = document.lines[size_t(line)].range.to;
    // The caret may stand in front of the marks, as after lines were cut.
    caret = std::max(caret, firstShown(document, text, line));
    if (caret == end) return breakBehind(document, text, caret);
    const MarkedText marked(document, text, {caret, caret}, Range{caret, caret});
    if (reach == Reach::letter) return marked.letterAt(caret);
    const ShownWords shown(text, marked, {caret, end});
    const int to = wordBoundary(shown.words, 0, true);
    return {caret, shown.places[size_t(to) - 1].to};
}

}  // namespace qorv::Deletion
