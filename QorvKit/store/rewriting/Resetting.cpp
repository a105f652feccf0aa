/*
 * Moves the checked-out branch to another commit, after telling what that costs. confirm() first
 * works out a Plan from the repository, ends with a toast if HEAD is there already, and otherwise
 * passes the plan to ask(). The dialog turns the plan into sentences and offers four modes; its
 * answer leads to reset(), which runs Git and reports the move or the problem. The plan serves the
 * dialog alone: the reset itself gets just the target, the label and the mode.
 */
#include "store/rewriting/Resetting.h"

#include "git/branches/History.h"
#include "git/rewriting/HeadMove.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/branches/FilesInTheWay.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"
#include "store/sync/Outgoing.h"

namespace qorv::Resetting {

namespace {

// The dialog lists no more than these; the rest are given as a number.
constexpr int shownCommits = 5;
// Indexed by int(ResetMode), so the order must be that of the enum and of modes().
constexpr const char* modeNames[] = {"Soft", "Mixed", "Hard", "Keep"};

// What the move does to the branch.
struct Plan {
    QString label;                                 // of the branch
    bool isThere = false;                          // already
    QList<Commit> leaving = {};                    // the first of them, newest first
    // These count the whole ranges, while `leaving` is cut at `shownCommits`. `unpushed` is a part
    // of `leavingCount`, so it can't exceed it while the refs stand still.
    int leavingCount = 0, unpushed = 0, gained = 0;
};

// Take a branch A-B-C-D with HEAD at D, and a target E whose parent is B. C and D leave, so
// leavingCount is 2, and gained is 1 for E. With B as the target the same two leave and nothing is
// gained. When HEAD is detached the label is "HEAD".
Plan planOf(const QString& target, const Location& repo) {
    Plan plan{.label = Git::currentBranch(repo).value_or("HEAD"), .isThere = Git::headCommit(repo) == target};
    if (plan.isThere) return plan;
    // What HEAD reaches and the target does not: the commits that leave.
    const QString range = target + "..HEAD";
    // The results are unpacked by position, so the calls below must stay in the order of these
    // four fields. The third leaves out what a remote-tracking branch reaches; the last turns the
    // range round to find what is gained.
    std::tie(plan.leaving, plan.leavingCount, plan.unpushed, plan.gained) =
        inParallel([&] { return Git::log({range}, shownCommits, repo); },
                   [&] { return Git::countCommits({range}, repo); },
                   [&] { return Git::countCommits({range, "--not", "--remotes"}, repo); },
                   [&] { return Git::countCommits({"HEAD.." + target}, repo); });
    return plan;
}

// One line for each fact, with what is gained first. A plain step back on the same line gains
// nothing and skips that line; a step forward says that no commit leaves.
QString consequence(const Plan& plan) {
    QStringList lines;
    if (plan.gained > 0) {
        lines << (plan.gained == 1
                      ? fill(say("%1 gains 1 commit it does not have.", "%1 会多出 1 个它原本没有的提交。"), plan.label)
                      : fill(say("%1 gains %2 commits it does not have.", "%1 会多出 %2 个它原本没有的提交。"), plan.label,
                             plan.gained));
    }
    switch (plan.leavingCount) {
        case 0: lines << fill(say("No commit leaves %1.", "不会有提交离开 %1。"), plan.label); break;
        case 1: lines << fill(say("1 commit leaves %1:", "有 1 个提交将离开 %1："), plan.label); break;
        default: lines << fill(say("%2 commits leave %1:", "有 %2 个提交将离开 %1："), plan.label, plan.leavingCount);
    }
    // With 4 leaving and 1 of them unpushed, 3 are on a remote as far as the local tracking refs
    // know, and the plural sentence is used. At 0 there is no warning.
    if (const int pushed = plan.leavingCount - plan.unpushed; pushed > 0) {
        const QString one = say("1 of them is already on the remote: %1 will be behind it, "
                                "and only a force push could take it off there.",
                                "其中 1 个已经推送到远程：%1 会落后于远程，只有强制推送才能把它从远程去掉。");
        const QString many = say("%2 of them are already on the remote: %1 will be behind it, "
                                 "and only a force push could take them off there.",
                                 "其中 %2 个已经推送到远程：%1 会落后于远程，只有强制推送才能把它们从远程去掉。");
        lines << fill(pushed == 1 ? one : many, plan.label, pushed);
    }
    return lines.join('\n');
}

// The place in this list becomes the mode: ask() casts the chosen index to ResetMode. Reordering
// the entries without the enum would run another mode than the one picked.
QList<DialogRequest::Choice> modes() {
    return {
        {.title = "Soft",
         .detail = say("The changes of the commits after it come back staged; local changes stay as they are.",
                       "其后提交的改动回到暂存区；本地改动保持不变。")},
        {.title = "Mixed",
         .detail = say("The changes of the commits after it come back as local changes, with yours.",
                       "其后提交的改动变回本地改动，和你现有的改动放在一起。")},
        {.title = "Hard",
         .detail = say("The commits after it and every local change to tracked files are thrown away. New files stay, but for "
                       "those in whose place it has one.",
                       "其后的提交和已跟踪文件的所有本地改动都会丢弃。新文件保留，除非目标提交在同一位置也有文件。"),
         .destructive = true},
        {.title = "Keep",
         .detail = say("The commits after it are thrown away; your local changes stay. Refused if they touch the same files.",
                       "其后的提交会丢弃，本地改动保留。如果两者改了同一个文件，git 会拒绝。")},
    };
}

// Also the way to try again, so whether the project can be changed is asked at each call, even
// though confirm() has asked before the dialog.
void reset(AppStore& store, Project& project, const QString& target, const QString& label, ResetMode mode) {
    if (!Activity::canChange(store, project)) return;
    Activity::run(store, project, say("Resetting…", "正在重置…"), Activity::Stop::refused,
                  [&store, target, label, mode](std::shared_ptr<Project> kept) -> Task<> {
        // Read before the change starts and passed in by value, so that the work needs nothing
        // from the project but its location.
        const bool isTicking = !kept->isStaging();
        const auto move = co_await Activity::change(*kept, [target, mode, isTicking, repo = kept->url] {
            HeadMove move = Git::reset(target, mode, repo);
            // New files that come back are added again, so that they are ticked like all else. If that fails, the list shows them
            // without ticks.
            if (mode == ResetMode::mixed && isTicking) quietly([&] { Git::keepNewFiles(move, repo); });
            return move;
        });
        if (move) {
            const QString message =
                fill(say("Reset %1 to %2 (%3)", "已将 %1 重置到 %2（%3）"), label, target.left(7), modeNames[int(mode)]);
            co_return HeadMoves::showMoved(store, *kept, message, *move);
        }
        // Keeps the mode that was picked, so a second try does not ask again.
        const auto again = [=, &store] { reset(store, *kept, target, label, mode); };
        const QString title = fill(say("Could not reset %1", "无法重置 %1"), label);
        // When this returns true it has taken over the answer to the problem, and a second message
        // would only get in its way.
        if (FilesInTheWay::offerToDelete(store, *kept, title, *move.problem, again)) co_return;
        const QString advice = say("Keep refuses when your local changes are in files those commits changed. "
                                   "Pick Mixed to keep both, or stash them first.",
                                   "如果本地改动所在的文件也被那些提交改过，Keep 会拒绝。可以改用 Mixed 两者都保留，或先贮藏本地改动。");
        // The advice is about Keep's own refusal, so the other modes show the error without it.
        store.showError(title, *move.problem, mode == ResetMode::keep ? std::optional(advice) : std::nullopt);
    });
}

// The callback holds the project by a shared pointer, so that it outlives the wait for an answer.
// If 12 commits leave and 5 are listed, hiddenCount is 7. Mixed is picked beforehand.
void ask(AppStore& store, Project& project, const QString& target, const Plan& plan) {
    const auto answered = [&store, target, label = plan.label,
                           kept = project.shared_from_this()](const DialogRequest::Answer& answer) {
        reset(store, *kept, target, label, ResetMode(answer.choice));
    };
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.uturn.backward.circle",
        .title = fill(say("Reset %1 to %2?", "将 %1 重置到 %2？"), plan.label, target.left(7)),
        .message = consequence(plan),
        .items = Outgoing::commitItems(plan.leaving, "minus.circle"),
        .hiddenCount = plan.leavingCount - int(plan.leaving.size()),
        .confirmTitle = say("Reset", "重置"),
        .cancelTitle = say("Cancel", "取消"),
        .choices = modes(),
        .choice = int(ResetMode::mixed),
        .onConfirm = answered,
    });
}

}  // namespace

// The plan needs several Git calls, so the dialog appears after them rather than at once. A
// failure while planning is shown as an error, and nothing has been moved by then.
void confirm(AppStore& store, Project& project, const Commit& to) {
    if (!Activity::canChange(store, project)) return;
    AwaitedDialog::withoutField(store, [&store, target = to.hash, kept = project.shared_from_this()]() -> Task<> {
        const auto plan = co_await Activity::attempt([target, repo = kept->url] { return planOf(target, repo); });
        if (!plan) co_return store.showError(say("Could not reset", "无法重置"), *plan.problem);
        // Left out of the dialog altogether: planOf() returns early here and its counts are still
        // 0, which would read as a real answer.
        if (plan->isThere) co_return store.showToast(fill(say("%1 is already at %2", "%1 已经在 %2"), plan->label, target.left(7)));
        ask(store, *kept, target, *plan);
    });
}

}  // namespace qorv::Resetting
