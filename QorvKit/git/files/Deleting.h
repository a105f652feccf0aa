// Taking files out of the working tree: here into the Trash, on a host into the record's folder.

#pragma once

#include "git/files/Record.h"
#include "git/status/FileChange.h"
#include "platform/tasks/error.h"

#include <QList>

namespace qorv::WorkingTree {

// What a deletion did. It throws only while nothing has changed; after that an error comes with the record of what was done.
struct Deleted {
    Record record;                                 // an entry for each item that went
    QStringList notDeleted = {};
    std::optional<Error> error = {};
};

// Of the changes only new files, staged or not. One that the last commit has all the same is not deleted.
Deleted deleteNewFiles(const QList<FileChange>& changes, const Location& repo);

// Files and whole folders. Of what is tracked only new files leave the index: the others show up as deleted.
Deleted deleteItems(const QStringList& paths, const Location& repo);

}  // namespace qorv::WorkingTree
