/*
 * Records one shortcut at a time: start() puts an event monitor in place, and handle() judges each
 * event until a key, Escape, a left click or another window ends it through stop().
 */
#include "store/ShortcutRecorder.h"

#include "settings/Keymap.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"

namespace qorv {

void ShortcutRecorder::start(const QString& id, AppStore& store) {
    stop();
    commandID.set(id);
    monitor = std::make_unique<EventMonitor>(InputEvent::KeyDown | InputEvent::MouseDown,
                                             [this, weak = store.weak_from_this()](const InputEvent& event) {
                                                 // The monitor does not keep the store alive; once
                                                 // that is gone, events pass through untouched.
                                                 auto kept = weak.lock();
                                                 return kept && handle(event, *kept);
                                             });
}

void ShortcutRecorder::stop() {
    monitor.reset();
    commandID.set({});
}

bool ShortcutRecorder::handle(const InputEvent& event, AppStore& store) {
    if (event.window != store.window) return stop(), false;            // somebody types there
    if (event.type == InputEvent::MouseDown) {     // the click does what it always does
        if (event.button == Qt::LeftButton) stop();
        return false;
    }
    // Copied, because stop() empties `commandID` before setShortcut needs it.
    const QString id = *commandID.peek();
    const auto key = keyText(event);
    if (!event.mods && event.key == Key::Escape) {
        stop();
    } else if (!event.mods && (event.key == Key::Backspace || event.key == Key::Delete)) {
        stop();
        CommandKeys::setShortcut(store, id, {}, {});
    } else if (const auto problem = key ? shortcutProblem(*key, event.mods) : std::nullopt) {
        // The recording goes on, so another key can be tried at once.
        store.showToast(*problem);
    } else if (key) {
        stop();
        CommandKeys::setShortcut(store, id, *key, event.mods);
    }
    // Keys that gave no shortcut are swallowed as well.
    return true;
}

}  // namespace qorv
