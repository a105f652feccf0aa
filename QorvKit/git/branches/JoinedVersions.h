// Versions of files joined as a merge does it, before anything is written.

#pragma once

#include "git/committing/IndexEntries.h"

namespace qorv::Git {

struct JoinedVersions {
    WorkingTree::IndexEntryMap versions = {};
    QStringList clashing = {};                     // both sides have changed the same lines: these have no version
};

// Brings what has become of `base` in `theirs` to `ours`. All of them have the same paths.
JoinedVersions joinVersions(const WorkingTree::IndexEntryMap& base, const WorkingTree::IndexEntryMap& ours,
                            const WorkingTree::IndexEntryMap& theirs, const Location& repo);

WorkingTree::IndexEntryMap versionsIn(const QString& commit, const QStringList& paths, const Location& repo);

// Into the files; the index stays. Answers with those that something else has taken the place of: they are left alone.
QStringList writeVersions(const WorkingTree::IndexEntryMap& versions, const Location& repo);

}  // namespace qorv::Git
