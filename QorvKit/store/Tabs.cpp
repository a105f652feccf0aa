// The tabs along the top of the window: one for each group and for each repository that stands under nothing else. They follow
// the sidebar; only what was last shown in each is kept.

#include "store/Tabs.h"

#include "model/Project.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/RemovingProjects.h"
#include "store/SavedProjects.h"
#include "store/SidebarPlaces.h"
#include "store/SidebarTree.h"
#include "store/Undo.h"
#include "store/Viewing.h"

namespace qorv::Tabs {

// The key of the active group's tab, else of the tab that holds the selected project; none if
// there is neither.
static std::optional<QString> currentTabKey(const AppStore&);
static void removeRepositories(AppStore&, const TopTab&);

// Builds the tabs anew from the sidebar's lines at each call. They hold bare pointers to projects
// that the store owns, so a list must not be kept across a removal.
QList<TopTab> topTabs(const AppStore& store) {
    const auto parents = SidebarTree::projectNesting(store);
    QList<QList<Project*>> nested(parents.size());             // under each project at the top
    for (int i = 0; i < parents.size(); i++) {
        // The last ancestor is the topmost. With 1 under 0 and 2 under 1, both 1 and 2 go to
        // `nested[0]`, however deep they are.
        const auto above = ProjectTree::ancestors(i, parents);
        if (!above.isEmpty()) nested[above.last()].append(store.projects->at(i).get());
    }

    QList<TopTab> tabs;
    auto append = [&](const QList<ProjectTree::Line>& lines, bool aside) {
        for (const auto& line : lines) {
            auto* row = std::get_if<ProjectTree::Row>(&line);
            // A row further in belongs to the tab of what stands above it and gets none of its
            // own.
            if (row && row->depth > 0) continue;
            TopTab tab{.key = SidebarTree::asideKey(store, line),
                       .kind = {},
                       .roots = SidebarTree::projectIDs(store, line),
                       .projects = {},
                       .aside = aside};
            const auto tops = row ? QList{row->index} : std::get<ProjectTree::Group>(line).members;
            if (row) {
                tab.kind = TopTab::OfProject{tab.roots.first()};
            } else {
                tab.kind = TopTab::OfGroup{tab.key, tops};
            }
            // First all projects at the top, then all that are nested, hence two loops.
            // `removeTab` takes a group's members from the front of this list, and `selectTab` and
            // `removeRepositories` take the first one for the tab's own repository.
            for (int top : tops) tab.projects.append(store.projects->at(top).get());
            for (int top : tops) tab.projects.append(nested[top]);
            tabs.append(tab);
        }
    };
    const auto sections = SidebarTree::splitSetAside(store, SidebarTree::sidebarLines(store));
    append(sections.main, false);
    append(sections.aside, true);
    return tabs;
}

QList<TopTab> visibleTopTabs(const AppStore& store) {
    auto tabs = topTabs(store);
    // A tab set aside is shown only while it is the current one. If there is no current key, all
    // that are set aside go.
    tabs.removeIf([current = currentTabKey(store)](const TopTab& tab) { return tab.aside && tab.key != current; });
    return tabs;
}

// Climbs to the topmost project and then takes the deepest group that its key falls under, or that
// key itself if there is no such group. The result is compared with `TopTab::key`, so both must be
// formed alike. None: the project is not in the list.
std::optional<QString> tabKey(const AppStore& store, const Project& project) {
    int index = SidebarTree::indexOf(store, project.id);
    if (index < 0) return {};
    const auto above = ProjectTree::ancestors(index, SidebarTree::projectNesting(store));
    const QString& key = store.projects->at(above.isEmpty() ? index : above.last())->key;
    auto group = ProjectTree::deepestGroup(key, store.projectGroups);
    return group ? store.projectGroups->at(*group) : key;
}

static std::optional<QString> currentTabKey(const AppStore& store) {
    if (auto group = Groups::activeGroup(store)) return group;
    auto* selected = store.selectedProject();
    return selected ? tabKey(store, *selected) : std::nullopt;
}

// Notes what the tab being left was showing, then opens what was last shown in the new one.
void selectTab(AppStore& store, const QString& key) {
    if (auto current = currentTabKey(store)) {
        if (*current == key) return;
        // Without a selected project there is no id to note, so that counts as the whole group
        // too.
        bool wholeGroup = Groups::activeGroup(store) || !store.selectedProjectID.peek();
        store.tabPicks[*current] = wholeGroup ? TopTab::Pick(TopTab::WholeGroup())
                                              : TopTab::OfProject{*store.selectedProjectID.peek()};
    }
    const auto tabs = topTabs(store);
    auto tab = std::ranges::find(tabs, key, &TopTab::key);
    if (tab == tabs.end()) return;

    const auto pick = store.tabPicks.value(key, TopTab::WholeGroup());
    if (auto* picked = std::get_if<TopTab::OfProject>(&pick)) {
        // The noted project may have left this tab since. Then the tab opens as if nothing had
        // been noted: a group as a whole, a repository with its own project.
        auto project = std::ranges::find(tab->projects, picked->id, &Project::id);
        if (project != tab->projects.end()) return Viewing::select(store, **project);
    }
    if (std::holds_alternative<TopTab::OfGroup>(tab->kind)) {
        Groups::openGroup(store, key);
    } else {
        Viewing::select(store, *tab->projects.first());
    }
}

void switchTab(AppStore& store, int step) {
    const auto tabs = visibleTopTabs(store);
    if (tabs.isEmpty()) return;
    const auto current = currentTabKey(store);
    auto shown = std::ranges::find_if(tabs, [&](const TopTab& tab) { return tab.key == current; });
    const int count = int(tabs.size());
    int next = step > 0 ? 0 : count - 1;
    // The remainder can be negative in C++, so the count is added and taken off again. Of 3 tabs,
    // one step back from 0 gives -1, then 2. Without a shown tab it begins at the first or the
    // last.
    if (shown != tabs.end()) next = ((int(shown - tabs.begin()) + step) % count + count) % count;
    selectTab(store, tabs[next].key);
}

// ---------------------------------------------------------------------------------------------------- Removing

void removeTab(AppStore& store, const QString& key) {
    const auto tabs = topTabs(store);
    auto tab = std::ranges::find(tabs, key, &TopTab::key);
    if (tab == tabs.end()) return;
    if (auto* group = std::get_if<TopTab::OfGroup>(&tab->kind)) {
        return RemovingProjects::confirmRemoveGroup(store, group->path, tab->projects.first(group->members.size()));
    }
    // The tab is looked up again by its key when the programs have ended, because the list from
    // above may no longer hold then.
    RemovingProjects::endingPrograms(store, tab->projects, [&store, key] {
        const auto tabs = topTabs(store);
        auto tab = std::ranges::find(tabs, key, &TopTab::key);
        if (tab != tabs.end()) removeRepositories(store, *tab);
    });
}

static void removeRepositories(AppStore& store, const TopTab& tab) {
    QList<std::shared_ptr<Project>> leaving;       // worktrees that the window added by itself go with their repositories
    QList<RemovedProject> removed;
    QStringList keys;
    for (int i = 0; i < store.projects->size(); i++) {
        // Their places are noted before anything is removed, so each index is that of the full
        // list. `leaving` shares ownership, which keeps these projects alive through the loop that
        // removes them.
        const auto& project = store.projects->at(i);
        if (!tab.projects.contains(project.get()) || project->isDerived) continue;
        leaving.append(project);
        removed.append({Location::fromProjectKey(project->key), i});
        keys.append(project->key);
    }
    // Places, location and name are taken while the projects are still listed, for the message and
    // for the way back.
    const SidebarPlaces places(keys, store);
    const Location shown = tab.projects.first()->url;
    const QString name = tab.projects.first()->name;

    // Its neighbour comes first, so that no other tab is shown in between.
    if (tab.key == currentTabKey(store)) {
        const auto visible = visibleTopTabs(store);
        auto at = std::ranges::find(visible, tab.key, &TopTab::key) - visible.begin();
        // The next tab, or the one before if this is the last: of 3, the tab at 2 gives way to 1.
        // A single tab has no neighbour.
        if (visible.size() > 1) selectTab(store, visible[at + 1 < visible.size() ? at + 1 : at - 1].key);
    }
    for (const auto& project : leaving) RemovingProjects::remove(store, *project);
    // Comes after `selectTab`, which has just noted a pick for the tab being left.
    store.tabPicks.remove(tab.key);

    // The repository itself is named in the message, so only those beside it are counted.
    // Worktrees the window added by itself are not among them.
    const int others = int(removed.size()) - 1;
    const QString text =
        others == 0   ? say("Removed %1 from Qorvel", "已从 Qorvel 中移除 %1")
        : others == 1 ? say("Removed %1 and the %2 repository in it from Qorvel", "已从 Qorvel 中移除 %1 和里面的 %2 个仓库")
                      : say("Removed %1 and the %2 repositories in it from Qorvel", "已从 Qorvel 中移除 %1 和里面的 %2 个仓库");
    // Everything but the store is copied, as the tab and its projects may be gone by then. The
    // result of `takeBack` tells `Undo::undo` whether to drop the item.
    Undo::tellUndoable(store, {.parts = {}, .summary = fill(text, name, others), .takeBack = [&store, removed, shown, places] {
        places.restore(store);
        return restoreRemovedProjects(store, removed, shown);
    }});
}

bool restoreRemovedProjects(AppStore& store, QList<RemovedProject> removed, const Location& selecting) {
    // From the lowest index up, so that each one fits when its turn comes. With B and C gone from
    // A B C D, B goes to 1 and gives A B D, then C to 2 and gives A B C D. C first would end in A
    // B D C.
    std::ranges::sort(removed, {}, &RemovedProject::index);
    for (const auto& [location, index] : removed) {
        if (AddingProjects::listedProject(store, location)) continue;    // the user has added it again himself
        AddingProjects::addProject(store, location);
        // The new project is taken from the end of the list. If the list has become shorter than
        // the old index, it stays last.
        store.projects.modify([&](auto& all) { all.move(all.size() - 1, std::min<qsizetype>(index, all.size() - 1)); });
    }
    if (const auto shown = AddingProjects::listedProject(store, selecting)) Viewing::select(store, *shown);
    SavedProjects::saveProjects(store);
    return true;
}

}  // namespace qorv::Tabs
