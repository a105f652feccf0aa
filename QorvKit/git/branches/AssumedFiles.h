// Files that Git shall take for unchanged (`update-index --assume-unchanged`), as people do with their own settings. Git lists no
// edit of them, puts none into a stash, and writes over it.

#pragma once

#include "git/branches/OwnEdits.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <optional>

namespace qorv::Git {

// As long as this lives, they are files like any other.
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

// As long as this lives, they are as Git believes. Then they are what they were, whatever has become of the rest.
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

// Edits that no status lists, also of files that shall not be checked out (`--skip-worktree`) and lie there all the same.
QList<FileChange> unlistedEdits(const Location& localRepo);

}  // namespace qorv::Git
