// The field of filters and searches: it has the keyboard as soon as it is shown, and moves the selection of the list below it.

#pragma once

#include "view/view.h"

namespace qorv {

struct SearchField : Component {
    Binding<QString> text;
    QString placeholder = {};
    Font font = {};
    int focusToken = 0;                            // a new value takes the keyboard
    std::function<void(int step)> onMove = {};     // -1, +1, -10 or +10 rows
    Action onSubmit = {}, onCancel = {};
    std::function<void(bool back)> onTab = {};     // none: Tab goes to the next field

    View body();
};

}  // namespace qorv
