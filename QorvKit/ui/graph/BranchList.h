#pragma once

#include "store/graph/BranchRows.h"
#include "view/view.h"

namespace qorv {

class AppStore;
struct InputEvent;

// The branches and tags beside the commit graph, below a field that filters them.
struct BranchList : Component {
    double width;
    Provided<AppStore> store = {};

    View body();

   private:
    View row(const BranchRow&) const;
    bool handleKey(const InputEvent&, const BranchRow* current) const;
};

}  // namespace qorv
