// Files that the user has told Git to take for unchanged (`update-index --assume-unchanged`), such as private settings. Git
// lists no edit of them, puts none into a stash, and overwrites them without a word.

#pragma once

#include "git/stashes/OwnEdits.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <optional>

namespace qorv::Git {

// While this lives, Git treats them like any other file.
class AssumedUnchanged {
   public:
    explicit AssumedUnchanged(const Location& repo);
    ~AssumedUnchanged();
    AssumedUnchanged(const AssumedUnchanged&) = delete;
    AssumedUnchanged& operator=(const AssumedUnchanged&) = delete;

    QList<FileChange> edits() const;

   private:
    const Location repo;
    QStringList paths;
};

// While this lives, they are as in the index. Afterwards they are what they were, whatever else has happened.
class AssumedAside {
   public:
    explicit AssumedAside(const Location& repo);
    ~AssumedAside();
    AssumedAside(const AssumedAside&) = delete;
    AssumedAside& operator=(const AssumedAside&) = delete;

   private:
    const Location repo;
    const AssumedUnchanged assumed;
    std::optional<Aside> aside;
};

// Edits that no status lists: those, and edits of files that are there although they should not be checked out
// (`--skip-worktree`).
QList<FileChange> unlistedEdits(const Location& localRepo);

}  // namespace qorv::Git
