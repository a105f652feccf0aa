#include "git/branches/Snapshot.h"

#include "git/Git.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/IndexEntries.h"
#include "remote/SSHLocation.h"
#include "remote/Scratch.h"

namespace qorv::Git {

namespace {

QString commitTree(const QString& tree, const QStringList& parents, const Location& repo) {
    const Environment author = {{"GIT_AUTHOR_NAME", "Qorvel"},
                                {"GIT_AUTHOR_EMAIL", "qorvel@localhost"},
                                {"GIT_COMMITTER_NAME", "Qorvel"},
                                {"GIT_COMMITTER_EMAIL", "qorvel@localhost"}};
    QStringList arguments = {"commit-tree", "-m", "Before a reset"};
    for (const QString& parent : parents) arguments += {"-p", parent};
    return run(arguments << tree, repo, {.environment = author}).trimmed();
}

// Of the files as they are on the disk, and those of another tree, if there is one.
QString treeOfFiles(const QStringList& paths, const std::optional<QString>& others, const Location& repo) {
    const ScratchFolder scratch(repo);
    const Environment index = {{"GIT_INDEX_FILE", hostPath(scratch.folder.url.child("index"))}};
    if (others) runData({"read-tree", *others}, repo, {.environment = index});
    WorkingTree::addToIndex(paths, repo, index);
    return run({"write-tree"}, repo, {.environment = index}).trimmed();
}

// Git's own stash has those of the last commit, even if they are not tracked any more, and none of the others.
QStringList filesToAdd(const QString& revision, const Location& repo) {
    const UnknownFiles unknown = unknownFilesInPlaceOf(revision, repo);
    QStringList files = unknown.sameKind + unknown.otherKind;
    if (files.isEmpty()) return {};
    const QStringList stashed = unknownFilesInPlaceOf("HEAD", repo).sameKind;
    files.removeIf([&](const QString& path) { return stashed.contains(path); });
    return files;
}

}  // namespace

std::optional<QString> snapshotBeforeReset(const QString& revision, const Location& repo) {
    refuseWhatAStashForgets(repo);
    const QString stash = run({"stash", "create"}, repo).trimmed();
    const QStringList files = filesToAdd(revision, repo);
    if (files.isEmpty()) return stash.isEmpty() ? std::nullopt : std::optional(stash);

    // Git makes a stash with chosen new files only by hand: its parents are HEAD, the index and the new files.
    const QString tree = (stash.isEmpty() ? "HEAD" : stash) + "^{tree}";
    const QString index = stash.isEmpty() ? commitTree(tree, {"HEAD"}, repo) : stash + "^2";
    return commitTree(tree, {"HEAD", index, commitTree(treeOfFiles(files, {}, repo), {}, repo)}, repo);
}

QString stashOfFiles(const QStringList& paths, const Location& repo) {
    return commitTree(treeOfFiles(paths, "HEAD", repo), {"HEAD", commitTree("HEAD^{tree}", {"HEAD"}, repo)}, repo);
}

}  // namespace qorv::Git
