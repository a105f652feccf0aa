// The behaviour of every button, without a look: it is clicked, Tab reaches it, Space and Return press it. A ring shows that it
// has the keyboard. In the rows of a list Tab passes it by: there the list has the keys.

#pragma once

#include "view/view.h"

namespace qorv {

// Provided by what takes the keys for all that stands in it, as a list does.
struct KeyOwner {};

struct PlainButton : Component {
    View label;
    QString name = {};                             // for assistive tools; empty: the texts inside
    Shape shape = 6.0;                             // of the ring
    bool isEnabled = true;
    std::optional<bool> isOn = {};                 // of a tick box or switch; none: it only acts
    Action action;
    bool takesDoubleAsOne = false;                 // its second click could meet what has come in between
    bool isMessage = false;                        // see KeyCatcher
    bool isHome = false;                           // gets the keyboard when nobody has it
    std::function<void(bool)> onFocusChange = {};
    State<bool> hasKeyboard = false, isPressed = false;
    view::Provided<KeyOwner, false> owner = {};

    View body();
};

}  // namespace qorv
