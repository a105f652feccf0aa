/*
 * Carries a wish to push one branch through plan, question and push. begin makes a plan and,
 * unless that plan fails, hands it to fetchFirst, chooseRemote, askWhere or proceed; the first
 * three lead back to begin with a Wish that has more settled, so each round works from a fresh
 * plan. proceed refuses, turns to RemoteIsAhead, asks, or sends. send pushes the commit named in
 * the plan and starts over at begin when the branch has moved meanwhile. What must outlast a round
 * travels in the Wish, which closures copy along with a shared pointer to the project.
 */
#include "store/sync/Pushing.h"

#include "git/Git.h"
#include "git/Said.h"
#include "git/remotes/PushAddresses.h"
#include "git/remotes/PushPlan.h"
#include "git/remotes/Syncing.h"
#include "platform/files/prefs.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/Groups.h"
#include "store/branches/RemotesEditor.h"
#include "store/committing/Committing.h"
#include "store/committing/LeftOut.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
#include "store/sync/Outgoing.h"
#include "store/sync/RemoteIsAhead.h"

#include <mutex>

namespace qorv::Pushing {

namespace {

using Git::PushPlan;

// What is wanted and what has been settled so far. It is copied from round to round, because begin
// makes a new plan each time and keeps nothing of the last one.
struct Wish {
    QString branch;
    // Decides more than wording: with incoming commits, a checked-out branch can go on to
    // RemoteIsAhead, any other is refused in refusal.
    bool isCheckedOut = true;
    bool confirm = true;
    Git::PushWish place = {};                      // that the user has picked
    // Consent covers a place and a commit together. If the user agreed to origin/main at commit A
    // and the next plan is for commit B, the two are unequal and proceed asks again.
    struct Agreed {
        Git::PushTarget target;
        QString commit;
        bool operator==(const Agreed&) const = default;
    };
    std::optional<Agreed> agreed = {};             // needs no further question
    // hasFetched limits a wish to one fetch; hasMoved only adds a sentence to the question.
    bool hasFetched = false, hasMoved = false;
};

// "Push 3 commits to origin/main?"
QString numbered(int count, const std::pair<const char*, const char*>& one, const std::pair<const char*, const char*>& many,
                 const auto&... names) {
    // The count is filled in after the names, so its placeholder is %2 with one name and %3 with
    // two. The singular text gets no count at all; 0 takes the plural.
    return count == 1 ? fill(say(one.first, one.second), names...) : fill(say(many.first, many.second), names..., count);
}

// ---------------------------------------------------------------------------------------------------- Pushing

void begin(AppStore& store, Project& project, const Wish& wish);

QString titleOf(const Wish& wish) {
    return wish.isCheckedOut ? say("Pushing…", "正在推送…") : fill(say("Pushing %1…", "正在推送 %1…"), wish.branch);
}

QString report(const PushPlan& plan, const Wish& wish) {
    if (!wish.isCheckedOut) return fill(say("Pushed %1 to %2", "已把 %1 推送到 %2"), plan.branch, plan.targetName());
    // Nothing outgoing is still a success, for instance when a branch was created at a commit the
    // remote already had. Without this case the toast would speak of 0 commits.
    if (plan.outgoing == 0) return fill(say("Pushed %1 to %2", "已推送 %1 到 %2"), plan.branch, plan.targetName());
    return numbered(plan.outgoing, {"Pushed 1 commit to %1", "已推送 1 个提交到 %1"},
                    {"Pushed %2 commits to %1", "已推送 %2 个提交到 %1"}, plan.targetName());
}

// Of a branch that is not checked out.
QString updateFirst(const PushPlan& plan) {
    // Updating helps only if the branch follows the target or is about to. Otherwise an update
    // would bring in the commits of some other branch, so the advice is to merge the target by
    // hand.
    return fill(plan.isUpstream || plan.setsUpstream()
                    ? say("%1 has commits %2 doesn't. Update %2 first, then push again.",
                          "%1 有 %2 没有的提交。请先更新 %2，再推送。")
                    : say("%1 has commits %2 doesn't. Check out %2 and merge %1 first, then push again.",
                          "%1 有 %2 没有的提交。请先检出 %2 并合并 %1，再推送。"),
                plan.targetName(), plan.branch);
}

// Expects a plan with a target, which begin has checked before any path leads here. Plan and wish
// are copied into the task, since the caller's references may be gone by the time it runs.
void send(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish) {
    const QString title = titleOf(wish);
    Activity::run(store, project, title, Activity::Stop::offered, [&store, plan, wish](std::shared_ptr<Project> kept) -> Task<> {
        const auto pushed = co_await Activity::send(kept, [plan, repo = kept->url] {
            // Passes the commit of the plan, not just the branch name, so that commits made while
            // a dialog was open do not go along unseen.
            return Git::push(plan.branch, plan.commit, *plan.target, plan.setsUpstream(), repo);
        });
        if (pushed) {
            kept->clearPushRange();
            Committing::wasPushed(plan.commit);
            // Success can still be partial: the result then holds the addresses that were missed.
            // Trying again repeats send with the same plan instead of going through begin, whose
            // new plan could find nothing outgoing.
            if (const auto& part = *pushed)
                co_return tellPart(store, plan.target->remote, *part, [=, &store] { send(store, *kept, plan, wish); });
            co_return store.showToast(report(plan, wish));
        }
        // The new plan will name another commit, so an earlier agreement no longer matches and the
        // user is asked again. Only a wish without confirm, for a usual push, may go through
        // unasked.
        if (pushed.problem->code == Git::branchHasMoved) {
            Wish again = wish;
            again.hasMoved = true;
            co_return begin(store, *kept, again);
        }
        // A hook's refusal is reported by Git as a rejection too, but updating the branch would
        // not cure it, so it is ruled out before the text is examined.
        const bool isAhead = plan.target->isBranch() && !Git::refusingHook(*pushed.problem) &&
                             Git::isRejectedPush(pushed.problem->text);
        // For a branch that is not checked out, the error below is shown instead, with updateFirst
        // as its advice.
        if (isAhead && wish.isCheckedOut) co_return RemoteIsAhead::reportRejection(store, *kept, plan, *pushed.problem);
        store.showError(say("Push failed", "推送失败"), *pushed.problem,
                        isAhead ? std::optional(updateFirst(plan)) : advice(*pushed.problem));
    });
}

// ---------------------------------------------------------------------------------------------------- The question

QString question(const PushPlan& plan, const Wish& wish) {
    const QString target = plan.targetName();
    // Where a branch is created or followed anew, that matters more than the number of commits, so
    // the count is left out.
    if (plan.target->isBranch() && (plan.isNew() || plan.setsUpstream())) {
        // With the same name on both sides the remote is enough: "Push topic to origin?", but
        // "Push topic to origin/other?" when they differ. The remote may be an address containing
        // a password, hence the mask.
        const bool hasOwnName = plan.target->branch() == plan.branch;
        return fill(say("Push %1 to %2?", "把 %1 推送到 %2？"), plan.branch, hasOwnName ? maskPassword(plan.target->remote) : target);
    }
    if (wish.isCheckedOut) {
        return numbered(plan.outgoing, {"Push 1 commit to %1?", "推送 1 个提交到 %1？"},
                        {"Push %2 commits to %1?", "推送 %2 个提交到 %1？"}, target);
    }
    return numbered(plan.outgoing, {"Push 1 commit of %1 to %2?", "把 %1 的 1 个提交推送到 %2？"},
                   {"Push %3 commits of %1 to %2?", "把 %1 的 %3 个提交推送到 %2？"}, plan.branch, target);
}

// Says what the push does besides sending commits. The result is empty for an ordinary push to a
// branch that exists and whose following does not change.
QString consequence(const PushPlan& plan) {
    const QString target = plan.targetName();
    if (plan.follows) {
        if (!plan.isNew()) return {};
        return fill(plan.outgoing > 0 ? say("%1 does not exist yet: it is created. %2 goes on following %3.",
                                            "%1 还不存在：将创建它。%2 仍然跟踪 %3。")
                                      : say("%1 is created at a commit the remote already has. %2 goes on following %3.",
                                            "将在远程已有的提交上创建 %1。%2 仍然跟踪 %3。"),
                    target, plan.branch, *plan.follows);
    }
    if (!plan.setsUpstream()) return {};
    // The remote branch is already known here, so only the following changes and nothing is said
    // about creating it. In the texts %1 is the target and %2 the branch, whichever comes first in
    // the sentence.
    if (plan.seen) return fill(say("%2 follows %1 from now on.", "此后 %2 跟踪 %1。"), target, plan.branch);
    return fill(plan.outgoing > 0 ? say("%1 does not exist yet: it is created, and %2 follows it from now on.",
                                        "%1 还不存在：将创建它，此后 %2 跟踪它。")
                                  : say("%1 is created at a commit the remote already has, and %2 follows it from now on.",
                                        "将在远程已有的提交上创建 %1，此后 %2 跟踪它。"),
                target, plan.branch);
}

// Confirming goes straight to send with the plan that was shown. Going through begin would make a
// new plan, which might hold commits the dialog did not list.
void ask(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish, const QList<FileChange>& files) {
    const auto kept = project.shared_from_this();
    DialogRequest request{
        .symbol = "arrow.up.circle",
        .title = question(plan, wish),
        .message = (wish.hasMoved ? fill(say("%1 has changed since you were asked. ", "%1 在询问之后又变了。"), plan.branch) : QString()) +
                   consequence(plan),
        .confirmTitle = say("Push", "推送"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, kept, plan, wish] { send(store, *kept, plan, wish); },
    };
    // With nothing outgoing, as for a new branch at a commit the remote already has, there are no
    // files to list and no changes to view.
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
    // Comes before the check for outgoing commits, so it also stops a branch where both sides have
    // moved. That leaves only checked-out branches for RemoteIsAhead in proceed.
    if (!wish.isCheckedOut && plan.incoming > 0) {
        return fill(say("%1 has commits %2 doesn't · update %2 first", "%1 有 %2 没有的提交 · 请先更新 %2"), target, plan.branch);
    }
    // An empty result lets the push go on. Creating a branch or setting what it follows is work
    // enough without commits. With 0 outgoing and 2 incoming, an existing branch is refused as
    // having commits to pull; with 1 outgoing and 2 incoming, a checked-out one passes and proceed
    // deals with it.
    if (plan.outgoing > 0 || plan.isNew() || (plan.setsUpstream() && plan.incoming == 0)) return {};
    return plan.incoming > 0 ? fill(say("Nothing to push · %1 has commits to pull", "没有要推送的提交 · %1 有可拉取的提交"), target)
                             : fill(say("Nothing to push · %2 is level with %1", "没有要推送的提交 · %2 与 %1 一致"), target, plan.branch);
}

// A dialog that asks for one of several places, and goes on there.
void askForPlace(AppStore& store, Project& project, DialogRequest request, const std::function<Wish(int choice)>& wishFor) {
    // Fills in what both callers share; they supply the texts and the choices.
    request.symbol = "arrow.up.circle";
    request.confirmTitle = say("Push", "推送");
    request.cancelTitle = say("Cancel", "取消");
    // The answer is only an index, which wishFor turns into a Wish. It goes to begin, not send,
    // because another place needs a plan of its own.
    request.onConfirm = [&store, wishFor, kept = project.shared_from_this()](const DialogRequest::Answer& answer) {
        begin(store, *kept, wishFor(answer.choice));
    };
    store.presentDialog(std::move(request));
}

void chooseRemote(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish) {
    // There is nothing to choose from, so the user is offered to set up a remote instead.
    if (plan.remotes.isEmpty())
        return RemotesEditor::offer(store, say("This repository has no remote to push to", "这个仓库没有可推送的远程"));
    QList<DialogRequest::Choice> choices;                    // "origin" comes first, and is picked
    // Choices are added in the order of plan.remotes, since the answer is used as an index into
    // that list.
    for (const auto& remote : plan.remotes)
        choices.append({.title = remote.name, .detail = Git::shownAddresses(remote.pushPlaces())});
    const QString message = plan.follows ? say("It is created there as %1, or brought up to date.", "会在那里创建 %1，或更新它。")
                                         : say("It is created there as %1, and followed from now on.", "会在那里创建 %1，此后跟踪它。");
    const auto [items, hidden] = plan.outgoing > 0 ? Outgoing::summary(plan, {}) : DialogRequest::FileItems();
    askForPlace(store, project,
                {.title = fill(say("Push %1 to which remote?", "把 %1 推送到哪个远程？"), plan.branch),
                 .message = fill(message, plan.branch),
                 .items = items,
                 .hiddenCount = hidden,
                 .choices = choices},
                [wish, plan](int choice) {
                    Wish next = wish;
                    next.place.remote = plan.remotes[choice].name;
                    // Picking a remote counts as consent to push this commit to the branch's head
                    // there, so no second question follows. Should the next plan come out with
                    // another target or commit, proceed asks after all.
                    next.agreed = {{plan.remotes[choice].name, plan.head()}, plan.commit};
                    return next;
                });
}

// Those of the branch's own name. "origin" comes first: it is the fork of whoever has begun at another remote.
QList<Git::PushTarget> ownPlaces(const PushPlan& plan) {
    QList<Git::PushTarget> places;
    for (const auto& remote : plan.remotes) places.append({remote.name, plan.head()});
    // A target on a bare address is not among the named remotes. It is put in front so that it can
    // still be chosen.
    if (!places.contains(*plan.target)) places.prepend(*plan.target);        // on an address
    return places;
}

void askWhere(AppStore& store, Project& project, const PushPlan& plan, const Wish& wish) {
    const QString began = plan.whereItBegan->name();
    const QString follows = fill(say("A branch of its own, which %1 follows from now on.", "它自己的分支，此后 %1 跟踪它。"), plan.branch);
    // places and choices must grow in step, as the answer indexes places. The branch where the
    // work began is added last to both.
    QList<Git::PushTarget> places = ownPlaces(plan);
    QList<DialogRequest::Choice> choices;
    for (const auto& place : places) choices.append({.title = place.name(), .detail = follows});
    places.append(*plan.whereItBegan);
    choices.append({.title = began, .detail = say("Your commits become part of it right away.", "你的提交会直接成为它的一部分。")});
    askForPlace(store, project,
                {.title = fill(say("Push %1 to which branch?", "把 %1 推送到哪个分支？"), plan.branch),
                 .message = fill(say("It follows %1, where it began.", "它跟踪的是 %1，也就是它的起点。"), began),
                 .choices = choices},
                [wish, places, commit = plan.commit](int choice) {
                    Wish next = wish;
                    next.agreed = {places[choice], commit};
                    // Only the last place, where the branch began, is not to be newly followed.
                    // With two remotes there are three places: choices 0 and 1 give 1 < 3 and 2 <
                    // 3, so true; choice 2 gives 3 < 3, so false.
                    next.place = {.target = places[choice], .follows = choice + 1 < places.size()};
                    return next;
                });
}

// The order matters: a refusal first, then a remote that is ahead, and consent last, so that even
// an agreed push does not skip the first two. The parameters are values because the coroutine
// outlives its caller's locals.
Task<> proceed(AppStore& store, std::shared_ptr<Project> project, PushPlan plan, Wish wish) {
    if (const auto reason = refusal(plan, wish)) co_return store.showToast(*reason);
    if (plan.incoming > 0) co_return RemoteIsAhead::ask(store, *project, plan);
    // Turning confirm off is not enough by itself: an unusual target, a new branch or a change of
    // what is followed is still asked about.
    const bool isClear = !wish.confirm && plan.isUsual && !plan.isNew() && !plan.setsUpstream();
    // An empty agreement equals nothing, so a wish nobody has agreed to does not pass here.
    if (isClear || wish.agreed == Wish::Agreed{*plan.target, plan.commit}) co_return send(store, *project, plan, wish);
    // The files are needed only for the dialog, so they are looked up once it is certain that
    // there will be one, and in the background because that runs Git.
    const auto files = co_await background([plan, repo = project->url] {
        return quietly([&] { return plan.outgoing > 0 ? Git::changedFiles(plan, repo) : QList<FileChange>(); });
    });
    ask(store, *project, plan, wish, files);
}

void fetchFirst(AppStore& store, Project& project, Wish wish) {
    // Set before begin is called again. Otherwise a plan that still reports needsFetch would fetch
    // without end.
    wish.hasFetched = true;
    const QString title = say("Fetching…", "正在获取…");
    Activity::run(store, project, title, Activity::Stop::offered,
                  [&store, wish, awaited = AwaitedDialog::withoutField(store)](std::shared_ptr<Project> kept) -> Task<> {
        const auto fetched = co_await Activity::attempt([wish, repo = kept->url] { Git::fetchUpstream(wish.branch, repo); });
        // A failed fetch ends the push, and is reported as such, rather than going on with an
        // outdated view of the remote.
        if (!fetched)
            co_return store.showError(say("Push failed", "推送失败"), *fetched.problem, advice(*fetched.problem));
        begin(store, *kept, wish);
    });
}

// Entry to each round, first or repeated. The wish is copied and the project kept alive, as both
// are used after this function has returned.
void begin(AppStore& store, Project& project, const Wish& wish) {
    // The question of this push takes the place of an earlier one's refusal.
    const ErrandScope part(Activity::errand(project, titleOf(wish)));
    AwaitedDialog::withoutField(store, [&store, wish, kept = project.shared_from_this()]() -> Task<> {
        const auto plan =
            co_await Activity::attempt([wish, repo = kept->url] { return Git::pushPlan(wish.branch, wish.place, repo); });
        if (!plan) co_return store.showError(say("Push failed", "推送失败"), *plan.problem);
        // Fetching comes before the other branches, since the choices they offer depend on the
        // plan. The missing target is handled next, because askWhere and proceed both read it
        // without checking.
        if (plan->needsFetch && !wish.hasFetched) co_return fetchFirst(store, *kept, wish);
        if (!plan->target) co_return chooseRemote(store, *kept, *plan, wish);
        if (plan->whereItBegan) co_return askWhere(store, *kept, *plan, wish);
        co_await proceed(store, kept, *plan, wish);
    });
}

}  // namespace

// The caller decides what trying again means; the dialog only runs the given action.
void tellPart(AppStore& store, const QString& remote, const Git::PushedInPart& part, const Action& tryAgain) {
    const QString comma = say(", ", "、"), reached = part.reached.join(comma), refused = part.refused.join(comma);
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Not all of %1 has the commits", "%1 只有一部分收到了提交"), maskPassword(remote)),
        .message = fill(say("%1 has taken them, %2 has not:", "%1 已经收到，%2 没有收到："), reached, refused),
        .output = part.reason.text,
        .confirmTitle = say("Try Again", "重试"),
        .cancelTitle = say("Close", "关闭"),
        .onConfirm = tryAgain,
        .width = 640,
    });
}

// Does not check for a repository without commits. push does that itself, while commitAndPush
// comes here just after a commit, when the status may still be the old one.
static void pushCurrent(AppStore& store, Project& project, bool confirm) {
    const auto& branch = project.status.peek().branch;
    if (!branch)                                   // during a rebase, too
        return store.showToast(Activity::whatPreventsChange(project).value_or(
            say("No branch is checked out (detached HEAD) · nothing to push", "当前不在任何分支上（游离 HEAD）· 无法推送")));
    begin(store, project, {.branch = *branch, .confirm = confirm});
}

void push(AppStore& store, Project& project, bool confirm) {
    if (project.status.peek().isInitial)
        return store.showToast(say("There is no commit yet · nothing to push", "还没有提交 · 没有可推送的"));
    pushCurrent(store, project, confirm);
}

void commitAndPush(AppStore& store) {
    // A group has no single branch to push, so nothing is committed yet; the toast offers the
    // commit alone.
    if (const auto group = Groups::activeGroup(store)) {
        const auto commitOnly = [&store, group] {
            // Not when somebody has gone on to other repositories.
            if (Groups::activeGroup(store) == group) Committing::commit(store);
        };
        return store.showToast(say("The repositories of a group are pushed one by one", "分组中的仓库需要逐个推送"),
                               ToastAction{say("Commit Only", "仅提交"), commitOnly});
    }
    // The status does not know yet of the commit just made, which may be the first one.
    const ErrandScope asked{Errand::current()};
    const bool confirm = store.settings.changes.confirmCommitPush.peek();
    const auto awaited = confirm ? AwaitedDialog::withoutField(store) : nullptr;
    const auto* project = store.selectedProject();
    // Taken before the commit, because afterwards it could no longer be told which changes had
    // been left out. With a confirmed push it is not needed, as the user is asked anyway.
    const auto leftOut = project && !confirm ? LeftOut::of(*project) : LeftOut::Changes();
    // Works on the project handed to the callback, not on the selected one, since the selection
    // may have changed while the commit ran.
    Committing::commit(store, [&store, confirm, awaited, leftOut](Project& project) {
        if (confirm) return pushCurrent(store, project, true);
        spawn(store.weak_from_this(), [&store, leftOut, kept = project.shared_from_this()]() -> Task<> {
            // What a hook has committed against the user's will goes nowhere unasked.
            const auto fate = co_await LeftOut::fate(kept, leftOut, kept->lastCommit.peek());
            // Asks only if left-out changes have ended up in the commit; otherwise the push goes
            // on unconfirmed, within the limits proceed sets.
            pushCurrent(store, *kept, fate.isInCommit());
        });
    });
}

// Does nothing for refs that are not local. confirm keeps its default of true.
void pushBranch(AppStore& store, Project& project, const GitRef& ref) {
    if (ref.kind == GitRef::Kind::local) begin(store, project, {.branch = ref.shortName, .isCheckedOut = ref.isHead});
}

// Holds on to the target of the earlier plan but carries no agreement over, so the new commits
// need a new answer. Whether the branch is checked out is read afresh, as that may have changed
// too.
void askAgain(AppStore& store, Project& project, const PushPlan& plan) {
    const bool isCheckedOut = project.status.peek().branch == plan.branch;
    const Git::PushWish place{.target = plan.target};
    begin(store, project, {.branch = plan.branch, .isCheckedOut = isCheckedOut, .place = place, .hasMoved = true});
}

// Git counts as pushed what any of the addresses has taken, so nobody else would tell.
static void tellUnfinished(AppStore& store, std::shared_ptr<Project> project, const Git::PushTarget& target,
                           const Git::UnfinishedPush& push) {
    const QString branch = push.branch;
    // Push in this dialog is the consent, so the missed commit is entered as agreed beforehand. If
    // the branch has gained commits since, the plan names another one and the usual question
    // appears.
    const Wish wish{.branch = branch,
                    .isCheckedOut = project->status.peek().branch == branch,
                    .place = {.target = target},
                    .agreed = {{target, push.commit}}};
    const ErrandScope part(Activity::errand(*project, titleOf(wish)));
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Not all of %1 has the commits", "%1 只有一部分收到了提交"), target.remote),
        .message = fill(say("The last push of %1 did not reach all of its addresses.", "上次推送 %1 没有到达它的所有地址。"), branch),
        .confirmTitle = say("Push", "推送"),
        .cancelTitle = say("Close", "关闭"),
        .onConfirm = [=, &store] { begin(store, *project, wish); },
    });
}

// Gives Git the pushes stored by earlier runs, or an empty object if there are none, together with
// a function that stores the list again. Storing is passed on to the main thread.
static void keepUnfinished() {
    static const QString preference = "unfinishedPushes";
    Git::setUnfinishedPushes(preferences().dictionary(preference).value_or(QJsonObject()), [](const QJsonObject& all) {
        onMain([all] { preferences().set(preference, all); });
    });
}

void offerUnfinished(AppStore& store, Project& project) {
    static std::once_flag once;
    // Must come before the lookup below, which would otherwise not know of pushes from earlier
    // runs.
    std::call_once(once, keepUnfinished);
    static QSet<QString> looked;
    if (looked.contains(project.key)) return;
    // Entered before the lookup starts, so that a second call while it is running does not bring
    // up the same dialogs twice.
    looked.insert(project.key);
    const ErrandScope nobodyWaits(Errand::unasked());
    spawn(store.weak_from_this(), [&store, kept = project.shared_from_this()]() -> Task<> {
        const auto missed =
            co_await background([repo = kept->url] { return quietly([&] { return Git::pushesMissedInPart(repo); }); });
        // One dialog for each missed push, so a repository with several gets several.
        for (const auto& [target, push] : missed) tellUnfinished(store, kept, target, push);
    });
}

}  // namespace qorv::Pushing
