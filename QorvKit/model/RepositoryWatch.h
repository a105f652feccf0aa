// Hears when a repository changes on disk, and whether only files of the working tree did or also what Git knows of them:
// HEAD, the index, branches and tags. Objects, lock files and the like mean nothing.

#pragma once

#include "platform/files/location.h"
#include "platform/files/watch.h"

#include <QSet>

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

    // Full paths. A build writes thousands of files that no status lists.
    struct Ignored {
        QSet<QString> folders;                     // as a whole
        QSet<QString> files;
    };
    // Ignored folders are not entered, nor are new folders until it is known whether Git ignores them.
    RepositoryWatch(const QString& workingTree, Ignored, Heard heard);
    RepositoryWatch(const GitFolders& folders, Heard heard);

    bool isDoubtful() const;                       // there are new folders, or perhaps other rules for what is ignored: ask Git
    // Takes what Git ignores now. False: a new watch has to take the place of this one, which costs
    // little, since they share folders.
    bool leaveOut(const Ignored&);
    void hearOfIgnoredFiles();                     // from now on, until others are left out
    // Ignored files and folders to hear of all the same; of a folder only what lies directly in it.
    void follow(const QStringList& shown);

    void tellNow() { watch.tellNow(); }            // what is still being bundled
    bool complete() const { return watch.complete(); }                   // false: poll
    bool lostRoot() const { return watch.lostRoot(); }                   // watch anew once the repository can be read again

   private:
    struct LeftOut;
    std::shared_ptr<LeftOut> leftOut;              // before the watch, whose thread looks at it
    Heard heard;
    FolderWatch watch;
    QStringList followedFolders;
    std::unique_ptr<FolderWatch> followed;
};

}  // namespace qorv
