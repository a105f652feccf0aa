// A program that is killed leaves its lock in the repository, and Git refuses all work there until somebody deletes that file.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/error.h"

#include <optional>

namespace qorv::Git {

// Its path, as Git has named it. Only of repositories on this computer.
std::optional<QString> lockInTheWay(const Error&, const Location& repo);

bool isGitAtWork(const QString& lock);             // some `git` that may have made the lock is still running
void removeLock(const QString& lock);

}  // namespace qorv::Git
