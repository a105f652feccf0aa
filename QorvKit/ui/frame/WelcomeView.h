// What a window without a project shows: the ways to add one.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct WelcomeView : Component {
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
