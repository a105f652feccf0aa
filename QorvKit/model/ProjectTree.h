// The sidebar's tree. A repository whose folder lies inside another one's, or that is its linked worktree, stands below it;
// the others stand below the group whose folder holds them, if there is one.
//
// Projects and groups are named by their places in the window's lists. Nothing is kept: the lines follow from the lists.

#pragma once

#include <QList>
#include <QSet>
#include <QStringList>

#include <compare>
#include <optional>
#include <variant>

namespace qorv::ProjectTree {

using Parents = QList<std::optional<int>>;         // for each project the one that it stands below; none: at the top

struct Row {
    int index = 0;
    int depth = 0;
    bool hasChildren = false;                      // also when it is collapsed
    std::optional<int> parent = {};
    bool operator==(const Row&) const = default;
};
struct Group {
    int index = 0;
    QList<int> members;                            // its top projects, also when it is collapsed
    bool operator==(const Group&) const = default;
};
using Line = std::variant<Group, Row>;

// `links` lead from worktrees to their repositories. Elsewhere the nearest listed folder above a project is its parent.
Parents groupParents(const QStringList& keys, const Parents& links);

// All projects but those below a collapsed one, worktrees before nested repositories.
QList<Row> treeRows(const QStringList& keys, const Parents& links, const QSet<QString>& collapsed);

// The same with the groups' lines, each where its first member would stand.
QList<Line> sidebarLines(const QList<Row>& rows, const QStringList& keys, const QStringList& groups,
                         const QSet<QString>& collapsed);

std::optional<int> deepestGroup(const QString& key, const QStringList& groups);
// Below a folder that it lies in, to be read or searched: the key of a place on a host says "my%20app".
QString pathBelow(const QString& folder, const QString& key);
QList<int> ancestors(int index, const Parents& parents);                 // the nearest first
QList<int> descendants(int index, const Parents& parents);               // in list order

// Projects on the same level are siblings, which the user may put in another order.
struct Level {
    std::optional<int> parent, group;
    auto operator<=>(const Level&) const = default;
};
Level level(int index, const QStringList& keys, const Parents& parents, const QStringList& groups);

}  // namespace qorv::ProjectTree
