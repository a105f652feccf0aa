// Searches in the shown text.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct FindBar : Component {
    Provided<AppStore> store = {};

    View body();

   private:
    View counter();
};

}  // namespace qorv
