// What somebody has written in merge commits: solved conflicts, and whatever a merge needed beside both sides. A rebase makes
// single commits anew and leaves merges out, with all that is only there.

#pragma once

#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QList>
#include <QString>

namespace qorv::Git {

struct MergeWork {
    QList<FileChange> files = {};
    bool isUnknown = false;                        // there are merges, but this Git is too old to tell what was written there

    bool isEmpty() const { return files.isEmpty() && !isUnknown; }
    bool operator==(const MergeWork&) const = default;
};
MergeWork mergeWork(const QString& onto, const Location& repo);        // in the commits that a rebase of HEAD would make anew

}  // namespace qorv::Git
