// Saves what the user has written into files in conflict from a step that drops the conflict: Git resets these files.

#pragma once

#include "git/committing/IndexEntries.h"
#include "git/stashes/StashEntry.h"
#include "platform/files/location.h"

#include <optional>

namespace qorv::Git {

// Make one before the step, and keep it until that has ended. Meanwhile the list of stashes has those lines. Afterwards the ones
// that don't touch a conflict are written back, and the others stay in the list. If the step was refused and the files are as
// they were, nothing is left there.
class OwnLines {
   public:
    // `settled`: files that the step resets as well. They are saved, too, if they were in conflict until the user marked them as
    // resolved.
    explicit OwnLines(const Location& repo, const QStringList& settled = {});
    ~OwnLines();
    OwnLines(const OwnLines&) = delete;
    OwnLines& operator=(const OwnLines&) = delete;

   private:
    const Location repo;
    WorkingTree::IndexEntryMap edited;
    std::optional<StashEntry> apart, within;
};

}  // namespace qorv::Git
