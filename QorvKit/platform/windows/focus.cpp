/*
 * Answers which view has a window's keyboard, moves it, and finds views by place. The focus itself
 * is kept by Qt for each window; the times of the user's moves are kept by `desk()`. Changes made
 * here are followed by `checkFocus`, so that listeners hear of them in inactive windows too.
 */
#include "platform/windows/focus.h"

#include "platform/tasks/timers.h"
#include "platform/windows/desk.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace qorv {

QWidget* focusedView(const Window* window) { return window ? window->focusWidget() : nullptr; }

void giveFocus(QWidget* view) {
    // An empty value removes the property.
    view->setProperty(hasItUnasked, {});
    view->setFocus(Qt::OtherFocusReason);
    desk().checkFocus();                           // Qt says nothing while the window is inactive
}

bool isPassing(Qt::FocusReason reason) { return reason == Qt::PopupFocusReason || reason == Qt::ActiveWindowFocusReason; }

void clearFocus(Window* window) {
    if (QWidget* focused = focusedView(window)) focused->clearFocus();
    desk().checkFocus();
}

double keyboardMovedByUser() { return desk().movedByUser; }

double lastPressedAt() {
    double last = 0;
    for (const Window* window : windows()) last = std::max(last, window->pressedAt);
    return last;
}

// Sets the time without moving the focus.
void keyboardAccepted() { desk().movedByUser = seconds(); }

bool focusInside(const QWidget* view) {
    QWidget* focused = view->window()->focusWidget();
    return focused && (focused == view || view->isAncestorOf(focused));
}

QString focusName(const Window* window) {
    // Climbs from the focused view and stops short of the window, whose own name is not used.
    for (QWidget* view = focusedView(window); view && view != window; view = view->parentWidget()) {
        if (!view->objectName().isEmpty()) return view->objectName();
    }
    return {};
}

QWidget* viewAt(const Window* window, QPointF point) { return window->childAt(point.toPoint()); }

QPointF mapped(QPointF point, const QWidget* from, const QWidget* to) { return to->mapFromGlobal(from->mapToGlobal(point)); }

}  // namespace qorv
