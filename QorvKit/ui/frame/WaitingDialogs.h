// The line at the foot of a window in which dialogs wait whose user had gone on to something else. It has room of
// its own: nothing that is typed below may be covered.

#pragma once

#include "store/LateDialogs.h"
#include "view/view.h"

namespace qorv {

struct WaitingDialogs : Component {
    Provided<AppStore> store = {};

    static double height(const AppStore&);         // 0: none waits
    View body();

   private:
    View entry(const LateDialogs::Waiting&, bool isFirst);
};

}  // namespace qorv
