#include "store/rewriting/Operations.h"

#include "git/status/RepoOperation.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/committing/Committing.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"

namespace qorv::Operations {

void showConflictHelp(AppStore& store, const QString& title, const QString& next) {
    const QString help = say("The files in conflict are marked in the Changes list. Open one to pick a side for each conflict, then mark it resolved.",
                             "冲突的文件已在变更列表中标出。打开文件为每处冲突选择保留哪一边，然后标记为已解决。");
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = title,
        .message = next.isEmpty() ? help : help + "\n\n" + next,
        .confirmTitle = say("OK", "好"),
        .onConfirm = [&store] {
            if (store.popup.peek() == Popup::gitGraph) store.closePopup(false);
            store.showTab(ProjectTab::changes);
        },
    });
}

void tellEnd(AppStore& store, const QString& message, const QStringList& unmerged) {
    if (unmerged.isEmpty()) return store.showToast(message);
    showConflictHelp(store, fill(say("%1 · your local changes clash with it", "%1 · 与本地改动冲突"), message),
                     say("Your changes also stay in git's stash until you drop it.", "你的改动也仍保存在 git 的 stash 里，直到你删除它。"));
}

// Takes a step of the operation and tells which files are in conflict when it has come to its end.
static auto step(Project& project, RepoOperation operation, void (*take)(RepoOperation, const Location&)) {
    return Activity::change(project, [operation, take, repo = project.url] {
        take(operation, repo);
        return Git::unmergedFiles(repo);
    });
}

static QString nothingInProgress() { return say("No merge or rebase is in progress", "当前没有进行中的合并或变基"); }

void proceed(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    if (!operation) return store.showToast(nothingInProgress());
    if (project.status.peek().conflictCount() > 0) return store.showToast(say("Resolve the conflicts first", "请先解决冲突"));
    if (*operation == RepoOperation::merge) {
        if (&project != store.selectedProject()) store.select(project);
        store.revealChanges();
        return Committing::commit(store);
    }
    if (!store.viewer->saveEdits()) return;
    const QString title = fill(say("Continuing the %1…", "正在继续 %1…"), gitCommand(*operation));
    Activity::run(store, project, title, Activity::Stop::refused, [&store, operation = *operation, kept = project.shared_from_this()]() -> Task<> {
        const auto ended = co_await step(*kept, operation, Git::continueOperation);
        if (ended) co_return tellEnd(store, say("Done", "已完成"), *ended);
        HeadMoves::Failed failed{operation, *ended.problem};
        failed.stoppedTitle = say("Stopped at more conflicts", "又在冲突处停下了");
        failed.title = fill(say("Could not continue the %1", "无法继续 %1"), gitCommand(operation));
        co_await HeadMoves::report(store, kept, failed);
    });
}

// ---------------------------------------------------------------------------------------------------- Leaving a commit out

static void skipNow(AppStore& store, Project& project, RepoOperation operation) {
    if (!store.viewer->saveEdits()) return;
    Activity::run(store, project, say("Skipping…", "正在跳过…"), Activity::Stop::refused, [&store, operation, kept = project.shared_from_this()]() -> Task<> {
        const auto skipped = co_await step(*kept, operation, Git::skip);
        if (skipped) co_return tellEnd(store, fill(say("Skipped · the %1 is done", "已跳过 · %1 已完成"), gitCommand(operation)), *skipped);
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
        .message = fill(say("Its changes are left out of the %1, and so are the conflict resolutions made for it. The %1 goes on with the next commit.",
                            "它的改动不会进入这次 %1，为它解决的冲突也一并丢弃。之后从下一个提交继续。"), gitCommand(*operation)),
        .confirmTitle = say("Skip", "跳过"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, operation = *operation, kept = project.shared_from_this()] {
            if (kept->status.peek().operation == operation) skipNow(store, *kept, operation);
        },
    });
}

// ---------------------------------------------------------------------------------------------------- Going back

static void abort(AppStore& store, Project& project, RepoOperation operation) {
    if (!store.viewer->saveEdits()) return;        // or they would be written over what comes back
    Activity::run(store, project, say("Aborting…", "正在中止…"), Activity::Stop::refused, [&store, operation, kept = project.shared_from_this()]() -> Task<> {
        const auto aborted = co_await step(*kept, operation, Git::abortOperation);
        if (aborted) co_return tellEnd(store, say("Aborted · back to where you were", "已中止 · 回到了开始之前"), *aborted);
        store.showError(fill(say("Could not abort the %1", "无法中止 %1"), gitCommand(operation)), *aborted.problem);
    });
}

void confirmAbort(AppStore& store, Project& project) {
    const auto operation = project.status.peek().operation;
    if (!operation) return store.showToast(nothingInProgress());
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "xmark.octagon",
        .title = fill(say("Abort the %1?", "中止 %1？"), gitCommand(*operation)),
        .message = fill(say("The branch goes back to where it was before the %1 started, and what it brought in is dropped, conflict resolutions included.",
                            "分支会回到 %1 开始之前的状态，它带来的改动（包括已解决的冲突）都会丢弃。"), gitCommand(*operation)),
        .confirmTitle = say("Abort", "中止"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, operation = *operation, kept = project.shared_from_this()] { abort(store, *kept, operation); },
    });
}

}  // namespace qorv::Operations
