/*
 * Lays two texts side by side by turning the hunks between them into segments that cover both
 * without a gap, and translates between lines, virtual rows and the rows of a unified view. The
 * segments ascend on both sides and in virtual rows, which the binary searches rely on. After the
 * right text or the hunks change, realign has to run before anything is looked up, as it rebuilds
 * hunks, segments and row count together and drops the cached unified rows. A reference from
 * unifiedRows therefore holds only until the next realign.
 */
#include "diff/DiffDocument.h"

#include "platform/text/hash.h"

namespace qorv {

FileDigest FileDigest::of(const QByteArray& bytes) { return {bytes, sha256Digest(bytes)}; }

namespace {

int startOf(const Segment& segment, Side side) { return side == Side::left ? segment.leftStart : segment.rightStart; }
int countOf(const Segment& segment, Side side) { return side == Side::left ? segment.leftCount : segment.rightCount; }

// The last segment that begins at or before `value`; the first one when none does.
template <class Start>
qsizetype lastSegment(const QList<Segment>& segments, double value, Start start) {
    auto next = std::upper_bound(segments.begin(), segments.end(), value,
                                 [&](double wanted, const Segment& segment) { return wanted < start(segment); });
    return std::max<qsizetype>(0, next - segments.begin() - 1);
}

qsizetype segmentOfLine(const QList<Segment>& segments, int line, Side side) {
    return lastSegment(segments, line, [side](const Segment& segment) { return startOf(segment, side); });
}

}  // namespace

DiffDocument::DiffDocument(std::shared_ptr<TextBuffer> leftText, std::shared_ptr<TextBuffer> rightText, const QList<Hunk>& found,
                           const LanguageSpec& spec)
    : left(std::move(leftText)), right(std::move(rightText)), language(&spec) {
    realign(found);
}

DiffDocument::DiffDocument(Content shown)
    : left(TextBuffer::empty()), right(TextBuffer::empty()), language(&LanguageSpec::text()), content(std::move(shown)) {}

// For texts of 10 and 11 lines and one hunk, left 4 with 1 line and right 4 with 2, the segments
// start at virtual rows 0, 4 and 6, and the total is 11 rows. Two empty texts give no segments, so
// the lookups test for that first.
DiffDocument::Alignment DiffDocument::align(QList<Hunk> hunks, int leftCount, int rightCount) {
    Alignment result;
    result.segments.reserve(2 * hunks.size() + 1);
    int left = 0, right = 0;                       // up to here both texts are covered
    auto append = [&](int leftLines, int rightLines, int hunk) {
        Segment segment{result.virtualLineCount, left, leftLines, right, rightLines, hunk};
        result.segments.append(segment);
        result.virtualLineCount += segment.height();
        left += leftLines;
        right += rightLines;
    };

    int kept = 0;                                  // in place: an edit of a large file must not copy all of its changes
    for (Hunk& hunk : hunks) {
        // `left` and `right` never pass the ends of the texts, so the start lands between what is
        // covered and the end, and the counts below cannot reach beyond it or fall under zero.
        hunk.leftStart = std::min(std::max(hunk.leftStart, left), leftCount);
        hunk.rightStart = std::min(std::max(hunk.rightStart, right), rightCount);
        hunk.leftCount = std::max(0, std::min(hunk.leftCount, leftCount - hunk.leftStart));
        hunk.rightCount = std::max(0, std::min(hunk.rightCount, rightCount - hunk.rightStart));
        if (hunk.leftCount == 0 && hunk.rightCount == 0) continue;
        if (hunk.leftStart > left || hunk.rightStart > right) append(hunk.leftStart - left, hunk.rightStart - right, -1);
        append(hunk.leftCount, hunk.rightCount, kept);
        // Moves the hunk to the index its segment has just been given. If the second of three is
        // dropped, the third swaps with it and takes index 1, and the resize cuts the dropped one
        // off the tail.
        hunks.swapItemsAt(&hunk - hunks.constData(), kept++);
    }
    hunks.resize(kept);
    result.hunks = std::move(hunks);
    if (leftCount > left || rightCount > right) append(leftCount - left, rightCount - right, -1);
    return result;
}

void DiffDocument::realign(QList<Hunk> found) {
    Alignment alignment = align(std::move(found), left->lineCount(), right->lineCount());
    hunks = std::move(alignment.hunks);
    segments = std::move(alignment.segments);
    virtualLineCount = alignment.virtualLineCount;
    unifiedCache.reset();
}

// Spreads the side's lines evenly over the segment's height: in a hunk of 3 left and 2 right
// lines, the second right line stands 1.5 rows below the start. Lines past the end stop at the
// segment's bottom.
double DiffDocument::rowOfLine(int line, Side side) const {
    if (segments.isEmpty()) return 0;
    const Segment& segment = segments[segmentOfLine(segments, line, side)];
    int count = countOf(segment, side);
    if (count <= 0) return segment.virtualStart;
    return segment.virtualStart + segment.height() * std::min(double(line - startOf(segment, side)) / count, 1.0);
}

std::pair<double, double> DiffDocument::linesAtRow(double row) const {
    if (segments.isEmpty()) return {0, 0};
    const Segment& segment = segments[lastSegment(segments, row, [](const Segment& s) { return s.virtualStart; })];
    int height = segment.height();
    double part = height <= 0 ? 0 : std::clamp((row - segment.virtualStart) / height, 0.0, 1.0);
    return {segment.leftStart + segment.leftCount * part, segment.rightStart + segment.rightCount * part};
}

const QList<UnifiedRow>& DiffDocument::unifiedRows() const {
    if (unifiedCache) return *unifiedCache;
    using Kind = UnifiedRow::Kind;
    QList<UnifiedRow> rows;
    // Only a guess: virtual rows count the longer side of a hunk, while this list shows both sides
    // in full.
    rows.reserve(virtualLineCount + 4 * hunks.size());
    for (const Segment& segment : segments) {
        if (segment.hunk >= 0) {
            for (int k = 0; k < segment.leftCount; ++k) rows.append({Kind::removed, segment.leftStart + k, -1, segment.hunk});
            for (int k = 0; k < segment.rightCount; ++k) rows.append({Kind::added, -1, segment.rightStart + k, segment.hunk});
            continue;
        }
        // Only where the hunks do not account for every line has an unchanged run two lengths.
        for (int k = 0; k < segment.rightCount; ++k)
            rows.append({Kind::context, k < segment.leftCount ? segment.leftStart + k : -1, segment.rightStart + k, -1});
        for (int k = segment.rightCount; k < segment.leftCount; ++k) rows.append({Kind::context, segment.leftStart + k, -1, -1});
    }
    unifiedCache = std::move(rows);
    return *unifiedCache;
}

// A binary search over rows of which some have no line on this side. From such a row it jumps to
// the next that has one; if that lies outside the range or shows a later line, nothing from
// `middle` on can be the answer. `best` stays at 0 when the line comes before all of them.
int DiffDocument::unifiedRowIndex(int line, Side side) const {
    const QList<UnifiedRow>& rows = unifiedRows();
    auto lineOf = [side](const UnifiedRow& row) { return side == Side::left ? row.left : row.right; };
    // How many rows on, counted from a row of the other side only, this side may go on.
    auto skip = [&](const UnifiedRow& row) -> qsizetype {
        if (row.hunk < 0) return 1;                // a rare surplus: the hunks did not account for every line
        return side == Side::left ? hunks[row.hunk].rightEnd() - row.right : hunks[row.hunk].leftEnd() - row.left;
    };
    int best = 0;
    for (qsizetype low = 0, high = rows.size(); low < high;) {
        qsizetype middle = (low + high) / 2, shown = middle;
        while (shown < high && lineOf(rows[shown]) < 0) shown += skip(rows[shown]);
        if (shown >= high || lineOf(rows[shown]) > line) {
            high = middle;
            continue;
        }
        best = int(shown);
        low = shown + 1;
    }
    return best;
}

int DiffDocument::rightLine(int line, bool isRight) const {
    int last = std::max(0, right->lineCount() - 1);
    if (isRight) return std::clamp(line, 0, last);
    if (segments.isEmpty()) return 0;
    qsizetype found = segmentOfLine(segments, line, Side::left);
    while (found > 0 && segments[found].leftCount == 0) --found;
    const Segment& segment = segments[found];
    if (segment.leftCount == 0 || segment.leftStart > line) return 0;
    // Lines beyond the shorter right side share its last line: with left 10 to 13 against right 10
    // and 11, left 12 gives 11. A pure removal gives the right line that follows it.
    int beyond = std::max(0, std::min(segment.rightCount - 1, line - segment.leftStart));
    return std::min(segment.rightStart + beyond, last);
}

}  // namespace qorv
