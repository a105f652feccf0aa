// The changes of all repositories of a group in one list. Each repository has a row; below it stand the rows of its own list,
// with its UUID and "|" before their ids.

#pragma once

#include "model/ChangeTree.h"

#include <QUuid>

namespace qorv::GroupChangeTree {

struct Member {
    QUuid id;
    QString title;
    std::optional<QString> branch;
    QList<FileChange> changes;
    QSet<QString> collapsed;                       // of the repository's own list, which shares them
};

// `folded` holds the ids of repository rows. A repository without matching changes has no row.
QList<ChangeRow> rows(const QList<Member>&, bool flat, const QSet<QString>& folded, const QString& filter);

QString prefix(const QUuid& repository);           // of the ids of its rows, but for its own
struct RowID {
    QUuid repository;
    std::optional<QString> inner;                  // in the repository's own list; none: the repository's row
    bool operator==(const RowID&) const = default;
};
std::optional<RowID> parse(const QString& rowID);

struct MemberChanges {
    QUuid id;
    QList<FileChange> changes;
    bool operator==(const MemberChanges&) const = default;
};
// What the rows stand for, as far as the filter shows it.
QList<MemberChanges> changesForRows(const QSet<QString>& rowIDs, const QList<Member>&, const QString& filter);

}  // namespace qorv::GroupChangeTree
