// Turns while something is being loaded.

#pragma once

#include "platform/tasks.h"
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

}  // namespace qorv
