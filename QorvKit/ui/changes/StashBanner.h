// The stash whose files are listed, and what can be done with it.

#pragma once

#include "git/stashes/StashEntry.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct StashBanner : Component {
    StashEntry entry;
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    View buttons();
};

}  // namespace qorv
