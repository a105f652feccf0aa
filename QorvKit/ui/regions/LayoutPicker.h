// Where the user chooses the layout of the window and which of its regions are shown.

#pragma once

#include "view/view.h"

#include <QRectF>

#include <optional>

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

// Whether it is open is a fact of the window, not of the button: what is chosen in it may take the header with the button away.
struct OpenLayouts {
    Observed<std::optional<QRectF>> from;          // where the button was that opened it; none: closed
};

// The open one, above all regions. It stays where the button was, so that a second click brings a part back.
struct LayoutCard : Component {
    Provided<OpenLayouts> open = {};

    View body();
};

// The six layouts in a row, for the settings.
struct LayoutChoices : Component {
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
