/*
 * Swallows text-changing keys in a view that has the keyboard without having been chosen by the
 * user. One object per view does it, hung on the view as its child: it monitors keys and clicks,
 * filters the view's own events, and deletes itself once the user turns to the view or the focus
 * goes. Whether it exists is the main state, so the questions at the end only search the children
 * for it.
 */
#include "view/losttext.h"

#include "platform/input/input.h"
#include "platform/input/keysahead.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"

#include <QCoreApplication>
#include <QFocusEvent>
#include <QInputMethodQueryEvent>

namespace qorv::view {

namespace {

constexpr double moment = 0.5;                     // seconds

// Keys that change a text. So does undo: without a text it would take back what was done to files.
bool isForTexts(const InputEvent& key) {
    switch (key.key) {
        case Key::Return:
        case Key::Space:
        case Key::Backspace:
        case Key::Delete: return true;
        default: break;
    }
    // Shift is left out, so a capital still types and Command+Shift+Z counts as Command+Z.
    const Mods beside = key.mods & ~Mods(Mod::Shift);
    const bool types = !key.text.isEmpty() && key.text[0].isPrint() && !beside;
    const bool edits = key.base == u"z" || key.base == u"x" || key.base == u"v";
    return types || (edits && beside == Mod::Command);
}

bool isCommand(const InputEvent& key) { return key.mods & ~Mods(Mod::Shift) || key.key >= Key::F1; }

// Drops the keys. It is deleted with the view, or when another one gets the keyboard.
class KeptTyping : public QObject {
   public:
    explicit KeptTyping(QWidget& heir) : QObject(&heir), heir(heir) { heir.installEventFilter(this); }

    bool isInWord = false;                         // the last key was dropped

   protected:
    bool eventFilter(QObject*, QEvent* event) override {
        const bool loses = event->type() == QEvent::FocusOut && !isPassing(static_cast<QFocusEvent*>(event)->reason());
        const bool isMeant = event->type() == QEvent::DynamicPropertyChange && !heir.property(hasItUnasked).toBool();
        // No member may be touched after this; the false lets the view handle the event itself.
        if (loses || isMeant) delete this;
        return false;
    }

   private:
    bool swallows(const InputEvent& event) {
        const Window* window = windowOf(&heir);
        if (event.window != window || focusedView(window) != &heir || KeysAhead::keeper(heir)) return false;
        // Asked before isCommand, which would take Command+V for a command and let it through.
        if (event.type == InputEvent::KeyDown && isForTexts(event)) return isInWord = true;
        if (event.type == InputEvent::KeyDown && isCommand(event)) return isInWord = false;
        // An arrow 0.2 s after the press before it is swallowed; after 0.7 s it ends the dropping
        // and reaches the view.
        if (event.type == InputEvent::KeyDown && window->pressedAt - window->pressedBefore < moment) return true;
        delete this;
        return false;
    }

    QWidget& heir;
    EventMonitor input{InputEvent::KeyDown | InputEvent::MouseDown, [this](const InputEvent& event) { return swallows(event); }};
};

const KeptTyping* keptFrom(const QWidget& heir) {
    for (const QObject* child : heir.children())
        if (auto* kept = dynamic_cast<const KeptTyping*>(child)) return kept;
    return nullptr;
}

}  // namespace

bool canBeWrittenIn(QWidget& view) {
    QInputMethodQueryEvent question(Qt::ImEnabled);
    // sendEvent returns only when the view has answered, so the value can be read at once.
    QCoreApplication::sendEvent(&view, &question);
    return question.value(Qt::ImEnabled).toBool();
}

void keepTypingFrom(QWidget& heir) {
    if (!isKeptFromTyping(heir)) new KeptTyping(heir);
}

bool isKeptFromTyping(const QWidget& view) { return keptFrom(view); }

bool isTypedOn(const QWidget& heir) {
    const auto* kept = keptFrom(heir);
    return kept && kept->isInWord;
}

}  // namespace qorv::view
