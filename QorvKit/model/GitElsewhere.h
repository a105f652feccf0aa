// Notices when somebody commits in a terminal or another program, or pulls, merges or rebases there with changes put aside.
// Meanwhile the files are not what the user has, so the repository is kept still, as during a commit from here: what is typed
// waits, and is saved at the end.

#pragma once

#include "platform/files/location.h"
#include "platform/files/watch.h"

namespace qorv {

class GitElsewhere {
   public:
    GitElsewhere(const Location& repository, const Location& gitDirectory);  // also notices a Git that is running already

   private:
    FolderWatch watch;
};

}  // namespace qorv
