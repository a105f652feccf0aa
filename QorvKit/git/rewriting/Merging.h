// Merging into the checked-out branch.

#pragma once

#include "git/rewriting/HeadMove.h"

namespace qorv::Git {

enum class MergeOutcome { upToDate, fastForward, merged };
struct Merged {
    MergeOutcome outcome;
    HeadMove move;
};

// The target is a revision or the full name of a ref. Conflicts throw and leave the merge in progress.
Merged merge(const QString& target, bool autostash, const Location& repo);

// How a merge begins that is to be one whatever the user's settings leave out. `asCommit`: not by moving the branch forward.
QStringList mergeCommand(bool asCommit);

// What to call a ref so that the message of the merge names it as people do: "origin/main".
QString shortNameIfClear(const QString& ref, const Location& repo);

}  // namespace qorv::Git
