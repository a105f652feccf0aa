// New files that were only announced to Git (`add --intent-to-add`). Beside them Git makes no stash, brings none back and picks
// no commits, and a hard reset would delete them for good.

#pragma once

#include "git/committing/IndexEntries.h"

namespace qorv::Git {

// As long as it lives, they are new files like any other. Then they are announced again, except those that are gone, and not in
// the middle of a merge or rebase: it could not go on.
class AnnouncedAside {
   public:
    explicit AnnouncedAside(const Location& repo);
    ~AnnouncedAside();
    AnnouncedAside(const AnnouncedAside&) = delete;
    AnnouncedAside& operator=(const AnnouncedAside&) = delete;

   private:
    const Location repo;
    WorkingTree::IndexEntryMap announced;
};

}  // namespace qorv::Git
