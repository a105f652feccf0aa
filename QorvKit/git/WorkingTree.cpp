#include "git/WorkingTree.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/paths.h"

namespace qorv::WorkingTree {

void git(const QStringList& arguments, const QStringList& paths, const Environment& environment, const Location& repo) {
    for (const QStringList& batch : Git::batches(paths))
        Git::runData(QStringList{Git::literalPathspecs} + arguments + QStringList{"--"} + batch, repo, {.environment = environment});
}

std::optional<QString> head(const Location& repo) {
    const QString hash = Git::run({"rev-parse", "--verify", "--quiet", "HEAD"}, repo, {.okStatuses = {0, 1}}).trimmed();
    if (!hash.isEmpty()) return hash;
    // The same answer comes for a branch whose file a power failure has emptied. Only a new branch has a name all the same.
    Git::runData({"symbolic-ref", "HEAD"}, repo);
    return {};
}

QSet<QString> knownPaths(const QStringList& paths, const Location& repo) {
    QSet<QString> listed;
    for (const QStringList& batch : Git::batches(paths)) {
        const QStringList arguments = {Git::literalPathspecs, "ls-files", "-z", "--cached", "--others", "--"};
        const QByteArray output = Git::runData(arguments + batch, repo);
        for (const QByteArrayView record : Git::records(output)) {
            // Folders above that are there already have theirs there too.
            for (QString path = pathFromBytes(record); !path.isEmpty() && !listed.contains(path); path = parentPath(path)) listed.insert(path);
        }
    }
    QSet<QString> known;
    for (const QString& path : paths)
        if (listed.contains(path.endsWith('/') ? path.chopped(1) : path)) known.insert(path);
    return known;
}

QSet<QString> stagedDeletions(const Location& repo) {
    const QByteArray output = Git::runData({"diff", "--cached", "--name-only", "--diff-filter=D", "--no-renames", "-z"}, repo);
    QSet<QString> paths;
    for (const QByteArrayView path : Git::records(output)) paths.insert(pathFromBytes(path));
    return paths;
}

}  // namespace qorv::WorkingTree
