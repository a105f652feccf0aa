/*
 * Checks how the lines of the sidebar are derived from what the store holds. Each test lists
 * projects by key, changes groups, folding, set-aside keys or order, and reads the outcome back
 * through SidebarTree or the store. The tree is computed from the flat list store->projects, so a
 * project can be drawn far from where it stands there. Tests address projects by their index in
 * that list, and an index means another project once something has moved.
 */
#include "model/Following.h"
#include "model/Project.h"
#include "store/ProjectNames.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"

using namespace qorv;
using namespace qorv::test;

struct Sidebar : StoreTest {
    // "[/g]" for a group, "  /g/two" for a project one level down.
    QStringList shown(const QList<ProjectTree::Line>& lines) const {
        QStringList texts;
        for (const auto& line : lines) {
            // get_if gives null for a line that holds no project row; such a line is written in
            // brackets, as a group.
            auto* row = std::get_if<ProjectTree::Row>(&line);
            texts.append(row ? QString(2 * row->depth, ' ') + SidebarTree::asideKey(*store, line)
                             : '[' + SidebarTree::asideKey(*store, line) + ']');
        }
        return texts;
    }
    QStringList main() const { return shown(SidebarTree::splitSetAside(*store, SidebarTree::sidebarLines(*store)).main); }
    QStringList aside() const { return shown(SidebarTree::splitSetAside(*store, SidebarTree::sidebarLines(*store)).aside); }
    Project& at(int index) const { return *store->projects.peek()[index]; }
    QUuid id(int index) const { return at(index).id; }
};

TEST_F(Sidebar, GathersGroupsWhereTheirFirstMemberStands) {
    addAll({"/x/one", "/g/two", "/x/one/sub", "/g/three"});
    store->projectGroups.set({"/g"});
    // "/x/one/sub" stands behind "/g/two" in the list but is drawn below its parent, and
    // "/g/three" joins the group at the place of "/g/two".
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub", "[/g]", "  /g/two", "  /g/three"}));
    SidebarTree::toggleGroupCollapsed(*store, "/g");
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub", "[/g]"}));
    SidebarTree::setAside(*store, "/g", true);
    // Setting the same key aside twice must leave one entry, as the check of setAsideProjects
    // shows.
    SidebarTree::setAside(*store, "/g", true);
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub"}));
    EXPECT_EQ(aside(), QStringList{"[/g]"});
    EXPECT_EQ(store->setAsideProjects.peek(), QStringList{"/g"});
    SidebarTree::ungroup(*store, "/g");
    // The group was collapsed and set aside, yet neither hides its former members any longer.
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub", "/g/two", "/g/three"}));
}

TEST_F(Sidebar, MovesProjectsAmongTheirSiblings) {
    addAll({"/a", "/a/nested", "/b", "/c", "/aside"});
    SidebarTree::setAside(*store, "/aside", true);
    // None of these three moves has a place to go: "/a" is the first, "/c" has only a set-aside
    // project below it, and "/a/nested" has no sibling.
    SidebarTree::moveProject(*store, at(0), -1);
    SidebarTree::moveProject(*store, at(3), 1);  // the one below it is set aside
    SidebarTree::moveProject(*store, at(1), 1);
    EXPECT_EQ(keys(), (QStringList{"/a", "/a/nested", "/b", "/c", "/aside"}));
    SidebarTree::moveProject(*store, at(2), -1);
    EXPECT_EQ(keys(), (QStringList{"/b", "/a", "/a/nested", "/c", "/aside"}));
    // "/b" lands directly behind "/a" and so before "/a/nested" in the stored list.
    SidebarTree::moveProject(*store, at(0), 1);
    EXPECT_EQ(keys(), (QStringList{"/a", "/b", "/a/nested", "/c", "/aside"}));

    // The target is itself among the projects that move.
    SidebarTree::moveProjects(*store, {id(0), id(1)}, id(1));
    EXPECT_EQ(keys().first(), "/a");
    // Moves "/c" and "/a", in the order given, before "/a/nested"; the id that no project has is
    // passed over.
    SidebarTree::moveProjects(*store, {id(3), QUuid::createUuid(), id(0)}, id(2));
    EXPECT_EQ(keys(), (QStringList{"/b", "/c", "/a", "/a/nested", "/aside"}));
    // A null target means the end of the list.
    SidebarTree::moveProjects(*store, {id(1), id(0)}, {});
    EXPECT_EQ(keys(), (QStringList{"/a", "/a/nested", "/aside", "/c", "/b"}));
}

TEST_F(Sidebar, KeepsTheSelectionInSight) {
    addAll({"/g/a", "/g/a/b", "/g/a/b/c", "/other"});
    store->projectGroups.set({"/g"});
    store->collapsedProjects.set({"/g", "/g/a/b", "/other"});
    store->setAsideProjects.set({"/g"});
    store->setAsideFolded.set(true);
    // Selecting "/g/a/b/c" opens what hides it, the group, its parent and the set-aside part, but
    // leaves "/other" collapsed.
    Viewing::select(*store, at(2));
    EXPECT_EQ(store->collapsedProjects.peek(), QSet<QString>{"/other"});
    EXPECT_FALSE(store->setAsideFolded.peek());

    // Collapsing "/g/a" hides the selected project, so the selection goes to the collapsed one.
    // Toggling "/other" opens it and moves nothing.
    SidebarTree::toggleProjectCollapsed(*store, at(0));
    EXPECT_EQ(store->selectedProject(), &at(0));
    SidebarTree::toggleProjectCollapsed(*store, at(3));
    EXPECT_EQ(store->selectedProject(), &at(0));
}

TEST_F(Sidebar, CountsWhatCannotBeSeen) {
    addAll({"/a", "/a/b", "/a/b/c", "/g/d", "/g/d/e"});
    // The projects get 1, 2, 4, 8 and 16 changes, so a sum tells exactly which of them were
    // counted.
    for (int i = 0; i < 5; i++) at(i).following.show({.changes = QList<FileChange>(1 << i)});
    EXPECT_EQ(SidebarTree::hiddenChangeCount(*store, at(0)), 0);
    SidebarTree::toggleProjectCollapsed(*store, at(0));
    // The 1 of "/a" itself is left out, since its row is still in sight.
    EXPECT_EQ(SidebarTree::hiddenChangeCount(*store, at(0)), 2 + 4);
    store->projectGroups.set({"/g"});
    store->collapsedProjects.set({"/g"});
    SidebarTree::setAside(*store, "/g", true);
    EXPECT_EQ(SidebarTree::setAsideChangeCount(*store), 8 + 16);
}

TEST_F(Sidebar, LetsWorktreesSleepWhileNobodySeesThem) {
    addAll({"/repo", "/elsewhere/wt", "/repo/nested"});
    // A worktree is drawn below its repository wherever its folder lies.
    at(1).worktreeOf.set(id(0));
    at(1).isDerived.set(true);
    EXPECT_EQ(main(), (QStringList{"/repo", "  /elsewhere/wt", "  /repo/nested"}));
    SidebarTree::toggleProjectCollapsed(*store, at(0));
    EXPECT_TRUE(at(1).isDormant);
    EXPECT_FALSE(at(2).isDormant);  // the user added it
    Viewing::select(*store, at(1));
    EXPECT_FALSE(at(1).isDormant);
    SidebarTree::setAside(*store, "/repo", true);
    // With the selection on another project, folding the set-aside part is enough to put the
    // derived worktree to sleep, and unfolding it wakes it.
    Viewing::select(*store, at(2));
    SidebarTree::toggleSetAsideFolded(*store);
    EXPECT_TRUE(at(1).isDormant);
    SidebarTree::toggleSetAsideFolded(*store);
    EXPECT_FALSE(at(1).isDormant);
}

TEST_F(Sidebar, FindsProjectsByNameAndPlace) {
    const QString there = "ssh://far/%E9%A1%B9%E7%9B%AE";      // 项目
    addAll({"/src/app", "/src/app/tests", "/src/app/plugins/apptests", "/code/group/api", "/elsewhere/Café",
            there + "/my%20page"});
    store->projectGroups.set({"/code/group", there});
    at(4).worktreeOf.set(id(0));
    struct Case {
        QString query;
        QStringList found;
    };
    // Words match in any order against decoded names and groups, without regard to case or
    // accents. Folders above do not count: "20" occurs only in the encoded key, and "elsewhere"
    // only in the place of a worktree. A blank query finds everything.
    for (const auto& [query, expected] : QList<Case>{
             {"app tests", {"/src/app/plugins/apptests"}},  // the folder above does not count
             {" GROUP api ", {"/code/group/api"}},
             {"cafe", {"/elsewhere/Café"}},
             {"elsewhere", {}},
             {"项目 far my page", {there + "/my%20page"}},
             {"20", {}},
             {"src", {}},
             {" \t", keys()},
         }) {
        QStringList found;
        for (int index : SidebarTree::projectIndices(*store, query)) found.append(at(index).key);
        // Both sides are sorted, as only the set of projects found matters here.
        found.sort();
        auto sorted = expected;
        sorted.sort();
        EXPECT_EQ(found, sorted) << query.toStdString();
    }
    EXPECT_EQ(at(5).keySuffix(there), "my page");
    EXPECT_EQ(groupName(there) + ' ' + groupPlace(there), "项目 far:/项目");
    store->collapsedProjects.set({"/src/app"});
    QStringList rows;
    // Index 77 belongs to no project and is dropped. The parent of project 2 is added to give it a
    // place, and being collapsed does not hide it.
    for (const auto& row : SidebarTree::sidebarRows(*store, {2, 77})) rows.append(at(row.index).key);
    EXPECT_EQ(rows, (QStringList{"/src/app", "/src/app/plugins/apptests"}));
}

TEST_F(Sidebar, ReadsOnlyWhereAHeldKeyStops) {
    FakeClock clock;
    addAll({"/a", "/b", "/c"});
    // Three selections without any time between them, as from a held key: the first is read at
    // once, the second is skipped, and the last waits until the clock has moved on.
    for (int i = 0; i < 3; i++) Viewing::select(*store, at(i));
    const auto isRead = [&](int i) { return at(i).isRefreshing.peek() || at(i).hasLoaded.peek(); };
    EXPECT_TRUE(isRead(0));
    EXPECT_FALSE(isRead(2));
    clock.advance(std::chrono::seconds(1));
    EXPECT_FALSE(isRead(1));
    EXPECT_TRUE(isRead(2));
}
