#include "store/TypedAhead.h"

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
        if (window) follow(window->focusWidget() ? window->focusWidget() : window.data());
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { follow(now); });
    }

    bool waitsFor(const AppStore& other) const { return !hasCome && store.lock().get() == &other; }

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
    void follow(QWidget* now) {
        if (!now || now->window() != window) return;
        keys.keepFrom(*now);
        if (!hasCome || !qobject_cast<QLineEdit*>(now)) return;
        // A turn later: whoever gives a field the keyboard may select its text then.
        onMain([self = QPointer(this), field = QPointer(now)] {
            if (!self || !field || self->window->focusWidget() != field) return;
            self->deleteLater();
            self->keys.passOn(*field);
        });
    }

    std::weak_ptr<AppStore> store;
    QPointer<Window> window;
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

static QPointer<DialogAhead>& latest() {
    static QPointer<DialogAhead> latest;
    return latest;
}

std::shared_ptr<void> typedAhead(AppStore& store) {
    if (!store.window) return {};
    latest() = new DialogAhead(store);
    return std::make_shared<Waiting>(latest());
}

bool isTypedAhead(const AppStore& store) { return latest() && latest()->waitsFor(store); }

}  // namespace qorv
