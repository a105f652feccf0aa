/*
 * Runs Git on lists of paths, and tells which files the index or the last commit has. Long lists
 * go out in batches, and paths are taken literally, so a star in a file name matches only itself.
 */
#include "git/WorkingTree.h"

#include "git/Fields.h"
#include "platform/files/paths.h"

namespace qorv::WorkingTree {

namespace {

// A set, because the index lists a file in conflict once for each of its stages. The order is
// lost.
QSet<QString> pathSet(const QByteArray& output) {
    QSet<QString> paths;
    for (const QByteArrayView path : Git::records(output)) paths.insert(pathFromBytes(path));
    return paths;
}

}  // namespace

// If a batch fails, those before it have already taken effect.
void git(const QStringList& arguments, const QStringList& paths, const Environment& environment, const Location& repo) {
    for (const QStringList& batch : Git::batches(paths))
        Git::runData(QStringList{Git::literalPathspecs} + arguments + QStringList{"--"} + batch, repo,
                     {.environment = environment});
}

std::optional<QString> head(const Location& repo) {
    // With `--verify --quiet`, Git ends with 1 and prints nothing when HEAD leads to no commit.
    const QString hash = Git::run({"rev-parse", "--verify", "--quiet", "HEAD"}, repo, {.okStatuses = {0, 1}}).trimmed();
    if (!hash.isEmpty()) return hash;
    // The same answer comes for a branch whose file a power failure has emptied. Only a new branch has a name all the same.
    Git::runData({"symbolic-ref", "HEAD"}, repo);
    return {};
}

QStringList trackedPaths(const QString& path, const Location& repo) {
    return pathSet(Git::runData({Git::literalPathspecs, "ls-files", "-z", "--cached", "--", path}, repo)).values();
}

QSet<QString> headPaths(const QStringList& paths, const Location& repo) {
    QSet<QString> found;
    const auto last = head(repo);
    if (!last) return found;
    for (const QStringList& batch : Git::batches(paths)) {
        // `-r` goes down into folders, so a folder among the paths yields its files.
        const QStringList arguments = {Git::literalPathspecs, "ls-tree", "-r", "-z", "--name-only", *last, "--"};
        found += pathSet(Git::runData(arguments + batch, repo));
    }
    return found;
}

}  // namespace qorv::WorkingTree
