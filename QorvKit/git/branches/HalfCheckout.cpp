#include "git/branches/HalfCheckout.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/Said.h"
#include "git/WorkingTree.h"
#include "git/branches/History.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/IndexEntries.h"
#include "git/rewriting/JoinedVersions.h"
#include "git/rewriting/Snapshot.h"
#include "git/stashes/Stash.h"
#include "git/status/RebaseStop.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/helpers.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <chrono>

namespace qorv::Git {

namespace {

bool wereHelpersStopped() {
    const auto helpers = process::HelperScope::current();
    return helpers && helpers->wereInterrupted();
}

// Whether Git gave up while it wrote files. A filter that was stopped leaves no words by which that could be told, so then the
// times of the files decide, which a host doesn't tell exactly enough.
bool cameHalfWay(const Failure& failure, const Location& repo) {
    return (!repo.isRemote() && wereHelpersStopped()) || says(failure, Said::fileNotWritten);
}

[[noreturn]] void failWhole(Failure failure) {
    if (wereHelpersStopped()) failure.code = stoppedByUser;
    throw failure;
}

// As the file system tells the time, whose clock may be some milliseconds behind.
qint64 now() {
    using namespace std::chrono;
    return nanoseconds(system_clock::now().time_since_epoch() - 20ms).count();
}

bool isOlder(const QString& path, qint64 began, const Location& repo) {
    const auto file = repo.isRemote() ? std::nullopt : files::info(repo.child(path).path());
    return file && file->changed < began;
}

// Brings back what Git has written of the other commit. Before it began, all files that differ between the commits were unchanged
// or missing, so what is newer was written by Git, and what is older by the user. Answers with what is to be told of files for
// which their filter fails in this version too: the next commit would delete them.
QString putFilesBack(const QString& target, qint64 began, const Location& repo) {
    const auto isOlder = [&](const QString& path) { return Git::isOlder(path, began, repo); };
    const auto paths = [&](const char* filter) {
        return namesIn(runData({"diff", "--name-only", "--no-renames", "-z", filter, "HEAD", target, "--"}, repo));
    };
    QStringList added = paths("--diff-filter=A");
    added.removeIf(isOlder);
    removeUnknown(added, repo);
    QStringList changed = paths("--diff-filter=a");
    const QSet<QString> written = WorkingTree::unstagedChanges(repo);
    changed.removeIf([&](const QString& path) { return !written.contains(path) || isOlder(path); });
    quietly([&] { WorkingTree::writeFilesFromIndex(changed, repo); });
    if (repo.isRemote()) return {};
    changed.removeIf([&](const QString& path) { return files::info(repo.child(path).path()).has_value(); });
    if (changed.isEmpty()) return {};
    return '\n' + fill(say("Not brought back, and listed as deleted: %1", "没有恢复，在列表里显示为已删除：%1"),
                       shownPath(changed.join(QStringLiteral(", "))));
}

void bringAutostashBack(const QString& command, const Location& repo) {
    const QList<StashEntry> before = quietly([&] { return stashes(repo); });
    runData({command, "--quit"}, repo);            // puts the autostash into the list of stashes
    const QList<StashEntry> after = stashes(repo);
    if (after.size() > before.size()) applyStash(after.first(), true, repo);
}

// With `rebase.backend=apply` there is nothing yet that Git could abort, and it forgets the changes that it has put aside.
void endUnbegunRebase(const Location& repo) {
    try {
        runData({"rebase", "--abort"}, repo);
    } catch (const Failure&) {
        quietly([&] { bringAutostashBack("rebase", repo); });
    }
}

}  // namespace

void switchWhole(const QString& target, const std::function<void()>& step, const Location& repo) {
    const qint64 began = now();
    try {
        step();
    } catch (Failure& failure) {
        const Shield shield;
        if (cameHalfWay(failure, repo)) failure.text += quietly([&] { return putFilesBack(target, began, repo); });
        failWhole(failure);
    }
}

void mergeWhole(const QString& target, bool isAside, const std::function<void()>& step, const Location& repo) {
    const qint64 began = now();
    try {
        step();
    } catch (Failure& failure) {
        const Shield shield;
        if (!cameHalfWay(failure, repo) || resolveCommit("MERGE_HEAD", repo)) throw;
        // Unless the branch only moves forward, files that differ may hold local changes: Git lets them stay there.
        if (isAside || isAncestor("HEAD", target, repo))
            failure.text += quietly([&] { return putFilesBack(target, began, repo); });
        if (isAside) quietly([&] { bringAutostashBack("merge", repo); });
        failWhole(failure);
    }
}

void resetWhole(const QString& target, const std::optional<QString>& edits, const std::function<void()>& step,
                const Location& repo) {
    const qint64 began = now();
    try {
        step();
    } catch (const Failure& failure) {
        const Shield shield;
        if (!cameHalfWay(failure, repo)) throw;
        quietly([&] { putFilesBack(target, began, repo); });     // what is missing yet may come back with the edits
        quietly([&] {
            WorkingTree::IndexEntryMap lost = edits ? editsIn(*edits, repo).edited : WorkingTree::IndexEntryMap();
            lost.removeIf([&](const auto& version) { return isOlder(version.key(), began, repo); });
            writeVersions(lost, repo);
        });
        throw;
    }
}

void rebaseWhole(const QString& onto, const std::function<void()>& step, const Location& repo) {
    const qint64 began = now();
    try {
        step();
    } catch (Failure& failure) {
        const Shield shield;
        if (!currentBranch(repo)) {                // it has left the branch, and is replaying commits
            quietly([&] { clearHalfApplied(repo); });
            throw;
        }
        if (cameHalfWay(failure, repo)) failure.text += quietly([&] { return putFilesBack(onto, began, repo); });
        endUnbegunRebase(repo);
        failWhole(failure);
    }
}

void pickWhole(RepoOperation operation, const QString& first, const std::function<void()>& step, const Location& repo) {
    try {
        step();
    } catch (const Failure& failure) {
        const Shield shield;
        if (!cameHalfWay(failure, repo)) throw;
        quietly([&] {
            const auto stop = rebaseStop(repo);
            const QString commit = stop ? stop->commit : first, parent = commit + '^';
            operation == RepoOperation::revert ? clearHalf(commit, parent, repo) : clearHalf(parent, commit, repo);
        });
        throw;
    }
}

}  // namespace qorv::Git
