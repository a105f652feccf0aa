// What somebody has written into files in conflict. A step that drops the conflict drops these files, too.

#pragma once

#include "git/branches/StashEntry.h"
#include "git/committing/IndexEntries.h"
#include "platform/files/location.h"

#include <optional>

namespace qorv::Git {

// Lives as long as the step: meanwhile the list of stashes has them. In the end, what stands apart from the conflicts is in the
// files again. The rest stays listed, unless the files are as they were.
class OwnLines {
   public:
    // `settled`: other files that the step drops. Those count that were in conflict until somebody marked them as resolved.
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
