/*
 * Makes, applies, pops, drops and shows stashes, each change as an activity of its project that
 * reports its end by toast, dialog or undo step. ask leads through askAbout's dialog to stash,
 * whose undo step calls apply with pop; confirmDrop leads to drop, whose undo stores the entry
 * again. Stashes are told apart by hash, which ties together the open comparison, the undo step
 * and the last one offered. Failures of apply go to reportClash, along with a way to try again.
 */
#include "store/stashes/Stashes.h"

#include "git/branches/LocalChanges.h"
#include "git/rewriting/SpareCommits.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoOperation.h"
#include "model/Following.h"
#include "platform/files/prefs.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/Comparisons.h"
#include "store/Undo.h"
#include "store/branches/FilesInTheWay.h"
#include "store/rewriting/Operations.h"
#include "store/sync/Activity.h"
#include "store/sync/WayBack.h"

namespace qorv::Stashes {

namespace {

void endComparison(AppStore& store, Project& project, const StashEntry& entry) {
    const auto& comparison = project.comparison.peek();
    if (comparison && comparison->stash && comparison->stash->hash == entry.hash) Comparisons::endComparison(store, &project);
}

// The id of the undo step that pops this stash again. When it is popped in another way, that step is dropped.
QUuid undoOf(const StashEntry& entry) { return QUuid::createUuidV5(QUuid(), entry.hash); }

bool isNew(const FileChange& change) { return change.kind == FileChange::Kind::untracked; }

QString noChanges() { return say("No local changes to stash", "没有可贮藏的本地改动"); }

void stash(AppStore& store, Project& project, const QString& message, bool includesNew) {
    if (!Activity::canChange(store, project)) return;
    const QString title = say("Stashing…", "正在贮藏…");
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto stashed =
            co_await Activity::change(*kept, [=, repo = kept->url] { return Git::stash(message, includesNew, repo); });
        if (!stashed) co_return store.showError(say("Could not stash", "无法贮藏"), *stashed.problem);
        // Git found nothing to put aside. It leaves untracked files alone unless told otherwise,
        // so a change list with new files gets a message of its own.
        if (!*stashed) {
            const bool hasNew = std::ranges::any_of(kept->status.peek().changes, isNew);
            co_return store.showToast(hasNew ? say("Nothing to stash · only new files changed", "没有可贮藏的改动 · 只有新文件")
                                             : noChanges());
        }
        const StashEntry entry = **stashed;
        // The id is made from the hash alone, so the same stash gives the same id each time and
        // apply can find this step without a stored link. Taking it back is a pop, and its success
        // removes the step.
        Undo::tellUndoable(store, {.parts = {},
                                   .summary = fill(say("Stashed · %1", "已贮藏 · %1"), entry.shortMessage()),
                                   .takeBack = [=, &store] { return apply(store, *kept, entry, true); },
                                   .repository = kept->url,
                                   .id = undoOf(entry)});
    });
}

void askAbout(AppStore& store, Project& project) {
    const RepoStatus& status = project.status.peek();
    const auto newFiles = std::ranges::count_if(status.changes, isNew);
    const auto [items, hidden] = DialogRequest::fileItems(project.allChanges(), 5);
    // Only the hash is cut: on a branch the full name is shown, without one the first 7 characters
    // of HEAD, so 3f2a9c1d80 becomes 3f2a9c1.
    const QString place = status.branch.value_or(status.headOID.value_or(QString()).left(7));
    DialogRequest request{
        .symbol = "tray.and.arrow.down",
        .title = say("Stash local changes", "贮藏本地改动"),
        .message = fill(say("They are put aside, and the files go back to how %1 has them. "
                            "Bring them back from the stash list (Git ▸ Stashes…).",
                            "改动会被放到一边，文件回到 %1 中的样子。之后可以从贮藏列表（Git ▸ 贮藏列表…）恢复。"),
                        place),
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = say("Stash", "贮藏"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{.placeholder = say("Message (optional)", "说明（可选）")},
        .onConfirm = [&store, kept = project.shared_from_this()](const DialogRequest::Answer& answer) {
            stash(store, *kept, answer.text, answer.option);
        },
    };
    if (newFiles > 0) {
        const QString title = counted(newFiles, say("Include 1 new file", "包括 1 个新文件（未跟踪）"),
                                      say("Include %1 new files", "包括 %1 个新文件（未跟踪）"));
        // The option's second value is true when all changes are new: 2 new files among 2 changes
        // give true, 2 among 5 give false. In the first case a stash that left them out would find
        // nothing.
        request.option = DialogRequest::Option{title, newFiles == status.changes.size()};
    }
    store.presentDialog(std::move(request));
}

// Needs no canChange, since the list of stashes changes but neither files nor HEAD; run still
// refuses while another activity is on.
void drop(AppStore& store, Project& project, const StashEntry& entry) {
    const QString title = say("Dropping the stash…", "正在删除贮藏…");
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        // Both calls are in one engine function, so that a closing window cannot come between
        // them. Once dropped, the stash is no longer reachable and git may prune its commits; what
        // spareStash returns goes into the undo step, which gives it back before it stores the
        // entry.
        const auto dropped = co_await Activity::attempt([=, repo = kept->url] {
            Git::dropStash(entry, repo);
            return Git::spareStash(entry.hash, repo);
        });
        if (!dropped) co_return store.showError(say("Could not drop the stash", "无法删除贮藏"), *dropped.problem);
        endComparison(store, *kept, entry);
        Activity::tellUndoable(store, *kept, fill(say("Dropped · %1", "已删除 · %1"), entry.shortMessage()), {
            .run = [entry, spare = *dropped](const Location& repo) {
                Git::giveBack(spare, repo);
                Git::storeStash(entry, repo);
            },
            .done = fill(say("Restored · %1", "已恢复 · %1"), entry.shortMessage()),
            .failure = say("Could not restore the stash", "无法恢复贮藏"),
        });
    });
}

// Goes from the particular to the general, and the first case that fits ends it: unmerged files,
// files in the way, local changes in the way, then the bare problem. Should the look for unmerged
// files itself fail, the problem from apply is still told by the later cases.
Task<> reportClash(AppStore& store, std::shared_ptr<Project> project, StashEntry entry, Error problem, Action again) {
    const auto unmerged = co_await Activity::attempt([repo = project->url] { return Git::unmergedFiles(repo); });
    if (unmerged && !unmerged->isEmpty()) {
        endComparison(store, *project, entry);
        co_return Operations::showConflictHelp(store, *project, say("The stash clashes with your files", "这个贮藏与你的文件有冲突"),
                                               say("The stash stays in the list until you drop it.", "这个贮藏会留在列表里，直到你删除它。"));
    }
    const QString title = say("Could not apply the stash", "无法应用贮藏");
    if (FilesInTheWay::offerToDelete(store, *project, title, problem, again)) co_return;
    if (Git::isBlockedByLocalChanges(problem.text)) {
        co_return store.showError(title, problem,
                                  say("Your local changes are in its way. Commit or stash them first, then apply it again.",
                                      "本地改动挡住了它。请先提交或贮藏这些改动，再应用这个贮藏。"));
    }
    store.showError(title, problem);
}

}  // namespace

void ask(AppStore& store, Project& project) {
    if (project.status.peek().isInitial)
        return store.showToast(say("Make a first commit, then changes can be stashed", "先提交一次，之后才能贮藏改动"));
    // Checked before the dialog, so that nobody writes a message in vain. It also saves what is
    // typed in the viewer, which the refresh below can then find.
    if (!Activity::canChange(store, project)) return;
    if (!project.status.peek().changes.isEmpty()) return askAbout(store, project);
    // What was changed a moment ago may be missing in the status.
    project.following.refresh();
    AwaitedDialog::withField(store, [&store, kept = project.shared_from_this()]() -> Task<> {
        // Only the status after the refresh decides that there is nothing to stash.
        co_await kept->following.upToDate();
        if (kept->status.peek().changes.isEmpty()) co_return store.showToast(noChanges());
        askAbout(store, *kept);
    });
}

// True means that the activity has begun, not that the stash is applied: success and failure are
// told later from inside the body.
bool apply(AppStore& store, Project& project, const StashEntry& entry, bool pop) {
    if (!Activity::canChange(store, project)) return false;
    const QString title = pop ? say("Popping the stash…", "正在弹出贮藏…") : say("Applying the stash…", "正在应用贮藏…");
    return Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto applied = co_await Activity::change(*kept, [=, repo = kept->url] { Git::applyStash(entry, pop, repo); });
        // The retry is a whole new activity with the same entry and pop, and goes through
        // canChange again.
        if (!applied)
            co_return co_await reportClash(store, kept, entry, *applied.problem,
                                           [=, &store] { apply(store, *kept, entry, pop); });
        endComparison(store, *kept, entry);
        // A plain apply keeps the undo step, since the stash is still in the list and can be
        // popped later.
        if (pop) store.undoStack.removeIf([&](const UndoItem& item) { return item.id == undoOf(entry); });
        const QString message = pop ? say("Popped · %1", "已弹出 · %1")
                                    : say("Applied · %1 stays in the stash list", "已应用 · %1 仍保留在贮藏列表中");
        store.showToast(fill(message, entry.shortMessage()));
    });
}

void confirmDrop(AppStore& store, Project& project, const StashEntry& entry) {
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "trash",
        .title = fill(say("Drop “%1”?", "删除“%1”？"), entry.shortMessage()),
        .message = say("It leaves the stash list, with its changes. Undo brings it back.", "它会连同改动一起从贮藏列表中删除。可以用“撤销”恢复。"),
        .confirmTitle = say("Drop", "删除"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store, kept = project.shared_from_this()] { drop(store, *kept, entry); },
    });
}

void show(AppStore& store, Project& project, const StashEntry& entry) {
    const QString title = fill("stash@{%1}", entry.index);
    // Compares entry.base with the stash's own commit. The entry goes along so that endComparison
    // can later tell whose comparison it is.
    Comparisons::startComparison(store, {.target = entry.base,
                                         .title = title,
                                         .base = entry.base,
                                         .other = Comparison::End{.target = entry.hash, .title = title, .hash = entry.hash},
                                         .stash = entry}, project);
}

void offerForgotten(AppStore& store, Project& project) {
    // Shared by all windows, and lasts until the program ends. A project without a Git directory
    // is not entered, so a later call looks at it again.
    static QSet<QString> looked;
    if (!project.gitDirectory || looked.contains(project.key)) return;
    // Entered before the work starts, so that a second call in the meantime does not look again.
    looked.insert(project.key);
    spawn(store.weak_from_this(), [&store, kept = project.shared_from_this()]() -> Task<> {
        // In the middle of a rebase the edits would be in its way.
        const auto entry = co_await background([directory = *kept->gitDirectory] {
            return Git::currentOperation(directory) ? std::nullopt : Git::leftAside(directory);
        });
        // A stash that clashed stays in the list until the user drops it. It is offered only once.
        if (!entry || preferences().text("lastStashOffered") == entry->hash) co_return;
        // Stored before the toast, so that a toast the user ignores does not come back. One hash
        // is kept: the next stash offered takes its place.
        preferences().set("lastStashOffered", entry->hash);
        const auto putBack = [=, &store, entry = *entry] { apply(store, *kept, entry, true); };
        store.showToast(fill(say("Some changes in %1 are still put aside", "%1 有改动还放在一边"), kept->name.peek()),
                        ToastAction{say("Put Back", "放回"), putBack});
    });
}

}  // namespace qorv::Stashes
