// The user's own changes while a merge, rebase, cherry-pick or revert has stopped. When that is aborted or a commit is skipped,
// Git throws away what is staged, and in a rebase everything else, too.

#pragma once

#include "git/status/RepoOperation.h"
#include "platform/files/location.h"

#include <functional>

namespace qorv::Git {

// Takes such a step. Afterwards the changes of files that the operation has no part in are there again, and so is what was
// written beside its conflicts. What clashes stays in the list of stashes, and so do corrections of files that the operation has
// changed: `StashesBefore` finds them.
void keepingOwnWork(RepoOperation, const std::function<void()>& step, const Location& repo);

}  // namespace qorv::Git
