// Sending commits to a remote. What a dialog has named is what is pushed, whatever happens while it is open.

#pragma once

#include "git/branches/GitRef.h"

namespace qorv {

class AppStore;
class Project;

namespace Pushing {

// The checked-out branch. Unconfirmed, it still asks before it makes a new branch on the remote, and when both sides have moved.
void push(AppStore&, Project&, bool confirm = true);
void commitAndPush(AppStore&);                     // of the selected project; asks before the push if the user prefers that
void pushBranch(AppStore&, Project&, const GitRef&);         // any local one; always asks

}  // namespace Pushing
}  // namespace qorv
