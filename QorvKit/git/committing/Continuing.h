// Going on with a rebase, cherry-pick or revert that has stopped, together with what was corrected since.

#pragma once

#include "git/committing/Committing.h"
#include "git/status/RepoOperation.h"

#include <optional>

namespace qorv::WorkingTree {

struct Ticked {
    QList<FileChange> whole;
    QList<PartialFile> partial;
};

// Lets Git commit what it has staged together with the ticked files as they are on the disk, and go on. Without `ticked`, all
// that is staged. During a rebase other changes are put aside until it stops or ends; what clashes then stays in the list of
// stashes.
//
// Throws when Git refuses, and then the index is as before; also when it stops once more.
void continueWith(const std::optional<Ticked>& ticked, RepoOperation, const Location& repo);

}  // namespace qorv::WorkingTree
