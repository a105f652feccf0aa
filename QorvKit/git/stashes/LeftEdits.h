// Own edits that were put aside for a step, and are not back after it: then the list of stashes has them. An action that puts
// edits aside looks here at its end, and its last message names them (store/stashes/EditsAside.h).

#pragma once

#include "git/stashes/StashEntry.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QSet>

namespace qorv::Git {

struct LeftEdits {
    QStringList unmerged = {};                     // files in which they clash with what came in, for the user to settle
    std::optional<StashEntry> stash = {};          // has them all; none: they are back, or in these files
    QList<FileChange> files = {};                  // that are in the stash
    bool operator==(const LeftEdits&) const = default;
};

// Made before the step. A merge or rebase that has stopped may have put edits aside already: they count as well.
class StashesBefore {
   public:
    explicit StashesBefore(const Location& repo);
    // The first since. A way back puts the latest edits aside before it lists earlier ones that do not fit beside them.
    std::optional<StashEntry> added() const;
    LeftEdits left() const;

   private:
    const Location repo;
    QSet<QString> hashes;
};

// Brings them to the files as these are now, one by one. Answers with the stash that has the rest; none: all are back.
std::optional<StashEntry> bringBackWhatFits(const StashEntry& entry, const Location& repo);

// Where Git keeps local changes until a merge or rebase that has stopped comes to its end.
std::optional<QString> autostash(const Location& gitDirectory);

}  // namespace qorv::Git
