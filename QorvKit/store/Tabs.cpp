// The tabs along the top of the window: one for each group and for each repository that stands under nothing else. They follow
// the sidebar; only what was last shown in each is kept.

#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/SidebarPlaces.h"

namespace qorv {

QList<TopTab> AppStore::topTabs() const {
    const auto parents = projectNesting();
    QList<QList<Project*>> nested(parents.size());             // under each project at the top
    for (int i = 0; i < parents.size(); i++) {
        const auto above = ProjectTree::ancestors(i, parents);
        if (!above.isEmpty()) nested[above.last()].append(projects->at(i).get());
    }

    QList<TopTab> tabs;
    auto append = [&](const QList<ProjectTree::Line>& lines, bool aside) {
        for (const auto& line : lines) {
            auto* row = std::get_if<ProjectTree::Row>(&line);
            if (row && row->depth > 0) continue;
            TopTab tab{.key = asideKey(line), .kind = {}, .roots = projectIDs(line), .projects = {}, .aside = aside};
            const auto tops = row ? QList{row->index} : std::get<ProjectTree::Group>(line).members;
            if (row) {
                tab.kind = TopTab::OfProject{tab.roots.first()};
            } else {
                tab.kind = TopTab::OfGroup{tab.key, tops};
            }
            for (int top : tops) tab.projects.append(projects->at(top).get());
            for (int top : tops) tab.projects.append(nested[top]);
            tabs.append(tab);
        }
    };
    const auto sections = splitSetAside(sidebarLines());
    append(sections.main, false);
    append(sections.aside, true);
    return tabs;
}

QList<TopTab> AppStore::visibleTopTabs() const {
    auto tabs = topTabs();
    tabs.removeIf([current = currentTabKey()](const TopTab& tab) { return tab.aside && tab.key != current; });
    return tabs;
}

std::optional<QString> AppStore::tabKey(const Project& project) const {
    int index = indexOf(project.id);
    if (index < 0) return {};
    const auto above = ProjectTree::ancestors(index, projectNesting());
    const QString& key = projects->at(above.isEmpty() ? index : above.last())->key;
    auto group = ProjectTree::deepestGroup(key, projectGroups);
    return group ? projectGroups->at(*group) : key;
}

std::optional<QString> AppStore::currentTabKey() const {
    if (auto group = activeGroup()) return group;
    auto* selected = selectedProject();
    return selected ? tabKey(*selected) : std::nullopt;
}

void AppStore::selectTab(const QString& key) {
    if (auto current = currentTabKey()) {
        if (*current == key) return;
        bool wholeGroup = activeGroup() || !selectedProjectID.peek();
        tabPicks[*current] = wholeGroup ? TopTab::Pick(TopTab::WholeGroup()) : TopTab::OfProject{*selectedProjectID.peek()};
    }
    const auto tabs = topTabs();
    auto tab = std::ranges::find(tabs, key, &TopTab::key);
    if (tab == tabs.end()) return;

    const auto pick = tabPicks.value(key, TopTab::WholeGroup());
    if (auto* picked = std::get_if<TopTab::OfProject>(&pick)) {
        auto project = std::ranges::find(tab->projects, picked->id, &Project::id);
        if (project != tab->projects.end()) return select(**project);
    }
    if (std::holds_alternative<TopTab::OfGroup>(tab->kind)) {
        openGroup(key);
    } else {
        select(*tab->projects.first());
    }
}

void AppStore::switchTab(int step) {
    const auto tabs = visibleTopTabs();
    if (tabs.isEmpty()) return;
    const auto current = currentTabKey();
    auto shown = std::ranges::find_if(tabs, [&](const TopTab& tab) { return tab.key == current; });
    const int count = int(tabs.size());
    int next = step > 0 ? 0 : count - 1;
    if (shown != tabs.end()) next = ((int(shown - tabs.begin()) + step) % count + count) % count;
    selectTab(tabs[next].key);
}

// ---------------------------------------------------------------------------------------------------- Removing

void AppStore::removeTab(const QString& key) {
    const auto tabs = topTabs();
    auto tab = std::ranges::find(tabs, key, &TopTab::key);
    if (tab == tabs.end()) return;
    if (auto* group = std::get_if<TopTab::OfGroup>(&tab->kind)) {
        return confirmRemoveGroup(group->path, tab->projects.first(group->members.size()));
    }
    endingPrograms(tab->projects, [this, key] {
        const auto tabs = topTabs();
        auto tab = std::ranges::find(tabs, key, &TopTab::key);
        if (tab != tabs.end()) removeRepositories(*tab);
    });
}

void AppStore::removeRepositories(const TopTab& tab) {
    QList<std::shared_ptr<Project>> leaving;       // worktrees that the window added by itself go with their repositories
    QList<RemovedProject> removed;
    QStringList keys;
    for (int i = 0; i < projects->size(); i++) {
        const auto& project = projects->at(i);
        if (!tab.projects.contains(project.get()) || project->isDerived) continue;
        leaving.append(project);
        removed.append({project->url, i});
        keys.append(project->key);
    }
    const SidebarPlaces places(keys, *this);
    const Location shown = tab.projects.first()->url;
    const QString name = tab.projects.first()->name;

    // Its neighbour comes first, so that no other tab is shown in between.
    if (tab.key == currentTabKey()) {
        const auto visible = visibleTopTabs();
        auto at = std::ranges::find(visible, tab.key, &TopTab::key) - visible.begin();
        if (visible.size() > 1) selectTab(visible[at + 1 < visible.size() ? at + 1 : at - 1].key);
    }
    for (const auto& project : leaving) remove(*project);
    tabPicks.remove(tab.key);

    const int others = int(removed.size()) - 1;
    const QString text = others == 0 ? say("Removed %1 from Qorvel", "已从 Qorvel 中移除 %1")
                         : others == 1 ? say("Removed %1 and the %2 repository in it from Qorvel", "已从 Qorvel 中移除 %1 和里面的 %2 个仓库")
                                       : say("Removed %1 and the %2 repositories in it from Qorvel", "已从 Qorvel 中移除 %1 和里面的 %2 个仓库");
    tellUndoable({.parts = {}, .summary = fill(text, name, others), .takeBack = [this, removed, shown, places] {
        places.restore(*this);
        return restoreRemovedProjects(removed, shown);
    }});
}

bool AppStore::restoreRemovedProjects(QList<RemovedProject> removed, const Location& selecting) {
    std::ranges::sort(removed, {}, &RemovedProject::index);
    for (const auto& [location, index] : removed) {
        if (listedProject(location)) continue;     // the user was faster
        addProject(location);
        projects.modify([&](auto& all) { all.move(all.size() - 1, std::min<qsizetype>(index, all.size() - 1)); });
    }
    if (const auto shown = listedProject(selecting)) select(*shown);
    saveProjects();
    return true;
}

}  // namespace qorv
