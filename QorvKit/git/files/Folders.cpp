/*
 * Tells which items block the folders that some paths need, and makes or removes such folders.
 * Paths count from the root of the repository. Each function works on the disk directly when the
 * repository is local, and through a shell script when it is on a host.
 */
#include "git/files/Folders.h"

#include "git/files/Backups.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace qorv::WorkingTree {

QStringList filesInTheWay(const QStringList& paths, const Location& repo) {
    QSet<QString> folders;
    for (const QString& path : paths)
        for (const QString& folder : ancestorPaths(path)) folders.insert(folder);
    QStringList found(folders.begin(), folders.end());
    // A set has no order. Sorted, a folder comes before what is in it, as "a" before "a/b".
    found.sort();
    if (found.isEmpty()) return found;
    if (!repo.isRemote()) {
        found.removeIf([&](const QString& path) {
            const auto item = files::info(repo.child(path).path());
            return !item || item->kind == files::Kind::Folder;
        });
        return found;
    }
    // -L comes first, since -e and -d follow links: a link to a folder would pass as a folder.
    // Each path prints one line, so answers[i] belongs to found[i].
    const QString script = "for f in" + shellWords(found) +
                           "; do if [ -L \"$f\" ] || { [ -e \"$f\" ] && [ ! -d \"$f\" ]; }; then echo 1; else echo 0; fi; done";
    const QStringList answers = runOnHost(script, found.size(), repo);
    QStringList inTheWay;
    for (qsizetype i = 0; i < found.size(); i++)
        if (answers[i] == "1") inTheWay.append(found[i]);
    return inTheWay;
}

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
        // rmdir refuses a folder that still holds something, and the last `true` keeps that from
        // counting as an error.
        runOnHost("for f in" + shellWords(paths) + "; do rmdir -- \"$f\" 2>/dev/null; done; true", 0, repo);
    } catch (const Error&) {                       // an empty folder is no harm
    }
}

}  // namespace qorv::WorkingTree
