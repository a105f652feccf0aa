#include "store/groups/GroupList.h"

#include "model/RowIds.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"

namespace qorv {

namespace {

using Part = GroupShown::Part;

GroupAsked::Member memberOf(const Project& project, const QString& folder) {
    const ChangesAsked& own = project.changes.shown->of;
    QString branch = project.branchTitle();
    if (const auto& operation = project.status->operation) branch += " · " + progressTitle(*operation);
    return {.listed = {.id = project.id,
                       .title = project.keySuffix(folder),
                       .branch = branch.isEmpty() ? std::nullopt : std::optional(branch),
                       .changes = own.changes(),
                       .collapsed = own.closed},
            .of = own,
            .problem = project.errorMessage};
}

// `before`: what was made of it with the same filter.
Part partOf(const GroupAsked::Member& member, const GroupAsked& asked, const Part* before) {
    const auto& [listed, own, problem] = member;
    const auto* last = before ? &before->of : nullptr;
    const bool hasSameFiles = last && listed.changes.isSharedWith(last->listed.changes);
    const bool hasSameRows = hasSameFiles && listed.title == last->listed.title && listed.branch == last->listed.branch &&
                             listed.collapsed == last->listed.collapsed && problem == last->problem;
    const bool hasSameTicks = hasSameFiles && own.isStaging() == last->of.isStaging() && own.status.operation == last->of.status.operation &&
                              own.choices.isSharedWith(last->of.choices);
    Part part{.of = member};
    part.files = hasSameFiles ? before->files : ChangeTree::filtered(listed.changes, asked.filter);
    part.rows = hasSameRows ? before->rows : GroupChangeTree::rows({listed}, asked.isFlat, {}, asked.filter);
    // What cannot be read has no changes, but is no clean repository either.
    if (part.rows.isEmpty() && asked.filter.isEmpty() && problem)
        part.rows.append({RowIds::repository(listed.id), 0, ChangeRow::Repository{listed.title, *problem, 0}, false});
    part.folders = hasSameTicks ? before->folders : ChangeTree::inclusions(part.files, [rules = own.rules()](const FileChange& change) { return rules.of(change); });
    return part;
}

QList<ChangeRow> rowsOf(const QList<Part>& parts, const QSet<QString>& folded) {
    QList<ChangeRow> rows;
    for (const Part& part : parts) {
        if (part.rows.isEmpty()) continue;
        if (!folded.contains(part.rows.first().id)) {
            rows += part.rows;
            continue;
        }
        rows.append(part.rows.first());
        rows.last().isExpanded = false;
    }
    return rows;
}

bool haveSameRows(const QList<Part>& parts, const QList<Part>& others) {
    return std::ranges::equal(parts, others, [](const Part& part, const Part& other) { return part.rows.isSharedWith(other.rows); });
}

GroupShown madeOf(const GroupAsked& asked, const GroupShown& before) {
    GroupShown made{.of = asked};
    const bool isSameView = asked.filter == before.of.filter && asked.isFlat == before.of.isFlat;
    for (const auto& member : asked.members) {
        const auto last = std::ranges::find(before.parts, member.listed.id, [](const Part& part) { return part.of.listed.id; });
        made.parts.append(partOf(member, asked, isSameView && last != before.parts.end() ? &*last : nullptr));
    }
    const bool isSame = asked.folded == before.of.folded && haveSameRows(made.parts, before.parts);
    made.rows = isSame ? before.rows : rowsOf(made.parts, asked.folded);
    return made;
}

}  // namespace

qsizetype GroupAsked::size() const {
    qsizetype files = 0;
    for (const Member& member : members) files += member.of.size();
    return files;
}

int GroupShown::count() const {
    int changes = 0;
    for (const auto& member : of.members) changes += int(member.of.status.changes.size());
    return changes;
}

Inclusion GroupShown::inclusion(const ChangeRow& row) const {
    const auto id = GroupChangeTree::parse(row.id);
    const auto part = id ? std::ranges::find(parts, id->repository, [](const Part& part) { return part.of.listed.id; }) : parts.end();
    if (part == parts.end()) return Inclusion::off;
    if (const FileChange* change = row.file()) return part->of.of.rules().of(*change);
    if (id->inner) return part->folders.value(*id->inner);
    std::optional<Inclusion> together;
    for (const auto& [inner, inclusion] : part->folders.asKeyValueRange()) {
        if (!RowIds::isSection(inner)) continue;
        if (together && *together != inclusion) return Inclusion::mixed;
        together = inclusion;
    }
    return together.value_or(Inclusion::off);
}

bool GroupShown::listsSame(const GroupShown& other) const {
    const auto areSame = [](const Part& part, const Part& last) {
        return part.files.isSharedWith(last.files) && part.of.of.status.changes.isSharedWith(last.of.of.status.changes);
    };
    return rows.isSharedWith(other.rows) && std::ranges::equal(parts, other.parts, areSame);
}

bool GroupShown::operator==(const GroupShown& other) const {
    const auto areSame = [](const Part& part, const Part& last) {
        return part.of.of.choices.isSharedWith(last.of.of.choices) && part.folders == last.folders;
    };
    return listsSame(other) && std::ranges::equal(parts, other.parts, areSame);
}

GroupList::GroupList(AppStore& store, const QString& folder)
    : ListMaker(madeOf), folder(folder), store(store), present([this] {
          QList<std::shared_ptr<Project>> members;
          for (Project* project : this->store.projectsInGroup(this->folder)) members.append(project->shared_from_this());
          return members;
      }) {
    follow();
}

GroupAsked GroupList::wanted() const {
    GroupAsked wanted{.filter = store.groupFilter, .isFlat = store.settings.changes.flatList, .folded = store.groupFolded};
    for (const auto& project : members()) wanted.members.append(memberOf(*project, folder));
    return wanted;
}

void GroupList::follow() {
    ask([wanted = follower.track([this] { return wanted(); })](GroupAsked& asked) { asked = wanted; });
}

}  // namespace qorv
