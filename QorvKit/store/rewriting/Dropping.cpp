/*
 * Drops one commit from the checked-out branch after a question that tells the consequences.
 * `confirm` has a `Plan` worked out in the background and puts it into words, and `drop` does the
 * work once that is confirmed. Since time passes between the two, `drop` checks the conditions
 * again instead of relying on the plan.
 */
#include "store/rewriting/Dropping.h"

#include "git/branches/GitRef.h"
#include "git/branches/History.h"
#include "git/rewriting/Replaying.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"
#include "store/sync/Outgoing.h"

namespace qorv::Dropping {

namespace {

// With a `problem` the other two fields keep their defaults and say nothing.
struct Plan {
    std::optional<QString> problem;                // why the commit cannot be dropped
    int replayed = 0;
    bool isPushed = false;
};

Plan planOf(const Commit& commit, const Location& repo) {
    if (const auto problem = Git::dropProblem(commit, repo)) return {problem};
    // `hash..HEAD` counts the commits after this one: 0 for the newest, 2 if two follow. The other
    // count takes the commit and its ancestors without those on a remote-tracking branch. The
    // commit is among them unless it is on such a branch itself, so 0 means it is pushed.
    return {.problem = {},
            .replayed = Git::countCommits({commit.hash + "..HEAD"}, repo),
            .isPushed = Git::countCommits({commit.hash, "--not", "--remotes"}, repo) == 0};
}

QString consequence(const Plan& plan, const QString& branch) {
    QStringList lines{fill(say("Its changes leave %1.", "它的改动会从 %1 中去掉。"), branch)};
    // With nothing to replay neither line appears, and only the first sentence is left.
    if (plan.replayed == 1) lines << say("The commit after it is replayed as a new commit.", "它之后的 1 个提交会重新应用，成为新的提交。");
    if (plan.replayed > 1) {
        const QString several = say("The %1 commits after it are replayed as new commits.", "它之后的 %1 个提交会重新应用，成为新的提交。");
        lines << fill(several, plan.replayed);
    }
    if (plan.isPushed) {
        lines << fill(say("It is already on the remote: afterwards %1 can only be pushed by force.",
                          "它已经推送到远程：之后 %1 只能强制推送。"),
                      branch);
    }
    return lines.join('\n');
}

void drop(AppStore& store, Project& project, const Commit& commit, const QString& branch, bool autostash) {
    // Asked again here, as other work may have begun while the dialog was open, or before a retry.
    if (!Activity::canChange(store, project)) return;
    const QString label = commit.hash.left(7);
    const QString title = fill(say("Dropping %1…", "正在丢弃 %1…"), label);
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto dropped = co_await Activity::change(*kept, [=, repo = kept->url] {
            // Checked right before the change: on another branch the commit would be dropped from
            // the wrong history. What is thrown here arrives below as `dropped.problem`.
            if (Git::currentBranch(repo) != branch)
                throw Error{fill(say("%1 is no longer checked out.", "%1 已经不再是检出的分支。"), branch)};
            if (const auto problem = Git::dropProblem(commit, repo)) throw Error{*problem};
            return Git::dropCommit(commit.hash, autostash, repo);
        });
        if (dropped)
            co_return HeadMoves::showMoved(store, *kept, fill(say("Dropped %1 from %2", "已从 %2 丢弃 %1"), label, branch), *dropped);
        // The retry repeats the call with the same `autostash`.
        HeadMoves::Failed failed{RepoOperation::rebase, *dropped.problem,
                                 [=, &store] { drop(store, *kept, commit, branch, autostash); }};
        failed.title = say("Could not drop the commit", "无法丢弃这个提交");
        // Offered only if the attempt was made without a stash, so a failure with one does not
        // offer the same again.
        if (!autostash) failed.withStash = [=, &store] { drop(store, *kept, commit, branch, true); };
        co_await HeadMoves::report(store, kept, failed);
    });
}

}  // namespace

void confirm(AppStore& store, Project& project, const Commit& commit) {
    if (!Activity::canChange(store, project)) return;
    const auto branch = project.status.peek().branch;
    // On a detached HEAD there is no branch to name in the question or to compare with later.
    if (!branch)
        return store.showToast(
            say("No branch is checked out (detached HEAD) · nothing to drop from", "当前不在任何分支上（游离 HEAD）· 无法丢弃"));
    AwaitedDialog::withoutField(store, [&store, commit, branch = *branch, kept = project.shared_from_this()]() -> Task<> {
        const auto plan = co_await Activity::attempt([commit, repo = kept->url] { return planOf(commit, repo); });
        // Two kinds of failure: here the plan could not be worked out, which is shown as an error.
        // In the next line it was, and says that this commit cannot be dropped, for which a toast
        // is enough.
        if (!plan) co_return store.showError(say("Could not drop the commit", "无法丢弃这个提交"), *plan.problem);
        if (plan->problem) co_return store.showToast(*plan->problem);
        // The first attempt is made without a stash; `drop` offers one if it fails.
        store.presentDialog({
            .style = DialogRequest::Style::destructive,
            .symbol = "minus.circle",
            .title = fill(say("Drop %1 from %2?", "从 %2 丢弃 %1？"), commit.hash.left(7), branch),
            .message = consequence(*plan, branch),
            .items = Outgoing::commitItems({commit}, "minus.circle"),
            .confirmTitle = say("Drop", "丢弃"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = [=, &store] { drop(store, *kept, commit, branch, false); },
        });
    });
}

}  // namespace qorv::Dropping
