// Going on with a rebase, cherry-pick or revert that has stopped, together with what was corrected since.

#pragma once

#include "git/committing/Committing.h"
#include "git/status/RepoOperation.h"

#include <optional>

namespace qorv::WorkingTree {

// Stages what was edited in these files and lets Git commit it and go on. A rebase takes nothing else along: the rest is put aside for it and
// comes back. The answer tells what has stayed in the stash, since it clashes with the outcome.
//
// Throws when Git refuses, and then the index is as before; also when it stops once more.
std::optional<QString> continueWith(const QList<FileChange>& whole, const QList<PartialFile>& partial, RepoOperation, const Location& repo);

}  // namespace qorv::WorkingTree
