/*
 * Holds back key presses, committed text and edit commands in one queue and replays them later
 * into a view. An event filter on the watched view fills the queue, and edit commands are added by
 * whoever finds the keeper through the shared list. Ending the watch leaves the queue as it is, so
 * a replay can come long after the keyboard has gone. While one object replays, a shared flag
 * makes the filters of all others let keys through.
 */
#include "platform/input/keysahead.h"

#include "platform/windows/focus.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QScopedValueRollback>

#include <algorithm>
#include <ranges>
#include <utility>

namespace qorv {

void KeysAhead::keepFrom(QWidget& view) {
    // Ends an earlier watch, so that an object has one source and one place in the list.
    leave();
    source = &view;
    keepers.push_back(this);
    view.installEventFilter(this);
    QGuiApplication::inputMethod()->update(Qt::ImEnabled);
}

void KeysAhead::passOn(QWidget& view) {
    // Empties the queue before anything is sent, so that a rest put back below stands alone or
    // ahead of newer events.
    auto kept = std::exchange(events, {});
    leave();
    const QScopedValueRollback<bool> now(isPassingOn, true);
    // An event sent below may delete the view.
    const QPointer receiver(&view);
    const QPointer focused = view.window()->focusWidget();
    for (auto event = kept.begin(); event != kept.end(); ++event) {
        if (!receiver || receiver->window()->focusWidget() != focused) {               // a Return may have led elsewhere
            // After "a", Return, "b", where Return moves the focus, "b" goes back unsent. The
            // inserter moves along, so the order stays.
            if (keepsRest) std::move(event, kept.end(), std::inserter(events, events.begin()));
            return;
        }
        if (const auto* edit = std::get_if<StandardEdit>(&*event)) perform(receiver, *edit);
        else QCoreApplication::sendEvent(receiver, std::get<0>(*event).get());
    }
}

const QKeyEvent* KeysAhead::pressIn(const Event& event) {
    const auto* kept = std::get_if<std::unique_ptr<QEvent>>(&event);
    return kept ? dynamic_cast<const QKeyEvent*>(kept->get()) : nullptr;
}

// A first Return may still be of the choice that has led to the question.
bool KeysAhead::isAnswer() const {
    // A repeat comes from a Return held down since earlier, so it does not count as an answer.
    const QKeyEvent* last = events.size() > 1 ? pressIn(events.back()) : nullptr;
    return last && !last->isAutoRepeat() && (last->key() == Qt::Key_Return || last->key() == Qt::Key_Enter);
}

bool KeysAhead::hasTab() const {
    return std::ranges::any_of(events, [](const Event& event) {
        const QKeyEvent* press = pressIn(event);
        return press && (press->key() == Qt::Key_Tab || press->key() == Qt::Key_Backtab);
    });
}

void KeysAhead::takeFrom(KeysAhead& other) {
    std::ranges::move(other.events, std::back_inserter(events));
    // The moved events have left null pointers behind, which must not be replayed.
    other.drop();
}

KeysAhead* KeysAhead::keeper(const QWidget& view) {
    // Searched from the newest, so a later keeper of the same view wins.
    const auto found = std::ranges::find(keepers | std::views::reverse, &view, [](auto* keys) { return keys->source.data(); });
    return isPassingOn || found == keepers.rend() ? nullptr : *found;
}

bool KeysAhead::keep(StandardEdit edit) {
    if (isWanted && !isWanted()) return leave(), false;
    events.emplace_back(edit);
    return true;
}

void KeysAhead::leave() {
    if (source) source->removeEventFilter(this);
    source.clear();
    std::erase(keepers, this);
}

void KeysAhead::drop() {
    events.clear();
    leave();
}

bool KeysAhead::eventFilter(QObject*, QEvent* event) {
    // Losing the focus still has to end the watch during a replay.
    if (isPassingOn && event->type() != QEvent::FocusOut) return false;                 // what another one has kept
    const bool types = event->type() == QEvent::KeyPress || event->type() == QEvent::InputMethod;
    if (types && isWanted && !isWanted()) return leave(), false;
    switch (event->type()) {
        case QEvent::KeyPress:
            if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) return leave(), false;
            // Qt's event lives only until this returns, hence the copy.
            events.emplace_back(std::unique_ptr<QEvent>(event->clone()));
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
            // Keeps the input method working even if the view itself would refuse it for now.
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
