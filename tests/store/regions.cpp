#include "platform/desktop/edition.h"
#include "platform/files/prefs.h"
#include "platform/windows/window.h"
#include "settings/ProjectSettings.h"
#include "settings/WindowLayout.h"
#include "store/store_fixture.h"
#include "store/terminals/TerminalManager.h"
#include "view/focus.h"
#include "view/host.h"

using namespace qorv;
using namespace qorv::test;
using enum WindowLayout::Region;

struct Regions : StoreTest {
    void selectSomething() const { store->selectedProjectID.set(add("/some/where").id); }
    void showOnly(const QSet<AppStore::Region>& regions) const {
        store->sidebarVisible.set(regions.contains(sidebar));
        store->listVisible.set(regions.contains(list));
        store->viewerVisible.set(regions.contains(viewer));
        store->terminals->isVisible.set(regions.contains(terminal));
    }
};

TEST_F(Regions, OneIsAlwaysThere) {
    const QSet<AppStore::Region> all{sidebar, list, viewer, terminal};
    showOnly(all);
    EXPECT_EQ(store->visibleRegions(), (QSet{sidebar, viewer}));  // without a project
    showOnly({});
    EXPECT_EQ(store->visibleRegions(), QSet{viewer});

    selectSomething();
    showOnly(all);
    EXPECT_EQ(store->visibleRegions(), all);
    setEdition(Edition::appStore);
    EXPECT_FALSE(store->visibleRegions().contains(terminal));
    setEdition(Edition::direct);
    store->selectedProject()->needsAccess.set(true);
    showOnly({list});
    EXPECT_EQ(store->visibleRegions(), QSet{viewer});  // it says why
    store->toggleViewer();
    EXPECT_FALSE(store->viewerVisible.peek());
}

TEST_F(Regions, TheLastCannotBeHidden) {
    selectSomething();
    struct Case {
        AppStore::Region region;
        void (AppStore::*hide)();
        bool explains;
    };
    for (auto [region, hide, explains] : QList<Case>{{sidebar, &AppStore::toggleSidebar, false},
                                                     {list, &AppStore::toggleListRegion, false},
                                                     {viewer, &AppStore::toggleViewer, true},
                                                     {terminal, &AppStore::hideTerminal, true}}) {
        showOnly({region});
        store->toast.set({});
        beeps = 0;
        (store.get()->*hide)();
        EXPECT_EQ(store->visibleRegions(), QSet{region});
        EXPECT_EQ(beeps, 1);
        EXPECT_EQ(store->toast.peek().has_value(), explains);
        showOnly({region, region == sidebar ? list : sidebar});
        (store.get()->*hide)();
        EXPECT_FALSE(store->visibleRegions().contains(region));
    }
}

TEST_F(Regions, ComeBackAfterOneHadTheWholeWindow) {
    selectSomething();
    showOnly({sidebar, list, viewer});
    store->toggleMaximize(list);
    EXPECT_EQ(store->visibleRegions(), QSet{list});
    store->toggleMaximize(list);
    EXPECT_EQ(store->visibleRegions(), (QSet{sidebar, list, viewer}));

    store->toggleMaximize(list);
    store->toggleSidebar();  // the user has arranged the window anew
    store->toggleSidebar();
    store->toggleMaximize(list);
    EXPECT_EQ(store->visibleRegions(), (QSet{sidebar, list, viewer, terminal}));
}

TEST_F(Regions, AreTheSameInTheNextWindow) {
    store->listVisible.set(false);
    EXPECT_FALSE(AppStore::make()->listVisible.peek());
    EXPECT_EQ(preferences().boolean("listVisible"), false);
}

TEST_F(Regions, KnowTheCornersOfTheWindow) {
    selectSomething();
    struct Case {
        QSet<AppStore::Region> shown;
        std::optional<AppStore::Region> leading;
        AppStore::Region trailing;
    };
    for (const auto& [shown, leading, trailing] : QList<Case>{{{sidebar, list, viewer, terminal}, {}, viewer},
                                                              {{list, viewer, terminal}, list, viewer},
                                                              {{sidebar, list, terminal}, {}, terminal}}) {
        showOnly(shown);
        for (auto region : WindowLayout::regions) {
            EXPECT_EQ(store->isTopLeadingRegion(region), leading == region);
            EXPECT_EQ(store->isTopTrailingRegion(region), trailing == region);
        }
    }
    showOnly({list, viewer, terminal});
    EXPECT_TRUE(store->reachesWindowTop(viewer));
    EXPECT_FALSE(store->reachesWindowTop(terminal));
    store->isFullScreen.set(true);
    EXPECT_FALSE(store->isTopLeadingRegion(list));
    store->settings.projects.projectTabs.set(true);
    EXPECT_FALSE(store->reachesWindowTop(viewer));
}

struct TwoLists : Component {
    AppStore* store;
    View body() {
        auto list = [](const char* name, FocusToken token) {
            return view::Text(name).background(view::KeyCatcher{.focusToken = token, .name = name}).id(name);
        };
        return view::HStack({store->sidebarVisible ? list("tree", store->treeFocusToken) : View(),
                             store->listVisible ? list("list", store->listFocusToken) : View()});
    }
};

// Asked for once a list comes forward, asked for again it goes.
TEST_F(Regions, ListsComeAndGoWithTheirKeys) {
    selectSomething();
    showOnly({viewer});
    Window window({});
    window.setContent(new view::Host(TwoLists{.store = store.get()}));
    window.show();
    store->window = &window;
    auto has = [&](std::optional<QString> list) {
        return waitFor([&] { return store->focusedListID() == list; }, std::chrono::seconds(2));
    };

    store->showFileTree();
    EXPECT_TRUE(has("tree"));
    store->showListTab(ProjectTab::log);
    EXPECT_TRUE(has("list"));
    store->showListTab(ProjectTab::changes);
    EXPECT_TRUE(store->listVisible.peek());
    store->viewerVisible.set(false);
    store->showListTab(ProjectTab::changes);
    EXPECT_FALSE(store->listVisible.peek());
    EXPECT_TRUE(has("tree"));
    store->showFileTree();  // the last one stays
    EXPECT_TRUE(store->sidebarVisible.peek());
    store->viewerVisible.set(true);
    store->showFileTree();
    EXPECT_FALSE(store->sidebarVisible.peek());
    EXPECT_TRUE(has({}));
}

TEST_F(Regions, ProjectsAreSteppedThroughInARing) {
    addAll({"/a", "/b", "/c"});
    auto selected = [&] { return store->selectedProject()->key; };
    store->stepProject(1);
    EXPECT_EQ(selected(), "/b");
    store->stepProject(1);
    store->stepProject(1);
    EXPECT_EQ(selected(), "/a");
    store->stepProject(-1);
    EXPECT_EQ(selected(), "/c");

    store->setAside("/b", true);                   // it stands below the line now, which may be folded
    store->stepProject(1);
    EXPECT_EQ(selected(), "/b");
    store->select(*store->projects.peek().last());
    store->toggleSetAsideFolded();
    store->stepProject(1);
    EXPECT_EQ(selected(), "/a");
}
