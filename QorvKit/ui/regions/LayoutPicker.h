// Where the user chooses the layout of the window and which of its regions are shown.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

// What opens below the layout button of a header.
struct LayoutPicker : Component {
    Action done;                                   // closes it
    Provided<AppStore> store = {};

    View body();

   private:
    View regionSwitches();
};

// The six layouts in a row, for the settings.
struct LayoutChoices : Component {
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
