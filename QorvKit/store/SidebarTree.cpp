// The projects as the sidebar shows them. Only their order, the groups' folders and what is collapsed or set aside are kept;
// the tree is derived whenever it is read.

#include "store/SidebarTree.h"

#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectTree.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/ProjectNames.h"
#include "store/SavedProjects.h"
#include "store/Viewing.h"
#include "store/groups/ShownGroup.h"

#include <map>

namespace qorv::SidebarTree {

// ---------------------------------------------------------------------------------------------------- The tree

static QStringList keysOf(const QList<std::shared_ptr<Project>>& projects) {
    QStringList keys;
    for (const auto& project : projects) keys.append(project->key);
    return keys;
}

// Indices are positions in store.projects, so they hold only until that list is reordered or
// changed. Ids are what to keep across such a change.
int indexOf(const AppStore& store, const QUuid& id) {
    const auto& all = *store.projects;
    auto found = std::ranges::find_if(all, [&](const auto& project) { return project->id == id; });
    return found == all.end() ? -1 : int(found - all.begin());
}

// The repositories that linked worktrees belong to.
static ProjectTree::Parents worktreeLinks(const AppStore& store) {
    // Runs parallel to store.projects, one entry for each project. A worktree whose repository is
    // not in the window gets no link, just like a project that is no worktree.
    ProjectTree::Parents links;
    for (const auto& project : *store.projects) {
        int index = project->worktreeOf ? indexOf(store, **project->worktreeOf) : -1;
        links.append(index < 0 ? std::nullopt : std::optional(index));
    }
    return links;
}

// Entry i is the index of the project that project i stands under, or none at the top. Tree,
// search and moves all take their nesting from here, so they agree on it.
ProjectTree::Parents projectNesting(const AppStore& store) {
    return ProjectTree::groupParents(keysOf(store.projects), worktreeLinks(store));
}

// The collapsed set mixes project keys and group folders, which is why it goes into both steps:
// first into the rows of the projects, then into the lines with their groups.
static QList<ProjectTree::Line> linesOf(const AppStore& store, const QSet<QString>& collapsed) {
    const auto keys = keysOf(store.projects);
    const auto rows = ProjectTree::treeRows(keys, worktreeLinks(store), collapsed);
    return ProjectTree::sidebarLines(rows, keys, store.projectGroups, collapsed);
}

QList<ProjectTree::Line> sidebarLines(const AppStore& store) { return linesOf(store, store.collapsedProjects); }
QList<ProjectTree::Line> allLines(const AppStore& store) { return linesOf(store, {}); }

QString asideKey(const AppStore& store, const ProjectTree::Line& line) {
    if (auto* group = std::get_if<ProjectTree::Group>(&line)) return store.projectGroups->at(group->index);
    return store.projects->at(std::get<ProjectTree::Row>(line).index)->key;
}

QList<QUuid> projectIDs(const AppStore& store, const ProjectTree::Line& line) {
    auto* group = std::get_if<ProjectTree::Group>(&line);
    QList<QUuid> ids;
    for (int index : group ? group->members : QList{std::get<ProjectTree::Row>(line).index})
        ids.append(store.projects->at(index)->id);
    return ids;
}

// Needs the lines in the order in which they are shown, because a nested row takes the section of
// the last group or top row before it. With A set aside, B nested in A and then C at the top,
// aside gets A and B, and main gets C.
SidebarTree::SidebarSections splitSetAside(const AppStore& store, const QList<ProjectTree::Line>& lines) {
    SidebarSections sections;
    bool aside = false;                            // nested lines stay with the one above them
    for (const auto& line : lines) {
        auto* row = std::get_if<ProjectTree::Row>(&line);
        if (!row || row->depth == 0) aside = store.setAsideProjects->contains(asideKey(store, line));
        (aside ? sections.aside : sections.main).append(line);
    }
    return sections;
}

// The given projects come first, then what is nested in each. One that is given along with a
// project above it appears twice, so whoever counts has to gather the result in a set.
QList<Project*> withNestedProjects(const AppStore& store, const QList<int>& indices) {
    const auto parents = projectNesting(store);
    QList<int> all = indices;
    for (int index : indices) all += ProjectTree::descendants(index, parents);
    QList<Project*> found;
    for (int index : all) {
        if (index >= 0 && index < store.projects->size()) found.append(store.projects->at(index).get());
    }
    return found;
}

// ---------------------------------------------------------------------------------------------------- Search

QSet<int> projectIndices(const AppStore& store, const QString& query) {
    // A blank query leaves no terms, and then every project matches, as all_of is true for an
    // empty list.
    const auto terms = foldForSearch(query.simplified()).split(' ', Qt::SkipEmptyParts);
    const auto parents = projectNesting(store);
    QSet<int> matching;
    for (int i = 0; i < store.projects->size(); i++) {
        const Project& project = *store.projects->at(i);
        QStringList texts{foldForSearch(shownName(project, store))};
        if (const auto host = project.url.sshTarget()) texts.append(foldForSearch(host->address()));
        // A repository is found by the folders in its path, but not by those that it shares with the one above it: all others
        // below that have them, too.
        if (parents[i]) {
            const QString& above = store.projects->at(*parents[i])->key;
            // The added slash keeps /src/app2 from passing as a folder below /src/app. Worktrees
            // are left out even if they do lie below their repository.
            if (!project.worktreeOf && project.key.startsWith(above + '/'))
                texts.append(foldForSearch(ProjectTree::pathBelow(above, project.key)));
        } else if (auto group = ProjectTree::deepestGroup(project.key, store.projectGroups)) {
            // A project at the top of a group is found by the group's name too, so that searching
            // for the name brings up what stands in it.
            const QString& folder = store.projectGroups->at(*group);
            texts.append({foldForSearch(ProjectTree::pathBelow(folder, project.key)), foldForSearch(groupName(folder))});
        }
        // Every term has to occur, but each may do so in a different text: one in the name,
        // another in the host's address.
        auto isFound = [&](const QString& term) {
            return std::ranges::any_of(texts, [&](const QString& text) { return text.contains(term); });
        };
        if (std::ranges::all_of(terms, isFound)) matching.insert(i);
    }
    return matching;
}

// Builds the full tree with nothing collapsed and then drops the rows that are not wanted. Matches
// inside collapsed projects therefore show, and the rows keep the order and depth that they have
// in the tree.
QList<ProjectTree::Row> sidebarRows(const AppStore& store, const QSet<int>& found) {
    const auto parents = projectNesting(store);
    QSet<int> shown;
    for (int index : found) {
        if (index < 0 || index >= parents.size()) continue;
        shown.insert(index);
        for (int above : ProjectTree::ancestors(index, parents)) shown.insert(above);
    }
    auto rows = ProjectTree::treeRows(keysOf(store.projects), worktreeLinks(store), {});
    rows.removeIf([&](const auto& row) { return !shown.contains(row.index); });
    return rows;
}

// ---------------------------------------------------------------------------------------------------- Order

void moveProjects(AppStore& store, const QList<QUuid>& ids, const std::optional<QUuid>& before) {
    // The place to insert at is looked up among the projects that stay, so it cannot be one of
    // those that move.
    if (before && ids.contains(*before)) return;
    auto all = store.projects.peek();
    QList<std::shared_ptr<Project>> moved;
    for (const auto& id : ids) {
        // The moved projects end up in the order of ids, not in the one they had in the list. Ids
        // that are not in the window are passed over.
        if (int index = indexOf(store, id); index >= 0) moved.append(store.projects.peek()[index]);
    }
    all.removeIf([&](const auto& project) { return moved.contains(project); });
    // Looked up only after the removal, so that the position fits the shortened list. Moving A
    // before D in A, B, C, D leaves B, C, D, where D is at 2, and gives B, C, A, D; the old
    // position 3 would put A behind D. Without a project to stand before, the search ends at the
    // end of the list, and the moved ones are appended.
    auto place = std::ranges::find_if(all, [&](const auto& project) { return project->id == before; });
    qsizetype at = place - all.begin();
    for (const auto& project : moved) all.insert(at++, project);
    store.projects.set(all);
    SavedProjects::saveProjects(store);
}

// Projects are siblings if they have the same level, that is, the same parent and group. Each list
// is ascending, as the projects are visited in their order.
QList<QList<int>> siblingLists(const AppStore& store) {
    const auto parents = projectNesting(store);
    const auto keys = keysOf(store.projects);
    std::map<std::pair<ProjectTree::Level, bool>, QList<int>> lists;
    for (int i = 0; i < keys.size(); i++) {
        const auto level = ProjectTree::level(i, keys, parents, store.projectGroups);
        const bool atTop = !level.parent && !level.group;
        // Only projects at the top without a group are split further by whether they are set
        // aside, as they then show in different sections. Anything deeper follows the line above
        // it and needs no split.
        lists[{level, atTop && store.setAsideProjects->contains(keys[i])}].append(i);
    }
    QList<QList<int>> all;
    for (const auto& [place, indices] : lists) all.append(indices);
    return all;
}

// The offset counts siblings, not places in the whole list. At either end of the siblings nothing
// happens, nor for a project that is not in the window, since no list contains -1.
void moveProject(AppStore& store, const Project& project, int offset) {
    const int index = indexOf(store, project.id);
    for (const auto& siblings : siblingLists(store)) {
        const auto place = siblings.indexOf(index);
        if (place < 0) continue;
        if (place + offset < 0 || place + offset >= siblings.size()) return;
        // With siblings at 0, 3 and 5, moving the one at 3 by 1 takes it to 5. What stood at 4 and
        // 5 slides up by one, so the project passes its sibling and the unrelated one between
        // them.
        store.projects.modify([&](auto& all) { all.move(index, siblings[place + offset]); });
        return SavedProjects::saveProjects(store);
    }
}

// ---------------------------------------------------------------------------------------------------- Collapsed and set aside

// To be called after every change of the lines that can be seen.
static void sidebarChanged(AppStore& store) {
    updateDormancy(store);
    SavedProjects::saveProjects(store);
}

void toggleProjectCollapsed(AppStore& store, Project& project) {
    auto collapsed = store.collapsedProjects.peek();
    // remove tells whether the key was there: if so, the project has just been expanded, otherwise
    // it is to be collapsed.
    const bool collapses = !collapsed.remove(project.key);
    if (collapses) collapsed.insert(project.key);
    store.collapsedProjects.set(collapsed);
    // If the selected project would be hidden, this one is selected instead.
    if (auto* selected = store.selectedProject(); collapses && selected) {
        if (ProjectTree::descendants(indexOf(store, project.id), projectNesting(store)).contains(indexOf(store, selected->id)))
            Viewing::select(store, project);
    }
    // Comes after both the collapsing and the selection, since updateDormancy looks at each of
    // them.
    sidebarChanged(store);
}

void toggleGroupCollapsed(AppStore& store, const QString& folder) {
    auto collapsed = store.collapsedProjects.peek();
    if (!collapsed.remove(folder)) collapsed.insert(folder);
    store.collapsedProjects.set(collapsed);
    sidebarChanged(store);
}

// The key is that of a project or the folder of a group, as asideKey gives it. Removing it first
// keeps it in the list at most once, even when it is set aside again.
void setAside(AppStore& store, const QString& key, bool aside) {
    auto keys = store.setAsideProjects.peek();
    keys.removeAll(key);
    if (aside) keys.append(key);
    store.setAsideProjects.set(keys);
    sidebarChanged(store);
}

void clearSetAside(AppStore& store) {
    store.setAsideProjects.set({});
    sidebarChanged(store);
}

void toggleSetAsideFolded(AppStore& store) {
    store.setAsideFolded.set(!store.setAsideFolded.peek());
    sidebarChanged(store);
}

void ungroup(AppStore& store, const QString& folder) {
    if (store.group.folder.peek() == folder) store.group.folder.set({});
    auto groups = store.projectGroups.peek();
    groups.removeAll(folder);
    store.projectGroups.set(groups);
    // Otherwise a group made for the same folder later would start out collapsed.
    auto collapsed = store.collapsedProjects.peek();
    collapsed.remove(folder);
    store.collapsedProjects.set(collapsed);
    sidebarChanged(store);
}

// Expands everything above the project but leaves its own state alone. For C in B in A, with A in
// group G, the entries of B, A and G are removed from the collapsed ones, and G is the line that
// is looked for among those set aside.
void revealInSidebar(AppStore& store, const Project& project) {
    const int index = indexOf(store, project.id);
    if (index < 0) return;
    QSet<QString> above;
    QString line = project.key;                    // becomes the line at the top under which the project stands
    // Relies on the ancestors running from the nearest one upwards, so that line ends as the
    // topmost.
    for (int parent : ProjectTree::ancestors(index, projectNesting(store))) {
        line = store.projects.peek()[parent]->key;
        above.insert(line);
    }
    if (auto group = ProjectTree::deepestGroup(line, store.projectGroups)) {
        line = store.projectGroups.peek()[*group];
        above.insert(line);
    }
    store.collapsedProjects.set(store.collapsedProjects.peek() - above);
    if (!store.setAsideFolded.peek() || !store.setAsideProjects.peek().contains(line)) return;
    store.setAsideFolded.set(false);
    SavedProjects::saveProjects(store);
}

// ---------------------------------------------------------------------------------------------------- What cannot be seen

int setAsideChangeCount(const AppStore& store) {
    // A group counts with all that is nested in its members, even while it is collapsed. Members
    // that have rows of their own come up again, and the set keeps their changes from being added
    // twice.
    QSet<const Project*> counted;
    for (const auto& line : splitSetAside(store, sidebarLines(store)).aside) {
        if (auto* group = std::get_if<ProjectTree::Group>(&line)) {
            for (auto* project : withNestedProjects(store, group->members)) counted.insert(project);
        } else {
            counted.insert(store.projects->at(std::get<ProjectTree::Row>(line).index).get());
        }
    }
    int changes = 0;
    for (auto* project : counted) changes += int(project->status->changes.size());
    return changes;
}

int hiddenChangeCount(const AppStore& store, const Project& project) {
    const int index = indexOf(store, project.id);
    // While the project is expanded, the nested ones show in rows of their own, so nothing is
    // hidden. Its own changes are not part of the sum either way.
    if (index < 0 || !store.collapsedProjects->contains(project.key)) return 0;
    int changes = 0;
    for (int nested : ProjectTree::descendants(index, projectNesting(store))) {
        changes += int(store.projects->at(nested)->status->changes.size());
    }
    return changes;
}

// Worktrees that the window added by itself may be many: those out of sight neither watch their folders nor refresh.
void updateDormancy(AppStore& store) {
    auto sections = splitSetAside(store, sidebarLines(store));
    // Unfolded, the set-aside lines are in sight like the others and keep their worktrees awake.
    if (!store.setAsideFolded.peek()) sections.main += sections.aside;
    QSet<int> seen;
    for (const auto& line : sections.main) {
        if (auto* row = std::get_if<ProjectTree::Row>(&line)) seen.insert(row->index);
    }
    const auto group = Groups::activeGroup(store);
    const auto grouped = group ? Groups::projectsInGroup(store, *group) : QList<Project*>();
    for (int i = 0; i < store.projects.peek().size(); i++) {
        Project& project = *store.projects.peek()[i];
        // A project also counts as shown without a row in sight if it is selected or belongs to
        // the active group.
        const bool isShown = seen.contains(i) || store.selectedProjectID.peek() == project.id || grouped.contains(&project);
        const bool sleeps = project.isDerived.peek() && !isShown;
        // Only a change of state has an effect, so this can be called after every change of the
        // sidebar without refreshing what is already awake.
        if (sleeps == project.isDormant) continue;
        project.isDormant = sleeps;
        if (sleeps) {
            project.following.stopWatching();
        } else {
            // Catches up on what happened in the folder while it was not being watched.
            project.following.refresh();
        }
    }
}

}  // namespace qorv::SidebarTree
