// Scrolls a code canvas, which fills it, and leads past the ends of a file into its neighbours.
//
// There are no scroll bars: the canvas paints its own.

#pragma once

#include "canvas/CodeCanvasView.h"
#include "canvas/OverscrollStep.h"

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class CodeScrollContainer : public QWidget {
   public:
    explicit CodeScrollContainer(QWidget* parent = nullptr);

    CodeCanvasView* const canvas;

    // For the owner. All may be missing; directions are -1 for the file before and 1 for the next one.
    std::function<void()> onUserScroll;
    std::function<void()> onScrolled;              // after every change of the position
    std::function<void(std::optional<double> x)> onDividerPlaced;          // the strip between the panes; none: there is none
    std::function<std::optional<QString>(int direction)> neighbourFile;    // its name
    std::function<void(int direction)> onOverscroll;                       // without it the ends are just ends
    QList<std::function<void()>> laidOutActions;   // run once, as soon as there is a real size

    using QWidget::show;
    void show(std::shared_ptr<DiffDocument> document, CodeCanvasView::Mode mode, bool keepPosition);

    // Every target is taken back into the content. `animated`: within 0.16 s.
    void scrollToRow(int row, bool animated, double fraction);             // a canvas row, at that part of the height
    void scrollToY(double y, bool animated);
    void scrollToX(double x);
    void scrollBy(QPointF delta);
    bool isRowVisible(int row, double top, double bottom);                 // a canvas row; margins in rows

    void syncContentSize();                        // after rows or widths have changed
    double farthestY() const;
    double farthestX() const;

    OverscrollStep overscroll;
    std::optional<OverscrollStep::Hint> overscrollHint;

   protected:
    bool event(QEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void wheelEvent(QWheelEvent*) override;

   private:
    class Bar;

    void moveTo(QPointF origin);                   // as it is
    QPointF inContent(QPointF origin) const;
    QPointF pulled(QPointF delta) const;
    void glide(double from, double to);
    double heightOfRow(int row);                   // of a canvas row, from the top of the content
    void apply(const OverscrollStep::Outcome& outcome);
    void setOverscrollHint(const std::optional<OverscrollStep::Hint>& hint);
    void placeBar();
    OverscrollStep::Place place() const;
    std::optional<QString> neighbour(OverscrollStep::Edge edge) const;

    Timer glideTicker, hintTicker;
    QSizeF content;
    Bar* bar;
};

}  // namespace qorv
