// What decides about the ticks of a project: read once for a whole list, and for a worker, which may count thousands of them.

#pragma once

#include "model/Project.h"

namespace qorv {

class Project::Ticks {
   public:
    Ticks(const RepoStatus& status, bool usesStagingArea, const QHash<QString, bool>& overrides, const QHash<QString, QSet<ChangeLine>>& leftOut);

    bool isDefault(const FileChange&) const;
    bool isAlways(const FileChange&) const;
    bool includes(const FileChange&) const;
    const QSet<ChangeLine>* linesLeftOut(const FileChange&) const;
    Inclusion of(const FileChange&) const;
    NextCommit sumUp(const QList<FileChange>& all, const QList<FileChange>& shown) const;

   private:
    bool isStaging, isTakingIn;
    QHash<QString, bool> overrides;
    QHash<QString, QSet<ChangeLine>> leftOut;
};

}  // namespace qorv
