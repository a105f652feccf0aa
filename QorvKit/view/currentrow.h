// The current row of a `List`: it stays in sight when another one becomes the current one, and when rows come or go around it,
// until the user scrolls away from it.

#pragma once

#include "view/state.h"

#include <functional>
#include <optional>

namespace qorv::view {

struct CurrentRow {
    std::function<std::optional<int>()> place;     // none: it is not among the rows, or not yet
    bool newestFirst = false;                      // on its first row one sees what is new, and no longer that row
};

void keepInSight(const Scroller&, CurrentRow);     // for the list that has this scroller
void follow(const Scroller&);                      // another row is the current one now
void stay(const Scroller&);                        // for whoever unfolds a row: what comes next is looked at there

}  // namespace qorv::view
