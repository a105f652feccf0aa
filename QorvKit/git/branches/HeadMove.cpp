#include "git/branches/HeadMove.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/branches/AssumedFiles.h"
#include "git/branches/History.h"
#include "git/branches/OwnEdits.h"
#include "git/branches/Snapshot.h"
#include "git/branches/StagedAgain.h"
#include "git/branches/Stash.h"
#include "git/branches/UnknownFiles.h"
#include "git/committing/AnnouncedFiles.h"
#include "git/committing/IndexEntries.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

// A failure names the snapshot: on a full disk, a hard reset may have got half-way.
HeadMove resetTo(const QString& commit, ResetMode mode, const std::optional<QString>& snapshot, const Location& repo) {
    static const QStringList options = {"--soft", "--mixed", "--hard", "--keep"};
    std::optional<StagedAgain> staged;
    if (mode == ResetMode::keep) {
        staged.emplace(repo);
        refuseLossByMoving(commit, repo);
        WorkingTree::refreshIndex(repo);
    }
    // Should the program end now, `git reflog` still tells where the changes are.
    Environment environment;
    if (snapshot) environment["GIT_REFLOG_ACTION"] = fill("reset: moving to %1, local changes in %2", commit, *snapshot);
    try {
        // A submodule stays as it is: no snapshot has what was edited inside.
        return moveHead({"reset", "--quiet", "--no-recurse-submodules", options[int(mode)], commit, "--"}, repo, environment);
    } catch (Error& error) {
        const QString kept = say("\nYour local changes are kept: git stash apply %1",
                                 "\n你的本地改动仍然保留着：git stash apply %1");
        if (snapshot) error.text += fill(kept, *snapshot);
        throw;
    }
}

// Whatever is not as in both commits. A tree would not tell which files are not checked out, and the
// next commit would delete them.
WorkingTree::IndexEntryMap indexBeforeReset(const QString& to, const Location& repo) {
    const QStringList staged = WorkingTree::stagedChanges(headCommit(repo), repo).keys();
    return WorkingTree::indexState(staged + WorkingTree::stagedChanges(to, repo).keys(), repo);
}

}  // namespace

HeadMove moveHead(const QStringList& command, const Location& repo, const Environment& environment) {
    HeadMove move{.branch = currentBranch(repo), .before = headCommit(repo)};
    const Shield shield;
    runData(command, repo, {.environment = environment});
    move.after = headCommit(repo);
    return move;
}

HeadMove reset(const QString& to, ResetMode mode, const Location& repo) {
    checkRevisions({to});
    std::optional<AssumedAside> assumed;
    std::optional<AnnouncedAside> aside;
    if (mode == ResetMode::hard) {
        assumed.emplace(repo);
        aside.emplace(repo);
    }
    const auto snapshot = mode == ResetMode::hard ? snapshotBeforeReset(to, repo) : std::nullopt;
    const auto index = mode == ResetMode::mixed ? indexBeforeReset(to, repo) : WorkingTree::IndexEntryMap();
    HeadMove move = resetTo(to, mode, snapshot, repo);
    move.index = index;
    move.mode = mode;
    move.snapshot = snapshot;
    move.wentToPushed = isPushed(move.after, repo);
    return move;
}

// They may be in the very files that change.
static void bringChangesAlong(const std::function<void()>& step, const Location& repo) {
    const StagedAgain staged(repo);
    const auto aside = stash(QString(asideMark) + "before going back", false, repo);
    const auto bringThem = [&] {
        if (aside) applyStash(*aside, true, repo);
    };
    try {
        step();
    } catch (const Error&) {
        quietly(bringThem);
        throw;
    }
    try {
        bringThem();
    } catch (const Error&) {
        const QString clash =
            say("The branch is back, but some of your local changes clash with it. They are in git's stash: “%1”.",
                "分支已恢复，但你的部分本地改动与它冲突，它们保存在贮藏里：“%1”。");
        throw WorkingTree::Failure{{fill(clash, aside->shortMessage())}};
    }
}

void undo(const HeadMove& move, const Location& repo) {
    if (currentBranch(repo) != move.branch || WorkingTree::head(repo) != move.after)
        throw WorkingTree::Failure{{say("HEAD has moved since, so it was left alone.", "之后 HEAD 又变了，所以没有撤销。")}};
    // What only went back in history takes nothing from anybody when it comes forward again.
    if (!move.wentToPushed && !isAncestor(move.after, move.before, repo) && isPushed(move.after, repo)) {
        throw WorkingTree::Failure{
            {say("The new commits have been pushed since, so it was left alone.", "新的提交已经推送到远程，所以没有撤销。")}};
    }
    const Shield shield;
    const AssumedAside assumed(repo);
    std::optional<AnnouncedAside> aside;
    if (move.mode == ResetMode::hard) aside.emplace(repo);
    const ResetMode mode = move.mode == ResetMode::hard ? ResetMode::keep : move.mode;
    const auto goBack = [&] { resetTo(move.before, mode, move.snapshot, repo); };
    move.broughtChanges ? bringChangesAlong(goBack, repo) : goBack();
    // One that has moved on since stays where it is.
    for (const HeadMove::Other& other : move.others)
        quietly([&] { runData({"update-ref", "refs/heads/" + other.branch, other.before, other.after}, repo); });
    if (!move.index.isEmpty()) {
        WorkingTree::writeIndexEntries(move.index, repo);
        WorkingTree::refreshIndex(repo);
    }
    if (!move.snapshot) return;
    try {
        bringBack(*move.snapshot, repo);
    } catch (const Error&) {
        const QString clash = say("The branch is back, but the local changes the reset threw away clash with yours. "
                                  "They are kept: git stash apply %1",
                                  "分支已恢复，但重置时丢弃的本地改动与你现在的改动冲突。它们仍然保留着：git stash apply %1");
        throw WorkingTree::Failure{{fill(clash, *move.snapshot)}};
    }
}

}  // namespace qorv::Git
