// The changed files of a status, found by their names.

#pragma once

#include "git/status/RepoStatus.h"

#include <QHash>

namespace qorv {

// As long as the status lives.
class ListedChanges {
   public:
    explicit ListedChanges(const RepoStatus& now) {
        byPath.reserve(now.changes.size());
        for (const FileChange& change : now.changes) {
            byPath.insert(change.path, &change);
            if (change.oldPath) byOldPath.insert(*change.oldPath, &change);
        }
    }
    const FileChange* at(const QString& path) const { return byPath.value(path); }
    const FileChange* changeOf(const QString& committedPath) const {
        const FileChange* renamed = byOldPath.value(committedPath);
        return renamed ? renamed : at(committedPath);
    }

   private:
    QHash<QString, const FileChange*> byPath, byOldPath;
};

}  // namespace qorv
