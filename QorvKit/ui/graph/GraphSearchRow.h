#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

// Above the commit graph: what to look for in it, by whom, and whether a commit's details are shown beside it.
struct GraphSearchRow : Component {
    bool hasRoomForDetails;
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
