// A value between the buttons that make it smaller and larger.

#pragma once

#include "view/view.h"

namespace qorv {

struct Stepper : Component {
    QString value;
    QString less, more;                            // what the buttons do, as their tips
    QString name = {};                             // of the value, for assistive tools
    std::function<void(int)> step;                 // -1 or 1

    View body();
};

}  // namespace qorv
