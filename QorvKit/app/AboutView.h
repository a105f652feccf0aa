// What the window about the program shows: its name, and thanks to those whose work it is built with.

#pragma once

#include "view/view.h"

namespace qorv {

struct AboutView : Component {
    View body();
};

}  // namespace qorv
