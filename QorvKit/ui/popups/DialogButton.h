// A button with a ground of its own, as at the foot of a dialog.

#pragma once

#include "view/view.h"

namespace qorv {

struct DialogButton : Component {
    enum class Style { plain, primary, destructive };

    QString title;
    QString keys = {};                             // that press it too, shown after the title
    Style style = Style::plain;
    bool isEnabled = true;
    Action action;
    State<bool> hovering = false;

    View body();
};

}  // namespace qorv
