#include "store/AwaitedDialog.h"

#include "model/Project.h"
#include "platform/input/input.h"
#include "platform/input/keysahead.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"
#include "platform/text/language.h"
#include "platform/windows/window.h"
#include "store/AppStore.h"
#include "view/focus.h"

#include <QApplication>
#include <QLineEdit>

namespace qorv::AwaitedDialog {

namespace {

using namespace std::chrono_literals;

// Uses up the keys that are meant for the dialog and answer nothing. They don't count as presses.
class Awaited : public Keys, public std::enable_shared_from_this<Awaited> {
   public:
    Awaited(AppStore& store, Errand errand) : store(store.weak_from_this()), window(store.window), errand(std::move(errand)) {
        all.push_back(this);
    }
    ~Awaited() override { std::erase(all, this); }
    virtual bool hasField() const { return false; }

    const std::weak_ptr<AppStore> store;
    const QPointer<Window> window;
    const Errand errand;
    static inline std::vector<Awaited*> all;

   protected:
    virtual bool usesUp(const InputEvent& key) { return isAnswer(key); }

   private:
    bool drops(const InputEvent& key) {
        const auto kept = store.lock();
        const bool answersAnother = kept && kept->popup.peek() == Popup::dialog;
        if (!kept || !window || key.window != window || answersAnother) return false;
        if ((key.repeat ? window->pressedAt : window->pressedBefore) > errand.askedAt() || !usesUp(key)) return false;
        if (!key.repeat) window->pressIsForLater();
        return true;
    }

    const EventMonitor presses{InputEvent::KeyDown, [this](const InputEvent& key) { return drops(key); }};
};

// Follows the keyboard from view to view until the dialog has come, and gives its field what was typed on the way.
class TypedAhead : public QObject {
   public:
    TypedAhead(AppStore& store, double since)
        : store(store.weak_from_this()), window(store.window), origin(store.window->focusWidget()), since(since) {
        keys.isWanted = [this] { return takesPress(); };
        keys.keepsRest = true;
        follow(window->focusWidget() ? window->focusWidget() : window.data());
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { follow(now); });
    }

    bool isAnswered() const { return wasAnswered || keys.isAnswer(); }
    std::optional<QString> answer(const DialogRequest::Input& input) {
        if (!isAnswered() || keys.hasTab()) return {};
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
        wasAnswered |= keys.isAnswer();
        if (wasAnswered && !hasCome && !isHeldReturn) return false;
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
    const double since;
    KeysAhead keys;
    Timer tooLate;
    Listening closing;
    bool hasCome = false, wasAnswered = false, isInNext = false;
};

class AwaitedField : public Awaited {
   public:
    AwaitedField(AppStore& store, const Errand& errand)
        : Awaited(store, errand), typed(store.window ? new TypedAhead(store, errand.askedAt()) : nullptr) {}
    ~AwaitedField() override {
        if (typed) typed->dialogMustBeThere();
    }

    std::optional<QString> answer(const DialogRequest::Input& input) override {
        auto text = typed ? typed->answer(input) : std::nullopt;
        if (text) delete typed;
        return text;
    }
    bool isCancelled() const override { return wasCancelled; }
    bool hasField() const override { return true; }

   private:
    bool usesUp(const InputEvent& key) override {
        if (key.key != Key::Escape || !typed || typed->isAnswered()) return false;
        delete typed;
        return wasCancelled = true;
    }

    QPointer<TypedAhead> typed;
    bool wasCancelled = false;
};

// A silent host: who hears nothing would ask again.
void tellWhoIsAwaited(AppStore& store) {
    const auto* project = store.selectedProject();
    const auto host = project ? project->url.sshTarget() : std::nullopt;
    if (host) store.showToast(fill(say("Waiting for %1 to answer…", "正在等待 %1 回复…"), host->address()));
}

template <class Kind>
void start(AppStore& store, MakeTask task) {
    const ErrandScope asked{Errand::current()};
    const auto keys = std::make_shared<Kind>(store, Errand::current());
    const auto lasts = std::make_shared<Timer>(after(2s, [weak = store.weak_from_this()] {
        if (const auto kept = weak.lock()) tellWhoIsAwaited(*kept);
    }));
    spawn(store.weak_from_this(), [keys, lasts, task = std::move(task)]() mutable { return task(); });
}

}  // namespace

void withField(AppStore& store, MakeTask task) { start<AwaitedField>(store, std::move(task)); }
void withoutField(AppStore& store, MakeTask task) { start<Awaited>(store, std::move(task)); }
std::shared_ptr<Keys> withField(AppStore& store, const Errand& errand) { return std::make_shared<AwaitedField>(store, errand); }
std::shared_ptr<Keys> withoutField(AppStore& store, const Errand& errand) { return std::make_shared<Awaited>(store, errand); }

std::shared_ptr<Keys> keysOf(const AppStore& store, const Errand& errand, bool hasField) {
    const auto isMeant = [&](const Awaited* one) {
        return one->window == store.window && one->errand.isSameAs(errand) && one->hasField() == hasField;
    };
    const auto found = std::ranges::find_if(Awaited::all, isMeant);
    return found == Awaited::all.end() ? nullptr : (*found)->shared_from_this();
}

bool isAnswer(const InputEvent& key) {
    return !key.mods && (key.key == Key::Return || key.key == Key::Space || key.key == Key::Escape);
}

}  // namespace qorv::AwaitedDialog
