// What a repository is in the middle of, usually because of conflicts.

#pragma once

#include "platform/location.h"

#include <QString>

#include <optional>

namespace qorv {

enum class RepoOperation { merge, rebase, cherryPick, revert };

namespace Git {

std::optional<RepoOperation> currentOperation(const Location& gitDirectory);  // never fails
std::optional<QString> mergeMessage(const Location& gitDirectory);            // that Git has prepared, without its comments

}  // namespace Git
}  // namespace qorv
