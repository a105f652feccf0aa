/*
 * Combines a view's own focus events with its window's `focusChanged` signal into one yes or no.
 * Both end in `now`, which calls the listener only when the answer differs from the last.
 */
#include "platform/windows/keyboardnews.h"

#include "platform/windows/focus.h"
#include "platform/windows/window.h"

#include <QFocusEvent>

namespace qorv {

KeyboardNews::KeyboardNews(QWidget& view, std::function<void(bool)> tell, std::function<bool()> lends)
    : view(view), tell(std::move(tell)), lends(std::move(lends)) {
    view.installEventFilter(this);
}

bool KeyboardNews::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
        case QEvent::FocusIn: now(true); break;
        case QEvent::FocusOut:
            // `lends` can only keep the keyboard for a view that has it, not give it one.
            if (!isPassing(static_cast<QFocusEvent*>(event)->reason())) now(has && lends && lends());
            break;
        case QEvent::Show: follow(); break;
        case QEvent::Hide:                         // the listener may be about to go
            moves = {};
            now(false);
            break;
        default: break;
    }
    return false;
}

void KeyboardNews::follow() {
    auto* window = dynamic_cast<Window*>(view.window());
    if (!window) return;
    // Replaces an earlier subscription, as the view may be shown in another window than before.
    moves = window->focusChanged.listen([this](const QWidget*) { look(); });
    look();
}

void KeyboardNews::look() { now(view.window()->focusWidget() == &view || (has && lends && lends())); }

void KeyboardNews::now(bool hasIt) {
    // `has` is updated before the call, so a focus change made by the listener is compared with
    // the new state.
    if (std::exchange(has, hasIt) != hasIt) tell(hasIt);
}

}  // namespace qorv
