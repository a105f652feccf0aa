#include "store/store_fixture.h"

#include "platform/files/prefs.h"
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
}

void StoreTest::useStagingArea(bool isUsed) const { store->settings.changes.useStagingArea.set(isUsed); }

}  // namespace qorv::test
