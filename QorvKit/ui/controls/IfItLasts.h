// For what tells that something is going on: of what is over in a moment it would only flicker.

#pragma once

#include "platform/tasks/task.h"
#include "view/view.h"

namespace qorv {

struct IfItLasts : Component {
    QString what;                                  // is going on; something else has to last anew. Empty: nothing
    std::function<View(bool lasts)> content;
    State<bool> lasts = false;

    View body();

   private:
    Task<> wait();
};

}  // namespace qorv
