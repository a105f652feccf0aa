// A small button with a symbol, as in the headers of panels.

#pragma once

#include "view/view.h"

namespace qorv {

struct IconButton : Component {
    QString symbol;
    QString help;                                  // the tooltip, and its name for assistive tools
    bool isActive = false;                         // something is chosen behind it
    std::optional<bool> isOn = {};                 // the mode that it switches; none: it only acts
    double size = 11.5;                            // of the symbol
    bool isEnabled = true;
    Action action;
    State<bool> hovering = false;

    View body();
};

}  // namespace qorv
