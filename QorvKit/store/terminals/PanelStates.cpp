// The panel of the terminals: hidden, shown, maximized, and on its way between the last two.

#include "model/Project.h"
#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "settings/RegionSettings.h"
#include "store/AppStore.h"
#include "store/Regions.h"
#include "store/Viewing.h"
#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalView.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

// The subscription is kept in `keyboard`, so a second call would replace the first one.
void TerminalManager::follow(Window& window) {
    keyboard = window.focusChanged.listen([this, &window](QWidget*) { keyboardMoved(window); });
    updatePolling();
}

// Runs on writes to `isVisible`, also on those that change nothing, which end at the first line.
// That matters below: restoring tabs goes through open(), which sets `isVisible` to true once
// more.
void TerminalManager::visibilityChanged(bool before) {
    if (before == isVisible.peek()) return;
    if (before) isMaximized.set(false);            // or nothing at all would be seen
    updatePolling();
    const auto* project = selectedProject();
    if (isVisible.peek() && project) restorePendingTabs(*project);
    Settings::shared().regions.terminalVisible.set(isVisible.peek());
}

void TerminalManager::selectedProjectChanged() {
    updatePolling();
    const auto* project = selectedProject();
    if (isVisible.peek() && project) restorePendingTabs(*project);
}

// ---------------------------------------------------------------------------------------------------- Showing and hiding

void TerminalManager::show() {
    // Comes first because its reaction restores the saved tabs of the project. The check below
    // then counts them, and a new terminal opens only if the project still has none.
    isVisible.set(true);
    const auto* project = selectedProject();
    if (project && !hasSessions(*project)) openIn(*project, false);
}

// Hides the panel only if the tab it shows has the keyboard. From elsewhere in the window, the
// first call moves the keyboard into the panel, even one already in view, and the next call hides
// it.
void TerminalManager::toggle() {
    const auto window = store.lock();
    const auto* project = selectedProject();
    if (edition() == Edition::appStore || !project) return;
    // Has to come before the search for a tab, or a project with saved tabs would seem to have
    // none and get a new one besides.
    restorePendingTabs(*project);
    auto* tab = shownSession(project);
    if (isVisible.peek() && tab && focusedID.peek() == tab->id) return Regions::hideTerminal(*window);
    view::animate(regionMotion, [&] {
        isVisible.set(true);
        if (tab) giveKeyboard(*tab);
        else openIn(*project, true);
    });
}

void TerminalManager::focus() {
    auto* tab = shownSession(selectedProject());
    if (!tab || !selectedProject()) return;
    isVisible.set(true);
    giveKeyboard(*tab);
}

void TerminalManager::newTab() {
    const auto window = store.lock();
    const auto* project = selectedProject();
    if (!window) return;
    // A maximized panel may show a tab of another project than the selected one, so the new tab
    // goes by the tab in front. If that one has no project in this window, the new one opens in
    // the home folder.
    if (auto* shown = isMaximized.peek() ? shownSession(project) : nullptr) {
        const auto* owner = shown->projectID ? window->project(*shown->projectID) : nullptr;
        if (owner) openIn(*owner, true);
        else open({}, Location::folder(homeFolder()));
    } else if (project) {
        openIn(*project, true);
    }
}

void TerminalManager::hide() {
    if (!isVisible.peek()) return;
    // Read before anything is changed, as hiding the panel can move the focus and so clear
    // `focusedID`.
    const bool hadKeyboard = focusedID.peek().has_value();
    if (isMaximized.peek()) restore(false);
    view::animate(regionMotion, [this] { isVisible.set(false); });
    // giveKeyboard() leaves this wish on a tab whose view is not on the screen yet. It is dropped,
    // so that it does not outlast the panel.
    for (const auto& tab : sessions.peek()) tab->wantsFocus = false;
    if (const auto window = store.lock(); window && hadKeyboard) Regions::focusFirstVisibleRegion(*window);
}

// ---------------------------------------------------------------------------------------------------- Maximizing

void TerminalManager::toggleMaximize() {
    const auto* project = selectedProject();
    // `still` is set while the panel changes its size, so a second call during the animation does
    // nothing.
    if (edition() == Edition::appStore || still.peek() || !project || project->needsAccess.peek()) return;
    if (isMaximized.peek()) return restore(true);

    restorePendingTabs(*project);
    const bool wasVisible = isVisible.peek();
    auto* tab = shownSession(project);
    if (!tab) tab = openIn(*project, false);
    if (!tab) return;
    // A maximized panel goes by the selected tab and no longer by the project, so this has to be
    // set before the switch, or another tab could come up.
    selectedID.set(tab->id);
    // A panel in view grows from where it is. A hidden one has no size to start from and appears
    // maximized at once.
    if (wasVisible) {
        animateMaximize(true);
    } else {
        isVisible.set(true);
        isMaximized.set(true);
    }
    giveKeyboard(*tab);
}

// A tab of another project takes its project along; one of none stays beside the selected one.
void TerminalManager::restore(bool animated) {
    const auto window = store.lock();
    if (!isMaximized.peek() || !window) return;
    auto* selected = sessionNamed(selectedID.peek());
    auto* owner = selected && selected->projectID ? window->project(*selected->projectID) : nullptr;
    // Done while the panel is still maximized. Afterwards shownSession() goes by the selected
    // project again, and would show another tab than the one the user was looking at.
    if (owner && owner != window->selectedProject()) Viewing::select(*window, *owner);
    else if (selected && !selected->projectID) homeTabProjectID.set(window->selectedProjectID.peek());

    if (!animated) return isMaximized.set(false);
    const bool keepsKeyboard = selected && (!focusedID.peek() || focusedID.peek() == selected->id);
    animateMaximize(false);
    if (keepsKeyboard) giveKeyboard(*selected);
}

// Animates a picture in place of the terminal. `grown` starts as the opposite of the target and is
// then moved to it: for maximizing it goes from false to true. `still` is cleared at the end,
// which also lets the next change of size through.
void TerminalManager::animateMaximize(bool target) {
    if (still.peek()) return;
    const auto* tab = shownSession(selectedProject());
    // The picture is taken before `isMaximized` changes, so it shows the terminal at its old size.
    still.set(Still{.image = tab && tab->view ? tab->view->snapshot() : QImage(), .maximized = target, .grown = !target});
    isMaximized.set(target);
    onMain(alive([this, target] {
        view::animate({.response = 0.28, .damping = 0.85}, [&] {
            if (still.peek()) still.modify([&](auto& now) { now->grown = target; });
        }, alive([this] { still.set({}); }));
    }));
}

// ---------------------------------------------------------------------------------------------------- The list of tabs

bool TerminalManager::showsTabList(bool sidebarVisible) const {
    if (sessions->isEmpty()) return false;
    if (!sidebarVisible || isMaximized) return true;
    // One tab for each project needs no list; a second one does, and so does one of the home folder, which hides them.
    QSet<QUuid> seen;
    const bool hasHome = std::ranges::any_of(*sessions, [](const Session& tab) { return !tab->projectID; });
    // std::exchange gives the set as it was before this tab. For tabs of the projects A, B and A
    // it gives {}, {A} and {A, B}, so the third finds its own project and the list is shown.
    return std::ranges::any_of(*sessions, [&](const Session& tab) {
        return tab->projectID && (hasHome || std::exchange(seen, seen + QSet{*tab->projectID}).contains(*tab->projectID));
    });
}

// Which program is in front can only be asked, so it is asked while somebody sees the answer.
void TerminalManager::updatePolling() {
    // Called after each change that may matter, it decides anew whether to ask at all. Nothing is
    // polled while the panel is hidden, has no tabs, or its window is out of sight.
    const auto window = store.lock();
    const bool isSeen = window && (!window->window || (window->window->visible.peek() && !appHidden()));
    if (!isVisible.peek() || sessions.peek().isEmpty() || !isSeen) return polling.stop();
    // A timer that runs is left alone, or frequent calls would keep starting it anew.
    if (polling.running()) return;
    polling = every(1500ms, 500ms, [this] { poll(); });
    // The first answer is fetched now, not only after the first interval of 1.5 seconds.
    poll();
}

void TerminalManager::poll() {
    for (const auto& tab : sessions.peek()) tab->refreshForegroundProcess();
}

}  // namespace qorv
