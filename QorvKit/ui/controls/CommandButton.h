// A button with a symbol that does what a command does. Nothing is shown for a command that cannot be given.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct CommandButton : Component {
    QString command;                               // its id
    QString symbol = {};                           // in place of the command's own, to show a state
    std::optional<bool> isOn = {};                 // see IconButton
    double size = 11.5;                            // of the symbol
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
