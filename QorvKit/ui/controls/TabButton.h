// A tab in the header of a panel.

#pragma once

#include "view/view.h"

#include <optional>

namespace qorv {

struct TabButton : Component {
    QString title;
    std::optional<int> count = {};                 // shown from 1
    QString shortcut = {};                         // of the command that does the same, in the notation of the keymap
    bool isSelected = false;
    Action action;
    State<bool> hovering = false;

    View body();
};

}  // namespace qorv
