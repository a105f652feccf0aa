// The page of the settings on which a theme is chosen for the light appearance and one for the dark.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct ThemesPage : Component {
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
