#include "store/groups/GroupList.h"

#include "model/RowIds.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/groups/GroupChanges.h"

namespace qorv {

GroupList::GroupList(AppStore& store, const QString& folder)
    : folder(folder), store(store), listed([this] {
          QList<std::shared_ptr<Project>> members;
          for (Project* project : this->store.projectsInGroup(this->folder)) members.append(project->shared_from_this());
          return members;
      }),
      all([this] {
          QSet<QUuid> present;
          for (const auto& project : members()) present.insert(project->id);
          std::erase_if(made, [&](const auto& each) { return !present.contains(each.first); });         // removed ones must be free to go
          QList<ChangeRow> rows;
          const QSet<QString>& folded = *this->store.groupFolded;
          for (const auto& project : members()) {
              const QList<ChangeRow>& own = *member(project).rows;
              if (own.isEmpty()) continue;
              if (!folded.contains(own.first().id)) {
                  rows += own;
                  continue;
              }
              rows.append(own.first());
              rows.last().isExpanded = false;
          }
          return rows;
      }) {}

GroupList::Member& GroupList::member(const std::shared_ptr<Project>& project) const {
    auto& found = made[project->id];
    if (found) return *found;
    found.reset(new Member{
        .project = project,
        .rows = [this, shown = project.get()] { return rowsOf(*shown); },
        .inclusions = [this, shown = project.get()] {
            return ChangeTree::inclusions(ChangeTree::filtered(shown->allChanges(), store.groupFilter),
                                          [shown](const FileChange& change) { return shown->inclusion(change); });
        },
    });
    return *found;
}

QList<ChangeRow> GroupList::rowsOf(const Project& project) const {
    const QString& filter = *store.groupFilter;
    QList<ChangeRow> rows = GroupChangeTree::rows({Groups::memberOf(project, folder)}, store.settings.changes.flatList, {}, filter);
    // What cannot be read has no changes, but is no clean repository either.
    if (rows.isEmpty() && filter.isEmpty() && *project.errorMessage)
        rows.append({RowIds::repository(project.id), 0, ChangeRow::Repository{project.keySuffix(folder), **project.errorMessage, 0}, false});
    return rows;
}

Inclusion GroupList::inclusion(const ChangeRow& row) const {
    const auto id = GroupChangeTree::parse(row.id);
    const auto found = id ? std::ranges::find(members(), id->repository, &Project::id) : members().end();
    if (found == members().end()) return Inclusion::off;
    const Project& project = **found;
    if (const FileChange* change = row.file()) return project.inclusion(*change);
    const auto& inclusions = *member(*found).inclusions;
    if (id->inner) return inclusions.value(*id->inner);
    std::optional<Inclusion> together;
    for (const auto& [inner, inclusion] : inclusions.asKeyValueRange()) {
        if (!RowIds::isSection(inner)) continue;
        if (together && *together != inclusion) return Inclusion::mixed;
        together = inclusion;
    }
    return together.value_or(Inclusion::off);
}

int GroupList::changeCount() const {
    int count = 0;
    for (const auto& project : members()) count += int(project->status->changes.size());
    return count;
}

}  // namespace qorv
