/*
 * Turns the change lists of a group's repositories into one joined list, and answers for a row of
 * it how much is ticked. What is wanted is gathered from the store, settings and projects in
 * `wanted`, and `madeOf` makes one part per repository from it and then joins them. Each step
 * compares with the result made before and hands on the same list object where its inputs did not
 * change. Later steps recognise unchanged work by that sharing (`isSharedWith`), so a list copied
 * element by element counts as changed.
 */
#include "store/groups/GroupList.h"

#include "model/RowIds.h"
#include "platform/text/text.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/groups/ShownGroup.h"

namespace qorv {

namespace {

using Part = GroupShown::Part;

// `listed` is what the joined tree needs to draw the repository, `of` the full state of its own
// list, from which the ticks are read later. An operation in progress is put behind the branch,
// and a text that stays empty becomes no branch at all.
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

// `listed` is taken by value so that its closed folders can be cleared here; `partOf` folds the
// result afterwards. The row for a problem is added only without a filter, as a filter that
// matches nothing leaves no rows either.
QList<ChangeRow> openRows(GroupChangeTree::Member listed, const GroupAsked& asked, const std::optional<QString>& problem) {
    listed.collapsed = {};
    QList<ChangeRow> rows = GroupChangeTree::rows({listed}, asked.isFlat, {}, asked.filter);
    // What cannot be read has no changes, but is no clean repository either.
    if (rows.isEmpty() && asked.filter.isEmpty() && problem)
        rows.append({RowIds::repository(listed.id), 0, ChangeRow::Repository{listed.title, *problem, 0}, false});
    return rows;
}

// `before`: the part that was made before with the same filter. What has not changed is taken from it.
Part partOf(const GroupAsked::Member& member, const GroupAsked& asked, const Part* before) {
    // Bound by position, so the order of the fields in `GroupAsked::Member` matters here.
    const auto& [listed, own, problem] = member;
    const auto* last = before ? &before->of : nullptr;
    const bool hasSameFiles = last && listed.changes.isSharedWith(last->listed.changes);
    // The open rows also carry title, branch and problem, so these must match as well as the
    // files. The tests build on each other: other files mean other open rows, and those mean other
    // rows.
    const bool hasSameOpen = hasSameFiles && listed.title == last->listed.title && listed.branch == last->listed.branch &&
                             problem == last->problem;
    const bool hasSameRows = hasSameOpen && listed.collapsed == last->listed.collapsed;
    // Ticks stand apart from the rows: ticking a file makes the folders' inclusions anew but
    // leaves `open` and `rows` shared.
    const bool hasSameTicks = hasSameFiles && own.ticksSame(last->of);
    Part part{.of = member};
    part.files = hasSameFiles ? before->files : ChangeTree::filtered(listed.changes, asked.filter);
    part.open = hasSameOpen ? before->open : openRows(listed, asked, problem);
    if (hasSameRows) part.rows = before->rows;
    else part.rows = ChangeTree::folded(part.open, [&, prefix = GroupChangeTree::prefix(listed.id)](const QString& id) {
        // Ids in the joined list are the repository's prefix followed by the id in its own list,
        // while `collapsed` holds the latter. So the prefix is cut off before the lookup.
        return id.startsWith(prefix) && listed.collapsed.contains(id.sliced(prefix.size()));
    });
    if (hasSameTicks) part.folders = before->folders;
    else part.folders = ChangeTree::inclusions(part.files, [rules = own.rules()](const FileChange& change) {
        return rules.of(change).inclusion;
    });
    return part;
}

// With a single part its list is returned as it is, which keeps it shared with the part; joining
// would make a new one.
QList<ChangeRow> together(const QList<Part>& parts, QList<ChangeRow> Part::* rows) {
    if (parts.size() == 1) return parts.first().*rows;
    QList<ChangeRow> all;
    for (const Part& part : parts) all += part.*rows;
    return all;
}

// True only if both have equally many parts and the lists at each position share their data. The
// elements themselves are not compared.
bool haveSame(QList<ChangeRow> Part::* rows, const QList<Part>& parts, const QList<Part>& others) {
    return std::ranges::equal(parts, others,
                              [&](const Part& part, const Part& other) { return (part.*rows).isSharedWith(other.*rows); });
}

QList<ChangeRow> rowsOf(const GroupShown& made) {
    // If no part has a row folded away, the joined `open` list can serve as the start and nothing
    // is joined a second time. This reads `made.open`, so that must be set before the call.
    const bool areOpen = std::ranges::all_of(made.parts, [](const Part& part) { return part.rows.isSharedWith(part.open); });
    return ChangeTree::folded(areOpen ? made.open : together(made.parts, &Part::rows),
                              [&](const QString& id) { return made.of.folded.contains(id); });
}

GroupShown madeOf(const GroupAsked& asked, const GroupShown& before) {
    GroupShown made{.of = asked};
    const bool isSameView = asked.filter == before.of.filter && asked.isFlat == before.of.isFlat;
    for (const auto& member : asked.members) {
        // Looked up by id, not by position, so a repository that moved within the group keeps its
        // part. With another filter or layout none of the old parts can be used, and null is
        // passed.
        const auto last = std::ranges::find(before.parts, member.listed.id, [](const Part& part) { return part.of.listed.id; });
        made.parts.append(partOf(member, asked, isSameView && last != before.parts.end() ? &*last : nullptr));
    }
    const bool isSame = asked.folded == before.of.folded && haveSame(&Part::rows, made.parts, before.parts);
    // Has to come before `rows`, since `rowsOf` may start from `made.open`.
    made.open = haveSame(&Part::open, made.parts, before.parts) ? before.open : together(made.parts, &Part::open);
    made.rows = isSame ? before.rows : rowsOf(made);
    return made;
}

}  // namespace

qsizetype GroupAsked::size() const {
    qsizetype files = 0;
    for (const Member& member : members) files += member.of.size();
    return files;
}

// Folded repositories and closed folders are left out of the comparison on purpose: true means
// that nothing else differs, and also holds if nothing differs at all.
bool GroupAsked::onlyFolds(const GroupShown& shown) const {
    const auto isSame = [](const Member& member, const Member& last) {
        const GroupChangeTree::Member &listed = member.listed, &before = last.listed;
        return listed.id == before.id && listed.changes.isSharedWith(before.changes) && listed.title == before.title &&
               listed.branch == before.branch && member.problem == last.problem && member.of.ticksSame(last.of);
    };
    return filter == shown.of.filter && isFlat == shown.of.isFlat && std::ranges::equal(members, shown.of.members, isSame);
}

int GroupShown::count() const {
    int changes = 0;
    for (const auto& member : of.members) changes += int(member.of.status.changes.size());
    return changes;
}

// A file is asked of its repository's rules, a folder or section is looked up in the part's table,
// and a repository row is summed up from its sections. An id that does not parse or whose
// repository has no part gives `off`.
Inclusion GroupShown::inclusion(const ChangeRow& row) const {
    const auto id = GroupChangeTree::parse(row.id);
    const auto part = id ? std::ranges::find(parts, id->repository, [](const Part& part) { return part.of.listed.id; })
                         : parts.end();
    if (part == parts.end()) return Inclusion::off;
    if (const FileChange* change = row.file()) return part->of.of.rules().of(*change).inclusion;
    if (id->inner) return part->folders.value(*id->inner);
    std::optional<Inclusion> together;
    for (const auto& [inner, inclusion] : part->folders.asKeyValueRange()) {
        // Folders are passed over, as the table holds them beside the sections. Sections that are
        // `on` and `off` give `mixed`; two that are both `on` give `on`; none at all gives `off`.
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

// Besides the lists, the ticks must match: `listsSame` alone would hold after a tick, which
// changes no row.
bool GroupShown::operator==(const GroupShown& other) const {
    const auto areSame = [](const Part& part, const Part& last) {
        return part.of.of.choices.isSharedWith(last.of.of.choices) && part.folders == last.folders;
    };
    return listsSame(other) && std::ranges::equal(parts, other.parts, areSame);
}

GroupList::GroupList(AppStore& store, const QString& folder)
    : ListMaker(madeOf), folder(folder), store(store), present([this] {
          QList<std::shared_ptr<Project>> members;
          for (Project* project : Groups::projectsInGroup(this->store, this->folder)) members.append(project->shared_from_this());
          return members;
      }) {
    // Called last, when `present` and `follower` exist: it reads the members through the one and
    // is tracked by the other.
    follow();
}

GroupAsked GroupList::wanted() const {
    GroupAsked wanted{.filter = store.group.filter, .isFlat = store.settings.changes.flatList, .folded = store.group.folded};
    for (const auto& project : members()) wanted.members.append(memberOf(*project, folder));
    return wanted;
}

// `wanted` runs inside `track`, and `follower` has this method as its callback, so a change to
// something read there asks anew. The whole question is replaced, not patched.
void GroupList::follow() {
    ask([wanted = follower.track([this] { return wanted(); })](GroupAsked& asked) { asked = wanted; });
}

}  // namespace qorv
