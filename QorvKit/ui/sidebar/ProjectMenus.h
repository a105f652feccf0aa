// What lines of the sidebar and tabs of the window offer for their group or project.

#pragma once

#include "platform/windows/menu.h"

#include <functional>

namespace qorv {

class AppStore;
class Project;

// An item that does something with a project of a window, unless that has gone.
MenuItem projectItem(const QString& title, Project&, AppStore&, std::function<void(AppStore&, Project&)> run);

Menu groupMenu(const QString& folder, AppStore&);
Menu projectItems(Project&, AppStore&);            // how a project's menu begins: open it elsewhere, copy its path, refresh
MenuItem asideItem(const QString& key, AppStore&); // to the less used ones and back

}  // namespace qorv
