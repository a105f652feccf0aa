// What is compared with what.

#pragma once

#include "model/Comparison.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ComparisonBanner : Component {
    Comparison comparison;                         // of no stash
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
