// The header of the less used projects: folds them away, and takes what is dropped on it.

#pragma once

#include "view/view.h"

namespace qorv {

class AppStore;

struct SetAsideDivider : Component {
    int count;                                     // of its lines; 0: it is only shown because something is being dragged
    bool isFolded;
    bool dropsHere;                                // what is being dragged
    bool canFold;
    Provided<AppStore> store = {};
    State<bool> hovering = false;

    View body();

   private:
    QString toolTip() const;
    Menu menu() const;
};

}  // namespace qorv
