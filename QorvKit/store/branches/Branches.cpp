/*
 * Renames and deletes branches, here and on a remote, with a way back for each. A question is
 * shown first where a name, a loss of commits or a server is concerned; the work then runs as an
 * activity of the project and ends in an undoable notice or an error. Callbacks hold the project
 * by shared pointer, since dialogs and Git calls outlast the function that began them. A local
 * deletion is tried without force first, and Git's refusal is what leads to the question about
 * lost commits.
 */
#include "store/branches/Branches.h"

#include "git/Said.h"
#include "git/branches/Branches.h"
#include "git/branches/History.h"
#include "git/remotes/Remotes.h"
#include "git/remotes/Upstream.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "settings/HistorySettings.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/branches/Worktrees.h"
#include "store/graph/GitGraphModel.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"
#include "store/sync/WayBack.h"
#include "store/sync/Outgoing.h"

namespace qorv::Branches {

namespace {

// ---------------------------------------------------------------------------------------------------- Renaming

// Renames the branch also in what was chosen by its name: the shown histories, and the favourites.
void followRename(AppStore& store, Project& project, const QString& from, const QString& to) {
    // Favourites and histories store full ref names, so the short names are completed before they
    // are compared.
    const QString before = "refs/heads/" + from, now = "refs/heads/" + to;
    store.settings.history.branchFavorites.modify([&](auto& all) {
        auto& favorites = all[project.key];
        // Moves the stored value to the new key. A branch that is no favourite does not become
        // one.
        if (favorites.contains(before)) favorites[now] = favorites.take(before);
    });
    // The graph shows one project at a time; a branch of the same name in another project must not
    // be renamed there.
    if (store.gitGraph->projectID.peek() == project.id) store.gitGraph->followRename(before, now);
    LogQuery query = project.log.query.peek();
    const qsizetype place = query.refs.indexOf(before);
    // The history was not narrowed to this branch, so its query is left alone.
    if (place < 0) return;
    // Replaced in place, which keeps the order of the chosen refs.
    query.refs[place] = now;
    project.log.query.set(query);                  // the refresh that follows reads it again
}

// The names are copied into the closure because the work goes on after this returns. The chosen
// names follow once Git has succeeded, so a failed rename leaves favourites and histories as they
// were.
void rename(AppStore& store, Project& project, const QString& from, const QString& to) {
    const QString title = fill(say("Renaming %1…", "正在重命名 %1…"), from);
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto renamed = co_await Activity::attempt([=, repo = kept->url] { Git::renameBranch(from, to, repo); });
        if (!renamed) co_return store.showError(fill(say("Could not rename %1", "无法重命名 %1"), from), *renamed.problem);
        followRename(store, *kept, from, to);
        const QString done = say("Renamed %1 to %2", "已将 %1 重命名为 %2");
        // Undo is the same rename with the names swapped: after feature became topic, it renames
        // topic to feature and then moves favourites and histories back too. Its failure text
        // names topic, which is what the branch is called at that moment.
        Activity::tellUndoable(store, *kept, fill(done, from, to), {
            .run = [=](const Location& repo) { Git::renameBranch(to, from, repo); },
            .done = fill(done, to, from),
            .failure = fill(say("Could not rename %1", "无法重命名 %1"), to),
            .then = [=, &store] { followRename(store, *kept, to, from); },
        });
    });
}

void askRename(AppStore& store, std::shared_ptr<Project> project, const GitRef& branch, const QList<GitRef>& refs) {
    QSet<QString> others;
    for (const GitRef& ref : refs) {
        // Just local branches can collide with a new local name. The branch itself is left out, or
        // its own name would count as taken.
        if (ref.kind == GitRef::Kind::local && ref.name != branch.name) others.insert(ref.shortName);
    }
    const QString name = branch.shortName;
    const QString note = say("It goes on following %1; the remote branch keeps its name.", "它仍然跟踪 %1；远程分支的名称不变。");
    const auto problem = [=](const QString& text) {
        // The name it already has raises no problem, so the dialog does not open with an error.
        return trimBlanks(text) == name ? std::nullopt : Git::validateBranchName(text, others);
    };
    store.presentDialog({
        .symbol = "pencil",
        .title = fill(say("Rename %1", "重命名 %1"), name),
        .message = branch.upstream ? fill(note, *branch.upstream) : QString(),
        .confirmTitle = say("Rename", "重命名"),
        .cancelTitle = say("Cancel", "取消"),
        .input = DialogRequest::Input{.placeholder = say("Branch name", "分支名"), .text = name, .problem = problem},
        .onConfirm = [=, &store](const DialogRequest::Answer& answer) {
            // Confirming the unchanged name closes the dialog without running Git.
            if (answer.text != name) rename(store, *project, name, answer.text);
        },
    });
}

// ---------------------------------------------------------------------------------------------------- Deleting here

// The commits that no other branch has.
Git::CommitRange lostWith(const GitRef& branch, const Location& repo) {
    // Lists what the branch reaches and no other local or remote branch does. The exclusion
    // applies to the --branches after it and has to stand before it; otherwise the branch would
    // rule out its own commits and the list would be empty. The pattern is the short name, as
    // --branches expects.
    return Git::beginning({branch.name, "--not", "--exclude=" + branch.shortName, "--branches", "--remotes"}, 5, repo);
}

void removeLocal(AppStore& store, Project& project, const GitRef& branch, bool force);

// Git refuses a branch that is not merged into its upstream or, without one, into the current
// branch. Its commits may still be on some third branch, so the count can be 0, and the message
// then says where they are missing instead of calling them lost.
void confirmLoss(AppStore& store, std::shared_ptr<Project> project, const GitRef& branch, const Git::CommitRange& lost) {
    const QString message =
        lost.count > 0 ? say("These commits are on no other branch. Delete it anyway? Undo brings it back.",
                             "这些提交不在任何其他分支上。仍然删除？可以用“撤销”恢复。")
                       : fill(say("Its commits are not in %1 yet. Delete it anyway?", "它的提交还不在 %1 里。仍然删除？"),
                              branch.upstream.value_or(say("the current branch", "当前分支")));
    // At most five commits are listed and the rest is given as a number: with 12 lost commits, 5
    // are shown and 7 counted as hidden. Confirming starts the deletion again with force.
    store.presentDialog({
        .style = DialogRequest::Style::destructive,
        .symbol = "trash",
        .title = fill(say("%1 is not fully merged", "%1 还没有完全合并"), branch.shortName),
        .message = message,
        .items = Outgoing::commitItems(lost.commits),
        .hiddenCount = lost.count - int(lost.commits.size()),
        .confirmTitle = say("Delete Anyway", "仍然删除"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [=, &store] { removeLocal(store, *project, branch, true); },
    });
}

// Runs up to twice for one deletion: first without force, then with it after the user has
// confirmed the loss. With force set the question is skipped, so the two functions can't call each
// other endlessly.
void removeLocal(AppStore& store, Project& project, const GitRef& branch, bool force) {
    // The closure below copies the string itself, not this reference, so it stays valid after the
    // caller's branch is gone.
    const QString& name = branch.shortName;
    const QString title = fill(say("Deleting %1…", "正在删除 %1…"), name);
    Activity::run(store, project, title, Activity::Stop::refused, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto deleted = co_await Activity::attempt([=, repo = kept->url] { return Git::deleteBranch(name, force, repo); });
        if (deleted) {
            // Undo works from what the deletion returned, since the branch can no longer be read
            // from the repository.
            co_return Activity::tellUndoable(store, *kept, fill(say("Deleted %1", "已删除 %1"), name), {
                .run = [branch = *deleted](const Location& repo) { Git::restoreBranch(branch, repo); },
                .done = fill(say("Restored %1", "已恢复 %1"), name),
                .failure = fill(say("Could not restore %1", "无法恢复 %1"), name),
            });
        }
        std::optional<Error> problem = deleted.problem;
        if (!force && Git::says(*problem, Git::Said::branchNotMerged)) {
            const auto lost = co_await Activity::attempt([=, repo = kept->url] { return lostWith(branch, repo); });
            if (lost) co_return confirmLoss(store, kept, branch, *lost);
            // Finding the lost commits failed as well, so that error is the one shown, and the
            // branch stays.
            problem = lost.problem;
        }
        const QString failed = fill(say("Could not delete %1", "无法删除 %1"), name);
        const QString inUse = say("So it can't be deleted.", "所以不能删除。");
        // A branch in use by another worktree gets an offer to show that one; the plain error
        // appears when no such offer was made.
        if (!Worktrees::offerToShow(store, *kept, failed, inUse, *problem)) store.showError(failed, *problem);
    });
}

// ---------------------------------------------------------------------------------------------------- Deleting on a remote

struct RemoteBranch {
    QString name;                                  // "origin/feature"
    Git::RemoteBranch place;
    // Kept from the ref the user chose, and used both for the deletion and for putting the branch
    // back.
    QString commit;                                // that the user has seen there
};

// Unlike the local changes above, this one talks to a server and may take long, so stopping it is
// offered.
void removeFromRemote(AppStore& store, Project& project, const RemoteBranch& branch) {
    const QString title = fill(say("Deleting %1…", "正在删除 %1…"), branch.name);
    Activity::run(store, project, title, Activity::Stop::offered, [=, &store](std::shared_ptr<Project> kept) -> Task<> {
        const auto deleted = co_await Activity::send(kept, [=, repo = kept->url] {
            Git::deleteRemoteBranch(branch.place.branch, branch.place.remote, branch.commit, repo);
        });
        if (!deleted) {
            co_return store.showError(fill(say("Could not delete %1", "无法删除 %1"), branch.name), *deleted.problem,
                                      advice(*deleted.problem));
        }
        // Needs the remembered commit, because after the deletion the remote no longer has a
        // branch to ask.
        const auto restore = [=](const Location& repo) {
            Git::restoreRemoteBranch(branch.place.branch, branch.place.remote, branch.commit, repo);
        };
        Activity::tellUndoable(store, *kept, fill(say("Deleted %1", "已删除 %1"), branch.name), {
            .run = restore,
            .done = fill(say("Restored %1", "已恢复 %1"), branch.name),
            .failure = fill(say("Could not restore %1", "无法恢复 %1"), branch.name),
            .isOnServer = true,
        });
    });
}

}  // namespace

// Reads the refs in the background before the dialog opens, as the check for taken names runs on
// the typed text and can't wait for Git.
void askRename(AppStore& store, Project& project, const GitRef& branch) {
    AwaitedDialog::withField(store, [=, &store, kept = project.shared_from_this()]() -> Task<> {
        const auto refs = co_await background([repo = kept->url] { return quietly([&] { return Git::refs(repo); }); });
        askRename(store, kept, branch, refs);
    });
}

void askRenameCurrent(AppStore& store, Project& project) {
    AwaitedDialog::withField(store, [=, &store, kept = project.shared_from_this()]() -> Task<> {
        // Asks Git, since the status may not know yet of a checkout in a terminal.
        const auto read = co_await Activity::attempt([repo = kept->url] {
            // The list and the current name are read in one piece of work, and a failure of either
            // ends in the same error.
            return std::pair(Git::refs(repo), Git::currentBranch(repo));
        });
        if (!read) co_return store.showError(say("Could not read the branches", "无法读取分支"), *read.problem);
        const auto& [refs, name] = *read;
        // With a detached HEAD there is no branch to rename.
        if (!name) co_return store.showToast(say("No branch is checked out", "当前没有检出的分支"));
        // Compares full names, since a tag or remote branch can have the same short name.
        const auto current = std::ranges::find(refs, "refs/heads/" + *name, &GitRef::name);
        // A branch without a commit is not in the list, but can be renamed.
        const GitRef branch = current == refs.end() ? GitRef{.name = "refs/heads/" + *name, .shortName = *name} : *current;
        askRename(store, kept, branch, refs);
    });
}

// The checked-out branch is turned away here with advice, before an activity starts for something
// Git would refuse.
void remove(AppStore& store, Project& project, const GitRef& branch) {
    if (branch.kind != GitRef::Kind::local) return;
    if (branch.isHead) {
        return store.showToast(
            fill(say("%1 is checked out · check out another branch first", "%1 正处于检出状态 · 请先检出别的分支"), branch.shortName));
    }
    removeLocal(store, project, branch, false);
}

void confirmRemoveFromRemote(AppStore& store, Project& project, const GitRef& ref) {
    AwaitedDialog::withoutField(store, [=, &store, kept = project.shared_from_this()]() -> Task<> {
        const auto [place, isProtected] = co_await background([=, repo = kept->url] {
            // The names of the remotes are needed because slashes may occur in branch names: with
            // a remote called origin, origin/feature/x is the branch feature/x on origin.
            // Protection is looked up just when the split succeeded.
            const auto found = Git::splitRemoteBranch(ref.shortName, Git::remoteNames(repo));
            return std::pair(found, found && Git::isProtected(*found, repo));
        });
        // The name belongs to no known remote, so there is no server to delete from and no
        // question is asked.
        if (!place) co_return;
        if (isProtected) co_return store.showToast(fill(say("Qorvel doesn't delete %1", "Qorvel 不会删除 %1"), ref.shortName));
        // Fixes the commit as it stood in the ref the user picked, before the dialog opens.
        // Reading it after the confirmation could give a commit that the user has not seen.
        const RemoteBranch branch{ref.shortName, *place, ref.target};
        store.presentDialog({
            .style = DialogRequest::Style::destructive,
            .symbol = "trash",
            .title = fill(say("Delete %1 from %2?", "从 %2 删除 %1？"), place->branch, place->remote),
            .message = say("The branch goes away on the server, for everyone who uses it. Local branches stay.",
                           "服务器上的这个分支会被删除，所有使用它的人都会受影响。本地分支保留。"),
            .confirmTitle = say("Delete", "删除"),
            .cancelTitle = say("Cancel", "取消"),
            .onConfirm = [=, &store] { removeFromRemote(store, *kept, branch); },
        });
    });
}

}  // namespace qorv::Branches
