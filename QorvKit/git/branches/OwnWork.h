// The user's own work while a merge, rebase, cherry-pick or revert has stopped. Git throws it away together with the operation
// when it is staged; a rebase takes the rest as well.

#pragma once

#include "git/status/RepoOperation.h"
#include "platform/files/location.h"

#include <QString>

#include <functional>
#include <optional>

namespace qorv::Git {

// Takes a step that drops what the operation has brought so far. Changes of files that it has no part in are still there
// afterwards. What clashes with the outcome stays in the stash, and is told by an exception.
//
// What was edited in the operation's own files after it had been staged goes with them. Git's stash
// keeps it; answers with the entry's message.
std::optional<QString> keepingOwnWork(RepoOperation, const std::function<void()>& step, const Location& repo);

}  // namespace qorv::Git
