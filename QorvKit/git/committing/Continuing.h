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

// Lets Git commit what it has staged for this commit and what is ticked, as the disk has it, and go on. None: what is staged. A
// rebase takes nothing else along: the rest is put aside for it and comes back; what clashes with the outcome stays in the list
// of stashes.
//
// Throws when Git refuses, and then the index is as before; also when it stops once more.
void continueWith(const std::optional<Ticked>& ticked, RepoOperation, const Location& repo);

}  // namespace qorv::WorkingTree
