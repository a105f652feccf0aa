// A piece of a window's head: dragging it moves the window, a double click zooms it.

#pragma once

#include "view/view.h"

namespace qorv {

struct WindowDragArea : Component {
    bool setsArrow = true;                         // else the cursor stays that of what lies around

    View body();
};

}  // namespace qorv
