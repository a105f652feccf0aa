// What runs in the selected repository, or is being exported, at the foot of the window, and the button that stops it.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct ActivityCard : Component {
    Provided<AppStore> store = {};

    static bool isNeeded(const AppStore& store) { return work(store).has_value(); }
    View body();

   private:
    struct Work {
        QString title;
        Action stop;                               // none: it has to end by itself
    };
    static std::optional<Work> work(const AppStore& store);
};

}  // namespace qorv
