// How many commits each side of a comparison has alone. A click shows them.

#pragma once

#include "model/Project.h"
#include "view/view.h"

namespace qorv {

struct ComparisonCountPills : Component {
    Project::CompareTitles sides;
    CompareCounts counts;
    std::optional<bool> picked = {};               // the side that is shown: whether the newer one
    std::function<void(bool newer)> onPick;

    View body();

   private:
    View pill(bool newer) const;
};

}  // namespace qorv
