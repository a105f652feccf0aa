#include "git/branches/HalfCheckout.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/Said.h"
#include "git/WorkingTree.h"
#include "git/branches/History.h"
#include "git/branches/Stash.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/IndexEntries.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

namespace {

bool cameHalfWay(const Failure& failure) { return says(failure.text, Said::fileNotWritten); }

// Whatever differs between both commits was unchanged, or missing, before Git began to write.
void putFilesBack(const QString& target, const Location& repo) {
    const auto paths = [&](const char* filter) {
        return namesIn(runData({"diff", "--name-only", "--no-renames", "-z", filter, "HEAD", target, "--"}, repo));
    };
    removeUnknown(paths("--diff-filter=A"), repo);
    QStringList changed = paths("--diff-filter=a");
    const QSet<QString> written = WorkingTree::unstagedChanges(repo);
    changed.removeIf([&](const QString& path) { return !written.contains(path); });
    WorkingTree::writeFilesFromIndex(changed, repo);
}

void bringAutostashBack(const Location& repo) {
    const QList<StashEntry> before = stashes(repo);
    runData({"merge", "--quit"}, repo);            // puts it into the list
    const QList<StashEntry> after = stashes(repo);
    if (after.size() > before.size()) applyStash(after.first(), true, repo);
}

}  // namespace

void switchWhole(const QString& target, const std::function<void()>& step, const Location& repo) {
    try {
        step();
    } catch (const Failure& failure) {
        const Shield shield;
        if (cameHalfWay(failure)) quietly([&] { putFilesBack(target, repo); });
        throw;
    }
}

void mergeWhole(const QString& target, bool isAside, const std::function<void()>& step, const Location& repo) {
    try {
        step();
    } catch (const Failure& failure) {
        const Shield shield;
        if (!cameHalfWay(failure) || resolveCommit("MERGE_HEAD", repo)) throw;
        // Where both sides have commits, a file that differs may hold changes that were allowed to stay.
        if (isAside || isAncestor("HEAD", target, repo)) quietly([&] { putFilesBack(target, repo); });
        if (isAside) quietly([&] { bringAutostashBack(repo); });
        throw;
    }
}

void rebaseWhole(const QString& onto, const std::function<void()>& step, const Location& repo) {
    try {
        step();
    } catch (const Failure& failure) {
        const Shield shield;
        if (cameHalfWay(failure) && currentBranch(repo)) {     // it has not even begun to replay
            quietly([&] { putFilesBack(onto, repo); });
            quietly([&] { runData({"rebase", "--abort"}, repo); });
        }
        throw;
    }
}

}  // namespace qorv::Git
