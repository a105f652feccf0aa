/*
 * Decides which regions of the window are on show, switches them, and moves the keyboard along
 * with them. The visibility flags live in the store and its terminals; `availableRegions` limits
 * them to what the selected project allows, and `visibleRegions` joins the two into a set that is
 * never empty. Code that hides regions asks `keyboardRegion` first, changes the flags, and only
 * then calls `focusFirstVisibleRegion`. `panelsBeforeMaximize` carries the earlier set from one
 * `toggleMaximize` to the next.
 */
#include "store/Regions.h"

#include "canvas/CodeCanvasView.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "platform/windows/focus.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "store/terminals/TerminalManager.h"

namespace qorv::Regions {

static void showRegions(AppStore&, const QSet<Region>&);
static std::optional<Region> keyboardRegion(const AppStore&);

// ---------------------------------------------------------------------------------------------------- What is shown

// Without a repository that can be read there is nothing to list and no folder for a terminal; the viewer says why.
static bool hasUsableProject(const AppStore& store) {
    auto* project = store.selectedProject();
    return project && !store.gitMissing && !project->needsAccess;
}

QSet<WindowLayout::Region> availableRegions(const AppStore& store) {
    QSet<Region> regions{Region::sidebar, Region::viewer};
    if (!hasUsableProject(store)) return regions;
    regions.insert(Region::list);
    if (edition() != Edition::appStore) regions.insert(Region::terminal);
    return regions;
}

// Reads the bare flag, which can be on for a region that is not available at present. Loop over
// `availableRegions` to learn what can really be seen.
bool isRegionVisible(const AppStore& store, Region region) {
    switch (region) {
        case Region::sidebar: return store.sidebarVisible;
        case Region::list: return store.listVisible;
        case Region::viewer: return store.viewerVisible;
        case Region::terminal: return store.terminals->isVisible;
    }
    return false;
}

QSet<WindowLayout::Region> visibleRegions(const AppStore& store) {
    QSet<Region> shown;
    for (Region region : availableRegions(store)) {
        if (isRegionVisible(store, region)) shown.insert(region);
    }
    // The viewer stands in here even if its own flag is off. Callers that need the flag itself
    // must read `viewerVisible`.
    if (shown.isEmpty() || !hasUsableProject(store)) shown.insert(Region::viewer);
    return shown;
}

// Unlike `visibleRegions`, which only counts the viewer in, this turns its flag on. A terminal
// that is switched on but not available does not count: with nothing else on, the viewer comes up.
void ensureVisibleRegion(AppStore& store) {
    for (Region region : availableRegions(store)) {
        if (isRegionVisible(store, region)) return;
    }
    store.viewerVisible.set(true);
}

// ---------------------------------------------------------------------------------------------------- Showing and hiding

static bool isOnlyRegion(const AppStore& store, Region region) { return visibleRegions(store) == QSet{region}; }

static void refuseToHide(AppStore& store) {
    beep();
    store.showToast(say("One part of the window always stays", "窗口里至少要留一块"));
}

static void setRegionVisible(AppStore& store, Region region, bool visible) {
    view::animate(regionMotion, [&] {
        switch (region) {
            case Region::sidebar: return store.sidebarVisible.set(visible);
            case Region::list: return store.listVisible.set(visible);
            case Region::viewer: return store.viewerVisible.set(visible);
            case Region::terminal: return visible ? store.terminals->show() : store.terminals->isVisible.set(false);
        }
    });
}

// The keyboard must not stay with a region that has gone.
static void hideRegion(AppStore& store, Region region) {
    // Has to be asked before the region goes, as hiding it may already take the keyboard away. The
    // new place is looked for afterwards, so that the hidden region is no longer among the
    // candidates.
    bool hadKeyboard = keyboardRegion(store) == region;
    setRegionVisible(store, region, false);
    if (hadKeyboard) focusFirstVisibleRegion(store);
}

void toggleSidebar(AppStore& store) {
    if (isOnlyRegion(store, Region::sidebar)) return beep();
    // A change by hand makes the remembered set outdated. Without this, a later `toggleMaximize`
    // could bring back an arrangement from before the change.
    store.panelsBeforeMaximize.reset();
    store.sidebarVisible.peek() ? hideRegion(store, Region::sidebar) : setRegionVisible(store, Region::sidebar, true);
}

void toggleListRegion(AppStore& store) {
    if (!store.selectedProject()) return;
    if (isOnlyRegion(store, Region::list)) return beep();
    store.panelsBeforeMaximize.reset();
    store.listVisible.peek() ? hideRegion(store, Region::list) : setRegionVisible(store, Region::list, true);
}

void toggleViewer(AppStore& store) {
    if (!hasUsableProject(store)) return;
    // Must come before the check for the only region. With all flags off, `visibleRegions` still
    // names the viewer, and the command would be refused instead of showing it.
    if (!store.viewerVisible.peek()) return setRegionVisible(store, Region::viewer, true);
    if (isOnlyRegion(store, Region::viewer)) return refuseToHide(store);
    store.panelsBeforeMaximize.reset();
    hideRegion(store, Region::viewer);
}

void hideTerminal(AppStore& store) {
    if (isOnlyRegion(store, Region::terminal)) return refuseToHide(store);
    store.terminals->hide();
}

void showViewer(AppStore& store) { store.viewerVisible.set(true); }
void showListRegion(AppStore& store) { store.listVisible.set(true); }

// With sidebar, list and viewer on show, maximizing the list remembers these three and leaves the
// list alone. The next call finds it alone, brings the three back and forgets them.
void toggleMaximize(AppStore& store, Region region) {
    if (!availableRegions(store).contains(region)) return;
    if (isOnlyRegion(store, region)) {
        // A region can also be alone because the others were hidden one by one. Nothing is
        // remembered then, and all available regions come up.
        showRegions(store, store.panelsBeforeMaximize.value_or(availableRegions(store)));
        store.panelsBeforeMaximize.reset();
    } else {
        store.panelsBeforeMaximize = visibleRegions(store);
        showRegions(store, {region});
    }
}

static void showRegions(AppStore& store, const QSet<Region>& regions) {
    auto keyboard = keyboardRegion(store);
    // Goes through all regions of the layout, so those outside the set are switched off as well.
    for (Region region : WindowLayout::regions) setRegionVisible(store, region, regions.contains(region));
    // A keyboard that is in a region that stays, or in none of them, is left where it is.
    if (keyboard && !regions.contains(*keyboard)) focusFirstVisibleRegion(store);
}

// ---------------------------------------------------------------------------------------------------- The keyboard

static std::optional<WindowLayout::Region> keyboardRegion(const AppStore& store) {
    if (store.viewer->isKeyboardInViewer()) return Region::viewer;
    if (store.terminals->focusedID.peek()) return Region::terminal;
    const auto list = store.focusedListID();       // a button has no name
    if (list == "list") return Region::list;
    return list == "tree" || list == "projects" ? std::optional(Region::sidebar) : std::nullopt;
}

// Tries the viewer, the list, the sidebar and the terminal in this order, after a maximized
// terminal. That one comes first because `focusList` and `focusTree` would end its maximized
// state.
void focusFirstVisibleRegion(AppStore& store) {
    if (store.terminals->isMaximized.peek()) return store.terminals->focus();
    auto shown = visibleRegions(store);
    if (shown.contains(Region::viewer) && store.viewerVisible.peek()) {
        if (auto* canvas = store.viewer->canvas()) canvas->stopEditing();  // hiding a panel is no wish to type into a file
        return store.viewer->focusToRead();
    }
    if (shown.contains(Region::list)) return store.focusList();
    if (shown.contains(Region::sidebar) && store.selectedProject()) return store.focusTree();
    if (shown.contains(Region::terminal) && store.terminals->shownSession(store.selectedProject()))
        return store.terminals->focus();
    // Nothing can take the keyboard, so it is taken from whatever had it, which may just have been
    // hidden.
    if (store.window) clearFocus(store.window);
}

// The keys of the file tree and of the lists bring theirs forward; pressed again while it has the keyboard, they hide it.

void showFileTree(AppStore& store) {
    if (!store.selectedProject()) return toggleSidebar(store);
    // Asks for "tree" and not for the whole sidebar: from the list of projects, which is in the
    // sidebar too, the key moves to the tree instead of hiding both.
    bool hides = store.sidebarVisible.peek() && store.focusedListID() == "tree" && !isOnlyRegion(store, Region::sidebar);
    hides ? hideRegion(store, Region::sidebar) : store.focusTree();
}

void showListTab(AppStore& store, ProjectTab tab) {
    auto* project = store.selectedProject();
    if (!project) return;
    // A hidden list or another tab is brought up first. Only when the right tab is on show does
    // the keyboard decide between hiding the list and going to it.
    if (!store.listVisible.peek() || project->tab.peek() != tab) return Viewing::showTab(store, tab);
    bool hides = keyboardRegion(store) == Region::list && !isOnlyRegion(store, Region::list);
    hides ? hideRegion(store, Region::list) : store.focusList();
}

// Through all lines of the sidebar, since selecting a project unfolds what it stands in. Only those that were set aside and
// folded away are left out. The last is followed by the first.
void stepProject(AppStore& store, int step) {
    const auto sections = SidebarTree::splitSetAside(store, SidebarTree::allLines(store));
    QList<Project*> shown;
    for (const auto& line : store.setAsideFolded.peek() ? sections.main : sections.main + sections.aside) {
        // Lines that are not project rows, such as those of groups, are passed over. The row's
        // index points into the store's project list, not into the lines of the sidebar.
        if (const auto* row = std::get_if<ProjectTree::Row>(&line)) shown.append(store.projects.peek()[row->index].get());
    }
    if (shown.isEmpty()) return;
    const auto current = store.selectedProject() ? shown.indexOf(store.selectedProject()) : 0;
    // Adding the size keeps a step back from going below zero: of three projects, -1 from the
    // first gives (0 - 1 + 3) % 3 = 2, the last. A selected project that is folded away has index
    // -1; then a step forward starts at the first and a step back at the last.
    const auto next = current < 0 ? (step > 0 ? 0 : shown.size() - 1) : (current + step + shown.size()) % shown.size();
    Viewing::select(store, *shown[next]);
}

// ---------------------------------------------------------------------------------------------------- Layout

void applyLayout(AppStore& store, WindowLayout::Preset preset) {
    if (preset == store.settings.regions.layout.peek()) return;
    view::animate({.response = 0.25}, [&] { store.settings.regions.layout.set(preset); });
}

// The corners are found in a window so large that every region has its place.
static WindowLayout::Placement testLayout(const AppStore& store) {
    return WindowLayout::frames(store.settings.regions.layout, visibleRegions(store), store.settings.regions.sizes(),
                                QRectF(0, 0, 4000, 3000));
}

bool showsProjectTabs(const AppStore& store) { return store.settings.projects.projectTabs && !store.single; }

bool isTopTrailingRegion(const AppStore& store, Region region) {
    auto layout = testLayout(store);
    // A viewer that has a frame is the answer wherever it lies; the corner is looked up only
    // without one.
    if (WindowLayout::frame(Region::viewer, layout.frames)) return region == Region::viewer;
    return WindowLayout::topTrailingRegion(layout.frames, layout.bounds) == region;
}

bool reachesWindowTop(const AppStore& store, Region region) {
    // The project tabs take up the top edge, so no region touches it.
    if (showsProjectTabs(store)) return false;
    auto layout = testLayout(store);
    auto frame = WindowLayout::frame(region, layout.frames);
    // The half point allows for rounding in the computed frames. A region without a frame does not
    // reach the top.
    return frame && std::abs(frame->top() - layout.bounds.top()) < 0.5;
}

}  // namespace qorv::Regions
