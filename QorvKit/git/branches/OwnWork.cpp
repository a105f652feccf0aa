/*
 * Carries the user's changes past a step that abandons a stopped operation. Changed files are
 * sorted into staged, edited and corrected ones by comparing the index and the disk with what the
 * operation's commit changes. The staged ones are unstaged, and copies go into the list of stashes
 * before the step runs, for the step may overwrite the files. Afterwards a file comes back from
 * its stash where the step has left it as the index has it.
 */
#include "git/branches/OwnWork.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/WorkingTree.h"
#include "git/branches/Snapshot.h"
#include "git/branches/Stash.h"
#include "git/committing/IndexEntries.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

using WorkingTree::IndexEntryMap;

// What the operation takes in.
struct Taken {
    QSet<QString> paths, versions;                 // "100644,<object>"
};

const char* headOf(RepoOperation operation) {
    switch (operation) {
        case RepoOperation::merge: return "MERGE_HEAD";
        case RepoOperation::rebase: return "REBASE_HEAD";
        case RepoOperation::cherryPick: return "CHERRY_PICK_HEAD";
        case RepoOperation::revert: break;
    }
    return "REVERT_HEAD";
}

Taken takenBy(RepoOperation operation, const Location& repo) {
    const auto commit = resolveCommit(headOf(operation), repo);
    // Without this ref nothing counts as taken, so the changes found are treated as the user's.
    if (!commit) return {};
    // Exit status 1 means that the histories share no commit. The base is empty then, as for a
    // first commit without a parent, and the comparison starts from the empty tree, so that all
    // files of the commit count as taken.
    const QString base = operation == RepoOperation::merge ? run({"merge-base", "HEAD", *commit}, repo, {.okStatuses = {0, 1}}).trimmed()
                                                           : resolveCommit(*commit + '^', repo).value_or(QString());
    const QString from = base.isEmpty() ? emptyTree(*commit) : base;
    Taken taken;
    for (const auto& [path, change] : WorkingTree::changesBetween(from, *commit, repo).asKeyValueRange()) {
        taken.paths.insert(path);
        for (const auto& version : {change.from, change.to})
            if (version) taken.versions.insert(*version);
    }
    // Where HEAD has renamed a file, its changes arrive under the new name.
    const QByteArray renames = runData({"diff", "--name-status", "--find-renames", "--diff-filter=R", "-z", from, "HEAD", "--"}, repo);
    // With -z a rename is three records: "R100", "a.txt", "b.txt". If the operation changes a.txt,
    // b.txt is taken as well.
    const auto parts = records(renames);
    for (size_t i = 0; i + 2 < parts.size(); i += 3)
        if (taken.paths.contains(pathFromBytes(parts[i + 1]))) taken.paths.insert(pathFromBytes(parts[i + 2]));
    return taken;
}

struct OwnWork {
    QStringList staged, edited;                    // the latter may be staged, too
    QStringList corrected;                         // files of the operation, since they were staged
};

OwnWork ownWork(RepoOperation operation, const Location& repo) {
    const auto staged = WorkingTree::stagedChanges("HEAD", repo);
    const QSet<QString> unstaged = WorkingTree::unstagedChanges(repo);
    if (staged.isEmpty() && unstaged.isEmpty()) return {};
    const Taken taken = takenBy(operation, repo);
    OwnWork own;
    for (const auto& [path, change] : staged.asKeyValueRange()) {
        // A staged file with the same mode and object as a version from the operation counts as
        // taken, even under an unrelated path. If it was edited on the disk since, the path alone
        // decides.
        const bool isTaken = taken.paths.contains(path) || (!unstaged.contains(path) && taken.versions.contains(change.to.value_or(QString())));
        if (change.to && !isTaken) own.staged.append(path);
    }
    QStringList edited = own.staged;
    for (const QString& path : unstaged)
        if (!staged.contains(path) && !taken.paths.contains(path)) edited.append(path);
    for (const auto& [path, entry] : WorkingTree::indexEntries(edited, repo).asKeyValueRange())
        if (entry && !entry->startsWith("160000,")) own.edited.append(path);         // a submodule keeps its own
    // What remains are edits in files that count as the operation's; an index entry shows that
    // their conflict is settled.
    QStringList others = unstaged.values();
    others.removeIf([&](const QString& path) { return edited.contains(path); });
    for (const auto& [path, entry] : WorkingTree::indexEntries(others, repo).asKeyValueRange())
        if (entry && !entry->startsWith("160000,")) own.corrected.append(path);      // none: still in conflict
    return own;
}

// Writes the files as the stash has them, where the step has left what was there before. Answers whether those were all.
bool putBack(const IndexEntryMap& before, const QString& stash, const Location& repo) {
    const IndexEntryMap now = WorkingTree::indexEntries(before.keys(), repo);
    const QSet<QString> edited = WorkingTree::unstagedChanges(repo);
    QStringList untouched;
    // An unchanged index entry and no edit on the disk mean that the file is as staged, so writing
    // over it loses nothing. Other files are left alone, and the answer is false.
    for (const auto& [path, entry] : before.asKeyValueRange())
        if (now[path] == entry && !edited.contains(path)) untouched.append(path);
    if (!untouched.isEmpty()) {
        runData({literalPathspecs, "restore", "--worktree", "--source=" + stash, "--pathspec-from-file=-", "--pathspec-file-nul"}, repo,
                {.input = WorkingTree::joined(untouched)});
    }
    return untouched.size() == before.size();
}

}  // namespace

static void keepingUntouchedWork(RepoOperation operation, const OwnWork& own, const std::function<void()>& step, const Location& repo) {
    // Must come before the entries are read, since putBack compares with the index as it is after
    // unstaging.
    if (!own.staged.isEmpty()) WorkingTree::resetIndex(own.staged, repo);
    // New files are unknown to Git again, and stay.
    IndexEntryMap edited = WorkingTree::indexEntries(own.edited, repo);
    edited.removeIf([](const auto& entry) { return !entry.value(); });
    if (operation != RepoOperation::rebase || edited.isEmpty()) return step();

    const StashEntry aside{.hash = stashOfFiles(edited.keys(), repo), .message = fill("Changes beside a %1", gitCommand(operation))};
    storeStash(aside, repo);
    const QString kept = fill(say("Some of your own changes clash with it. They are in git's stash: “%1”.", "你自己的部分改动与它冲突，它们保存在贮藏里：“%1”。"),
                              aside.message);
    try {
        step();
    } catch (Error& error) {
        // A failed step may have reset files already, so they are put back here too. If some
        // cannot be, the stash stays and the error names it.
        if (putBack(edited, aside.hash, repo)) dropStash(aside, repo);
        else error.text += '\n' + kept;
        throw;
    }
    if (!putBack(edited, aside.hash, repo)) throw WorkingTree::Failure{{kept}};
    dropStash(aside, repo);
}

std::optional<QString> keepingOwnWork(RepoOperation operation, const std::function<void()>& step, const Location& repo) {
    const OwnWork own = ownWork(operation, repo);
    if (own.corrected.isEmpty()) {
        keepingUntouchedWork(operation, own, step, repo);
        return {};
    }
    const StashEntry corrections{.hash = stashOfFiles(own.corrected, repo), .message = fill("Corrections made during a %1", gitCommand(operation))};
    const IndexEntryMap settled = WorkingTree::indexEntries(own.corrected, repo);
    // Stored before the files are overwritten from the index, which takes the corrections off the
    // disk.
    storeStash(corrections, repo);
    WorkingTree::writeFilesFromIndex(own.corrected, repo);               // else Git refuses to abort a merge
    try {
        keepingUntouchedWork(operation, own, step, repo);
    } catch (const Error&) {
        // After a failure the corrections go back if all these files are still as settled;
        // otherwise the stash remains.
        if (putBack(settled, corrections.hash, repo)) dropStash(corrections, repo);
        throw;
    }
    // After success the stash stays in the list, and the caller gets its message to find it by.
    return corrections.message;
}

}  // namespace qorv::Git
