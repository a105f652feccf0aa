#include "store/sync/Pushing.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/Branches.h"
#include "git/remotes/PushPlan.h"
#include "git/remotes/Syncing.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/branches/RemotesEditor.h"
#include "store/committing/Committing.h"
#include "store/sync/Activity.h"
#include "store/sync/Outgoing.h"
#include "store/sync/Pulling.h"
#include "store/sync/WayBack.h"

namespace qorv::Pushing {

namespace {

using Git::PushPlan;

struct Wish {
    QString branch;
    bool isCheckedOut = true;
    bool confirm = true;
    std::optional<QString> remote = {};            // for a branch that follows none, or not the right one
    bool isAnswered = false;                       // the user has just said so
};

// "Push 3 commits to origin/main?"
QString numbered(int count, const std::pair<const char*, const char*>& one, const std::pair<const char*, const char*>& many, const auto&... names) {
    return count == 1 ? fill(say(one.first, one.second), names...) : fill(say(many.first, many.second), names..., count);
}

// ---------------------------------------------------------------------------------------------------- Pulling first

// A branch may not follow the remote one yet, as when both were made by themselves.
void pullFirst(AppStore& store, Project& project, const PushPlan& plan) {
    if (!plan.setsUpstream) return Pulling::pull(store, project);
    Activity::run(store, project, say("Fetching…", "正在获取…"), Activity::Stop::offered, [&store, plan, kept = project.shared_from_this()]() -> Task<> {
        const auto follows = co_await Activity::attempt([plan, repo = kept->url] { Git::followRemoteBranch(plan.branch, *plan.target, repo); });
        if (!follows) co_return store.showError(say("Pull failed", "拉取失败"), *follows.problem, Activity::advice(*follows.problem));
        // Once this is over, and the status knows of it.
        spawn(store.weak_from_this(), [&store, kept]() -> Task<> {
            co_await kept->upToDate();
            Pulling::pull(store, *kept);
        });
    });
}

Action pulling(AppStore& store, Project& project, const PushPlan& plan) {
    return [&store, plan, kept = project.shared_from_this()] { pullFirst(store, *kept, plan); };
}

// ---------------------------------------------------------------------------------------------------- Pushing

void reportRejection(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish, const Error& problem) {
    if (!wish.isCheckedOut) {
        return store.showError(say("Push failed", "推送失败"), problem,
                               fill(say("%1 has commits %2 doesn't. Update %2 first, then push again.", "%1 有 %2 没有的提交。请先更新 %2，再推送。"), plan.targetName(), plan.branch));
    }
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.down.circle",
        .title = fill(say("Push rejected: %1 has commits you don't have", "推送被拒绝：%1 有你本地没有的提交"), plan.targetName()),
        .message = say("Pull them first, then push again.", "请先拉取，再推送。"),
        .output = problem.text,
        .confirmTitle = say("Pull", "拉取"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = pulling(store, project, plan),
    });
}

QString report(const PushPlan& plan, const Wish& wish) {
    if (!wish.isCheckedOut) return fill(say("Pushed %1 to %2", "已把 %1 推送到 %2"), plan.branch, plan.targetName());
    if (plan.outgoing == 0) return fill(say("Pushed %1 to %2", "已推送 %1 到 %2"), plan.branch, plan.targetName());
    return numbered(plan.outgoing, {"Pushed 1 commit to %1", "已推送 1 个提交到 %1"}, {"Pushed %2 commits to %1", "已推送 %2 个提交到 %1"}, plan.targetName());
}

void send(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish) {
    const QString title = wish.isCheckedOut ? say("Pushing…", "正在推送…") : fill(say("Pushing %1…", "正在推送 %1…"), plan.branch);
    Activity::run(store, project, title, Activity::Stop::offered, [&store, plan, wish, kept = project.shared_from_this()]() -> Task<> {
        const auto pushed = co_await Activity::attempt([plan, repo = kept->url] {
            Git::push(plan.branch, plan.target->remote, plan.target->branch, plan.setsUpstream, repo);
        });
        if (pushed) {
            kept->clearPushRange();
            co_return store.showToast(report(plan, wish));
        }
        if (Git::isRejectedPush(pushed.problem->text)) co_return reportRejection(store, *kept, plan, wish, *pushed.problem);
        store.showError(say("Push failed", "推送失败"), *pushed.problem, Activity::advice(*pushed.problem));
    });
}

// ---------------------------------------------------------------------------------------------------- Both sides have moved on

bool hasMovedOn(const Error& problem) { return problem.text.contains("stale info"); }

void reportForce(AppStore& store, const PushPlan& plan, const Error& problem) {
    const QString explanation = fill(say("%1 has moved on since it was last fetched, so nothing was overwritten. Fetch, look at what came in, then decide again.",
                                         "%1 在上次获取后又有了新提交，所以没有覆盖任何内容。请先获取，看看新来的提交，再决定。"), plan.targetName());
    store.showError(say("Force push failed", "强制推送失败"), problem, hasMovedOn(problem) ? std::optional(explanation) : Activity::advice(problem));
}

// Gives the remote branch its old commits back, unless somebody has pushed since.
void takeBackForce(const PushPlan& plan, const QString& pushed, const Location& repo) {
    try {
        Git::forcePush(plan.branch, pushed, repo, plan.seen);
    } catch (const Git::Failure& failure) {
        if (!hasMovedOn(failure)) throw;
        throw Git::Failure{{.text = fill(say("%1 has moved on since, so it was left alone.", "%1 之后又有了新提交，所以没有撤销。"), plan.targetName())}};
    }
}

void force(AppStore& store, Project& project, const PushPlan& plan) {
    Activity::run(store, project, say("Force pushing…", "正在强制推送…"), Activity::Stop::offered, [&store, plan, kept = project.shared_from_this()]() -> Task<> {
        const auto pushed = co_await Activity::attempt([plan, repo = kept->url] {
            Git::forcePush(plan.branch, *plan.seen, repo);
            return Git::resolveCommit("refs/remotes/" + plan.targetName(), repo);
        });
        if (!pushed) co_return reportForce(store, plan, *pushed.problem);
        const QString done = fill(say("Force-pushed %1 to %2", "已强制推送 %1 到 %2"), plan.branch, plan.targetName());
        if (!*pushed) co_return store.showToast(done);
        Activity::tellUndoable(store, *kept, done, {
            .run = [plan, commit = **pushed](const Location& repo) { takeBackForce(plan, commit, repo); },
            .done = fill(say("Undone · %1 is back at %2", "已撤销 · %1 回到了 %2"), plan.targetName(), plan.seen->left(7)),
            .isOnServer = true,
        });
    });
}

void confirmForce(AppStore& store, Project& project, const PushPlan& plan) {
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Force push %1 to %2?", "强制推送 %1 到 %2？"), plan.branch, plan.targetName()),
        .message = fill(say("%1 becomes %2 as it is here, and the commits below go off the remote, for everyone who uses it. If someone pushed to %1 since it was last fetched, nothing is overwritten.",
                            "%1 会变成本地 %2 的样子，下面这些提交会从远程去掉，影响所有使用它的人。如果上次获取后有人推送过 %1，则不会覆盖任何内容。"), plan.targetName(), plan.branch),
        .items = Outgoing::commitItems(plan.incomingCommits, "minus.circle"),
        .hiddenCount = plan.incoming - int(plan.incomingCommits.size()),
        .confirmTitle = say("Force Push", "强制推送"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, plan, kept = project.shared_from_this()] { force(store, *kept, plan); },
    });
}

void reportDiverged(AppStore& store, Project& project, const PushPlan& plan) {
    const auto& protectedNames = Git::protectedBranches();
    const bool canForce = !plan.setsUpstream && !protectedNames.contains(plan.branch) && !protectedNames.contains(plan.target->branch);
    const QString message = canForce
        ? say("%1 has the commits below, which %2 does not. Pull them first, then push. If %2 was rewritten on purpose (amend, rebase, reset), Force Push replaces them on the remote instead.",
              "%1 有下面这些 %2 没有的提交。请先拉取，再推送。如果 %2 是有意改写的（修改提交、变基、重置），可以用“强制推送”在远程替换掉它们。")
        : say("%1 has the commits below, which %2 does not. Pull them first, then push.", "%1 有下面这些 %2 没有的提交。请先拉取，再推送。");
    const auto kept = project.shared_from_this();
    DialogRequest request{
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.branch",
        .title = fill(say("%1 and %2 have both moved on", "%1 与 %2 各自有了新提交"), plan.branch, plan.targetName()),
        .message = fill(message, plan.targetName(), plan.branch),
        .items = Outgoing::commitItems(plan.incomingCommits),
        .hiddenCount = plan.incoming - int(plan.incomingCommits.size()),
        .confirmTitle = say("Pull", "拉取"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = pulling(store, project, plan),
    };
    if (canForce) {
        request.alternateTitle = say("Force Push…", "强制推送…");
        request.onAlternate = [&store, kept, plan] { confirmForce(store, *kept, plan); };
    }
    store.presentDialog(std::move(request));
}

// ---------------------------------------------------------------------------------------------------- The question

QString question(const PushPlan& plan, const Wish& wish) {
    if (plan.setsUpstream) return fill(say("Push %1 to %2?", "把 %1 推送到 %2？"), plan.branch, plan.target->remote);
    if (wish.isCheckedOut) {
        return numbered(plan.outgoing, {"Push 1 commit to %1?", "推送 1 个提交到 %1？"}, {"Push %2 commits to %1?", "推送 %2 个提交到 %1？"}, plan.targetName());
    }
    return numbered(plan.outgoing, {"Push 1 commit of %1 to %2?", "把 %1 的 1 个提交推送到 %2？"},
                   {"Push %3 commits of %1 to %2?", "把 %1 的 %3 个提交推送到 %2？"}, plan.branch, plan.targetName());
}

QString consequence(const PushPlan& plan) {
    if (!plan.setsUpstream) return {};
    if (plan.seen) return fill(say("%2 follows %1 from now on.", "此后 %2 跟踪 %1。"), plan.targetName(), plan.branch);
    return fill(plan.outgoing > 0
                    ? say("%1 does not exist yet: it is created, and %2 follows it from now on.", "%1 还不存在：将创建它，此后 %2 跟踪它。")
                    : say("%1 is created at a commit the remote already has, and %2 follows it from now on.", "将在远程已有的提交上创建 %1，此后 %2 跟踪它。"),
                plan.targetName(), plan.branch);
}

void ask(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish, const QList<FileChange>& files) {
    const auto kept = project.shared_from_this();
    DialogRequest request{
        .symbol = "arrow.up.circle",
        .title = question(plan, wish),
        .message = consequence(plan),
        .confirmTitle = say("Push", "推送"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, kept, plan, wish] { send(store, *kept, plan, wish); },
    };
    if (plan.outgoing > 0) {
        std::tie(request.items, request.hiddenCount) = [&] {
            const auto summary = Outgoing::summary(plan, files);
            return std::tuple(summary.items, summary.hidden);
        }();
        request.width = 520;
        request.alternateTitle = say("View Changes", "查看改动");
        request.onAlternate = [&store, kept, plan] { Outgoing::showInLog(store, *kept, plan); };
    }
    store.presentDialog(std::move(request));
}

// Why there is nothing to push, or not now.
std::optional<QString> refusal(const PushPlan& plan, const Wish& wish) {
    const QString target = plan.targetName();
    if (!wish.isCheckedOut && plan.incoming > 0) {
        return fill(say("%1 has commits %2 doesn't · update %2 first", "%1 有 %2 没有的提交 · 请先更新 %2"), target, plan.branch);
    }
    if (plan.outgoing > 0 || (plan.setsUpstream && plan.incoming == 0)) return {};
    return plan.incoming > 0 ? fill(say("Nothing to push · %1 has commits to pull", "没有要推送的提交 · %1 有可拉取的提交"), target)
                             : fill(say("Nothing to push · %2 is level with %1", "没有要推送的提交 · %2 与 %1 一致"), target, plan.branch);
}

void begin(AppStore& store, Project& project, const Wish& wish);

void chooseRemote(AppStore& store, Project& project, const QStringList& remotes, const Wish& wish) {
    if (remotes.isEmpty())
        return RemotesEditor::offer(store, say("This repository has no remote to push to", "这个仓库没有可推送的远程"));
    QList<DialogRequest::Choice> choices;
    for (const QString& name : remotes) choices.append({.title = name});
    store.presentDialog({
        .symbol = "arrow.up.circle",
        .title = fill(say("Push %1 to which remote?", "把 %1 推送到哪个远程？"), wish.branch),
        .message = fill(say("%1 follows no remote branch yet.", "%1 还没有跟踪远程分支。"), wish.branch),
        .confirmTitle = say("Continue", "继续"),
        .cancelTitle = say("Cancel", "取消"),
        .choices = choices,
        .onConfirm = [&store, remotes, wish, kept = project.shared_from_this()](const DialogRequest::Answer& answer) {
            Wish next = wish;
            next.remote = remotes.value(answer.choice);
            begin(store, *kept, next);
        },
    });
}

Task<> proceed(AppStore& store, std::shared_ptr<Project> project, PushPlan plan, Wish wish) {
    if (const auto reason = refusal(plan, wish)) co_return store.showToast(*reason);
    if (plan.incoming > 0) co_return reportDiverged(store, *project, plan);
    if (wish.isAnswered || (!wish.confirm && !plan.setsUpstream)) co_return send(store, *project, plan, wish);
    const auto files = co_await background([plan, repo = project->url] {
        return quietly([&] { return plan.outgoing > 0 ? Git::changedFiles(plan, repo) : QList<FileChange>(); });
    });
    ask(store, *project, plan, wish, files);
}

void askWhere(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish) {
    const QString own = plan.target->remote + '/' + plan.branch;
    store.presentDialog({
        .symbol = "arrow.up.circle",
        .title = fill(say("Push %1 to which branch?", "把 %1 推送到哪个分支？"), plan.branch),
        .message = fill(say("It follows %1, where it began.", "它跟踪的是 %1，也就是它的起点。"), plan.targetName()),
        .confirmTitle = say("Push", "推送"),
        .cancelTitle = say("Cancel", "取消"),
        .choices = {{.title = own, .detail = fill(say("A branch of its own, which %1 follows from now on.", "它自己的分支，此后 %1 跟踪它。"), plan.branch)},
                    {.title = plan.targetName(),
                     .detail = numbered(plan.outgoing, {"Your commit becomes part of it right away.", "你的 1 个提交会直接成为它的一部分。"},
                                        {"Your %1 commits become part of it right away.", "你的 %1 个提交会直接成为它的一部分。"})}},
        .onConfirm = [&store, plan, wish, kept = project.shared_from_this()](const DialogRequest::Answer& answer) {
            Wish next = wish;
            next.isAnswered = true;
            if (answer.choice == 1) {
                spawn(store.weak_from_this(), [&store, kept, plan, next] { return proceed(store, kept, plan, next); });
            } else {
                next.remote = plan.target->remote;
                begin(store, *kept, next);
            }
        },
    });
}

void begin(AppStore& store, Project& project, const Wish& wish) {
    spawn(store.weak_from_this(), [&store, wish, kept = project.shared_from_this()]() -> Task<> {
        const auto plan = co_await Activity::attempt([wish, repo = kept->url] { return Git::pushPlan(wish.branch, wish.remote, repo); });
        if (!plan) co_return store.showError(say("Push failed", "推送失败"), *plan.problem);
        if (!plan->target) co_return chooseRemote(store, *kept, plan->remotes, wish);
        if (plan->outgoing > 0 && plan->goesToAnothersBranch()) co_return askWhere(store, *kept, *plan, wish);
        co_await proceed(store, kept, *plan, wish);
    });
}

}  // namespace

static void pushCurrent(AppStore& store, Project& project, bool confirm) {
    const auto& branch = project.status.peek().branch;
    if (!branch) return store.showToast(say("No branch is checked out (detached HEAD) · nothing to push", "当前不在任何分支上（游离 HEAD）· 无法推送"));
    begin(store, project, {.branch = *branch, .confirm = confirm});
}

void push(AppStore& store, Project& project, bool confirm) {
    if (project.status.peek().isInitial) return store.showToast(say("There is no commit yet · nothing to push", "还没有提交 · 没有可推送的"));
    pushCurrent(store, project, confirm);
}

void commitAndPush(AppStore& store) {
    if (const auto group = store.activeGroup()) {
        const auto commitOnly = [&store, group] {
            if (store.activeGroup() == group) Committing::commit(store);           // else somebody has gone on to other repositories
        };
        return store.showToast(say("The repositories of a group are pushed one by one", "分组中的仓库需要逐个推送"),
                               ToastAction{say("Commit Only", "仅提交"), commitOnly});
    }
    // The status does not know yet of the commit just made, which may be the first one.
    Committing::commit(store, [&store](Project& project) {
        pushCurrent(store, project, store.settings.changes.confirmCommitPush.peek());
    });
}

void pushBranch(AppStore& store, Project& project, const GitRef& ref) {
    if (ref.kind == GitRef::Kind::local) begin(store, project, {.branch = ref.shortName, .isCheckedOut = ref.isHead});
}

}  // namespace qorv::Pushing
