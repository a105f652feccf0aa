// The files of a project as a tree, below the projects in the sidebar.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct FileTreePanel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
