/*
 * Shows the remotes of one repository or of a whole group in a dialog, and adds, edits and removes
 * them. open() fixes the Scope, show() reads the remotes and presents the list, and a button there
 * leads to a dialog for one remote. Its answer goes through run(), which makes the change, offers
 * the way back and has the list read again. The Scope travels with every Place, so the same list
 * can be rebuilt after each step. The dialog's tag tells whether that list is still in view.
 */
#include "store/branches/RemotesEditor.h"

#include "git/Git.h"
#include "git/remotes/RemoteEdits.h"
#include "git/remotes/Remotes.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/GoneOn.h"
#include "store/Groups.h"
#include "store/ProjectNames.h"
#include "store/sync/Activity.h"
#include "store/sync/WayBack.h"

namespace qorv::RemotesEditor {

namespace {

using Git::GitRemote;
using Input = DialogRequest::Input;
using Item = DialogRequest::Item;

// Marks the list and not the dialogs for one remote, so isShown() is false while one of those is
// open.
constexpr char tag[] = "remotes";

// What the editor was opened for. It stays the same through all reloads, even if the user selects
// another project meanwhile.
struct Scope {
    QList<std::shared_ptr<Project>> repositories;
    std::optional<QString> group = {};

    // What a repository is called in a list of several.
    std::optional<QString> label(const Project& project) const {
        // With a single repository there is nothing to tell apart, so there is no label, and the
        // dialogs leave out "In …".
        return repositories.size() > 1 ? std::optional(project.keySuffix(group.value_or(QString()))) : std::nullopt;
    }
};

// One repository of the list, with all that a change of it needs to know.
struct Place {
    // Kept for the way back to the list, which may show more repositories than this one.
    Scope scope;
    std::shared_ptr<Project> project;
    // As read when the list was built. Checks for taken names rely on this copy, and Git has the
    // last word.
    QList<GitRemote> remotes;

    QStringList names() const {
        QStringList all;
        for (const GitRemote& remote : remotes) all.append(remote.name);
        return all;
    }
    std::optional<QString> label() const { return scope.label(*project); }
};

Task<> show(AppStore&, Scope, bool always);

// The tag alone would not do: the popup must be a dialog as well, or a request left in the store
// could pass for one in view.
bool isShown(const AppStore& store) {
    const auto& dialog = store.dialog.peek();
    return store.popup.peek() == Popup::dialog && dialog && dialog->tag == tag;
}

// Passes false for `always`: the list returns only if the user has not turned to something else.
void reload(AppStore& store, const Scope& scope) {
    spawn(store.weak_from_this(), [&store, scope] { return show(store, scope, false); });
}

// ---------------------------------------------------------------------------------------------------- Changing, and the way back

// Runs a change, then tells of it and brings the editor back.
void run(AppStore& store, const Place& place, const QString& title, const QString& failure,
         std::function<void(const Location&)> change, const QString& done, Activity::WayBack back) {
    // An undo may come much later, from anywhere in the app. The list is then refreshed if it is
    // open, but not brought up.
    back.then = [&store, scope = place.scope] {
        if (isShown(store)) reload(store, scope);
    };
    Activity::run(store, *place.project, title, Activity::Stop::refused,
                  [=, &store, scope = place.scope](std::shared_ptr<Project> kept) -> Task<> {
        const auto changed = co_await Activity::attempt([change, repo = kept->url] { change(repo); });
        // After a failure the list does not come back by itself, as it would cover the error.
        if (!changed) co_return store.showError(failure, *changed.problem);
        Activity::tellUndoable(store, *kept, done, back);
        reload(store, scope);
    });
}

// For ways back that come late.
void expectUnchanged(const QString& name, const QString& url, const Location& repo) {
    // Reads the remotes at the time of the undo. A remote that was renamed, removed or given
    // another URL since then makes this throw, so later work is not overwritten.
    const auto remotes = Git::remotes(repo);
    const auto now = std::ranges::find(remotes, name, &GitRemote::name);
    if (now == remotes.end() || now->url != url)
        throw Git::Failure{{.text = fill(say("%1 has changed since, so it was left alone.", "%1 之后又变了，所以没有撤销。"), name)}};
}

void add(AppStore& store, const Place& place, const QString& name, const QString& url) {
    run(store, place, say("Adding the remote…", "正在添加远程仓库…"), say("Could not add the remote", "无法添加远程仓库"),
        [=](const Location& repo) { Git::addRemote(name, url, repo); }, fill(say("Added remote %1", "已添加远程仓库 %1"), name), {
            .run = [=](const Location& repo) {
                // Has to come before the removal, which would otherwise take away a remote of that
                // name that the user has since pointed elsewhere.
                expectUnchanged(name, url, repo);
                Git::removeRemote(name, repo);
            },
            .done = fill(say("Undone · remote %1 is gone", "已撤销 · 远程仓库 %1 已移除"), name),
        });
}

// Both or neither.
void renameAndSet(const GitRemote& from, const QString& name, const QString& url, const Location& repo) {
    const Shield shield;
    // The rename goes first, so the URL is then set under the new name. The rollback below relies
    // on that order.
    if (name != from.name) Git::renameRemote(from.name, name, repo);
    if (url == from.url) return;
    try {
        // An empty URL is reached when undoing an edit of a remote that had none. Git exits with 5
        // if there is no such entry to unset, which is the wanted state and so counts as success.
        if (url.isEmpty())
            Git::runData({"config", "--local", "--unset-all", "remote." + name + ".url"}, repo, {.okStatuses = {0, 5}});
        else
            Git::setRemoteURL(name, url, repo);
    } catch (...) {
        // Reached when the URL could not be set. The old name is restored, then the first error is
        // passed on, so the user reads why the URL failed.
        if (name != from.name) Git::renameRemote(name, from.name, repo);
        throw;
    }
}

// Saving without a change skips run(), so no undo is offered for nothing.
void change(AppStore& store, const Place& place, const GitRemote& remote, const QString& name, const QString& url) {
    const bool isRenamed = name != remote.name, hasMoved = url != remote.url;
    if (!isRenamed && !hasMoved) return reload(store, place.scope);
    const QString done = isRenamed && hasMoved ? say("Renamed %1 to %2 and changed its URL", "已把 %1 改名为 %2，并修改了地址")
        : isRenamed                            ? say("Renamed remote %1 to %2", "已把远程仓库 %1 改名为 %2")
                                               : say("Changed the URL of %1", "已修改 %1 的地址");
    run(store, place, say("Changing the remote…", "正在修改远程仓库…"), say("Could not change the remote", "无法修改远程仓库"),
        [=](const Location& repo) { renameAndSet(remote, name, url, repo); }, fill(done, remote.name, name), {
            .run = [=](const Location& repo) {
                // Say "origin" at A became "upstream" at B. The undo expects "upstream" at B, then
                // calls renameAndSet() with the sides swapped, which gives "origin" at A again.
                expectUnchanged(name, url, repo);
                renameAndSet({.name = name, .url = url}, remote.name, remote.url, repo);
            },
            .done = fill(say("Undone · %1 is as it was", "已撤销 · %1 已恢复原样"), remote.name),
        });
}

void remove(AppStore& store, const Place& place, const GitRemote& remote) {
    // Filled by the change and read by the undo, which run in separate calls, hence shared. The
    // undo is offered only after the change has worked, so it does not find it empty.
    const auto removed = std::make_shared<Git::RemovedRemote>();
    run(store, place, say("Removing the remote…", "正在移除远程仓库…"), say("Could not remove the remote", "无法移除远程仓库"),
        [=](const Location& repo) { *removed = Git::removeRemote(remote.name, repo); },
        fill(say("Removed remote %1", "已移除远程仓库 %1"), remote.name),
        {
            .run = [=](const Location& repo) { Git::restoreRemote(*removed, repo); },
            .done = fill(say("Undone · remote %1 is back", "已撤销 · 远程仓库 %1 已恢复"), remote.name),
        });
}

// ---------------------------------------------------------------------------------------------------- The dialogs for one remote

DialogRequest form(AppStore& store, const Place& place, const GitRemote& shown, const QStringList& others) {
    // Common to adding and editing. Callers fill in the title, the texts and onConfirm. `others`
    // are the names that count as taken, and cancelling leads back to the list.
    const QString example = say("https://… or git@…:…", "https://… 或 git@…:…");
    return {
        .cancelTitle = say("Cancel", "取消"),
        .input = Input{.placeholder = shown.name,
                       .text = shown.name,
                       .label = say("Name", "名称"),
                       .problem = [others](const QString& name) { return Git::validateRemoteName(name, others); }},
        .secondInput =
            Input{.placeholder = example, .text = shown.url, .label = say("URL", "地址"), .problem = Git::validateRemoteURL},
        .onCancel = [&store, scope = place.scope] { reload(store, scope); },
        .width = 520,
    };
}

void askNew(AppStore& store, const Place& place) {
    const bool isFirst = place.remotes.isEmpty();
    // The first remote is suggested as "origin", ready to confirm. Later ones start with an empty
    // name and merely hint at "upstream".
    DialogRequest request = form(store, place, {.name = isFirst ? "origin" : ""}, place.names());
    request.symbol = "plus.circle";
    request.title = say("Add a remote", "添加远程仓库");
    if (const auto label = place.label()) request.message = fill(say("In %1.", "添加到 %1。"), *label);
    if (!isFirst) request.input->placeholder = "upstream";
    request.confirmTitle = say("Add", "添加");
    request.onConfirm = [=, &store](const DialogRequest::Answer& answer) { add(store, place, answer.text, answer.secondText); };
    store.presentDialog(std::move(request));
}

void askChange(AppStore& store, const Place& place, const GitRemote& remote) {
    QStringList others = place.names();
    // Without this, its own name would count as taken, and changing just the URL would be
    // impossible.
    others.removeOne(remote.name);
    QStringList notes;
    if (const auto label = place.label()) notes << fill(say("In %1.", "在 %1 中。"), *label);
    // The form edits the fetch URL alone. Separate push URLs are mentioned so that nobody expects
    // pushes to move along with it.
    if (!remote.pushURLs.isEmpty())
        notes << fill(say("Pushes go to %1, which is set separately and stays.", "推送单独设置为 %1，不会改变。"),
                      Git::shownAddresses(remote.pushURLs));
    DialogRequest request = form(store, place, remote, others);
    request.symbol = "pencil";
    request.title = fill(say("Edit remote “%1”", "编辑远程仓库“%1”"), remote.name);
    request.message = notes.join(' ');
    request.confirmTitle = say("Save", "保存");
    request.onConfirm = [=, &store](const DialogRequest::Answer& answer) {
        change(store, place, remote, answer.text, answer.secondText);
    };
    store.presentDialog(std::move(request));
}

void confirmRemoval(AppStore& store, const Place& place, const GitRemote& remote) {
    const auto label = place.label();
    const QString where = label ? fill(say("In %1. ", "在 %1 中。"), *label) : QString();
    // The URL may carry a password, which must not appear on screen.
    const QString target = remote.url.isEmpty() ? say("The repository it names", "它指向的仓库") : maskPassword(remote.url);
    const QString loss = say("This clone forgets it and its remote branches (%1/…), and branches that track it stop tracking. "
                             "%2 is not touched. Undo brings it all back.",
                             "这个仓库会忘掉它和它的远程分支（%1/…），跟踪它的分支不再跟踪。%2 不受影响。可以用“撤销”全部恢复。");
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "minus.circle",
        .title = fill(say("Remove remote “%1”?", "移除远程仓库“%1”？"), remote.name),
        .message = where + fill(loss, remote.name, target),
        .confirmTitle = say("Remove", "移除"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store] { remove(store, place, remote); },
        .onCancel = [=, &store] { reload(store, place.scope); },
    });
}

// ---------------------------------------------------------------------------------------------------- The list

struct Row {
    Place place;
    std::optional<GitRemote> remote = {};          // none: the heading of its repository
};

// The plus is its sole action. act() relies on that and does not look at the action's number.
Item heading(const Place& place) {
    return {.title = place.label().value_or(QString()),
            .detail = place.remotes.isEmpty() ? say("no remotes", "没有远程仓库") : QString(),
            .isHeader = true,
            .actions = {{.symbol = "plus", .help = say("Add Remote…", "添加远程仓库…")}}};
}

// Shows all addresses of the remote, and those for pushing when they are set separately.
Item line(const GitRemote& remote) {
    QString address = remote.url.isEmpty() ? say("no URL", "没有地址") : Git::shownAddresses(QStringList(remote.url) + remote.others);
    if (!remote.pushURLs.isEmpty()) address += say(" · pushes to ", " · 推送到 ") + Git::shownAddresses(remote.pushURLs);
    return {.title = remote.name,
            .detail = address,
            .symbol = "network",
            .truncatesMiddle = true,
            .actions = {{.symbol = "pencil", .help = say("Edit…", "编辑…")},
                        {.symbol = "minus.circle", .help = say("Remove…", "移除…"), .destructive = true}}};
}

// The numbers follow the order of actions in line(): 0 is the pencil, 1 the minus. Reordering them
// there without a change here would swap editing and removing.
void act(AppStore& store, const Row& row, int action) {
    if (!row.remote) return askNew(store, row.place);
    action == 0 ? askChange(store, row.place, *row.remote) : confirmRemoval(store, row.place, *row.remote);
}

// Needs at least one place. A single one gets its own title and an Add button below; several get
// headings with a plus each.
DialogRequest listOf(AppStore& store, const QList<Place>& places, const Scope& scope) {
    const bool isOne = places.size() == 1;
    QList<Row> rows;
    DialogRequest request{
        .symbol = "network",
        .confirmTitle = say("Done", "完成"),
        .width = 580,
        .tag = tag,
    };
    for (const Place& place : places) {
        if (!isOne) {
            // Rows and items must grow together, because onItemAction finds its row by the item's
            // index. With two remotes in the first repository, item 0 is its heading, 1 and 2 are
            // the remotes, and 3 is the next heading.
            rows.append({place});
            request.items.append(heading(place));
        }
        for (const GitRemote& remote : place.remotes) {
            rows.append({place, remote});
            request.items.append(line(remote));
        }
    }
    // Takes copies of the rows, since the dialog outlives this function.
    request.onItemAction = [=, &store](int item, int action) { act(store, rows[item], action); };
    if (!isOne) {
        request.title =
            fill(say("Remotes of the repositories in “%1”", "“%1”中各仓库的远程仓库"), groupName(scope.group.value_or(QString())));
        request.message = say("Where each fetches from and pushes to. A change here can be undone.",
                              "各仓库从哪里获取、推送到哪里。这里的修改都可以用“撤销”恢复。");
        return request;
    }
    const Place only = places.first();
    request.title = fill(say("Remotes of “%1”", "“%1”的远程仓库"), only.project->name.peek());
    request.message = only.remotes.isEmpty()
                          ? say("It has none yet. Add one to push and pull.", "还没有远程仓库。添加一个，才能推送和拉取。")
                          : say("Where it fetches from and pushes to. A change here can be undone.",
                                "从哪里获取、推送到哪里。这里的修改都可以用“撤销”恢复。");
    request.alternateTitle = say("Add Remote…", "添加远程仓库…");
    request.onAlternate = [=, &store] { askNew(store, only); };
    return request;
}

// Reads the repositories one after another, and one that fails ends it with an error instead of a
// partial list. With `always` the list is shown in any case, as when the user has just asked for
// it.
Task<> show(AppStore& store, Scope scope, bool always) {
    QList<Place> places;
    for (const auto& project : scope.repositories) {
        const auto remotes = co_await Activity::attempt([repo = project->url] { return Git::remotes(repo); });
        if (!remotes) {
            co_return store.showError(
                fill(say("Could not read the remotes of %1", "无法读取 %1 的远程仓库"), project->name.peek()), *remotes.problem);
        }
        places.append({scope, project, *remotes});
    }
    // Whoever has opened something else meanwhile, or pressed Escape once more, no longer wants it back.
    if (!always && !isShown(store) && (store.popup.peek() || hasGoneOn(store))) co_return;
    DialogRequest list = listOf(store, places, scope);
    if (!always) list.isOver = [] { return true; };              // a second Escape, pressed at once, closes it for good
    store.presentDialog(std::move(list));
}

}  // namespace

void open(AppStore& store) {
    Scope scope{.repositories = {}, .group = Groups::activeGroup(store)};
    if (scope.group) {
        for (auto* project : Groups::projectsInGroup(store, *scope.group)) {
            // Linked worktrees share the remotes of their main repository and would list them
            // twice.
            if (!project->worktreeOf.peek()) scope.repositories.append(project->shared_from_this());
        }
    } else if (auto* project = store.selectedProject()) {
        scope.repositories.append(project->shared_from_this());
    }
    // With no project selected, or a group without a repository of its own, nothing opens.
    if (!scope.repositories.isEmpty()) AwaitedDialog::withoutField(store, [&store, scope] { return show(store, scope, true); });
}

// For actions that need a remote where there is none. `lack` says what is missing, and the button
// looks up the scope when pressed, not when the toast appears.
void offer(AppStore& store, const QString& lack) {
    store.showToast(lack, ToastAction{say("Add Remote…", "添加远程仓库…"), [&store] { open(store); }});
}

}  // namespace qorv::RemotesEditor
