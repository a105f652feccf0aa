// The branches and the commit graph of one repository, shown above the window.

#pragma once

#include "platform/tasks/observe.h"

#include <memory>

namespace qorv {

class AppStore;

class GitGraphModel {
   public:
    std::weak_ptr<AppStore> store;

    Observed<int> graphFocusToken = 2'000'000;     // of the list of commits

    void focusGraph();
};

}  // namespace qorv
