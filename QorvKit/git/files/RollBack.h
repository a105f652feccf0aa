// Throwing local changes of files away, with a record that brings them back.

#pragma once

#include "git/files/Record.h"
#include "git/status/FileChange.h"
#include "platform/tasks/error.h"

namespace qorv::WorkingTree {

// What a rollback did. It throws only while nothing has changed; after that an error comes with the record of what was done.
struct RolledBack {
    Record record;
    std::optional<Error> error = {};
};

// All changes, staged or not. Files that the last commit does not have leave the index and stay on disk.
RolledBack rollBackToHead(const QList<FileChange>& changes, const Location& repo);

// Staged and conflicted changes go back to the last commit, the others to what is staged.
RolledBack rollBackByStage(const QList<FileChange>& changes, const Location& repo);

// The same for a while: files that the last commit does not have go as well.
RolledBack setAside(const QList<FileChange>& changes, const Location& repo);

}  // namespace qorv::WorkingTree
