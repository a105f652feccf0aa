// Which changes of a project's list an action applies to. What the list's filter hides is never touched.

#include "model/ChangeTree.h"
#include "store/AppStore.h"

namespace qorv {

QList<FileChange> AppStore::filteredChanges(const Project& project) const {
    return ChangeTree::filtered(project.allChanges(), project.filter);
}

QList<FileChange> AppStore::selectedChanges(const Project& project) const {
    QSet<QString> rows = project.selectedChangeIDs;
    if (const auto& shown = *project.selectedChangeID) rows.insert(*shown);
    return ChangeTree::changesForRows(rows, filteredChanges(project));
}

QList<FileChange> AppStore::actionChanges(const ChangeRow& row, const Project& project) const {
    const auto& selected = *project.selectedChangeIDs;
    if (selected.size() > 1 && selected.contains(row.id)) return selectedChanges(project);
    return ChangeTree::changesForRows({row.id}, filteredChanges(project));
}

static void tickOrUntick(const QList<FileChange>& changes, Project& project) {
    const bool allOn = std::ranges::all_of(changes, [&](const auto& change) { return project.inclusion(change) == Inclusion::on; });
    if (!changes.isEmpty()) project.setIncluded(!allOn, changes);
}

void AppStore::toggleIncluded(Project& project) { tickOrUntick(selectedChanges(project), project); }

void AppStore::toggleIncluded(const ChangeRow& row, Project& project) {
    tickOrUntick(ChangeTree::changesForRows({row.id}, filteredChanges(project)), project);
}

}  // namespace qorv
