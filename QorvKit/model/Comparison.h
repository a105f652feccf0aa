// What the Changes tab shows in place of the working tree's changes: the files that differ between a revision and the working
// tree or another revision, or those of a stash.

#pragma once

#include "git/stashes/StashEntry.h"

#include <QString>

#include <optional>

namespace qorv {

struct Comparison {
    struct End {
        QString target;
        QString title;
        QString hash;                              // the commit last found for it
        bool operator==(const End&) const = default;
    };

    QString target;                                // as the user named it; looked up again at every load
    QString title;
    bool forkPoint = false;                        // compare with where HEAD and the target parted
    QString base = {};                             // the commit last found for the target, or the fork point
    std::optional<End> other = {};                 // none: the working tree
    std::optional<StashEntry> stash = {};          // then its files are shown

    bool operator==(const Comparison&) const = default;
};

struct CompareCounts {
    int newer = 0;                                 // commits that only the working side has
    int older = 0;                                 // commits that only the compared revision has
    bool operator==(const CompareCounts&) const = default;
};

}  // namespace qorv
