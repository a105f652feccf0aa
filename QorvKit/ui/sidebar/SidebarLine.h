// What the lines of groups and of projects in the sidebar have in common.

#pragma once

#include "view/view.h"

namespace qorv {

View SidebarLine(Views parts, bool isSelected, State<bool>& hovering, Action select);
View Disclosure(bool isOpen, Action toggle);       // as wide as its column

}  // namespace qorv
