// The shown file in the viewer's header: its name in the colour of its change, its former name, its folder.

#pragma once

#include "git/comparing/DiffRequest.h"
#include "view/view.h"

namespace qorv {

struct PathLabel : Component {
    DiffRequest request;
    double milliseconds;                           // that it took to load; 0: unknown

    View body();
};

}  // namespace qorv
