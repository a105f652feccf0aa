// The projects as the sidebar shows them. Only their order, the groups' folders and what is collapsed or set aside are kept;
// the tree is derived whenever it is read.

#include "model/ProjectTree.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "store/ProjectNames.h"

#include <map>

namespace qorv {

// ---------------------------------------------------------------------------------------------------- The tree

static QStringList keysOf(const QList<std::shared_ptr<Project>>& projects) {
    QStringList keys;
    for (const auto& project : projects) keys.append(project->key);
    return keys;
}

int AppStore::indexOf(const QUuid& id) const {
    const auto& all = *projects;
    auto found = std::ranges::find_if(all, [&](const auto& project) { return project->id == id; });
    return found == all.end() ? -1 : int(found - all.begin());
}

// The repositories that linked worktrees belong to.
ProjectTree::Parents AppStore::worktreeLinks() const {
    ProjectTree::Parents links;
    for (const auto& project : *projects) {
        // A link to a repository that is not in the list counts as no link. An entry is added
        // either way, so that positions here match those in `projects`.
        int index = project->worktreeOf ? indexOf(**project->worktreeOf) : -1;
        links.append(index < 0 ? std::nullopt : std::optional(index));
    }
    return links;
}

// Entry i is the parent of project i, or none. Positions are those in `projects`, so a result must
// not be used after the list has changed.
ProjectTree::Parents AppStore::projectNesting() const {
    return ProjectTree::groupParents(keysOf(projects), worktreeLinks());
}

QList<ProjectTree::Line> AppStore::sidebarLines() const {
    const auto keys = keysOf(projects);
    const auto rows = ProjectTree::treeRows(keys, worktreeLinks(), collapsedProjects);
    // `collapsedProjects` holds the keys of projects and the folders of groups in one set, so it
    // serves both steps.
    return ProjectTree::sidebarLines(rows, keys, projectGroups, collapsedProjects);
}

// The text by which `setAsideProjects` knows a line: the folder of a group, the key of a project.
QString AppStore::asideKey(const ProjectTree::Line& line) const {
    if (auto* group = std::get_if<ProjectTree::Group>(&line)) return projectGroups->at(group->index);
    return projects->at(std::get<ProjectTree::Row>(line).index)->key;
}

QList<QUuid> AppStore::projectIDs(const ProjectTree::Line& line) const {
    auto* group = std::get_if<ProjectTree::Group>(&line);
    QList<QUuid> ids;
    // A group stands for its members, a project's row for itself alone, without what is nested
    // under it.
    for (int index : group ? group->members : QList{std::get<ProjectTree::Row>(line).index}) ids.append(projects->at(index)->id);
    return ids;
}

AppStore::SidebarSections AppStore::splitSetAside(const QList<ProjectTree::Line>& lines) const {
    SidebarSections sections;
    bool aside = false;                            // nested lines stay with the one above them
    for (const auto& line : lines) {
        auto* row = std::get_if<ProjectTree::Row>(&line);
        // Only groups and rows at depth 0 decide. If A is set aside, B is nested under it and C is
        // the next top row, then A and B go to `aside` and C to `main`. A nested row's own key is
        // not looked up.
        if (!row || row->depth == 0) aside = setAsideProjects->contains(asideKey(line));
        (aside ? sections.aside : sections.main).append(line);
    }
    return sections;
}

QList<Project*> AppStore::withNestedProjects(const QList<int>& indices) const {
    const auto parents = projectNesting();
    QList<int> all = indices;
    // An index given together with one that it stands under can turn up twice in the result, so
    // whoever sums over it has to drop the repeats.
    for (int index : indices) all += ProjectTree::descendants(index, parents);
    QList<Project*> found;
    for (int index : all) {
        if (index >= 0 && index < projects->size()) found.append(projects->at(index).get());
    }
    return found;
}

// ---------------------------------------------------------------------------------------------------- Search

QSet<int> AppStore::projectIndices(const QString& query) const {
    // A query of nothing but spaces has no terms, and then every project matches.
    const auto terms = foldForSearch(query.simplified()).split(' ', Qt::SkipEmptyParts);
    const auto parents = projectNesting();
    QSet<int> matching;
    for (int i = 0; i < projects->size(); i++) {
        const Project& project = *projects->at(i);
        QStringList texts{foldForSearch(shownName(project, *this))};
        if (const auto host = project.url.sshTarget()) texts.append(foldForSearch(host->address()));
        // The folders that it shares with what it stands under do not tell it from the others there.
        if (parents[i]) {
            const QString above = projects->at(*parents[i])->key + '/';
            // Under `/work/app` the project `/work/app/ui` is searched by `ui` alone, so `work`
            // does not find it by its path. Linked worktrees, and projects whose key does not
            // begin with the parent's, add no path.
            if (!project.worktreeOf && project.key.startsWith(above)) texts.append(foldForSearch(project.key.mid(above.size())));
        } else if (auto group = ProjectTree::deepestGroup(project.key, projectGroups)) {
            const QString& folder = projectGroups->at(*group);
            // With the group `/work/apps`, the key `/work/apps/site/web` adds `site/web` and
            // `apps`. The 1 is for the slash between them.
            texts.append({foldForSearch(project.key.mid(folder.size() + 1)), foldForSearch(lastName(folder))});
        }
        auto isFound = [&](const QString& term) {
            return std::ranges::any_of(texts, [&](const QString& text) { return text.contains(term); });
        };
        // Each term may be found in a different text: `web build` matches a project named `web` on
        // a host with `build` in its address.
        if (std::ranges::all_of(terms, isFound)) matching.insert(i);
    }
    return matching;
}

QList<ProjectTree::Row> AppStore::sidebarRows(const QSet<int>& found) const {
    const auto parents = projectNesting();
    QSet<int> shown;
    for (int index : found) {
        if (index < 0 || index >= parents.size()) continue;
        shown.insert(index);
        // What a match stands under is shown with it, though it does not match itself; otherwise
        // the row would lose its place in the tree.
        for (int above : ProjectTree::ancestors(index, parents)) shown.insert(above);
    }
    // Nothing counts as collapsed here, so matches in closed projects are seen too. The user's own
    // collapsed lines are not changed.
    auto rows = ProjectTree::treeRows(keysOf(projects), worktreeLinks(), {});
    rows.removeIf([&](const auto& row) { return !shown.contains(row.index); });
    return rows;
}

// ---------------------------------------------------------------------------------------------------- Order

void AppStore::moveProjects(const QList<QUuid>& ids, const std::optional<QUuid>& before) {
    // A moved project cannot mark the place, since it is taken out of the list first.
    if (before && ids.contains(*before)) return;
    auto all = projects.peek();
    QList<std::shared_ptr<Project>> moved;
    // They land in the order of `ids`, not in the one they had in the list. Unknown ids are
    // skipped.
    for (const auto& id : ids) {
        if (int index = indexOf(id); index >= 0) moved.append(projects.peek()[index]);
    }
    all.removeIf([&](const auto& project) { return moved.contains(project); });
    auto place = std::ranges::find_if(all, [&](const auto& project) { return project->id == before; });
    // Counted after the removal, so it fits the shortened list. From A, B, C, D, moving A and D
    // before C leaves B, C with `at` 1 and gives B, A, D, C. If `before` is none or unknown, this
    // is the end of the list.
    qsizetype at = place - all.begin();
    for (const auto& project : moved) all.insert(at++, project);
    projects.set(all);
    saveProjects();
}

// Projects among which one can be moved by a step: those with the same parent and group. At the
// top, the set-aside ones form a list of their own, as they are shown apart.
QList<QList<int>> AppStore::siblingLists() const {
    const auto parents = projectNesting();
    const auto keys = keysOf(projects);
    std::map<std::pair<ProjectTree::Level, bool>, QList<int>> lists;
    for (int i = 0; i < keys.size(); i++) {
        const auto level = ProjectTree::level(i, keys, parents, projectGroups);
        const bool atTop = !level.parent && !level.group;
        lists[{level, atTop && setAsideProjects->contains(keys[i])}].append(i);
    }
    QList<QList<int>> all;
    for (const auto& [place, indices] : lists) all.append(indices);
    return all;
}

void AppStore::moveProject(const Project& project, int offset) {
    const int index = indexOf(project.id);
    for (const auto& siblings : siblingLists()) {
        const auto place = siblings.indexOf(index);
        if (place < 0) continue;
        if (place + offset < 0 || place + offset >= siblings.size()) return;
        // A step is one sibling, not one position. With siblings at 0, 3 and 5, moving the one at
        // 3 by 1 puts it at 5, past the one at 4 that belongs elsewhere. Beyond either end nothing
        // is moved or saved.
        projects.modify([&](auto& all) { all.move(index, siblings[place + offset]); });
        return saveProjects();
    }
}

// ---------------------------------------------------------------------------------------------------- Collapsed and set aside

// Whatever changes which lines are seen ends here.
void AppStore::sidebarChanged() {
    // This goes by the lines as they are now, so callers set their new state before they come
    // here.
    updateDormancy();
    saveProjects();
}

void AppStore::toggleProjectCollapsed(Project& project) {
    auto collapsed = collapsedProjects.peek();
    // remove() tells whether the key was there, so false means that the project was open and now
    // closes.
    const bool collapses = !collapsed.remove(project.key);
    if (collapses) collapsed.insert(project.key);
    collapsedProjects.set(collapsed);
    // The selection must not hide below it.
    if (auto* selected = selectedProject(); collapses && selected) {
        if (ProjectTree::descendants(indexOf(project.id), projectNesting()).contains(indexOf(selected->id))) select(project);
    }
    sidebarChanged();
}

void AppStore::toggleGroupCollapsed(const QString& folder) {
    auto collapsed = collapsedProjects.peek();
    if (!collapsed.remove(folder)) collapsed.insert(folder);
    collapsedProjects.set(collapsed);
    sidebarChanged();
}

void AppStore::setAside(const QString& key, bool aside) {
    auto keys = setAsideProjects.peek();
    // Removing first keeps a key from being listed twice.
    keys.removeAll(key);
    if (aside) keys.append(key);
    setAsideProjects.set(keys);
    sidebarChanged();
}

void AppStore::clearSetAside() {
    setAsideProjects.set({});
    sidebarChanged();
}

void AppStore::toggleSetAsideFolded() {
    setAsideFolded.set(!setAsideFolded.peek());
    sidebarChanged();
}

void AppStore::ungroup(const QString& folder) {
    if (selectedGroup.peek() == folder) selectedGroup.set({});
    auto groups = projectGroups.peek();
    groups.removeAll(folder);
    projectGroups.set(groups);
    auto collapsed = collapsedProjects.peek();
    // A mark left behind would show the group closed if the same folder were grouped again.
    collapsed.remove(folder);
    collapsedProjects.set(collapsed);
    sidebarChanged();
}

void AppStore::revealInSidebar(const Project& project) {
    const int index = indexOf(project.id);
    if (index < 0) return;
    QSet<QString> above;
    QString line = project.key;                    // the top one that it stands under
    for (int parent : ProjectTree::ancestors(index, projectNesting())) {
        // The last ancestor stays in `line`, and the group is then looked for from there, since a
        // group stands above the whole nesting.
        line = projects.peek()[parent]->key;
        above.insert(line);
    }
    if (auto group = ProjectTree::deepestGroup(line, projectGroups)) {
        line = projectGroups.peek()[*group];
        above.insert(line);
    }
    // Only the lines above are opened; the project itself stays collapsed if it was.
    collapsedProjects.set(collapsedProjects.peek() - above);
    if (!setAsideFolded.peek() || !setAsideProjects.peek().contains(line)) return;
    setAsideFolded.set(false);
    saveProjects();
}

// ---------------------------------------------------------------------------------------------------- What cannot be seen

int AppStore::setAsideChangeCount() const {
    // A group brings in its members with all that is nested under them, and their own rows may
    // follow as lines. The set counts each project once.
    QSet<const Project*> counted;
    for (const auto& line : splitSetAside(sidebarLines()).aside) {
        if (auto* group = std::get_if<ProjectTree::Group>(&line)) {
            for (auto* project : withNestedProjects(group->members)) counted.insert(project);
        } else {
            counted.insert(projects->at(std::get<ProjectTree::Row>(line).index).get());
        }
    }
    int changes = 0;
    for (auto* project : counted) changes += int(project->status->changes.size());
    return changes;
}

int AppStore::hiddenChangeCount(const Project& project) const {
    const int index = indexOf(project.id);
    // While the project is open, its nested rows are there to be seen, so nothing is hidden.
    if (index < 0 || !collapsedProjects->contains(project.key)) return 0;
    int changes = 0;
    // Its own changes are not included: with 1 of its own and 2 and 3 in two nested projects, the
    // answer is 5.
    for (int nested : ProjectTree::descendants(index, projectNesting())) {
        changes += int(projects->at(nested)->status->changes.size());
    }
    return changes;
}

// Worktrees that the window added by itself may be many: those out of sight neither watch their folders nor refresh.
void AppStore::updateDormancy() {
    auto sections = splitSetAside(sidebarLines());
    if (!setAsideFolded.peek()) sections.main += sections.aside;
    QSet<int> seen;
    for (const auto& line : sections.main) {
        if (auto* row = std::get_if<ProjectTree::Row>(&line)) seen.insert(row->index);
    }
    const auto group = activeGroup();
    const auto grouped = group ? projectsInGroup(*group) : QList<Project*>();
    for (int i = 0; i < projects.peek().size(); i++) {
        Project& project = *projects.peek()[i];
        // The selected project and those of the active group are in use even when a collapsed line
        // hides their rows.
        const bool isShown = seen.contains(i) || selectedProjectID.peek() == project.id || grouped.contains(&project);
        const bool sleeps = project.isDerived.peek() && !isShown;
        // Only a change of state acts, so calling this often does not refresh projects that are
        // already awake.
        if (sleeps == project.isDormant) continue;
        project.isDormant = sleeps;
        if (sleeps) {
            project.stopWatching();
        } else {
            // It was not watched while it slept, so its status may be out of date.
            project.refresh();
        }
    }
}

}  // namespace qorv
