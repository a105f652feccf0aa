// Groups and repositories along the top of the window.

#pragma once

#include "model/TopTab.h"
#include "platform/files/location.h"

#include <QList>
#include <QString>

#include <optional>

namespace qorv {

class AppStore;
class Project;

namespace Tabs {

QList<TopTab> topTabs(const AppStore&);            // those of the less used ones last
QList<TopTab> visibleTopTabs(const AppStore&);
std::optional<QString> tabKey(const AppStore&, const Project&);          // of the tab that holds it
void selectTab(AppStore&, const QString& key);     // and what was last shown in it
void switchTab(AppStore&, int step);               // round and round
void removeTab(AppStore&, const QString& key);     // with its repositories; asks for a group, else offers to undo it
struct RemovedProject {
    Location location;
    int index;                                 // where it stood in the list
};
bool restoreRemovedProjects(AppStore&, QList<RemovedProject>, const Location& selecting);

}  // namespace Tabs
}  // namespace qorv
