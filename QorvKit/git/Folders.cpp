/*
 * Makes folders in a working tree and clears away empty ones, through the file system here and
 * through a shell command on a host.
 */
#include "git/Folders.h"

#include "git/Backups.h"
#include "platform/files/files.h"

namespace qorv::WorkingTree {

void makeFolder(const QString& path, const Location& repo) {
    if (path.isEmpty()) return;
    if (repo.isRemote())
        runOnHost("mkdir -p --" + shellWords({path}), 0, repo);
    else
        files::makeFolders(repo.child(path).path());
}

void removeEmptyFolders(const QStringList& paths, const Location& repo) {
    if (paths.isEmpty()) return;
    if (!repo.isRemote()) {
        for (const QString& path : paths) files::removeEmptyFolders({repo.child(path).path()});
        return;
    }
    try {
        // rmdir refuses a folder that still holds something. "a/b" must come before "a", or "a"
        // stays. The final "true" hides such refusals.
        runOnHost("for f in" + shellWords(paths) + "; do rmdir -- \"$f\" 2>/dev/null; done; true", 0, repo);
    } catch (const Error&) {                       // an empty folder is no harm
    }
}

}  // namespace qorv::WorkingTree
