/*
 * Turns lists of project keys and groups into the lines of a sidebar and compares them as plain
 * text. Rows are made first, from folders, worktree links and what is collapsed, and the group
 * lines are then put between them. Parents, members and groups are indices into the lists passed
 * in, so the order of those lists matters.
 */
#include "model/ProjectTree.h"

#include <gmock/gmock.h>

namespace qorv::ProjectTree {
namespace {

using testing::ElementsAre;

// "  /a/b +" is a project one level deep that has others below it; "[/g: /g/p /g/q]" a group with its members.
QStringList sidebar(const QStringList& keys, const QStringList& groups = {}, const Parents& links = {},
                    const QSet<QString>& collapsed = {}) {
    QStringList shown;
    for (const Line& line : sidebarLines(treeRows(keys, links, collapsed), keys, groups, collapsed)) {
        if (const Row* row = std::get_if<Row>(&line)) {
            shown += QString(row->depth * 2, ' ') + keys[row->index] + (row->hasChildren ? " +" : "");
        } else {
            const Group& group = std::get<Group>(line);
            QStringList members;
            for (int member : group.members) members += keys[member];
            shown += '[' + groups[group.index] + ": " + members.join(' ') + ']';
        }
    }
    return shown;
}

TEST(ProjectTree, NestsRepositoriesByTheirFolders) {
    // "/x/a" begins "/x/ab" as text without being its parent. Nothing stands at "/a/lib", so
    // "/a/lib/core" hangs directly on "/a".
    EXPECT_THAT(sidebar({"/a/b/c", "/x/ab", "/a/b", "/x/a", "/a", "/a/lib/core"}),
                ElementsAre("/x/ab", "/x/a", "/a +", "  /a/b +", "    /a/b/c", "  /a/lib/core"));
    // A collapsed row keeps its mark while what is below it goes.
    EXPECT_THAT(sidebar({"/a", "/a/b", "/a/b/c"}, {}, {}, {"/a/b"}), ElementsAre("/a +", "  /a/b +"));
}

TEST(ProjectTree, PutsWorktreesBeforeNestedRepositories) {
    // The third entry links "/wt" to index 0, that is "/a".
    EXPECT_THAT(sidebar({"/a", "/a/b", "/wt"}, {}, {{}, {}, 0}), ElementsAre("/a +", "  /wt", "  /a/b"));
    EXPECT_THAT(sidebar({"/a", "/a/b"}, {}, {{}, 1}), ElementsAre("/a +", "  /a/b"));            // its own worktree: by folder
}

TEST(ProjectTree, ShowsARepositoryInsideItsOwnWorktree) {
    // The link wins over the folder: "/wt/main" would otherwise go below "/wt", and each would be
    // the other's parent.
    EXPECT_THAT(sidebar({"/wt", "/wt/main"}, {}, {1, {}}), ElementsAre("/wt/main +", "  /wt"));
}

TEST(ProjectTree, GathersGroups) {
    // The empty group gets no line, and a nested repository is no member.
    EXPECT_THAT(sidebar({"/g/p", "/other", "/g/q", "/g/q/nested"}, {"/empty", "/g"}),
                ElementsAre("[/g: /g/p /g/q]", "  /g/p", "  /g/q +", "    /g/q/nested", "/other"));
    // Here "/g" is a project as well and takes the place of its group.
    EXPECT_THAT(sidebar({"/g/h/p", "/g/q", "/g"}, {"/g", "/g/h"}), ElementsAre("/g +", "  /g/h/p", "  /g/q"));
    EXPECT_THAT(sidebar({"/g/h/p", "/g/q", "/gh"}, {"/g", "/g/h"}),
                ElementsAre("[/g/h: /g/h/p]", "  /g/h/p", "[/g: /g/q]", "  /g/q", "/gh"));
    EXPECT_THAT(sidebar({"/g/p", "/g/q"}, {"/g"}, {}, {"/g"}), ElementsAre("[/g: /g/p /g/q]"));
}

TEST(ProjectTree, WalksUpAndDown) {
    const QStringList keys = {"/a/b/c", "/a", "/a/b", "/g/p"};
    const Parents parents = groupParents(keys, {});
    EXPECT_THAT(ancestors(0, parents), ElementsAre(2, 1));
    EXPECT_THAT(descendants(1, parents), ElementsAre(0, 2));
    // The parent project, index 2, counts before the group of the same path; "/g/p" has no parent,
    // so its group's index is given.
    EXPECT_EQ(level(0, keys, parents, {"/a/b", "/g"}), (Level{2, {}}));
    EXPECT_EQ(level(3, keys, parents, {"/a/b", "/g"}), (Level{{}, 1}));
}

}  // namespace
}  // namespace qorv::ProjectTree
