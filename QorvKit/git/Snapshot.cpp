#include "git/Snapshot.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/IndexEntries.h"
#include "git/WorkingTree.h"
#include "platform/language.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "remote/SSHLocation.h"
#include "remote/Scratch.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// Places that files of a revision will take, and the folders that must then stand above them.
struct Places {
    QSet<QString> files, folders;

    bool need(const QString& path) const {
        const QStringList above = ancestorPaths(path);
        return files.contains(path) || folders.contains(path) ||
               std::ranges::any_of(above, [&](const QString& folder) { return files.contains(folder); });
    }
};

// Ignored files too: they may be somebody's only copy.
QStringList unknownFilesIn(const QString& revision, const Location& repo) {
    const QByteArray output = runData({"diff", "--cached", "--name-only", "--no-renames", "--diff-filter=D", "-z", revision, "--"}, repo);
    Places places;
    QSet<QString> tops;
    for (const QByteArrayView record : records(output)) {
        const QString path = pathFromBytes(record);
        places.files.insert(path);
        for (const QString& folder : ancestorPaths(path)) places.folders.insert(folder);
        tops.insert(path.section('/', 0, 0));
    }
    QStringList found;
    for (const QStringList& batch : batches(tops.values())) {
        const QStringList arguments = {literalPathspecs, "ls-files", "--others", "-z", "--"};
        for (const QByteArrayView record : records(runData(arguments + batch, repo))) {
            const QString path = pathFromBytes(record);
            const bool isRepository = path.endsWith('/');
            if (!places.need(isRepository ? path.chopped(1) : path)) continue;
            if (isRepository) {
                throw WorkingTree::Failure{{fill(say("The repository “%1” is in the way.", "仓库“%1”挡住了重置。"), shownPath(path))}};
            }
            found.append(path);
        }
    }
    return found;
}

QString commitTree(const QString& tree, const QStringList& parents, const Location& repo) {
    const Environment author = {{"GIT_AUTHOR_NAME", "Qorvel"},
                                {"GIT_AUTHOR_EMAIL", "qorvel@localhost"},
                                {"GIT_COMMITTER_NAME", "Qorvel"},
                                {"GIT_COMMITTER_EMAIL", "qorvel@localhost"}};
    QStringList arguments = {"commit-tree", "-m", "Before a reset"};
    for (const QString& parent : parents) arguments += {"-p", parent};
    return run(arguments << tree, repo, {.environment = author}).trimmed();
}

QString commitOfFiles(const QStringList& paths, const Location& repo) {
    const ScratchFolder scratch(repo);
    const Environment index = {{"GIT_INDEX_FILE", hostPath(scratch.folder.url.child("index"))}};
    WorkingTree::addToIndex(paths, repo, index);
    return commitTree(run({"write-tree"}, repo, {.environment = index}).trimmed(), {}, repo);
}

}  // namespace

std::optional<QString> snapshotBeforeReset(const QString& revision, const Location& repo) {
    const QString stash = run({"stash", "create"}, repo).trimmed();
    const QStringList unknown = unknownFilesIn(revision, repo);
    if (unknown.isEmpty()) return stash.isEmpty() ? std::nullopt : std::optional(stash);

    // Git makes a stash with chosen new files only by hand: its parents are HEAD, the index and the new files.
    const QString tree = (stash.isEmpty() ? "HEAD" : stash) + "^{tree}";
    const QString index = stash.isEmpty() ? commitTree(tree, {"HEAD"}, repo) : stash + "^2";
    return commitTree(tree, {"HEAD", index, commitOfFiles(unknown, repo)}, repo);
}

}  // namespace qorv::Git
