// The ribbons between the panes lead from the old lines of each change to its new ones.

#include "canvas/CanvasPainter.h"

#include "platform/drawing/shapes.h"

namespace qorv {

// Joins the rows of each hunk, and then of each fold, across the strip between the panes: extentOf
// turns a range of rows into a top and bottom for each side, and paintRibbon draws a curved band
// between the two. It needs the strip to exist, so it may only be called when the panes stand side
// by side. Clip and antialiasing are set for the strip alone and undone at the end.
void CanvasPainter::paintRibbons() {
    const QRectF strip = *canvas.connectorFrame();
    if (!strip.intersects(dirty)) return;
    painter.save();
    painter.setClipRect(strip);
    painter.fillRect(strip, theme.background);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF reach = strip.adjusted(-1, 0, 1, 0);    // no seams where the strip ends within a pixel of the screen

    const auto& hunks = canvas.document->hunks;
    for (int i = firstHunkInSight(); i < hunks.size(); i++) {
        const Hunk& hunk = hunks[i];
        const Extent left = extentOf(Side::left, hunk.lines(Side::left));
        const Extent right = extentOf(Side::right, hunk.lines(Side::right));
        // Ends only when both sides begin below the strip; one that starts at 900 on the left but
        // 300 on the right still shows in a height of 600. Later hunks lie lower still.
        if (std::min(left.top, right.top) > strip.height()) break;
        const Tint& tint = tintOf(changeOf(hunk));
        const bool isLeftOut = canvas.commitTicks && canvas.commitTicks->inclusionOf(hunk) == Inclusion::off;
        paintRibbon(reach, left, right, isLeftOut ? leftOut(tint.line) : tint.line,
                    isPointedOut(i) ? tint.mark : QColor());
    }
    if (const auto* layout = canvas.currentWrapLayout()) {
        for (const WrapLayout::Fold& fold : layout->folds) {
            const Extent left = extentOf(Side::left, fold.rows[0]), right = extentOf(Side::right, fold.rows[1]);
            if (std::min(left.top, right.top) > strip.height()) break;
            paintRibbon(reach, left, right, foldColor(false), {});
        }
    }
    painter.restore();
}

CanvasPainter::Extent CanvasPainter::extentOf(Side pane, const Range& rows) {
    const Extent extent{topOf(rows.from, pane), topOf(rows.to, pane)};
    // An insertion has no old rows: at y = 200 its left end runs from 199 to 201, so the ribbon
    // does not shrink to nothing.
    return rows.isEmpty() ? Extent{extent.top - 1, extent.bottom + 1} : extent;       // as thick as the mark in the pane
}

void CanvasPainter::paintRibbon(const QRectF& strip, Extent left, Extent right, const QColor& fill, const QColor& edge) {
    const double height = strip.height(), middle = strip.center().x();
    if (std::max(left.bottom, right.bottom) < 0) return;
    for (Extent* end : {&left, &right}) *end = {std::max(end->top, -height), std::min(end->bottom, 2 * height)};
    const auto across = [&](QPainterPath& path, double from, double toX, double to) {
        // Both control points lie in the middle, each at the height of its own end, so the curve
        // leaves and arrives level.
        path.cubicTo(middle, from, middle, to, toX, to);
    };

    QPainterPath band(QPointF(strip.left(), left.top));
    across(band, left.top, strip.right(), right.top);
    band.lineTo(strip.right(), right.bottom);
    across(band, right.bottom, strip.left(), left.bottom);
    band.closeSubpath();
    painter.fillPath(band, fill);

    if (!edge.isValid()) return;
    QPainterPath edges(QPointF(strip.left(), left.top));
    across(edges, left.top, strip.right(), right.top);
    // A new start, not a line, so that the two edges are stroked without the upright sides.
    edges.moveTo(strip.left(), left.bottom);
    across(edges, left.bottom, strip.right(), right.bottom);
    painter.strokePath(edges, pen(edge, 1));
}

}  // namespace qorv
