// The branches and the commit graph of one repository, shown above the window.

#pragma once

#include "platform/tasks/observe.h"
#include "view/focustoken.h"

#include <memory>

namespace qorv {

class AppStore;

class GitGraphModel {
   public:
    std::weak_ptr<AppStore> store;

    Observed<FocusToken> graphFocusToken;          // of the list of commits

    void focusGraph();
};

}  // namespace qorv
