// A few choices side by side in one button, of which one holds.

#pragma once

#include "view/view.h"

#include <QStringList>

namespace qorv {

struct SegmentedPicker : Component {
    QStringList titles;
    int selected;
    std::function<void(int)> onPick;               // also for the one that holds already
    double size = 11.5;                            // of the text
    State<int> hovered = -1;

    View body();
};

}  // namespace qorv
