// A field for the number of a line of the shown file.

#pragma once

#include "view/focustoken.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct GoToLineView : Component {
    Provided<AppStore> store = {};
    State<QString> text = {};
    State<FocusToken> focusToken = {};

    View body();

   private:
    void go() const;
};

}  // namespace qorv
