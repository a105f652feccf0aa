#include "git/rewriting/HeadMove.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/WorkingTree.h"
#include "git/branches/AssumedFiles.h"
#include "git/branches/HalfCheckout.h"
#include "git/branches/History.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/AnnouncedFiles.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/UneditedFiles.h"
#include "git/conflicts/OwnLines.h"
#include "git/rewriting/JoinedVersions.h"
#include "git/rewriting/Snapshot.h"
#include "git/stashes/OwnEdits.h"
#include "git/stashes/StagedAgain.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

using WorkingTree::IndexEntryMap;

StashEntry listed(const QString& hash, const Location& repo) {
    return listStash(hash, "Earlier local changes", repo);
}

void resetTo(const QString& commit, ResetMode mode, const Location& repo, const Environment& environment = {}) {
    static const QStringList options = {"--soft", "--mixed", "--hard", "--keep"};
    std::optional<StagedAgain> staged;
    if (mode == ResetMode::keep) {
        staged.emplace(repo);
        refuseLossByMoving(commit, repo);
        WorkingTree::acceptUneditedFiles(repo, WorkingTree::changesBetween("HEAD", commit, repo).keys());
    }
    // A submodule stays as it is: no snapshot has what was edited inside.
    const QStringList command = {"reset", "--quiet", "--no-recurse-submodules", options[int(mode)], commit, "--"};
    runData(command, repo, {.environment = environment});
}

// The index entries that the reset changes. A tree could not hold their marks: files that were not checked out would count as
// deleted in the next commit.
IndexEntryMap indexBeforeReset(const QString& to, const Location& repo) {
    const QStringList staged = WorkingTree::stagedChanges(headCommit(repo), repo).keys();
    return WorkingTree::indexState(staged + WorkingTree::stagedChanges(to, repo).keys(), repo);
}

bool areInPlace(const EditedFiles& edits, const Location& repo) {
    const QStringList paths = edits.base.keys();
    return versionsOnDisk(paths, repo) == edits.edited && WorkingTree::indexEntries(paths, repo) == edits.staged;
}

}  // namespace

HeadMove moveHead(const QStringList& command, const Location& repo, const Environment& environment) {
    HeadMove move{.branch = currentBranch(repo), .before = headCommit(repo)};
    const Shield shield;
    runData(command, repo, {.environment = environment});
    move.after = headCommit(repo);
    return move;
}

void noteEnd(HeadMove& move, const StashesBefore& before, const Location& repo) {
    move.after = resolveCommit("HEAD", repo).value_or(QString());
    move.wentToPushed = !move.after.isEmpty() && isPushed(move.after, repo);
    move.left = before.left();
    move.broughtChanges = move.snapshot && (!move.left.stash || !move.left.unmerged.isEmpty());
    if (move.snapshot) move.spare = spareStash(*move.snapshot, repo);
}

HeadMove reset(const QString& to, ResetMode mode, const Location& repo) {
    checkRevisions({to});
    const Shield shield;
    std::optional<AssumedAside> assumed;
    std::optional<AnnouncedAside> aside;
    HeadMove move{.branch = currentBranch(repo), .before = headCommit(repo), .mode = mode};
    if (mode == ResetMode::mixed) move.index.before = indexBeforeReset(to, repo);
    Environment environment;
    if (mode == ResetMode::hard) {
        assumed.emplace(repo);
        aside.emplace(repo);
        WorkingTree::acceptUneditedFiles(repo);
        move.snapshot = snapshotBeforeReset(to, repo);
        // Should the program end now, `git reflog` still tells where the changes are.
        if (move.snapshot)
            environment["GIT_REFLOG_ACTION"] = fill("reset: moving to %1, local changes in %2", to, *move.snapshot);
    }
    try {
        const auto step = [&] { resetTo(to, mode, repo, environment); };
        mode == ResetMode::hard ? resetWhole(to, move.snapshot, step, repo) : step();
    } catch (Error& error) {
        if (move.snapshot && !quietly([&] { return areInPlace(editsIn(*move.snapshot, repo), repo); }))
            quietly([&] { error.text += '\n' + alsoInStash(listed(*move.snapshot, repo)); });
        throw;
    }
    move.after = headCommit(repo);
    move.wentToPushed = isPushed(move.after, repo);
    move.index.after = WorkingTree::indexState(move.index.before.keys(), repo);
    if (move.snapshot) move.spare = spareStash(*move.snapshot, repo);
    return move;
}

void keepNewFiles(HeadMove& reset, const Location& repo) {
    const Shield shield;
    IndexEntryMap kept;
    QStringList added;
    for (const auto& [path, before] : reset.index.before.asKeyValueRange()) {
        if (WorkingTree::isSkipped(before)) kept.insert(path, before);
        else if (before && !reset.index.after[path]) added.append(path);
    }
    for (QString path : unknownAmong(added, repo)) {
        if (path.endsWith('/')) path.chop(1);      // a submodule
        kept.insert(path, reset.index.before[path]);
    }
    if (kept.isEmpty()) return;
    WorkingTree::writeIndexEntries(kept, repo);
    reset.index.after.insert(kept);
    WorkingTree::refreshIndex(repo);
}

// ---------------------------------------------------------------------------------------------------- Back

namespace {

void refuseWhatCameSince(const HeadMove& move, const Location& repo) {
    const auto head = WorkingTree::head(repo);     // first, since it tells of a host that cannot be reached
    if (head != move.after || currentBranch(repo) != move.branch)
        throw WorkingTree::Failure{{say("HEAD has moved since, so it was left alone.", "之后 HEAD 又变了，所以没有撤销。")}};
    // Where the move only went back, it brought no new commits that could have been pushed.
    if (!move.wentToPushed && !isAncestor(move.after, move.before, repo) && isPushed(move.after, repo)) {
        throw WorkingTree::Failure{
            {say("The new commits have been pushed since, so it was left alone.", "新的提交已经推送到远程，所以没有撤销。")}};
    }
}

// Leaves the files alone, and what was staged since.
void takeIndexBack(const HeadMove& move, const Location& repo) {
    resetTo(move.before, ResetMode::soft, repo);
    const IndexEntryMap now = WorkingTree::indexState(move.index.before.keys(), repo);
    IndexEntryMap again = move.index.before;
    again.removeIf([&](const auto& entry) { return now[entry.key()] != move.index.after[entry.key()]; });
    WorkingTree::writeIndexEntries(again, repo);
    WorkingTree::refreshIndex(repo);
}

// What the files are to be after the undo: the local changes of the snapshot, joined with what was edited in the same files
// since.
struct EarlierEdits {
    EditedFiles all = {}, returning = {};
    QStringList clashing = {};                     // in these files the newer edits stay

    bool areUnchanged() const { return clashing.isEmpty() && all.edited == returning.edited && all.staged == returning.staged; }
};

// What Git has made of the earlier edits when it joined them with the new commits. It also finds them in files that these have
// renamed.
IndexEntryMap joinedByGit(const QString& edits, const HeadMove& move, const EditedFiles& all, const Location& repo) {
    const auto commit = [&](const QString& tree, const QStringList& parent) {
        return run(QStringList{"commit-tree", "-m", "Joining"} + parent + QStringList(tree + "^{tree}"), repo,
                   {.environment = ourselves}).trimmed();
    };
    const QString base = commit(move.before, {});
    const QStringList sides = {commit(move.after, {"-p", base}), commit(edits, {"-p", base})};
    const QString merged = run(QStringList{"merge-tree", "--write-tree", "--no-messages"} + sides, repo, {.okStatuses = {0, 1}});
    return versionsIn(merged.section('\n', 0, 0), all.base.keys(), repo);
}

EarlierEdits earlierEdits(const HeadMove& move, const Location& repo) {
    if (!move.snapshot) return {};
    EarlierEdits earlier{.all = editsIn(*move.snapshot, repo)};
    const EditedFiles& all = earlier.all;
    const QStringList paths = all.base.keys(), unmerged = unmergedFiles(repo);
    const IndexEntryMap after = versionsIn(move.after, paths, repo);
    const auto join = [&](const QString& commit, const IndexEntryMap& edits, const IndexEntryMap& now) {
        IndexEntryMap moved = after;
        try {
            if (move.broughtChanges) moved = joinedByGit(commit, move, all, repo);
        } catch (const Error&) {                   // `merge-tree` is only there from Git 2.38 on
            moved = joinVersions(all.base, after, edits, repo).versions;
        }
        return joinVersions(moved, edits, now, repo).versions;
    };
    const IndexEntryMap onDisk = versionsOnDisk(paths, repo), index = WorkingTree::indexEntries(paths, repo);
    const IndexEntryMap edited = join(*move.snapshot, all.edited, onDisk);
    IndexEntryMap staged = join(*move.snapshot + "^2", all.staged, index);
    // When some edits clash as they come back, Git stages all others. Nobody else has staged these.
    if (!move.left.unmerged.isEmpty())
        for (const QString& path : paths)
            if (index[path] == onDisk[path]) staged[path] = all.staged[path];
    for (const QString& path : paths) {
        // it clashed when the edits came back, and is not settled: they come back as they were
        const bool isUnmerged = unmerged.contains(path);
        if (!isUnmerged && (!edited.contains(path) || !staged.contains(path))) {
            earlier.clashing.append(path);
            continue;
        }
        earlier.returning.base.insert(path, all.base[path]);
        earlier.returning.staged.insert(path, isUnmerged ? all.staged[path] : staged[path]);
        earlier.returning.edited.insert(path, isUnmerged ? all.edited[path] : edited[path]);
    }
    return earlier;
}

// Writes them into the files, once the branch is back. What clashes there stays in the list of stashes.
void bringBack(const EarlierEdits& earlier, const HeadMove& move, const Location& repo) {
    if (!earlier.clashing.isEmpty()) listed(stashOf(some(earlier.all, earlier.clashing), repo), repo);
    if (earlier.returning.base.isEmpty()) return;
    const StashEntry entry = listed(earlier.areUnchanged() ? *move.snapshot : stashOf(earlier.returning, repo), repo);
    try {
        applyStash(entry, true, repo);
    } catch (const Error&) {
        quietly([&] { bringBackWhatFits(entry, repo); });
        return;
    }
    IndexEntryMap unknown;                         // new files that nobody had added
    for (const auto& [path, version] : earlier.returning.staged.asKeyValueRange())
        if (!version && !earlier.returning.base[path]) unknown.insert(path, std::nullopt);
    WorkingTree::writeIndexEntries(unknown, repo);
}

bool areInTheWay(const QList<FileChange>& edits, const HeadMove& move, const Location& repo) {
    const auto changed = WorkingTree::changesBetween(move.after, move.before, repo);
    return std::ranges::any_of(edits, [&](const FileChange& edit) { return changed.contains(edit.path); });
}

void takeFilesBack(const HeadMove& move, const Location& repo) {
    const AssumedAside assumed(repo);
    const AnnouncedAside announced(repo);
    WorkingTree::acceptUneditedFiles(repo, WorkingTree::changesBetween(move.after, move.before, repo).keys());
    const EarlierEdits earlier = earlierEdits(move, repo);
    QList<FileChange> beside, replaced;
    for (const FileChange& edit : ownEdits(repo)) (earlier.returning.base.contains(edit.path) ? replaced : beside).append(edit);
    for (const QString& path : unmergedFiles(repo)) {
        if (!earlier.returning.base.contains(path))
            throw WorkingTree::Failure{{say("Resolve the conflicts first.", "请先解决冲突。")}};
        replaced.append({.path = path, .kind = FileChange::Kind::conflicted, .stage = FileChange::Stage::staged});
    }
    if (!areInTheWay(beside, move, repo)) beside.clear();

    const OwnLines ownLines(repo);
    const QString message = "before going back";
    std::optional<Aside> aside;
    std::optional<Error> refusal;
    try {
        if (!replaced.isEmpty()) aside = putAside(replaced, asideMark + message, repo);
        const auto step = [&] {
            resetTo(move.before, ResetMode::keep, repo);
            quietly([&] { bringBack(earlier, move, repo); });
        };
        refusal = carryEdits(beside, message, step, repo).refusal;
    } catch (const Error& error) {
        refusal = error;
    }
    if (refusal) {
        if (aside) bringBack(*aside, repo);
        throw *refusal;
    }
    if (aside) {
        aside->record.discard();
        dropStash(aside->copy, repo);
    }
}

// Drops the stash that the move has left in the list, if all that it holds is in the files again.
void dropWhatIsBack(const HeadMove& move, const Location& repo) {
    if (!move.left.stash || !move.snapshot) return;
    const EditedFiles left = editsIn(move.left.stash->hash, repo), all = editsIn(*move.snapshot, repo);
    for (const auto& [path, version] : left.edited.asKeyValueRange())
        if (!all.base.contains(path) || (version != all.edited[path] && version != all.staged[path])) return;
    dropStash(*move.left.stash, repo);
}

}  // namespace

LeftEdits undo(const HeadMove& move, const Location& repo) {
    refuseWhatCameSince(move, repo);
    const Shield shield;
    giveBack(move.spare, repo);
    const StashesBefore before(repo);
    const bool isOfIndex = move.mode == ResetMode::soft || move.mode == ResetMode::mixed;
    isOfIndex ? takeIndexBack(move, repo) : takeFilesBack(move, repo);
    // `update-ref` leaves a branch alone that has moved on since.
    for (const HeadMove::Other& other : move.others)
        quietly([&] { runData({"update-ref", "refs/heads/" + other.branch, other.before, other.after}, repo); });
    const LeftEdits left = before.left();
    if (!left.stash) quietly([&] { dropWhatIsBack(move, repo); });
    return left;
}

}  // namespace qorv::Git
