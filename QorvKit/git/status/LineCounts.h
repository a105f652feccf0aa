// How many lines the changed files of a working tree have gained and lost. Counting takes Git longer than finding the files, so a
// list is shown before it; and what was counted is known until the file changes.

#pragma once

#include "git/status/RepoStatus.h"

#include <QHash>

namespace qorv::Git {

struct CountedLines {
    size_t version = 0;                            // of the file, when it was counted
    std::optional<int> additions = {}, deletions = {};
};
using KnownCounts = QHash<QString, CountedLines>;

void putCounts(RepoStatus&, const KnownCounts&);   // also those that are out of date
// Only what has changed since `before`. Never fails: what cannot be counted stays without counts.
KnownCounts countLines(RepoStatus&, const KnownCounts& before, const Location& repo);

// Counts the lines of the untracked files in the list, as far as they are regular, small and no binaries.
void countUntrackedLines(QList<FileChange>& changes, const Location& repo);

}  // namespace qorv::Git
