/*
 * Draws the canvas with a CanvasPainter that is made anew for each paint event and takes viewport,
 * font and colours at its start. paint goes pane by pane, then ruler, sideways bar and buttons
 * come on top. For a pane, rowsInSight gathers the rows that touch the dirty rectangle, and tell
 * notes the source line, hunk and change of those that are not folded; the painting steps then
 * work from these notes. Two things are written back to the canvas: its buttons are cleared first,
 * and caretPlace is set anew with the right pane.
 */
#include "canvas/CanvasPainter.h"

#include "platform/drawing/shapes.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"

#include <QPaintEvent>

#include <cmath>

namespace qorv {

namespace {

constexpr double wordRadius = 2.5;

}  // namespace

void CodeCanvasView::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    CanvasPainter(*this, painter, event->rect()).paint();
}

CanvasPainter::CanvasPainter(CodeCanvasView& canvas, QPainter& painter, const QRectF& dirty)
    : canvas(canvas), painter(painter), dirty(dirty), theme(canvas.theme), font(canvas.codeFont), line(font.lineHeight),
      view(canvas.viewport()) {
    // Rows are filled with opaque colours: several times faster than translucent ones.
    const auto over = [&](const QColor& color) { return blended(color, theme.background); };
    tints = {Tint{},
             {over(theme.modified), theme.modifiedWord, theme.modifiedMark},
             {over(theme.added), theme.addedWord, theme.addedMark},
             {over(theme.deleted), theme.deletedWord, theme.deletedMark},
             {over(theme.removedLine), theme.removedWord, theme.removedMark}};
}

void CanvasPainter::paint() {
    // Cleared before the early return, so that no button of an earlier paint outlives the text it
    // belonged to.
    canvas.buttons.clear();
    if (!canvas.isText() || canvas.width() <= 1 || canvas.height() <= 1) return painter.fillRect(dirty, theme.background);
    if (canvas.isSideBySide()) {
        paintPane(Side::left);
        paintRibbons();
    }
    paintPane(Side::right);
    paintRuler();
    paintSidewaysBar();
    placeButtons();
    paintButtons();
}

QColor CanvasPainter::withAlpha(QColor color, double alpha) {
    color.setAlphaF(float(alpha));
    return color;
}

CanvasPainter::Change CanvasPainter::changeOf(const Hunk& hunk) const {
    return hunk.leftCount == 0 ? Change::added : hunk.rightCount == 0 ? Change::deleted : Change::modified;
}

// ---------------------------------------------------------------------------------------------------- Rows

// Row by row, ground and text together: what was just filled is still in the processor's cache when the text comes over it. On
// large screens that is a third of a frame.
void CanvasPainter::paintPane(Side pane) {
    const QRectF frame = canvas.paneFrame(pane), text = canvas.textFrame(pane);
    if (!frame.intersects(dirty)) return;
    const Rows rows = rowsInSight(pane);
    const QPointF origin(text.left() + CodeCanvasView::textInset - view.x, 0);
    const bool isLeft = canvas.isSideBySide() && pane == Side::left;

    // The rows are gone over twice, first clipped to the gutter, then to the text. So the clip
    // changes per pane and not per row, and text scrolled sideways cannot run into the gutter. The
    // ground is filled both times, as each clip lets only its own part through.
    painter.setClipRect(isLeft ? frame.adjusted(text.width(), 0, 0, 0) : frame.adjusted(0, 0, -text.width(), 0));
    for (const Row& row : rows) {
        paintGround(row, frame);
        paintGutter(row, pane);
        paintFocusBar(row, pane, frame);
    }
    painter.setClipRect(text);
    for (const Row& row : rows) {
        paintGround(row, frame);
        paintFocusLine(row, text);
        paintHighlights(row, origin);
        paintSelection(row, pane, origin);
        paintText(row, origin);
    }
    if (pane == Side::right) paintCaret(rows, origin);

    painter.setClipRect(frame);
    // What the rows leave free above and below is filled here. Without rows `top` is the bottom of
    // the frame, and the first rectangle covers the whole pane.
    const double top = rows.empty() ? frame.bottom() : rows.front().top;
    const double bottom = rows.empty() ? top : rows.back().top + rows.back().height;
    painter.fillRect(QRectF(frame.topLeft(), QPointF(frame.right(), top)) & dirty, theme.background);
    painter.fillRect(QRectF(QPointF(frame.left(), bottom), frame.bottomRight()) & dirty, theme.background);
    // These marks straddle the border between two rows. They come after the grounds, which would
    // cover them.
    paintInsertionMarks(pane, frame);
    painter.setClipping(false);
}

CanvasPainter::Rows CanvasPainter::rowsInSight(Side pane) {
    Rows rows;
    auto [first, last] = canvas.visibleRows(pane);
    int hunk = firstHunkInSight();
    auto* layout = canvas.currentWrapLayout();
    for (int index = first; index <= last; index++) {
        Row row{.row = index, .top = topOf(index, pane)};
        const auto fold = layout ? layout->foldCovering(index, pane) : std::nullopt;
        if (fold) {
            row.fold = *fold;
            // A fold becomes a single entry. If it hides rows 10 to 29, `to` is 30 and index jumps
            // to 29: the height is then measured up to the top of row 30, where the loop goes on.
            index = layout->hiddenRows(*fold, pane).to - 1;
        }
        row.height = topOf(index + 1, pane) - row.top;
        if (row.top >= dirty.bottom()) break;
        if (row.top + row.height <= dirty.top()) continue;
        // A folded row is left without a source, by which the later steps pass it over.
        if (!fold) tell(row, pane, hunk);
        rows.push_back(row);
    }
    return rows;
}

// What the row shows. `hunk` only grows from row to row.
void CanvasPainter::tell(Row& row, Side pane, int& hunk) const {
    row.source = canvas.sourceLine(pane, row.row);
    if (!row.source) return;
    if (canvas.isUnified()) {
        const UnifiedRow& shown = canvas.document->unifiedRows()[row.row];
        row.hunk = shown.hunk;
        row.change = shown.kind == UnifiedRow::Kind::removed ? Change::removed
                     : shown.kind == UnifiedRow::Kind::added ? Change::added
                                                             : Change::none;
    } else if (canvas.isSideBySide()) {
        // This works because rows and hunks both ascend. A hunk with lines from 5 up to 8 holds
        // rows 5, 6 and 7 and is left behind at row 8. One that is empty on this side has `from`
        // equal to `to`, so it is left behind before it can claim a row.
        const auto& hunks = canvas.document->hunks;
        while (hunk < hunks.size() && hunks[hunk].lines(pane).to <= row.row) hunk++;
        if (hunk < hunks.size() && hunks[hunk].lines(pane).from <= row.row) {
            row.hunk = hunk;
            row.change = changeOf(hunks[hunk]);
        }
    }
    row.isLeftOut = row.hunk >= 0 && canvas.commitTicks && canvas.commitTicks->leavesOut(row.source->side, row.source->line);
}

int CanvasPainter::firstHunkInSight() const {
    const auto& hunks = canvas.document->hunks;
    const auto firstIn = [&](Side pane) {
        const int top = canvas.visibleRows(pane).first;
        // A hunk that ends exactly at the top row is kept, because one without lines on this side
        // has its insertion mark there. tell steps over it by itself.
        const auto first = std::ranges::partition_point(hunks, [&](const Hunk& hunk) { return hunk.lines(pane).to < top; });
        return int(first - hunks.begin());
    };
    if (canvas.isSideBySide()) return std::min(firstIn(Side::left), firstIn(Side::right));
    const auto& rows = canvas.hunkRows;            // one column: a change reaches to the start of the next one at most
    // With starts at 4, 20 and 50 and row 30 on top, upper_bound finds 50, and one step back is
    // hunk 1, which may still reach into view. Above the first start the result is held at 0.
    const auto next = std::ranges::upper_bound(rows, canvas.visibleRows(Side::right).first);
    return std::max(0, int(next - rows.begin()) - 1);
}

bool CanvasPainter::isPointedOut(int hunk) const {
    const auto& button = canvas.hoveredButton;
    return hunk == canvas.focusedHunk || (button && button->kind != CanvasButton::conflict && button->index == hunk);
}

// ---------------------------------------------------------------------------------------------------- Grounds

void CanvasPainter::paintGround(const Row& row, const QRectF& frame) const {
    const QColor changed = row.change == Change::none ? theme.background : tintOf(row.change).line;
    const QColor ground = row.fold >= 0 ? foldColor(canvas.hoveredFold == row.fold) : row.isLeftOut ? leftOut(changed) : changed;
    painter.fillRect(QRectF(frame.left(), row.top, frame.width(), row.height), ground);
}

QColor CanvasPainter::leftOut(const QColor& color) const { return blended(withAlpha(theme.background, 0.62), color); }

QColor CanvasPainter::foldColor(bool isHovered) const {
    const double strength = theme.isDark ? (isHovered ? 0.14 : 0.07) : isHovered ? 0.1 : 0.05;
    return blended(withAlpha(theme.text, strength), theme.background);
}

// Where the other pane has lines that this one has not.
void CanvasPainter::paintInsertionMarks(Side pane, const QRectF& frame) {
    if (!canvas.isSideBySide()) return;
    const auto& hunks = canvas.document->hunks;
    for (int i = firstHunkInSight(); i < hunks.size(); i++) {
        const Hunk& hunk = hunks[i];
        const double top = topOf(hunk.lines(pane).from, pane);
        if (top > canvas.height()) break;
        if (!hunk.lines(pane).isEmpty()) continue;
        const QRectF mark(frame.left(), canvas.pixelAligned(top - 1), frame.width(), canvas.pixelAligned(2));
        painter.fillRect(mark, tintOf(changeOf(hunk)).mark);
    }
}

void CanvasPainter::paintFocusBar(const Row& row, Side pane, const QRectF& frame) const {
    if (row.hunk < 0 || !isPointedOut(row.hunk)) return;
    // The bar stands at the outer edge of the gutter, which in the left pane lies at the right,
    // beside the connector.
    const bool isAtRight = canvas.isSideBySide() && pane == Side::left;
    const double width = canvas.pixelAligned(2.5);
    painter.fillRect(QRectF(isAtRight ? frame.right() - width : frame.left(), row.top, width, row.height),
                     tintOf(row.change).mark);
}

void CanvasPainter::paintFocusLine(const Row& row, const QRectF& textFrame) const {
    if (!canvas.focusLine || !row.source) return;
    bool isIt = row.source == canvas.focusLine;
    // An unchanged row is named by its right line, so a focus line given by its left number would
    // match no source. Comparing rows finds it from either side.
    if (canvas.isUnified()) isIt = canvas.paneRowOfLine(canvas.focusLine->line, canvas.focusLine->side) == row.row;
    if (isIt) painter.fillRect(QRectF(textFrame.left(), row.top, textFrame.width(), row.height), theme.focusLine);
}

// ---------------------------------------------------------------------------------------------------- Text

void CanvasPainter::fillAround(const Row& row, QPointF origin, const QList<Range>& ranges, const QColor& color) {
    for (const QRectF& rect : canvas.rangeRects(row.source->side, row.source->line, ranges)) {
        // The rectangles come relative to the row. They lose one unit above and below, which keeps
        // the marks of neighbouring rows apart.
        fillShape(painter, rect.translated(origin.x(), row.top).adjusted(0, 1, 0, -1), wordRadius, color);
    }
}

void CanvasPainter::paintHighlights(const Row& row, QPointF origin) {
    if (!row.source) return;
    const auto [side, number] = *row.source;
    if (row.hunk >= 0 && !row.isLeftOut) {
        const Hunk& hunk = canvas.document->hunks[row.hunk];
        const auto& words = side == Side::left ? hunk.leftInline : hunk.rightInline;
        const int index = number - hunk.lines(side).from;
        if (index >= 0 && index < words.size()) fillAround(row, origin, words[index], tintOf(row.change).word);
    }
    const auto lineOf = [](const SearchMatch& match) { return std::pair(match.side, match.line); };
    QList<Range> hits;
    // The search by halves needs matchesByLine sorted by side and then by line.
    for (const auto& match : std::ranges::equal_range(canvas.matchesByLine, std::pair(side, number), {}, lineOf))
        hits.append(match.range);
    // hitsLeft is spent over the whole paint. The row that uses it up is still drawn in full: with
    // 5 left and 8 hits it falls to -3, and the rows painted after it show no hits, not even the
    // current one.
    if (hits.isEmpty() || hitsLeft <= 0) return;
    hitsLeft -= int(hits.size());
    fillAround(row, origin, hits, theme.searchMatch);
    // If there is no current match, the default with line -1 is taken, which fits no row.
    if (const auto current = canvas.matches.value(canvas.currentMatch, {.line = -1});
        current.side == side && current.line == number) {
        fillAround(row, origin, {current.range}, theme.searchCurrent);
    }
}

void CanvasPainter::paintSelection(const Row& row, Side pane, QPointF origin) {
    if (!canvas.selection || canvas.selection->pane != pane || !row.source) return;
    const auto [start, end] = std::minmax(canvas.selection->anchor, canvas.selection->head);
    if (start == end || row.row < start.row || row.row > end.row) return;
    const auto [side, number] = *row.source;
    const int length = int(canvas.rowText(pane, row.row).size());
    // For a selection from row 2, column 5 to row 4, column 3, row 2 is filled from 5 to its end,
    // row 3 whole and row 4 up to 3. In an empty row the line break alone shows that it is
    // selected.
    const Range range{row.row == start.row ? start.column : 0, row.row == end.row ? end.column : length};
    const auto fill = [&](const QRectF& rect) { painter.fillRect(rect.translated(origin.x(), row.top), theme.selection); };
    for (const QRectF& rect : canvas.rangeRects(side, number, {range})) fill(rect);
    if (row.row < end.row) fill(QRectF(canvas.caretPoint(side, number, length), QSizeF(font.charWidth, line)));  // its line break
}

void CanvasPainter::paintText(const Row& row, QPointF origin) {
    if (row.fold >= 0) {
        const auto& rows = canvas.currentWrapLayout()->folds[row.fold].lines;
        return canvas.foldLabel(rows.length()).draw(painter, {origin.x(), row.top + font.baseline}, theme.gutterTextStrong);
    }
    if (!row.source) return;
    const auto [side, number] = *row.source;
    const TextLine text = canvas.typesetLine(side, number);
    const int count = canvas.subrowCount(side, number);
    const auto& lines = (side == Side::left ? canvas.document->left : canvas.document->right)->lines;
    if (canvas.document->sideWithoutEnd == side && number == lines.size() - 1) {
        const QPointF end = canvas.caretPoint(side, number, int(lines[number].size())) +
                            QPointF(origin.x() + 2 * font.charWidth, row.top + font.baseline);
        TextLine(say("No newline at end of file", "文件末尾没有换行符"), font.font).draw(painter, end, theme.gutterText);
    }
    if (count == 1) return text.draw(painter, {origin.x(), row.top + font.baseline}, theme.text);
    for (int index = 0; index < count; index++) {
        // `from` and `to` count in the whole line, while drawPart wants places within part.text,
        // so part.start is taken off. The last part runs to the end of its text, and `shift`
        // brings each part back to its place at the left.
        const auto part = canvas.subrowOf(side, number, index, text);
        const QPointF baseline(origin.x() - part.shift, row.top + index * line + font.baseline);
        part.text.drawPart(painter, baseline, theme.text, part.from - part.start,
                           part.isLast ? part.text.length() : part.to - part.start);
    }
}

void CanvasPainter::paintCaret(const Rows& rows, QPointF origin) {
    // Emptied first, so that it stays empty if none of these rows carries the caret or the view
    // has no focus.
    canvas.caretPlace = {};
    const auto& selection = canvas.selection;
    if (!canvas.editor || !selection || selection->pane != Side::right) return;
    for (const Row& row : rows) {
        if (!row.source || row.source->side != Side::right) continue;
        // Marked text is underlined before the tests for the caret, so it shows without the focus
        // too.
        if (const auto& marked = canvas.editor->marked; marked && marked->row == row.source->line) {
            for (const QRectF& rect : canvas.rangeRects(Side::right, marked->row, {marked->range})) {
                painter.fillRect(QRectF(rect.left(), rect.bottom() - 1.5, rect.width(), 1.5).translated(origin.x(), row.top),
                                 theme.text);
            }
        }
        if (row.row != selection->head.row || !canvas.editing() || !canvas.hasFocus()) continue;
        const QPointF at = canvas.caretPoint(Side::right, row.source->line, selection->head.column) +
                           QPointF(origin.x(), row.top);
        // Blanks at the end of a wrapped row go on beyond the edge. The caret stays at the edge then, where it can be seen.
        const double last = canvas.wrapsLines ? canvas.textFrame(Side::right).right() - 1 : at.x();
        // The place is noted even while the caret is not shown; only the filling depends on
        // caretShown. One unit is taken off so that the two units of its width lie around the
        // position between the characters.
        canvas.caretPlace = QRectF(canvas.pixelAligned(std::min(at.x(), last) - 1), at.y(), 2, line);
        if (canvas.caretShown) painter.fillRect(canvas.caretPlace, theme.text);
    }
}

}  // namespace qorv
