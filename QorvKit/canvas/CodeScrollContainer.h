// Scrolls a code canvas.

#pragma once

#include "canvas/CodeCanvasView.h"
#include "editing/ScrollPane.h"

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class CodeScrollContainer : public ScrollPane {
   public:
    explicit CodeScrollContainer(QWidget* parent = nullptr);

    CodeCanvasView* const canvas;

    // For the owner. All may be missing.
    std::function<void(std::optional<double> x)> onDividerPlaced;          // the strip between the panes; none: there is none
    std::function<void()> onResized;
    QList<std::function<void()>> laidOutActions;   // run once, as soon as there is a real size

    using QWidget::show;
    void show(std::shared_ptr<DiffDocument> document, CodeCanvasView::Mode mode, bool keepPosition);

    void scrollToRow(int row, bool animated, double fraction);             // a canvas row, at that part of the height
    void scrollToLine(int line, double fraction);  // of the right text: which part of it lies above the upper edge
    bool isRowVisible(int row, double top, double bottom);                 // a canvas row; margins in rows

   protected:
    QWidget* view() const override { return canvas; }
    TextEditor& editor() const override { return *canvas; }
    QPointF origin() const override { return canvas->scrollOrigin; }
    void setOrigin(QPointF origin) override { canvas->setScrollOrigin(origin); }
    QSizeF contentSize(QSizeF visible) override;
    void magnify(double delta) override;
    void resizeEvent(QResizeEvent*) override;

   private:
    double heightOfRow(int row);                   // of a canvas row, from the top of the content
};

}  // namespace qorv
