/*
 * Reads the commit at HEAD, its message and the remote branches that contain it, and starts over
 * if HEAD moved meanwhile, so that all belong together.
 */
#include "git/history/LastCommit.h"

#include "git/branches/ContainingBranches.h"
#include "git/branches/History.h"
#include "git/history/Log.h"

namespace qorv::Git {

LastCommit lastCommit(const Location& repo) {
    while (true) {
        const QString hash = headCommit(repo);
        const LastCommit last{hash, message(hash, repo), remoteBranchesContaining(hash, repo)};
        if (headCommit(repo) == hash) return last;           // else somebody has committed meanwhile
    }
}

}  // namespace qorv::Git
