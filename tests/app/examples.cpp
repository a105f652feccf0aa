// The examples in the headers, with what they need around them. Nothing here runs: they have to compile as they stand there.
// A test of `house` tells when one of them differs.

#include "git/branches/GitRef.h"
#include "git/branches/History.h"
#include "git/branches/Tags.h"
#include "git/remotes/Fetching.h"
#include "model/ChangeList.h"
#include "model/FileTreeIndex.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/processes/helpers.h"
#include "platform/processes/interrupt.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/timers.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "remote/BrokenLine.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/branches/Branches.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
#include "store/sync/WayBack.h"
#include "themes/ChromeColors.h"
#include "ui/changes/FolderRows.h"
#include "ui/controls/KeyboardList.h"
#include "view/probe.h"

namespace qorv::examples {

using namespace view;

// ---- platform/tasks ----

struct Branch : std::enable_shared_from_this<Branch> {
    // Read on the caller's side only: load() copies it into the closure for the worker, which then
    // never touches this object.
    Location url;
    Observed<bool> isLoading = false;
    Observed<std::optional<QString>> branch;

    // Returns at once; the result arrives later in `branch`. The object must already be owned by a
    // shared_ptr, since shared_from_this() throws std::bad_weak_ptr otherwise.
    void load() {
        spawn(shared_from_this(), [this]() -> Task<> {
            isLoading.set(true);
            // A named local, so that it lives until the coroutine's body ends: the flag falls
            // after `branch` is set, and also when the awaited call throws. As an unnamed
            // temporary it would be gone at the semicolon, with the loading still ahead.
            const auto done = guard(shared_from_this(), [this] { isLoading.set(false); });
            branch.set(co_await background([repo = url] { return Git::currentBranch(repo); }));
        });
    }
};

// The condition goes through the pointer whenever it is checked, so the viewer has to live until
// the wait is over.
Task<> waitFor(ViewerModel* viewer) {
    co_await until([&] { return !*viewer->isLoading; });
}

// `repo` is taken by value because a coroutine outlasts the expression that called it: a reference
// could point to a Location that is gone at the first co_await. `[=]` copies it once more for the
// worker.
Task<int> countBranches(Location repo) {
    const auto refs = co_await background([=] { return Git::refs(repo); });
    co_return int(refs.size());
}

// The same count through untilAnswered, which also gets the Location itself, not only the closure
// that uses it.
Task<int> countBranchesOnAHost(Location repo) {
    const auto refs = co_await untilAnswered(repo, [=] { return Git::refs(repo); });
    co_return int(refs.size());
}

// Compares how many refs there are, not which. The current branch is awaited first, so the two
// counts begin only after it, and then run under one co_await. Counts of 3 and 3 give true, 3 and
// 4 false; without a current branch the result is false even for 3 and 3.
Task<bool> areOnOneBranch(Location repo, Location here, Location there) {
    const auto branch = co_await background([=] { return Git::currentBranch(repo); });
    const auto [ours, theirs] = co_await together(countBranches(here), countBranches(there));
    co_return branch && ours == theirs;
}

Task<> sleep(std::chrono::milliseconds time) {
    // Declared outside the lambda, so it belongs to the coroutine's frame and stays there while
    // the coroutine is suspended. The lambda only fills it; a timer local to the lambda would end
    // before the time is over.
    Timer timer;
    co_await Pause{OnCancel::Resume, [&](Waker wake) { timer = after(time, std::move(wake)); }};
}

Task<> deleteIfWanted(AppStore& store) {
    // Both handlers hold copies, and what a copy is given reaches the co_await on this one. It is
    // const because the lambdas are not mutable and call give() on const copies.
    const Answer<bool> answer;
    store.presentDialog({.symbol = "trash",
                         .title = say("Delete this branch?", "删除这个分支？"),
                         .confirmTitle = say("Delete", "删除"),
                         .cancelTitle = say("Cancel", "取消"),
                         .onConfirm = [answer] { answer.give(true); },
                         .onCancel = [answer] { answer.give(false); }});
    // Cancelling gives false and ends here without a toast. The store is held by reference across
    // this wait, so it has to outlive the dialog.
    if (!co_await answer) co_return;
    store.showToast("Deleted");
}

struct Hits {
    static int count(const QString& filter) { return int(filter.size()); }
    void askForRebuild() {}
    void paint(const QString&, int) {}

    Observed<QString> filter;                                         // a field of a model
    // With the filter "main", count() gives 4. The lambda names the field itself, not a copy of
    // its text, which is how the read of `filter` is noticed.
    Derived<int> hits{[this] { return count(filter); }};              // computed when read, kept while nothing it read changes
    Reader view{[this] { askForRebuild(); }};

    void show() {
        // `filter` and `hits` turn into plain values inside the lambda, as arguments of paint().
        // Values taken before track() would be read outside of it, and their changes would go
        // unnoticed.
        view.track([this] { paint(filter, hits); });                  // a change of either calls askForRebuild, once
    }
};

void runGently(std::shared_ptr<std::atomic<bool>> insists) {
    using process::InterruptScope;
    // Needs its name: it works until the end of the block, so the commands belong below it in the
    // same block. The flag is shared because whoever sets it is on another thread than the worker.
    const InterruptScope gently(insists);          // on the worker, for all commands that it runs
}

void letHelpersBeStopped(std::shared_ptr<process::Helpers> helpers) {
    using process::HelperScope;
    // Tied to the block in the same way; the commands have to run before `scope` ends.
    const HelperScope scope(helpers);              // on the worker, for all commands that it runs
}

// ---- settings and model ----

void switchWrapping(Settings& settings) {
    // Reads the value, then writes its opposite through set().
    settings.viewer.wrapLines.set(!settings.viewer.wrapLines);        // with settings/ViewerSettings.h
}

void readFolders(std::shared_ptr<FileTreeIndex> index, const QSet<QString>& expanded, const Location& repo) {
    // Asks again after each batch, because folders just added can contain others from `expanded`.
    // It ends only when unread() returns an empty list, so add() has to settle what was listed, or
    // the loop would go round for ever.
    for (QStringList next; !(next = index->unread(expanded)).isEmpty();) index->add(HostFiles::list(next, repo));
}

Task<> writeAlone(std::shared_ptr<Project> project) {
    // What enter() returns is kept until the coroutine ends, so the writing belongs below this
    // line. The shared_ptr parameter keeps the project alive meanwhile.
    const auto alone = co_await RepositoryWork::enter({project->url});
}

Task<> goOnWithTheDisk(AppStore& store, const Project& project) {
    // A false result ends the task before anything relies on files that were not saved. Both
    // parameters are references, so the caller keeps store and project alive until the task is
    // done.
    if (!co_await store.viewer->typed->saveAndWait({project.url})) co_return;       // now the disk has what is seen
}

// ---- store ----

void start(Window& window) {
    auto store = AppStore::make();                 // the main window's; with a folder: of a window for that folder alone
    // Set before start(), so that the store has its window from the beginning. It is a bare
    // pointer: the window is not owned here.
    store->window = &window;
    store->start();
}

// The project comes back to the lambda as `kept`, an owning pointer, so the reference to it is not
// captured. The store is captured by reference and has to outlive the fetch.
void fetch(AppStore& store, Project& project) {
    Activity::run(store, project, say("Fetching…", "正在获取…"), Activity::Stop::offered,
                  [&store](std::shared_ptr<Project> kept) -> Task<> {
        // A failure comes back as a value that tests false and carries `problem`, which is why
        // `problem` is dereferenced only in the branch below.
        const auto fetched = co_await Activity::attempt([repo = kept->url] { return Git::fetchAll(repo); });
        if (!fetched)
            co_return store.showError(say("Could not fetch", "无法获取"), *fetched.problem, advice(*fetched.problem));
        store.showToast(say("Fetched", "已获取"));
    });
}

// `run` is called long after this function has returned, so tag and object are copied into it. The
// repository is not captured but handed in when the undoing happens. A tag "v1" gives "Deleted the
// tag v1".
void tellDeleted(AppStore& store, std::shared_ptr<Project> kept, const QString& tag, const QString& object) {
    Activity::tellUndoable(store, *kept, fill(say("Deleted the tag %1", "已删除标签 %1"), tag), {
        .run = [=](const Location& repo) { Git::restoreTag(tag, object, repo); },
        .done = fill(say("Restored the tag %1", "已恢复标签 %1"), tag),
    });
}

// Stands in for a real dialog: it ignores the refs and returns an empty request, which is enough
// for askNewBranch to compile.
DialogRequest newBranchDialog(const QList<GitRef>&) { return {}; }

void askNewBranch(AppStore& store, Project& project) {
    // The reference becomes an owning pointer here, since the refs are read after askNewBranch has
    // returned.
    AwaitedDialog::withField(store, [&store, kept = project.shared_from_this()]() -> Task<> {
        // quietly() is called within the worker's closure, so it applies there and not on the
        // calling thread. Its `[&]` is fine because it runs while the closure that owns `repo` is
        // still running.
        const auto refs = co_await background([repo = kept->url] { return quietly([&] { return Git::refs(repo); }); });
        store.presentDialog(newBranchDialog(refs));
    });
}

// The answer comes after this function has returned: `kept` and `branch` are therefore copied,
// while the store stays a reference and must outlive the dialog. Nothing is set for cancelling, as
// there is nothing to do then.
void askToDelete(AppStore& store, std::shared_ptr<Project> kept, const GitRef& branch) {
    store.presentDialog({.style = DialogRequest::Style::destructive,
                         .symbol = "trash",
                         .title = say("Delete this branch?", "删除这个分支？"),
                         .confirmTitle = say("Delete", "删除"),
                         .cancelTitle = say("Cancel", "取消"),
                         .onConfirm = [=, &store] { Branches::remove(store, *kept, branch); }});
}

// ---- view and ui ----

void focusList() {
    Observed<FocusToken> listFocusToken;           // wishes nothing
    listFocusToken.set(FocusToken::next());
}

// The four ways in which a component gets its values: plain from its parent, bound to somebody
// else's, its own, and provided from above.
struct Disclosure : Component {
    QString title;
    Binding<bool> open;                            // somebody else's value, read and written here
    State<bool> hovering = false;                  // its own; survives rebuilds, dies with the component
    Provided<AppStore> store = {};                 // given by an ancestor's .provide(&store)
    Scroller scroller = {};
    Alive alive = {};

    View body();
};

struct Greeting : Component {
    QString name;
    State<int> waves = 0;

    View body() {
        // At 0 waves the third place holds `nothing`; the first click sets 1 and the number
        // appears. In a narrow row the name gives way, shortened in its middle, while the count is
        // rigid.
        return HStack({.spacing = 6}, {
            Symbol("person", 12),
            Text(name).font(pt(12.5), Semibold).elide(Qt::ElideMiddle),
            waves > 0 ? Text(QString::number(waves)).color(chrome().textTertiary).rigid() : nothing,
        }).padding({.left = 8, .right = 8}).onClick([this] { waves = waves + 1; });
    }
};

int clickDelete() {
    // Declared before the probe, whose click handler refers to it, so it is destroyed after it.
    // One click makes it 1.
    int deleted = 0;
    Probe button(Text("Delete").onClick([&] { deleted++; }), {60, 20});
    button.find("Delete").click();
    button.picture(2).save("button.png");
    return deleted;
}

void toggle(std::shared_ptr<Project> project, const ChangeRow& row) {
    // The pointer to member says which selection of the project belongs to these rows, so the same
    // class can serve other lists with other fields.
    FolderRows{project, project->commitFiles, &Project::selectedCommitFileID}.toggle(row);
}

// Something has to match "src/": first() must not be called on an empty list. The result is a
// reference, good only while the project lives and its rows stay as they are.
const ChangeRow& first(std::shared_ptr<Project> project) {
    project->changes.filter("src/");
    const QList<ChangeRow>& rows = project->changes.listed().rows;
    return rows.first();
}

void leaveOut(Project& project, const FileChange& change) {
    // Takes a list, so several changes can be left out in one call.
    project.ticks.setIncluded(false, {change});
}

void search(ChangeList& list, const QString& text) {
    // Alters one field of what is asked in place; the other fields keep their values.
    list.ask([&](auto& asked) { asked.filter = text; });              // `list.shown` follows
}

struct Changes : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};

    // The row is a pointer because a key can come while no row is current; check it for null
    // before use. The other two handlers get a reference.
    bool handleKey(const InputEvent&, const ChangeRow*);
    void open(const ChangeRow&);
    Menu menu(const ChangeRow&);

    // The selections are the project's own fields, so the list and the rest of the program share
    // them. The handlers capture `this`, and the component therefore has to outlive their use;
    // `content` captures nothing and draws from the row alone.
    View list(const QList<ChangeRow>& rows) {
        return KeyboardList<ChangeRow>{
            .rows = rows,
            .selection = project->selectedChangeID,
            .multiSelection = project->selectedChangeIDs,
            .focusToken = store->listFocusToken,
            .name = "list",
            .onKey = [this](const InputEvent& event, const ChangeRow* row) { return handleKey(event, row); },
            .onDoubleClick = [this](const ChangeRow& row) { open(row); },
            .menu = [this](const ChangeRow& row) { return menu(row); },
            .content = [](const ChangeRow& row, bool selected, bool) -> View { return Text(row.id).selected(selected); },
        };
    }
};

}  // namespace qorv::examples
