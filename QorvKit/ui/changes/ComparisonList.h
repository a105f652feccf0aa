// The files that differ between two revisions, or a revision and the working tree; or those of a stash.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct ComparisonList : Component {
    std::shared_ptr<Project> project;              // with a comparison
    Provided<AppStore> store = {};

    View body();

   private:
    View banner() const;
    View files();
    View emptyState() const;
};

}  // namespace qorv
