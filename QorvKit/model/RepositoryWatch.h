// Hears when a repository changes on disk, and whether only files of the working tree did or also what Git knows of them:
// HEAD, the index, branches and tags. Objects, lock files and the like mean nothing.

#pragma once

#include "platform/files/location.h"
#include "platform/files/watch.h"

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class RepositoryWatch {
   public:
    // On the watcher's thread. All of it had happened by `until`, in `seconds()`.
    using Heard = std::function<void(bool gitStateChanged, double until)>;

    // The Git folders of a linked worktree or a submodule, which lie outside its working tree.
    struct GitFolders {
        QString own;
        QString shared;                            // with the other worktrees: branches and tags are there
        bool operator==(const GitFolders&) const = default;
    };
    static std::optional<GitFolders> gitFoldersElsewhere(const Location& repo, const Location& gitDirectory);  // blocks

    RepositoryWatch(const QString& workingTree, Heard heard);
    RepositoryWatch(const GitFolders& folders, Heard heard);

    // A build writes thousands of files that no status lists. What happens below these folders is not told any more, until Git's
    // state or a file that names what is ignored changes: then they have to be found anew.
    void leaveOut(const QStringList& folders);
    bool leavesOut() const;

    void tellNow() { watch.tellNow(); }            // what is still being bundled
    bool complete() const { return watch.complete(); }                   // false: poll
    bool lostRoot() const { return watch.lostRoot(); }                   // watch anew once the repository can be read again

   private:
    struct LeftOut;
    std::shared_ptr<LeftOut> leftOut;              // before the watch, whose thread looks at it
    FolderWatch watch;
};

}  // namespace qorv
