// The overview of all changes at the right edge, which is also the scroll bar, and the bar below lines that are too wide.

#include "canvas/CanvasPainter.h"

#include "canvas/CodeScrollContainer.h"
#include "platform/drawing/shapes.h"

#include <cmath>

namespace qorv {

// ---------------------------------------------------------------------------------------------------- Places

// Short documents stand there at their own size.
double CodeCanvasView::rulerScale() { return std::min(height() / (scrollRowCount() + 3), codeFont.lineHeight); }

// Where the thumb is held, from its middle; beside it nothing is.
double CodeCanvasView::heldInThumb(double y) {
    // Turns ruler pixels per row into ruler pixels per document pixel. With 1197 rows in a height
    // of 600, rulerScale is 600 / 1200 = 0.5; at 20 pixels a line the factor is 0.025, and an
    // origin of 10000 puts the middle at 10300 * 0.025 = 257.5.
    const double scale = rulerScale() / codeFont.lineHeight, middle = (scrollOrigin.y() + height() / 2.0) * scale;
    // Half the thumb counts as at least 8 pixels, so that a very short one can still be caught.
    return std::abs(y - middle) <= std::max(height() * scale / 2, 8.0) ? y - middle : 0;
}

// Reverses the sum in heldInThumb: y is where the middle of the view goes. With the numbers there,
// 257.5 / 0.5 * 20 - 300 is 10000 again. The lower bound on the scale keeps a view without height
// from dividing by zero.
void CodeCanvasView::scrollFromRuler(double y) {
    if (!container) return;
    if (container->onUserScroll) container->onUserScroll();
    container->scrollToY(y / std::max(rulerScale(), 0.0001) * codeFont.lineHeight - height() / 2.0, false);
}

std::optional<CodeCanvasView::SidewaysBar> CodeCanvasView::sidewaysBarGeometry() {
    if (wrapsLines || !isText()) return {};
    SidewaysBar bar;
    bar.range = contentSize(size()).width() - width();
    if (bar.range <= 0.5) return {};
    // Both panes scroll sideways together, so the narrower one sets how much counts as seen.
    double seen = textFrame(Side::right).width();
    if (isSideBySide()) seen = std::min(seen, textFrame(Side::left).width());
    seen = std::max(seen, 1.0);
    const double room = std::max(width() - rulerWidth, 0.0), inset = prominentScrollbar ? 0 : 1;
    // The thumb takes the seen share of the track: 500 seen with a range of 500 fills half of it.
    // The outer min comes last, so a track shorter than 24 wins over the least length.
    const double thumb = std::min(std::max(room * seen / (seen + bar.range), 24.0), room);
    bar.track = {0, height() - rulerWidth, room, rulerWidth};
    // The thumb moves over what it leaves free of the track, so at the full range its right end
    // meets the end of the track.
    bar.thumb = {(room - thumb) * std::clamp(scrollOrigin.x() / bar.range, 0.0, 1.0), bar.track.top() + inset, thumb,
                 rulerWidth - 2 * inset};
    return bar;
}

// ---------------------------------------------------------------------------------------------------- Painting

QColor CanvasPainter::thumbColor(double strength) const {
    // A prominent bar needs more ink than the theme gives: an alpha of 0.1 becomes 0.35, and a
    // strength of 1.4 makes that 0.49.
    const double alpha = theme.rulerThumb.alphaF();
    return withAlpha(theme.rulerThumb,
                     std::min(strength * (canvas.prominentScrollbar ? std::clamp(alpha * 3.5, 0.3, 0.45) : alpha), 1.0));
}

// Those of one kind that touch become one.
CodeCanvasView::RulerMarks CanvasPainter::rulerMarks(double scale, double ratio) {
    // Keeps one open mark for each kind and closes it when a hunk of that kind begins beyond it.
    // This relies on hunks coming in ascending order. Marks are stored as they close, so they are
    // not sorted by place.
    CodeCanvasView::RulerMarks result{scale, ratio};
    std::array<std::optional<CodeCanvasView::RulerMarks::Mark>, 5> pending;
    const auto flush = [&](size_t kind) {
        if (pending[kind]) result.marks.push_back(*pending[kind]);
        pending[kind].reset();
    };
    // Edges are rounded to device pixels: at a ratio of 2, 30.3 becomes 30.5.
    const auto aligned = [&](double row) { return std::round(row * scale * ratio) / ratio; };
    auto* layout = canvas.currentWrapLayout();
    for (int i = 0; i < canvas.hunkRows.size(); i++) {
        const Hunk& hunk = canvas.document->hunks[i];
        int first = canvas.hunkRows[i];
        // In one column the old lines stand above the new ones, so their counts add up; otherwise
        // they share rows and the longer side counts.
        int count = canvas.isUnified() ? hunk.leftCount + hunk.rightCount : std::max(hunk.leftCount, hunk.rightCount);
        if (layout) std::tie(first, count) = layout->rowSpanOfHunk(i, first, *canvas.document);
        const double top = aligned(first), bottom = std::max(aligned(first + count), top + 2);
        const size_t kind = size_t(changeOf(hunk));
        // Marks from 10 to 12 and from 12 to 14 join, as equality does not separate them.
        if (!pending[kind] || top > pending[kind]->bottom) {
            flush(kind);
            pending[kind] = {top, bottom, kind};
        } else {
            pending[kind]->bottom = std::max(bottom, pending[kind]->bottom);
        }
    }
    for (size_t kind = 1; kind < pending.size(); kind++) flush(kind);
    return result;
}

void CanvasPainter::paintRuler() {
    const int rows = canvas.canvasRowCount();
    const QRectF column(canvas.width() - CodeCanvasView::rulerWidth, 0, CodeCanvasView::rulerWidth, canvas.height());
    // The widget paints opaquely, so the column has to be filled even when there is nothing to
    // mark.
    painter.fillRect(column, theme.background);
    if (rows == 0 || !column.intersects(dirty)) return;
    const double scale = canvas.rulerScale(), most = (canvas.scrollRowCount() + 3) * line;

    const double ratio = canvas.devicePixelRatioF();
    // The cache knows its scale and ratio only. Whatever else moves hunks has to reset it, as
    // rebuildHunkRows and rebuildWrapLayout do.
    if (!canvas.rulerMarks || canvas.rulerMarks->scale != scale || canvas.rulerMarks->ratio != ratio)
        canvas.rulerMarks = rulerMarks(scale, ratio);
    for (const auto& [top, bottom, change] : canvas.rulerMarks->marks) {
        painter.fillRect(QRectF(column.left() + 3, top, 6, bottom - top), tints[change].mark);
    }

    if (most <= column.height()) return;
    const bool isProminent = canvas.prominentScrollbar;
    // Rows in view times pixels per row: 600 / 20 * 0.5 gives 15, which a prominent thumb raises
    // to 20.
    const double inset = isProminent ? 0 : 1, length = std::max(isProminent ? 20.0 : 12.0, column.height() / line * scale);
    // A thumb raised to its least length is longer than its share and would run out at the bottom
    // without this limit.
    const QRectF thumb(column.left() + inset, std::min(view.y / line * scale, column.height() - length),
                       column.width() - 2 * inset, length);
    const double radius = isProminent ? 1 : 3;
    fillShape(painter, thumb, radius, withAlpha(theme.background, 0.5));    // or it would drown among the marks of a busy file
    fillShape(painter, thumb, radius, thumbColor(1));
}

void CanvasPainter::paintSidewaysBar() {
    const auto bar = canvas.sidewaysBarGeometry();
    if (!bar) return;
    const bool isHot = canvas.sidewaysHot || canvas.gesture == CodeCanvasView::Gesture::sideways;
    const double strength = canvas.prominentScrollbar ? (isHot ? 1.4 : 1) : isHot ? 2.2 : 1.4;
    fillShape(painter, bar->thumb, canvas.prominentScrollbar ? 1 : 3, thumbColor(strength));
}

}  // namespace qorv
