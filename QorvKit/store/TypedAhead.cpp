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

// Goes with the keyboard until the dialog has come, and gives its field what was typed on the way.
class DialogAhead : public QObject {
   public:
    explicit DialogAhead(AppStore& store) : store(store.weak_from_this()), window(store.window) {
        keys.isWanted = [this] { return takesPress(); };
        follow(window->focusWidget() ? window->focusWidget() : window.data());
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { follow(now); });
    }

    // Its errand begins with it. An older one may ask something else meanwhile.
    bool waitsFor(const AppStore& other, const Errand& errand) const {
        return !hasCome && store.lock().get() == &other && errand.askedAt() >= since;
    }

    // A dialog that was there before is another one's.
    void dialogMustBeThere() {
        const auto kept = store.lock();
        hasCome = kept && kept->popup.peek() == Popup::dialog;
        if (!hasCome) return deleteLater();
        tooLate = after(1s, [this] { deleteLater(); });
        closing = kept->popup.onWrite([this, &popup = kept->popup](const auto&) {
            if (popup.peek() == Popup::dialog) return;
            keys.drop();                           // answered before its field had come
            deleteLater();
        });
    }

   private:
    // Whoever has pressed something else since has gone on to that. What is kept is no such press: its
    // user still waits for the dialog.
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
        // A turn later: whoever gives a field the keyboard may select its text then.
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

// What the task holds; the other may have ended by itself.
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
