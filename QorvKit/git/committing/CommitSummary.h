// What the next commit would hold, as statistics and a patch: the text from which a commit message is written. Empty when it
// would change nothing.

#pragma once

#include "git/committing/Committing.h"
#include "platform/text/limitedtext.h"

namespace qorv::WorkingTree {

LimitedText stagedSummary(bool amend, const Location& repo);
LimitedText tickedSummary(const QList<FileChange>& whole, const QList<PartialFile>& partial, bool amend, const Location& repo);

}  // namespace qorv::WorkingTree
