/*
 * Passes documents on to the canvas and works out in pixels where its rows stand. Rows and lines
 * both go through `heightOfRow`, which lets the wrap layout count screen rows when there is one,
 * so jumps and visibility checks agree. The scroll position itself is kept by the canvas.
 */
#include "canvas/CodeScrollContainer.h"

namespace qorv {

CodeScrollContainer::CodeScrollContainer(QWidget* parent) : ScrollPane(parent), canvas(new CodeCanvasView(this)) {
    canvas->container = this;
    setFocusProxy(canvas);
}

void CodeScrollContainer::show(std::shared_ptr<DiffDocument> document, CodeCanvasView::Mode mode, bool keepPosition) {
    canvas->setDocument(std::move(document), mode, keepPosition);
    restart(keepPosition);
}

QSizeF CodeScrollContainer::contentSize(QSizeF visible) {
    canvas->reportDivider();
    return canvas->contentSize(visible);
}

void CodeScrollContainer::magnify(double delta) {
    if (canvas->delegate) canvas->delegate->magnify(delta);
}

void CodeScrollContainer::resizeEvent(QResizeEvent* event) {
    ScrollPane::resizeEvent(event);
    if (height() <= 1) return;
    if (onResized) onResized();
    // The list is emptied before the first action runs, so each runs once and one that adds
    // another does not disturb the loop.
    for (const auto& action : std::exchange(laidOutActions, {})) action();
}

double CodeScrollContainer::heightOfRow(int row) {
    const auto* layout = canvas->currentWrapLayout();
    return (layout ? layout->rowAtUnwrapped(row, canvas->document->segments) : row) * canvas->codeFont.lineHeight;
}

void CodeScrollContainer::scrollToRow(int row, bool animated, double fraction) {
    scrollToY(heightOfRow(row) - fraction * height(), animated);
}

void CodeScrollContainer::scrollToLine(int line, double fraction) {
    if (!canvas->isText()) return;
    const int row = canvas->rowOfLine(line, Side::right);
    const double top = heightOfRow(row), height = std::max(heightOfRow(row + 1) - top, 0.0);
    scrollToY(top + fraction * height, false);
}

// `y` is the row's upper edge, so a `bottom` of 1 asks that its first screen row fits in full.
bool CodeScrollContainer::isRowVisible(int row, double top, double bottom) {
    const double y = heightOfRow(row) - canvas->scrollOrigin.y(), line = canvas->codeFont.lineHeight;
    return y >= top * line && y <= height() - bottom * line;
}

}  // namespace qorv
