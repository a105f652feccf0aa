// The worktrees of listed repositories are listed with them.

#pragma once

namespace qorv {

class AppStore;
class Project;

namespace LinkedWorktrees {

void syncWorktrees(AppStore&, Project&, bool force);                     // lists those it has now; cheap when nothing has changed

}  // namespace LinkedWorktrees
}  // namespace qorv
