// The repositories of a folder, worked on together.

#include "store/Groups.h"

#include "model/ChangeTree.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectTree.h"
#include "model/RowIds.h"
#include "store/AppStore.h"
#include "store/Regions.h"
#include "store/SavedProjects.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "store/groups/ShownGroup.h"

namespace qorv::Groups {

// In the sidebar's order. A nested repository belongs to the group of the one it stands under, wherever its own folder lies.
QList<Project*> projectsInGroup(const AppStore& store, const QString& folder) {
    const auto parents = SidebarTree::projectNesting(store);
    QSet<int> everything;
    for (int i = 0; i < parents.size(); i++) everything.insert(i);
    QList<Project*> members;
    for (const auto& row : SidebarTree::sidebarRows(store, everything)) {
        const auto above = ProjectTree::ancestors(row.index, parents);
        // The last ancestor is the outermost one. If C stands under B and B under A, all three are
        // looked up by the key of A, so they land in the same group; a project without ancestors
        // is looked up by its own key.
        const auto& top = store.projects->at(above.isEmpty() ? row.index : above.last());
        auto group = ProjectTree::deepestGroup(top->key, store.projectGroups);
        if (group && store.projectGroups->at(*group) == folder) members.append(store.projects->at(row.index).get());
    }
    return members;
}

// A remembered folder counts only while it is still one of the project groups and has at least one
// member. It is not cleared here, so callers should ask this function and not read the folder
// directly.
std::optional<QString> activeGroup(const AppStore& store) {
    const auto& folder = *store.group.folder;
    return folder && store.projectGroups->contains(*folder) && !projectsInGroup(store, *folder).isEmpty() ? folder : std::nullopt;
}

void openGroup(AppStore& store, const QString& folder) {
    const auto members = projectsInGroup(store, folder);
    if (members.isEmpty()) return;
    store.awaitedSelection.reset();
    // Opening the group that is already shown keeps its selection and its filter; only a change to
    // another folder clears them.
    if (store.group.folder.peek() != folder) {
        store.group.folder.set(folder);
        store.group.selection.set({});
        store.group.selectedIDs.set({});
        store.group.filter.set({});
    }
    if (!store.listVisible.peek()) Regions::showListRegion(store);

    // The selected one if possible, but rather one with something to show.
    auto hasChanges = [](const Project* project) { return !project->allChanges().isEmpty(); };
    auto* selected = members.contains(store.selectedProject()) ? store.selectedProject() : nullptr;
    auto changed = std::ranges::find_if(members, hasChanges);
    Project* shown = selected ? selected : members.first();
    // If A is selected without changes and B has some, B is shown. If no member has changes, A
    // stays, or the first member is taken when the selected project is outside the group.
    if (changed != members.end() && !(selected && hasChanges(selected))) shown = *changed;

    for (auto* project : members) project->following.refresh();
    auto row = shown->selectedChangeID.peek();
    const auto changes = shown->allChanges();
    // The remembered row may belong to a change that has gone since. Without a row,
    // `focusGroupMember` only updates the viewer and does not follow a selection.
    if (!row || !ChangeTree::find(*row, changes)) row.reset();
    focusGroupMember(store, *shown, row);
}

// Not through `select`, which would leave the group.
void focusGroupMember(AppStore& store, Project& project, const std::optional<QString>& changeID) {
    project.tab.set(ProjectTab::changes);
    // Has to be emptied before `loadComparison` is called below, which otherwise would still find
    // something to compare.
    project.comparison.set({});
    project.compareSelectedID.set({});
    project.compareError.set({});
    project.loadComparison();                      // ends it
    project.browsedPath.set({});
    if (changeID) project.selectedChangeID.set(changeID);
    if (store.selectedProjectID.peek() != project.id) {
        store.selectedProjectID.set(project.id);
        SavedProjects::saveProjects(store);
    }
    SidebarTree::updateDormancy(store);
    changeID ? Viewing::followSelectedChange(store, project) : Viewing::updateViewer(store);
    const auto& shown = project.selectedChangeID.peek();
    // The project's id stands in front of the row, since rows of several repositories share this
    // one selection. Rows that are no files leave the group's selection as it was.
    if (shown && RowIds::isFile(*shown)) store.group.selection.set(project.id.toString(QUuid::WithoutBraces) + '|' + *shown);
}

}  // namespace qorv::Groups
