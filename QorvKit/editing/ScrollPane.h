// Scrolls a text that fills it, and leads past the ends of a file into its neighbours. The view never moves: it paints what lies
// at its scroll origin. There are no scroll bars either; a view paints its own.

#pragma once

#include "editing/OverscrollStep.h"
#include "platform/tasks/timers.h"

#include <QWidget>

#include <functional>
#include <optional>

namespace qorv {

class TextEditor;

class ScrollPane : public QWidget {
   public:
    // For the owner. All may be missing; directions are -1 for the file before and 1 for the next one.
    std::function<void()> onUserScroll;
    std::function<void()> onScrolled;              // after every change of the position
    std::function<std::optional<QString>(int direction)> neighbourFile;    // its name
    std::function<void(int direction)> onOverscroll;                       // without it the ends are just ends

    // Every target is taken back into the content. `animated`: within 0.16 s.
    void scrollToY(double y, bool animated);
    void scrollToX(double x);
    void scrollBy(QPointF delta);

    void syncContentSize();                        // after the view's content has changed
    double farthestY() const;
    double farthestX() const;
    double endShare() const;                       // how much of its last screenful has come up: 0 to 1
    void goTowardsEnd(double share);               // by this part of what is left below

    OverscrollStep overscroll;
    std::optional<OverscrollStep::Hint> overscrollHint;

   protected:
    explicit ScrollPane(QWidget* parent);

    // Of the view.
    virtual QWidget* view() const = 0;
    virtual TextEditor& editor() const = 0;        // the same
    virtual QPointF origin() const = 0;            // beyond the ends while it is pulled there
    virtual void setOrigin(QPointF origin) = 0;
    virtual QSizeF contentSize(QSizeF visible) = 0;
    virtual void magnify(double) {}                // a pinch: 0.1 is a tenth larger

    void restart(bool keepPosition);               // with another content
    bool event(QEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void wheelEvent(QWheelEvent*) override;

   private:
    class Bar;

    void moveTo(QPointF origin);                   // as it is
    QPointF inContent(QPointF origin) const;
    QPointF pulled(QPointF delta) const;
    void glide(double from, double to);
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
