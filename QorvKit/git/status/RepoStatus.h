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
    int ahead = 0;                                 // of the upstream, or of where pushes go
    int behind = 0;
    std::optional<QString> pushedTo = {};          // "fork/main", where that is not the upstream
    bool isInitial = false;                        // no commit yet
    QList<FileChange> changes = {};                // every changed path once
    QList<FileChange> halves = {};                 // only if `isSplit`: what is staged, then the rest; a path may be there twice
    bool isSplit = false;                          // the project works with the staging area
    std::optional<RepoOperation> operation = {};
    bool isPaused = false;                         // the operation, for the user to work there; see `Git::Underway`
    bool isInCommit() const { return operation && !isPaused; }

    size_t files = 0;                              // another number, other files: some have come or gone
    size_t output = 0;                             // of Git, as a number; 0 where it does not tell all

    int conflictCount() const;
    bool operator==(const RepoStatus&) const = default;
};

namespace Git {

// Without line counts, see `countLines`. With a Git directory, the operation in progress is looked up too, on hosts always.
// Throws what `run` throws. Where nothing has changed it is `last` again, with the very same lists.
RepoStatus status(const std::optional<Location>& gitDirectory, bool split, const Location& repo, const RepoStatus& last = {});

RepoStatus parseStatus(QByteArrayView porcelain);                         // `status --porcelain=v2 --branch -z`

QList<FileChange> splitChanges(const QList<FileChange>& changes);         // into what is staged, then the rest

}  // namespace Git
}  // namespace qorv
