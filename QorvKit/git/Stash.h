// What the stash holds.

#pragma once

#include "git/FileChange.h"
#include "git/StashEntry.h"
#include "platform/location.h"

namespace qorv::Git {

QList<FileChange> stashChanges(const StashEntry& entry, const Location& repo);   // against the commit it was made on

}  // namespace qorv::Git
