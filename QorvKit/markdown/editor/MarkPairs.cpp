/*
 * Sorts the characters of some paragraphs into marks and visible letters, and finds out which
 * opening mark belongs to which closing one. The constructor does all the work: it widens the
 * touched range to whole paragraphs, fills in the marks in front of each line, then walks through
 * the spans of the document and collects pairs, wholes and sources. The selection decides through
 * showsSource and takesMore which marks count as letters instead. The queries afterwards only read
 * what was collected. The text is kept as a view, so its characters must outlive the object.
 */
#include "markdown/editor/MarkPairs.h"

#include "markdown/CharacterReferences.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

using Style = MarkdownDocument::Span::Style;

bool isWhiteAt(QStringView text, int at) { return isWhite(text[at].unicode()); }

}  // namespace

bool MarkPair::isLook() const {
    // There is no default, so that a compiler can point out a style that was added and not sorted
    // in here.
    switch (style) {
        case Style::emphasis:
        case Style::strong:
        case Style::strike:
        case Style::code:
        case Style::html: return true;
        case Style::link:
        case Style::image:
        case Style::autolink:
        case Style::escape:
        case Style::footnote:
        case Style::math: return false;
    }
    return false;
}

MarkedText::MarkedText(const MarkdownDocument& document, QStringView text, const Range& touched, std::optional<Range> selection)
    : text(text), selection(selection) {
    if (selection) {
        const int from = document.lineIndex(selection->from), to = document.lineIndex(selection->to);
        const auto table = tableOfLine(document, from);
        isInLine = from == to;
        // Both ends have to be in the same table; from one table into another doesn't count.
        isInTable = table && table == tableOfLine(document, to);
    }
    // A mark may open in one line and close in a later one of the same paragraph, so the range
    // grows up and down until no paragraph is cut.
    int first = document.lineIndex(touched.from), last = document.lineIndex(touched.to);
    while (first > 0 && goesOnBelow(document, first - 1)) --first;
    while (goesOnBelow(document, last)) ++last;
    range = {document.lines[size_t(first)].range.from, document.lines[size_t(last)].range.to};
    // New elements are zero, which is Kind::letter: whatever isn't filled below stays visible.
    kinds.resize(size_t(range.length()));
    for (int line = first; line <= last; ++line) {
        // With the selection inside of one line a heading's "#" counts as letters, so only what is
        // in front of it is filled.
        const bool showsMark = isInLine && document.lines[size_t(line)].kind == MarkdownDocument::Kind::heading;
        fill({document.lines[size_t(line)].range.from, (showsMark ? firstShown : firstLetter)(document, text, line)});
    }

    struct OpenTag {
        QString name;
        Range range;
    };
    std::vector<OpenTag> tags;
    const auto addSource = [&](int from, int to) {
        // An empty source is kept, so that a caret can stand in the address of "[a]()". A closing
        // mark too short to hold an address, such as a lone "]", gives from > to and is dropped.
        if (from <= to) sources.push_back({from, to});
    };
    const auto& spans = document.spans;
    for (size_t index = size_t(document.firstSpan(range.from)); index < spans.size() && spans[index].start < range.to; ++index) {
        const auto& span = spans[index];
        const Range all{span.start, span.end};
        const bool isShown = showsSource(span);
        switch (span.style) {
            case Style::image:
            case Style::footnote:
                if (isShown) continue;
                wholes.push_back(all);
                // Two characters open it and one closes it: "![a](b)" at 0 to 7 has the source
                // "a](b" at 2 to 6.
                addSource(all.from + 2, all.to - 1);
                continue;
            case Style::html: {
                const auto tag = htmlTag(document, text, span);
                const bool isComment = text.sliced(all.from).startsWith(u"<!--"), hasMore = tag && !tag->attributes.isEmpty();
                if (!isShown && (isComment || hasMore))
                    isComment ? addSource(all.from + 4, all.to - 3) : addSource(all.from + int(tag->name.size()) + 2, all.to - 1);
                const auto isPartner = [&](const OpenTag& each) { return tag && each.name == tag->name; };
                // Searches from the tag opened last, so that nested tags of the same name pair up
                // from the inside.
                const auto partner = tag && tag->isClosing ? std::find_if(tags.rbegin(), tags.rend(), isPartner) : tags.rend();
                if (tag && !tag->isClosing && !tag->isSelfClosing) {
                    tags.push_back({tag->name, all});
                } else if (partner != tags.rend() && (!isShown || takesMore(partner->range, all))) {
                    pairs.push_back({partner->range, all, span.style});
                    fill(partner->range);
                    fill(all);
                    // Tags opened after the partner go too, since pairs must not cross: in
                    // "<b><i></b>" the "<i>" can't find a partner any more and stays a whole.
                    tags.erase(partner.base() - 1, tags.end());
                    continue;
                }
                if (!isShown) wholes.push_back(all);               // until its partner comes
                continue;
            }
            default: break;
        }
        const MarkPair pair{{span.start, span.contentStart}, {span.contentEnd, span.end}, span.style};
        const bool isPair = !pair.open.isEmpty() || !pair.close.isEmpty();
        // Marks whose source shows are letters and form no pair, unless the selection reaches
        // beyond one of them.
        if (!isPair || (isShown && !takesMore(pair.open, pair.close))) continue;
        fill(pair.open);
        fill(pair.close);
        if (span.style == Style::link) addSource(pair.close.from + 2, pair.close.to - 1);
        pairs.push_back(pair);
    }
    // An opening tag was put among the wholes before its closing tag was known. Once they are
    // paired, both its ends are marks and it has to go from there.
    std::erase_if(wholes, [this](const Range& each) { return isMark(each.from) && isMark(each.to - 1); });
    // Tags are added when the closing one comes, so "<b><i>a</i></b>" brings the inner pair first.
    // Sorting by start, then by the later end, puts outer pairs in front.
    std::ranges::stable_sort(pairs, {}, [](const MarkPair& pair) { return std::pair(pair.open.from, -pair.close.to); });
    std::ranges::sort(wholes, {}, &Range::from);
}

// As the looks of a line have it; a picture has its source beside it, and is one as long as nobody works there.
bool MarkedText::showsSource(const MarkdownDocument::Span& span) const {
    // Without a selection isInTable is still false, so no source shows; in a table all of it does.
    if (!selection || isInTable) return isInTable;
    const auto [from, to] = *selection;
    if (span.style == Style::html) return isInLine;
    // A caret at either edge leaves the picture as it is. With a picture at 0 to 7, a caret at 3
    // or a selection from 3 to 7 shows the source; a caret at 7 or a selection from 0 to 7
    // doesn't.
    if (span.style == Style::image) return span.start < from && (to < span.end || (from < to && to == span.end));
    return span.start <= from && to <= span.end;
}

// Only what is selected within a mark is meant as letters of that mark.
bool MarkedText::takesMore(const Range& open, const Range& close) const {
    // Needs a selection. The constructor asks only for spans whose source shows, which showsSource
    // denies without one. In "**a**" the selection 0 to 2 lies within the opening mark and means
    // its letters; 0 to 3 takes more, so the marks are a pair again.
    const auto isWithin = [&](const Range& mark) { return mark.from <= selection->from && selection->to <= mark.to; };
    return !selection->isEmpty() && !isWithin(open) && !isWithin(close);
}

void MarkedText::fill(const Range& marks) {
    // Spans may reach beyond the paragraphs looked at, while `kinds` covers only these.
    const int from = std::max(marks.from, range.from), to = std::min(marks.to, range.to);
    for (int at = from; at < to; ++at) kinds[size_t(at - range.from)] = Kind::mark;
}

// Places outside of the range count as letters, but they still have to be inside the text.
bool MarkedText::isWord(int at) const { return !isMark(at) && !isWhiteAt(text, at); }

bool MarkedText::hasWords(const Range& within) const {
    for (int at = within.from; at < within.to; ++at)
        if (isWord(at)) return true;
    return false;
}

Range MarkedText::letterAt(int at) const {
    constexpr int longestReference = 32;
    // Looks back for the "&" of a reference, not beyond a mark or the start of the range. With the
    // selection in one line the reference is source, and each of its characters counts for itself.
    for (int from = at; !isInLine && from >= std::max(range.from, at - longestReference) && !isMark(from); --from) {
        if (text[from] != u'&') continue;
        const auto length = referenceLength(text.first(range.to).sliced(from));
        const bool isCharacter = length > 0 && referredCharacter(text.sliced(from, length));
        // The reference has to reach over the place: in "&amp;x" the place 3 gives 0 to 5, while 5
        // is the "x" alone. The nearest "&" decides, none before it is tried.
        if (isCharacter && from + int(length) > at) return {from, from + int(length)};
        break;
    }
    const auto whole = std::ranges::find_if(wholes, [at](const Range& each) { return each.contains(at); });
    if (whole != wholes.end()) return *whole;
    return {int(characterStart(text, at)), int(characterEnd(text, at))};
}

const MarkPair* MarkedText::pairAt(int at) const {
    // The pointer leads into `pairs` and holds only as long as that list isn't changed. It is null
    // where no mark of a pair stands.
    const auto found =
        std::ranges::find_if(pairs, [at](const MarkPair& pair) { return pair.open.contains(at) || pair.close.contains(at); });
    return found == pairs.end() ? nullptr : &*found;
}

std::optional<Range> MarkedText::sourceAt(int caret) const {
    // Both ends belong to it, so a caret right behind the last character of an address, or in an
    // empty one, still edits it.
    const auto found =
        std::ranges::find_if(sources, [caret](const Range& each) { return each.from <= caret && caret <= each.to; });
    return found == sources.end() ? std::nullopt : std::optional(*found);
}

}  // namespace qorv
