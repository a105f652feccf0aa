// Turns while something is being loaded.

#pragma once

#include "platform/tasks/tasks.h"
#include "view/view.h"

namespace qorv {

struct Spinner : Component {
    double size = 16;
    QColor color = {};                             // none: that of lesser texts
    State<int> step = 0;

    View body();

   private:
    Task<> turn();
};

// Gives way to a spinner while something is being loaded, if that lasts.
struct Busy : Component {
    bool isBusy;
    View content = {};
    double size = 16;
    QString what = "loading";                      // something else has to last anew

    View body();
};

}  // namespace qorv
