/*
 * Carries a stopped merge, rebase, cherry-pick or revert on, past a commit, or back to its start.
 * Each way runs its Git step through take, which notes the stashes and the move before the step
 * and compares afterwards, so that the final message can offer to undo the whole operation and not
 * just the last step. Continue and skip share go, which tells apart a failure, a planned pause and
 * the end; abort has an ending of its own. The dialogs close themselves with the help of onceGone
 * when their subject has disappeared.
 */
#include "store/rewriting/Operations.h"

#include "git/committing/Continuing.h"
#include "git/rewriting/StoppedMove.h"
#include "git/status/RebaseStop.h"
#include "model/Following.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/Comparisons.h"
#include "store/Viewing.h"
#include "store/branches/FilesInTheWay.h"
#include "store/committing/Committing.h"
#include "store/rewriting/HeadMoves.h"
#include "store/stashes/EditsAside.h"
#include "store/sync/Activity.h"

namespace qorv::Operations {

// The returned function is true only after the state has been seen and is gone again. Status
// readings of no, yes, yes, no give false, false, false, true. Without `wasThere`, a dialog opened
// before the status has caught up with Git would close at once. The memory lives in the closure,
// so each dialog needs its own call.
std::function<bool()> onceGone(Project& project, std::function<bool(const RepoStatus&)> isThere) {
    return [isThere = std::move(isThere), kept = project.shared_from_this(), wasThere = false]() mutable {
        const bool is = isThere(*kept->status);
        wasThere |= is;
        return wasThere && !is;
    };
}

void showFiles(AppStore& store) {
    // The popup would cover the list of files; other popups are left alone.
    if (store.popup.peek() == Popup::gitGraph) store.closePopup(false);
    Comparisons::endComparison(store);             // which stands in place of that list
    Viewing::showTab(store, ProjectTab::changes);
}

void showConflictHelp(AppStore& store, Project& project, const QString& title, const QString& next) {
    const QString help = say("The files in conflict are marked in the Changes list. "
                             "Open one to pick a side for each conflict, then mark it resolved.",
                             "冲突的文件已在变更列表中标出。打开文件为每处冲突选择保留哪一边，然后标记为已解决。");
    // Stays until the count of conflicts falls to zero, and is then over even if the user never
    // pressed OK.
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = title,
        .message = next.isEmpty() ? help : help + "\n\n" + next,
        .confirmTitle = say("OK", "确定"),
        .onConfirm = [&store] { showFiles(store); },
        .isOver = onceGone(project, [](const RepoStatus& status) { return status.conflictCount() > 0; }),
    });
}

// What has become of an operation that went on. It may have stopped once more.
struct Step {
    // Filled in after a failed step too, since its `left` tells where local edits are now.
    HeadMove moved;                                // all that the operation has moved, once it is over
    std::optional<Git::RebaseStop> stop = {};      // where it stands until then
    // Set if the step threw. Then `stop` is empty, and HeadMoves::report finds out where things
    // stand.
    std::optional<Error> problem = {};
};

static Step take(RepoOperation operation, const std::function<void(const Location&)>& step, const Location& repo) {
    // Both readings must come before the step: it may add or use up stashes, and once it ends the
    // operation, the record of where that began may be gone.
    const Git::StashesBefore before(repo);
    const HeadMove move = Git::stoppedMove(operation, repo);
    std::optional<Error> problem;
    // The error is kept and not passed on, so that Git::withEnd still runs and the caller learns
    // of edits left in a stash.
    try {
        step(repo);
    } catch (const Error& error) {
        problem = error;
    }
    // After a failure the stop isn't asked for. A stop without a problem thus means a pause that
    // belongs to the rebase, as for editing.
    return {Git::withEnd(move, before, repo), problem ? std::nullopt : Git::rebaseStop(repo), problem};
}

static QString standsAt(const Git::RebaseStop& stop) {
    return stop.reason == Git::RebaseStop::Reason::editing
               ? fill(say("The rebase stands at “%1”, to be edited · Continue goes on", "变基停在“%1”，等待编辑 · 点“继续”往下进行"), stop.what)
               : say("The rebase pauses here, as planned · Continue goes on", "变基按计划在这里暂停 · 点“继续”往下进行");
}

// `done` is told at the end of the whole operation.
static Task<> go(AppStore& store, std::shared_ptr<Project> project, HeadMoves::Failed failed,
                 std::function<void(const Location&)> step, QString done) {
    const auto ended = co_await Activity::change(*project, [=, operation = failed.operation, repo = project->url] {
        return take(operation, step, repo);
    });
    // There are two ways to fail: the step threw and take wrote it down, or take itself gave no
    // result. In the second case there is no Step, so nothing can be said about a stash.
    if (const auto problem = ended ? ended->problem : ended.problem) {
        failed.problem = *problem;
        if (ended) failed.kept = ended->moved.left.stash;
        co_return co_await HeadMoves::report(store, project, failed);
    }
    // The operation isn't over yet, so no undo is offered. Only the stash is passed on to be told;
    // `done` waits for the real end.
    if (ended->stop) {
        store.showToast(standsAt(*ended->stop));
        EditsAside::tell(store, *project, standsAt(*ended->stop), {.stash = ended->moved.left.stash});
    } else {
        HeadMoves::showMoved(store, *project, done, ended->moved);
    }
}

static QString nothingInProgress() { return say("No merge or rebase is in progress", "当前没有进行中的合并或变基"); }

void proceed(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    if (!operation) return store.showToast(nothingInProgress());
    // Relies on the last known status. Git would refuse to go on with unmerged files, so the user
    // is told beforehand.
    if (project.status.peek().conflictCount() > 0) return store.showToast(say("Resolve the conflicts first", "请先解决冲突"));
    // A merge ends with an ordinary commit, so this goes through the commit action of the app.
    // That one works on the selected project, which is why the project is selected first.
    if (*operation == RepoOperation::merge) {
        if (&project != store.selectedProject()) Viewing::select(store, project);
        Committing::revealChanges(store);
        return Committing::commit(store);
    }
    const QString title = fill(say("Continuing the %1…", "正在继续%1…"), operationName(*operation));
    Activity::run(store, project, title, Activity::Stop::refused,
                  [&store, operation = *operation](std::shared_ptr<Project> kept) -> Task<> {
        // Text typed in the viewer has to be on disk before Git takes up the files, or the commit
        // would miss it. If saving fails or text is still lacking, nothing is continued.
        if (!co_await store.viewer->typed->saveAndWait({kept->url}) || Committing::lacksTypedText(store, *kept)) co_return;
        // Ticks that are still being worked on would make the list of included files below out of
        // date.
        if (kept->ticks.isTicking()) co_await kept->following.upToDate();
        const auto files = Committing::included(*kept);
        // When the project uses staging, the index decides what goes in, and no list is handed
        // over. Otherwise the ticked files are passed, whole ones and those ticked in part.
        const auto ticked = kept->isStaging() ? std::nullopt : std::optional(WorkingTree::Ticked{files.whole, files.inPart});
        // No `again` is set: the operation is still stopped, so Continue in the list serves as the
        // retry.
        HeadMoves::Failed failed{.operation = operation,
                                 .title = fill(say("Could not continue the %1", "无法继续%1"), operationName(operation))};
        // Replaces the usual title, as the user has already been through one stop of this
        // operation.
        failed.stoppedTitle = say("Stopped at more conflicts", "又在冲突处停下了");
        const auto step = [=](const Location& repo) { WorkingTree::continueWith(ticked, operation, repo); };
        // With its name: long afterwards the menu offers to undo just that.
        co_await go(store, kept, failed, step, fill(say("The %1 is done", "%1已完成"), operationName(operation)));
    });
}

// ---------------------------------------------------------------------------------------------------- Leaving a commit out

static void skipNow(AppStore& store, Project& project, RepoOperation operation) {
    // Saved before the skip, so that typed text isn't written later over files which the skip has
    // changed.
    store.viewer->typed->save();
    const QString title = say("Skipping…", "正在跳过…");
    Activity::run(store, project, title, Activity::Stop::refused, [&store, operation](std::shared_ptr<Project> kept) -> Task<> {
        // Checked apart from the skip itself. An obstacle found here leaves the operation where it
        // stands, and can be answered with an offer to delete the files and skip again.
        const auto checked = co_await Activity::change(*kept, [repo = kept->url] { Git::checkSkip(repo); });
        if (!checked) {
            const QString title = say("Could not skip the commit", "无法跳过这个提交");
            const Action again = [=, &store] { skipNow(store, *kept, operation); };
            if (!FilesInTheWay::offerToDelete(store, *kept, title, *checked.problem, again))
                store.showError(title, *checked.problem);
            co_return;
        }
        const QString done = fill(say("Skipped · the %1 is done", "已跳过 · %1已完成"), operationName(operation));
        // Failed gets the operation alone; report fills in the title, and there is no stash to
        // offer.
        co_await go(store, kept, {operation}, [operation](const Location& repo) { Git::skip(operation, repo); }, done);
    });
}

static void confirmSkip(AppStore& store, Project& project, RepoOperation operation) {
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "forward.end",
        .title = say("Skip this commit?", "跳过这个提交？"),
        .message = fill(say("Its changes are left out of the %1, and so are the conflict resolutions made for it. "
                            "The %1 goes on with the next commit.",
                            "它的改动不会进入这次%1，为它解决的冲突也一并丢弃。之后从下一个提交继续。"),
                        operationName(operation)),
        .confirmTitle = say("Skip", "跳过"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, operation, kept = project.shared_from_this()] {
            // The operation may have been finished or aborted in a terminal while the dialog was
            // open. Confirming then does nothing, instead of skipping in some other operation.
            if (kept->status.peek().operation == operation) skipNow(store, *kept, operation);
        },
    });
}

void skip(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    // A merge is a single step with no next commit to go on with, so there is nothing to skip to.
    if (!operation || *operation == RepoOperation::merge) return;
    AwaitedDialog::withoutField(store, [&store, operation = *operation, kept = project.shared_from_this()]() -> Task<> {
        // Asked first, since the status alone doesn't tell a commit without changes from one that
        // was never applied. If the question fails, the commit counts as applied and the list of
        // changes decides.
        const auto stop = co_await Activity::attempt([repo = kept->url] { return Git::rebaseStop(repo); });
        // Where a filter has failed, there is nothing of the commit to be seen.
        const bool isApplied = !stop || !*stop || (*stop)->reason != Git::RebaseStop::Reason::notApplied;
        const bool losesNothing = isApplied && kept->status.peek().changes.isEmpty();
        // With an applied commit and no changes in the list, nothing can be lost, and the skip
        // runs without a question. One changed file, or a commit that was not applied, leads to
        // the dialog.
        losesNothing ? skipNow(store, *kept, operation) : confirmSkip(store, *kept, operation);
    });
}

// ---------------------------------------------------------------------------------------------------- Going back

static void abort(AppStore& store, Project& project, RepoOperation operation) {
    // Edits that are saved later would be joined with the files that come back.
    store.viewer->typed->save();
    // The same path as for a step forward: take notes the state before the abort, so even the
    // abort can be undone from the message that follows.
    const QString title = say("Aborting…", "正在中止…");
    Activity::run(store, project, title, Activity::Stop::refused, [&store, operation](std::shared_ptr<Project> kept) -> Task<> {
        const auto ended = co_await Activity::change(*kept, [operation, repo = kept->url] {
            return take(operation, [operation](const Location& repo) { Git::abortOperation(operation, repo); }, repo);
        });
        const auto problem = ended ? ended->problem : ended.problem;
        if (!problem)
            co_return HeadMoves::showMoved(store, *kept, say("Aborted · back to where you were", "已中止 · 回到了开始之前"), ended->moved);
        const QString title = fill(say("Could not abort the %1", "无法中止%1"), operationName(operation));
        // Runs after the files in the way are deleted, and begins with saving typed text once
        // more.
        const Action again = [=, &store] { abort(store, *kept, operation); };
        if (FilesInTheWay::offerToDelete(store, *kept, title, *problem, again)) co_return;
        // What it had stopped at is known already.
        const auto edits = ended ? ended->moved.left.stash : std::nullopt;
        // The stash is mentioned only if the step left one behind; otherwise the error stands
        // without advice.
        store.showError(title, *problem,
                        edits ? std::optional(EditsAside::whereTheyAre(*edits)) : std::nullopt);
    });
}

void confirmAbort(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    if (!operation) return store.showToast(nothingInProgress());
    // The text depends on the operation in progress now, and the closure keeps that same one, so
    // what is aborted is what the dialog named.
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "xmark.octagon",
        .title = fill(say("Abort the %1?", "中止%1？"), operationName(*operation)),
        .message = fill(say("The branch goes back to where it was before the %1 started, "
                            "and what it brought in is dropped, conflict resolutions included.",
                            "分支会回到%1开始之前的状态，它带来的改动（包括已解决的冲突）都会丢弃。"),
                        operationName(*operation)),
        .confirmTitle = say("Abort", "中止"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, operation = *operation, kept = project.shared_from_this()] { abort(store, *kept, operation); },
    });
}

}  // namespace qorv::Operations
