// The strip below the sidebar: what belongs to the whole program.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct SidebarFooter : Component {
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
