// Below a project's name in the sidebar: its branch, how far that is from the remote one, and what is going on. A click opens
// the branches and the commit graph right below it.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct BranchLabel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};
    State<bool> hovering = false;

    View body();
};

}  // namespace qorv
