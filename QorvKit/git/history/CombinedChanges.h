// What several selected commits changed together.

#pragma once

#include "git/history/Commit.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <optional>

namespace qorv::Git {

struct CombinedFile {
    FileChange change;                             // from `before` to `after`
    QString after;                                 // the latest of the commits that touched the file
    std::optional<QString> before;                 // the parent of the earliest one; none: a root commit
    bool operator==(const CombinedFile&) const = default;
};

// Each file once, sorted. The commits stand newest first, as in a log.
QList<CombinedFile> combinedChanges(const QList<Commit>& commits, const Location& repo);

}  // namespace qorv::Git
