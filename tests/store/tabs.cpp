#include "store/store_fixture.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using testing::ElementsAre;

struct Tabs : test::StoreTest {
    // "/a (2)" is a tab with two projects, "-" marks one of the less used.
    static QStringList shown(const QList<TopTab>& tabs) {
        QStringList lines;
        for (const TopTab& tab : tabs)
            lines += QString(tab.aside ? "-" : "") + tab.key + " (" + QString::number(tab.projects.size()) + ')';
        return lines;
    }
    Project& projectAt(const QString& key) const {
        for (const auto& project : store->projects.peek()) {
            if (project->key == key) return *project;
        }
        throw std::out_of_range(key.toStdString());
    }
    QString selected() const { return store->selectedProject() ? store->selectedProject()->key : QString(); }
};

TEST_F(Tabs, FollowTheSidebar) {
    addAll({"/g/p", "/a", "/a/lib", "/g/q", "/a/lib/deep", "/g/q/nested", "/old"});
    store->projectGroups.set({"/g"});
    store->setAsideProjects.set({"/old"});
    store->collapsedProjects.set({"/g", "/a"});
    EXPECT_THAT(shown(store->topTabs()), ElementsAre("/g (3)", "/a (3)", "-/old (1)"));
    EXPECT_EQ(store->topTabs()[0].kind, TopTab::Kind(TopTab::OfGroup{"/g", {0, 3}}));
    EXPECT_EQ(store->topTabs()[1].roots, QList{projectAt("/a").id});
    EXPECT_EQ(store->tabKey(projectAt("/a/lib/deep")), "/a");
    EXPECT_EQ(store->tabKey(projectAt("/g/q/nested")), "/g");
    EXPECT_EQ(store->tabKey(Project(Location::folder("/gone"))), std::nullopt);

    EXPECT_THAT(shown(store->visibleTopTabs()), ElementsAre("/g (3)", "/a (3)"));
    store->selectTab("/old");
    EXPECT_THAT(shown(store->visibleTopTabs()), ElementsAre("/g (3)", "/a (3)", "-/old (1)"));
}

TEST_F(Tabs, ShowAgainWhatWasLastShownInThem) {
    addAll({"/g/p", "/a", "/a/lib"});
    store->projectGroups.set({"/g"});
    store->select(projectAt("/a/lib"));
    store->selectTab("/g");
    EXPECT_EQ(store->activeGroup(), "/g");
    store->selectTab("/a");
    EXPECT_EQ(selected(), "/a/lib");
    store->select(projectAt("/g/p"));
    store->selectTab("/a");
    store->selectTab("/g");
    EXPECT_EQ(store->activeGroup(), std::nullopt);
    EXPECT_EQ(selected(), "/g/p");
}

TEST_F(Tabs, AreSteppedThroughRoundAndRound) {
    store->switchTab(1);
    addAll({"/a", "/b", "/c"});
    for (const auto& [step, key] : {std::pair(1, "/a"), {-1, "/c"}, {1, "/a"}, {1, "/b"}, {-7, "/a"}}) {
        store->switchTab(step);
        EXPECT_EQ(selected(), key);
    }
    store->selectedProjectID.set({});
    store->switchTab(-1);
    EXPECT_EQ(selected(), "/c");
}

TEST_F(Tabs, ComeBackAfterRemoval) {
    addAll({"/a", "/b/x", "/c", "/b", "/b/y"});
    projectAt("/b").name.set("bee");
    store->select(projectAt("/b/x"));
    store->removeTab("/b");
    EXPECT_THAT(keys(), ElementsAre("/a", "/c"));
    EXPECT_EQ(selected(), "/c");
    EXPECT_EQ(store->toast.peek(), "Removed bee and the 2 repositories in it from Qorvel");
    store->takeToastAction();
    EXPECT_THAT(keys(), ElementsAre("/a", "/b/x", "/c", "/b", "/b/y"));
    EXPECT_EQ(selected(), "/b");

    store->removeTab("/gone");
    store->removeTab("/a");                        // another one than is shown
    EXPECT_EQ(selected(), "/b");
    EXPECT_EQ(store->toast.peek(), "Removed a from Qorvel");
}

TEST_F(Tabs, ComeBackWhereTheyStood) {
    addAll({"/g/a", "/b", "/c"});
    const QStringList groups{"/g"}, aside{"/g", "/b"};
    store->projectGroups.set(groups);
    store->setAsideProjects.set(aside);
    for (const QString key : {"/g/a", "/b"}) {
        store->confirmRemove(projectAt(key));
        EXPECT_EQ(store->setAsideProjects.peek().size(), 1);
        store->takeToastAction();
        EXPECT_EQ(store->projectGroups.peek(), groups);
        EXPECT_EQ(store->setAsideProjects.peek().size(), 2);
    }
    store->removeTab("/b");
    store->takeToastAction();
    EXPECT_EQ(store->setAsideProjects.peek(), aside);
}

}  // namespace
}  // namespace qorv
