/*
 * Fits copied and pasted Markdown to the items, quotes, code and tables at either end. For a
 * paste, the coming text is parsed as a document of its own, its place is examined, and the result
 * is a step that replaces text and may set the caret; nothing is changed here. Code is handled
 * first, then a paste at the very start of a line, then blocks that need lines of their own, and
 * last running text. Copying completes marks and fences that the selection cuts off. Table rows
 * have their own entry, which gives nothing when the text or the place does not suit.
 */
#include "markdown/editor/PastedLines.h"

#include "markdown/MarkdownMarkers.h"
#include "markdown/editor/LineNeighbours.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkPairs.h"
#include "markdown/editor/TableCells.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = MarkdownDocument::Kind;
using Prefix = MarkdownDocument::Prefix;

bool isCode(const MarkdownDocument& document, int line) { return document.lines[size_t(line)].kind == Kind::code; }

// Only the innermost prefix counts: an item within a quote is not taken as a quote.
bool isInQuote(const MarkdownDocument& document, int line) {
    const auto prefixes = document.prefixes(line);
    return !prefixes.empty() && prefixes.back().kind == Prefix::Kind::quote;
}

// Where the marks of an item or a heading begin. None: the line is ordinary text.
std::optional<int> marksOf(const MarkdownDocument& document, QStringView text, int index) {
    // An item wins over a heading inside it. A heading needs marks in front and words behind them,
    // so one without words counts as ordinary text.
    const auto& line = document.lines[size_t(index)];
    const auto prefixes = document.prefixes(index);
    if (!prefixes.empty() && prefixes.back().kind == Prefix::Kind::item) return prefixes.back().marker.from;
    const int start = firstShown(document, text, index);
    const bool isMarked = line.kind == Kind::heading && start < line.contentStart && line.contentStart < line.contentEnd;
    return isMarked ? std::optional(start) : std::nullopt;
}

// Lines that go beyond the code were copied with all that stands in front of them.
bool endsCode(const MarkdownDocument& document, QStringView text, int fenceLine, const QString& start, const QString& pasted) {
    // Indented code has no fence to close, so the answer is no. The lambda reads `fence` unchecked
    // and may only run behind the test in the return. With "> " as the start, a pasted line ">
    // ```" closes a fence of three.
    const auto& line = document.lines[size_t(fenceLine)];
    const auto fence = markers::fence(text.utf16(), std::min(line.contentStart, line.range.to), line.range.to);
    const auto isEnd = [&](QStringView each) {
        const int from = markers::afterBlanks(each.utf16(), 0, int(each.size()));
        return each.startsWith(start) && markers::closesFence(each.utf16(), from, int(each.size()), fence->unit, fence->length);
    };
    return fence && std::ranges::any_of(QStringView(pasted).split(u'\n'), isEnd);
}

// Each further line gets the marks of the items and quotes around the code; the fence's own indentation is the text's.
MarkdownStep intoCode(const MarkdownDocument& document, QStringView text, Range place, const QString& pasted) {
    // `place` must begin in a line that belongs to a code block, as its index is used to look up
    // the block.
    const int first = document.lineIndex(place.from), last = document.lineIndex(place.to);
    const int block = document.codeBlocks[size_t(document.lines[size_t(first)].index)].lines.from;
    const QString start = furtherLine(document, text, block);
    if (endsCode(document, text, block, start, pasted)) return MarkdownStep::replacing(place, pasted);
    // Both ends are moved behind the marks of their lines, so that a selection reaching into a
    // quote's marks does not delete them.
    place = {std::max(place.from, document.prefixEnd(first)), std::max(place.to, document.prefixEnd(last))};
    const bool hasStart = document.prefixEnd(first) > document.lines[size_t(first)].range.from;
    const bool goesOn = place.to < document.lines[size_t(last)].range.to;

    const QStringList lines = pasted.split(u'\n');
    // No blanks stay on an empty line.
    if (lines.size() > 1 && lines.first().isEmpty() && place.from == document.prefixEnd(first))
        place.from = document.lines[size_t(first)].range.from + int(withoutEndBlanks(start).size());
    // A line that has its marks already must not get them twice; an empty first line needs none.
    QString result = hasStart || lines.first().isEmpty() ? QString() : start;
    for (qsizetype index = 0; index < lines.size(); ++index) {
        // With "> " as the start, "a", an empty line and "b" become "a", ">" and "> b". An empty
        // last line keeps the whole start when old code follows, because that code then stands
        // right behind it.
        if (index > 0)
            result += u'\n' + (lines[index].isEmpty() && (index + 1 < lines.size() || !goesOn) ? withoutEndBlanks(start) : start);
        result += lines[index];
    }
    return MarkdownStep::replacing(place, result);
}

// The lines as they are written behind `start`, in place of their own first marks' indentation.
QString moved(const QString& pasted, qsizetype indentation, const QString& start) {
    // With an indentation of 2 and "> " as the start, "  - a" and "    b" become "- a" and ">
    // b": what is deeper than the first line stays deeper. The first line gets no start, as the
    // place has one or the caller writes it. `indentation` must not exceed the first line's
    // length.
    const QStringView own = QStringView(pasted).first(indentation);
    QString result;
    for (const QString& line : pasted.split(u'\n')) {
        if (result.isNull()) {
            result = line.sliced(indentation);
            continue;
        }
        qsizetype from = line.startsWith(own) ? own.size() : 0;
        while (from == 0 && from < std::min(line.size(), own.size()) && line[from] == u' ') ++from;
        result += u'\n' + (line.size() == from ? withoutEndBlanks(start) : start + line.sliced(from));
    }
    return result;
}

// What is to be pasted, judged by its first and last line alone. It keeps a reference to the text,
// which must outlive it.
struct Coming {
    Coming(const QString& pasted, bool goesToQuote) : text(pasted) {
        const MarkdownDocument document(pasted);
        const Kind kind = document.lines.front().kind;
        const bool isQuote = isInQuote(document, 0);
        isFromQuoteToQuote = isQuote && goesToQuote;
        // From quote to quote, the innermost quote mark counts as the marks, so the quotes join
        // instead of nesting.
        marks = isFromQuoteToQuote ? document.prefixes(0).back().range.from : marksOf(document, pasted, 0);
        isBlock = marks || isQuote || kind == Kind::fenceOpen || kind == Kind::tableHeader;
        const Kind last = document.lines.back().kind;
        const bool endsTable = last == Kind::tableDelimiter || last == Kind::tableRow;
        // A table needs an empty line behind it, since words right below would become another row;
        // hence two breaks.
        apart = QString(endsTable ? 2 : marks || last == Kind::fenceClose ? 1 : 0, u'\n');
        // Indented code keeps its blanks, for they are what makes it code.
        indentation = kind == Kind::code ? 0 : marks.value_or(firstShown(document, pasted, 0));
    }
    const QString& text;
    std::optional<int> marks;                      // of the item, heading or quote that it begins with
    bool isBlock = false, isFromQuoteToQuote = false;
    QString apart;                                 // between it and words behind it, which else would become a part of it
    int indentation = 0;
};

// Between the two halves of a line that they part. Items go among the place's own, and the second half becomes one.
MarkdownStep betweenHalves(const MarkdownDocument& document, QStringView text, const Range& place, const QString& lines,
                           const QString& start, std::optional<int> item) {
    // The blanks around the gap go too, so neither half ends or begins with one. "- x" pasted into
    // "- ab cd" behind "ab" gives "- ab", "- x" and "- cd", the last with a copy of the item's
    // marks. Without an item, empty lines part the halves from what came in: "ab", "# X", "cd".
    const int index = document.lineIndex(place.from);
    const Range line = document.lines[size_t(index)].range;
    const Range gap{markers::beforeBlanks(text.utf16(), line.from, place.from),
                    markers::afterBlanks(text.utf16(), place.to, line.to)};
    const QString blank = item ? QString() : u'\n' + withoutEndBlanks(start);
    const QString marks = item ? text.sliced(*item, std::max(0, firstShown(document, text, index) - *item)).toString()
                               : QString();
    const QString above = blank + u'\n' + start + lines;
    MarkdownStep step = MarkdownStep::replacing(gap, above + blank + u'\n' + start + marks);
    // The caret stands behind the pasted lines, not in front of the second half.
    const int caret = gap.from + int(above.size());
    step.selection = {caret, caret};
    return step;
}

// Below a line when they come in behind its words, above it in front of them; a line without words gives way. Items and headings
// stand beside the place's own, all else belongs to its item.
MarkdownStep amongLines(const MarkdownDocument& document, QStringView text, const Range& place, const Coming& coming,
                        bool isStart, bool hasRest) {
    // Expects a place that does not begin at the line's very start, which `pastedLines` has dealt
    // with before.
    const int index = document.lineIndex(place.from);
    const auto marks = coming.isFromQuoteToQuote ? std::optional(document.prefixes(index).back().range.from)
                                                 : marksOf(document, text, index);
    // In front of words even a plain block goes above the marks; otherwise it would part the marks
    // from their words.
    const bool isBeside = marks && (coming.marks || (isStart && hasRest));
    const int at = isBeside ? *marks : document.prefixEnd(index);
    const QString start = furtherLine(document, text, index, at);
    const QString lines = moved(coming.text.endsWith(u'\n') ? coming.text.chopped(1) : coming.text, coming.indentation, start);
    // The four cases in turn: between words, behind them, on a line without words, and in front of
    // them. On a line without words, the line's own marks are replaced as well if the coming block
    // stands beside them.
    if (!isStart && hasRest)
        return betweenHalves(document, text, place, lines, start, isBeside && beginsItem(document, index) ? marks : std::nullopt);
    if (!isStart) return MarkdownStep::replacing(place, u'\n' + start + lines);
    if (!hasRest) return MarkdownStep::replacing({isBeside ? at : place.from, place.to}, lines);
    const QString above = lines + u'\n' + start;
    // The caret stays in front of the words it was at. For "- a" pasted at offset 2 of "- b", four
    // units are put in at 0 and the caret goes to 6, again before "b".
    const int caret = place.from + int(above.size());
    std::vector<MarkdownStep::Piece> pieces{{{at, at}, above}};
    if (!place.isEmpty()) pieces.push_back({place, {}});
    return {std::move(pieces), {caret, caret}};
}

// Code that is copied with lines around it has both of its fences.
std::pair<QString, QString> fencesOutside(const MarkdownDocument& document, QStringView text, const Range& range) {
    // Only closed blocks with real fences count; for others there is no pair to complete. The
    // opening line is copied without the marks in front of it, the closing one with them, since it
    // starts a line of its own.
    QString before, behind;
    const auto blockOf = [&](int line) -> const MarkdownDocument::CodeBlock* {
        const auto& each = document.lines[size_t(line)];
        const bool isInside = each.kind == Kind::code || each.kind == Kind::fenceClose || each.kind == Kind::fenceOpen;
        const auto* block = isInside ? &document.codeBlocks[size_t(each.index)] : nullptr;
        return block && block->isClosed && block->flavor != MarkdownDocument::CodeBlock::Flavor::indented ? block : nullptr;
    };
    const auto lineFrom = [&](int line, int from) {
        return text.sliced(from, document.lines[size_t(line)].range.to - from).toString();
    };
    const int first = document.lineIndex(range.from), last = document.lineIndex(range.to);
    if (const auto* block = blockOf(first); block && first > block->lines.from)
        before = lineFrom(block->lines.from, document.prefixEnd(block->lines.from)) + u'\n';
    const bool endsInside = range.to > document.lines[size_t(last)].range.from;
    if (const auto* block = blockOf(last); block && last + 1 < block->lines.to && endsInside)
        behind = u'\n' + lineFrom(block->lines.to - 1, document.lines[size_t(block->lines.to) - 1].range.from);
    return {before, behind};
}

// Marks whose partner lies outside get another one.
QString withWholePairs(const MarkdownDocument& document, QStringView text, const Range& range) {
    // Only pairs that the range cuts in two are completed. Of "**bold text** x", the part "text**
    // x" becomes "**text** x", while "text" alone stays bare, as it has neither mark.
    const MarkedText marked(document, text, range);
    auto [before, behind] = fencesOutside(document, text, range);
    for (const MarkPair& pair : marked.pairs) {
        const Range words = pair.words();
        const auto mark = [&](const Range& each) { return text.sliced(each.from, each.length()); };
        const bool hasOpen = range.from <= pair.open.from, hasClose = pair.close.to <= range.to;
        if (hasOpen == hasClose || !range.overlaps(words)) continue;
        // Closing marks are put in front of those collected and opening ones behind, so that
        // nested pairs close in reverse order. The fences are there already and thus stay
        // outermost.
        if (hasOpen) behind.prepend(mark(pair.close));
        else before.append(mark(pair.open));
    }
    Range inner = range;                           // no mark stands beside a blank
    while (!before.isEmpty() && inner.from < inner.to && isWhite(text[inner.from].unicode())) ++inner.from;
    while (!behind.isEmpty() && inner.to > inner.from && isWhite(text[inner.to - 1].unicode())) --inner.to;
    // The blanks that were passed over are still copied, outside the added marks.
    const auto part = [&](int from, int to) { return text.sliced(from, to - from).toString(); };
    return part(range.from, inner.from) + before + part(inner.from, inner.to) + behind + part(inner.to, range.to);
}

}  // namespace

// A last line of which nothing shown is selected does not decide whether this is code. So whole
// lines of code, selected up to the start of the closing fence, still count as code.
QString copiedLines(const MarkdownDocument& document, QStringView text, const Range& range) {
    const int first = document.lineIndex(range.from), end = document.lineIndex(range.to);
    const int last = end > first && range.to <= firstShown(document, text, end) ? end - 1 : end;
    const bool isInCode = isCode(document, first) && isCode(document, last) &&
                          document.lines[size_t(first)].index == document.lines[size_t(last)].index;
    if (!isInCode) return withWholePairs(document, text, range);
    QStringList lines;
    // Runs to `end`, not `last`, so the final line break is copied. Code loses the marks of the
    // quotes and items around it, but keeps its own indentation. The length is held at 0 where the
    // range ends within such marks.
    for (int line = first; line <= end; ++line) {
        const int from = std::max(range.from, document.prefixEnd(line));
        const int to = std::min(range.to, document.lines[size_t(line)].range.to);
        lines.append(text.sliced(from, std::max(0, to - from)).toString());
    }
    return lines.join(u'\n');
}

MarkdownStep pastedLines(const MarkdownDocument& document, QStringView text, const Range& selection, const QString& pasted) {
    // A line break at the end means that whole lines were copied; these replace just the
    // selection, while other text may get an adjusted place.
    const bool isWhole = pasted.endsWith(u'\n');
    const Range place = isWhole ? selection : typedOver(document, text, selection);
    const int index = document.lineIndex(place.from);
    const auto& line = document.lines[size_t(index)];
    const bool isAboveFence = line.kind == Kind::fenceClose && place.from == line.range.from;
    // Comes before parsing, because in code pasted marks are mere characters. The start of the
    // closing fence's line counts as code too: lines put there become the last of the block.
    if (line.kind == Kind::code || isAboveFence) return intoCode(document, text, place, pasted);

    const Coming coming(pasted, isInQuote(document, index));
    const int end = document.lines[size_t(document.lineIndex(place.to))].range.to;
    // Blanks alone behind the place do not count as words.
    const bool hasRest = !trimBlanks(text.sliced(place.to, end - place.to)).isEmpty();
    const bool isStart = isAtStart(document, text, place.from);
    if (place.from == line.range.from) {           // as after cutting lines: these come in as they are
        return MarkdownStep::replacing(place, hasRest && !isWhole ? pasted + coming.apart : pasted);
    }
    // Between or behind words, a block needs a line break to get lines of its own: "- x" without
    // one goes into the sentence as it is. On a line without words a single "# A" is enough.
    const bool areLines = !isStart  ? coming.isBlock && pasted.contains(u'\n')
                          : hasRest ? !coming.apart.isEmpty() || isWhole
                                    : coming.isBlock;
    if (areLines) return amongLines(document, text, place, coming, isStart, hasRest);
    // Paragraphs stay in the item or quote that they come into.
    const QString start = furtherLine(document, text, index);
    QString lines = moved(pasted, 0, start);
    // `moved` leaves no blanks on an empty last line, but here the old words follow on it. In a
    // quote, "a" and "b" with a final break end in ">", and this adds the blank before the words.
    if (hasRest && isWhole) lines += start.sliced(withoutEndBlanks(start).size());
    return MarkdownStep::replacing(place, hasRest && !isStart && !coming.marks ? lines + coming.apart : lines);
}

// None means that the caller must paste in another way: outside a table, without a final line
// break, or if a line lacks a pipe at either end.
std::optional<MarkdownStep> pastedRows(const MarkdownDocument& document, QStringView text, int caret, const QString& pasted) {
    const int index = document.lineIndex(caret);
    const auto table = tableOfLine(document, index);
    QStringList rows = pasted.chopped(pasted.endsWith(u'\n') ? 1 : 0).split(u'\n');
    for (QString& row : rows) row = trimBlanks(row).toString();
    const auto isRow = [](const QString& line) { return line.size() > 1 && line.startsWith(u'|') && line.endsWith(u'|'); };
    if (!table || !pasted.endsWith(u'\n') || !std::ranges::all_of(rows, isRow)) return {};
    // The delimiter is the table's second line, and rows must not come above it.
    const int delimiter = document.tables[size_t(*table)].lines.from + 1;
    const QStringView rest = trimBlanks(text.sliced(caret, document.lines[size_t(index)].range.to - caret));
    const bool isBehind = rest.isEmpty() || rest == u"|";
    const int at = document.lines[size_t(std::max(delimiter, isBehind ? index : index - 1))].range.to;
    const QString start = u'\n' + furtherLine(document, text, delimiter);
    return MarkdownStep::replacing({at, at}, start + rows.join(start));
}

}  // namespace qorv
