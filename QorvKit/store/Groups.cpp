// The repositories of a folder, worked on together.

#include "model/ChangeTree.h"
#include "model/ProjectTree.h"
#include "model/RowIds.h"
#include "store/AppStore.h"

namespace qorv {

// In the sidebar's order. A nested repository belongs to the group of the one it stands under, wherever its own folder lies.
QList<Project*> AppStore::projectsInGroup(const QString& folder) const {
    const auto parents = projectNesting();
    QSet<int> everything;
    for (int i = 0; i < parents.size(); i++) everything.insert(i);
    QList<Project*> members;
    for (const auto& row : sidebarRows(everything)) {
        const auto above = ProjectTree::ancestors(row.index, parents);
        const auto& top = projects->at(above.isEmpty() ? row.index : above.last());
        auto group = ProjectTree::deepestGroup(top->key, projectGroups);
        if (group && projectGroups->at(*group) == folder) members.append(projects->at(row.index).get());
    }
    return members;
}

std::optional<QString> AppStore::activeGroup() const {
    const auto& folder = *selectedGroup;
    return folder && projectGroups->contains(*folder) && !projectsInGroup(*folder).isEmpty() ? folder : std::nullopt;
}

void AppStore::openGroup(const QString& folder) {
    const auto members = projectsInGroup(folder);
    if (members.isEmpty()) return;
    awaitedSelection.reset();
    if (selectedGroup.peek() != folder) {
        selectedGroup.set(folder);
        groupSelection.set({});
        groupSelectedIDs.set({});
        groupFilter.set({});
    }
    if (!listVisible.peek()) showListRegion();

    // The selected one if possible, but rather one with something to show.
    auto hasChanges = [](const Project* project) { return !project->allChanges().isEmpty(); };
    auto* selected = members.contains(selectedProject()) ? selectedProject() : nullptr;
    auto changed = std::ranges::find_if(members, hasChanges);
    Project* shown = selected ? selected : members.first();
    if (changed != members.end() && !(selected && hasChanges(selected))) shown = *changed;

    for (auto* project : members) project->refresh();
    auto row = shown->selectedChangeID.peek();
    const auto changes = shown->allChanges();
    if (!row || !ChangeTree::find(*row, changes)) row.reset();
    focusGroupMember(*shown, row);
}

// Not through `select`, which would leave the group.
void AppStore::focusGroupMember(Project& project, const std::optional<QString>& changeID) {
    project.tab.set(ProjectTab::changes);
    project.comparison.set({});
    project.compareSelectedID.set({});
    project.compareError.set({});
    project.loadComparison();                      // ends it
    project.browsedPath.set({});
    if (changeID) project.selectedChangeID.set(changeID);
    if (selectedProjectID.peek() != project.id) {
        selectedProjectID.set(project.id);
        saveProjects();
    }
    updateDormancy();
    changeID ? followSelectedChange(project) : updateViewer();
    const auto& shown = project.selectedChangeID.peek();
    if (shown && RowIds::isFile(*shown)) groupSelection.set(project.id.toString(QUuid::WithoutBraces) + '|' + *shown);
}

}  // namespace qorv
