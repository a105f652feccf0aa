// Fills the viewer while nothing is opened: "Working tree clean", and the keys that open something.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ViewerEmptyState : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    View body();

   private:
    View hints(bool withLongNames);
};

}  // namespace qorv
