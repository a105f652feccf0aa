// Making and removing linked worktrees. The window's list follows.

#pragma once

#include "platform/tasks/error.h"

namespace qorv {

class AppStore;
class Project;

namespace Worktrees {

void askNew(AppStore&, Project&);                  // beside the main repository
void remove(AppStore&, Project& worktree);         // deletes its folder; asks when something would be lost with it

// After Git has refused to check out or delete a branch that another worktree has. False: that was not the reason.
bool offerToShow(AppStore&, const Project&, const QString& branch, const Error& problem);

}  // namespace Worktrees
}  // namespace qorv
