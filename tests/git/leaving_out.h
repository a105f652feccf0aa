// Lines of a changed file as the user leaves them out of the next commit.

#pragma once

#include "git/committing/FileVersions.h"
#include "git/committing/SeenChange.h"

namespace qorv::test {

inline SeenChange leavingOut(const QSet<ChangeLine>& lines, const FileChange& change, const Location& repo) {
    return SeenChange::of(WorkingTree::versionsToCommit(change, repo).sides, lines);
}

}  // namespace qorv::test
