#pragma once

#include "platform/windows/menu.h"

namespace qorv {

class AppStore;
class Project;

// The end of the menu of every changed file: opens it elsewhere, or copies its path.
Menu fileItems(const QString& path, const Project&, AppStore&);

}  // namespace qorv
