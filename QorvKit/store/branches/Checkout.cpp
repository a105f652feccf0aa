/*
 * Each way of moving HEAD here becomes a Step, a function on the repository that run() executes as
 * an activity of the project. Branches, tags and new branches differ in the Step they build and in
 * what is asked first. When Git refuses, run() tries the known reasons in turn; for tracked edits
 * in the way, carryAlong() runs the same Step again while those edits are put aside. Success goes
 * through tellDone(), then to an offer to keep commits left on no branch. Callbacks hold the
 * project by shared pointer, since dialogs and tasks outlast the call that made them.
 */
#include "store/branches/Checkout.h"

#include "git/branches/Branches.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/Switching.h"
#include "git/remotes/Remotes.h"
#include "git/remotes/Upstream.h"
#include "git/stashes/OwnEdits.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/AwaitedDialog.h"
#include "store/branches/FilesInTheWay.h"
#include "store/branches/Worktrees.h"
#include "store/stashes/EditsAside.h"
#include "store/sync/Activity.h"
#include "store/sync/Outgoing.h"

namespace qorv::Checkout {

namespace {

QString failureTitle(const QString& name) { return fill(say("Could not check out %1", "无法检出 %1"), name); }

QString done(const QString& name) { return fill(say("Checked out %1", "已检出 %1"), name); }

// ---------------------------------------------------------------------------------------------------- Commits without a branch

struct LeftBehind {
    // Empty when HEAD was on a branch, because that branch goes on holding its commits.
    QString tip;                                   // where HEAD was
    // A count of 0 means there is nothing to offer. The list may hold fewer commits than the count
    // says.
    Git::CommitRange made;                         // there, and now on no branch
    // Set when the checkout worked but something around it did not, such as a file that could not
    // be written or a hook that failed.
    std::optional<Git::Shortfall> shortfall;
};

// The tip has to be read before the step runs, because afterwards HEAD already names the new
// place. If the step throws, this throws too, and nothing is reported as left behind.
LeftBehind takeStep(const Step& step, const Location& repo) {
    const QString tip = quietly([&] { return Git::currentBranch(repo) ? QString() : Git::headCommit(repo); });
    const auto shortfall = step(repo);
    if (tip.isEmpty()) return {.shortfall = shortfall};
    // Say HEAD was detached at C, committed on top of main. Going to main gives a HEAD that does
    // not contain C, so onNoBranch() looks for commits to keep. Going to a branch that contains C
    // gives an empty range without that search.
    return {tip, quietly([&] { return Git::isAncestor(tip, "HEAD", repo) ? Git::CommitRange() : Git::onNoBranch(tip, repo); }),
            shortfall};
}

// Called after the switch, when the commits are still in the repository but no branch leads to
// them. Declining therefore changes nothing at once, and the checkout stands either way.
void offerToKeep(AppStore& store, Project& project, const LeftBehind& left) {
    const auto& [commits, count] = left.made;
    if (count == 0) return;
    const QString hash = left.tip.left(7);
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.branch",
        .title = counted(count, say("1 commit is on no branch", "1 个提交不在任何分支上"),
                         say("%1 commits are on no branch", "%1 个提交不在任何分支上")),
        .message = fill(say("You have just left %1, where no branch was checked out. "
                            "A new branch keeps what was committed there; without one, Git will eventually delete it.",
                            "你刚离开 %1，那里没有检出分支。新建分支可以保留在那里做的提交，否则 Git 以后会删除它们。"),
                        hash),
        .items = Outgoing::commitItems(commits),
        .hiddenCount = count - int(commits.size()),
        .confirmTitle = say("New Branch…", "新建分支…"),
        .cancelTitle = say("Don't Keep", "不保留"),
        .onConfirm = [=, &store, tip = left.tip, kept = project.shared_from_this()] {
            // The short hash is for the title. The branch starts at the full one, which cannot
            // become ambiguous as the repository grows.
            askNewBranch(store, *kept, {.from = hash, .start = tip});
        },
    });
}

// ---------------------------------------------------------------------------------------------------- Local changes in the way

struct Carried {
    LeftBehind behind;
    std::optional<Error> refusal;                  // why it was not checked out
    // Edits that did not return to the working tree. Equal to a default LeftEdits when all of them
    // came back.
    Git::LeftEdits left;
};

// Works in three steps whose order matters: note the stashes, let carryChanges() do the switch
// between putting aside and putting back, then compare the stashes with the note. It touches no
// store, so it can run off the main flow and hand back plain results.
Carried carry(const QString& name, const Step& step, const Location& repo) {
    // Must exist before carryChanges() makes a stash of its own, or left() could not tell that one
    // from the user's older stashes.
    const Git::StashesBefore before(repo);
    Carried carried;
    // The result of the step leaves through this capture, since carryChanges() itself reports the
    // refusal. If the step never completes, `behind` keeps its empty default.
    const auto switchThere = [&] { carried.behind = takeStep(step, repo); };
    carried.refusal = Git::carryChanges("before checking out " + name, switchThere, repo).refusal;
    carried.left = before.left();
    return carried;
}

// The second run of a step, after the user agreed to Smart Checkout. It can end in three ways: an
// error before anything was switched, a refusal with the edits perhaps still in a stash, or a
// checkout with the edits back or partly left over.
void carryAlong(AppStore& store, Project& project, const QString& name, const Step& step) {
    // Asked again although run() did so before, because the project may have become busy while the
    // dialog was open.
    if (!Activity::canChange(store, project)) return;
    const QString title = fill(say("Checking out %1…", "正在检出 %1…"), name);
    Activity::run(store, project, title, Activity::Stop::refused, [&store, name, step](std::shared_ptr<Project> kept) -> Task<> {
        const auto carried = co_await Activity::change(*kept, [=, repo = kept->url] { return carry(name, step, repo); });
        if (!carried) co_return store.showError(say("Could not put your changes aside", "无法把你的改动放到一边"), *carried.problem);
        const auto& [behind, refusal, left] = *carried;
        if (refusal) {
            // A refusal can leave the edits in a stash. The user then has to learn where they are,
            // or they would seem lost.
            const auto where = left.stash ? std::optional(EditsAside::whereTheyAre(*left.stash)) : std::nullopt;
            co_return store.showError(failureTitle(name), *refusal, where);
        }
        const bool areBack = left == Git::LeftEdits();
        // Both texts must still contain a %1 for the fill() below. done("%1") puts the placeholder
        // in for itself and gives "Checked out %1", which then takes the real name.
        const QString message = areBack ? say("Checked out %1 · your changes came along", "已检出 %1 · 本地改动已带过来") : done("%1");
        tellDone(store, fill(message, name), behind.shortfall);
        EditsAside::tell(store, *kept, done(name), left);
        if (areBack) offerToKeep(store, *kept, behind);      // otherwise the stash is based on these commits, and keeps them
    });
}

// `blocking` comes from Git's refusal and is not empty here, as run() shows a plain error
// otherwise. Nothing is changed until the user confirms.
void offerToCarry(AppStore& store, Project& project, const QString& name, const QStringList& blocking, const Step& step) {
    QList<FileChange> changes;
    // Git's message gives paths without a kind of change. They are shown as modified, which is fit
    // for tracked files, the only ones that reach this dialog.
    for (const QString& path : blocking) changes.append({.path = path, .kind = FileChange::Kind::modified});
    const auto [items, hidden] = DialogRequest::fileItems(changes, 6);
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "arrow.triangle.branch",
        .title = fill(say("Your changes would be overwritten by %1", "检出 %1 会覆盖你的本地改动"), name),
        .message = fill(say("Smart Checkout puts your changes aside, checks out %1, then puts them back. "
                            "Where they clash, the files show up as conflicts to resolve.",
                            "智能检出会先把改动放到一边，检出 %1 后再放回来。有冲突的文件会显示为冲突，待你解决。"),
                        name),
        .items = items,
        .hiddenCount = hidden,
        .confirmTitle = say("Smart Checkout", "智能检出"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = [&store, name, step, kept = project.shared_from_this()] { carryAlong(store, *kept, name, step); },
    });
}

// ---------------------------------------------------------------------------------------------------- Branches of a remote

void switchTo(AppStore& store, Project& project, const GitRef& branch) {
    // Stops before run(), so being there already starts no activity and sets off no checkout hook.
    if (branch.isHead) return store.showToast(fill(say("%1 is already checked out", "已经在 %1 上"), branch.shortName));
    run(store, project, branch.shortName,
        [name = branch.shortName](const Location& repo) { return Git::switchBranch(name, repo); });
}

struct LocalTwin {
    QString name;                                  // that the remote branch has here
    // A copy of the ref as it was read, with its upstream, by which checkOutRemote() decides.
    std::optional<GitRef> branch = {};             // none: there is no such branch yet
};

// Needs the names of the remotes to find where the remote ends and the branch begins, since both
// may contain slashes. With a remote "origin", "origin/fix/menu" gives "fix/menu". If no remote
// fits, the whole name is used.
LocalTwin localTwin(const QString& remoteBranch, const Location& repo) {
    const auto split = Git::splitRemoteBranch(remoteBranch, Git::remoteNames(repo));
    LocalTwin twin{split ? split->branch : remoteBranch};
    for (const GitRef& ref : Git::refs(repo)) {
        if (ref.kind == GitRef::Kind::local && ref.shortName == twin.name) twin.branch = ref;
    }
    return twin;
}

// Three outcomes for "origin/feature". Without a local "feature", one is created that tracks it.
// If "feature" exists and follows "origin/feature", that one is checked out. If it exists but
// follows something else or nothing, the user is asked for another name, so the existing branch is
// not moved.
void checkOutRemote(AppStore& store, Project& project, const QString& remoteBranch) {
    spawn(store.weak_from_this(), [&store, remoteBranch, kept = project.shared_from_this()]() -> Task<> {
        // Reads the refs afresh in the background, because the list the user clicked in may be
        // older than the repository.
        const auto twin = co_await Activity::attempt([remoteBranch, repo = kept->url] { return localTwin(remoteBranch, repo); });
        if (!twin) co_return store.showError(failureTitle(remoteBranch), *twin.problem);
        if (!twin->branch) {
            co_return run(store, *kept, twin->name, [remoteBranch, name = twin->name](const Location& repo) {
                return Git::switchToTrackingBranch(remoteBranch, name, repo);
            });
        }
        // Goes through switchTo() for its check of isHead. The local branch is checked out where
        // it stands, even if the remote one is ahead.
        if (twin->branch->upstream == remoteBranch) co_return switchTo(store, *kept, *twin->branch);
        askNewBranch(store, *kept, {.from = remoteBranch, .tracking = remoteBranch});      // the name is taken
    });
}

}  // namespace

void checkOut(AppStore& store, Project& project, const GitRef& ref) {
    switch (ref.kind) {
        case GitRef::Kind::local: return switchTo(store, project, ref);
        case GitRef::Kind::remote: return checkOutRemote(store, project, ref.shortName);
        // A tag is checked out by the revision it points to, while its name serves for the texts.
        // HEAD ends up detached, hence the question first.
        case GitRef::Kind::tag: return confirmDetached(store, project, ref.target, ref.shortName);
    }
}

// `revision` is what Git gets, `name` what the user reads. They can differ, as for a tag, and the
// name is not passed to Git.
void confirmDetached(AppStore& store, Project& project, const QString& revision, const QString& name) {
    const auto detach = [&store, revision, name, kept = project.shared_from_this()] {
        run(store, *kept, name, [revision](const Location& repo) { return Git::detachHead(revision, repo); });
    };
    store.presentDialog({
        .style = DialogRequest::Style::caution,
        .symbol = "smallcircle.filled.circle",
        .title = fill(say("Check out %1 without a branch?", "不带分支检出 %1？"), name),
        .message = say("HEAD will point at the commit itself (a detached HEAD), to look at or build that version. "
                       "Commits made there belong to no branch: create a branch first to keep them.",
                       "HEAD 将直接指向这个提交（游离 HEAD），适合查看或构建这个版本。在这里做的提交不属于任何分支：要保留它们，请先新建分支。"),
        .confirmTitle = say("Check Out", "检出"),
        .cancelTitle = say("Cancel", "取消"),
        .onConfirm = detach,
    });
}

// The dialog has to wait for the list of branches, because its field checks each name against them
// while the user types.
void askNewBranch(AppStore& store, Project& project, const NewBranch& wanted) {
    AwaitedDialog::withField(store, [&store, wanted, kept = project.shared_from_this()]() -> Task<> {
        const auto refs = co_await background([repo = kept->url] { return quietly([&] { return Git::refs(repo); }); });
        QSet<QString> existing;
        for (const GitRef& ref : refs) {
            // Local names alone count as taken. A new "feature" is allowed beside
            // "origin/feature", which is just what checking out a remote branch creates.
            if (ref.kind == GitRef::Kind::local) existing.insert(ref.shortName);
        }
        const auto create = [&store, wanted, kept](const DialogRequest::Answer& answer) {
            run(store, *kept, answer.text, [wanted, name = answer.text](const Location& repo) {
                // `tracking` wins over `start`: a branch that follows a remote one also begins
                // there, so a start given along with it is ignored.
                return wanted.tracking ? Git::switchToTrackingBranch(*wanted.tracking, name, repo)
                                       : Git::switchToNewBranch(name, wanted.start, repo);
            });
        };
        store.presentDialog({
            .symbol = "arrow.triangle.branch",
            .title = wanted.from.isEmpty() ? say("New branch", "新建分支")
                                           : fill(say("New branch from %1", "从 %1 新建分支"), wanted.from),
            .message = say("It is checked out right away; your local changes come along.",
                           "创建后立即检出，本地改动会一起带过去。"),
            .confirmTitle = say("Create", "创建"),
            .cancelTitle = say("Cancel", "取消"),
            .input = DialogRequest::Input{
                .placeholder = say("Branch name", "分支名"),
                .problem = [existing](const QString& name) { return Git::validateBranchName(name, existing); }},
            .onConfirm = create,
        });
    });
}

// Expects `message` to be a finished statement without a full stop, since it is built into longer
// ones: "Checked out main" becomes "Checked out main · a hook failed".
void tellDone(AppStore& store, const QString& message, const std::optional<Git::Shortfall>& shortfall) {
    if (!shortfall) return store.showToast(message);
    using Kind = Git::Shortfall::Kind;
    // Files that are missing need the user to act, so this is an error dialog. Trouble with a hook
    // leaves the checkout complete, and a toast is enough.
    if (shortfall->kind == Kind::filesNotWritten) {
        return store.showError(fill(say("%1, but not all of its files", "%1，但不是所有文件"), message), shortfall->reason,
                               say("Those that could not be written look changed or deleted in the list. "
                                   "Roll them back there once they can be written, or leave them out of your commits.",
                                   "无法写入的文件在列表中显示为已修改或已删除。等它们可以写入后，请在列表中回滚，或不要把它们放进提交。"));
    }
    if (shortfall->kind == Kind::hookStopped)
        return store.showToast(fill(say("%1 · its hook was stopped", "%1 · 钩子已停止"), message));
    // Reached for the remaining kind, a hook that failed. The reason is copied, because the button
    // may be pressed long after the shortfall is gone.
    const auto show = [&store, reason = shortfall->reason] { store.showError(say("A hook failed", "有个钩子失败了"), reason); };
    store.showToast(fill(say("%1 · a hook failed", "%1 · 有个钩子失败了"), message), ToastAction{say("Show", "显示"), show});
}

// `name` is for the texts alone; what is checked out is decided inside the step. The step is
// copied into the task and on into the dialogs, so it must own what it captures and bear being run
// more than once.
void run(AppStore& store, Project& project, const QString& name, Step step) {
    if (!Activity::canChange(store, project)) return;
    const QString title = fill(say("Checking out %1…", "正在检出 %1…"), name);
    Activity::run(store, project, title, Activity::Stop::refused, [&store, name, step](std::shared_ptr<Project> kept) -> Task<> {
        const auto switched = co_await Activity::change(*kept, [step, repo = kept->url] { return takeStep(step, repo); });
        if (switched) {
            tellDone(store, done(name), switched->shortfall);
            co_return offerToKeep(store, *kept, *switched);
        }
        // Starts over from the top, with canChange() and all checks, because after the deletion
        // another obstacle may come to light.
        const auto again = [&store, name, step, kept] { run(store, *kept, name, step); };
        // The offers come from the particular to the general. One that returns true has put up its
        // own dialog, and going on would show a second one over it.
        if (FilesInTheWay::offerToDelete(store, *kept, failureTitle(name), *switched.problem, again)) co_return;
        const QString isElsewhere = fill(say("%1 is checked out in another worktree", "%1 已在另一个 worktree 中检出"), name);
        const QString inOnePlace = say("A branch can be in one place only, so nothing was checked out here.",
                                       "一个分支只能在一处检出，所以这里没有检出。");
        if (Worktrees::offerToShow(store, *kept, isElsewhere, inOnePlace, *switched.problem)) co_return;
        const QString& said = switched.problem->text;
        // Git names the files in its message, so they are read from its text. An empty list means
        // it refused for some other reason.
        const QStringList blocking = Git::overwrittenFiles(said);
        // Only what Git tracks can be put aside.
        if (blocking.isEmpty() || Git::areUnknownFilesInTheWay(said))
            co_return store.showError(failureTitle(name), *switched.problem);
        offerToCarry(store, *kept, name, blocking, step);
    });
}

}  // namespace qorv::Checkout
