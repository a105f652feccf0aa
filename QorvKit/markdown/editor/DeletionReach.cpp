// How far a key reaches that deletes a letter or a word beside the caret.

#include "diff/EditableText.h"
#include "markdown/editor/Deletion.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkPairs.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Deletion {

using Kind = MarkdownDocument::Kind;

namespace {

// The line break before a line, with what else keeps it from the line above; a rule goes as a whole.
Range breakBefore(const MarkdownDocument& document, const QString& text, int caret) {
    const int index = document.lineIndex(caret);
    if (index == 0) return {caret, caret};
    const auto& above = document.lines[size_t(index) - 1];
    const bool isRule = above.kind == Kind::thematicBreak;
    const bool isBroken = goesOnBelow(document, index - 1) && text[above.range.to - 1] == u'\\';
    return {isRule ? above.range.from : above.range.to - isBroken, caret};
}

// The same behind a line; the next one comes without its marks. A rule goes with the blank line that keeps it from being the
// underline of a heading.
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

// The letters of a stretch, and where each stands. A picture and the like are one.
struct ShownWords {
    QString words;
    std::vector<Range> places;

    ShownWords(const QString& text, const MarkedText& marked, const Range& within, bool isSource) {
        for (int at = within.from; at < within.to;) {
            if (!isSource && marked.isMark(at)) {
                ++at;
                continue;
            }
            const Range letter = isSource ? Range{at, at + 1} : marked.letterAt(at);
            const bool isCharacter = isSource || letter.to == int(characterEnd(text, at));
            words += isCharacter ? text.sliced(at, letter.to - at) : QString(QChar::ObjectReplacementCharacter);
            places.resize(size_t(words.size()), letter);
            at = letter.to;
        }
    }
};

// Where the source itself shows: in HTML, and in the addresses and names of what is one letter otherwise.
std::optional<Range> sourceAt(const MarkdownDocument& document, const MarkedText& marked, int caret) {
    const auto& line = document.lines[size_t(document.lineIndex(caret))];
    return line.kind == Kind::html ? std::optional(line.range) : marked.sourceAt(caret);
}

}  // namespace

Range before(const MarkdownDocument& document, const QString& text, int caret, Reach reach) {
    const int start = firstShown(document, text, document.lineIndex(caret));
    if (caret <= start) return breakBefore(document, text, caret);
    const MarkedText marked(document, text, {caret, caret});
    const auto source = sourceAt(document, marked, caret);
    const bool isInSource = source && source->from < caret;
    const Range within{isInSource ? std::max(start, source->from) : start, caret};
    if (reach == Reach::word) {
        const ShownWords shown(text, marked, within, source.has_value());
        const int from = wordBoundary(shown.words, int(shown.words.size()), false);
        return from < int(shown.words.size()) ? Range{shown.places[size_t(from)].from, shown.places.back().to}
                                              : breakBefore(document, text, caret);
    }
    if (isInSource) return {int(characterStart(text, caret - 1)), caret};
    for (int at = caret; at > within.from;) {
        const MarkPair* pair = source ? nullptr : marked.pairAt(at - 1);
        const Range letter = marked.letterAt(at - 1);
        if (!pair) return {std::max(within.from, letter.from), std::max(at, letter.to)};
        const Range& mark = pair->open.contains(at - 1) ? pair->open : pair->close;
        if (pair->isLook()) return mark;
        at = mark.from;
    }
    return breakBefore(document, text, caret);
}

Range behind(const MarkdownDocument& document, const QString& text, int caret, Reach reach) {
    const int line = document.lineIndex(caret), end = document.lines[size_t(line)].range.to;
    caret = std::max(caret, firstShown(document, text, line));             // after lines were cut it stands in front of the marks
    if (caret == end) return breakBehind(document, text, caret);
    const MarkedText marked(document, text, {caret, caret});
    const auto source = sourceAt(document, marked, caret);
    const bool isInSource = source && caret < source->to;
    const Range within{caret, isInSource ? source->to : end};
    if (reach == Reach::word) {
        const ShownWords shown(text, marked, within, source.has_value());
        const int to = wordBoundary(shown.words, 0, true);
        return to > 0 ? Range{shown.places.front().from, shown.places[size_t(to) - 1].to} : breakBehind(document, text, caret);
    }
    if (isInSource) return {caret, int(characterEnd(text, caret))};
    for (int at = caret; at < within.to;) {
        const MarkPair* pair = source ? nullptr : marked.pairAt(at);
        const Range letter = marked.letterAt(at);
        if (!pair) return {std::min(at, letter.from), std::min(within.to, letter.to)};
        const Range& mark = pair->open.contains(at) ? pair->open : pair->close;
        if (pair->isLook()) return mark;
        at = mark.to;
    }
    return breakBehind(document, text, caret);
}

}  // namespace qorv::Deletion
