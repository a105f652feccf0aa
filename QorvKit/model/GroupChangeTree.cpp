/*
 * Joins the change lists of several repositories into one list of rows, and leads chosen rows back
 * to their changes. `rows` filters each member's changes and puts the member's own rows, with
 * prefixed ids, below a repository row. `parse` takes such ids apart again, and `changesForRows`
 * groups a selection by repository with it. Both directions filter alike, so with the same filter
 * a selected row stands for no hidden change.
 */
#include "model/GroupChangeTree.h"

#include "model/RowIds.h"

#include <QHash>

#include <algorithm>

namespace qorv::GroupChangeTree {

QString prefix(const QUuid& repository) { return repository.toString(QUuid::WithoutBraces) + '|'; }

static int countPaths(const QList<FileChange>& changes) {
    // Two changes with the same path, such as a staged and an unstaged one, count as one file.
    QSet<QStringView> paths;
    for (const FileChange& change : changes) paths.insert(change.path);
    return int(paths.size());
}

// `changes`: those that the filter shows.
static void appendMember(const Member& member, const QList<FileChange>& changes, bool flat, QList<ChangeRow>& rows) {
    // Without the staging area the tracked files need no section of their own, whatever is folded in the repository's own list.
    bool isSplit = std::ranges::any_of(changes, [](const FileChange& change) { return change.stage.has_value(); });
    QSet<QString> collapsed = member.collapsed;
    // The heading of this section is left out below. If it stayed folded, its files would be
    // missing with no row to unfold them.
    if (!isSplit) collapsed.remove(RowIds::section("changes"));
    const QString before = prefix(member.id);
    int deeper = 1;
    for (ChangeRow& row : ChangeTree::rows(changes, flat, collapsed, {}, true)) {
        // Holds until the next section: rows below the dropped heading keep their depth, which
        // makes up for the missing level, while all others move one level down.
        if (RowIds::isSection(row.id)) deeper = isSplit || row.id != RowIds::section("changes") ? 1 : 0;
        if (deeper == 0 && RowIds::isSection(row.id)) continue;
        row.id.prepend(before);
        row.depth += deeper;
        rows.append(std::move(row));
    }
}

QList<ChangeRow> rows(const QList<Member>& members, bool flat, const QSet<QString>& folded, const QString& filter) {
    QList<ChangeRow> rows;
    for (const Member& member : members) {
        const QList<FileChange> changes = ChangeTree::filtered(member.changes, filter);
        const int count = countPaths(changes);
        if (count == 0) continue;
        const QString id = RowIds::repository(member.id);
        rows.append({id, 0, ChangeRow::Repository{member.title, member.branch, count}, !folded.contains(id)});
        if (rows.last().isExpanded) appendMember(member, changes, flat, rows);
    }
    return rows;
}

std::optional<RowID> parse(const QString& rowID) {
    bool isRepository = RowIds::isRepository(rowID);
    const qsizetype bar = rowID.indexOf('|');
    if (!isRepository && bar < 0) return {};
    // Only the first bar separates, as a UUID has none: "<uuid>|a|b" gives the inner id "a|b".
    const QUuid id = QUuid::fromString(isRepository ? QStringView(rowID).sliced(2) : QStringView(rowID).first(bar));
    if (id.isNull()) return {};
    return RowID{id, isRepository ? std::nullopt : std::optional(rowID.sliced(bar + 1))};
}

QList<MemberChanges> changesForRows(const QSet<QString>& rowIDs, const QList<Member>& members, const QString& filter) {
    QSet<QUuid> whole;
    QHash<QUuid, QSet<QString>> inner;
    for (const QString& id : rowIDs) {
        const auto row = parse(id);
        if (!row) continue;
        if (row->inner) {
            inner[row->repository].insert(*row->inner);
        } else {
            whole.insert(row->repository);
        }
    }
    QList<MemberChanges> found;
    for (const Member& member : members) {
        if (!whole.contains(member.id) && !inner.contains(member.id)) continue;
        QList<FileChange> changes = ChangeTree::filtered(member.changes, filter);
        // A selected repository row outweighs selected rows inside it, so nothing is listed twice.
        if (!whole.contains(member.id)) changes = ChangeTree::changesForRows(inner[member.id], changes);
        if (!changes.isEmpty()) found.append({member.id, changes});
    }
    return found;
}

}  // namespace qorv::GroupChangeTree
