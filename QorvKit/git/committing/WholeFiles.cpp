/*
 * Asks Git for the changes of known files as a patch, puts a new file into the same shape without
 * running Git, and sorts the lines of such a patch by path. The parser leans on how both patches
 * are made: names carry no "a/" or "b/" prefix, so an ordinary header holds one name twice.
 */
#include "git/committing/WholeFiles.h"

#include "git/Git.h"
#include "git/comparing/DiffAlgorithm.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

namespace qorv::WorkingTree {

QByteArray patchOf(const QList<FileChange>& changes, const RepoStatus& now, const Location& repo) {
    constexpr int fewPaths = 200;                  // Git compares each path of the index with all of them
    if (changes.isEmpty() || now.isInitial) return {};
    QStringList paths;
    for (const FileChange& change : changes) {
        paths.append(change.path);
        if (change.oldPath) paths.append(*change.oldPath);               // or it would be a new file
    }
    const QStringList command = QStringList{Git::literalPathspecs, "diff"} + Git::diffOptions(Git::diffAlgorithm(0), false) +
                                QStringList{"-M", "--no-prefix", "--submodule=short", "--diff-filter=u"} +
                                (now.isInCommit() ? QStringList{"--"} : QStringList{"HEAD", "--"});
    return quietly([&] {
        // Beyond 200 paths none are named, so the patch may hold other files too.
        return Git::runData(command + (paths.size() > fewPaths ? QStringList() : paths), repo, {.startsByItself = true});
    });
}

QByteArray patchOfNew(const QString& path, const Location& repo) {
    constexpr qint64 mostBytes = 1 << 20;
    if (repo.isRemote()) return {};
    QByteArray bytes = files::read(join(repo.path(), path), mostBytes, files::Links::Refuse).bytes;
    if (bytes.isEmpty()) return {};
    // Without this a final newline would add an empty "+" line: "a\nb\n" has to become "+a\n+b".
    if (bytes.endsWith('\n')) bytes.chop(1);
    const QByteArray name = pathToBytes(path);
    return "diff --git " + name + ' ' + name + "\n@@\n+" + bytes.replace("\n", "\n+");
}

QHash<QString, QList<QByteArrayView>> changedLinesIn(const QByteArray& patch) {
    QHash<QString, QList<QByteArrayView>> files;
    // Points into the hash, where an insertion may move the values. Each insertion below therefore
    // sets it anew.
    QList<QByteArrayView>* lines = nullptr;
    bool isInHunk = false, isOnlyMoved = false;
    for (QByteArrayView line : byteLines(patch)) {
        while (line.endsWith('\n') || line.endsWith('\r')) line = line.chopped(1);
        if (const QByteArrayView start = "diff --git "; line.startsWith(start)) {
            // "a.txt a.txt" has 11 characters, so the second name starts at 11 / 2 + 1 = 6. For a
            // rename the cut is meaningless, and "rename to" sets the list before any hunk.
            const QByteArrayView names = line.sliced(start.size());      // the same one twice
            lines = &files[pathFromBytes(names.sliced(names.size() / 2 + 1))];
            isInHunk = isOnlyMoved = false;
        } else if (!isInHunk && line == "similarity index 100%") {
            isOnlyMoved = true;
        } else if (const QByteArrayView name = "rename to "; !isInHunk && line.startsWith(name)) {
            lines = &files[pathFromBytes(line.sliced(name.size()))];
            if (isOnlyMoved) lines->append(line);
        } else if (line.startsWith("@@")) {
            isInHunk = true;
        } else if (lines && isInHunk) {
            lines->append(line);
        }
    }
    return files;
}

}  // namespace qorv::WorkingTree
