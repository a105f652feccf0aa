// Above the log while it shows only the commits that one side of a comparison has.

#pragma once

#include "model/LogRange.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ComparisonCommitsBar : Component {
    LogRange range;
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();
};

}  // namespace qorv
