/*
 * Gives each test a fresh AppStore with faked surroundings, and the means to fill it. Preferences
 * and unsaved texts outlive a store, so the constructor clears them before it makes the new one.
 * Projects then come in by add(), which merely lists them, or by open(), which attaches and
 * selects one and waits for its status.
 */
#include "store/store_fixture.h"

#include "model/Project.h"
#include "model/TypedText.h"
#include "model/UnsavedTexts.h"
#include "model/ViewerModel.h"
#include "platform/files/prefs.h"
#include "platform/tasks/tasks.h"
#include "store/Viewing.h"
#include "support/settings.h"
#include "support/text_alone.h"

namespace qorv::test {

StoreTest::StoreTest() {
    application();
    fakes().beep = [this] { beeps++; };
    fakes().animation = false;
    UnsavedTexts::all() = {};                      // those of the test before
    for (auto key : {"projects", "selectedProject", "projectGroups", "collapsedProjects", "setAsideProjects", "setAsideFolded"}) {
        preferences().remove(key);
    }
    useFirstSettings();
    store = AppStore::make();
    // They go after some seconds, which a busy machine may need until a test reads them.
    static Timer toastsHeld;
    // The timer is static, so each test replaces the one before it. The lambda holds a plain
    // pointer, as a shared one would keep the store alive along with the timer.
    toastsHeld = every(std::chrono::milliseconds(100), std::chrono::milliseconds(10),
                       weakly(store, [shown = store.get()] { shown->holdToast(true); }));
}

void StoreTest::useStagingArea(bool isUsed) const { store->settings.changes.useStagingArea.set(isUsed); }

Project& StoreTest::add(const QString& key) const {
    auto project = std::make_shared<Project>(Location::fromProjectKey(key));
    // Appended at the end, so projects are indexed in the order in which they were added.
    store->projects.modify([&](auto& all) { all.append(project); });
    return *project;
}

Project& StoreTest::open(const Repository& repository) const {
    auto project = std::make_shared<Project>(repository.location());
    store->attach(project);
    Viewing::select(*store, *project);
    // An ASSERT would not compile here, because it returns without a value.
    EXPECT_TRUE(waitFor([&] { return project->hasLoaded.peek() && !project->isRefreshing.peek(); }));
    return *project;
}

QStringList StoreTest::keys() const {
    QStringList keys;
    for (const auto& project : store->projects.peek()) keys.append(project->key);
    return keys;
}

std::shared_ptr<void> StoreTest::keepUnsaved(AppStore& window, const Location& root, const QString& path) {
    // The session believes that its file reads "elsewhere".
    const auto document = test::textAlone({"elsewhere"}, {.file = FileDigest::of("elsewhere")});
    const auto text = EditorSession::open(document, root, path, false);
    text->edit({{0, 0}, {0, 0}, "typed "}, EditorSession::Kind::typing, {});
    window.viewer->typed->begin(text, false);
    window.viewer->typed->leave();
    waitFor([&] { return !window.viewer->typed->isOnItsWay(); });        // its disk has refused it
    // A shared_ptr made from null and a deleter still runs the deleter when its last copy goes.
    // The window is held by reference and must outlive it.
    return {nullptr, [&window, text](void*) {
        text->markSaved("typed elsewhere");
        window.viewer->typed->saveLeft();
    }};
}

}  // namespace qorv::test
