#include "canvas/CodeCanvasView.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/desktop/edition.h"
#include "platform/text/language.h"
#include "platform/windows/focus.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/terminals/TerminalManager.h"

namespace qorv {

// ---------------------------------------------------------------------------------------------------- What is shown

// Without a repository that can be read there is nothing to list and no folder for a terminal; the viewer says why.
bool AppStore::hasUsableProject() const {
    auto* project = selectedProject();
    return project && !gitMissing && !project->needsAccess;
}

QSet<AppStore::Region> AppStore::availableRegions() const {
    QSet<Region> regions{Region::sidebar, Region::viewer};
    if (!hasUsableProject()) return regions;
    regions.insert(Region::list);
    if (edition() != Edition::appStore) regions.insert(Region::terminal);
    return regions;
}

bool AppStore::isRegionVisible(Region region) const {
    switch (region) {
        case Region::sidebar: return sidebarVisible;
        case Region::list: return listVisible;
        case Region::viewer: return viewerVisible;
        case Region::terminal: return terminals->isVisible;
    }
    return false;
}

QSet<AppStore::Region> AppStore::visibleRegions() const {
    QSet<Region> shown;
    for (Region region : availableRegions()) {
        if (isRegionVisible(region)) shown.insert(region);
    }
    if (shown.isEmpty() || !hasUsableProject()) shown.insert(Region::viewer);
    return shown;
}

void AppStore::ensureVisibleRegion() {
    for (Region region : availableRegions()) {
        if (isRegionVisible(region)) return;
    }
    viewerVisible.set(true);
}

// ---------------------------------------------------------------------------------------------------- Showing and hiding

bool AppStore::isOnlyRegion(Region region) const { return visibleRegions() == QSet{region}; }

void AppStore::refuseToHide() {
    beep();
    showToast(say("One part of the window always stays", "窗口里至少要留一块"));
}

void AppStore::setRegionVisible(Region region, bool visible) {
    view::animate(regionMotion, [&] {
        switch (region) {
            case Region::sidebar: return sidebarVisible.set(visible);
            case Region::list: return listVisible.set(visible);
            case Region::viewer: return viewerVisible.set(visible);
            case Region::terminal: return visible ? terminals->show() : terminals->isVisible.set(false);
        }
    });
}

// The keyboard must not stay with a region that has gone.
void AppStore::hideRegion(Region region) {
    bool hadKeyboard = keyboardRegion() == region;
    setRegionVisible(region, false);
    if (hadKeyboard) focusFirstVisibleRegion();
}

void AppStore::toggleSidebar() {
    if (isOnlyRegion(Region::sidebar)) return beep();
    panelsBeforeMaximize.reset();
    sidebarVisible.peek() ? hideRegion(Region::sidebar) : setRegionVisible(Region::sidebar, true);
}

void AppStore::toggleListRegion() {
    if (!selectedProject()) return;
    if (isOnlyRegion(Region::list)) return beep();
    panelsBeforeMaximize.reset();
    listVisible.peek() ? hideRegion(Region::list) : setRegionVisible(Region::list, true);
}

void AppStore::toggleViewer() {
    if (!hasUsableProject()) return;
    if (!viewerVisible.peek()) return setRegionVisible(Region::viewer, true);
    if (isOnlyRegion(Region::viewer)) return refuseToHide();
    panelsBeforeMaximize.reset();
    hideRegion(Region::viewer);
}

void AppStore::hideTerminal() {
    if (isOnlyRegion(Region::terminal)) return refuseToHide();
    terminals->hide();
}

void AppStore::showViewer() { viewerVisible.set(true); }
void AppStore::showListRegion() { listVisible.set(true); }

void AppStore::toggleMaximize(Region region) {
    if (!availableRegions().contains(region)) return;
    if (isOnlyRegion(region)) {
        showRegions(panelsBeforeMaximize.value_or(availableRegions()));
        panelsBeforeMaximize.reset();
    } else {
        panelsBeforeMaximize = visibleRegions();
        showRegions({region});
    }
}

void AppStore::showRegions(const QSet<Region>& regions) {
    auto keyboard = keyboardRegion();
    for (Region region : WindowLayout::regions) setRegionVisible(region, regions.contains(region));
    if (keyboard && !regions.contains(*keyboard)) focusFirstVisibleRegion();
}

// ---------------------------------------------------------------------------------------------------- The keyboard

std::optional<AppStore::Region> AppStore::keyboardRegion() const {
    if (viewer->isKeyboardInViewer()) return Region::viewer;
    if (terminals->focusedID.peek()) return Region::terminal;
    auto list = focusedListID();
    if (!list) return {};
    return *list == "tree" ? Region::sidebar : Region::list;
}

void AppStore::focusFirstVisibleRegion() {
    if (terminals->isMaximized.peek()) return terminals->focus();
    auto shown = visibleRegions();
    if (shown.contains(Region::viewer) && viewerVisible.peek()) {
        if (auto* canvas = viewer->canvas()) canvas->stopEditing();    // hiding a panel is no wish to type into a file
        return viewer->focusToRead();
    }
    if (shown.contains(Region::list)) return focusList();
    if (shown.contains(Region::sidebar) && selectedProject()) return focusTree();
    if (shown.contains(Region::terminal) && terminals->shownSession(selectedProject())) return terminals->focus();
    if (window) clearFocus(window);
}

// Pressed once, these two bring their list forward; pressed again while it has the keyboard, they hide it.

void AppStore::showFileTree() {
    if (!selectedProject()) return toggleSidebar();
    bool hides = sidebarVisible.peek() && keyboardRegion() == Region::sidebar && !isOnlyRegion(Region::sidebar);
    hides ? hideRegion(Region::sidebar) : focusTree();
}

void AppStore::showListTab(ProjectTab tab) {
    auto* project = selectedProject();
    if (!project) return;
    if (!listVisible.peek() || project->tab.peek() != tab) return showTab(tab);
    bool hides = keyboardRegion() == Region::list && !isOnlyRegion(Region::list);
    hides ? hideRegion(Region::list) : focusList();
}

// Through the lines of the sidebar that can be seen; the last is followed by the first.
void AppStore::stepProject(int step) {
    const auto sections = splitSetAside(sidebarLines());
    QList<Project*> shown;
    for (const auto& line : setAsideFolded.peek() ? sections.main : sections.main + sections.aside) {
        if (const auto* row = std::get_if<ProjectTree::Row>(&line)) shown.append(projects.peek()[row->index].get());
    }
    if (shown.isEmpty()) return;
    const auto current = selectedProject() ? shown.indexOf(selectedProject()) : 0;
    const auto next = current < 0 ? (step > 0 ? 0 : shown.size() - 1) : (current + step + shown.size()) % shown.size();
    select(*shown[next]);
}

// ---------------------------------------------------------------------------------------------------- Layout

void AppStore::applyLayout(WindowLayout::Preset preset) {
    if (preset == settings.regions.layout.peek()) return;
    view::animate({.response = 0.25}, [&] { settings.regions.layout.set(preset); });
}

// The corners are found in a window so large that every region has its place.
WindowLayout::Placement AppStore::testLayout() const {
    constexpr double headerAndLine = 39;
    return WindowLayout::frames(WindowLayout::tree(settings.regions.layout), visibleRegions(), settings.regions.sizes(),
                                QRectF(0, 0, 4000, 3000), headerAndLine);
}

bool AppStore::showsProjectTabs() const { return settings.projects.projectTabs && !single; }

bool AppStore::isTopLeadingRegion(Region region) const {
    if (isFullScreen || region == Region::sidebar || showsProjectTabs()) return false;
    auto layout = testLayout();
    return WindowLayout::topLeadingRegion(layout.frames, layout.bounds) == region;
}

bool AppStore::isTopTrailingRegion(Region region) const {
    auto layout = testLayout();
    if (WindowLayout::frame(Region::viewer, layout.frames)) return region == Region::viewer;
    return WindowLayout::topTrailingRegion(layout.frames, layout.bounds) == region;
}

bool AppStore::reachesWindowTop(Region region) const {
    if (showsProjectTabs()) return false;
    auto layout = testLayout();
    auto frame = WindowLayout::frame(region, layout.frames);
    return frame && std::abs(frame->top() - layout.bounds.top()) < 0.5;
}

}  // namespace qorv
