// Keeps what was staged across a merge or rebase that puts changes aside (`--autostash`). Git brings back only the files as they
// are on the disk; a staged version that differs from both the disk and the last commit would be lost.

#pragma once

#include "git/committing/IndexEntries.h"
#include "git/stashes/LeftEdits.h"

namespace qorv::Git {

// Stages it again when this is destroyed, on top of what the step has changed in the same files. What does not fit there stays in
// the stash. When a merge or rebase stops half-way, its last step does that. Somebody may take that step in a terminal, so until
// then the versions are kept in the list of stashes.
class StagedAgain {
   public:
    explicit StagedAgain(const Location& repo);
    static StagedAgain ofStopped(const Location& repo);      // for each step with which a stopped merge or rebase goes on
    ~StagedAgain();
    StagedAgain(const StagedAgain&) = delete;
    StagedAgain& operator=(const StagedAgain&) = delete;

   private:
    using Changes = QMap<QString, WorkingTree::EntryChange>;
    StagedAgain(const Location& repo, const Changes& staged);
    StagedAgain(const Location& repo, const std::optional<QString>& stash, const Changes& staged,
                const WorkingTree::IndexEntryMap& edited);
    bool areFilesBack() const;
    void stageAgain() const;

    const Location repo;
    const std::optional<QString> stash;            // the autostash of a merge or rebase that had stopped
    const Changes staged;
    const WorkingTree::IndexEntryMap edited;       // new files that were edited since they were staged, as they are on the disk
    std::optional<StashesBefore> before = {};      // only where something was staged
};

// The message of the stash that keeps them while a merge or rebase has stopped. None: whatever was staged is on the disk as well.
std::optional<QString> stagedAside(const Location& gitDirectory, const Location& repo);

}  // namespace qorv::Git
