// Changes of files and of the index, and the one list of ways back: whatever can be undone leaves an item there. One of files
// owns the copies of what was there before, which are deleted only when nothing needs them any more.

#include "store/Undo.h"

#include "git/files/Undoing.h"
#include "model/Following.h"
#include "model/ProjectFiles.h"
#include "model/TextFile.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/CommandKeys.h"
#include "store/committing/Committing.h"

namespace qorv::Undo {

// Of all windows. Until the user has read which one comes next, the key undoes none of them.
static QSet<QUuid> stepsBeforeCommit;

static void showUndoToast(AppStore&);
static void undoLatest(AppStore&);
static Task<> takeBack(AppStore&, UndoItem);
static Task<> restoreAnyway(AppStore&, UndoItem rest);
static void keepForLater(AppStore&, const UndoItem& rest, const std::optional<Error>&);
static void noteRestored(AppStore&, const UndoItem::Part&, const WorkingTree::UndoOutcome&);

namespace {

using WorkingTree::Record;

bool isOfIndexOnly(const Record& record) { return record.index && record.entries.isEmpty(); }

// A record of files outside the working tree, such as `.git/info/exclude`, has their folder for its root.
QList<Location> repositoriesOf(const UndoItem& item, const AppStore& store) {
    QList<Location> all;
    for (const auto& part : item.parts) {
        const Project* project = store.project(part.projectID);
        all.append(project ? project->url : part.record.root);
    }
    return all;
}

QList<Location> repositoriesOf(const UndoableChange& change) {
    QList<Location> all;
    for (const auto& step : change.steps) all.append(step.project->url);
    return all;
}

bool hasCopies(const UndoItem::Part& part) { return part.record.directory || !part.record.moreDirectories.isEmpty(); }

void letGo(const UndoItem::Part& part, void (Record::*go)() const) {
    if (!hasCopies(part)) return;
    spawn([record = part.record, go]() -> Task<> { co_await background([record, go] { (record.*go)(); }, Lane::Quiet); });
}

// What has become of the parts of an item that is being undone.
struct Undone {
    bool hasAny = false;
    int stale = 0, failed = 0;
    UndoItem rest;                                 // what was not put back
    std::optional<Error> error = {};

    void add(const UndoItem::Part& part, const WorkingTree::UndoOutcome& outcome) {
        hasAny |= outcome.hasIndexBack || !outcome.restored.isEmpty();
        stale += outcome.stale;
        failed += outcome.failed;
        if (!error) error = outcome.error;
        if (outcome.rest) {
            rest.parts.append({*outcome.rest, part.projectID, part.choices});
        } else {
            letGo(part, &Record::discard);
        }
    }
};

}  // namespace

// ---------------------------------------------------------------------------------------------------- Changing

void edit(AppStore& store, MakeTask body) {
    std::erase_if(store.edits, [](const Job& job) { return !job.running(); });
    store.edits.push_back(spawn(store.shared_from_this(), std::move(body)));
}

void change(AppStore& store, UndoableChange what) {
    // When that has ended, the user may have typed on.
    if (what.steps.isEmpty() || isInLongWork(store, repositoriesOf(what))) return;
    edit(store, [&store, what = std::move(what)]() -> Task<> {
        const auto alone = co_await RepositoryWork::enter(repositoriesOf(what));
        if (co_await store.viewer->typed->saveAndWait(repositoriesOf(what))) co_await apply(store, what);
    });
}

// The work that a change would have to wait for, if that may take long. A sentence for the user.
static std::optional<QString> longWork(const QList<Location>& repositories) {
    for (const Location& repository : repositories) {
        const auto work = RepositoryWork::of(repository);
        const auto& activity = work->activity.peek();
        if (activity && activity->changesFiles) return activity->pleaseWait();
        if (work->isCommitting.peek()) return say("Wait until the commit is made", "请等提交完成");
        if (work->isStill()) return work->pleaseWait();
    }
    return {};
}

// What Git did is undone by an activity, and there is only one at a time.
static std::optional<QString> whatPreventsUndo(const UndoItem& item, const AppStore& store) {
    if (!item.repository) return longWork(repositoriesOf(item, store));
    const auto& running = RepositoryWork::of(*item.repository)->activity.peek();
    return running ? std::optional(running->pleaseWait()) : longWork({*item.repository});
}

bool isInLongWork(AppStore& store, const QList<Location>& repositories) {
    const auto reason = longWork(repositories);
    if (reason) store.showToast(*reason);
    return reason.has_value();
}

// Call it inside `RepositoryWork::enter`. A step that fails does not stop the next ones. False: not everything was done.
Task<bool> apply(AppStore& store, UndoableChange what) {
    UndoItem item{.parts = {}, .thenBack = what.thenBack};
    QString lastSummary;
    std::optional<Error> failure;
    for (const auto& step : what.steps) {
        std::optional<Error> problem;
        const CommitChoices choices = step.project->ticks.choices();
        try {
            const auto done = co_await background([run = step.run, isWork = what.throwsWorkAway] {
                const auto done = run();
                if (isWork && done.record) done.record->label(done.summary);
                return done;
            });
            problem = done.error;
            lastSummary = done.summary;
            if (done.record) {
                item.summary = item.parts.isEmpty() ? done.summary : what.summary;
                item.parts.append({*done.record, step.project->id, choices});
                if (!isOfIndexOnly(*done.record)) step.project->files.markStale();
            }
        } catch (const Error& error) {
            problem = error;
        }
        if (!failure) failure = problem;
        step.project->following.refresh();
    }

    const bool leftSomething = !item.parts.isEmpty();
    if (leftSomething) pushUndo(store, item);
    if (failure) {
        const QString rest = fill(say("Part of it was done. %1 takes that part back.", "有一部分已经完成，按 %1 可以撤销这一部分。"),
                                  undoKeys(store));
        store.showError(what.failureTitle, *failure, leftSomething ? std::optional(rest) : std::nullopt);
        co_return false;
    }
    if (!leftSomething) {
        if (!lastSummary.isEmpty()) store.showToast(lastSummary);
        co_return true;
    }
    if (!what.isQuiet) showUndoToast(store);
    if (what.then) what.then();
    co_return true;
}

void pushUndo(AppStore& store, UndoItem item) {
    constexpr int most = 20;
    const auto isAlike = [keeps = std::ranges::any_of(item.parts, hasCopies)](const UndoItem& other) {
        return std::ranges::any_of(other.parts, hasCopies) == keeps;
    };
    store.undoStack.append(std::move(item));
    // Items with copies of files are counted by themselves: twenty ticks must not push out the only copy of a file.
    if (std::ranges::count_if(store.undoStack, isAlike) <= most) return;
    const auto oldest = std::ranges::find_if(store.undoStack, isAlike);
    for (const auto& part : oldest->parts) letGo(part, &Record::retire);
    store.undoStack.erase(oldest);
}

// Steps that other repositories have a part in keep that part.
void commitWasMade(AppStore& store, const Project& project) {
    for (const UndoItem& item : std::as_const(store.undoStack)) stepsBeforeCommit.insert(item.id);
    const auto isCommitted = [&](const UndoItem::Part& part) {
        return part.projectID == project.id && isOfIndexOnly(part.record);
    };
    QList<UndoItem> left;
    for (UndoItem item : std::as_const(store.undoStack)) {
        for (const auto& part : std::as_const(item.parts))
            if (isCommitted(part)) letGo(part, &Record::discard);
        if (item.parts.removeIf(isCommitted) == 0 || !item.parts.isEmpty()) left.append(item);
    }
    store.undoStack = left;
}

// ---------------------------------------------------------------------------------------------------- Undoing

QString undoKeys(AppStore& store) {
    const QString label = CommandKeys::shortcutLabel(store, "git.undo");
    return label.isEmpty() ? say("Undo", "“撤销”") : shownKeys(label);
}

// By its id, since there may be newer steps when the button is pressed.
static ToastAction undoButton(AppStore& store, const QUuid& id) {
    return {say("Undo", "撤销"), [&store, id] { undo(store, id); }, id};
}

static void showUndoToast(AppStore& store) {
    if (!store.undoStack.isEmpty()) store.showToast(store.undoStack.last().summary, undoButton(store, store.undoStack.last().id));
}

void tellUndoable(AppStore& store, UndoItem item) {
    pushUndo(store, std::move(item));
    showUndoToast(store);
}

static bool isOffered(const AppStore& store, const UndoItem& item) {
    return store.toastAction.peek() && store.toastAction.peek()->undoes == item.id;
}

static const UndoItem* latestStep(const AppStore& store) {
    const auto counts = [&](const UndoItem& item) { return !item.endsWithMessage || isOffered(store, item); };
    const auto found = std::ranges::find_if(store.undoStack | std::views::reverse, counts);
    return found == store.undoStack.rend() ? nullptr : &*found;
}

static bool isAsked(const AppStore& store) { return store.dialog.peek() && store.dialog.peek()->onConfirm; }

static bool offersCommit(const AppStore& store) { return store.toastAction.peek() && store.toastAction.peek()->undoesCommit; }

// While a question is open, and after a commit, only what the message on the screen names can be undone.
const UndoItem* nextUndo(const AppStore& store) {
    const UndoItem* latest = latestStep(store);
    if (!latest || isOffered(store, *latest)) return latest;
    return isAsked(store) || isBehindCommit(store) ? nullptr : latest;
}

bool isBehindCommit(const AppStore& store) {
    if (isAsked(store)) return false;
    const UndoItem* latest = latestStep(store);
    return offersCommit(store) || (latest ? stepsBeforeCommit.contains(latest->id) : Committing::canUndoLast(store));
}

QString summaryWithPlace(const AppStore& store, const UndoItem& item) {
    const QList<Location> places = item.repository ? QList{*item.repository} : repositoriesOf(item, store);
    const Project* shown = store.selectedProject();
    if (places.isEmpty() || (shown && places.contains(shown->url))) return item.summary;
    QStringList names;
    for (const Location& place : places) names.append(place.name());
    return fill(say("%1 (%2)", "%1（%2）"), item.summary, names.join(say(", ", "、")));
}

static void offer(AppStore& store, const UndoItem& next) {
    const QString message = fill(say("Next to undo: %1", "接下来撤销：%1"), summaryWithPlace(store, next));
    if (store.toast.peek() != message) store.showToast(message, undoButton(store, next.id));
}

void offerNext(AppStore& store) {
    if (const UndoItem* next = nextUndo(store)) offer(store, *next);
}

// What is still under way is the latest that one has done.
void undo(AppStore& store) {
    if (std::ranges::none_of(store.edits, &Job::running)) return undoLatest(store);
    if (const Project* project = store.selectedProject(); project && isInLongWork(store, {project->url})) return;
    edit(store, [&store, before = store.edits]() -> Task<> {
        for (const Job& job : before) co_await job.ended();
        undoLatest(store);
    });
}

// The key takes no commit back. It says what does, and what it would undo itself.
static void tellBehindCommit(AppStore& store) {
    const UndoItem* next = latestStep(store);
    if (next && !offersCommit(store) && !Committing::canUndoLast(store)) return offer(store, *next);
    ToastAction button{.title = say("Undo Commit", "撤销提交"), .handler = [&store] { Committing::undoLast(store); }};
    if (offersCommit(store)) button = *store.toastAction.peek();         // of a commit that may be in another repository
    button.undoesCommit = true;
    QString message = say("“Undo Last Commit” takes the commit back", "“撤销上次提交”可以撤回提交");
    if (next) {
        button.undoes = next->id;
        message += fill(say(" · %1 again: undo “%2”", " · 再按 %1：撤销“%2”"), undoKeys(store), summaryWithPlace(store, *next));
    }
    store.showToast(message, button);
}

static void undoLatest(AppStore& store) {
    if (const UndoItem* item = nextUndo(store)) return undo(store, item->id);
    if (isBehindCommit(store)) return tellBehindCommit(store);
    if (!store.toastAction.peek()) store.showToast(say("Nothing to undo", "没有可撤销的操作"));
}

void undo(AppStore& store, const QUuid& id) {
    const auto found = std::ranges::find(store.undoStack, id, &UndoItem::id);
    if (found == store.undoStack.end()) return;
    const UndoItem item = *found;
    // The button stays: some items last no longer than it.
    if (const auto reason = whatPreventsUndo(item, store)) return store.showToast(*reason, undoButton(store, id));
    if (store.toastAction.peek() && store.toastAction.peek()->undoes == id) store.dismissToast();
    if (item.takeBack) {
        if (item.takeBack()) store.undoStack.removeIf([&](const UndoItem& other) { return other.id == id; });
        return;
    }
    store.undoStack.removeIf([&](const UndoItem& other) { return other.id == id; });
    edit(store, [&store, item]() -> Task<> {
        const auto alone = co_await RepositoryWork::enter(repositoriesOf(item, store));
        if (!co_await store.viewer->typed->saveAndWait(repositoriesOf(item, store))) co_return store.undoStack.append(item);
        co_await takeBack(store, item);
    });
}

static Task<> forgetSaves(Record record) {
    for (const auto& entry : record.entries) co_await TextFile::forgetSaves(record.files().child(entry.path));
}

static Task<> takeBack(AppStore& store, UndoItem item) {
    Undone undone{.rest = {.parts = {}, .summary = item.summary}};
    for (const auto& part : item.parts) {
        co_await forgetSaves(part.record);
        const auto outcome = co_await background([record = part.record] { return WorkingTree::undo(record); });
        undone.add(part, outcome);
        noteRestored(store, part, outcome);
    }
    if (undone.failed > 0) co_return keepForLater(store, undone.rest, undone.error);
    if (undone.hasAny && item.thenBack) item.thenBack();
    if (undone.stale == 0) co_return store.showToast(fill(say("Undone · %1", "已撤销 · %1"), summaryWithPlace(store, item)));

    const QString message = undone.hasAny
        ? counted(undone.stale, say("Undone, except 1 file that has changed since", "已撤销，但有 1 个文件之后又被改过，保持原样"),
                  say("Undone, except %1 files that have changed since", "已撤销，但有 %1 个文件之后又被改过，保持原样"))
        : say("Not undone: the files have changed since", "未撤销：这些文件之后又被改过");
    if (undone.rest.parts.isEmpty()) co_return store.showToast(message);
    store.showToast(message, ToastAction{say("Restore Anyway", "仍然恢复"), [&store, rest = undone.rest] {
        spawn(store.shared_from_this(), [&store, rest] { return restoreAnyway(store, rest); });
    }});
}

// Over later changes, which can be brought back in their turn.
static Task<> restoreAnyway(AppStore& store, UndoItem rest) {
    const auto alone = co_await RepositoryWork::enter(repositoriesOf(rest, store));
    if (!co_await store.viewer->typed->saveAndWait(repositoriesOf(rest, store))) co_return;
    UndoItem replaced{.parts = {}, .summary = say("Restored the earlier files", "已恢复之前的文件")};
    Undone undone{.rest = {.parts = {}, .summary = rest.summary}};
    for (const auto& part : rest.parts) {
        co_await forgetSaves(part.record);
        try {
            const auto forced = co_await background([record = part.record, name = replaced.summary] {
                const auto forced = WorkingTree::undoAnyway(record);
                forced.replaced.label(name);
                return forced;
            });
            undone.add(part, forced.outcome);
            replaced.parts.append({forced.replaced, part.projectID, part.choices});
            noteRestored(store, part, forced.outcome);
        } catch (const Error& error) {
            undone.failed++;
            undone.rest.parts.append(part);
            if (!undone.error) undone.error = error;
        }
    }
    if (!replaced.parts.isEmpty()) pushUndo(store, replaced);
    undone.failed > 0 ? keepForLater(store, undone.rest, undone.error) : showUndoToast(store);
}

// A full disk or a host that does not answer: the copies are the only ones there are.
static void keepForLater(AppStore& store, const UndoItem& rest, const std::optional<Error>& error) {
    pushUndo(store, rest);
    const QString detail = fill(say("Nothing is lost. %1 tries it again.", "内容没有丢失，按 %1 可以再试一次。"), undoKeys(store));
    store.showError(say("Could not undo everything", "未能全部撤销"), error.value_or(Error()), detail);
}

// The file is now as the change before has left it, but for its time. That change alone learns the new stamp: for older ones the
// file is right only after that has been undone as well.
static void noteRestored(AppStore& store, const UndoItem::Part& part, const WorkingTree::UndoOutcome& outcome) {
    WorkingTree::UndoOutcome news = outcome;
    for (auto& item : store.undoStack | std::views::reverse) {
        for (auto& older : item.parts)
            if (older.record.root == part.record.root) WorkingTree::follow(older.record, news);
    }
    auto* changed = store.project(part.projectID);
    if (!changed) return;
    changed->files.markStale();
    changed->following.refresh();
    const QStringList files = outcome.restored.keys();
    // Taking back a tick restores no file.
    if (files.isEmpty() || part.choices == CommitChoices() || isOfIndexOnly(part.record)) return;
    spawn(changed->weak_from_this(), [changed, files, choices = part.choices]() -> Task<> {
        co_await changed->following.upToDate();    // until then the list does not have them, and would forget it
        changed->ticks.restoreChoices(choices, files);
    });
}

}  // namespace qorv::Undo
