/*
 * Turns a key press or a paste into a MarkdownStep: the pieces of source to replace, and the
 * selection afterwards. The text itself is not changed here. For a selection, toggle takes away
 * marks that have no effect, or leaves the work to toggleWords, which splits it into stretches,
 * widens them over spans that they would cut, and then adds or removes marks. Line breaks take
 * another path: breakPlace moves the caret out of marks at whose edge it stands, and keptOverBreak
 * takes a step that inserts a break, tries it on an EditedPassage, and closes and reopens the
 * pairs that it would part.
 */
#include "markdown/editor/Emphasis.h"

#include "markdown/editor/EditedPassage.h"
#include "markdown/editor/MarkPairs.h"
#include "platform/text/text.h"

#include <algorithm>
#include <array>

namespace qorv::Emphasis {

namespace {

QString markOf(Style style) {
    switch (style) {
        case Style::strong: return u"**"_qs;
        case Style::strike: return u"~~"_qs;
        case Style::code: return u"`"_qs;
        default: return u"*"_qs;
    }
}

bool isWebAddress(const QString& text) {
    const bool isWeb = text.startsWith(u"http://", Qt::CaseInsensitive) || text.startsWith(u"https://", Qt::CaseInsensitive);
    return isWeb && text.size() > 10 && std::ranges::none_of(text, [](QChar c) { return isWhite(c.unicode()); });
}

// Each closing sign has an opening one before it, as a link's text and address need it.
bool isBalanced(QStringView text, QChar open, QChar close) {
    int depth = 0;
    // The loop ends as soon as the depth is negative: "a)(b" gives -1 at its second letter and
    // fails, although it has as many opening signs as closing ones. A letter behind a backslash
    // doesn't count.
    for (qsizetype at = 0; at < text.size() && depth >= 0; ++at) {
        if (text[at] == u'\\')
            ++at;
        else
            depth += text[at] == open ? 1 : text[at] == close ? -1 : 0;
    }
    return depth == 0;
}

QString withoutBrackets(const QString& words) {
    if (isBalanced(words, u'[', u']')) return words;
    QString result;
    for (qsizetype at = 0; at < words.size(); ++at) {
        // A pair of backslash and letter is copied as it is, so that nothing is escaped twice:
        // "a\]b]" becomes "a\]b\]".
        if (words[at] == u'\\' && at + 1 < words.size())
            result += words[at++];
        else if (words[at] == u'[' || words[at] == u']')
            result += u'\\';
        result += words[at];
    }
    return result;
}

bool isWhiteAt(const QString& text, int at) { return isWhite(text[at].unicode()); }

// A range of nothing but blanks comes out empty, at its old end: {3, 6} becomes {6, 6}. Callers
// take an empty result as nothing to mark.
Range withoutBlanks(const QString& text, Range range) {
    while (range.from < range.to && isWhiteAt(text, range.from)) ++range.from;
    while (range.to > range.from && isWhiteAt(text, range.to - 1)) --range.to;
    return range;
}

// No mark may stand inside code or an address, nor part of another mark's words.
Range aroundSpans(const MarkdownDocument& document, Range words, Style style) {
    // Widening over one span can make the words cut another that was already passed, so this
    // repeats until nothing changes. The range only grows, to edges of spans at most, so it comes
    // to an end.
    for (Range before; before != words;) {
        before = words;
        for (const auto& span : document.spans) {
            if (span.start >= words.to || span.end <= words.from) continue;
            const bool holds = span.contentStart <= words.from && words.to <= span.contentEnd;
            const bool takesMarks = span.style == Style::emphasis || span.style == Style::strong ||
                                    span.style == Style::strike || span.style == Style::link;
            const bool isInside = words.from <= span.start && span.end <= words.to;
            // A span inside the words, or one of another style around them that may hold marks,
            // leaves them alone. All others are taken in whole: words {2, 6} and a span {4, 12}
            // give {2, 12}. A span of the same style around the words is taken in too, so that
            // toggleWords finds both of its marks.
            if (isInside || (holds && takesMarks && span.style != style)) continue;
            words = {std::min(words.from, span.start), std::max(words.to, span.end)};
        }
    }
    return words;
}

// What a selection holds of each paragraph, item, heading and cell.
std::vector<Range> stretches(const MarkdownDocument& document, const QString& text, const Range& selection, Style style) {
    std::vector<Range> result;
    for (const Range& each : runningTexts(document, selection)) {
        const Range words = withoutBlanks(text, {std::max(each.from, selection.from), std::min(each.to, selection.to)});
        if (!words.isEmpty()) result.push_back(aroundSpans(document, words, style));
    }
    return result;
}

MarkdownStep around(const QString& text, const Range& selection, const QString& mark) {
    // The words stay selected without the marks: {5, 9} with "**" becomes {7, 11}. With an empty
    // selection at 5 the caret lands at 7, between the two marks.
    const int size = int(mark.size());
    return {{{selection, mark + text.sliced(selection.from, selection.length()) + mark}},
            {selection.from + size, selection.to + size}};
}

MarkdownStep toggleWords(const MarkdownDocument& document, const QString& text, const Range& selection, Style style) {
    const std::vector<Range> words = stretches(document, text, selection, style);
    if (words.empty()) return {{}, selection};
    std::vector<MarkdownDocument::Span> marked;
    for (const auto& span : document.spans) {
        const auto holds = [&](const Range& each) { return each.from <= span.start && span.end <= each.to; };
        // Only spans that begin with a mark and lie wholly in a stretch count, since both of their
        // marks are going to be cut.
        if (span.style == style && span.contentStart > span.start && std::ranges::any_of(words, holds)) marked.push_back(span);
    }
    const auto isMarked = [&](int at) {
        return isWhiteAt(text, at) ||
               std::ranges::any_of(marked, [at](const auto& span) { return span.start <= at && at < span.end; });
    };
    // Blanks count as marked, so two bold words with a plain blank between them lose their marks
    // instead of getting more.
    const bool areAllMarked = std::ranges::all_of(words, [&](const Range& each) {
        for (int at = each.from; at < each.to; ++at)
            if (!isMarked(at)) return false;
        return true;
    });

    const QString mark = markOf(style);
    std::vector<MarkdownStep::Piece> pieces;
    // The old marks go in either case. When only some words had them, one new pair around each
    // stretch takes their place: "a **b** c" becomes "**a b c**".
    for (const auto& span : marked) {
        pieces.push_back({{span.start, span.contentStart}, {}});
        pieces.push_back({{span.contentEnd, span.end}, {}});
    }
    for (const Range& each : words) {
        if (areAllMarked) break;
        pieces.push_back({{each.from, each.from}, mark});
        pieces.push_back({{each.to, each.to}, mark});
    }
    // At the same start an empty range comes first, so a new opening mark stands before an old one
    // that is cut there. The closing mark of the last stretch ends up at the back, which the code
    // below relies on.
    std::ranges::sort(pieces, {}, [](const auto& piece) { return std::pair(piece.range.from, piece.range.to); });
    // The stretches may be wider than what was selected; the new selection keeps to the old one,
    // less the blanks at its ends.
    const Range kept =
        withoutBlanks(text, {std::max(selection.from, words.front().from), std::min(selection.to, words.back().to)});
    const int from = placeAfter(pieces, kept.from);
    const auto closing = areAllMarked ? std::nullopt : std::optional(pieces.back());           // the selection ends before it
    if (closing) pieces.pop_back();
    const int to = placeAfter(pieces, kept.to);
    if (closing) pieces.push_back(*closing);
    return {std::move(pieces), {from, std::max(from, to)}};
}

bool standsBetween(const QString& text, const Range& range, const QString& mark) {
    const qsizetype size = mark.size(), before = range.from - size, behind = range.to + size;
    if (before < 0 || behind > text.size()) return false;
    // A further sign of the same kind means a longer mark: in "**x**" the inner asterisks are not
    // an italic pair around x.
    const bool isTouched = (before > 0 && text[before - 1] == mark[0]) || (behind < text.size() && text[behind] == mark[0]);
    return !isTouched && QStringView(text).sliced(before, size) == mark && QStringView(text).sliced(range.to, size) == mark;
}

// Beside some letters the notation takes the marks for text. Who sees them and presses the key again wants them away.
bool standsBetweenDeadMarks(const MarkdownDocument& document, const QString& text, const Range& selection, const QString& mark) {
    const auto isIn = [](int at, int from, int to) { return from <= at && at < to; };
    // The marks are dead if neither the letter before the selection nor the one behind it belongs
    // to the marks of a span. standsBetween goes first, as it makes sure that both letters exist.
    return standsBetween(text, selection, mark) && std::ranges::none_of(document.spans, [&](const auto& span) {
        return std::ranges::any_of(std::array{selection.from - 1, selection.to}, [&](int at) {
            return isIn(at, span.start, span.contentStart) || isIn(at, span.contentEnd, span.end);
        });
    });
}

// The pairs of marks around a place that a line break can part, from the innermost one outwards.
std::vector<MarkPair> pairsAround(const MarkedText& marked, int place) {
    std::vector<MarkPair> around;
    for (const MarkPair& pair : marked.pairs) {
        const bool isWhole = !pair.open.isEmpty() && !pair.close.isEmpty() && (pair.isLook() || pair.style == Style::link);
        // Each pair goes to the front, so the innermost comes first as long as marked.pairs lists
        // outer pairs before inner ones. Both callers need that order.
        if (isWhole && pair.open.to <= place && place <= pair.close.from) around.insert(around.begin(), pair);
    }
    return around;
}

}  // namespace

MarkdownStep toggle(const MarkdownDocument& document, const QString& text, const Range& selection, Style style) {
    const QString mark = markOf(style);
    const int size = int(mark.size()), at = selection.from;
    if (!selection.isEmpty()) {
        if (!standsBetweenDeadMarks(document, text, selection, mark)) return toggleWords(document, text, selection, style);
        return {{{{at - size, at}, {}}, {{selection.to, selection.to + size}, {}}}, {at - size, selection.to - size}};
    }
    const auto holds = [&](const auto& span) {
        return span.style == style && span.contentStart > span.start && span.start <= selection.from && selection.to <= span.end;
    };
    // Searched from the back, so that of several spans of this style around the caret the last one
    // listed is taken.
    const auto span = std::find_if(document.spans.rbegin(), document.spans.rend(), holds);
    if (span != document.spans.rend()) {
        const Range content{span->contentStart, span->contentEnd};
        // In "**bold**" a caret at 6 moves to 8 and the text stays as it is. Pressed again at 8,
        // the key takes the marks away.
        if (selection.from == content.to && !content.isEmpty()) return MarkdownStep::moving(span->end);
        const int opening = span->contentStart - span->start;
        // A caret in or behind the marks is first moved to the nearest edge of the content, then
        // back by the opening mark that goes: in "**bold**" 4 becomes 2, 0 becomes 0 and 8 becomes
        // 4.
        const auto inside = [&](int place) { return std::clamp(place, content.from, content.to) - opening; };
        return {{{{span->start, content.from}, {}}, {{content.to, span->end}, {}}},
                {inside(selection.from), inside(selection.to)}};
    }

    // Marks around nothing are no emphasis in Markdown, so the spans don't show them and the
    // source is compared instead. In "****" with the caret at 2, all four signs go.
    if (standsBetween(text, selection, mark)) return {{{{at - size, at + size}, {}}}, {at - size, at - size}};
    return around(text, selection, mark);
}

std::optional<MarkdownStep> wrap(const QString& text, const Range& selection, const QString& typed) {
    const bool isMark = typed == u"*" || typed == u"_" || typed == u"~" || typed == u"`";
    const Range words = withoutBlanks(text, selection);
    if (!isMark || words.isEmpty() || QStringView(text).sliced(selection.from, selection.length()).contains(u'\n')) return {};
    // The words stay selected, so typing "*" twice over them makes them italic first and then
    // bold.
    return around(text, words, typed);
}

std::optional<MarkdownStep> link(const MarkdownDocument& document, const QString& text, const Range& selection,
                                 const QString& pasted) {
    const Range place = withoutBlanks(text, selection);
    const QString address = trim(pasted).toString(), words = text.sliced(place.from, place.length());
    if (place.isEmpty() || words.contains(u'\n') || !isWebAddress(address) || isWebAddress(words)) return {};
    const bool isInCode = document.lines[size_t(document.lineIndex(selection.from))].kind == MarkdownDocument::Kind::code ||
                          std::ranges::any_of(document.spans, [&](const auto& span) {
                              return span.style == Style::code && span.start <= selection.from && selection.to <= span.end;
                          });
    if (isInCode) return {};
    // A closing parenthesis without a partner would end the link too early; between angle brackets
    // it belongs to the address.
    const QString target = isBalanced(address, u'(', u')') ? address : u'<' + address + u'>';
    return MarkdownStep::replacing(place, u'[' + withoutBrackets(words) + u"]("_qs + target + u')');
}

int breakPlace(const MarkdownDocument& document, const QString& text, int caret) {
    const MarkedText marked(document, text, {caret, caret});
    if (marked.sourceAt(caret)) return caret;
    // From the inside outwards, each pair is judged from where the caret stands after the one
    // before, so it can leave several at once. In "**bold**" a caret at 6 goes to 8 and one at 2
    // goes to 0; between words it stays.
    for (const MarkPair& pair : pairsAround(marked, caret)) {
        const bool hasBefore = marked.hasWords({pair.open.to, caret}), hasBehind = marked.hasWords({caret, pair.close.from});
        if (hasBefore && !hasBehind) caret = pair.close.to;
        if (hasBehind && !hasBefore) caret = pair.open.from;
    }
    return caret;
}

MarkdownStep keptOverBreak(const MarkdownDocument& document, const QString& text, const MarkdownStep& step) {
    // Only a step that inserts and removes nothing can be mended here; any other is handed back as
    // it came.
    if (step.pieces.size() != 1 || !step.pieces.front().range.isEmpty()) return step;
    const auto& [at, lineBreak] = step.pieces.front();
    const MarkedText marked(document, text, at);
    std::vector<MarkPair> parted = marked.sourceAt(at.from) ? std::vector<MarkPair>() : pairsAround(marked, at.from);
    if (parted.empty()) return step;
    const auto tried = EditedPassage(document, text, at).with(at, lineBreak);
    // A pair whose opening sign is still a mark in the tried text goes on over the break and needs
    // no help. The sign stands before the break, so the offset alone finds it there.
    std::erase_if(parted, [&](const MarkPair& pair) {
        const int open = pair.open.from + tried.offset;
        return MarkedText(tried.document, tried.text, {open, open}).isMark(open);
    });
    if (parted.empty()) return step;

    // Next to a blank a mark is none.
    const auto isSpace = [&](int place) { return isWhiteAt(text, place) || (marked.isMark(place) && !marked.pairAt(place)); };
    // Grows over the blanks on both sides of the break, and over marks without a partner, so that
    // the closing marks come directly behind a word and the opening ones directly before the next.
    Range blanks = at;
    while (blanks.from > marked.range.from && isSpace(blanks.from - 1)) --blanks.from;
    while (blanks.to < marked.range.to && isSpace(blanks.to)) ++blanks.to;
    // Closing runs from the inside out and opening from the outside in, so that the pairs stay
    // nested: a break between b and c in "~~a *b c* d~~" gets "*~~" before it and "~~*" behind it.
    QString closing, opening;
    for (const MarkPair& pair : parted) {
        closing += text.sliced(pair.close.from, pair.close.length());
        opening.prepend(text.sliced(pair.open.from, pair.open.length()));
    }
    const QString before = closing + text.sliced(blanks.from, at.from - blanks.from) + lineBreak;
    // The caret moves on by the closing marks, and by the opening ones only if no blanks follow
    // the break, as these marks stand behind such blanks. In "**one two**" broke at 6 by two line
    // breaks, 8 becomes 12, right before "two".
    const int caret = step.selection.from + int(closing.size() + (blanks.to == at.to ? opening.size() : 0));
    return {{{blanks, before + text.sliced(at.to, blanks.to - at.to) + opening}}, {caret, caret}};
}

}  // namespace qorv::Emphasis
