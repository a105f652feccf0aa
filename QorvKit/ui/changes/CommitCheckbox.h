// The tick of a changed file, or of all below a row: whether it goes into the next commit.

#pragma once

#include "git/status/Inclusion.h"
#include "view/view.h"

namespace qorv {

struct CommitCheckbox : Component {
    Inclusion state;
    bool staging = false;                          // a click stages, instead of ticking
    Action action;

    View body();
};

}  // namespace qorv
