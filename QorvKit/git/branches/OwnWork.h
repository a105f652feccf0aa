// The user's own work while a merge, rebase, cherry-pick or revert has stopped. Git throws it away together with the operation
// when it is staged; a rebase takes the rest as well.

#pragma once

#include "git/status/RepoOperation.h"
#include "platform/files/location.h"

#include <functional>

namespace qorv::Git {

// Takes a step that drops what the operation has brought so far. Changes of files that it has no part in are still there
// afterwards, and so is what was written beside its conflicts. What clashes with the outcome stays in the list of stashes, with
// what was edited in the operation's own files after they had been settled: StashesBefore tells of both.
void keepingOwnWork(RepoOperation, const std::function<void()>& step, const Location& repo);

}  // namespace qorv::Git
