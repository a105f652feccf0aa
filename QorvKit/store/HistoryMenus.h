// The menus of commits and their files, in the log.

#pragma once

#include "git/status/FileChange.h"
#include "platform/windows/menu.h"

namespace qorv {

class AppStore;
struct Commit;
class Project;

namespace HistoryMenus {

Menu logCommitMenu(AppStore&, const Commit&, Project&);
Menu commitFileMenu(AppStore&, const FileChange&, const Commit&, Project&);
void addViewerHistoryItems(AppStore&, Menu&, const Project&);

}  // namespace HistoryMenus
}  // namespace qorv
