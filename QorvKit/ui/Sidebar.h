// The window's projects, the files of the selected one, and what belongs to the whole program.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct Sidebar : Component {
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
