/*
 * Checks how a store and its window depend on each other: a project marked for refresh waits until
 * the window is visible, and a store can be destroyed while its project and viewer are still held.
 */
#include "model/Following.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/windows/window.h"
#include "store/store_fixture.h"

using namespace qorv;
using namespace qorv::test;

using WindowLife = StoreTest;

TEST_F(WindowLife, RefreshesWhatChangedUnseen) {
    const Repository repository;
    Project& project = open(repository);
    Window window({});
    store->window = &window;
    project.needsRefreshWhenVisible = true;
    // The window has not been shown yet, so the mark alone must not start a refresh.
    store->updateActivity();
    EXPECT_FALSE(project.isRefreshing.peek());
    window.show();
    EXPECT_TRUE(waitFor([&] { return window.visible.peek(); }));
    store->updateActivity();
    EXPECT_TRUE(project.isRefreshing.peek());
}

// The store may go while its projects and their tasks still live.
TEST_F(WindowLife, MayEndBeforeItsProjects) {
    const Repository repository;
    repository.commit("First", "a.txt", "a\n");
    Project& project = open(repository);
    auto kept = project.shared_from_this();
    auto viewer = store->viewer;
    // Begun before the store goes, so that its end can meet a refresh still under way.
    kept->following.refresh();
    store->windowWillClose();
    store.reset();
    EXPECT_TRUE(waitFor([&] { return !kept->isRefreshing.peek(); }));
    EXPECT_FALSE(viewer->onStepFile(1));
    EXPECT_FALSE(viewer->onPeekFile(1));
    EXPECT_TRUE(kept->isVisibleProvider());
}
