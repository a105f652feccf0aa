/*
 * Merges another revision into the checked-out branch, or rebases the branch onto it. Both entry
 * points end in a run function that does the work through Activity and passes the outcome to
 * HeadMoves, as a move that can be undone or as a Failed with closures for trying again. A merge
 * starts at once, while a rebase first counts what it would do to pushed commits and to work in
 * merge commits, and asks if either is concerned. Local changes are stashed only after the user
 * has agreed to it in the dialog that follows a blocked attempt.
 */
#include "store/rewriting/Merging.h"

#include "git/branches/History.h"
#include "git/rewriting/Merging.h"
#include "git/rewriting/Replaying.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"

namespace qorv::Merging {

namespace {

// Calls itself again through the closures in Failed. `autostash` tells the first attempt from the
// one that the user has allowed to put local changes aside.
void runMerge(AppStore& store, Project& project, const Target& target, bool autostash) {
    if (!Activity::canChange(store, project)) return;
    const auto branch = project.status.peek().branch;
    // A detached HEAD has no branch that could take the merge, so this stops before any work is
    // started.
    if (!branch)
        return store.showToast(
            say("No branch is checked out (detached HEAD) · nothing to merge into", "当前不在任何分支上（游离 HEAD）· 无法合并"));
    const QString title = fill(say("Merging %1…", "正在合并 %1…"), target.label);
    Activity::run(store, project, title, Activity::Stop::refused,
                  [=, &store, branch = *branch](std::shared_ptr<Project> kept) -> Task<> {
        const auto merged =
            co_await Activity::change(*kept, [=, repo = kept->url] { return Git::merge(target.revision, autostash, repo); });
        if (!merged) {
            // The retry keeps `autostash` as it was, so an agreement to stash once given holds for
            // it too.
            HeadMoves::Failed failed{RepoOperation::merge, *merged.problem,
                                     [=, &store] { runMerge(store, *kept, target, autostash); }};
            // Set only while nothing has been stashed. HeadMoves offers the stash as long as this
            // closure exists, so setting it always would repeat the question.
            if (!autostash) failed.withStash = [=, &store] { runMerge(store, *kept, target, true); };
            co_return co_await HeadMoves::report(store, kept, failed);
        }
        // In all three texts %1 is the target and %2 the branch, whatever their order in the
        // sentence, so one call of fill below serves them all.
        const QString message = merged->outcome == Git::MergeOutcome::upToDate
                                    ? say("%2 already has everything in %1", "%2 已包含 %1 的全部提交")
                                : merged->outcome == Git::MergeOutcome::fastForward
                                    ? say("Merged %1 into %2 · fast-forward", "已将 %1 合并到 %2 · 快进")
                                    : say("Merged %1 into %2", "已将 %1 合并到 %2");
        HeadMoves::showMoved(store, *kept, fill(message, target.label, branch), merged->move);
    });
}

// What is to be known of the commits that a rebase would make anew.
struct Replayed {
    // Commits to be replayed that some remote branch already has.
    int pushed = 0;
    // What merge commits hold beyond their parents' work, which a rebase drops.
    Git::MergeWork lost;
};

Replayed replayedOnto(const QString& onto, const Location& repo) {
    // On top already, the rebase has nothing to replay; the zeros and the empty MergeWork make the
    // caller go ahead without a question.
    if (Git::isOnTopOf(onto, repo)) return {};
    const QString range = onto + "..HEAD";
    // Counts all commits in the range and takes away those that no remote-tracking branch reaches.
    // With 5 commits in `onto..HEAD` and 2 of them on no remote, 5 - 2 = 3 are pushed. This relies
    // on the local remote-tracking branches and doesn't ask the remote.
    return {Git::countCommits({range}, repo) - Git::countCommits({range, "--not", "--remotes"}, repo),
            Git::mergeWork(onto, repo)};
}

void runRebase(AppStore& store, Project& project, const Target& onto, const QString& branch, bool autostash) {
    if (!Activity::canChange(store, project)) return;
    const QString title = fill(say("Rebasing onto %1…", "正在变基到 %1…"), onto.label);
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto rebased = co_await Activity::change(*kept, [=, repo = kept->url] {
            // The branch was read before the question was put, and may have been switched while
            // the dialog stood open or before a retry. Checked here, right before the rebase, so
            // that another branch than the one named is not rewritten.
            if (Git::currentBranch(repo) != branch)
                throw Error{fill(say("%1 is no longer checked out.", "%1 已经不再是检出的分支。"), branch)};
            return Git::rebase(onto.revision, autostash, repo);
        });
        if (!rebased) {
            HeadMoves::Failed failed{RepoOperation::rebase, *rebased.problem,
                                     [=, &store] { runRebase(store, *kept, onto, branch, autostash); }};
            if (!autostash) failed.withStash = [=, &store] { runRebase(store, *kept, onto, branch, true); };
            co_return co_await HeadMoves::report(store, kept, failed);
        }
        // Equal ends mean that the branch stayed where it was, so the message doesn't claim a
        // rebase.
        const bool hasMoved = rebased->before != rebased->after;
        const QString message = hasMoved ? say("Rebased %2 onto %1", "已将 %2 变基到 %1")
                                         : say("%2 is already on top of %1", "%2 已经在 %1 之上");
        HeadMoves::showMoved(store, *kept, fill(message, onto.label, branch), *rebased);
    });
}

QString alreadyPushed(int count, const QString& branch) {
    const QString one = say("A commit of %1 that would be replayed is already on the remote. "
                            "Afterwards it is a new commit, and %1 can only be pushed by force.",
                            "%1 上要重放的提交中，有 1 个已经推送到远程。变基后它会变成新的提交，%1 只能强制推送。");
    const QString many = say("%2 commits of %1 that would be replayed are already on the remote. "
                             "Afterwards they are new commits, and %1 can only be pushed by force.",
                             "%1 上要重放的提交中，有 %2 个已经推送到远程。变基后它们会变成新的提交，%1 只能强制推送。");
    // The text for one commit has no %2, so the count goes unused there. Callers pass at least 1.
    return fill(count == 1 ? one : many, branch, count);
}

// Called with pushed commits, lost work, or both, so at least one paragraph is there. Each concern
// adds its own.
void warn(AppStore& store, Project& project, const Target& onto, const QString& branch, const Replayed& replayed) {
    QStringList paragraphs;
    if (replayed.pushed > 0) paragraphs << alreadyPushed(replayed.pushed, branch);
    if (!replayed.lost.isEmpty()) paragraphs << leftOutByRebase(replayed.lost);
    const auto [items, hidden] = DialogRequest::fileItems(replayed.lost.files, 6);
    // When both concerns apply, the title speaks of the lost work, and the pushed commits are told
    // in the message only. Confirming starts the rebase without a stash, as the harmless case
    // does.
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = replayed.lost.isEmpty() ? say("Rebase pushed commits?", "变基已推送的提交？")
                                         : say("Rebase without the work in merge commits?", "变基并丢掉合并提交里的内容？"),
        .message = paragraphs.join("\n\n"),
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = say("Rebase", "变基"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store, kept = project.shared_from_this()] { runRebase(store, *kept, onto, branch, false); },
    });
}

}  // namespace

// Starts without a stash, so local changes in the way lead to a question first.
void merge(AppStore& store, Project& project, const Target& target) { runMerge(store, project, target, false); }

void rebase(AppStore& store, Project& project, const Target& onto) {
    if (!Activity::canChange(store, project)) return;
    const auto branch = project.status.peek().branch;
    if (!branch)
        return store.showToast(
            say("No branch is checked out (detached HEAD) · nothing to rebase", "当前不在任何分支上（游离 HEAD）· 无法变基"));
    // The commits have to be looked up in the repository before it is known whether to ask. The
    // project is held by a shared pointer, since this goes on after the function has returned.
    AwaitedDialog::withoutField(store, [=, &store, branch = *branch, kept = project.shared_from_this()]() -> Task<> {
        const auto replayed = co_await Activity::attempt([=, repo = kept->url] { return replayedOnto(onto.revision, repo); });
        if (!replayed) co_return store.showError(say("Rebase failed", "变基失败"), *replayed.problem);
        // Both must hold: 0 pushed commits but work in a merge commit still leads to the warning.
        const bool isHarmless = replayed->pushed == 0 && replayed->lost.isEmpty();
        isHarmless ? runRebase(store, *kept, onto, branch, false) : warn(store, *kept, onto, branch, *replayed);
    });
}

QString leftOutByRebase(const Git::MergeWork& lost) {
    if (lost.isEmpty()) return {};
    // When it is unknown what the merges hold, the text speaks of solved conflicts in general and
    // doesn't point to a list of files.
    return lost.isUnknown
               ? say("A rebase leaves merge commits out, and with those how conflicts were solved there.",
                     "变基会去掉合并提交，在那里解决冲突的结果也会丢失。")
               : say("A rebase leaves merge commits out, and with those what was written there by hand, in the files below.",
                     "变基会去掉合并提交，在那里手工写下的内容也会丢失，涉及下面这些文件。");
}

}  // namespace qorv::Merging
