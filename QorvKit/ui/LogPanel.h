// The commits of a project, and what the selected ones changed.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct LogPanel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
