/*
 * Checks how the projects of a store are gathered into top tabs, and how choosing, stepping
 * through and removing a tab moves the selection. A test adds projects by key, puts group and
 * set-aside keys straight into the store, calls Tabs, and reads the result back from the store.
 * Undo runs through takeToastAction, so it has to come while the toast of that removal is still
 * the current one.
 */
#include "model/Project.h"
#include "store/Groups.h"
#include "store/RemovingProjects.h"
#include "store/Tabs.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using testing::ElementsAre;

struct TabsTest : test::StoreTest {
    // "/a (2)" is a tab with two projects, "-" marks one of the less used.
    static QStringList shown(const QList<TopTab>& tabs) {
        QStringList lines;
        for (const TopTab& tab : tabs)
            lines += QString(tab.aside ? "-" : "") + tab.key + " (" + QString::number(tab.projects.size()) + ')';
        return lines;
    }
    // An unknown key throws, so a wrong key ends the test instead of giving back a reference to
    // nothing.
    Project& projectAt(const QString& key) const {
        for (const auto& project : store->projects.peek()) {
            if (project->key == key) return *project;
        }
        throw std::out_of_range(key.toStdString());
    }
    QString selected() const { return store->selectedProject() ? store->selectedProject()->key : QString(); }
};

TEST_F(TabsTest, FollowTheSidebar) {
    addAll({"/g/p", "/a", "/a/lib", "/g/q", "/a/lib/deep", "/g/q/nested", "/old"});
    store->projectGroups.set({"/g"});
    store->setAsideProjects.set({"/old"});
    store->collapsedProjects.set({"/g", "/a"});
    // "/g" counts p, q and q/nested, "/a" counts itself, lib and lib/deep. That both are collapsed
    // changes neither number.
    EXPECT_THAT(shown(Tabs::topTabs(*store)), ElementsAre("/g (3)", "/a (3)", "-/old (1)"));
    EXPECT_EQ(Tabs::topTabs(*store)[0].kind, TopTab::Kind(TopTab::OfGroup{"/g", {0, 3}}));
    EXPECT_EQ(Tabs::topTabs(*store)[1].roots, QList{projectAt("/a").id});
    EXPECT_EQ(Tabs::tabKey(*store, projectAt("/a/lib/deep")), "/a");
    EXPECT_EQ(Tabs::tabKey(*store, projectAt("/g/q/nested")), "/g");
    EXPECT_EQ(Tabs::tabKey(*store, Project(Location::folder("/gone"))), std::nullopt);

    // A tab that is set aside is left out until it is the selected one.
    EXPECT_THAT(shown(Tabs::visibleTopTabs(*store)), ElementsAre("/g (3)", "/a (3)"));
    Tabs::selectTab(*store, "/old");
    EXPECT_THAT(shown(Tabs::visibleTopTabs(*store)), ElementsAre("/g (3)", "/a (3)", "-/old (1)"));
}

TEST_F(TabsTest, ShowAgainWhatWasLastShownInThem) {
    addAll({"/g/p", "/a", "/a/lib"});
    store->projectGroups.set({"/g"});
    Viewing::select(*store, projectAt("/a/lib"));
    Tabs::selectTab(*store, "/g");
    EXPECT_EQ(Groups::activeGroup(*store), "/g");
    Tabs::selectTab(*store, "/a");
    EXPECT_EQ(selected(), "/a/lib");
    // Selecting a project directly also renews what its tab remembers, so "/g" comes back with
    // this project and no longer as the group.
    Viewing::select(*store, projectAt("/g/p"));
    Tabs::selectTab(*store, "/a");
    Tabs::selectTab(*store, "/g");
    EXPECT_EQ(Groups::activeGroup(*store), std::nullopt);
    EXPECT_EQ(selected(), "/g/p");
}

TEST_F(TabsTest, AreSteppedThroughRoundAndRound) {
    // There are no tabs yet, and a step must cope with that.
    Tabs::switchTab(*store, 1);
    addAll({"/a", "/b", "/c"});
    // The steps wrap over three tabs. The last one starts at "/b", index 1: 1 - 7 = -6 is a
    // multiple of 3, which is index 0, "/a".
    for (const auto& [step, key] : {std::pair(1, "/a"), {-1, "/c"}, {1, "/a"}, {1, "/b"}, {-7, "/a"}}) {
        Tabs::switchTab(*store, step);
        EXPECT_EQ(selected(), key);
    }
    // With nothing selected, a step back begins at the end, as the first step forward began at the
    // start.
    store->selectedProjectID.set({});
    Tabs::switchTab(*store, -1);
    EXPECT_EQ(selected(), "/c");
}

TEST_F(TabsTest, ComeBackAfterRemoval) {
    addAll({"/a", "/b/x", "/c", "/b", "/b/y"});
    projectAt("/b").name.set("bee");
    Viewing::select(*store, projectAt("/b/x"));
    Tabs::removeTab(*store, "/b");
    // The three projects of the tab were not neighbours in the list, so the undo has to put each
    // back at its own index: 1, 3 and 4.
    EXPECT_THAT(keys(), ElementsAre("/a", "/c"));
    EXPECT_EQ(selected(), "/c");
    EXPECT_EQ(store->toast.peek(), "Removed bee and the 2 repositories in it from Qorvel");
    store->takeToastAction();
    EXPECT_THAT(keys(), ElementsAre("/a", "/b/x", "/c", "/b", "/b/y"));
    // The undo selects the root of the tab, not "/b/x", which was selected before.
    EXPECT_EQ(selected(), "/b");

    Tabs::removeTab(*store, "/gone");
    Tabs::removeTab(*store, "/a");                        // another one than is shown
    EXPECT_EQ(selected(), "/b");
    EXPECT_EQ(store->toast.peek(), "Removed a from Qorvel");
}

TEST_F(TabsTest, ComeBackWhereTheyStood) {
    addAll({"/g/a", "/b", "/c"});
    const QStringList groups{"/g"}, aside{"/g", "/b"};
    store->projectGroups.set(groups);
    store->setAsideProjects.set(aside);
    for (const QString key : {"/g/a", "/b"}) {
        // "/g/a" is alone in its group, so the group's set-aside key goes with it; "/b" takes its
        // own. Two keys become one, and the undo makes them two again.
        RemovingProjects::confirmRemove(*store, projectAt(key));
        EXPECT_EQ(store->setAsideProjects.peek().size(), 1);
        store->takeToastAction();
        EXPECT_EQ(store->projectGroups.peek(), groups);
        EXPECT_EQ(store->setAsideProjects.peek().size(), 2);
    }
    Tabs::removeTab(*store, "/b");
    store->takeToastAction();
    EXPECT_EQ(store->setAsideProjects.peek(), aside);
}

}  // namespace
}  // namespace qorv
