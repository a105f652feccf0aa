// The line at the foot of a window that reports what was done, perhaps with a button that takes it back.
// Above it stands what still runs.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct Toast : Component {
    Provided<AppStore> store = {};

    View body();

   private:
    View message();
    View button(const QString& title);
};

}  // namespace qorv
