// A merge, rebase, cherry-pick or revert that is under way, and how to end it.

#pragma once

#include "git/status/RepoOperation.h"
#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

struct OperationBanner : Component {
    std::shared_ptr<Project> project;
    RepoOperation operation;
    Provided<AppStore> store = {};

    View body();

   private:
    View buttons(bool hasConflicts) const;
};

}  // namespace qorv
