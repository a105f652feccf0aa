/*
 * Turns flat lists of project keys, worktree links and group folders into the lines of a sidebar.
 * Parents are settled first, then walked depth first into rows, and those rows are cut into trees
 * that are gathered under their groups. Projects are passed around as indices into the key list,
 * so the lists given to these functions must match in order.
 */
#include "model/ProjectTree.h"

#include "platform/files/location.h"

#include <QHash>

#include <algorithm>

namespace qorv::ProjectTree {

Parents groupParents(const QStringList& keys, const Parents& links) {
    QHash<QString, int> places;
    for (int i = int(keys.size()) - 1; i >= 0; i--) places[keys[i]] = i;         // of two equal keys the first counts

    // A repository may lie inside the folder of its own worktree. Neither would be a root then, and both would vanish.
    Parents parents(keys.size());
    // Refuses a parent that already stands below the child. With a worktree "/w" linked to its
    // repository "/w/repo", the link is placed first; "/w" is then refused as the parent of
    // "/w/repo", which stays a root.
    auto place = [&](int child, int parent) {
        if (parent == child || ancestors(parent, parents).contains(child)) return false;
        parents[child] = parent;
        return true;
    };
    for (int i = 0; i < std::min(keys.size(), links.size()); i++) {
        if (links[i]) place(i, *links[i]);
    }
    for (int i = 0; i < keys.size(); i++) {
        QString folder = keys[i];
        // Climbs one folder at a time: "/a/b/c" tries "/a/b", then "/a". A refused folder does not
        // end the climb, and a parent set by a link skips it.
        while (!parents[i] && folder.contains('/')) {
            folder.truncate(folder.lastIndexOf('/'));
            auto found = places.constFind(folder);
            if (found != places.cend() && place(i, *found)) break;
        }
    }
    return parents;
}

QList<Row> treeRows(const QStringList& keys, const Parents& links, const QSet<QString>& collapsed) {
    const Parents parents = groupParents(keys, links);
    // A link that was refused does not count, as the project then stands elsewhere.
    auto isLinked = [&](int i) { return i < links.size() && links[i] && parents[i] == links[i]; };
    QList<int> roots;
    QList<QList<int>> children(keys.size());
    for (int i = 0; i < keys.size(); i++) (parents[i] ? children[*parents[i]] : roots).append(i);
    for (auto& siblings : children) std::ranges::stable_partition(siblings, isLinked);

    QList<Row> rows;
    auto append = [&](auto& self, const QList<int>& siblings, int depth) -> void {
        for (int i : siblings) {
            rows.append({i, depth, !children[i].isEmpty(), parents[i]});
            if (!collapsed.contains(keys[i])) self(self, children[i], depth + 1);
        }
    };
    append(append, roots, 0);
    return rows;
}

QList<Line> sidebarLines(const QList<Row>& rows, const QStringList& keys, const QStringList& groups,
                         const QSet<QString>& collapsed) {
    struct Tree {
        std::optional<int> group;
        QList<Row> rows;
    };
    QList<Tree> trees;
    for (const Row& row : rows) {
        // Each row of depth 0 begins a tree, so the first row must have that depth.
        if (row.depth == 0) trees.append({deepestGroup(keys[row.index], groups), {}});
        trees.last().rows.append(row);
    }

    QList<Line> lines;
    QSet<int> placed;
    for (const Tree& tree : trees) {
        if (!tree.group) {
            for (const Row& row : tree.rows) lines.append(row);
            continue;
        }
        // The first member's tree has already brought in all the others of its group.
        if (placed.contains(*tree.group)) continue;
        placed.insert(*tree.group);
        Group group{*tree.group, {}};
        QList<Line> below;
        for (const Tree& member : trees) {
            if (member.group != tree.group) continue;
            group.members.append(member.rows.first().index);
            for (Row row : member.rows) {
                row.depth++;
                below.append(row);
            }
        }
        lines.append(group);
        if (!collapsed.contains(groups[group.index])) lines.append(below);
    }
    return lines;
}

std::optional<int> deepestGroup(const QString& key, const QStringList& groups) {
    std::optional<int> deepest;
    for (int i = 0; i < groups.size(); i++) {
        // The slash keeps "/a/bc" out of "/a/b", and the size is tested first so that the index
        // stays in range. A key equal to the group's is not inside it.
        bool holds = key.size() > groups[i].size() && key[groups[i].size()] == '/' && key.startsWith(groups[i]);
        if (holds && (!deepest || groups[i].size() > groups[*deepest].size())) deepest = i;
    }
    return deepest;
}

QList<int> ancestors(int index, const Parents& parents) {
    QList<int> chain;
    // The bound on the length ends the walk even if the given parents form a circle.
    for (auto above = parents[index]; above && chain.size() <= parents.size(); above = parents[*above]) chain.append(*above);
    return chain;
}

QList<int> descendants(int index, const Parents& parents) {
    QList<int> found;
    for (int i = 0; i < parents.size(); i++) {
        if (i != index && ancestors(i, parents).contains(index)) found.append(i);
    }
    return found;
}

Level level(int index, const QStringList& keys, const Parents& parents, const QStringList& groups) {
    if (parents[index]) return {.parent = parents[index], .group = {}};
    return {.parent = {}, .group = deepestGroup(keys[index], groups)};
}

QString pathBelow(const QString& folder, const QString& key) {
    // Measured on the decoded paths, since a key may be longer; the one more skips the slash.
    return Location::fromProjectKey(key).path().mid(Location::fromProjectKey(folder).path().size() + 1);
}

}  // namespace qorv::ProjectTree
