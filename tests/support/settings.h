// The settings that decide what a window shows, as at the first start: a test in the same process may have changed them.

#pragma once

#include "settings/ChangesSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"

namespace qorv::test {

inline void useFirstSettings() {
    auto& settings = Settings::shared();
    for (auto* visible : {&settings.regions.sidebarVisible, &settings.regions.listVisible, &settings.regions.viewerVisible})
        visible->set(true);
    for (auto* off : {&settings.regions.terminalVisible, &settings.changes.useStagingArea, &settings.changes.flatList,
                      &settings.projects.projectTabs, &settings.projects.showIgnoredFiles})
        off->set(false);
    settings.regions.layout.set(WindowLayout::Preset::standard);
}

}  // namespace qorv::test
