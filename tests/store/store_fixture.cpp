#include "store/store_fixture.h"

#include "platform/files/prefs.h"
#include "platform/tasks/tasks.h"
#include "settings/ChangesSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"

namespace qorv::test {

StoreTest::StoreTest() {
    application();
    fakes().beep = [this] { beeps++; };
    fakes().animation = false;
    for (auto key : {"projects", "selectedProject", "projectGroups", "collapsedProjects", "setAsideProjects", "setAsideFolded"}) {
        preferences().remove(key);
    }
    auto& settings = Settings::shared();
    for (auto* visible : {&settings.regions.sidebarVisible, &settings.regions.listVisible, &settings.regions.viewerVisible}) visible->set(true);
    for (auto* off :
         {&settings.regions.terminalVisible, &settings.changes.useStagingArea, &settings.projects.projectTabs, &settings.projects.showIgnoredFiles}) {
        off->set(false);
    }
    settings.regions.layout.set(WindowLayout::Preset::standard);
    store = AppStore::make();
    // They go after some seconds, which a busy machine may need until a test reads them.
    static Timer toastsHeld;
    toastsHeld = every(std::chrono::milliseconds(100), std::chrono::milliseconds(10), weakly(store, [shown = store.get()] { shown->holdToast(true); }));
}

void StoreTest::useStagingArea(bool isUsed) const { store->settings.changes.useStagingArea.set(isUsed); }

}  // namespace qorv::test
