// What lines of the sidebar and tabs of the window offer for their group or project.

#pragma once

#include "platform/menu.h"

namespace qorv {

class AppStore;
class Project;

Menu groupMenu(const QString& folder, AppStore&);
Menu projectItems(Project&, AppStore&);            // how a project's menu begins: open it elsewhere, copy its path, refresh
MenuItem asideItem(const QString& key, AppStore&); // to the less used ones and back

}  // namespace qorv
