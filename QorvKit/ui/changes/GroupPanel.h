// The list region while a group is shown: the changes of all its repositories, and one commit message for them.

#pragma once

#include "store/groups/GroupList.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct GroupPanel : Component {
    QString folder;
    Provided<AppStore> store = {};
    view::Own<std::shared_ptr<GroupList>> kept = {};

    View body();

   private:
    const std::shared_ptr<GroupList>& list() const;
    View header() const;
    View buttons(bool all) const;
};

}  // namespace qorv
