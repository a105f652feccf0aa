// Below the list of a group: what its next commits would take, and the message that they share.

#pragma once

#include "store/groups/GroupList.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct GroupCommitPanel : Component {
    std::shared_ptr<GroupList> list;
    double columnHeight = 0;
    Provided<AppStore> store = {};

    View body();

   private:
    double mostHeight() const;
    View messageBox();
};

}  // namespace qorv
