#include "platform/input/keysahead.h"

#include "platform/windows/focus.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QScopedValueRollback>

#include <utility>

namespace qorv {

void KeysAhead::keepFrom(QWidget& view) {
    leave();
    source = &view;
    view.installEventFilter(this);
    QGuiApplication::inputMethod()->update(Qt::ImEnabled);
}

void KeysAhead::passOn(QWidget& view) {
    const auto kept = source ? std::exchange(events, {}) : decltype(events)();
    drop();
    const QScopedValueRollback<bool> now(isPassingOn, true);
    const QPointer receiver(&view);
    const QPointer focused = view.window()->focusWidget();
    for (const auto& event : kept) {
        if (!receiver || receiver->window()->focusWidget() != focused) return;         // a Return may have led elsewhere
        QCoreApplication::sendEvent(receiver, event.get());
    }
}

void KeysAhead::leave() {
    if (source) source->removeEventFilter(this);
    source.clear();
}

void KeysAhead::drop() {
    events.clear();
    leave();
}

bool KeysAhead::eventFilter(QObject*, QEvent* event) {
    if (isPassingOn && event->type() != QEvent::FocusOut) return false;                 // what another one has kept
    const bool types = event->type() == QEvent::KeyPress || event->type() == QEvent::InputMethod;
    if (types && isWanted && !isWanted()) return leave(), false;
    switch (event->type()) {
        case QEvent::KeyPress:
            if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) return drop(), false;
            events.emplace_back(event->clone());
            return true;
        case QEvent::InputMethod: {                // what is still composed shows in the candidate list alone
            const QString text = static_cast<QInputMethodEvent*>(event)->commitString();
            if (text.isEmpty()) return true;
            auto committed = std::make_unique<QInputMethodEvent>();
            committed->setCommitString(text);
            events.push_back(std::move(committed));
            return true;
        }
        case QEvent::InputMethodQuery: {
            auto& query = *static_cast<QInputMethodQueryEvent*>(event);
            query.setValue(Qt::ImEnabled, true);
            query.accept();
            return true;
        }
        case QEvent::FocusOut:
            if (!isPassing(static_cast<QFocusEvent*>(event)->reason())) leave();
            return false;
        default: return false;
    }
}

}  // namespace qorv
