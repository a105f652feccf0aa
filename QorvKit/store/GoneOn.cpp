/*
 * Compares the time of the last press in the window with the time an errand was asked for, and so
 * decides whether a late result may still take the selection or the keyboard.
 */
#include "store/GoneOn.h"

#include "model/ViewerModel.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv {

// Without a window nobody can have gone on, so the answer is no.
bool hasGoneOn(const AppStore& store, const Errand& errand) { return store.window && store.window->pressedAt > errand.askedAt(); }

void leadThere(AppStore& store, const QString& message, const Action& there) {
    hasGoneOn(store) ? store.showToast(message, ToastAction{say("Show", "显示"), there}) : there();
}

void typeInOpened(AppStore& store, const Errand& errand) {
    const auto since = [](double then) { return std::chrono::duration<double>(seconds() - then); };
    if (since(errand.askedAt()) < soon) return store.viewer->focus();
    store.viewer->focusToRead();
    spawn(store.weak_from_this(), [&store, since, file = store.viewer->request.peek()]() -> Task<> {
        constexpr auto pause = std::chrono::milliseconds(250);
        // Waits once in any case, then again while the last press is younger than the pause: a key
        // pressed 100 ms before waking costs another 250 ms.
        do co_await sleepFor(pause);
        while (store.window && since(store.window->pressedAt) < pause);
        // During the waits another file may have been opened or the keyboard may have moved
        // elsewhere; in both cases it stays where it is.
        if (store.viewer->request.peek() == file && store.viewer->isKeyboardInViewer()) store.viewer->focus();
    });
}

}  // namespace qorv
