/*
 * Counts the rows that each line takes and adds the counts up into sorted tables, so that
 * questions about rows come down to a lookup or a binary search. `wrapSide` and `rewrapEdited`
 * fill `rowCounts` and raise `needsLayout`; `layout` then builds `tops` and, side by side,
 * `segmentStarts`. Until it has run again, the row and scroll functions answer from the old
 * tables. Where a line breaks is not stored here but asked again from the function last given to
 * `wrapSide`.
 */
#include "canvas/WrapLayout.h"

#include "diff/splice.h"
#include "platform/tasks/parallel.h"

#include <climits>
#include <cmath>
#include <numeric>

namespace qorv {

namespace {

int rowsOf(const WrapLayout::Breaks& breaks) { return breaks ? int(breaks->size()) + 1 : 1; }
// Picks the text of a side in any mode. `slot` picks the drawn column instead, which is 1 for both
// sides unless they stand side by side.
size_t indexOf(Side side) { return side == Side::left ? 0 : 1; }

}  // namespace

// ---------------------------------------------------------------------------------------------------- Upkeep

void WrapLayout::reset() {
    widths = {-1, -1};
    rowCounts = {};
    wraps = {};
    laidOut.clear();
    laidOutCount = 0;
    needsLayout = true;
}

void WrapLayout::startDocument(const DiffDocument* document) {
    constexpr qsizetype few = 500'000;             // positions, not worth a look at every line of the next text
    const auto measured = std::exchange(laidOut, {});
    const auto count = laidOutCount;
    reset();
    if (document && count <= few) {
        laidOut = measured;
        laidOutCount = count;
        return;
    }
    // A large table is thinned to the lines that occur in the new document; without a document
    // nothing is kept.
    if (!document || measured.isEmpty()) return;
    for (const auto& text : {document->left, document->right}) {
        for (const QString& line : text->lines) {
            const auto known = measured.constFind(shownText(line));
            // Without the second test a line that occurs twice, or on both sides, would count
            // twice in `laidOutCount`.
            if (known == measured.constEnd() || laidOut.contains(known.key())) continue;
            laidOut.insert(known.key(), *known);
            laidOutCount += known->size();
        }
    }
}

void WrapLayout::wrapSide(Side side, int lineCount, double width, const WrapNumbered& wrap, const WrapAnywhere& wrapAnywhere) {
    constexpr qsizetype few = 1000;                // lines for one thread
    const size_t index = indexOf(side);
    // The text itself is not compared: another one with as many lines is wrapped anew at the same
    // width only after `startDocument` or `reset` has put the width back to -1.
    if (widths[index] == width && rowCounts[index].size() == lineCount) return;
    widths[index] = width;
    wraps[index] = wrap;
    // 0 means not known yet; no wrapped line has it, since `rowsOf` gives at least 1.
    QList<int> fresh(lineCount);
    if (wrapAnywhere) {
        // `data()` is called once, before the stretches start, so the list cannot detach in the
        // midst of them; each writes the counts of its own lines.
        inStretches(lineCount, few, [&, counts = fresh.data()](qsizetype from, qsizetype to) {
            for (qsizetype line = from; line < to; ++line) {
                if (const auto breaks = wrapAnywhere(int(line))) counts[line] = rowsOf(*breaks);
            }
            return true;
        });
    }
    for (int line = 0; line < lineCount; ++line) {
        if (fresh[line] == 0) fresh[line] = rowsOf(wrap(line));
    }
    // Breaks may have moved within the lines, but no line begins at another row. `breaksOf` sees
    // the new breaks through `wraps`.
    if (fresh == rowCounts[index]) return;
    rowCounts[index] = std::move(fresh);
    needsLayout = true;
}

void WrapLayout::rewrapEdited(const LineEdit& edit, const WrapNumbered& wrap) {
    needsLayout = true;
    QList<int>& right = rowCounts[1];
    // Counts that do not reach as far as the edit cannot be patched. Emptied, they differ from the
    // line count, which gets `wrapSide` past its early return.
    if (widths[1] < 0 || edit.start + edit.removed > right.size()) {
        right.clear();                             // all lines are wrapped when they are asked for again
        return;
    }
    QList<int> fresh(edit.inserted);
    for (int i = 0; i < edit.inserted; ++i) fresh[i] = rowsOf(wrap(edit.start + i));
    splice(right, edit.start, edit.removed, fresh);
}

void WrapLayout::layout(const DiffDocument& document, CanvasMode mode, const QList<Fold>& hidden) {
    folds = hidden;
    sideBySide = mode == CanvasMode::sideBySide;
    needsLayout = false;

    auto countRows = [this](int lineCount, Side side) {
        QList<int> counts = rowCounts[indexOf(side)];
        // A side without counts was never wrapped, so each of its lines takes one row.
        counts.resize(lineCount, 1);
        return counts;
    };

    tops[0] = {0};
    segmentStarts = {0};
    hunkSegments.clear();
    if (sideBySide) {
        QList<int> left = countRows(document.left->lineCount(), Side::left);
        QList<int> right = countRows(document.right->lineCount(), Side::right);
        for (const Segment& segment : document.segments) {
            if (segment.hunk >= 0) continue;
            for (int k = 0; k < std::min(segment.leftCount, segment.rightCount); ++k) {        // unchanged lines keep in step
                // The panes may differ in width: a line of three rows on the left and two on the
                // right takes three on both. This has to precede the stacking.
                int& a = left[segment.leftStart + k];
                int& b = right[segment.rightStart + k];
                a = b = std::max(a, b);
            }
        }
        stackRows(0, std::move(left));
        stackRows(1, std::move(right));
        alignSegments(document);
        total = segmentStarts.last();
        return;
    }

    if (mode == CanvasMode::unified) {
        const QList<UnifiedRow>& rows = document.unifiedRows();
        // A unified row wraps as its own text does: by the right line where it has one, otherwise
        // by the left.
        QList<int> counts(rows.size());
        for (qsizetype i = 0; i < rows.size(); ++i)
            counts[i] = rows[i].right >= 0 ? subrowCount(rows[i].right, Side::right) : subrowCount(rows[i].left, Side::left);
        stackRows(1, std::move(counts));
    } else {
        stackRows(1, countRows(document.right->lineCount(), Side::right));
    }
    total = tops[1].last();
}

// Takes the number of rows of each line, hides the folded ones and stores where each line begins.
void WrapLayout::stackRows(size_t slot, QList<int> counts) {
    for (const Fold& fold : folds) {
        int from = std::max(0, fold.rows[slot].from), to = std::min(int(counts.size()), fold.rows[slot].to);
        if (from >= to) continue;
        std::fill(counts.begin() + from, counts.begin() + to, 0);
        counts[from] = 1;
    }
    QList<int>& top = tops[slot];
    top.resize(counts.size() + 1);
    top[0] = 0;
    std::partial_sum(counts.cbegin(), counts.cend(), top.begin() + 1);
}

void WrapLayout::alignSegments(const DiffDocument& document) {
    hunkSegments.fill(0, document.hunks.size());
    segmentStarts.reserve(document.segments.size() + 1);
    for (qsizetype i = 0; i < document.segments.size(); ++i) {
        const Segment& segment = document.segments[i];
        // Differences of `tops`, so both sides have to be stacked before, and folded lines are
        // already left out.
        int leftRows = topInSlot(0, segment.leftStart + segment.leftCount) - topInSlot(0, segment.leftStart);
        int rightRows = topInSlot(1, segment.rightStart + segment.rightCount) - topInSlot(1, segment.rightStart);
        if (segment.hunk >= 0 && segment.hunk < hunkSegments.size()) hunkSegments[segment.hunk] = int(i);
        segmentStarts.append(segmentStarts.last() + std::max(leftRows, rightRows));
    }
}

// ---------------------------------------------------------------------------------------------------- Folds

QList<WrapLayout::Fold> WrapLayout::computeFolds(const DiffDocument& document, CanvasMode mode, int context,
                                                 const QList<Range>& expansions) {
    if (!document.isText() || document.isPlainFile || mode == CanvasMode::single) return {};
    context = std::max(0, context);

    QList<Fold> folds;
    auto append = [&](const Fold& fold) {
        // An overlap is enough to open a fold, so an expansion still works after another context
        // has moved the fold's ends.
        const auto opens = [&](const Range& range) { return range.overlaps(fold.lines); };
        if (std::none_of(expansions.begin(), expansions.end(), opens)) folds.append(fold);
    };

    // Lines beside a change stay; at the outer ends of the text there is none.
    auto hiddenPart = [context](int length, bool isFirst, bool isLast) {
        // With a context of 3, a run of 20 lines between two changes hides 3 to 17, and at the
        // start of the text 0 to 17. A run of 4 gives 3 to 1, which the callers drop.
        return Range{isFirst ? 0 : context, length - (isLast ? 0 : context)};
    };

    if (mode == CanvasMode::sideBySide) {
        for (qsizetype i = 0; i < document.segments.size(); ++i) {
            const Segment& segment = document.segments[i];
            if (segment.hunk >= 0) continue;
            Range hidden = hiddenPart(std::min(segment.leftCount, segment.rightCount), i == 0, i == document.segments.size() - 1);
            // A bar takes a row itself, so hiding a single line would gain nothing.
            if (hidden.length() <= 1) continue;
            Range left{segment.leftStart + hidden.from, segment.leftStart + hidden.to};
            Range right{segment.rightStart + hidden.from, segment.rightStart + hidden.to};
            append({{left, right}, right});
        }
        return folds;
    }

    const QList<UnifiedRow>& rows = document.unifiedRows();
    for (int start = 0; start < rows.size();) {
        int end = start;
        while (end < rows.size() && rows[end].kind == UnifiedRow::Kind::context) ++end;
        Range hidden = hiddenPart(end - start, start == 0, end == rows.size());
        if (hidden.length() > 1) {
            Range run{start + hidden.from, start + hidden.to};
            Range lines{rows[run.from].right, rows[run.to - 1].right + 1};
            if (lines.length() >= 2) append({{run, run}, lines});
        }
        start = end + 1;
    }
    return folds;
}

std::optional<int> WrapLayout::findFold(int line, const std::function<Range(const Fold&)>& rangeOf) const {
    auto fold = std::upper_bound(folds.begin(), folds.end(), line,
                                 [&](int wanted, const Fold& each) { return wanted < rangeOf(each).to; });
    if (fold == folds.end() || !rangeOf(*fold).contains(line)) return {};
    return int(fold - folds.begin());
}

std::optional<int> WrapLayout::foldContainingLine(int rightLine) const {
    return findFold(rightLine, [](const Fold& fold) { return fold.lines; });
}

std::optional<int> WrapLayout::foldCovering(int line, Side side) const {
    return findFold(line, [index = slot(side)](const Fold& fold) { return fold.rows[index]; });
}

// ---------------------------------------------------------------------------------------------------- Lines and rows

int WrapLayout::topInSlot(size_t slot, int line) const { return tops[slot][std::clamp(line, 0, int(tops[slot].size()) - 1)]; }

int WrapLayout::rowTop(int line, Side side) const { return topInSlot(slot(side), line); }

int WrapLayout::lineAtRow(int row, Side side) const {
    const QList<int>& top = tops[slot(side)];
    int lineCount = int(top.size()) - 1;
    if (row < 0) return row;
    if (row >= top.last()) return lineCount + row - top.last();
    // Lines hidden in a fold begin at the same row as the line after it: the last one takes the row.
    return int(std::upper_bound(top.begin(), top.end(), row) - top.begin()) - 1;
}

// Reads the counts from wrapping, not `tops`, so neither a fold nor the taller line on the other
// side changes the answer.
int WrapLayout::subrowCount(int line, Side side) const { return rowCounts[indexOf(side)].value(line, 1); }

// The count is asked first because `wraps` may hold no function before `wrapSide` has run, and
// calling an empty one throws. It also spares one-row lines the wrapping.
QList<int> WrapLayout::breaksOf(int line, Side side) const {
    return subrowCount(line, side) > 1 ? wraps[indexOf(side)](line).value_or(QList<int>()) : QList<int>();
}

// A column at a break belongs to the row that begins there: with breaks at 40 and 80, column 39 is
// in row 0 and column 40 in row 1.
int WrapLayout::subrowOfColumn(int column, int line, Side side) const {
    const QList<int> starts = breaksOf(line, side);
    return int(std::upper_bound(starts.begin(), starts.end(), column) - starts.begin());
}

// With breaks at 40 and 80, row 1 spans 40 to 80, and row 2 or any higher number 80 to INT_MAX.
std::pair<int, int> WrapLayout::columnsOfSubrow(int subrow, int line, Side side) const {
    const QList<int> starts = breaksOf(line, side);
    const int last = int(starts.size());
    subrow = std::clamp(subrow, 0, last);
    return {subrow == 0 ? 0 : starts[subrow - 1], subrow == last ? INT_MAX : starts[subrow]};
}

// ---------------------------------------------------------------------------------------------------- Scroll positions

bool WrapLayout::isAligned(const QList<Segment>& segments) const {
    // Holds when the last layout was side by side and had as many segments. The scroll functions
    // index `segmentStarts` by segment and would run past its end otherwise.
    return !segments.isEmpty() && segmentStarts.size() == segments.size() + 1;
}

// The last entry, the number of all rows, is left out of the search, so a row below the end still
// gives the last segment. With starts 0, 4, 4, 9, row 4 gives segment 2: the empty one before it
// is passed over.
int WrapLayout::segmentAtRow(double row) const {
    auto next = std::upper_bound(segmentStarts.begin(), segmentStarts.end() - 1, row);
    return std::max(0, int(next - segmentStarts.begin()) - 1);
}

double WrapLayout::partOfSegment(int segment, double row) const {
    int start = segmentStarts[segment], height = segmentStarts[segment + 1] - start;
    return height > 0 ? std::clamp((row - start) / height, 0.0, 1.0) : 0;
}

double WrapLayout::rowAtUnwrapped(double position, const QList<Segment>& segments) const {
    if (!sideBySide) {
        int line = int(std::floor(position));
        return topInSlot(1, line) + (topInSlot(1, line + 1) - topInSlot(1, line)) * (position - line);
    }
    if (!isAligned(segments)) return 0;
    auto next = std::upper_bound(segments.begin(), segments.end(), position,
                                 [](double at, const Segment& s) { return at < s.virtualStart; });
    qsizetype found = std::max<qsizetype>(0, next - segments.begin() - 1);
    const Segment& segment = segments[found];
    // A segment at virtual rows 20 to 30 that takes rows 25 to 45 puts position 22 a fifth of the
    // way in, at row 29.
    double part = segment.height() > 0 ? std::clamp((position - segment.virtualStart) / segment.height(), 0.0, 1.0) : 0;
    return segmentStarts[found] + part * (segmentStarts[found + 1] - segmentStarts[found]);
}

double WrapLayout::unwrappedAtRow(double row, const QList<Segment>& segments) const {
    // In one column the answer is a whole line, so a row further down in a wrapped line leads back
    // to where that line begins.
    if (!sideBySide) return lineAtRow(int(std::floor(row)), Side::right);
    if (!isAligned(segments)) return 0;
    int found = segmentAtRow(row);
    return segments[found].virtualStart + partOfSegment(found, row) * segments[found].height();
}

std::pair<double, double> WrapLayout::sideRows(double row, const QList<Segment>& segments) const {
    if (!isAligned(segments)) return {0, 0};
    int found = segmentAtRow(row);
    double part = partOfSegment(found, row);
    auto rowIn = [&](size_t slot, int start, int count) {
        int top = topInSlot(slot, start);
        return top + part * (topInSlot(slot, start + count) - top);
    };
    const Segment& segment = segments[found];
    return {rowIn(0, segment.leftStart, segment.leftCount), rowIn(1, segment.rightStart, segment.rightCount)};
}

std::pair<int, int> WrapLayout::rowSpanOfHunk(int hunk, int unifiedStart, const DiffDocument& document) const {
    if (hunk < 0 || hunk >= document.hunks.size()) return {0, 0};
    // In the single column a hunk's left and right lines stand one after another from
    // `unifiedStart`, which is not used side by side.
    if (!sideBySide) {
        const Hunk& lines = document.hunks[hunk];
        int top = topInSlot(1, unifiedStart);
        return {top, topInSlot(1, unifiedStart + lines.leftCount + lines.rightCount) - top};
    }
    if (hunk >= hunkSegments.size()) return {0, 0};
    int segment = hunkSegments[hunk];
    if (segment + 1 >= segmentStarts.size()) return {0, 0};
    return {segmentStarts[segment], segmentStarts[segment + 1] - segmentStarts[segment]};
}

}  // namespace qorv
