#include "store/store_fixture.h"

using namespace qorv;
using namespace qorv::test;

struct Sidebar : StoreTest {
    // "[/g]" for a group, "  /g/two" for a project one level down.
    QStringList shown(const QList<ProjectTree::Line>& lines) const {
        QStringList texts;
        for (const auto& line : lines) {
            auto* row = std::get_if<ProjectTree::Row>(&line);
            texts.append(row ? QString(2 * row->depth, ' ') + store->asideKey(line) : '[' + store->asideKey(line) + ']');
        }
        return texts;
    }
    QStringList main() const { return shown(store->splitSetAside(store->sidebarLines()).main); }
    QStringList aside() const { return shown(store->splitSetAside(store->sidebarLines()).aside); }
    Project& at(int index) const { return *store->projects.peek()[index]; }
    QUuid id(int index) const { return at(index).id; }
};

TEST_F(Sidebar, GathersGroupsWhereTheirFirstMemberStands) {
    addAll({"/x/one", "/g/two", "/x/one/sub", "/g/three"});
    store->projectGroups.set({"/g"});
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub", "[/g]", "  /g/two", "  /g/three"}));
    store->toggleGroupCollapsed("/g");
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub", "[/g]"}));
    store->setAside("/g", true);
    store->setAside("/g", true);
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub"}));
    EXPECT_EQ(aside(), QStringList{"[/g]"});
    EXPECT_EQ(store->setAsideProjects.peek(), QStringList{"/g"});
    store->ungroup("/g");
    EXPECT_EQ(main(), (QStringList{"/x/one", "  /x/one/sub", "/g/two", "/g/three"}));
}

TEST_F(Sidebar, MovesProjectsAmongTheirSiblings) {
    addAll({"/a", "/a/nested", "/b", "/c", "/aside"});
    store->setAside("/aside", true);
    store->moveProject(at(0), -1);
    store->moveProject(at(3), 1);  // the one below it is set aside
    store->moveProject(at(1), 1);
    EXPECT_EQ(keys(), (QStringList{"/a", "/a/nested", "/b", "/c", "/aside"}));
    store->moveProject(at(2), -1);
    EXPECT_EQ(keys(), (QStringList{"/b", "/a", "/a/nested", "/c", "/aside"}));
    store->moveProject(at(0), 1);
    EXPECT_EQ(keys(), (QStringList{"/a", "/b", "/a/nested", "/c", "/aside"}));

    store->moveProjects({id(0), id(1)}, id(1));
    EXPECT_EQ(keys().first(), "/a");
    store->moveProjects({id(3), QUuid::createUuid(), id(0)}, id(2));
    EXPECT_EQ(keys(), (QStringList{"/b", "/c", "/a", "/a/nested", "/aside"}));
    store->moveProjects({id(1), id(0)}, {});
    EXPECT_EQ(keys(), (QStringList{"/a", "/a/nested", "/aside", "/c", "/b"}));
}

TEST_F(Sidebar, KeepsTheSelectionInSight) {
    addAll({"/g/a", "/g/a/b", "/g/a/b/c", "/other"});
    store->projectGroups.set({"/g"});
    store->collapsedProjects.set({"/g", "/g/a/b", "/other"});
    store->setAsideProjects.set({"/g"});
    store->setAsideFolded.set(true);
    store->select(at(2));
    EXPECT_EQ(store->collapsedProjects.peek(), QSet<QString>{"/other"});
    EXPECT_FALSE(store->setAsideFolded.peek());

    store->toggleProjectCollapsed(at(0));
    EXPECT_EQ(store->selectedProject(), &at(0));
    store->toggleProjectCollapsed(at(3));
    EXPECT_EQ(store->selectedProject(), &at(0));
}

TEST_F(Sidebar, CountsWhatCannotBeSeen) {
    addAll({"/a", "/a/b", "/a/b/c", "/g/d", "/g/d/e"});
    for (int i = 0; i < 5; i++) at(i).show({.changes = QList<FileChange>(1 << i)});
    EXPECT_EQ(store->hiddenChangeCount(at(0)), 0);
    store->toggleProjectCollapsed(at(0));
    EXPECT_EQ(store->hiddenChangeCount(at(0)), 2 + 4);
    store->projectGroups.set({"/g"});
    store->collapsedProjects.set({"/g"});
    store->setAside("/g", true);
    EXPECT_EQ(store->setAsideChangeCount(), 8 + 16);
}

TEST_F(Sidebar, LetsWorktreesSleepWhileNobodySeesThem) {
    addAll({"/repo", "/elsewhere/wt", "/repo/nested"});
    at(1).worktreeOf.set(id(0));
    at(1).isDerived.set(true);
    EXPECT_EQ(main(), (QStringList{"/repo", "  /elsewhere/wt", "  /repo/nested"}));
    store->toggleProjectCollapsed(at(0));
    EXPECT_TRUE(at(1).isDormant);
    EXPECT_FALSE(at(2).isDormant);  // the user added it
    store->select(at(1));
    EXPECT_FALSE(at(1).isDormant);
    store->setAside("/repo", true);
    store->select(at(2));
    store->toggleSetAsideFolded();
    EXPECT_TRUE(at(1).isDormant);
    store->toggleSetAsideFolded();
    EXPECT_FALSE(at(1).isDormant);
}

TEST_F(Sidebar, FindsProjectsByNameAndPlace) {
    addAll({"/src/app", "/src/app/tests", "/src/app/plugins/apptests", "/code/group/api", "/elsewhere/Café"});
    store->projectGroups.set({"/code/group"});
    at(4).worktreeOf.set(id(0));
    struct Case {
        QString query;
        QStringList found;
    };
    for (const auto& [query, expected] : QList<Case>{
             {"app tests", {"/src/app/plugins/apptests"}},  // the folder above does not count
             {" GROUP api ", {"/code/group/api"}},
             {"cafe", {"/elsewhere/Café"}},
             {"elsewhere", {}},
             {"src", {}},
             {" \t", keys()},
         }) {
        QStringList found;
        for (int index : store->projectIndices(query)) found.append(at(index).key);
        found.sort();
        auto sorted = expected;
        sorted.sort();
        EXPECT_EQ(found, sorted) << query.toStdString();
    }
    store->collapsedProjects.set({"/src/app"});
    QStringList rows;
    for (const auto& row : store->sidebarRows({2, 77})) rows.append(at(row.index).key);
    EXPECT_EQ(rows, (QStringList{"/src/app", "/src/app/plugins/apptests"}));
}

TEST_F(Sidebar, ReadsOnlyWhereAHeldKeyStops) {
    FakeClock clock;
    addAll({"/a", "/b", "/c"});
    for (int i = 0; i < 3; i++) store->select(at(i));
    const auto isRead = [&](int i) { return at(i).isRefreshing.peek() || at(i).hasLoaded.peek(); };
    EXPECT_TRUE(isRead(0));
    EXPECT_FALSE(isRead(2));
    clock.advance(std::chrono::seconds(1));
    EXPECT_FALSE(isRead(1));
    EXPECT_TRUE(isRead(2));
}
