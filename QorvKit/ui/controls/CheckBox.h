#pragma once

#include "view/view.h"

namespace qorv {

struct CheckBox : Component {
    QString title;
    bool isOn;
    double size = 12.5;                            // of the title
    QColor color = {};                             // of the title; none: that of other texts
    Action action;                                 // flips it

    View body();
};

}  // namespace qorv
