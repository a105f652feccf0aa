/*
 * Commits the included changes of a group's repositories under one message, and takes those
 * commits back together. commit() gathers the members, splits them into families and starts
 * several turns that share the list of families. Each turn commits one repository after another
 * and writes into one shared Outcome, which is reported when all turns have ended. The undo for it
 * is kept by folder, both for the toast and for undoLast().
 */
#include "store/groups/GroupCommit.h"

#include "model/Following.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/tasks/together.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/Groups.h"
#include "store/committing/CommitProblems.h"
#include "store/committing/Committing.h"
#include "store/committing/Identity.h"
#include "store/groups/ShownGroup.h"

namespace qorv::GroupCommit {

namespace {

using Members = QList<std::shared_ptr<Project>>;

// This many turns are started even for fewer families; a turn that finds nothing left ends at
// once.
constexpr size_t mostAtOnce = 8;

struct Made {
    std::shared_ptr<Project> project;
    WorkingTree::CommitResult commit;
};
struct Problem {
    std::shared_ptr<Project> project;
    Error error;
};
struct Outcome {
    // Has to stay the first field: the outcome is made from the members alone, which fill the
    // aggregate from its start.
    const Members members;                         // in whose order it is told
    QList<Made> made = {};
    QList<Problem> problems = {};
    std::optional<Committing::Stopped> stopped = {};         // the user has stopped it, and no other was begun since

    bool isStopping() const {
        // One stopped repository stops the whole group, so the flags of all members are asked, not
        // just that of the one whose turn it is.
        return stopped || std::ranges::any_of(members, [](const auto& each) { return each->work->isStoppingCommit.peek(); });
    }
    // Turns end in any order. Sorting by the members' order makes `first()` in the reports the
    // same repository each time.
    void sort() {
        const auto place = [&](const auto& each) { return members.indexOf(each.project); };
        std::ranges::sort(made, {}, place);
        std::ranges::sort(problems, {}, place);
    }

    int fileCount() const {
        int count = 0;
        for (const Made& each : made) count += each.commit.fileCount;
        return count;
    }
};

// Gives the reason to show, or none when the commit can go on. An operation that Git has under way
// is told before anything else.
std::optional<QString> whatPreventsCommit(const Project& project) {
    if (const auto& operation = project.status.peek().operation)
        return fill(say("A %1 is in progress. Finish it there first.", "正在进行%1，请先在那里完成。"), operationName(*operation));
    return operationInTheWay(project);
}

// Takes back the last commit of each group, by folder; none: there is nothing to take back.
QHash<QString, Action>& undos(const AppStore& store) {
    struct OfWindow {
        std::weak_ptr<const AppStore> store;
        QHash<QString, Action> undos;
    };
    static OfWindow latest;                        // only the main window has groups
    // A weak pointer is compared, not a bare address: a later store that happens to lie at the
    // address of a destroyed one starts with no undos.
    if (latest.store.lock().get() != &store) latest = {store.weak_from_this(), {}};
    return latest.undos;
}

void setMessage(const QString& folder, const QString& message, AppStore& store) {
    store.group.messages.modify([&](auto& messages) { messages[folder] = message; });
}

// Commits one of the repositories. A commit of its own that is still running goes first, and may take everything. Nothing that
// the user has stopped is followed by others, even where its hooks have gone on and it was made.
Task<> commitOne(AppStore& store, std::shared_ptr<Project> project, QString message, std::shared_ptr<Outcome> outcome) {
    // Held until this function ends, so other work that enters the same repository waits. Waiting
    // here can take long, which is why stopping is asked about only afterwards.
    const auto alone = co_await RepositoryWork::enter({project->url});
    if (outcome->isStopping()) co_return;          // while other work went first
    const auto committing = project->work->beginCommit();
    // Runs on every way out, also after a commit that was made although the user had stopped it.
    // Being declared after `committing`, it goes first and reads the flag while the commit still
    // counts as running.
    const auto ended = guard(project, [work = project->work, outcome] {
        if (work->isStoppingCommit.peek() && !outcome->stopped) outcome->stopped = Committing::stopped();
    });
    std::optional<Error> problem;
    try {
        // Thrown to reach the handler below, so unsaved text is reported like any other failure of
        // this repository and the others go on.
        if (!co_await Committing::saveTyped(store, *project) || Committing::lacksTypedText(store, *project))
            throw Error{say("What was typed there is not saved yet.", "在那里输入的内容还没有保存。")};
        // The status is listed anew only if ticks are still being set or something seems to be in
        // the way; an old list may be the only obstacle.
        if (project->ticks.isTicking() || whatPreventsCommit(*project) || nothingToCommit(*project))
            co_await Committing::listed(*project);
        const QSet<QString> unseen = co_await Committing::listTyped(store, project);
        // Not a problem: an earlier commit may have taken everything. The repository then appears
        // neither among the made nor among the failed.
        if (nothingToCommit(*project)) co_return;
        if (const auto reason = whatPreventsCommit(*project)) problem = Error{*reason};
        if (!problem) {
            outcome->made.append({project, (co_await Committing::make(store, project, message, {}, unseen)).commit});
            // A second try commits the rest of the group, not what was left out here.
            project->ticks.goOnWithoutLeftOut();
        }
    } catch (const Committing::Stopped& stopped) {
        // Kept apart from the problems. Once set, it makes isStopping() true, so no turn begins
        // another repository.
        outcome->stopped = stopped;
        co_return project->following.refresh();
    } catch (const Error& error) {
        problem = error;
    }
    if (!problem) co_return;
    outcome->problems.append({project, *problem});
    project->following.refresh();
}

// Those whose hooks may get in each other's way: a repository, its worktrees and its submodules, by the folder that they lie in.
QList<Members> families(const Members& members) {
    QMap<QString, Members> all;
    for (const auto& project : members) {
        // For a key such as /work/app/.git the added slash gives /work/app/.git/, and the part
        // before "/.git/" is /work/app. A submodule under /work/app/.git/modules/lib gives the
        // same, so both land in one family.
        const QString repository = project->gitDirectory.value_or(project->url).projectKey() + '/';
        all[repository.section("/.git/", 0, 0)].append(project);
    }
    return all.values();
}

// Several of these run side by side, and take what is left.
Task<> commitInTurn(AppStore& store, std::shared_ptr<QList<Members>> left, QString message, std::shared_ptr<Outcome> outcome) {
    while (!left->isEmpty()) {
        // There is no co_await between the test and the taking, so turns on one thread cannot get
        // the same family. Members of a family are then committed one after another; after a stop,
        // the rest are taken but passed over.
        const Members family = left->takeFirst();
        for (const auto& project : family)
            if (!outcome->isStopping()) co_await commitOne(store, project, message, outcome);
    }
}

void undo(AppStore& store, const QList<Made>& made, const QString& folder) {
    // Taken out at once, so that a second undo given while this one runs finds nothing to do.
    const Action again = undos(store).take(folder);
    spawn(store.shared_from_this(), [&store, made, folder, again]() -> Task<> {
        int count = 0;
        std::optional<Problem> failure;
        for (const Made& each : made) {
            const auto alone = co_await RepositoryWork::enter({each.project->url});
            each.project->following.refresh();     // somebody may have committed elsewhere
            co_await each.project->following.upToDate();
            const auto& last = each.project->lastCommit.peek();
            // A commit is taken back only while it is still both the last commit and the head. If
            // somebody has committed on top, this repository is passed over and the others are
            // still tried.
            const bool isOnTop = last && last->hash == each.commit.hash &&
                                 each.project->status.peek().headOID == each.commit.hash;
            if (!isOnTop) continue;
            try {
                co_await Committing::takeBack(each.project, each.commit);
                count++;
            } catch (const Error& error) {
                // Just the first failure is kept for the message; the loop goes on.
                if (!failure) failure = Problem{each.project, error};
            }
        }
        // The message returns to the box only if that is blank, so nothing typed since is
        // overwritten.
        if (count > 0 && trim(store.group.messages.peek().value(folder)).isEmpty())
            setMessage(folder, made.first().commit.message, store);
        // Puts the action back for another try, unless a newer commit has left its own. The second
        // try covers all the commits again, but those already taken back are no longer on top and
        // are skipped.
        if (failure && !undos(store).contains(folder)) undos(store)[folder] = again;
        if (failure) {
            const QString name = failure->project->keySuffix(folder);
            store.showError(fill(say("Could not undo the commit in %1", "无法撤销 %1 的提交"), name), failure->error);
        }
        if (count == 0 && !failure) store.showToast(say("There are newer commits, so nothing was undone", "之后又有了新提交，所以没有撤销"));
        if (count == 0) co_return;
        store.showToast(counted(count, say("Commit undone · the changes are back in the list", "已撤销提交 · 改动已放回列表"),
                                say("%1 commits undone · the changes are back in the list", "已撤销 %1 个提交 · 改动已放回列表")));
    });
}

void reportMade(AppStore& store, const QList<Made>& made, int fileCount, const QString& folder) {
    const QString files = Committing::filesText(fileCount);
    const Made& first = made.first();
    const QString text = made.size() == 1
                             ? fill(say("Committed %1 to %2 · %3", "已提交 %1 到 %2 · %3"), files,
                                    first.project->keySuffix(folder), first.commit.hash.left(7))
                             : fill(say("Committed %1 to %2 repositories", "已提交 %1 到 %2 个仓库"), files, int(made.size()));
    const QString title = made.size() == 1 ? say("Undo Commit", "撤销提交") : say("Undo Commits", "撤销提交");
    const Action back = [&store, made, folder] { undo(store, made, folder); };
    // Replaces the undo of the group's previous commit. The toast and undoLast() share this
    // action, so whichever comes first uses it up.
    undos(store)[folder] = back;
    store.showToast(text, ToastAction{.title = title, .handler = back, .undoesCommit = true});
}

void reportProblems(AppStore& store, const QList<Problem>& problems, const QString& folder) {
    const Problem& first = problems.first();
    // Only when every failure is a missing identity is it asked for, once, instead of listing
    // errors. The commit is then tried again, provided that the same group is still active.
    if (std::ranges::all_of(problems, [](const Problem& problem) { return Identity::isMissing(problem.error); })) {
        return Identity::ask(store, first.project->url, [&store, folder] {
            if (Groups::activeGroup(store) == folder) commit(store);
        });
    }
    if (problems.size() == 1)
        return store.showError(fill(say("Commit failed in %1", "%1 提交失败"), first.project->keySuffix(folder)), first.error);
    QStringList reasons;
    for (const auto& [project, error] : problems) reasons << project->keySuffix(folder) + "\n\n" + error.text;
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "exclamationmark.triangle",
        .title = fill(say("Commit failed in %1 repositories", "%1 个仓库提交失败"), int(problems.size())),
        .message = say("Their changes stay ticked, and the message stays in the box.", "它们的改动仍然勾选着，提交说明也还在。"),
        .output = reasons.join("\n\n\n"),
        .confirmTitle = say("OK", "确定"),
        .cancelTitle = {},
        .width = 640,
    });
}

}  // namespace

void commit(AppStore& store) {
    const auto folder = Groups::activeGroup(store);
    // One commit at a time: the flag is set below, before the task is spawned, so a second key
    // press ends here.
    if (!folder || store.group.isCommitting.peek()) return;
    const QString message = store.group.messages.peek().value(*folder);
    if (trim(message).isEmpty()) {
        store.showToast(say("Write a commit message first", "先写提交说明"));
        return Committing::revealChanges(store);
    }
    Members members;
    // A repository whose ticks are still being set is taken along, as its included changes are not
    // settled yet. commitOne() waits for them and leaves quietly if there is nothing to commit.
    for (Project* project : Groups::projectsInGroup(store, *folder))
        if (project->ticks.isTicking() || (!project->ticks.includedChanges().isEmpty() && !nothingToCommit(*project)))
            members.append(project->shared_from_this());
    if (members.isEmpty()) {
        return store.showToast(store.settings.changes.useStagingArea.peek() ? say("Stage the files to commit first", "先暂存要提交的文件")
                                                                    : say("Tick the files to commit", "先勾选要提交的文件"));
    }
    if (std::ranges::any_of(members, [&](const auto& project) { return Committing::lacksTypedText(store, *project); })) return;

    Committing::expectNoMessage(store, MessageGeneration::ForGroup{*folder});
    store.group.isCommitting.set(true);
    const ErrandScope part(Errand::current().about({*folder, say("Committing…", "正在提交…")}));
    spawn(store.shared_from_this(), [&store, folder = *folder, message, members]() -> Task<> {
        // Clears the flag however the task ends, also by an exception; otherwise the group could
        // not be committed again.
        const auto ended = guard(store.shared_from_this(), [&store] { store.group.isCommitting.set(false); });
        const auto outcome = std::make_shared<Outcome>(members);
        const auto left = std::make_shared<QList<Members>>(families(members));
        std::vector<Task<>> turns;
        while (turns.size() < mostAtOnce) turns.push_back(commitInTurn(store, left, message, outcome));
        co_await together(std::move(turns));
        outcome->sort();
        const bool isDone = outcome->problems.isEmpty() && !outcome->stopped;
        // Cleared only if it is still the text that was committed: whatever was typed into the box
        // meanwhile stays.
        if (isDone && store.group.messages.peek().value(folder) == message) setMessage(folder, {}, store);
        // The counterpart of goOnWithoutLeftOut() in commitOne(): what was left out comes back
        // into play only when the whole group is through, not while a second try is due.
        if (isDone)
            for (const Made& each : outcome->made) each.project->ticks.goOnWithLeftOut();
        // Commits that were made are told even after a stop, along with their undo. The stop
        // itself gets a toast only if nothing was made, while problems are reported in either
        // case.
        if (!outcome->made.isEmpty()) reportMade(store, outcome->made, outcome->fileCount(), folder);
        else if (outcome->stopped) store.showToast(outcome->stopped->text);
        if (!outcome->problems.isEmpty()) reportProblems(store, outcome->problems, folder);
    });
}

bool canUndoLast(const AppStore& store) {
    const QString folder = Groups::activeGroup(store).value_or(QString());
    const auto isLast = [](const Project* project) { return Committing::isLast(*project); };
    // A kept undo is not enough: at least one repository of the group must still have its last
    // commit on top.
    return undos(store).contains(folder) && std::ranges::any_of(Groups::projectsInGroup(store, folder), isLast);
}

void undoLast(AppStore& store) {
    // Copied, not taken, as undo() removes it from the hash itself. If there is none, the copy is
    // empty and a toast says so.
    const Action undo = undos(store).value(Groups::activeGroup(store).value_or(QString()));
    undo ? undo() : store.showToast(say("No commit made here to undo", "没有可撤销的提交"));
}

}  // namespace qorv::GroupCommit
