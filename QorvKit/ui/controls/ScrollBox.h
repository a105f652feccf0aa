// A box in a dialog that is as high as its content up to a limit, and then scrolls: by the wheel, or by the usual keys once Tab
// has led to it.

#pragma once

#include "view/view.h"

namespace qorv {

struct ScrollBox : Component {
    QString name;                                  // for assistive tools
    View content;
    double most;                                   // height
    bool beginsAtEnd = false;
    view::Scroller scroller = {};
    State<bool> hasKeyboard = false;

    View body();

   private:
    bool handleKey(const InputEvent&);
};

}  // namespace qorv
