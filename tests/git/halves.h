// The halves of a status in which files are staged.

#pragma once

#include "git/status/RepoStatus.h"

#include <algorithm>
#include <iterator>

namespace qorv::test {

inline QList<FileChange> half(FileChange::Stage stage, const RepoStatus& status) {
    QList<FileChange> found;
    std::ranges::copy_if(status.halves, std::back_inserter(found), [&](const FileChange& each) { return each.stage == stage; });
    return found;
}
inline QList<FileChange> staged(const RepoStatus& status) { return half(FileChange::Stage::staged, status); }
inline QList<FileChange> unstaged(const RepoStatus& status) { return half(FileChange::Stage::unstaged, status); }

}  // namespace qorv::test
