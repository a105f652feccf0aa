// The current row of a `List`: it comes into sight when another row becomes the current one, and stays there when rows come or go
// around it, until its user scrolls away from it or opens and closes folders elsewhere.

#pragma once

#include "view/state.h"

#include <QSet>

#include <functional>
#include <optional>

namespace qorv::view {

struct CurrentRow {
    std::function<Id()> id;                        // also while it is not among the rows, or not yet
    std::function<std::optional<int>()> place = {};            // for lists that know it; else it is looked for
    Id of = {};                                    // whose rows they are, or what was searched: another list begins anew
    QSet<QString> folded = {};                     // the closed rows, or the open ones
    bool newestFirst = false;                      // on its first row one sees what is new, and no longer that row
};

// For the list that has this scroller. A `Scroll` keeps the view with that id in sight once it is there.
void keepInSight(const Scroller&, CurrentRow);

}  // namespace qorv::view
