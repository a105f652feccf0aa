// An index made for one commit: the last commit, with the ticked files as the disk has them, some without lines that the user
// left out. The real index and the files stay as they are until the commit exists.

#pragma once

#include "git/Committing.h"
#include "platform/processes/environment.h"
#include "remote/Scratch.h"

namespace qorv::WorkingTree {

struct PartialIndex {
    Environment environment;                       // leads Git to it, for as long as the scratch folder lives
    QStringList paths;                             // of the ticked files, with the old ones of renames
};

// `last` is the commit that is checked out. What the real index records as deleted is deleted here too, though the file may still
// lie there: the user stopped tracking it.
PartialIndex buildPartialIndex(const QList<FileChange>& whole, const QList<PartialFile>& partial, const std::optional<QString>& last,
                               const Scratch& scratch, const Location& repo);

}  // namespace qorv::WorkingTree
