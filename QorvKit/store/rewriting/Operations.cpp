#include "store/rewriting/Operations.h"

#include "git/branches/StoppedMove.h"
#include "git/committing/Continuing.h"
#include "model/Following.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/Comparisons.h"
#include "store/Viewing.h"
#include "store/committing/Committing.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"

namespace qorv::Operations {

void showConflictHelp(AppStore& store, const QString& title, const QString& next) {
    const QString help = say("The files in conflict are marked in the Changes list. "
                             "Open one to pick a side for each conflict, then mark it resolved.",
                             "冲突的文件已在变更列表中标出。打开文件为每处冲突选择保留哪一边，然后标记为已解决。");
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = title,
        .message = next.isEmpty() ? help : help + "\n\n" + next,
        .confirmTitle = say("OK", "确定"),
        .onConfirm = [&store] {
            if (store.popup.peek() == Popup::gitGraph) store.closePopup(false);
            Comparisons::endComparison(store);     // which stands in place of that list
            Viewing::showTab(store, ProjectTab::changes);
        },
    });
}

void tellEnd(AppStore& store, const QString& message, const QStringList& unmerged) {
    if (unmerged.isEmpty()) return store.showToast(message);
    showConflictHelp(store, fill(say("%1 · your local changes clash with it", "%1 · 与本地改动冲突"), message),
                     say("Your changes also stay in git's stash until you drop it.", "你的改动也仍保存在贮藏里，直到你删除它。"));
}

struct Step {
    HeadMoves::Carried moved;                      // by the whole operation, which has come to its end
    std::optional<QString> kept;                   // what had to stay in the stash
};
static auto step(Project& project, RepoOperation operation, std::function<std::optional<QString>(const Location&)> take) {
    return Activity::change(project, [=, repo = project.url] {
        const HeadMove move = Git::stoppedMove(operation, repo);
        const auto kept = take(repo);
        return Step{HeadMoves::lookForClashes(Git::withEnd(move, repo), repo), kept};
    });
}

// `message` says that it went back; corrections of settled conflicts went with it.
static QString withKept(const QString& message, const Step& step) {
    return step.kept
               ? message + fill(say(" · Your latest edits are in the stash “%1”", " · 你最近的修改保存在贮藏 “%1”里"), *step.kept)
               : message;
}

static QString nothingInProgress() { return say("No merge or rebase is in progress", "当前没有进行中的合并或变基"); }

void proceed(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    if (!operation) return store.showToast(nothingInProgress());
    if (project.status.peek().conflictCount() > 0) return store.showToast(say("Resolve the conflicts first", "请先解决冲突"));
    if (*operation == RepoOperation::merge) {
        if (&project != store.selectedProject()) Viewing::select(store, project);
        Committing::revealChanges(store);
        return Committing::commit(store);
    }
    if (store.viewer->typed->save() == TextState::refused || Committing::lacksTypedText(store, project)) return;
    const QString title = fill(say("Continuing the %1…", "正在继续%1…"), operationName(*operation));
    Activity::run(store, project, title, Activity::Stop::refused,
                  [&store, operation = *operation](std::shared_ptr<Project> kept) -> Task<> {
        if (kept->isTicking()) co_await kept->following.upToDate();
        const auto files = Committing::included(*kept);
        const auto ticked = kept->isStaging() ? std::nullopt : std::optional(WorkingTree::Ticked{files.whole, files.inPart});
        const auto ended = co_await step(*kept, operation, [=](const Location& repo) {
            return WorkingTree::continueWith(ticked, operation, repo);
        });
        if (ended && ticked) kept->forgetChoices(files.all);
        if (ended && ended->kept)
            co_return store.showError(say("Done, but some of your own changes are not back",
                                          "已完成，但你自己的部分改动没有恢复"),
                                      Error{*ended->kept});
        if (ended) co_return HeadMoves::showCarried(store, *kept, say("Done", "已完成"), ended->moved);
        HeadMoves::Failed failed{operation, *ended.problem};
        failed.stoppedTitle = say("Stopped at more conflicts", "又在冲突处停下了");
        failed.title = fill(say("Could not continue the %1", "无法继续%1"), operationName(operation));
        co_await HeadMoves::report(store, kept, failed);
    });
}

// ---------------------------------------------------------------------------------------------------- Leaving a commit out

static void skipNow(AppStore& store, Project& project, RepoOperation operation) {
    if (store.viewer->typed->save() == TextState::refused) return;
    const QString title = say("Skipping…", "正在跳过…");
    Activity::run(store, project, title, Activity::Stop::refused, [&store, operation](std::shared_ptr<Project> kept) -> Task<> {
        const auto skipped =
            co_await step(*kept, operation, [operation](const Location& repo) { return Git::skip(operation, repo); });
        if (skipped) {
            const QString message = fill(say("Skipped · the %1 is done", "已跳过 · %1已完成"), operationName(operation));
            co_return HeadMoves::showCarried(store, *kept, withKept(message, *skipped), skipped->moved);
        }
        co_await HeadMoves::report(store, kept, {operation, *skipped.problem});
    });
}

void skip(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    if (!operation || *operation == RepoOperation::merge) return;
    if (project.status.peek().changes.isEmpty()) return skipNow(store, project, *operation);
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "forward.end",
        .title = say("Skip this commit?", "跳过这个提交？"),
        .message = fill(say("Its changes are left out of the %1, and so are the conflict resolutions made for it. "
                            "The %1 goes on with the next commit.",
                            "它的改动不会进入这次%1，为它解决的冲突也一并丢弃。之后从下一个提交继续。"),
                        operationName(*operation)),
        .confirmTitle = say("Skip", "跳过"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, operation = *operation, kept = project.shared_from_this()] {
            if (kept->status.peek().operation == operation) skipNow(store, *kept, operation);
        },
    });
}

// ---------------------------------------------------------------------------------------------------- Going back

static void abort(AppStore& store, Project& project, RepoOperation operation) {
    if (store.viewer->typed->save() == TextState::refused) return;        // or they would be written over what comes back
    const QString title = say("Aborting…", "正在中止…");
    Activity::run(store, project, title, Activity::Stop::refused, [&store, operation](std::shared_ptr<Project> kept) -> Task<> {
        const auto aborted =
            co_await step(*kept, operation, [operation](const Location& repo) { return Git::abortOperation(operation, repo); });
        if (aborted)
            co_return tellEnd(store, withKept(say("Aborted · back to where you were", "已中止 · 回到了开始之前"), *aborted),
                              aborted->moved.unmerged);
        store.showError(fill(say("Could not abort the %1", "无法中止%1"), operationName(operation)), *aborted.problem);
    });
}

void confirmAbort(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    if (!operation) return store.showToast(nothingInProgress());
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
