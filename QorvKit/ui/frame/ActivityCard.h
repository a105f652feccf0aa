// What runs in the selected repository, at the foot of the window, and the button that stops it.

#pragma once

#include "platform/tasks/task.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct ActivityCard : Component {
    Provided<AppStore> store = {};
    State<bool> lasts = false;                     // what is over in a moment needs no card

    View body();

   private:
    Task<> wait();
};

}  // namespace qorv
