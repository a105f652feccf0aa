// Where everything lies in the canvas, and which rows are in sight.

#include "canvas/CodeScrollContainer.h"
#include "git/history/LineAnnotations.h"

#include "platform/text/numbers.h"

#include <cmath>

namespace qorv {

namespace {

constexpr int rowsBelowText = 3;                   // the end of a text can be scrolled up by so much
constexpr double mostBlame = 0.35;                 // of a pane: in a narrow one the text matters more
constexpr double leastTextWidth = 80;              // of each pane, however far the divider is pulled

}  // namespace

// ---------------------------------------------------------------------------------------------------- Across

int CodeCanvasView::lineNumberDigits() const {
    if (!document) return 3;
    int digits = 1;
    // The longer text decides, so both panes get gutters of one width: 999 lines need three
    // digits, 1000 need four. Short texts get three as well, and the gutter does not jump at the
    // tenth or the hundredth line.
    for (int lines = std::max(document->left->lineCount(), document->right->lineCount()); lines >= 10; lines /= 10) digits++;
    return std::max(digits, 3);
}

double CodeCanvasView::gutterWidth() const { return document ? std::ceil(lineNumberDigits() * codeFont.charWidth) + 20 : 40; }
double CodeCanvasView::numberColumnWidth() const {
    return document ? std::ceil(lineNumberDigits() * codeFont.charWidth) + 14 : 34;
}
double CodeCanvasView::blameWidth() const { return widthOf(annotations.get()); }
double CodeCanvasView::widthOf(const LineAnnotations* blame) const {
    if (!blame || !document) return 0;
    // The share is taken of the pane and not of the text, whose frame itself depends on this
    // width. In a pane 600 wide blame gets 210 at most.
    const double most = std::floor(paneFrame(Side::right).width() * mostBlame);
    return std::min(std::ceil(blame->columns * codeFont.charWidth) + 16, most);
}

// `least` bounds the divider from both sides. With a room of 1000, a gutter of 50 and a fraction
// of 0.05 it is 130, and the left pane gets 130 rather than 50; at 0.95 it gets 870. In a room of
// 200 it drops to 100, so the two bounds meet in the middle instead of crossing.
double CodeCanvasView::leftWidth() const {
    const double room = std::max(width() - rulerWidth - connectorWidth, 0.0);
    const double least = std::min(gutterWidth() + leastTextWidth, std::floor(room / 2));
    return std::floor(std::min(room - least, std::max(least, splitFraction * room)));
}

QRectF CodeCanvasView::paneFrame(Side pane) const {
    const double end = std::max(width() - rulerWidth, 0.0);
    if (!isSideBySide()) return {0, 0, end, double(height())};
    const double left = leftWidth();
    if (pane == Side::left) return {0, 0, left, double(height())};
    return {left + connectorWidth, 0, std::max(end - left - connectorWidth, 0.0), double(height())};
}

std::optional<QRectF> CodeCanvasView::connectorFrame() const {
    if (!isSideBySide()) return {};
    return QRectF(leftWidth(), 0, connectorWidth, height());
}

// The left pane has its gutter at the inner edge, beside the connector; the others begin at the
// left. `x` counts from the pane's own left edge, and blame takes room only beside the right text.
CodeCanvasView::Extent CodeCanvasView::gutterSpan(Side pane) const {
    if (isUnified()) return {0, 2 * numberColumnWidth() + 18 + blameWidth()};
    if (isSideBySide() && pane == Side::left) return {leftWidth() - gutterWidth(), gutterWidth()};
    return {0, gutterWidth() + blameWidth()};
}

QRectF CodeCanvasView::textFrame(Side pane) const {
    QRectF frame = paneFrame(pane);
    const Extent gutter = gutterSpan(pane);
    if (isSideBySide() && pane == Side::left) {
        frame.setWidth(std::max(gutter.x, 0.0));
    } else {
        const double left = std::min(frame.left() + gutter.width, std::max(frame.right(), frame.left()));
        frame.setLeft(left);
    }
    return frame;
}

double CodeCanvasView::wrapWidth(Side side) const {
    const double room = textFrame(side).width() - textInset - codeFont.charWidth;
    double buttonRoom = 0;                         // in a narrow view text matters more
    if (!isSideBySide()) {
        if (!conflicts.isEmpty()) {
            // The buttons get what forty characters of text leave over. With characters 8 wide and
            // a room of 500 that is 180; up to 320 they get nothing, from 580 on the full 260.
            buttonRoom = std::clamp(room - 40 * codeFont.charWidth, 0.0, 260.0);
        } else if (showsRevertButtons || commitTicks) {
            buttonRoom = std::min(room / 2, CanvasButton::side(CanvasButton::revert, codeFont.lineHeight) +
                                                CanvasButton::side(CanvasButton::tick, codeFont.lineHeight) + 26);
        }
    }
    return std::max(room - buttonRoom, 8 * codeFont.charWidth);
}

double CodeCanvasView::pixelAligned(double length) const {
    const double scale = devicePixelRatioF();
    return rounded(length * scale) / scale;
}

Side CodeCanvasView::paneAt(QPointF point) const {
    return isSideBySide() && point.x() < leftWidth() + connectorWidth / 2 ? Side::left : Side::right;
}

// ---------------------------------------------------------------------------------------------------- Rows and lines

int CodeCanvasView::rowCount(Side pane) const {
    if (!document) return 0;
    if (isUnified()) return int(document->unifiedRows().size());
    return (isSideBySide() && pane == Side::left ? document->left : document->right)->lineCount();
}

int CodeCanvasView::canvasRowCount() const {
    if (!isText()) return 0;
    return isSideBySide() ? document->virtualLineCount : rowCount(Side::right);
}

double CodeCanvasView::scrollRowCount() {
    const auto* layout = currentWrapLayout();
    return layout ? layout->total : canvasRowCount();
}

std::optional<SourceLine> CodeCanvasView::sourceLine(Side pane, int row) const {
    if (row < 0 || row >= rowCount(pane)) return {};
    if (!isUnified()) return SourceLine{isSideBySide() ? pane : Side::right, row};
    const UnifiedRow& shown = document->unifiedRows()[row];
    // A removed row exists in the left text alone. Unchanged rows stand in both texts and are
    // named by their right line, which matters to whoever compares source lines.
    if (shown.kind == UnifiedRow::Kind::removed) return SourceLine{Side::left, shown.left};
    return SourceLine{Side::right, shown.right};
}

QString CodeCanvasView::rowText(Side pane, int row) const {
    const auto source = sourceLine(pane, row);
    if (!source) return {};
    return (source->side == Side::left ? document->left : document->right)->lines.value(source->line);
}

int CodeCanvasView::paneRowOfLine(int line, Side side) const {
    return isUnified() ? document->unifiedRowIndex(line, side) : line;
}

int CodeCanvasView::rowOfLine(int line, Side side) const {
    return isSideBySide() ? toInt(document->rowOfLine(line, side)) : document ? paneRowOfLine(line, side) : 0;
}

int CodeCanvasView::screenRow(int row, Side pane) {
    const auto* layout = currentWrapLayout();
    return layout ? layout->rowTop(row, pane) : row;
}

int CodeCanvasView::rowAtScreenRow(int screenRow, Side pane) {
    const auto* layout = currentWrapLayout();
    return layout ? layout->lineAtRow(screenRow, pane) : screenRow;
}

int CodeCanvasView::rowAtY(double y) {
    const double at = std::max(y, 0.0) / codeFont.lineHeight;
    const auto* layout = currentWrapLayout();
    return toInt(layout ? layout->unwrappedAtRow(at, document->segments) : at);
}

std::pair<int, int> CodeCanvasView::visibleRows(Side pane) {
    const int count = rowCount(pane);
    // An empty pane gives a last row that lies before the first one, so a loop from first to last
    // does not run.
    if (count == 0) return {0, -1};
    const double y = viewport().of(pane);
    const auto rowAt = [&](double at) { return rowAtScreenRow(toInt(std::floor(at / codeFont.lineHeight)), pane); };
    const int first = std::clamp(rowAt(y), 0, count - 1);
    return {first, std::clamp(rowAt(y + height()), first, count - 1)};
}

// ---------------------------------------------------------------------------------------------------- Scrolling

QSizeF CodeCanvasView::contentSize(QSizeF visible) {
    if (!isText()) return visible;
    QSizeF size(visible.width(), std::max(visible.height(), (scrollRowCount() + rowsBelowText) * codeFont.lineHeight));
    if (wrapsLines) return size;
    int columns = document->right->maxColumns;
    double room = textFrame(Side::right).width();
    if (shownMode() != Mode::single) columns = std::max(columns, document->left->maxColumns);
    // Both panes scroll sideways by the same x, so the way has to suffice for the longest line of
    // either text in the narrower pane. With a room of 500 and text 800 wide the content is 300
    // wider than the view.
    if (isSideBySide()) room = std::min(room, textFrame(Side::left).width());
    constexpr int mostDrawn = 6000;                // what is longer is shown cut off
    const double text = std::min(columns, mostDrawn) * codeFont.charWidth + textInset + 48;
    size.rwidth() += std::max(text - room, 0.0);
    return size;
}

CodeCanvasView::Viewport CodeCanvasView::viewport() { return viewportAt(scrollOrigin); }

CodeCanvasView::Viewport CodeCanvasView::viewportAt(QPointF origin) {
    const double line = codeFont.lineHeight, below = rowsBelowText * line;
    const auto farthest = [&](double rows) { return std::max(rows * line + below - height(), 0.0); };
    const double most = farthest(scrollRowCount());
    Viewport result;
    result.y = std::clamp(origin.y(), 0.0, most);
    result.x = pixelAligned(std::clamp(origin.x(), 0.0, std::max(contentSize(size()).width() - width(), 0.0)));
    // How far the origin lies beyond the ends is kept apart while the rows are worked out and
    // added again afterwards. At an origin of -20 result.y is 0 and both panes start at -20, so
    // they are pulled along together.
    const double pulled = pixelAligned(origin.y() - result.y);
    if (!isSideBySide()) {
        result.leftY = result.rightY = pixelAligned(result.y) + pulled;
        return result;
    }

    // Both panes show what belongs together at one height, which wanders from the top of the view to its bottom on the way
    // through the file: so both begin with their first lines and end with their last ones.
    const double anchor = most > 0 ? std::max(height() - below, 0.0) * result.y / most : 0;
    // With 100 rows of 20 and a view of 800, `most` is 1260 and the anchor wanders from 0 to 740.
    // At the top the position is row 0, at the bottom it is (1260 + 740) / 20 = 100, the end of
    // the last row.
    const double position = (result.y + anchor) / line;
    auto* layout = currentWrapLayout();
    const auto [left, right] = layout ? layout->sideRows(position, document->segments) : document->linesAtRow(position);
    // The anchor is taken off again, so that rows which belong together meet at its height. Each
    // pane stops at its own end: one may rest while the other goes on. rowCount is the row after
    // the last, so its screen row is the height of the whole pane in rows.
    const auto offset = [&](double row, Side pane) {
        return pixelAligned(std::clamp(row * line - anchor, 0.0, farthest(screenRow(rowCount(pane), pane)))) + pulled;
    };
    result.leftY = offset(left, Side::left);
    result.rightY = offset(right, Side::right);
    return result;
}

double CodeCanvasView::screenY(int rightLine) {
    return screenRow(paneRowOfLine(rightLine, Side::right), Side::right) * codeFont.lineHeight - viewport().rightY;
}

std::pair<int, double> CodeCanvasView::lineLookedAt() {
    const auto selected = editorSelection();
    const double caret = selected ? screenY(selected->head.row) : -1;
    // A caret out of sight does not count, nor does a missing one, whose -1 fails the test. The
    // topmost line in sight takes its place.
    if (caret >= 0 && caret < height()) return {selected->head.row, caret};
    const int top = topVisibleLine().first;
    return {top, screenY(top)};
}

void CodeCanvasView::showLineAt(int rightLine, double y) {
    if (!container || !isText() || rightLine >= document->right->lineCount()) return;
    const double moved = screenY(rightLine) - y;
    if (std::abs(moved) >= 0.5) scrollRightText(moved);
}

// Side by side a scrolled distance moves each pane by another one; one may even rest while the other goes on. So the way is
// searched for.
void CodeCanvasView::scrollRightText(double distance) {
    double near = scrollOrigin.y(), far = near + distance;
    if (isSideBySide()) {
        const bool isDown = distance > 0;
        const double wanted = viewport().rightY + distance;
        // At `near` the right pane is not yet where it is wanted; at `far` it is, or the content
        // ends there. Halving keeps this true until the two nearly meet: a way of 1000 takes
        // twelve steps. It relies on rightY not turning back while the origin moves one way. If
        // the wanted place lies beyond the end, `near` closes in on `far` and the view goes to the
        // end.
        far = isDown ? container->farthestY() : 0;
        while (std::abs(far - near) > 0.25) {
            const double middle = (near + far) / 2, reached = viewportAt({scrollOrigin.x(), middle}).rightY;
            ((isDown ? reached >= wanted : reached <= wanted) ? far : near) = middle;
        }
    }
    container->scrollBy({0, far - scrollOrigin.y()});
}

}  // namespace qorv
