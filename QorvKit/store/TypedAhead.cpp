#include "store/TypedAhead.h"

#include "platform/input/input.h"
#include "platform/input/keysahead.h"
#include "platform/tasks/timers.h"
#include "platform/windows/window.h"
#include "store/AppStore.h"

#include <QApplication>
#include <QLineEdit>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// Follows the keyboard from view to view until the dialog has come, and gives its field what was typed on the way.
class DialogAhead : public QObject {
   public:
    explicit DialogAhead(AppStore& store) : store(store.weak_from_this()), window(store.window) {
        keys.isWanted = [this] { return takesPress(); };
        follow(window->focusWidget() ? window->focusWidget() : window.data());
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { follow(now); });
    }

    // The errand of the awaited dialog is as old as this, or newer. A dialog of an older one is another question.
    bool waitsFor(const AppStore& other, const Errand& errand) const {
        return !hasCome && store.lock().get() == &other && errand.askedAt() >= since;
    }

    // The task has ended, so its dialog is open now, or won't come.
    void dialogMustBeThere() {
        const auto kept = store.lock();
        hasCome = kept && kept->popup.peek() == Popup::dialog;
        if (!hasCome) return deleteLater();
        tooLate = after(1s, [this] { deleteLater(); });
        closing = kept->popup.onWrite([this, &popup = kept->popup](const auto&) {
            if (popup.peek() == Popup::dialog) return;
            keys.drop();                           // the dialog was answered before its field was there
            deleteLater();
        });
    }

   private:
    // False for a key after a click or command: with that the user has gone on to something else. Kept keys don't count as such,
    // since he still waits for the dialog.
    bool takesPress() {
        if (const auto* press = currentEvent(); press && press->key == Key::Escape) return keys.drop(), false;
        if (!window || (!hasCome && window->pressedBefore > since)) return false;
        window->pressIsForLater();
        return true;
    }

    void follow(QWidget* now) {
        if (!window || !now || now->window() != window) return;
        if (hasCome || window->pressedAt <= since) keys.keepFrom(*now);
        if (!hasCome || !qobject_cast<QLineEdit*>(now)) return;
        // One turn later, since the text of a field may be selected right after it got the keyboard.
        onMain([self = QPointer(this), field = QPointer(now)] {
            if (!self || !self->window || !field || self->window->focusWidget() != field) return;
            self->deleteLater();
            self->keys.passOn(*field);
        });
    }

    std::weak_ptr<AppStore> store;
    QPointer<Window> window;
    const double since = seconds();
    KeysAhead keys;
    Timer tooLate;
    Listening closing;
    bool hasCome = false;
};

// What the task holds. The other one may be gone before.
struct Waiting {
    explicit Waiting(DialogAhead* ahead) : ahead(ahead) {}
    ~Waiting() {
        if (ahead) ahead->dialogMustBeThere();
    }
    QPointer<DialogAhead> ahead;
};

}  // namespace

static std::weak_ptr<Waiting> latest;

std::shared_ptr<void> typedAhead(AppStore& store) {
    if (!store.window) return {};
    const auto waiting = std::make_shared<Waiting>(new DialogAhead(store));
    latest = waiting;
    return waiting;
}

std::shared_ptr<void> latestTypedAhead(const AppStore& store, const Errand& errand) {
    const auto waiting = latest.lock();
    return waiting && waiting->ahead && waiting->ahead->waitsFor(store, errand) ? waiting : nullptr;
}

}  // namespace qorv
