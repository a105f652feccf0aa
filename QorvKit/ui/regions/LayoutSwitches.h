// At the end of one header of the window, see `Regions::isTopTrailingRegion`: the button that opens the layouts, and the one of
// the terminal.

#pragma once

#include "ui/regions/LayoutPicker.h"

namespace qorv {

class AppStore;

struct LayoutSwitches : Component {
    bool terminalButton = true;                    // the terminal's own header has none
    Provided<AppStore> store = {};
    Provided<OpenLayouts, false> layouts = {};     // a header alone can do without
    State<bool> hovering = false;
    view::Own<QRectF> place = {};                  // of the button that opens them

    View body();

   private:
    View layoutButton();
    View terminalToggle();
};

}  // namespace qorv
