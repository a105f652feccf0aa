// Sending commits to a remote. What a dialog has named is what is pushed, whatever happens while it is open.

#pragma once

#include "git/branches/GitRef.h"
#include "git/remotes/PushPlan.h"
#include "git/remotes/Syncing.h"
#include "view/view.h"

namespace qorv {

class AppStore;
class Project;

namespace Pushing {

// The checked-out branch. Unconfirmed, it still asks before it makes a new branch on the remote, and when both sides have moved.
void push(AppStore&, Project&, bool confirm = true);
void commitAndPush(AppStore&);                     // of the selected project; asks before the push if the user prefers that
void pushBranch(AppStore&, Project&, const GitRef&);         // any local one; always asks
void askAgain(AppStore&, Project&, const Git::PushPlan&);    // the branch has moved, and the question was about other commits

// Tells which addresses of a remote have not got the commits, and offers to try again. An ordinary push would find nothing to
// send, since Git counts as pushed what any of them has taken.
void tellPart(AppStore&, const QString& remote, const Git::PushedInPart&, const Action& tryAgain);
// Tells of pushes in earlier runs that have not reached all addresses of their remote. Once for each repository.
void offerUnfinished(AppStore&, Project&);

}  // namespace Pushing
}  // namespace qorv
