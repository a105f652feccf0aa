// The behaviour of every button, without a look: it is clicked, Tab reaches it, Space and Return press it. A ring shows that it
// has the keyboard.

#pragma once

#include "view/view.h"

namespace qorv {

struct PlainButton : Component {
    View label;
    QString name = {};                             // for assistive tools; empty: the texts inside
    Shape shape = 6.0;                       // of the ring
    bool isEnabled = true;
    Action action;
    State<bool> hasKeyboard = false;

    View body();
};

}  // namespace qorv
