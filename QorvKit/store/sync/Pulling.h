// Bringing what is new on a remote into a local branch.

#pragma once

#include "git/branches/GitRef.h"
#include "git/remotes/Syncing.h"

namespace qorv {

class AppStore;
class Project;

namespace Pulling {

// Into the checked-out branch. The defaults are for a new pull; its dialogs go on with others.
void pull(AppStore&, Project&, PullStrategy = PullStrategy::configured, bool autostash = false);

// A local branch that is not checked out, as far as it has no commits of its own.
void updateBranch(AppStore&, Project&, const GitRef&);

}  // namespace Pulling
}  // namespace qorv
