// The strip above a comparison that names its two sides, each above its pane of the canvas.

#pragma once

#include "view/view.h"

#include <optional>

namespace qorv {

struct PaneTitles : Component {
    QString left, right;
    bool unified;                                  // both stand in one column
    std::optional<double> dividerX;                // where the left pane ends

    View body();
};

}  // namespace qorv
