#include "store/sync/Pulling.h"

#include "git/Revisions.h"
#include "git/Said.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/remotes/Upstream.h"
#include "git/status/RepoOperation.h"
#include "model/Following.h"
#include "platform/text/language.h"
#include "remote/BrokenLine.h"
#include "store/AppStore.h"
#include "store/branches/FilesInTheWay.h"
#include "store/branches/Checkout.h"
#include "store/branches/Worktrees.h"
#include "store/graph/GraphPopup.h"
#include "store/rewriting/HeadMoves.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Operations.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
#include "store/sync/Outgoing.h"

namespace qorv::Pulling {

namespace {

// As it was when the user began it.
struct Pull {
    QString branch, upstream;
    PullStrategy strategy;
    bool autostash;
};

QString commitCount(int count) { return counted(count, say("1 commit", "1 个提交"), say("%1 commits", "%1 个提交")); }

// What somebody has taken out of the remote branch should not come back with the first key.
QString afterRewriting(const Pull& pulled, int dropped) {
    if (dropped == 1) {
        return fill(say("1 commit that it had is gone. "
                        "Rebase takes it out of %1 as well and replays your newer commits on top. Merge brings it back.",
                        "它原有的 1 个提交已被去掉。变基：也从 %1 中去掉它，再把你之后的提交接在后面。合并：把它带回来。"),
                    pulled.branch);
    }
    return fill(say("%1 commits that it had are gone. "
                    "Rebase takes them out of %2 as well and replays your newer commits on top. Merge brings them back.",
                    "它原有的 %1 个提交已被去掉。变基：也从 %2 中去掉它们，再把你之后的提交接在后面。合并：把它们带回来。"),
                dropped, pulled.branch);
}

void askHowToJoin(AppStore& store, Project& project, const Pull& pulled, const Git::Joined& joined) {
    const bool isRewritten = joined.dropped.count > 0;
    struct Way {
        QString title;
        PullStrategy strategy;
    };
    Way first{say("Merge", "合并"), PullStrategy::merge}, second{say("Rebase", "变基"), PullStrategy::rebase};
    if (isRewritten) std::swap(first, second);
    const auto again = [&](const Way& way) {
        return [&store, strategy = way.strategy, autostash = pulled.autostash, kept = project.shared_from_this()] {
            pull(store, *kept, strategy, autostash);
        };
    };
    QString message = isRewritten ? afterRewriting(pulled, joined.dropped.count)
                                  : fill(say("Merge joins them with a merge commit. Rebase replays your commits on top of %1.",
                                             "合并：用一个合并提交把两边连起来。变基：把你的提交重新接在 %1 之后。"),
                                         pulled.upstream);
    if (!joined.lost.isEmpty()) message += "\n\n" + Merging::leftOutByRebase(joined.lost);
    // Some may be the user's own: who had not pulled before a forced push has taken them away.
    const auto& [commits, count] = joined.dropped;
    const auto [files, hidden] = DialogRequest::fileItems(joined.lost.files, 6);
    store.presentDialog({
        .symbol = "arrow.triangle.merge",
        .title = isRewritten ? fill(say("%1 has been rewritten", "%1 的历史被改写过"), pulled.upstream)
                             : fill(say("%1 and %2 both have new commits", "%1 与 %2 各有新提交"), pulled.branch, pulled.upstream),
        .message = message,
        .items = Outgoing::commitItems(commits, "minus.circle") + files,
        .hiddenCount = hidden + count - int(commits.size()),
        .confirmTitle = first.title,
        .cancelTitle = say("Cancel", "取消"),
        .alternateTitle = second.title,
        .onConfirm = again(first),
        .onAlternate = again(second),
    });
}

void offerToStash(AppStore& store, Project& project, const Pull& pulled, const Error& problem) {
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "tray.and.arrow.down",
        .title = say("Your local changes are in the way", "本地改动挡住了拉取"),
        .message = fill(say("Put them aside, pull from %1, then put them back? "
                            "Where they clash, the files show up as conflicts to resolve.",
                            "先把它们放到一边，从 %1 拉取，再放回来？有冲突的文件会显示为冲突，待你解决。"),
                        pulled.upstream),
        .output = problem.text,
        .confirmTitle = say("Stash, Pull, Put Back", "贮藏后拉取再恢复"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, strategy = pulled.strategy, kept = project.shared_from_this()] {
            pull(store, *kept, strategy, true);
        },
    });
}

// As after a first push to a server that has begun the repository with a README of its own.
void offerToMergeStrangers(AppStore& store, Project& project, const Pull& pulled) {
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.merge",
        .title = fill(say("%1 and %2 have no commit in common", "%1 与 %2 没有共同的提交"), pulled.branch, pulled.upstream),
        .message = say("They were begun separately. A merge puts the files of both together; "
                       "files of the same name show up as conflicts to resolve.",
                       "它们是分别创建的。合并会把两边的文件放在一起；同名的文件会显示为冲突，待你解决。"),
        .confirmTitle = say("Merge Anyway", "仍然合并"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, autostash = pulled.autostash, kept = project.shared_from_this()] {
            pull(store, *kept, PullStrategy::mergeStrangers, autostash);
        },
    });
}

Task<> reportProblem(AppStore& store, std::shared_ptr<Project> project, Pull pulled, Error problem) {
    const bool areStrangers = Git::says(problem, Git::Said::noCommonCommit);
    if (areStrangers && !co_await background([repo = project->url] { return Git::isShallow(repo); }))
        co_return offerToMergeStrangers(store, *project, pulled);
    const bool isBlocked = Git::isBlockedByLocalChanges(problem.text) && !Git::areUnknownFilesInTheWay(problem.text);
    if (isBlocked && !pulled.autostash) co_return offerToStash(store, *project, pulled, problem);
    const auto directory = project->gitDirectory.value_or(project->url.child(".git"));
    // At conflicts, or since a hook or a locked signing key has refused the commit.
    if (const auto stopped = co_await untilAnswered(project->url, [directory] { return Git::currentOperation(directory); })) {
        HeadMoves::Failed failed{*stopped, problem};
        failed.stoppedTitle = say("The pull stopped at conflicts", "拉取在冲突处停下了");
        failed.title = say("The pull has stopped", "拉取中途停下了");
        co_return co_await HeadMoves::report(store, project, failed);
    }
    const auto again = [&store, project, pulled] { pull(store, *project, pulled.strategy, pulled.autostash); };
    if (FilesInTheWay::offerToDelete(store, *project, say("Pull failed", "拉取失败"), problem, again)) co_return;
    store.showError(say("Pull failed", "拉取失败"), problem, advice(problem));
}

// As after its pull request was merged; or it has never been there, as in a clone of an empty repository.
void tellMissing(AppStore& store, std::shared_ptr<Project> project, const QString& upstream) {
    store.showToast(fill(say("%1 is not on the server · there is nothing to pull", "服务器上没有 %1 · 没有可拉取的内容"), upstream),
                    ToastAction{say("Branches…", "分支…"), [&store, project] { GraphPopup::show(store, *project, {}); }});
}

// Git names no upstream that it has never fetched, as after a push from a clone of one branch alone.
void findUpstream(AppStore& store, Project& project, const QString& branch, const Action& then) {
    const QString title = say("Fetching…", "正在获取…");
    Activity::run(store, project, title, Activity::Stop::offered, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto isFound = co_await Activity::attempt([=, repo = kept->url] {
            if (!Git::upstream(branch, repo) && !Git::followNamesake(branch, repo)) return false;
            if (!Git::fetchUpstream(branch, repo)) return false;
            const auto tracking = Git::trackingRef(branch, repo);
            return tracking && Git::resolveCommit(*tracking, repo);
        });
        if (!isFound)
            co_return store.showError(say("Pull failed", "拉取失败"), *isFound.problem, advice(*isFound.problem));
        if (!*isFound && kept->status.peek().isInitial) {
            co_return store.showToast(
                fill(say("No remote has a branch “%1” to begin with", "远程没有可以作为起点的分支“%1”"), branch),
                ToastAction{say("Branches…", "分支…"), [&store, kept] { GraphPopup::show(store, *kept, {}); }});
        }
        if (!*isFound)
            co_return store.showToast(
                fill(say("%1 follows no remote branch · push it first", "%1 没有跟踪的远程分支 · 请先推送"), branch));
        spawn(store.weak_from_this(), [=]() -> Task<> {      // once this is over, and the status knows of it
            co_await kept->following.upToDate();
            then();
        });
    });
}

void report(AppStore& store, Project& project, const Pull& pulled, const Git::Joined& joined) {
    if (joined.isUndecided) return askHowToJoin(store, project, pulled, joined);
    if (!joined.commits) return store.showToast(fill(say("Pulled from %1", "已从 %1 拉取"), pulled.upstream));
    if (*joined.commits == 0) return store.showToast(fill(say("Already up to date with %1", "已是最新，与 %1 一致"), pulled.upstream));
    const QString message =
        *joined.commits == 1 ? fill(say("Pulled 1 commit from %1", "已从 %1 拉取 1 个提交"), pulled.upstream)
                             : fill(say("Pulled %1 commits from %2", "已从 %2 拉取 %1 个提交"), *joined.commits, pulled.upstream);
    HeadMoves::showMoved(store, project, message, joined.move);
}

}  // namespace

void pull(AppStore& store, Project& project, PullStrategy strategy, bool autostash) {
    const auto& status = project.status.peek();
    if (!status.branch) {                          // during a rebase, too
        return store.showToast(Activity::whatPreventsChange(project).value_or(
            say("No branch is checked out (detached HEAD) · nothing to pull into", "当前不在任何分支上（游离 HEAD）· 无法拉取")));
    }
    if (!status.upstream)
        return findUpstream(store, project, *status.branch,
                            [=, &store, kept = project.shared_from_this()] { pull(store, *kept, strategy, autostash); });
    if (!Activity::canChange(store, project)) return;
    const Pull wanted{*status.branch, *status.upstream, strategy, autostash};
    const QString title = say("Pulling…", "正在拉取…");
    Activity::run(store, project, title, Activity::Stop::offered, [&store, wanted](std::shared_ptr<Project> kept) -> Task<> {
        const auto fetched =
            co_await Activity::attempt([branch = wanted.branch, repo = kept->url] { return Git::fetchUpstream(branch, repo); });
        if (!fetched)
            co_return store.showError(say("Pull failed", "拉取失败"), *fetched.problem, advice(*fetched.problem));
        if (!*fetched) co_return tellMissing(store, kept, wanted.upstream);
        const auto joined = co_await Activity::change(*kept, [wanted, repo = kept->url] {
            return Git::joinUpstream(wanted.branch, wanted.strategy, wanted.autostash, repo);
        });
        if (joined) co_return report(store, *kept, wanted, *joined);
        co_await reportProblem(store, kept, wanted, *joined.problem);
    });
}

// ---------------------------------------------------------------------------------------------------- Other branches

static void reportUpdate(AppStore& store, Project& project, const GitRef& ref, const Git::BranchUpdate& update) {
    const QString &branch = ref.shortName, &upstream = *ref.upstream;
    switch (update.kind) {
        case Git::BranchUpdate::Kind::updated:
            return store.showToast(
                update.commits == 1
                    ? fill(say("Updated %1 · 1 commit from %2", "已更新 %1 · 从 %2 拉取 1 个提交"), branch, upstream)
                    : fill(say("Updated %1 · %2 commits from %3", "已更新 %1 · 从 %3 拉取 %2 个提交"), branch, update.commits,
                           upstream));
        case Git::BranchUpdate::Kind::upToDate:
            return store.showToast(update.ahead > 0
                                       ? fill(say("%1 is up to date · ahead of %2 by %3", "%1 已是最新 · 本地多 %3 个提交"),
                                              branch, upstream, update.ahead)
                                       : fill(say("%1 is up to date", "%1 已是最新"), branch));
        case Git::BranchUpdate::Kind::diverged: break;
    }
    const QString message = say("%2 has %3 that %1 does not, and %1 has %4 of its own. "
                                "Only a merge or a rebase brings them together, "
                                "and those happen on the branch that is checked out: check out %1, then pull.",
                                "%2 有 %3是 %1 没有的，%1 自己也有 %4。"
                                "只有合并或变基能把两边合到一起，而这要在检出的分支上做：先检出 %1，再拉取。");
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.branch",
        .title = fill(say("%1 and %2 have diverged", "%1 和 %2 已经分叉"), branch, upstream),
        .message = fill(message, branch, upstream, commitCount(update.behind), commitCount(update.ahead)),
        .confirmTitle = say("Check Out", "检出"),
        .cancelTitle = say("Close", "关闭"),
        .onConfirm = [&store, ref, kept = project.shared_from_this()] { Checkout::checkOut(store, *kept, ref); },
    });
}

void updateBranch(AppStore& store, Project& project, const GitRef& ref) {
    if (ref.kind != GitRef::Kind::local || !ref.upstream) return;
    const QString title = fill(say("Updating %1…", "正在更新 %1…"), ref.shortName);
    Activity::run(store, project, title, Activity::Stop::offered, [&store, ref](std::shared_ptr<Project> kept) -> Task<> {
        const auto update =
            co_await Activity::attempt([branch = ref.shortName, repo = kept->url] { return Git::updateBranch(branch, repo); });
        if (update) co_return reportUpdate(store, *kept, ref, *update);
        if (Git::says(*update.problem, Git::Said::refMissingThere)) co_return tellMissing(store, kept, *ref.upstream);
        const QString failed = fill(say("Could not update %1", "无法更新 %1"), ref.shortName);
        const QString pullThere = say("Pull there to update it.", "请在那里拉取来更新它。");
        if (!Worktrees::offerToShow(store, *kept, failed, pullThere, *update.problem))
            store.showError(failed, *update.problem, advice(*update.problem));
    });
}

}  // namespace qorv::Pulling
