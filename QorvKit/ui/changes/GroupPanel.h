// The list region while a group is shown: the changes of all its repositories, and one commit message for them.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct GroupPanel : Component {
    QString folder;
    Provided<AppStore> store = {};

    View body();

   private:
    View header() const;
    View buttons(bool all) const;
};

}  // namespace qorv
