// Making and removing linked worktrees. The window's list follows.

#pragma once

#include "platform/tasks/error.h"

namespace qorv {

class AppStore;
class Project;

namespace Worktrees {

void askNew(AppStore&, Project&);                  // beside the main repository
void remove(AppStore&, Project& worktree);         // deletes its folder; asks when something would be lost with it

// After Git has refused something because another worktree has the branch. `title` tells what was not done, `reason` why not.
// False: Git had another reason.
bool offerToShow(AppStore&, const Project&, const QString& title, const QString& reason, const Error& problem);

}  // namespace Worktrees
}  // namespace qorv
