#include "store/TypedAhead.h"

#include "platform/input/input.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"
#include "platform/windows/window.h"
#include "store/AppStore.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

namespace qorv {

namespace {

using namespace std::chrono_literals;

class Keeper : public QObject {
   public:
    explicit Keeper(AppStore& store)
        : store(store.weak_from_this()), window(store.window) {
        monitor.emplace(InputEvent::KeyDown, [this](const InputEvent& key) { return keep(key); });
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
            const auto kept = this->store.lock();
            auto* field = qobject_cast<QLineEdit*>(now);
            // A turn later: whoever gives a field the keyboard may select its text then.
            if (field && isAwaited && kept && kept->popup.peek() == Popup::dialog)
                onMain([self = QPointer(this), field = QPointer(field)] { if (self) self->passOn(field); });
        });
    }

    // A dialog that was there before is another one's.
    void dialogMustBeThere() {
        const auto kept = store.lock();
        if (!kept || kept->popup.peek() != Popup::dialog) return end();
        isAwaited = true;
        tooLate = after(1s, [this] { end(); });
    }

   private:
    bool keep(const InputEvent& key) {
        const bool types = !key.text.isEmpty() && !(key.mods & (Mod::Command | Mod::Option | Mod::Control));
        if (key.window != window || (!types && key.key != Key::Return && key.key != Key::Backspace)) return false;
        keys.push_back(key);
        return true;
    }

    void end() {
        monitor.reset();
        deleteLater();
    }

    // The field may have lost the keyboard by now, or lose it to what a Return opens.
    void passOn(const QPointer<QLineEdit>& field) {
        if (!field || !field->hasFocus()) return;
        end();
        for (const auto& key : std::exchange(keys, {})) {
            const int code = key.key == Key::Return ? Qt::Key_Return : key.key == Key::Backspace ? Qt::Key_Backspace : 0;
            QKeyEvent press(QEvent::KeyPress, code, {}, key.text);
            if (field && field->hasFocus()) QCoreApplication::sendEvent(field, &press);
        }
    }

    std::weak_ptr<AppStore> store;
    QPointer<Window> window;
    std::vector<InputEvent> keys;
    bool isAwaited = false;                        // its dialog has been asked for, its field comes next
    Timer tooLate;
    std::optional<EventMonitor> monitor;
};

// What the task holds. The keeper may have ended by itself.
struct Waiting {
    explicit Waiting(Keeper* keeper) : keeper(keeper) {}
    ~Waiting() {
        if (keeper) keeper->dialogMustBeThere();
    }
    QPointer<Keeper> keeper;
};

}  // namespace

std::shared_ptr<void> typedAhead(AppStore& store) { return std::make_shared<Waiting>(new Keeper(store)); }

}  // namespace qorv
