/*
 * Settles a push to a remote branch that holds commits the local one lacks, through dialogs that
 * lead to one of two ways out. Both entry points let remedy() choose how the commits come in: by a
 * pull, by a pull once the branch follows the remote one, or by a fetch and a merge. The question
 * before a push may also offer to replace them, which takes a second, destructive dialog and
 * leaves a way back when it succeeds. Buttons and activities hold copies of the plan and a shared
 * pointer to the project, as they run after the caller has returned.
 */
#include "store/sync/RemoteIsAhead.h"

#include "git/Git.h"
#include "git/Said.h"
#include "git/branches/GitRef.h"
#include "git/remotes/Syncing.h"
#include "model/Following.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/committing/Committing.h"
#include "store/rewriting/Merging.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
#include "store/sync/Outgoing.h"
#include "store/sync/Pulling.h"
#include "store/sync/Pushing.h"
#include "store/sync/WayBack.h"

namespace qorv::RemoteIsAhead {

namespace {

using Git::PushPlan;

// ---------------------------------------------------------------------------------------------------- Bringing its commits in

Git::RemoteBranch placeOf(const PushPlan& plan) { return {plan.target->remote, plan.target->branch()}; }

// Runs `next` once the activity is over, and the status knows of what has changed.
void afterwards(AppStore& store, std::shared_ptr<Project> project, std::function<void(Project&)> next) {
    // Spawned as a task of its own, so that the calling activity can end while this one still
    // waits. The shared pointer keeps the project alive until `next` has run.
    spawn(store.weak_from_this(), [project, next = std::move(next)]() -> Task<> {
        co_await project->following.upToDate();
        next(*project);
    });
}

// A branch may not follow the remote one yet, as when both were made by themselves.
void followAndPull(AppStore& store, Project& project, const PushPlan& plan) {
    const QString title = say("Fetching…", "正在获取…");
    Activity::run(store, project, title, Activity::Stop::offered, [&store, plan](std::shared_ptr<Project> kept) -> Task<> {
        // A failure comes back as a value with its problem, so it is told here and no pull starts
        // on a branch that still follows nothing.
        const auto follows =
            co_await Activity::attempt([plan, repo = kept->url] { Git::followRemoteBranch(plan.branch, placeOf(plan), repo); });
        if (!follows)
            co_return store.showError(say("Pull failed", "拉取失败"), *follows.problem, advice(*follows.problem));
        afterwards(store, kept, [&store](Project& project) { Pulling::pull(store, project); });
    });
}

// A pull would bring the commits of what the branch follows, which is another one.
void fetchAndMerge(AppStore& store, Project& project, const PushPlan& plan) {
    const QString title = say("Fetching…", "正在获取…");
    Activity::run(store, project, title, Activity::Stop::offered, [&store, plan](std::shared_ptr<Project> kept) -> Task<> {
        const auto fetched =
            co_await Activity::attempt([plan, repo = kept->url] { return Git::fetchBranch(placeOf(plan), repo); });
        if (!fetched)
            co_return store.showError(say("Fetch failed", "获取失败"), *fetched.problem, advice(*fetched.problem));
        // The merge takes what this very fetch has returned, together with the name of the target,
        // so it does not depend on what the branch follows.
        const Merging::Target theirs{*fetched, plan.targetName()};
        afterwards(store, kept, [&store, theirs](Project& project) { Merging::merge(store, project, theirs); });
    });
}

// One way of bringing the commits in, with everything a dialog needs for it. Title, sentence and
// step are chosen together, so a button cannot say one thing and do another.
struct Remedy {
    QString title;                                 // of its button
    QString sentence;
    Action run;
};

// Goes through three cases in order. If the target is what the branch follows, a pull is enough.
// If the push would have set it as the upstream, the branch is made to follow it first and then
// pulled. Otherwise the branch follows something else, and the target is fetched and merged by
// itself: with a target named `origin/release`, the button reads "Merge origin/release".
Remedy remedy(AppStore& store, Project& project, const PushPlan& plan) {
    // Binds a step to copies of what it needs. The plan and the project arrive here by reference,
    // and those references may be gone when the button is pressed.
    const auto doing = [&](auto step) {
        return [&store, plan, step, kept = project.shared_from_this()] { step(store, *kept, plan); };
    };
    const QString pull = say("Pull", "拉取"), pullFirst = say("Pull them first, then push.", "请先拉取，再推送。");
    if (plan.isUpstream)
        return {pull, pullFirst,
                doing([](AppStore& store, Project& project, const PushPlan&) { Pulling::pull(store, project); })};
    if (plan.setsUpstream()) return {pull, pullFirst, doing(followAndPull)};
    return {fill(say("Merge %1", "合并 %1"), plan.targetName()), say("Merge them first, then push.", "请先合并，再推送。"),
            doing(fetchAndMerge)};
}

// ---------------------------------------------------------------------------------------------------- Replacing them

bool hasMovedOn(const Error& problem) { return Git::says(problem, Git::Said::remoteHasMoved); }

// Only a remote that has moved gets the explanation that nothing was overwritten, as it would be
// no answer to any other problem; those get the general advice.
void reportForce(AppStore& store, const PushPlan& plan, const Error& problem) {
    const QString explanation = fill(say("%1 has moved on since it was last fetched, so nothing was overwritten. "
                                         "Fetch, look at what came in, then decide again.",
                                         "%1 在上次获取后又有了新提交，所以没有覆盖任何内容。请先获取，看看新来的提交，再决定。"),
                                     plan.targetName());
    store.showError(say("Force push failed", "强制推送失败"), problem,
                    hasMovedOn(problem) ? std::optional(explanation) : advice(problem));
}

// Gives the remote branch its old commits back, unless somebody has pushed since.
void takeBackForce(const PushPlan& plan, const Location& repo) {
    try {
        // Compared with forcePush() the two commits have changed places: `seen` is what the remote
        // branch goes back to, and `plan.commit` is what this push had put there. A result in part
        // comes back as a value, and is thrown so that it counts as a failure like the others.
        if (const auto part = Git::takeForceBack(plan.branch, *plan.seen, *plan.target, plan.commit, repo)) throw part->reason;
    } catch (const Git::Failure& failure) {
        // Any other failure goes on unchanged, with its own text, to whoever runs the way back.
        if (!hasMovedOn(failure)) throw;
        const QString reason = say("%1 has moved on since, so it was left alone.", "%1 之后又有了新提交，所以没有撤销。");
        throw Git::Failure{{.text = fill(reason, plan.targetName())}};
    }
}

// Sorts the outcome in a fixed order: a branch that has moved, any other failure, a success in
// part, a full success. The result may be read only after both checks for failure.
void force(AppStore& store, Project& project, const PushPlan& plan) {
    const QString title = say("Force pushing…", "正在强制推送…");
    Activity::run(store, project, title, Activity::Stop::offered, [&store, plan](std::shared_ptr<Project> kept) -> Task<> {
        const auto pushed = co_await Activity::send(kept, [plan, repo = kept->url] {
            return Git::forcePush(plan.branch, plan.commit, *plan.target, *plan.seen, repo);
        });
        // The plan was agreed to for a state that no longer holds, so this code leads back to a
        // question instead of an error message.
        if (!pushed && pushed.problem->code == Git::branchHasMoved) co_return Pushing::askAgain(store, *kept, plan);
        if (!pushed) co_return reportForce(store, plan, *pushed.problem);
        // Stands before the look at a partial success, so that the commit is noted as pushed in
        // that case too.
        Committing::wasPushed(plan.commit);
        // After a success in part no undo is offered. `again` repeats the whole force push with
        // the same plan, and without a new question.
        if (const auto& part = *pushed) {
            const auto again = [&store, plan, kept] { force(store, *kept, plan); };
            co_return Pushing::tellPart(store, plan.target->remote, *part, again);
        }
        const QString message = fill(say("Force-pushed %1 to %2", "已强制推送 %1 到 %2"), plan.branch, plan.targetName());
        // Offers the old commits back under the short form of their hash: a `seen` of 0123456789
        // is shown as 0123456.
        Activity::tellUndoable(store, *kept, message, {
            .run = [plan](const Location& repo) { takeBackForce(plan, repo); },
            .done = fill(say("Undone · %1 is back at %2", "已撤销 · %1 回到了 %2"), plan.targetName(), plan.seen->left(7)),
            .isOnServer = true,
        });
    });
}

// The last question before force(). It lists the commits that would be lost, and `hiddenCount`
// tells of those the list leaves out: with 30 incoming and 20 of them in the plan, it is 10.
void confirmForce(AppStore& store, Project& project, const PushPlan& plan) {
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Force push %1 to %2?", "强制推送 %1 到 %2？"), plan.branch, plan.targetName()),
        .message = fill(say("%1 becomes %2 as it is here, and the commits below go off the remote, for everyone who uses it. "
                            "If someone pushed to %1 since it was last fetched, nothing is overwritten.",
                            "%1 会变成本地 %2 的样子，下面这些提交会从远程去掉，影响所有使用它的人。"
                            "如果上次获取后有人推送过 %1，则不会覆盖任何内容。"),
                        plan.targetName(), plan.branch),
        .items = Outgoing::commitItems(plan.incomingCommits, "minus.circle"),
        .hiddenCount = plan.incoming - int(plan.incomingCommits.size()),
        .confirmTitle = say("Force Push", "强制推送"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, plan, kept = project.shared_from_this()] { force(store, *kept, plan); },
    });
}

}  // namespace

// Builds its question from the plan alone, so Git is not asked for anything until a button is
// pressed.
void ask(AppStore& store, Project& project, const PushPlan& plan) {
    const Remedy first = remedy(store, project, plan);
    // English needs a space between two sentences and Chinese does not, hence the say() with an
    // empty second text. The sentence on force pushing carries its own leading space in English
    // for the same reason.
    QString message = fill(say("%1 has the commits below, which %2 does not.", "%1 有下面这些 %2 没有的提交。"),
                           plan.targetName(), plan.branch) +
                      say(" ", "") + first.sentence;
    if (plan.canForce) {
        message +=
            fill(say(" If %2 was rewritten on purpose (amend, rebase, reset), Force Push replaces them on the remote instead.",
                     "如果 %2 是有意改写的（修改提交、变基、重置），可以用“强制推送”在远程替换掉它们。"),
                 plan.targetName(), plan.branch);
    }
    DialogRequest request{
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.branch",
        .title = fill(say("%1 and %2 have both moved on", "%1 与 %2 各自有了新提交"), plan.branch, plan.targetName()),
        .message = message,
        .items = Outgoing::commitItems(plan.incomingCommits),
        .hiddenCount = plan.incoming - int(plan.incomingCommits.size()),
        .confirmTitle = first.title,
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = first.run,
    };
    // The button leads to confirmForce() and not to force(), so nothing is overwritten by a single
    // press in this dialog.
    if (plan.canForce) {
        request.alternateTitle = say("Force Push…", "强制推送…");
        request.onAlternate = [&store, kept = project.shared_from_this(), plan] { confirmForce(store, *kept, plan); };
    }
    store.presentDialog(std::move(request));
}

// The plan was made before the server refused, so its list of commits may lack the very ones that
// were the reason. The dialog therefore shows the text of the problem in place of a list, and
// offers the remedy but no force push.
void reportRejection(AppStore& store, Project& project, const PushPlan& plan, const Error& problem) {
    const Remedy first = remedy(store, project, plan);
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.down.circle",
        .title = fill(say("Push rejected: %1 has commits you don't have", "推送被拒绝：%1 有你本地没有的提交"), plan.targetName()),
        .message = first.sentence,
        .output = problem.text,
        .confirmTitle = first.title,
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = first.run,
    });
}

}  // namespace qorv::RemoteIsAhead
