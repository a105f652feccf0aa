// Which parts of the window are shown, and where the keyboard goes.

#pragma once

#include "settings/WindowLayout.h"

#include <QSet>

namespace qorv {

class AppStore;
enum class ProjectTab;

namespace Regions {

using WindowLayout::Region;

QSet<Region> availableRegions(const AppStore&);    // those that can be shown now
QSet<Region> visibleRegions(const AppStore&);      // never empty
bool isRegionVisible(const AppStore&, Region);     // as the user wants it
void toggleSidebar(AppStore&);
void toggleListRegion(AppStore&);
void toggleViewer(AppStore&);
void hideTerminal(AppStore&);                      // the last region always stays
void showViewer(AppStore&);
void showListRegion(AppStore&);
void toggleMaximize(AppStore&, Region);
void ensureVisibleRegion(AppStore&);
void focusFirstVisibleRegion(AppStore&);
void showFileTree(AppStore&);                      // or hides it, when the tree has the keyboard already
void showListTab(AppStore&, ProjectTab);           // or hides the list, when that tab has the keyboard already
void stepProject(AppStore&, int step);
void applyLayout(AppStore&, WindowLayout::Preset);
bool showsProjectTabs(const AppStore&);            // along the top of the window
bool isTopTrailingRegion(const AppStore&, Region); // its header carries the switches of the regions
bool reachesWindowTop(const AppStore&, Region);

}  // namespace Regions
}  // namespace qorv
