// What a repository is in the middle of, usually because of conflicts.

#pragma once

#include "platform/location.h"

#include <optional>

namespace qorv {

enum class RepoOperation { merge, rebase, cherryPick, revert };

namespace Git {

std::optional<RepoOperation> currentOperation(const Location& gitDirectory);  // never fails

}  // namespace Git
}  // namespace qorv
