// What can be done with the file in the viewer.

#pragma once

#include "platform/windows/menu.h"

#include <optional>

namespace qorv {

class AppStore;

namespace ViewedFile {

std::optional<Menu> viewerContextMenu(AppStore&);  // none: nothing is shown
void copyPath(AppStore&, bool withLine);
void locateInTree(AppStore&);
void insertPathIntoTerminal(AppStore&);            // with the selected lines

}  // namespace ViewedFile
}  // namespace qorv
