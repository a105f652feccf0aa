// What was staged, across a step after which Git has only the files on the disk. Versions that are
// neither committed nor there would be nowhere.

#pragma once

#include "git/branches/LeftEdits.h"
#include "git/committing/IndexEntries.h"

namespace qorv::Git {

// In the end it is staged again, on top of what the step has changed in the same files. What does not
// fit there stays in the stash.
//
// When a merge or rebase stops half-way, that waits for its last step. It may be taken in a terminal, so
// the stash has those versions meanwhile.
class StagedAgain {
   public:
    explicit StagedAgain(const Location& repo);
    static StagedAgain ofStopped(const Location& repo);      // for each further step of a merge or rebase that has put it aside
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
    const std::optional<QString> stash;            // Git's own, of what has stopped before
    const Changes staged;
    const WorkingTree::IndexEntryMap edited;       // new files that were edited since they were staged, as they are on the disk
    std::optional<StashesBefore> before = {};      // only where something was staged
};

// The message of the stash that has them while a merge or rebase has stopped. None: whatever was staged is on the disk as well.
std::optional<QString> stagedAside(const Location& gitDirectory, const Location& repo);

}  // namespace qorv::Git
