// At the end of one header of the window, see `AppStore::isTopTrailingRegion`: the button that opens the layouts, and the one of
// the terminal.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct LayoutSwitches : Component {
    bool terminalButton = true;                    // the terminal's own header has none
    Provided<AppStore> store = {};
    State<bool> choosing = false, hovering = false;

    View body();

   private:
    View layoutButton();
    View terminalToggle();
};

}  // namespace qorv
