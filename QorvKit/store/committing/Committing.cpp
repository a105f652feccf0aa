/*
 * Makes the commit that the user asks for, and takes it back again. A request is checked, frozen
 * into an order and carried out in a task that holds the repository's turn: typed text is saved,
 * the list refreshed where needed, the obstacles checked again, and only then Git runs. Afterwards
 * the last commit, the ticks and the message box are brought in line, and a toast offers to undo.
 * Undoing runs Git first, then waits for a fresh list before it restores the ticks. The waits
 * before Git begins can be ended by Stop, which arrives as an exception.
 */
#include "store/committing/Committing.h"

#include "git/WorkingTree.h"
#include "git/branches/History.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/Staging.h"
#include "git/history/LastCommit.h"
#include "git/rewriting/StoppedMove.h"
#include "model/ChangeList.h"
#include "model/FollowedChoices.h"
#include "model/Following.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/processes/interrupt.h"
#include "platform/tasks/stop.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "remote/SSHError.h"
#include "store/AppStore.h"
#include "store/Comparisons.h"
#include "store/Groups.h"
#include "store/Regions.h"
#include "store/Undo.h"
#include "store/Viewing.h"
#include "store/committing/Amending.h"
#include "store/committing/CommitProblems.h"
#include "store/committing/Identity.h"
#include "store/committing/LeftOut.h"
#include "store/groups/GroupCommit.h"
#include "store/groups/GroupList.h"
#include "store/groups/ShownGroup.h"
#include "store/rewriting/HeadMoves.h"
#include "store/sync/Activity.h"
#include "store/terminals/TerminalManager.h"

namespace qorv::Committing {

namespace {

using WorkingTree::CommitResult;
using WorkingTree::PartialFile;

// "Committed 3 files, 1 in part · 1a2b3c4"
QString report(const CommitResult& commit, int inPart) {
    const QString files = filesText(commit.fileCount);
    const QString what = inPart > 0 ? fill(say("%1, %2 in part", "%1（%2 个部分提交）"), files, inPart) : files;
    const QString hash = commit.hash.left(7);
    if (!commit.amended)
        return hash.isEmpty() ? fill(say("Committed %1", "已提交 %1"), what)
                              : fill(say("Committed %1 · %2", "已提交 %1 · %2"), what, hash);
    const QString before = commit.amended->left(7);
    // An amendment that adds no file has changed the message only, so no count is shown: "Amended
    // 1a2b3c4 · now 5d6e7f8".
    if (commit.fileCount == 0) return fill(say("Amended %1 · now %2", "已修改 %1 · 现为 %2"), before, hash);
    return fill(say("Amended %1 with %2 · now %3", "已修改 %1，加入 %2 · 现为 %3"), before, what, hash);
}

// Another program kept the index locked after Git had made the commit.
void reportOutdatedIndex(AppStore& store, const QStringList& paths, Project& project) {
    const auto update = [&store, paths, kept = project.shared_from_this()]() -> Task<> {
        // The dialog may be answered long after the commit gave up its turn, so each try enters
        // anew.
        const auto alone = co_await RepositoryWork::enter({kept->url});
        try {
            co_await background([paths, repo = kept->url] { WorkingTree::resetIndex(paths, repo); });
            co_return kept->following.refresh();
        } catch (const Error&) {
        }
        // Reached only when the reset has failed, since success returns above. The dialog then
        // comes back, until a try succeeds or the user cancels.
        reportOutdatedIndex(store, paths, *kept);
    };
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = say("The commit was made, but the index is locked", "提交已完成，但暂存区被锁定"),
        .message = say("Another program is using the repository. "
                       "Until the index is up to date, the next commit would take these changes back.",
                       "另一个程序正在使用这个仓库。暂存区更新之前，下一次提交会把这些改动撤回。"),
        .confirmTitle = say("Try Again", "重试"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, update] { spawn(store.shared_from_this(), update); },
    });
}

void undo(AppStore& store, Project& project, const CommitResult& commit) {
    static std::pair<QString, Job> latest;
    // The job is remembered with its hash. While it runs, a second request for the same commit is
    // dropped; once it has ended, after a failure for example, the same commit can be tried again.
    if (latest.first == commit.hash && latest.second.running()) return;  // pressed twice
    latest = {commit.hash, spawn(store.shared_from_this(), [&store, commit, kept = project.shared_from_this()]() -> Task<> {
        const auto alone = co_await RepositoryWork::enter({kept->url});
        std::optional<Error> failure;
        QString message;
        try {
            message = co_await takeBack(kept, commit);
        } catch (const Error& error) {
            failure = error;
        }
        if (failure) co_return store.showError(say("Could not undo the commit", "无法撤销提交"), *failure);
        // The message returns only to an empty box, so words typed since the commit are kept. What
        // the box has for this hash goes before the message that Git gave back.
        if (trim(kept->commitMessage.peek()).isEmpty())
            kept->commitMessage.set(kept->messageBox.reworded(commit.hash).value_or(message));
        if (!commit.amended)
            co_return store.showToast(say("Commit undone · the changes are back in the list", "已撤销提交 · 改动已放回列表"));
        const QString done = commit.fileCount == 0
                                 ? say("Amend undone · %1 is back with its message", "已撤销修改 · %1 和它原来的说明已恢复")
                                 : say("Amend undone · %1 is back; what it added is staged",
                                       "已撤销修改 · %1 已恢复，新加入的改动在暂存区");
        store.showToast(fill(done, commit.amended->left(7)));
    })};
}

// The hooks of a push or a slow disk may take minutes. Stop ends the waiting, since Git has not begun.
Task<> unlessStopped(Project& project, std::function<Task<>(Project&)> wait) {
    // Shared with the task below, which goes on after a stop and sets the flag when this function
    // has long ended.
    const auto isOver = std::make_shared<Observed<bool>>(false);
    spawn(project.weak_from_this(), [&project, wait, isOver]() -> Task<> {
        co_await wait(project);
        isOver->set(true);
    });
    co_await until([isOver, work = project.work] { return *isOver || *work->isStoppingCommit; });
    // The flag decides, not the stop: if the waiting ended just as Stop was pressed, the commit
    // goes on from here.
    if (!isOver->peek()) throw stopped();
}

// Runs an engine's function that makes a commit, until it ends or somebody stops it. Whatever becomes of
// the window meanwhile, the commit is told.
template <class F>
Task<std::invoke_result_t<F&>> stoppable(Project& project, F make) {
    // Since the commit was asked for, a push may have come to its hooks.
    while (project.work->isStill()) co_await unlessStopped(project, [](Project& one) { return one.work->movesAgain(); });
    // No wait may come between the last look at isStill and this line, or something else could
    // claim the repository in the gap.
    const auto still = project.work->keepStill();
    co_return co_await shielded(background([make = std::move(make), repo = project.url, stop = project.work->commitStop(),
                                            end = project.work->commitEnd()] {
        const StopScope scope(stop);
        const process::InterruptScope gently(end);
        try {
            return make();
        } catch (const GivenUp&) {
            // Giving up and cancelling both leave as Stopped, which carryOut tells in a toast
            // instead of reporting a failed commit.
            throw Stopped{{Activity::noLongerWaiting(repo)}};
        } catch (const Cancelled&) {
            throw stopped();
        }
    }));
}

Task<Made> makeMerge(AppStore& store, std::shared_ptr<Project> project, QString message) {
    // With staging the index alone decides what is committed, so no files are handed over.
    const Included files = project->isStaging() ? Included() : included(*project);
    const Made made = co_await stoppable(*project, [=, repo = project->url] {
        const Git::StashesBefore before(repo);
        // The stashes and the stopped merge are read before the commit, because the commit ends
        // the merge and its state is gone afterwards. withEnd then completes the record.
        const HeadMove merge = Git::stoppedMove(RepoOperation::merge, repo);
        const CommitResult commit = WorkingTree::commitMerge(files.whole, files.inPart, message, repo);
        return Made{.commit = commit, .merge = Git::withEnd(merge, before, repo)};
    });
    project->lastCommit.set({});                   // a merge is taken back as a whole
    Undo::commitWasMade(store, *project);
    project->messageBox.committed(message);
    Activity::refresh(*project);
    co_return made;
}

// ---------------------------------------------------------------------------------------------------- A commit of one project

// As it was ordered: while the commit waits and runs, the user may go on typing.
struct Order {
    // Holds the project for as long as the order waits, whatever is selected meanwhile.
    std::shared_ptr<Project> project;
    QString message;
    // None means a new commit. Otherwise its hash is compared with the head before Git runs, see
    // isOutdated.
    std::optional<MessageBox::Purpose> amended;
    // Called after a commit that was made, and handed on when the commit is tried again with an
    // identity.
    std::function<void(Project&)> then;
};

std::optional<QString> problemWith(const Project& project) {
    return operationInTheWay(project).or_else([&] { return nothingToCommit(project); });
}

// Tells why not.
bool canBegin(AppStore& store, Project& project) {
    const auto refuse = [&](const QString& reason) {
        store.showToast(reason);
        return false;
    };
    // Work that changes files refuses the commit at once, since what it would contain is not
    // settled. Other activity does not stand in the way here.
    if (const auto& activity = project.work->activity.peek(); activity && activity->changesFiles)
        return refuse(activity->pleaseWait());
    if (project.work->isStill()) return refuse(project.work->pleaseWait());
    // What was typed, staged or resolved a moment ago may be missing in the status: then `carryOut` looks again.
    const bool isUpToDate = !project.work->isChanging() && !project.isRefreshing.peek() && !project.ticks.isTicking() &&
                            !store.viewer->typed->isDirty.peek() && !store.viewer->typed->isOnItsWay();
    // A problem counts only if the status is current. If the only file is just being ticked, the
    // list still says that nothing is picked; the request passes, and carryOut decides after a
    // refresh.
    if (const auto problem = operationInTheWay(project); problem && isUpToDate) return refuse(*problem);
    // The message does not depend on the status, so a missing one refuses however old the list is.
    // The user is then led to the box.
    if (const auto problem = missingMessage(project)) {
        refuse(*problem);
        revealChanges(store);
        return false;
    }
    if (const auto problem = nothingToCommit(project); problem && isUpToDate) return refuse(*problem);
    return !lacksTypedText(store, project);
}

Task<bool> isOutdated(const Order& order) {
    if (!order.amended) co_return false;
    // Another commit may have been made since the amendment began, in a terminal for example. If
    // the box amends A and the head is now B, going on would replace B with a message written for
    // A.
    co_return co_await background([repo = order.project->url] { return WorkingTree::head(repo); }) != order.amended->hash;
}

void showNewerCommit(AppStore& store, Project& project) {
    store.showToast(say("There is a newer commit · Look at its message first", "已经有了更新的提交 · 请先看一眼它的说明"));
    // Off has to come first: setAmend returns at once when the box already amends, and the newer
    // message would never be loaded.
    Amending::setAmend(store, false, &project);
    Amending::setAmend(store, true, &project);
}

Task<> makeAndReport(AppStore& store, const Order& order, const QSet<QString>& unseen) {
    const Made made = co_await make(store, order.project, order.message, order.amended, unseen);
    // The undo button belongs to ordinary commits. A merge is shown as a move of the head instead,
    // together with what was recorded before it.
    if (!made.merge) co_return store.showToast(report(made.commit, made.inPart), undoButton(store, order.project, made.commit));
    const QString message = fill(say("Merge committed · %1", "合并已提交 · %1"), made.commit.hash.left(7));
    HeadMoves::showMoved(store, *order.project, message, *made.merge);
}

// The line broke, and the host may commit all the same. Left in the box, the message would then begin the next one.
void takeMessageOnceMade(const Order& order) {
    Project& project = *order.project;
    spawn(project.weak_from_this(), [&project, message = order.message, before = project.status.peek().headOID]() -> Task<> {
        // The watching ends with the first move of the head. If that commit has other words, it
        // was not this order's, and the box keeps its message.
        co_await until([&] { return project.status->headOID != before; });
        const auto last = co_await background([repo = project.url] { return Git::lastCommit(repo); });
        if (last.message == trim(message)) project.messageBox.committed(message);
    });
}

void reportFailure(AppStore& store, const Order& order, const Error& failure) {
    if (failure.code == SSHError::mayBeDone) takeMessageOnceMade(order);
    order.project->following.refresh();
    if (!Identity::isMissing(failure)) return store.showError(say("Commit failed", "提交失败"), failure, adviceOnSigning(failure));
    // The second try starts from the beginning with commit(), which works on the selected project.
    // So it is made only if this one is still selected.
    Identity::ask(store, order.project->url, [&store, project = order.project, then = order.then] {
        if (project.get() == store.selectedProject()) commit(store, then);
    });
}

Task<> carryOut(AppStore& store, Order order) {
    Project& project = *order.project;
    std::optional<Error> failure;
    try {
        // Git reads the files from the disk, so the typed text has to be there before the list is
        // refreshed and the commit made.
        if (!co_await saveTyped(store, project)) co_return;
        // A refresh is awaited only if a tick is on its way or something seems to be wrong;
        // otherwise the commit need not wait for it.
        if (project.ticks.isTicking() || problemWith(project)) co_await listed(project);
        const QSet<QString> unseen = co_await listTyped(store, order.project);
        if (lacksTypedText(store, project)) co_return;
        // What is still wrong after the fresh look is no leftover of an old status, so now it is
        // told.
        if (const auto lasting = problemWith(project)) co_return store.showToast(*lasting);
        // Asked after all the waiting, as the head may have moved during it.
        if (co_await isOutdated(order)) co_return showNewerCommit(store, project);
        co_await makeAndReport(store, order, unseen);
    } catch (const Stopped& stopped) {
        project.following.refresh();
        co_return store.showToast(stopped.text);
    } catch (const Error& error) {
        failure = error;
    }
    if (failure) co_return reportFailure(store, order, *failure);
    // Only a commit that was made gets here. Unsaved text, a lasting problem, a newer commit, a
    // stop and a failure have all returned above.
    if (order.then) order.then(project);
}

}  // namespace

Stopped stopped() { return {{say("The commit was stopped.", "提交已停止。")}}; }

Included included(const Project& project, const QSet<QString>& unseen) {
    Included files{.all = project.ticks.includedChanges()};
    // Files that the user has not seen leave here, before the sorting, so they are neither
    // committed nor counted as touched.
    files.all.removeIf([&](const FileChange& change) { return change.isOnlyInside || unseen.contains(change.path); });
    const ChangesAsked& shown = project.changes.shown.peek().of;
    // True for any operation, not for a merge alone. What was left out of a file is then ignored,
    // and the file goes in whole.
    const bool isMerging = project.status.peek().operation.has_value();
    const auto& leftOut = shown.choices.leftOut;
    // A file that is on goes to `whole`, or to `inPart` marked as seeming whole if something was
    // left out of it. One that is not on goes to `inPart` if its answer describes a part. Anything
    // else stays in `all` alone.
    for (const TickRules rules = shown.rules(); const auto& change : files.all) {
        const TickRules::Answer answer = rules.of(change);
        if (answer.inclusion == Inclusion::on && !isMerging && leftOut.contains(change.path))
            files.inPart.append({change, leftOut[change.path], true});
        else if (answer.inclusion == Inclusion::on) files.whole.append(change);
        else if (answer.without.isPart()) files.inPart.append({change, answer.without});
    }
    return files;
}

bool lacksTypedText(AppStore& store, Project& project) {
    const TypedText& typed = *store.viewer->typed;
    if (typed.missing().isEmpty()) return false;
    const auto changes = project.ticks.includedChanges();
    // Only included files matter: unsaved text in an unticked file does not hold the commit up.
    const auto lacking =
        std::ranges::find_if(changes, [&](const FileChange& change) { return typed.isMissing(project.url, change.path); });
    if (lacking == changes.end()) return false;
    // The toast outlives this call, so its button carries its own copy of the path and holds the
    // project.
    const auto open = [&store, path = lacking->path, kept = project.shared_from_this()] {
        Viewing::openFile(store, path, *kept);
    };
    const QString message = say("Your latest changes to %1 are not saved yet", "对 %1 的最新修改还没有保存");
    store.showToast(fill(message, shownPath(lastName(lacking->path))), ToastAction{say("Open File", "打开文件"), open});
    return true;
}

ToastAction undoButton(AppStore& store, std::shared_ptr<Project> project, const CommitResult& commit) {
    // The button carries its own commit, so it takes back that one even when a later commit has
    // become the last.
    return {.title = commit.amended ? say("Undo Amend", "撤销修改") : say("Undo Commit", "撤销提交"),
            .handler = [&store, project, commit] { undo(store, *project, commit); },
            .undoesCommit = true};
}

void expectNoMessage(AppStore& store, const MessageGeneration::Target& target) {
    if (!MessageGeneration::isRunning(store, target)) return;
    store.messageGeneration.peek()->task.cancel();
    store.messageGeneration.set({});
}

QString filesText(int count) { return counted(count, say("1 file", "1 个文件"), say("%1 files", "%1 个文件")); }

static void begin(AppStore& store, Project& project, const std::function<void(Project&)>& then) {
    if (project.work->isCommitting.peek() || !canBegin(store, project)) return;
    // The order takes its message from the box right below, so a text that is still being
    // generated would come too late for it.
    expectNoMessage(store, MessageGeneration::ForProject{project.id});
    // The message and the purpose are copied now. During an operation the order amends nothing,
    // even if the box is set to amend.
    const Order order{project.shared_from_this(), project.commitMessage.peek(),
                      amends(project) ? project.messageBox.purpose.peek() : std::nullopt, then};
    const ErrandScope part(Activity::errand(project, say("Committing…", "正在提交…")));
    // beginCommit is called while the lambda is made, before the task gets its turn at the
    // repository. What it returns lives as long as the task.
    spawn(store.shared_from_this(), [&store, order, committing = project.work->beginCommit()]() -> Task<> {
        // Nothing may be staged or taken back while Git commits.
        const auto alone = co_await RepositoryWork::enter({order.project->url});
        co_await carryOut(store, order);
    });
}

void commit(AppStore& store, std::function<void(Project&)> then) {
    // A group makes its commit by its own rules; `then` is not called for it.
    if (Groups::activeGroup(store)) return GroupCommit::commit(store);
    auto* project = store.selectedProject();
    if (!project) return;
    if (!project->messageBox.willAmend.peek()) return begin(store, *project, then);
    spawn(store.shared_from_this(), [&store, then, kept = project->shared_from_this()]() -> Task<> {
        // The switch was pressed but the old message is not there yet. Going on now would make a
        // new commit on top of the one that should be amended.
        co_await until([&] { return !*kept->messageBox.willAmend; });
        if (kept->messageBox.amends()) begin(store, *kept, then);              // else the reason was told
    });
}

void undoLast(AppStore& store) {
    if (Groups::activeGroup(store)) return GroupCommit::undoLast(store);
    auto* project = store.selectedProject();
    if (!project || !project->lastCommit.peek()) return store.showToast(say("No commit made here to undo", "没有可撤销的提交"));
    undo(store, *project, *project->lastCommit.peek());
}

// Shared by all projects and kept until the program ends; hashes are added and not removed.
static QSet<QString> pushedFromHere;

void wasPushed(const QString& commit) { pushedFromHere.insert(commit); }

bool isLast(const Project& project) {
    const auto& last = *project.lastCommit;
    // A commit or checkout made elsewhere moves the head away from the hash, and a push from here
    // puts the hash into the set. Either way the commit no longer counts as the last one.
    return last && project.status->headOID == last->hash && !project.status->operation && !pushedFromHere.contains(last->hash);
}

bool canUndoLast(const AppStore& store) {
    if (Groups::activeGroup(store)) return GroupCommit::canUndoLast(store);
    const Project* project = store.selectedProject();
    return project && isLast(*project);
}

Task<bool> saveTyped(AppStore& store, Project& project) {
    // On a stop the saving goes on without its caller and still writes its answer, so the answer
    // cannot be a local variable. It is false until then.
    const auto isSaved = std::make_shared<bool>();
    co_await unlessStopped(project, [isSaved, viewer = store.viewer](Project& one) -> Task<> {
        *isSaved = co_await viewer->typed->saveWhole(one.url);
    });
    co_return *isSaved;
}

Task<> listed(Project& project) {
    return unlessStopped(project, [](Project& one) { return one.following.upToDate(); });
}

static QSet<QString> listedFiles(const Project& project) {
    QSet<QString> files;
    for (const FileChange& change : project.allChanges()) files.insert(change.path);
    return files;
}

Task<QSet<QString>> listTyped(AppStore& store, std::shared_ptr<Project> project) {
    // With staging the index decides, and without a refresh under way the list is not about to
    // change. So there is nothing unexpected to look for.
    if (project->isStaging() || !project->isRefreshing.peek()) co_return {};
    const QSet<QString> now = listedFiles(*project);
    QSet<QString> known = now;
    for (const auto& file : store.viewer->typed->files(project->url)) known.insert(file.path);
    // Without a typed file that is missing in the list there is no need to wait for the refresh.
    if (known == now) co_return {};
    co_await listed(*project);
    // If the list shows a.txt, b.txt was typed, and the refresh brings a.txt, b.txt and c.txt,
    // then c.txt is the unseen one. It appeared after the user had decided, so it is kept out of
    // the commit.
    QSet<QString> unseen = listedFiles(*project) - known;
    // A picture that was put into a document is ticked with it.
    unseen.removeIf([&ticks = project->ticks.choices().ticks](const QString& path) { return ticks.value(path); });
    co_return unseen;
}

Task<Made> make(AppStore& store, std::shared_ptr<Project> project, QString message, std::optional<MessageBox::Purpose> amended,
                QSet<QString> unseen) {
    // Declared before the guard, which reads it by reference on leaving. In the other order it
    // would be gone by then.
    std::optional<CommitResult> made;
    // LeftOut::look runs on every way out: after a failure `made` is still empty, after a success
    // it holds the commit. LeftOut::of is asked now, before Git changes anything.
    const auto ended = guard(store.shared_from_this(), [&store, &made, project, leftOut = LeftOut::of(*project)] {
        LeftOut::look(store, project, leftOut, made);
    });
    if (project->status.peek().operation) {
        const Made merge = co_await makeMerge(store, project, message);
        made = merge.commit;
        co_return merge;
    }
    const bool isStaging = project->isStaging();
    // What is shown, included and chosen is read before Git starts, because the user may go on
    // ticking while it runs.
    const ChangesAsked asked = project->changes.shown.peek().of;
    const Included files = included(*project, unseen);
    const Ticks::Committed wish{.choices = project->ticks.choices(),
                                .files = isStaging ? QStringList() : WorkingTree::touchedPaths(files.all),
                                .amended = amended};
    const CommitResult commit = co_await stoppable(*project, [=, amend = amended.has_value(), repo = project->url] {
        // Three ways: the index as it stands, whole files, or a mix with parts. The last is used
        // only if at least one file goes in partly.
        if (isStaging) return WorkingTree::commitStaged(message, amend, repo);
        if (files.inPart.isEmpty()) return WorkingTree::commitFiles(files.all, message, amend, repo);
        return WorkingTree::commitPartial(files.whole, files.inPart, message, amend, repo);
    });
    made = commit;
    project->lastCommit.set(commit);
    // Goes with lastCommit: takeBack uses these choices only if the commit it undoes is still that
    // one.
    project->ticks.committed = wish;
    Undo::commitWasMade(store, *project);
    if (!isStaging) project->ticks.goOnAfterCommit(files.all, asked);
    // A commit of the whole group ends an amendment, since the amended one is no longer the last.
    if (project->messageBox.amends() && !amended) project->messageBox.end();
    else project->messageBox.committed(message);
    Activity::refresh(*project);
    if (!commit.outdated.isEmpty()) reportOutdatedIndex(store, commit.outdated, *project);
    // Counts the parts that the user chose as such. With a.txt whole, b.txt seeming whole and
    // c.txt in part, `inPart` holds two files, but the toast speaks of one.
    co_return Made{commit, isStaging ? 0 : int(std::ranges::count(files.inPart, false, &PartialFile::seemsWhole))};
}

Task<QString> takeBack(std::shared_ptr<Project> project, WorkingTree::CommitResult commit) {
    // Compared before the first wait, since a later commit could replace lastCommit and the
    // choices that belong to it.
    const bool isLast = project->lastCommit.peek() == commit;
    const Ticks::Committed wish = isLast ? project->ticks.committed : Ticks::Committed();
    const auto forget = [&] {
        if (project->lastCommit.peek() == commit) project->lastCommit.set({});
    };
    QString message;
    try {
        // Waits until the repository may move again, then keeps it still itself while Git takes
        // the commit back.
        co_await project->work->movesAgain();
        const auto still = project->work->keepStill();
        message = co_await background([commit, repo = project->url] { return WorkingTree::undoCommit(commit, repo); });
    } catch (const WorkingTree::Failure&) {        // refused for good; after any other failure it may be tried again
        // The commit can no longer be undone, so it must not be offered again.
        forget();
        throw;
    }
    forget();
    // The undone commit was an amendment, so the box returns to amending the earlier one, with the
    // undone message kept as its new wording.
    if (wish.amended) {
        project->messageBox.reword(wish.amended->name(), message);
        project->messageBox.begin(*wish.amended);
    } else if (project->messageBox.amends()) {
        // The undo has moved the head back, so a commit being amended in the box is not the last
        // one any more.
        project->messageBox.end();
    }
    Activity::refresh(*project);
    co_await project->following.upToDate();        // only then the list has the files again
    // What is chosen for all others has not changed with the commit, and may be about newer words.
    const QStringList& files = wish.files;
    // The choices made for the commit are merged with those made since, then fitted to the files
    // as they are now. The files are read for this, hence the background.
    const CommitChoices chosen = co_await background([=, since = project->ticks.choices(), now = project->status.peek(),
                                                      repo = project->url] {
        return followed(withNewer(wish.choices, since, files, now, repo), now, repo);
    });
    project->ticks.restoreChoices(chosen, files);
    if (isLast) {                                  // the one before it is amended from now on
        // Begins with the choices as just restored, so that only leftOutOfLast is replaced.
        CommitChoices next = project->ticks.choices();
        next.leftOutOfLast = chosen.leftOutOfLast;
        project->ticks.choose(next);
    }
    co_return message;
}

// What was just typed may still be on its way to the disk, or Git's answer on its way here.
static void tellIfThereIsNothing(AppStore& store, Project& project) {
    spawn(store.weak_from_this(), [&store, kept = project.shared_from_this()]() -> Task<> {
        // The order matters: save, then refresh, then wait for the answer. A list read before the
        // saving would not show what was just typed.
        co_await store.viewer->typed->saveWhole(kept->url);
        kept->following.refresh();
        co_await kept->following.upToDate();
        // Says nothing if another project is selected by now or if something to commit has turned
        // up.
        if (kept.get() != store.selectedProject() || canHaveCommit(*kept)) co_return;
        // If the status could not be read, that is told instead: an empty list then proves
        // nothing.
        store.showToast(unreadable(*kept).value_or(say("Nothing to commit", "没有可提交的改动")));
    });
}

// The message is there at once, with changes or without: what its user types now belongs nowhere else.
void revealChanges(AppStore& store) {
    auto* project = store.selectedProject();
    if (!project) return;
    store.terminals->isMaximized.set(false);
    if (!store.listVisible.peek()) view::animate(regionMotion, [&store] { Regions::showListRegion(store); });
    // The browsed file is let go and the viewer updated only when the tab really changes; on the
    // changes tab the viewer stays as it is.
    if (project->tab.peek() != ProjectTab::changes) {
        project->tab.set(ProjectTab::changes);
        project->browsedPath.set({});
        Viewing::updateViewer(store);
    }
    Comparisons::endComparison(store);             // which stands in place of the changes
    const bool isGroup = Groups::activeGroup(store).has_value();
    (isGroup ? store.group.list->isMessageBeingWritten : project->messageBox.isBeingWritten).set(true);
    // A new token for each call, so that asking again moves the focus again.
    store.commitFocusToken.set(FocusToken::next());
    const bool hasChanges = isGroup && std::ranges::any_of(store.group.list->members(),
                                                           [](const auto& member) { return !member->allChanges().isEmpty(); });
    // In a group, changes in any member are enough. Otherwise the selected project decides, where
    // a merge or an amendment counts even without changes.
    if (!hasChanges && !canHaveCommit(*project)) tellIfThereIsNothing(store, *project);
}

}  // namespace qorv::Committing
