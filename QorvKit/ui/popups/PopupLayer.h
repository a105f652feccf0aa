// The window's popup above all of its regions: a scrim that closes it, and its card. The window shows one for `store->popup`.

#pragma once

#include "store/Popup.h"
#include "ui/controls/SteadyButton.h"
#include "view/focus.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct PopupLayer : Component {
    Popup popup;
    Provided<AppStore> store = {};
    view::ListFocus focus = {};
    MovingCard moving = {};
    State<QPointF> moved = {};                     // the card, see SteadyButton

    View body();

   private:
    View dialog();
};

}  // namespace qorv
