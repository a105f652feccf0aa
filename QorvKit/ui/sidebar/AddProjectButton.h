#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

// The "+" beside a window's projects. Its menu also offers those on other computers.
View AddProjectButton(AppStore&);

}  // namespace qorv
