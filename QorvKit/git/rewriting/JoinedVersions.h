// Versions of files joined as a merge does it, before anything is written.

#pragma once

#include "git/committing/IndexEntries.h"

namespace qorv::Git {

struct JoinedVersions {
    WorkingTree::IndexEntryMap versions = {};
    QStringList clashing = {};                     // these have no version, since both sides have changed the same lines
};

// Joins `ours` and `theirs`, which both come from `base`. All three have the same paths.
JoinedVersions joinVersions(const WorkingTree::IndexEntryMap& base, const WorkingTree::IndexEntryMap& ours,
                            const WorkingTree::IndexEntryMap& theirs, const Location& repo);

WorkingTree::IndexEntryMap versionsIn(const QString& commit, const QStringList& paths, const Location& repo);

// Writes them into the files and leaves the index alone. Answers with the files that could not be written, since something else
// is in their place.
QStringList writeVersions(const WorkingTree::IndexEntryMap& versions, const Location& repo);

}  // namespace qorv::Git
