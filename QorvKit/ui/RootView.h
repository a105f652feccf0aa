// Everything in a window.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct RootView : Component {
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
