#include "git/committing/Continuing.h"

#include "git/Repositories.h"
#include "git/WorkingTree.h"
#include "git/branches/AssumedFiles.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/Staging.h"
#include "git/stashes/StagedAgain.h"
#include "git/status/RebaseStop.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"

namespace qorv::WorkingTree {

namespace {

using Stage = FileChange::Stage;

// The changes that the commit leaves out. The index has all that it takes. `ticked`: none means whatever is staged.
QList<FileChange> editsBeside(const std::optional<QSet<QString>>& ticked, const Location& repo) {
    const QSet<QString> unstaged = unstagedChanges(repo);
    const IndexEntryMap state = indexState(unstaged.values(), repo);
    QList<FileChange> beside;
    for (FileChange edit : Git::ownEdits(repo)) {
        const bool isAnnounced = state.value(edit.path).value_or(QString()).endsWith(",N");
        const bool isCommitted = edit.stage == Stage::staged && !isAnnounced && (!ticked || ticked->contains(edit.path));
        if (isCommitted && !unstaged.contains(edit.path)) continue;
        if (isCommitted) edit.stage = Stage::unstaged;
        beside.append(edit);
    }
    return beside;
}

void continueRebase(const std::optional<QSet<QString>>& ticked, const Location& repo) {
    refreshIndex(repo);
    const auto step = [&] { Git::continueOperation(RepoOperation::rebase, repo); };
    const Git::Carried carried = Git::carryEdits(editsBeside(ticked, repo), "changes beside a rebase", step, repo);
    if (carried.refusal) throw *carried.refusal;
}

QStringList submodulesBeside(const QSet<QString>& ticked, const Location& repo) {
    QStringList paths;
    for (const auto& [path, change] : stagedChanges("HEAD", repo).asKeyValueRange())
        if (!ticked.contains(path) && change.to.value_or(QString()).startsWith("160000,")) paths.append(path);
    return paths;
}

}  // namespace

void continueWith(const std::optional<Ticked>& ticked, RepoOperation operation, const Location& repo) {
    const Shield shield;
    Git::clearHalfApplied(repo);
    const Git::StagedAgain staged = Git::StagedAgain::ofStopped(repo);
    const Git::AssumedUnchanged assumed(repo);
    const Ticked files = ticked.value_or(Ticked());
    QList<FileChange> changes = files.whole;
    for (const PartialFile& file : files.partial) changes.append(file.change);
    const QStringList paths = touchedPaths(changes);
    const auto directory = Git::gitDirectory(repo);
    const bool isPaused = directory && Git::underway(*directory).isPaused;
    // In the middle of a commit all that is staged belongs to it.
    const auto taken = ticked && isPaused ? std::optional(QSet<QString>(paths.begin(), paths.end())) : std::nullopt;
    // Submodules that are not ticked stay at their recorded commits.
    const QStringList submodules = taken ? submodulesBeside(*taken, repo) : QStringList();
    const IndexEntryMap before = indexState(paths + submodules, repo);
    const auto last = head(repo);
    const bool isRebase = operation == RepoOperation::rebase;
    // Between two commits nothing is committed: what is staged would go into the next one, or keep Git from applying it.
    const auto stop = Git::rebaseStop(repo);
    const bool takesNone = stop && stop->isBetweenCommits();
    try {
        if (!takesNone) addToMerge(files.whole, files.partial, isPaused ? versionsToCommit : versionsToMerge, repo);
        if (!submodules.isEmpty()) resetIndex(submodules, repo);
        if (isRebase) return continueRebase(takesNone ? QSet<QString>() : taken, repo);
        Git::continueOperation(operation, repo);
    } catch (const Error&) {
        // Brings the index back, since staged changes are lost if the operation is aborted. At the next conflict they are in a
        // commit already.
        if (head(repo) == last && Git::unmergedFiles(repo).isEmpty()) {
            quietly([&] { writeIndexEntries(before, repo); });
            quietly([&] { refreshIndex(repo); });
        }
        throw;
    }
}

}  // namespace qorv::WorkingTree
