// A few choices side by side in one button, of which one holds. With the keyboard it is a single stop: Left and Right choose.

#pragma once

#include "view/view.h"

#include <QStringList>

namespace qorv {

struct SegmentedPicker : Component {
    QStringList titles;
    int selected;
    std::function<void(int)> onPick;               // also for the one that holds already
    QString name = {};                             // for assistive tools
    double size = 11.5;                            // of the text
    State<int> hovered = -1;
    State<bool> hasKeyboard = false;

    View body();

   private:
    View segment(int index);
    bool handleKey(const InputEvent&);
};

}  // namespace qorv
