// A button that shows which entry of a menu is chosen, and opens it.

#pragma once

#include "view/view.h"

namespace qorv {

struct MenuPicker : Component {
    QString name;                                  // for assistive tools
    Menu menu;                                     // the checked entry is the chosen one
    State<bool> hovering = false;
    view::Own<QRectF> place = {};                  // in the window

    View body();

   private:
    void open() const;
};

}  // namespace qorv
