// What was staged, across a step after which Git has only the files on the disk. Versions that are neither committed nor there would be nowhere.

#pragma once

#include "git/committing/IndexEntries.h"

namespace qorv::Git {

// In the end the files that the step has not changed are staged as they were, unless it has stopped half-way.
class StagedAgain {
   public:
    explicit StagedAgain(const Location& repo) : repo(repo), staged(WorkingTree::stagedChanges("HEAD", repo)) {}
    ~StagedAgain();
    StagedAgain(const StagedAgain&) = delete;
    StagedAgain& operator=(const StagedAgain&) = delete;

   private:
    const Location repo;
    const QMap<QString, WorkingTree::EntryChange> staged;
};

}  // namespace qorv::Git
