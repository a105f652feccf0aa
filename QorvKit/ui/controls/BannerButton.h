// A small button in one of the banners above a list.

#pragma once

#include "view/view.h"

namespace qorv {

struct BannerButton : Component {
    QString title;
    QString help = {};
    bool prominent = false;                        // what is suggested to be done
    bool isEnabled = true;
    Action action;                                 // none: there is no button
    State<bool> hovering = false;

    View body();
};

}  // namespace qorv
