/*
 * Turns the end of a history-rewriting step into something the user sees: a toast with an undo
 * button, a dialog, or an error with advice. A success goes through showMoved, a failure through
 * report. The latter first asks the repository whether an operation is still stopped there
 * (haltOf) and, if so, lets reportHalt choose the words from that Halt. Only when nothing is
 * stopped does it compare Git's message with known causes, such as local changes in the way.
 * Retries come in as closures inside Failed, so nothing here starts a merge or rebase itself.
 */
#include "store/rewriting/HeadMoves.h"

#include "git/Said.h"
#include "git/branches/LocalChanges.h"
#include "git/stashes/StagedAgain.h"
#include "git/status/RebaseStop.h"
#include "model/ViewerModel.h"
#include "platform/text/language.h"
#include "remote/BrokenLine.h"
#include "store/AppStore.h"
#include "store/branches/FilesInTheWay.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphPopup.h"
#include "store/rewriting/Operations.h"
#include "store/stashes/EditsAside.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
#include "store/sync/WayBack.h"

namespace qorv::HeadMoves {

namespace {

// ---------------------------------------------------------------------------------------------------- Stopped in the middle

using Reason = Git::RebaseStop::Reason;

// A snapshot taken once by haltOf; the functions that word the dialogs read it and don't ask the
// repository again. An empty `stop` means that Git::rebaseStop had nothing to tell, though some
// operation is in progress.
struct Halt {
    QStringList unmerged;
    std::optional<Git::RebaseStop> stop = {};
    bool isEmptyCommit = false;
    std::optional<QString> staged = {};            // the stash that has what was staged before
};

// Where the operation has stopped. None: it is over.
std::optional<Halt> haltOf(const Location& gitDirectory, const Location& repo) {
    // An empty result lets report go on to the causes that it finds in Git's message.
    if (!Git::currentOperation(gitDirectory)) return {};
    Halt halt{.unmerged = Git::unmergedFiles(repo),
              .stop = Git::rebaseStop(repo),
              .staged = Git::stagedAside(gitDirectory, repo)};
    // A rebase that pauses for editing, or at a failed command, has no commit half applied.
    // Without this test such a pause with no changes in it could be told as an empty commit. No
    // stop at all counts as applying.
    const bool isApplying = !halt.stop || halt.stop->reason == Reason::applying;
    // Evaluated from left to right, so Git::bringsNothingNew is asked only if no file is unmerged
    // and a commit is being applied.
    halt.isEmptyCommit = halt.unmerged.isEmpty() && isApplying && Git::bringsNothingNew(repo);
    return halt;
}

QString stoppedTitle(RepoOperation operation) {
    switch (operation) {
        case RepoOperation::merge: return say("The merge stopped at conflicts", "合并在冲突处停下了");
        case RepoOperation::rebase: return say("The rebase stopped at conflicts", "变基在冲突处停下了");
        case RepoOperation::cherryPick: return say("The cherry-pick stopped at conflicts", "拣选在冲突处停下了");
        case RepoOperation::revert: break;
    }
    // The revert leaves the switch by `break`, so that the function ends in a return for the
    // compiler while the switch still names every case it handles.
    return say("The revert stopped at conflicts", "还原在冲突处停下了");
}

QString failureTitle(RepoOperation operation) {
    switch (operation) {
        case RepoOperation::merge: return say("Merge failed", "合并失败");
        case RepoOperation::rebase: return say("Rebase failed", "变基失败");
        case RepoOperation::cherryPick: return say("Cherry-pick failed", "拣选失败");
        case RepoOperation::revert: break;
    }
    return say("Revert failed", "还原失败");
}

QString afterConflicts(RepoOperation operation) {
    return operation == RepoOperation::merge
               ? say("Then commit to finish the merge, or Abort above the list to go back.",
                     "然后提交即可完成合并；或点列表上方的“中止”回到开始之前。")
               : say("Then Continue above the list; Skip leaves that commit out, Abort goes back to the start.",
                     "然后点列表上方的“继续”；“跳过”会略过这个提交，“中止”回到开始之前。");
}

QString aboutStaged(const Halt& halt) {
    if (!halt.staged) return {};
    return "\n\n" + fill(say("Your local changes come back at the end. What you had staged of them is also in git's stash: “%1”.",
                             "你的本地改动会在结束时恢复。其中已暂存的内容也保存在贮藏里：“%1”。"), *halt.staged);
}

QString aboutOwnEdits(const Failed& failed, const Halt& halt) {
    const QString staged = aboutStaged(halt);
    const auto& kept = failed.kept;
    // The stash kept by the step may be the very one that holds the staged changes. It is compared
    // by its short message, so that one stash isn't described twice in the same dialog. With
    // nothing staged aside, `halt.staged` is empty and any kept stash is told.
    return kept && kept->shortMessage() != halt.staged ? staged + "\n\n" + EditsAside::whereTheyAre(*kept) : staged;
}

QString howToGoOn(const Failed& failed, const Halt& halt) {
    // The tests run from the special to the general. A merge comes first because it is finished by
    // a commit, not by Continue.
    if (failed.operation == RepoOperation::merge)
        return say("Commit Merge below the list tries again, Abort above it goes back to the start.",
                   "点列表下方的“提交合并”再试一次，或上方的“中止”回到开始之前。");
    if (halt.stop && halt.stop->reason == Reason::notApplied)
        return say("This commit is not in the branch yet. Continue above the list tries it once more, Skip leaves it out, and "
                   "Abort goes back to the start.",
                   "这个提交还没有进入分支。点列表上方的“继续”再试一次；“跳过”会略过它，“中止”回到开始之前。");
    // A failed command that is still the next step would be run again by Continue. That case is
    // left to the last return, which speaks of trying again; here the command is already behind.
    if (halt.stop && halt.stop->reason == Reason::command && !halt.stop->isNext)
        return say("Continue above the list goes on behind it, Abort goes back to the start.",
                   "点列表上方的“继续”从它之后往下进行，或“中止”回到开始之前。");
    if (halt.stop && halt.stop->reason == Reason::editing && Git::says(failed.problem, Git::Said::localChangesInTheWay))
        return fill(say("“%1” was taken back, as to split it. Commit its parts in a terminal, then Continue above the list, or "
                        "Abort to go back to the start.",
                        "“%1”已被撤回，例如为了拆分它。请在终端中分别提交各部分，再点列表上方的“继续”；或“中止”回到开始之前。"),
                    halt.stop->what);
    return say("Continue above the list to try again, or Abort to go back to the start.",
               "点列表上方的“继续”再试一次，或“中止”回到开始之前。");
}

bool isUnderWay(const RepoStatus& status) { return status.operation.has_value(); }

QString haltTitle(const Failed& failed, const Halt& halt) {
    // Where a rebase names the commit or the command it stopped at, that says more than the title
    // of the whole operation. For the other reasons the title set by report is used.
    if (halt.stop && halt.stop->reason == Reason::notApplied)
        return fill(say("“%1” could not be applied", "无法应用“%1”"), halt.stop->what);
    if (halt.stop && halt.stop->reason == Reason::command)
        return fill(say("A command of the rebase has failed: %1", "变基中的一个命令失败了：%1"), halt.stop->what);
    return failed.title;
}

// Tells that `git rerere` has settled all conflicts as the user did before.
void tellSettled(AppStore& store, Project& project, const Failed& failed, const Halt& halt) {
    const QString next = failed.operation == RepoOperation::merge
                             ? say("Look at the files, then commit to finish the merge, or Abort above the list to go back.",
                                   "请看一下这些文件，然后提交即可完成合并；或点列表上方的“中止”回到开始之前。")
                             : say("Look at the files, then Continue above the list, or Abort to go back to the start.",
                                   "请看一下这些文件，然后点列表上方的“继续”；或“中止”回到开始之前。");
    // The dialog goes away by itself once the operation has been seen in progress and then is no
    // longer, for example after an abort elsewhere.
    store.presentDialog({
        .symbol = "checkmark.circle",
        .title = say("All conflicts are settled, as you have done it before", "所有冲突都已按你以前的方式解决"),
        .message = next + aboutOwnEdits(failed, halt),
        .confirmTitle = say("OK", "确定"),
        .onConfirm = [&store] { Operations::showFiles(store); },
        .isOver = Operations::onceGone(project, isUnderWay),
    });
}

void reportHalt(AppStore& store, Project& project, const Failed& failed, const Halt& halt) {
    // Unmerged files come first: whatever else is true of the stop, they have to be resolved
    // before it can go on.
    if (!halt.unmerged.isEmpty()) {
        // The graph may belong to another project than the one that stopped, and then it stays
        // open.
        if (store.gitGraph->projectID.peek() == project.id) GraphPopup::close(store);          // the files are below it
        const QString title = failed.stoppedTitle.isEmpty() ? stoppedTitle(failed.operation) : failed.stoppedTitle;
        return Operations::showConflictHelp(store, project, title,
                                            afterConflicts(failed.operation) + aboutOwnEdits(failed, halt));
    }
    // A merge never gets the dialog about an empty commit, because that one advises Skip, and a
    // merge can't be skipped (see Operations::skip).
    if (!halt.isEmptyCommit || failed.operation == RepoOperation::merge) {
        // Git spoke of a conflict, yet no file is unmerged any more, so something has already
        // resolved them all.
        if (Git::says(failed.problem, Git::Said::conflict)) return tellSettled(store, project, failed, halt);
        return store.showError(haltTitle(failed, halt), failed.problem, howToGoOn(failed, halt) + aboutOwnEdits(failed, halt));
    }
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = say("A commit brings in nothing new", "有个提交没有带来新的改动"),
        .message = say("Its changes are already in the branch. Skip it above the list to go on, or Abort to go back to the "
                       "start.",
                       "它的改动分支里已经有了。点列表上方的“跳过”继续，或“中止”回到开始之前。") +
                   aboutOwnEdits(failed, halt),
        .output = failed.problem.text,
        .confirmTitle = say("OK", "确定"),
        .isOver = Operations::onceGone(project, isUnderWay),
    });
}

// ---------------------------------------------------------------------------------------------------- Local changes in the way

void reportBlocked(AppStore& store, const Failed& failed) {
    // Without this closure there is no second way to offer: the changes were put aside already, or
    // can't be. The user then gets plain advice instead of a button.
    if (!failed.withStash) {
        return store.showError(failed.title, failed.problem,
                               say("Your local changes are in the way. Commit them, or put them aside with Git ▸ Stash Changes…, "
                                   "then try again.",
                                   "本地改动挡住了操作。请先提交它们，或用 Git ▸ 贮藏改动… 贮藏起来，再重试。"));
    }
    // Confirming runs `withStash`, the same action started anew with its stash flag on. A second
    // failure therefore arrives without that closure and ends in the plain error above, so the
    // question isn't asked in a circle.
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "tray.and.arrow.down",
        .title = say("Your local changes are in the way", "本地改动挡住了操作"),
        .message = fill(say("Put them aside, %1, then put them back? Where they clash, the files show up as conflicts to "
                            "resolve.",
                            "先把它们放到一边，执行%1，再放回来？有冲突的文件会显示为冲突，待你解决。"),
                        operationName(failed.operation)),
        .output = failed.problem.text,
        .confirmTitle = say("Stash and Go On", "贮藏后继续"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = failed.withStash,
    });
}

}  // namespace

// Equal ends mean that there is nothing to take back, so the message comes without a button. The
// edits in `move.left` are told in both cases, since they can clash even where the branch stayed
// in place.
void showMoved(AppStore& store, Project& project, const QString& message, const HeadMove& move) {
    if (move.before == move.after) {
        store.showToast(message);
    } else {
        // Shared by two closures that run after this function has returned: `run` stores what
        // Git::undo leaves of the local edits, and `then` reads it to tell the user.
        const auto left = std::make_shared<Git::LeftEdits>();
        // Only the first 7 characters of the commit are shown, as in “main is back at 1a2b3c4”. On
        // a detached HEAD there is no branch name, and “HEAD” stands in its place.
        const QString done =
            fill(say("Undone · %1 is back at %2", "已撤销 · %1 回到了 %2"), move.branch.value_or("HEAD"), move.before.left(7));
        Activity::tellUndoable(store, project, message, {
            .run = [move, left](const Location& repo) { *left = Git::undo(move, repo); },
            .done = done,
            .changesFiles = true,
            .then = [=, &store, kept = project.shared_from_this()] { EditsAside::tell(store, *kept, done, *left); },
        });
    }
    EditsAside::tell(store, project, message, move.left);
}

Task<> report(AppStore& store, std::shared_ptr<Project> project, Failed failed) {
    // The parameter is this coroutine's own copy, so the title can be filled in here and is then
    // there for all the branches below.
    if (failed.title.isEmpty()) failed.title = failureTitle(failed.operation);
    // Git may still be at work there, so nothing can be said about the outcome.
    if (failed.problem.code == SSHError::mayBeDone) co_return store.showError(failed.title, failed.problem);
    const auto directory = project->gitDirectory.value_or(project->url.child(".git"));
    std::optional<Halt> halt;
    // If the question itself fails, `halt` stays empty, just as when no operation is in progress.
    // The original problem is still reported, not the one met while asking.
    try {
        halt = co_await untilAnswered(project->url, [directory, repo = project->url] { return haltOf(directory, repo); });
    } catch (const Error&) {                       // what Git has said is told below
    }
    // This goes before the tests of Git's message: while an operation is stopped, the user needs
    // to hear about Continue and Abort, and a retry from the start would be wrong advice.
    if (halt) co_return reportHalt(store, *project, failed, *halt);
    // Of a single commit, Git doesn't wait for "skip" here, as it does when it picks one.
    if (failed.operation == RepoOperation::revert && Git::says(failed.problem, Git::Said::nothingToCommit))
        co_return store.showToast(say("The current branch no longer has these changes", "当前分支已经没有这些改动了"));
    // What Git does not know cannot be put aside; its message names the files.
    if (Git::isBlockedByLocalChanges(failed.problem.text) && !Git::areUnknownFilesInTheWay(failed.problem.text))
        co_return reportBlocked(store, failed);
    // Without `again` there would be nothing to do after the files are deleted, so the offer isn't
    // made. If it returns true, it has taken over the reporting.
    if (failed.again && FilesInTheWay::offerToDelete(store, *project, failed.title, failed.problem, failed.again)) co_return;
    // Advice is added just for histories that share no commit; any other failure shows Git's
    // message alone.
    const bool areStrangers = Git::says(failed.problem, Git::Said::noCommonCommit);
    store.showError(failed.title, failed.problem, areStrangers ? advice(failed.problem) : std::nullopt);
}

}  // namespace qorv::HeadMoves
