// The list region of a project: its changes or its log, below one header.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ProjectPanel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
