// An index of its own, in which versions of files can be put together while the user's stays as it is.

#pragma once

#include "git/Git.h"
#include "remote/SSHLocation.h"
#include "remote/Scratch.h"

namespace qorv::Git {

class ScratchIndex {
   public:
    explicit ScratchIndex(const Location& repo) : repo(repo), folder(repo) {}

    const Environment& environment() const { return variables; }
    void read(const QString& tree) const { runData({"read-tree", tree}, repo, {.environment = variables}); }
    QString tree() const { return run({"write-tree"}, repo, {.environment = variables}).trimmed(); }

   private:
    const Location& repo;
    const ScratchFolder folder;
    const Environment variables = {{"GIT_INDEX_FILE", hostPath(folder.folder.url.child("index"))}};
};

}  // namespace qorv::Git
