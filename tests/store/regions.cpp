#include "model/Project.h"
#include "platform/desktop/edition.h"
#include "platform/files/prefs.h"
#include "platform/windows/window.h"
#include "settings/ProjectSettings.h"
#include "settings/WindowLayout.h"
#include "store/Regions.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"
#include "store/terminals/TerminalManager.h"
#include "view/focus.h"
#include "view/host.h"

using namespace qorv;
using namespace qorv::test;
using enum WindowLayout::Region;

struct RegionsTest : StoreTest {
    void selectSomething() const { store->selectedProjectID.set(add("/some/where").id); }
    void showOnly(const QSet<AppStore::Region>& regions) const {
        store->sidebarVisible.set(regions.contains(sidebar));
        store->listVisible.set(regions.contains(list));
        store->viewerVisible.set(regions.contains(viewer));
        store->terminals->isVisible.set(regions.contains(terminal));
    }
};

TEST_F(RegionsTest, OneIsAlwaysThere) {
    const QSet<AppStore::Region> all{sidebar, list, viewer, terminal};
    showOnly(all);
    EXPECT_EQ(Regions::visibleRegions(*store), (QSet{sidebar, viewer}));  // without a project
    showOnly({});
    EXPECT_EQ(Regions::visibleRegions(*store), QSet{viewer});

    selectSomething();
    showOnly(all);
    EXPECT_EQ(Regions::visibleRegions(*store), all);
    setEdition(Edition::appStore);
    EXPECT_FALSE(Regions::visibleRegions(*store).contains(terminal));
    setEdition(Edition::direct);
    store->selectedProject()->needsAccess.set(true);
    showOnly({list});
    EXPECT_EQ(Regions::visibleRegions(*store), QSet{viewer});  // it says why
    Regions::toggleViewer(*store);
    EXPECT_FALSE(store->viewerVisible.peek());
}

TEST_F(RegionsTest, TheLastCannotBeHidden) {
    selectSomething();
    struct Case {
        AppStore::Region region;
        void (*hide)(AppStore&);
        bool explains;
    };
    for (auto [region, hide, explains] : QList<Case>{{sidebar, &Regions::toggleSidebar, false},
                                                     {list, &Regions::toggleListRegion, false},
                                                     {viewer, &Regions::toggleViewer, true},
                                                     {terminal, &Regions::hideTerminal, true}}) {
        showOnly({region});
        store->toast.set({});
        beeps = 0;
        hide(*store);
        EXPECT_EQ(Regions::visibleRegions(*store), QSet{region});
        EXPECT_EQ(beeps, 1);
        EXPECT_EQ(store->toast.peek().has_value(), explains);
        showOnly({region, region == sidebar ? list : sidebar});
        hide(*store);
        EXPECT_FALSE(Regions::visibleRegions(*store).contains(region));
    }
}

TEST_F(RegionsTest, ComeBackAfterOneHadTheWholeWindow) {
    selectSomething();
    showOnly({sidebar, list, viewer});
    Regions::toggleMaximize(*store, list);
    EXPECT_EQ(Regions::visibleRegions(*store), QSet{list});
    Regions::toggleMaximize(*store, list);
    EXPECT_EQ(Regions::visibleRegions(*store), (QSet{sidebar, list, viewer}));

    Regions::toggleMaximize(*store, list);
    Regions::toggleSidebar(*store);  // the user has arranged the window anew
    Regions::toggleSidebar(*store);
    Regions::toggleMaximize(*store, list);
    EXPECT_EQ(Regions::visibleRegions(*store), (QSet{sidebar, list, viewer, terminal}));
}

TEST_F(RegionsTest, AreTheSameInTheNextWindow) {
    store->listVisible.set(false);
    EXPECT_FALSE(AppStore::make()->listVisible.peek());
    EXPECT_EQ(preferences().boolean("listVisible"), false);
}

TEST_F(RegionsTest, KnowTheUpperEdgeOfTheWindow) {
    selectSomething();
    const QList<std::pair<QSet<AppStore::Region>, AppStore::Region>> cases = {
        {{sidebar, list, viewer, terminal}, viewer}, {{list, viewer, terminal}, viewer}, {{sidebar, list, terminal}, terminal}};
    for (const auto& [shown, trailing] : cases) {
        showOnly(shown);
        for (auto region : WindowLayout::regions) EXPECT_EQ(Regions::isTopTrailingRegion(*store, region), trailing == region);
    }
    showOnly({list, viewer, terminal});
    EXPECT_TRUE(Regions::reachesWindowTop(*store, viewer));
    EXPECT_FALSE(Regions::reachesWindowTop(*store, terminal));
    store->settings.projects.projectTabs.set(true);
    EXPECT_FALSE(Regions::reachesWindowTop(*store, viewer));
}

struct TwoLists : Component {
    AppStore* store;
    view::ListFocusLink button;
    View body() {
        auto list = [](const char* name, FocusToken token) {
            return view::Text(name).background(view::KeyCatcher{.focusToken = token, .name = name}).id(name);
        };
        return view::HStack({store->sidebarVisible ? list("tree", store->treeFocusToken) : View(),
                             store->listVisible ? list("list", store->listFocusToken) : View(),
                             view::Text("button").background(view::KeyCatcher{.focus = button})});
    }
};

// Asked for once a list comes forward, asked for again it goes.
TEST_F(RegionsTest, ListsComeAndGoWithTheirKeys) {
    selectSomething();
    showOnly({viewer});
    Window window({});
    const view::ListFocus button;
    window.setContent(new view::Host(TwoLists{.store = store.get(), .button = button}));
    window.show();
    store->window = &window;
    auto has = [&](std::optional<QString> list) {
        return waitFor([&] { return store->focusedListID() == list; }, std::chrono::seconds(2));
    };

    Regions::showFileTree(*store);
    EXPECT_TRUE(has("tree"));
    Regions::showListTab(*store, ProjectTab::log);
    EXPECT_TRUE(has("list"));
    Regions::showListTab(*store, ProjectTab::changes);
    EXPECT_TRUE(store->listVisible.peek());
    button.take();
    Regions::showListTab(*store, ProjectTab::changes);
    EXPECT_TRUE(has("list"));
    store->viewerVisible.set(false);
    Regions::showListTab(*store, ProjectTab::changes);
    EXPECT_FALSE(store->listVisible.peek());
    EXPECT_TRUE(has("tree"));
    Regions::showFileTree(*store);  // the last one stays
    EXPECT_TRUE(store->sidebarVisible.peek());
    store->viewerVisible.set(true);
    Regions::showFileTree(*store);
    EXPECT_FALSE(store->sidebarVisible.peek());
    EXPECT_TRUE(has({}));
}

TEST_F(RegionsTest, ProjectsAreSteppedThroughInFoldedGroupsToo) {
    addAll({"/a", "/g/one", "/g/two", "/z"});
    store->projectGroups.set({"/g"});
    Viewing::select(*store, *store->projects.peek().first());
    for (const char* next : {"/g/one", "/g/two", "/z", "/a"}) {
        store->collapsedProjects.set({"/g"});
        Regions::stepProject(*store, 1);
        EXPECT_EQ(store->selectedProject()->key, next);
    }
}

TEST_F(RegionsTest, ProjectsAreSteppedThroughInARing) {
    addAll({"/a", "/b", "/c"});
    auto selected = [&] { return store->selectedProject()->key; };
    Regions::stepProject(*store, 1);
    EXPECT_EQ(selected(), "/b");
    Regions::stepProject(*store, 1);
    Regions::stepProject(*store, 1);
    EXPECT_EQ(selected(), "/a");
    Regions::stepProject(*store, -1);
    EXPECT_EQ(selected(), "/c");

    SidebarTree::setAside(*store, "/b", true);                   // it stands below the line now, which may be folded
    Regions::stepProject(*store, 1);
    EXPECT_EQ(selected(), "/b");
    Viewing::select(*store, *store->projects.peek().last());
    SidebarTree::toggleSetAsideFolded(*store);
    Regions::stepProject(*store, 1);
    EXPECT_EQ(selected(), "/a");
}
