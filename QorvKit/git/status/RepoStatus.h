// The state of a working tree: branch, distance from its upstream, changed files, operation in progress.

#pragma once

#include "git/status/FileChange.h"
#include "git/status/RepoOperation.h"
#include "platform/files/location.h"

namespace qorv {

struct RepoStatus {
    std::optional<QString> branch = {};            // none: HEAD is detached
    std::optional<QString> headOID = {};           // none: no commit yet
    std::optional<QString> upstream = {};          // "origin/main"
    int ahead = 0;
    int behind = 0;
    bool isInitial = false;                        // no commit yet
    QList<FileChange> changes = {};                // every changed path once
    QList<FileChange> staged = {};                 // these two only when `isSplit`; a path may be in both
    QList<FileChange> unstaged = {};
    bool isSplit = false;                          // the project works with the staging area
    std::optional<RepoOperation> operation = {};

    int conflictCount() const;
    bool operator==(const RepoStatus&) const = default;
};

namespace Git {

// Without line counts, see `countLines`. With a Git directory, the operation in progress is looked up too, on hosts always. Throws
// what `run` throws.
RepoStatus status(const std::optional<Location>& gitDirectory, bool split, const Location& repo);

RepoStatus parseStatus(QByteArrayView porcelain);                         // `status --porcelain=v2 --branch -z`

struct SplitChanges {
    QList<FileChange> staged, unstaged;
};
SplitChanges splitChanges(const QList<FileChange>& changes);

}  // namespace Git
}  // namespace qorv
