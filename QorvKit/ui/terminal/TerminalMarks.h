// What tells of a project's terminals where they are not shown: that it has some, and that one of them calls.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;
class Project;

View terminalSign(const Project&, const AppStore&);                      // for a row; nothing without terminals
View callDot(double side);                         // over a corner of what leads to the terminal
bool isCalledFromHiddenPanel(const AppStore&);     // by a terminal of the selected project

}  // namespace qorv
