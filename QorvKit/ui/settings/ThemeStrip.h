// A row of cards, one for each theme, to choose the one of an appearance: by a click or, when the strip has the keyboard, with
// the arrow keys.

#pragma once

#include "view/focus.h"
#include "view/view.h"

namespace qorv {

struct ThemeStrip : Component {
    bool dark;                                     // the appearance whose theme is chosen
    view::Scroller scroller = {};
    view::ListFocus focus = {};
    State<bool> hasKeyboard = false;

    View body();

   private:
    bool handleKey(const InputEvent&);
};

}  // namespace qorv
