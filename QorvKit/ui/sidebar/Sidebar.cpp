/*
 * Builds the sidebar as one column, from the window switches or header down to the footer. Between
 * them stands either the project list, with the files of the selected project below it, or the
 * lines of a single tab; parts() decides which. The search is one optional text: the field writes
 * it, query() trims it, and the list, the arrow keys and Return all work from the result. A drag
 * on the grip stores a height in the settings, and listHeight() reads it back for the next layout.
 */
#include "ui/sidebar/Sidebar.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "settings/ProjectSettings.h"
#include "settings/WindowLayout.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/Regions.h"
#include "store/SidebarTree.h"
#include "store/Tabs.h"
#include "store/Viewing.h"
#include "themes/ChromeColors.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/IconButton.h"
#include "ui/controls/SearchBox.h"
#include "ui/controls/SectionLabel.h"
#include "ui/regions/LayoutSwitches.h"
#include "ui/regions/WindowDragArea.h"
#include "ui/sidebar/AddProjectButton.h"
#include "ui/sidebar/FileTreePanel.h"
#include "ui/sidebar/ProjectList.h"
#include "ui/sidebar/SidebarFooter.h"

namespace qorv {

using namespace view;
using Region = WindowLayout::Region;

View Sidebar::body() {
    // The height of the whole sidebar is measured here, since projects() needs it for the natural
    // height of the list besides the smaller room the list itself gets.
    return SizeReader([this](QSizeF size) { return parts(size.height()); }).background(chrome().sidebar);
}

View Sidebar::parts(double height) {
    auto& c = chrome();
    bool hasTabs = Regions::showsProjectTabs(*store), switches = Regions::isTopTrailingRegion(*store, Region::sidebar);
    // An active group wins over the selected project's own tab. With tabs but neither of the two,
    // a spacer takes the place of the lines and the footer stays at the bottom.
    std::optional<QString> tabKey = Groups::activeGroup(*store);
    if (auto* selected = store->selectedProject(); !tabKey && selected) tabKey = Tabs::tabKey(*store, *selected);
    return VStack({.spacing = 0}, {
        switches ? switchesStrip() : nothing,
        hasTabs    ? nothing
        : switches ? header().padding({.bottom = 4})
                   : header().frame({.height = *store->titlebarHeight}).background(WindowDragArea{}),
        !hasTabs && *search ? searchRow() : nothing,
        !hasTabs ? projects(height) : tabKey ? tab(*tabKey) : Spacer(),
        Fill(faded(c.hairline, 0.5)).frame({.height = 1}),
        SidebarFooter{},
    });
}

View Sidebar::switchesStrip() const {
    return View(WindowDragArea{}).frame({.height = *store->titlebarHeight}).overlay(LayoutSwitches{}.padding(8, 0), Align::Right);
}

View Sidebar::header() {
    IconButton find{
        .symbol = "magnifyingglass",
        .help = say("Search Projects", "搜索项目"),
        .isActive = search.get().has_value(),
        .action = [this] { toggleSearch(); },
    };
    return HStack({.spacing = 1}, {SectionLabel(say("Projects", "项目")), Spacer(), find, AddProjectButton(*store)})
        .padding({.left = 16, .right = 8});
}

// ---------------------------------------------------------------------------------------------------- Search

View Sidebar::searchRow() {
    // Erasing the text writes an empty string, not none, so the field stays open until it is
    // closed by closeSearch() or toggleSearch().
    Binding<QString> text([this] { return search.get().value_or(QString()); }, [this](const QString& text) { search = text; });
    return inBox({
        .text = text,
        .placeholder = say("Search projects", "搜索项目"),
        .focusToken = searchFocusToken,
        .onMove = [this](int step) { moveSelection(step); },
        .onSubmit = [this] { submitSearch(); },
        .onCancel = [this] { closeSearch(); },
    }).padding({.left = 8, .right = 8, .bottom = 6});
}

QString Sidebar::query() const { return search.get().value_or(QString()).trimmed(); }

// Takes the hits in the order of the sidebar's rows, so that a step in moveSelection() goes to the
// next line in sight; rows that are no hits themselves are passed over. An empty query gives no
// results, although the list then shows everything, so the arrow keys and Return do nothing.
QList<Project*> Sidebar::searchResults() const {
    QList<Project*> results;
    if (query().isEmpty()) return results;
    const auto found = SidebarTree::projectIndices(*store, query());
    for (const auto& row : SidebarTree::sidebarRows(*store, found)) {
        if (found.contains(row.index)) results.append(store->projects->at(row.index).get());
    }
    return results;
}

// Opening starts from an empty text and takes the next focus token, which is what asks the field
// for the keyboard. Closing leaves the token as it is.
void Sidebar::toggleSearch() {
    search = search.peek() ? std::nullopt : std::optional(QString());
    if (search.peek()) searchFocusToken = FocusToken::next();
}

void Sidebar::closeSearch() {
    search = std::nullopt;
    if (store->listVisible.peek()) store->focusList();
}

void Sidebar::moveSelection(int step) {
    const auto results = searchResults();
    if (results.isEmpty()) return;
    // A selected project outside the results, or none at all, gives -1: a step down then starts at
    // the first hit, a step up at the last. Otherwise the ends hold: among 5 hits, +1 goes from 3
    // to 4 and then stays at 4.
    const auto last = results.size() - 1, now = results.indexOf(store->selectedProject());
    Viewing::select(*store, *results[now >= 0 ? std::clamp<qsizetype>(now + step, 0, last) : step > 0 ? 0 : last]);
}

void Sidebar::submitSearch() {
    const auto results = searchResults();
    if (results.isEmpty()) return;
    // A selected project that is among the hits stays selected; if it is not, the -1 of indexOf
    // becomes 0, the first hit. Without hits the field stays open.
    Viewing::select(*store, *results[std::max<qsizetype>(0, results.indexOf(store->selectedProject()))]);
    closeSearch();
}

// ---------------------------------------------------------------------------------------------------- List and files

Project* Sidebar::usableProject() const {
    auto* project = store->selectedProject();
    return project && !*project->needsAccess && !store->gitMissing ? project : nullptr;
}

// Needs a usable project, as the pointer is followed unchecked: callers ask usableProject() first.
// The id follows the project, not the panel.
View Sidebar::files() const {
    auto* project = usableProject();
    return View(FileTreePanel{.project = project->shared_from_this()}).id(project->id).clip();
}

View Sidebar::projects(double sidebarHeight) {
    ProjectList list{.query = query()};
    if (!usableProject()) return View(list).expand();
    return SizeReader([this, list, sidebarHeight](QSizeF size) {
        // Keeps back room for the grip and for a least height of the files. If len(56) is 56, a
        // room of 600 leaves the list at most 543.
        double most = size.height() - 1 - len(56), height = listHeight(sidebarHeight, most);
        // A double click clears the stored height, and with it listHeight() goes back to the
        // natural one.
        DividerGrip grip{
            .axis = ResizeAxis::rows,
            .color = chrome().hairline,
            .onDrag = [=, this](std::optional<double> moved) { resizeList(moved, height, most); },
            .onDoubleClick = [this] { store->settings.projects.projectsHeight.set({}); },
        };
        return VStack({.spacing = 0}, {View(list).frame({.height = height}), grip, files()});
    });
}

static double clampedListHeight(double height, double most) {
    // The lower bound is applied last and wins when the room is too small, where std::clamp would
    // have its bounds crossed. With lines of 28 and a spacing of 2 the least is 45: 30 becomes 45,
    // and so does any height when only 20 are left.
    return rounded(std::max(1.5 * (projectLineHeight() + projectLineSpacing), std::min(height, most)));
}

double Sidebar::listHeight(double sidebar, double most) const {
    // A chosen height is fitted to the present room on reading, without being stored again, so it
    // comes back once a small window grows.
    if (const auto& chosen = *store->settings.projects.projectsHeight) return clampedListHeight(*chosen, most);
    const auto [main, aside] = SidebarTree::splitSetAside(*store, SidebarTree::sidebarLines(*store));
    // A search counts the folded lines, too. With 6 main lines and 4 set aside, that is 6 when
    // folded, and 10 when unfolded or searching. All lines count, not just the hits.
    const bool isFolded = store->setAsideFolded && query().isEmpty();
    return naturalListHeight({
        .lines = int(main.size() + (isFolded ? 0 : aside.size())),
        .divider = aside.isEmpty() ? 0 : setAsideDividerHeight() + projectLineSpacing,
        .leastLines = 2.5,
        .sidebar = sidebar,
        .most = most,
    });
}

void Sidebar::resizeList(std::optional<double> moved, double height, double most) {
    const auto wanted = draggedLength(draggedHeight, height, moved);
    // Without a wanted length nothing is stored, so the earlier choice stands.
    if (!wanted) return;
    store->settings.projects.projectsHeight.set(clampedListHeight(*wanted, most));
}

View Sidebar::tab(const QString& key) {
    return SizeReader([this, key](QSizeF size) {
        bool hasFiles = usableProject();
        // The 7 are the padding of 6 above the list and the hairline of 1 below it. With len(56)
        // at 56, a height of 400 leaves 337 with files and 393 without.
        double height = naturalListHeight({
            .lines = int(linesOfTab(key, *store).size()),
            .leastLines = 1.5,
            .sidebar = size.height(),
            .most = size.height() - 7 - (hasFiles ? len(56) : 0),
        });
        return VStack({.spacing = 0}, {
            View(ProjectList{.tabKey = key}).frame({.height = height}).padding({.top = 6}),
            hasFiles ? Group({Fill(chrome().hairline).frame({.height = 1}), files()}) : Spacer(),
        });
    });
}

}  // namespace qorv
