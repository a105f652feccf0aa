/*
 * Shows and hides the terminal panel. An observer carries each change of visibility into the
 * settings, and hiding a panel that had the keyboard moves the focus to a visible region.
 */
#include "store/TerminalManager.h"

#include "settings/Settings.h"
#include "store/AppStore.h"

namespace qorv {

TerminalManager::TerminalManager() {
    isVisible.didSet([this](bool) {
        Settings& settings = Settings::shared();
        // Saves nothing when the settings agree already.
        if (settings.terminalVisible.peek() == isVisible.peek()) return;
        settings.terminalVisible.set(isVisible.peek());
        settings.save();
    });
}

void TerminalManager::toggle() {
    auto window = store.lock();
    if (isVisible.peek()) return window ? window->hideTerminal() : hide();
    view::animate(regionMotion, [this] { isVisible.set(true); });
}

void TerminalManager::hide() {
    if (!isVisible.peek()) return;
    isVisible.set(false);
    auto window = store.lock();
    if (window && focusedID.peek()) window->focusFirstVisibleRegion();
}

}  // namespace qorv
