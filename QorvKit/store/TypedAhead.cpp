#include "store/TypedAhead.h"

#include "platform/input/input.h"
#include "platform/input/keysahead.h"
#include "platform/tasks/timers.h"
#include "platform/windows/window.h"
#include "store/AppStore.h"
#include "view/focus.h"

#include <QApplication>
#include <QLineEdit>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// Follows the keyboard from view to view until the dialog has come, and gives its field what was typed on the way.
class DialogAhead : public QObject {
   public:
    explicit DialogAhead(AppStore& store)
        : store(store.weak_from_this()), window(store.window), origin(store.window->focusWidget()) {
        keys.isWanted = [this] { return takesPress(); };
        keys.keepsRest = true;
        follow(window->focusWidget() ? window->focusWidget() : window.data());
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { follow(now); });
        onMain([self = QPointer(this)] { if (self) self->begun = seconds(); });
    }

    // The errand of the awaited dialog has begun in the same turn as this. Any other dialog is another question, as of a push
    // that wants a password meanwhile.
    bool waitsFor(const AppStore& other, const Errand& errand) const {
        const double asked = errand.askedAt();
        return !hasCome && store.lock().get() == &other && asked >= since && (!begun || asked <= *begun);
    }

    std::optional<QString> answer(const DialogRequest::Input& input) {
        if (!(isAnswered || keys.isAnswer()) || keys.hasTab()) return {};
        QLineEdit field(input.text);
        if (input.selection) field.setSelection(int(input.selection->at), int(input.selection->length));
        else field.selectAll();
        keys.passOn(field);
        return field.text();
    }

    // The task has ended, so its dialog is open now, or won't come.
    void dialogMustBeThere() {
        const auto kept = store.lock();
        hasCome = kept && kept->popup.peek() == Popup::dialog;
        if (!hasCome) return end();
        tooLate = after(1s, [this] { end(); });
        closing = kept->popup.onWrite([this, &popup = kept->popup](const auto&) {
            if (popup.peek() != Popup::dialog) end();        // it was answered before its field was there
        });
    }

   private:
    // False for a key after a click, a command or the answer: with that the user has gone on to something else. Kept keys don't
    // count as such, since he still waits for the dialog.
    bool takesPress() {
        const auto* press = currentEvent();
        const bool isHeldReturn = press && press->key == Key::Return && press->repeat;
        isAnswered |= keys.isAnswer();
        if (isAnswered && !hasCome && !isHeldReturn) return false;
        if (press && press->key == Key::Escape) return keys.drop(), false;
        if (!window || (!hasCome && window->pressedBefore > since)) return false;
        window->pressIsForLater();
        return true;
    }

    void follow(QWidget* now) {
        if (!window || !now || now->window() != window) return;
        if (hasCome || window->pressedAt <= since) keys.keepFrom(*now);
        auto* field = hasCome ? qobject_cast<QLineEdit*>(now) : nullptr;
        if (!field) return;
        // A turn later it shows its text, and what of that is selected.
        view::afterTurn(*field, [self = QPointer(this), field = QPointer(field)] {
            if (self && self->window && field && self->window->focusWidget() == field) self->passOn(*field);
        });
    }

    // What follows a Tab goes into the next field, what follows the answer to the view that has the keyboard again.
    void passOn(QLineEdit& field) {
        if (std::exchange(isInNext, true)) field.selectAll();
        keys.passOn(field);
        const auto kept = store.lock();
        const bool isOpen = kept && kept->popup.peek() == Popup::dialog;
        if (!isOpen && origin && window && window->focusWidget() == origin) keys.passOn(*origin);
        if (!isOpen || keys.isEmpty()) end();
    }

    void end() {
        keys.drop();
        disconnect(qApp, nullptr, this, nullptr);
        deleteLater();
    }

    std::weak_ptr<AppStore> store;
    QPointer<Window> window;
    const QPointer<QWidget> origin;                // had the keyboard when the dialog was asked for
    const double since = seconds();
    std::optional<double> begun;                   // when the event loop went on
    KeysAhead keys;
    Timer tooLate;
    Listening closing;
    bool hasCome = false, isAnswered = false, isInNext = false;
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

static std::vector<std::weak_ptr<Waiting>> allWaiting;

std::shared_ptr<void> typedAhead(AppStore& store) {
    if (!store.window) return {};
    const auto waiting = std::make_shared<Waiting>(new DialogAhead(store));
    std::erase_if(allWaiting, [](const auto& other) { return other.expired(); });
    allWaiting.push_back(waiting);
    return waiting;
}

std::shared_ptr<void> typedAheadFor(const AppStore& store, const Errand& errand) {
    for (const auto& one : allWaiting)
        if (const auto waiting = one.lock(); waiting && waiting->ahead && waiting->ahead->waitsFor(store, errand)) return waiting;
    return nullptr;
}

// ---------------------------------------------------------------------------------------------------- Without a field

bool isAnswer(const InputEvent& key) {
    return !key.mods && (key.key == Key::Return || key.key == Key::Space || key.key == Key::Escape);
}

namespace {

struct PressedAhead {
    explicit PressedAhead(AppStore& store) : store(store.weak_from_this()), window(store.window) { all.push_back(this); }
    ~PressedAhead() { std::erase(all, this); }

    // What was dropped doesn't count as a press.
    bool drops(const InputEvent& key) const {
        const auto kept = store.lock();
        const bool answersAnother = kept && kept->popup.peek() == Popup::dialog;
        if (!kept || !window || key.window != window || answersAnother || !isAnswer(key)) return false;
        if ((key.repeat ? window->pressedAt : window->pressedBefore) > errand.askedAt()) return false;
        if (!key.repeat) window->pressIsForLater();
        return true;
    }

    const std::weak_ptr<AppStore> store;
    const QPointer<Window> window;
    const Errand errand = Errand::current();
    const EventMonitor keys{InputEvent::KeyDown, [this](const InputEvent& key) { return drops(key); }};
    static inline std::vector<PressedAhead*> all;
};

}  // namespace

std::shared_ptr<void> pressedAhead(AppStore& store) { return std::make_shared<PressedAhead>(store); }

bool isPressedAheadFor(const AppStore& store, const Errand& errand) {
    return std::ranges::any_of(PressedAhead::all, [&](const PressedAhead* one) {
        return one->window == store.window && one->errand.isSameAs(errand);
    });
}

std::optional<QString> answeredAhead(const std::shared_ptr<void>& typed, const DialogRequest::Input& input) {
    const auto& ahead = std::static_pointer_cast<Waiting>(typed)->ahead;
    auto text = ahead->answer(input);
    if (text) delete ahead;
    return text;
}

}  // namespace qorv
