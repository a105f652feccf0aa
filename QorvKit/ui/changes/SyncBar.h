// How far a branch is from its upstream, with the buttons that bring them together.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct SyncBar : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
