// Throwing local changes away, with a record that brings them back.

#pragma once

#include "git/FileChange.h"
#include "git/Record.h"
#include "platform/error.h"

namespace qorv::WorkingTree {

// What was done can be undone even when a later step failed.
struct RolledBack {
    Record record;
    std::optional<Error> error = {};
};

// All changes of the files, staged or not.
RolledBack rollBackToHead(const QList<FileChange>& changes, const Location& repo);

// Staged and conflicted changes go back to the last commit, the others to what is staged.
RolledBack rollBackByStage(const QList<FileChange>& changes, const Location& repo);

}  // namespace qorv::WorkingTree
