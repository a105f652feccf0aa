// The small cross of banners and chips.

#pragma once

#include "view/view.h"

namespace qorv {

struct CloseButton : Component {
    QString help;
    double size = 9;                               // of the cross
    double padding = 4;                            // around it, which takes clicks as well
    Action action;

    View body();
};

}  // namespace qorv
