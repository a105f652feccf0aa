// Making and removing linked worktrees. The window's list follows.

#pragma once

namespace qorv {

class AppStore;
class Project;

namespace Worktrees {

void askNew(AppStore&, Project&);                  // beside the main repository
void remove(AppStore&, Project& worktree);         // deletes its folder; asks when something would be lost with it

}  // namespace Worktrees
}  // namespace qorv
