// Searches in the shown text.

#pragma once

#include "platform/tasks/timers.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct FindBar : Component {
    Provided<AppStore> store = {};

    view::Own<Timer> telling = {};
    Alive alive = {};

    View body();

   private:
    View counter();
};

}  // namespace qorv
