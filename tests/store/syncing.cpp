// Pulling and pushing, with a colleague who does the same.

#include "model/CommitLog.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "store/branches/Branches.h"
#include "store/committing/Committing.h"
#include "store/stashes/Stashes.h"
#include "store/sync/Fetching.h"
#include "store/sync/Pulling.h"
#include "store/sync/Pushing.h"
#include "store/syncing_fixture.h"

#include <sys/stat.h>

namespace qorv {
namespace {

// Three repositories play together: "repository" is the user's, "theirs" the colleague's, and
// "shared" the server both push to. The helpers wait for the work they start, so a check may
// follow directly; calls to Pulling or Pushing made without them need their own settle().
struct Syncing : test::SyncingTest {
    void pull() const {
        Pulling::pull(*store, *project);
        settle();
    }
    // With confirm the push asks first. Without it, a push goes out directly unless something has
    // to be decided.
    void push(bool confirm = true) const {
        Pushing::push(*store, *project, confirm);
        settle();
    }
    // The commit is made by Git behind the store's back, so the project has to be refreshed before
    // it knows of it.
    void commit(const QString& name, const QByteArray& bytes = "mine\n") const {
        repository.commit("My " + name, name, bytes);
        refresh(*project);
    }
    // Gives an empty list without a dialog as well as for a dialog without items.
    QStringList items() const {
        QStringList titles;
        if (store->dialog.peek())
            for (const auto& item : store->dialog.peek()->items) titles.append(item.title);
        return titles;
    }
    // Newest first, as Git lists them.
    QString subjects() const { return repository.git({"log", "--format=%s"}).replace('\n', ", "); }
};

TEST_F(Syncing, PullsWhatCameIn) {
    // "new" is on the disk but in no commit, which matters once the colleague pushes a file of
    // that name.
    openPushed({{"new", "mine\n"}});
    pull();
    EXPECT_EQ(toast(), "Already up to date with origin/main");
    theyPush("b");
    pull();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/main");
    theyPush("c");
    theyPush("d");
    pull();
    EXPECT_EQ(toast(), "Pulled 2 commits from origin/main");

    theyPush("new");                               // no stash would help against this
    pull();
    EXPECT_EQ(dialog(), "Pull failed");
    // Git does not overwrite an untracked file in a merge, and the dialog names the one in the
    // way.
    EXPECT_EQ(items(), QStringList("new"));
    repository.git({"switch", "--quiet", "--detach"});
    refresh(*project);
    pull();
    EXPECT_EQ(toast(), "No branch is checked out (detached HEAD) · nothing to pull into");
}

// As after its pull request was merged. Git itself keeps what it knew of the branch, and finds nothing new.
TEST_F(Syncing, TellsThatABranchIsGone) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "topic"});
    commit("b");
    repository.git({"push", "--quiet", "--set-upstream", "origin", "topic"});
    refresh(*project);
    // Gone from the server only: this repository still has its own record of origin/topic.
    shared.git({"branch", "--delete", "--force", "topic"});
    // The answer must be the same the second time, when the first pull has already met the missing
    // branch.
    for (int i = 0; i < 2; i++) {
        pull();
        EXPECT_EQ(toast(), "origin/topic is not on the server · there is nothing to pull");
    }
    // Pushing treats the branch like one that was never there and offers to create it.
    push();
    EXPECT_EQ(message(), "origin/topic does not exist yet: it is created, and topic follows it from now on.");
}

TEST_F(Syncing, AsksHowToJoinTwoSidesAndWhatToDoWithLocalChanges) {
    openPushed();
    theyPush("a", "theirs\n");
    // Each side now has one commit of its own, and "b" has an edit on top that is in no commit. So
    // two questions follow, first how to join, then what to do with the edit.
    commit("b");
    repository.write("b", "edited\n");
    refresh(*project);
    pull();
    EXPECT_EQ(dialog(), "main and origin/main both have new commits");
    takeAlternate();                               // rebase
    EXPECT_EQ(dialog(), "Your local changes are in the way");
    confirm();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/main");
    // The rebase has put the own commit on top of theirs, without a merge commit.
    EXPECT_EQ(subjects(), "My b, Their a, First");
    EXPECT_EQ(repository.read("b"), "edited\n");

    // Both sides have now added a file "b" with different text, which no strategy can join by
    // itself.
    theyPush("b", "theirs\n");
    // Drops the local edit, so that just the commits clash and the question about local changes
    // does not come.
    repository.git({"checkout", "b"});
    refresh(*project);
    pull();
    confirm();                                     // merge
    EXPECT_EQ(dialog(), "The pull stopped at conflicts");
    EXPECT_EQ(project->status.peek().operation, RepoOperation::merge);
    store->answerDialog(true);
    pull();
    EXPECT_EQ(toast(), "Finish or abort the merge first");

    // Back to the state before the merge, to run into the same conflict by a rebase.
    repository.git({"merge", "--abort"});
    refresh(*project);
    pull();
    takeAlternate();
    EXPECT_EQ(project->status.peek().operation, RepoOperation::rebase);
    store->answerDialog(true);
    pull();
    EXPECT_EQ(toast(), "Finish or abort the rebase first");
    // The next toast has the same words; without this, the one from the pull could pass for it.
    store->dismissToast();
    push();
    EXPECT_EQ(toast(), "Finish or abort the rebase first");
}

TEST_F(Syncing, TellsWhenLocalChangesClashThoughGitIsContent) {
    // "a" is changed here without a commit, and the colleague's commit changes it too. The pull
    // itself succeeds, and the clash comes when the edit is put back.
    openPushed({{"a", "mine\n"}});
    theyPush("a");
    pull();
    confirm();
    EXPECT_EQ(dialog(), "Pulled 1 commit from origin/main · your local changes clash with it");
    EXPECT_EQ(project->status.peek().conflictCount(), 1);
    // Git keeps a stash that did not apply cleanly.
    EXPECT_NE(repository.git({"stash", "list"}), "");
    EXPECT_TRUE(message().contains("Your edits are in these files, and also in git's stash, until you drop it"));
    store->answerDialog(true);
    // Adding the file is how Git is told that a conflict is settled. After the refresh the toast
    // offers to drop the stash, which has served its purpose.
    repository.git({"add", "a"});
    refresh(*project);
    EXPECT_TRUE(test::waitFor([&] { return toast().startsWith("The conflicts are settled"); })) << qPrintable(toast());
    pressToastButton();
    EXPECT_TRUE(dialog().startsWith("Drop ")) << qPrintable(dialog());
}

// The file on the disk goes well with what came in, but not what is staged of it.
TEST_F(Syncing, TellsWhereItHasPutWhatWasStaged) {
    openPushed();
    repository.write("a", "staged\n");
    repository.git({"add", "a"});
    // Three states of "a" at once: the committed one, "staged" in the index and "theirs" on the
    // disk. The disk ends up equal to what is pulled, so only the staged text has nowhere to
    // return to.
    repository.write("a", "theirs\n");
    refresh(*project);
    theyPush("a", "theirs\n");
    pull();
    confirm();
    EXPECT_EQ(dialog(), "Pulled 1 commit from origin/main · some of your edits are not back");
    EXPECT_TRUE(message().startsWith("Your edits are in git's stash: “Staged before a merge or rebase”."));
    store->answerDialog(false);
    // The stash commit has the staged text as its own content of "a", so it can be found by an
    // ordinary look at the stash.
    EXPECT_EQ(repository.git({"show", "stash:a"}), "staged");
    EXPECT_EQ(repository.git({"status", "--porcelain"}), "");
    // The remaining stash does not disturb the next pull.
    theyPush("b");
    pull();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/main");
}

TEST_F(Syncing, TakesAPullBack) {
    openPushed({{"a", "mine\n"}});
    const QString before = repository.head();
    theyPush("b");
    pull();
    EXPECT_TRUE(repository.has("b"));
    // The button of the toast moves the branch back to where it was; " M a" shows that the edit of
    // "a", never committed, has survived both ways.
    pressToastButton();
    EXPECT_EQ(repository.head(), before);
    EXPECT_EQ(repository.git({"status", "--porcelain"}), " M a");
}

TEST_F(Syncing, TellsWhyAPullHasStoppedWithoutConflicts) {
    openPushed();
    theyPush("b");
    commit("c");
    // Put in place after the own commit, as it refuses each message. The two sides touch different
    // files, so the merge has no conflict and fails only when it is to be committed.
    repository.write(".git/hooks/commit-msg", "#!/bin/sh\necho 'a message begins with its ticket'\nexit 1\n");
    // Git passes over a hook that is not executable.
    chmod(qPrintable(repository.path(".git/hooks/commit-msg")), 0755);
    pull();
    confirm();                                     // merge
    EXPECT_EQ(dialog(), "The pull has stopped");
    EXPECT_TRUE(store->dialog.peek()->output->contains("a message begins with its ticket"));
    EXPECT_TRUE(message().startsWith("Commit Merge below the list"));
    EXPECT_TRUE(message().endsWith("The hook “commit-msg” has refused:"));
}

// It fetches one branch, and Git names no upstream for the others.
TEST_F(Syncing, PullsAndPushesAllBranchesOfANarrowClone) {
    openPushed();
    // The repository now fetches main alone, as a clone of a single branch does.
    repository.git({"config", "remote.origin.fetch", "+refs/heads/main:refs/remotes/origin/main"});
    repository.git({"switch", "--quiet", "-c", "feature"});
    commit("b");
    repository.git({"push", "--quiet", "--set-upstream", "origin", "feature"});      // as in a terminal
    theirs.git({"pull", "--quiet", "origin", "feature"});
    // The colleague adds a commit to the feature branch, which the configured rule would never
    // fetch.
    theyPush("c", "c\n", "feature");
    refresh(*project);
    pull();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/feature");
    commit("d");
    push(false);
    EXPECT_EQ(toast(), "Pushed 1 commit to origin/feature");

    repository.git({"switch", "--quiet", "-c", "other"});
    refresh(*project);
    push();
    confirm();
    EXPECT_EQ(project->status.peek().upstream, "origin/other");
    // With both branches gone, a plain fetch with pruning has to succeed still. That shows that
    // the pushes and pulls above left no rule behind that names them.
    shared.git({"branch", "-D", "feature", "other"});
    EXPECT_EQ(repository.status({"fetch", "--prune"}), 0);     // a rule for the very name would fail from now on
}

TEST_F(Syncing, StopsAPullOnlyWhileItFetches) {
    openPushed();
    theyPush("b");
    // Git runs this hook at the end of a merge, in the top folder of the work tree. "started"
    // tells that the fetch is over, and the sleep leaves time to press stop during the merge.
    repository.write(".git/hooks/post-merge", "#!/bin/sh\ntouch started\nsleep 0.3\ntouch finished\n");
    chmod(qPrintable(repository.path(".git/hooks/post-merge")), 0755);
    Pulling::pull(*store, *project);
    EXPECT_TRUE(project->work->activity.peek()->canStop);
    ASSERT_TRUE(test::waitFor([&] { return repository.has("started"); }));
    // Too late to stop: the merge runs on to its end, as "finished" and the toast confirm.
    project->work->stop();
    settle();
    EXPECT_TRUE(repository.has("finished"));
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/main");

    const QString head = repository.head();
    repository.git({"remote", "set-url", "origin", "host:repository"});
    // Git hands this command to a shell with the host and its arguments behind it. The sleep keeps
    // the fetch hanging, and ":" takes the arguments and ignores them.
    repository.git({"config", "core.sshCommand", "sleep 30; :"});
    store->dismissToast();
    Pulling::pull(*store, *project);
    // waitFor gives up after 100 ms and returns false, which means that the pull is still busy
    // fetching.
    EXPECT_FALSE(test::waitFor([&] { return !project->work->activity.peek(); }, std::chrono::milliseconds(100)));
    project->work->stop();
    settle();
    // A pull stopped by the user ends without a toast or a dialog, and the branch has not moved.
    EXPECT_EQ(toast() + dialog(), "");
    EXPECT_EQ(repository.head(), head);
}

TEST_F(Syncing, BringsOtherBranchesForward) {
    openPushed();
    // "old" follows origin/main but is not checked out, so it has to be brought forward without
    // touching the files on the disk.
    repository.git({"branch", "--track", "old", "origin/main"});
    const auto update = [&] {
        Pulling::updateBranch(*store, *project, ref("old"));
        settle();
    };
    update();
    EXPECT_EQ(toast(), "old is up to date");
    theyPush("b");
    theyPush("c");
    update();
    EXPECT_EQ(toast(), "Updated old · 2 commits from origin/main");
    theyPush("d");
    // Gives "old" a commit of its own without checking it out: commit-tree makes one with the same
    // content and "old" as its parent, and update-ref moves the branch there. With "d" on the
    // server, each side is now one commit ahead.
    repository.git({"update-ref", "refs/heads/old", repository.git({"commit-tree", "-p", "old", "-m", "own", "old^{tree}"})});
    update();
    EXPECT_EQ(dialog(), "old and origin/main have diverged");
    EXPECT_TRUE(message().startsWith("origin/main has 1 commit that old does not, and old has 1 commit of its own."));
    // The two sides can be joined only on a branch that is checked out, so the dialog leads there.
    confirm();
    EXPECT_EQ(toast(), "Checked out old");
}

TEST_F(Syncing, LeavesNoCommitToTakeBack) {
    openPushed({{"a", "2\n"}});
    repository.git({"switch", "--quiet", "-c", "work"});
    // The first round pushes a new branch. In the second the commit has been made anew, so the
    // server has a different one and the push must be forced.
    for (const bool isForced : {false, true}) {
        refresh(*project);
        project->commitMessage.set(isForced ? "Mine, better" : "Mine");
        Committing::commit(*store);
        settle();
        EXPECT_TRUE(Committing::canUndoLast(*store));
        push();
        // The first dialog tells that both sides have moved on; its alternate leads to the
        // question about forcing, which confirm() then answers.
        if (isForced) takeAlternate();
        confirm();
        EXPECT_EQ(onServer("work"), repository.head());
        // Once the server has the commit, taking it back here would part the two sides.
        EXPECT_FALSE(Committing::canUndoLast(*store));
        // Keeps the content staged and drops the commit, so the next round commits the same again
        // under another message.
        repository.git({"reset", "--quiet", "--soft", "HEAD^"});         // to be made anew
    }
}

TEST_F(Syncing, PushesWhatTheDialogHasNamed) {
    openPushed();
    commit("folder/b", "1\n2\n");
    push();
    EXPECT_EQ(dialog(), "Push 1 commit to origin/main?");
    // Headings and entries are in one list: the commit by its subject, the file by its name
    // without the folder.
    EXPECT_EQ(items(), (QStringList{"1 commit", "My folder/b", "1 file changed", "b"}));
    // Two lines added, none removed.
    EXPECT_EQ(store->dialog.peek()->items.last().lines, (DialogRequest::Lines{2, 0}));
    repository.git({"switch", "--quiet", "-c", "other"});          // while the dialog is open
    confirm();
    // The push goes by the branch the question named, not by the one checked out when it is
    // answered.
    EXPECT_EQ(toast(), "Pushed 1 commit to origin/main");
    EXPECT_EQ(onServer("main"), repository.git({"rev-parse", "main"}));
    refresh(*project);

    push(false);                                   // a new branch is never made without a question
    EXPECT_EQ(dialog(), "Push other to origin?");
    EXPECT_TRUE(message().startsWith("origin/other is created at a commit the remote already has"));
    confirm();
    EXPECT_EQ(toast(), "Pushed other to origin/other");
    push();
    EXPECT_EQ(toast(), "Nothing to push · other is level with origin/other");
    commit("c");
    push(false);
    EXPECT_EQ(toast(), "Pushed 1 commit to origin/other");

    theirs.git({"push", "--quiet", "origin", "--delete", "other"});
    // The fetch also notices that the branch has been deleted on the server.
    Fetching::fetch(*store, *project);
    settle();
    push();                                        // its upstream is gone: it can be pushed again
    EXPECT_EQ(dialog(), "Push other to origin?");
    confirm();
    EXPECT_EQ(onServer("other"), repository.head());
}

// Somebody commits or amends in a terminal while the question is open.
TEST_F(Syncing, AsksAgainWhenTheBranchHasMovedSince) {
    openPushed();
    commit("b");
    push();
    // The dialog has named one commit, and the branch now has two. Confirming must not send the
    // second unseen, so the question comes again with the new number and the server stays as it
    // was.
    repository.commit("Not yet for others", "c", "c\n");
    const QString before = onServer("main");
    confirm();
    EXPECT_EQ(dialog(), "Push 2 commits to origin/main?");
    EXPECT_EQ(onServer("main"), before);
    confirm();
    EXPECT_EQ(toast(), "Pushed 2 commits to origin/main");
    EXPECT_EQ(onServer("main"), repository.head());

    repository.git({"switch", "--quiet", "-c", "work"});
    commit("d");
    push();
    confirm();
    const QString old = repository.head();
    const auto amend = [&](const QString& message) {
        repository.git({"commit", "--quiet", "--amend", "--message=" + message});
    };
    amend("anew");
    refresh(*project);
    push();
    takeAlternate();
    EXPECT_EQ(dialog(), "Force push work to origin/work?");
    // The commit to be forced is replaced behind the open question. Confirming then leads back to
    // the earlier dialog, and the server keeps what it had.
    amend("Not yet for others");
    confirm();
    EXPECT_EQ(dialog(), "work and origin/work have both moved on");
    EXPECT_EQ(onServer("work"), old);
}

TEST_F(Syncing, ShowsInTheLogWhatItWouldPush) {
    openPushed();
    commit("b");
    commit("c");
    push();
    // The alternate of the push dialog shows the commits in the log, limited to the range that
    // would go out and with both selected.
    takeAlternate();
    EXPECT_EQ(project->tab.peek(), ProjectTab::log);
    EXPECT_EQ(project->log.commits.peek().size(), 2);
    EXPECT_EQ(project->log.selectedAll.peek().size(), 2);
    EXPECT_EQ(project->log.query.peek().range->heading, "2 commits to push to origin/main");
    push();
    confirm();
    // After the push the range has nothing more to tell, so the log drops it.
    EXPECT_FALSE(project->log.query.peek().range);
}

// So Git arranges it for a branch that is begun at a remote one.
TEST_F(Syncing, AsksBeforeABranchGoesToTheOneWhereItBegan) {
    openPushed();
    // The upstream has another name than the branch, so it is unclear whether a push is meant for
    // main or for a branch called "work". Even a push without confirmation asks then.
    repository.git({"switch", "--quiet", "-c", "work", "--track", "origin/main"});
    commit("b");
    theyPush("c");
    repository.git({"fetch", "--quiet"});
    push(false);
    EXPECT_EQ(dialog(), "Push work to which branch?");
    const QString main = onServer("main");
    // The first choice is the branch of the same name, which also becomes the upstream.
    confirm();
    EXPECT_EQ(toast(), "Pushed 1 commit to origin/work");
    EXPECT_EQ(onServer("work"), repository.head());
    EXPECT_EQ(onServer("main"), main);
    EXPECT_EQ(project->status.peek().upstream, "origin/work");

    repository.git({"branch", "--quiet", "--set-upstream-to=origin/main"});
    refresh(*project);
    push(false);
    // Choices count from 0, so this is origin/main. It has "Their c", which "work" lacks, and
    // hence the push cannot simply go there.
    store->pickDialogChoice(1);
    confirm();
    EXPECT_EQ(dialog(), "work and origin/main have both moved on");

    // Who has a fork may not push anywhere else.
    const test::Repository upstream({"--bare"});
    repository.git({"remote", "add", "upstream", upstream.path()});
    repository.git({"push", "--quiet", "upstream", "main"});
    repository.git({"switch", "--quiet", "-c", "fix", "--track", "upstream/main"});
    commit("d");
    push();
    EXPECT_EQ(dialog(), "Push fix to which branch?");
    // A second remote adds a choice, and the first one is still the branch of the same name on
    // origin.
    EXPECT_EQ(store->dialog.peek()->choices.size(), 3);
    confirm();
    EXPECT_EQ(toast(), "Pushed 1 commit to origin/fix");
}

TEST_F(Syncing, LeadsOverToAPullWhereTheRemoteHasMore) {
    openPushed();
    commit("b");
    push();
    theyPush("c");                                 // while the dialog is open
    // The store has not heard of the colleague's commit yet, so the server is the one to refuse.
    confirm();
    EXPECT_EQ(dialog(), "Push rejected: origin/main has commits you don't have");
    // After a fetch the same is known beforehand, and the dialog offers to pull instead of running
    // into a refusal.
    Fetching::fetch(*store, *project);
    settle();
    push();
    EXPECT_EQ(dialog(), "main and origin/main have both moved on");
    EXPECT_EQ(items(), QStringList("Their c"));
    EXPECT_FALSE(store->dialog.peek()->alternateTitle);            // nobody forces anything on main
    // Leads over to the pull, which asks in turn how to join the two sides.
    confirm();
    confirm();                                     // merge
    push(false);
    // The two are the own commit and the merge.
    EXPECT_EQ(toast(), "Pushed 2 commits to origin/main");
}

TEST_F(Syncing, PullsIntoARepositoryWithoutCommits) {
    theirs.git({"remote", "add", "origin", shared.path()});
    theyPush("README.md");
    repository.git({"remote", "add", "origin", shared.path()});
    // HEAD may name a branch that has no commit yet. The server has no "trunk", so nothing can be
    // pulled until HEAD names main.
    repository.git({"symbolic-ref", "HEAD", "refs/heads/trunk"});
    open({}, {});
    Pulling::pull(*store, *project);
    settle();
    EXPECT_EQ(toast(), "No remote has a branch “trunk” to begin with");
    repository.git({"symbolic-ref", "HEAD", "refs/heads/main"});
    refresh(*project);
    Pulling::pull(*store, *project);
    settle();
    EXPECT_EQ(toast(), "Pulled from origin/main");
    EXPECT_TRUE(repository.has("README.md"));
}

// As with a new repository, to which the server has given a README.
TEST_F(Syncing, JoinsTwoSidesWithoutACommonCommitWhenAsked) {
    theirs.git({"remote", "add", "origin", shared.path()});
    theyPush("README.md");
    repository.commit("First", "a", "1\n");
    repository.git({"remote", "add", "origin", shared.path()});
    repository.git({"fetch", "--quiet", "origin"});
    // The branch follows origin/main, though the two histories were begun apart and share no
    // commit.
    repository.git({"branch", "--quiet", "--set-upstream-to=origin/main"});
    open({}, {});
    // Hides the fixture's pull(): the strategy is given here, so the question of merge or rebase
    // does not come in between.
    const auto pull = [&] {
        Pulling::pull(*store, *project, PullStrategy::merge);
        settle();
    };
    // Git lists in this file the commits whose parents have been cut off. With HEAD in it, the
    // history counts as incomplete, and a missing common commit proves nothing.
    repository.write(".git/shallow", repository.head().toLatin1() + '\n');
    pull();
    EXPECT_EQ(dialog(), "Pull failed");            // they may have one that is not here
    repository.remove(".git/shallow");
    pull();
    EXPECT_EQ(dialog(), "main and origin/main have no commit in common");
    confirm();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/main");
    EXPECT_TRUE(repository.has("README.md") && repository.has("a"));
}

// A project that was begun on the server as well as here.
TEST_F(Syncing, FollowsARemoteBranchOfTheSameNameBeforeItPulls) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "both"});
    commit("b");
    // The colleague begins a branch of the same name, which has not been fetched here. The dialog
    // therefore still speaks of a new one, and the push is refused.
    theyPush("c", "c\n", "both");
    push();
    EXPECT_EQ(dialog(), "Push both to origin?");
    confirm();
    EXPECT_EQ(dialog(), "Push rejected: origin/both has commits you don't have");
    // Confirming the refusal makes the branch follow the remote one and starts the pull, which
    // finds commits on both sides.
    confirm();
    EXPECT_EQ(dialog(), "both and origin/both both have new commits");
    takeAlternate();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/both");
    // Goes out without a question, as the branch now has an upstream of its own name. The one
    // commit is the rebased "My b".
    push(false);
    EXPECT_EQ(toast(), "Pushed 1 commit to origin/both");
}

TEST_F(Syncing, ForcesOnlyWhatIsThereAsItWasSeen) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "work"});
    commit("b");
    push();
    confirm();
    const QString old = repository.head();
    // Replaces the last commit, so that the server's is no longer among its ancestors, and stops
    // with the question about forcing open.
    const auto rewrite = [&](const QString& message) {
        repository.git({"commit", "--quiet", "--amend", "--message=" + message});
        refresh(*project);
        push();
        takeAlternate();
        EXPECT_EQ(dialog(), "Force push work to origin/work?");
    };
    rewrite("anew");
    confirm();
    EXPECT_EQ(toast(), "Force-pushed work to origin/work");
    EXPECT_EQ(onServer("work"), repository.head());
    // The toast offers to take the forced push back, which returns the server to the commit it had
    // before.
    pressToastButton();
    EXPECT_EQ(onServer("work"), old);

    rewrite("once more");
    theirs.git({"pull", "--quiet", "--rebase", "origin", "work"});
    // The colleague's commit arrives while the question is open, and this repository has not
    // fetched it. Forcing is bound to what was last seen of the branch, so it fails and their
    // commit stays.
    const QString theirWork = theyPush("c", "c\n", "work");
    confirm();
    EXPECT_EQ(dialog(), "Force push failed");
    EXPECT_EQ(onServer("work"), theirWork);
}

TEST_F(Syncing, PushesBranchesThatAreNotCheckedOut) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "side"});
    commit("b");
    // The branch is called "side" here and "elsewhere" on the server, and follows it under that
    // name.
    repository.git({"push", "--quiet", "--set-upstream", "origin", "side:elsewhere"});
    commit("c");
    repository.git({"switch", "--quiet", "main"});
    refresh(*project);
    Pushing::pushBranch(*store, *project, ref("side"));
    settle();
    EXPECT_EQ(dialog(), "Push side to which branch?");       // Git would not push it there by itself
    // The second choice is the existing upstream; the first would be a branch named "side".
    store->pickDialogChoice(1);
    confirm();
    EXPECT_EQ(toast(), "Pushed side to origin/elsewhere");
    EXPECT_EQ(onServer("elsewhere"), repository.git({"rev-parse", "side"}));
}

// Walks through a repository without any commit, where HEAD names a branch that does not exist
// yet.
TEST_F(Syncing, SaysWhatAnEmptyRepositoryCannotDo) {
    repository.git({"remote", "add", "origin", shared.path()});
    open({}, {{"a", "1\n"}});
    push();
    EXPECT_EQ(toast(), "There is no commit yet · nothing to push");
    Fetching::fetch(*store, *project);
    settle();
    EXPECT_EQ(toast(), "Fetched");
    Stashes::ask(*store, *project);
    EXPECT_EQ(toast(), "Make a first commit, then changes can be stashed");
    Branches::askRenameCurrent(*store, *project);
    settle();
    // The text is the answer to the question for the new name. Renaming works even before the
    // branch has a commit.
    confirm("trunk");
    EXPECT_EQ(project->status.peek().branch, "trunk");

    project->ticks.setIncluded(true, {change("a")});
    settle();
    project->commitMessage.set("First");
    // The commit is made first; the question about the push follows, since the remote does not
    // have the branch.
    Pushing::commitAndPush(*store);
    settle();
    EXPECT_EQ(dialog(), "Push trunk to origin?") << toast().toStdString();
}

// What is pushed goes to the fork, and what is new comes from upstream all the same.
TEST_F(Syncing, GoesWhereGitWouldPushIt) {
    openPushed();
    const test::Repository fork({"--bare"});
    repository.git({"remote", "add", "fork", fork.path()});
    // Git then pushes to the fork by default, while the upstream of the branch decides where a
    // pull comes from.
    repository.git({"config", "remote.pushDefault", "fork"});
    repository.git({"switch", "--quiet", "-c", "work", "--track", "origin/main"});
    commit("b");
    push(false);
    EXPECT_EQ(dialog(), "Push work to fork?");
    EXPECT_EQ(message(), "fork/work does not exist yet: it is created. work goes on following origin/main.");
    const QString main = onServer("main");
    confirm();
    // The fork is empty, so it gets the first commit along with "My b".
    EXPECT_EQ(toast(), "Pushed 2 commits to fork/work");
    EXPECT_EQ(project->status.peek().upstream, "origin/main");

    // The commit on the fork is now a different one. Joining with it means merging fork/work, as a
    // pull would fetch from origin/main.
    repository.git({"commit", "--quiet", "--amend", "--message=anew"});
    refresh(*project);
    push();
    EXPECT_EQ(dialog(), "work and fork/work have both moved on");
    EXPECT_EQ(store->dialog.peek()->confirmTitle, "Merge fork/work");      // a pull would bring others
    takeAlternate();
    confirm();
    EXPECT_EQ(toast(), "Force-pushed work to fork/work");
    EXPECT_EQ(fork.git({"rev-parse", "work"}), repository.head());
    EXPECT_EQ(onServer("main"), main);

    // As people have it for the projects of one server: in a file that is included for their folder alone.
    repository.write(".git/review", "[remote \"fork\"]\npush = HEAD:refs/for/main\n");
    // The key consists of the condition "gitdir:" with the folder and its final slash, which
    // matches whatever lies below it, and of ".path". The included file is looked up beside the
    // config, in .git.
    repository.git({"config", "includeIf.gitdir:" + repository.path() + "/.path", "review"});
    commit("c");
    push();
    EXPECT_EQ(dialog(), "Push 1 commit to refs/for/main on fork?");
    confirm();
    // The push rule sends HEAD to a ref that is not a branch, and the dialog names this ref as it
    // stands.
    EXPECT_EQ(fork.git({"rev-parse", "refs/for/main"}), repository.head());
}

TEST_F(Syncing, AsksWhichRemoteTakesANewBranch) {
    open({{"a", "1\n"}}, {});
    push();
    EXPECT_EQ(toast(), "This repository has no remote to push to");
    // Neither remote is called origin and the branch has no upstream, so nothing settles where to
    // push. The first one offered is taken.
    repository.git({"remote", "add", "mine", shared.path()});
    repository.git({"remote", "add", "theirs", "/nowhere"});
    push();
    EXPECT_EQ(dialog(), "Push main to which remote?");
    confirm();
    EXPECT_EQ(toast(), "Pushed 1 commit to mine/main");
}

// Whichever comes first, the one that can be reached has the commits.
TEST_F(Syncing, TellsWhichAddressOfARemoteHasNotTakenAPush) {
    openPushed();
    const test::Folder nowhere;
    for (const bool isFirst : {true, false}) {
        // status() is used because Git reports a failure when there is nothing to unset, as in the
        // first round.
        repository.status({"config", "--unset-all", "remote.origin.pushURL"});
        // With several push addresses Git pushes to each in turn. One is the server, the other an
        // empty folder that is no repository, and each of them is first once.
        for (const QString& address : {isFirst ? shared.path() : nowhere.path(), isFirst ? nowhere.path() : shared.path()})
            repository.git({"config", "--add", "remote.origin.pushURL", address});
        commit(isFirst ? "b" : "c");
        push(false);
        EXPECT_EQ(onServer("main"), repository.head());
        EXPECT_EQ(dialog(), "Not all of origin has the commits");
        EXPECT_EQ(message(), fill("%1 has taken them, %2 has not:", shared.path(), nowhere.path()));
    }
    store->answerDialog(false);
    push();
    EXPECT_EQ(dialog(), "Push 1 commit to origin/main?") << "one address has it, but not the other";
    // The second address can now be reached, and it gets the whole branch, not merely what the
    // first one lacked.
    repository.git({"init", "--quiet", "--bare", nowhere.path()});
    confirm();
    EXPECT_EQ(repository.git({"-C", nowhere.path(), "rev-parse", "main"}), repository.head());
}

TEST_F(Syncing, ShowsWhyAServerRefuses) {
    openPushed();
    commit("b");
    // Its hook may speak of anything, also of what would mean something else here.
    for (const QString words : {"Not on a Friday", "Permission denied (publickey)", "CI: Connection refused",
                                " ! [rejected] main -> main (non-fast-forward)", "Authentication failed",
                                "No space left on device", "*** Please tell me who you are."}) {
        // The hook runs on the server before a ref is changed, and its exit code of 1 refuses the
        // whole push. Git puts "remote: " before what it prints.
        shared.write("hooks/pre-receive", fill("#!/bin/sh\necho '%1'\nexit 1\n", words).toUtf8());
        chmod(qPrintable(shared.path("hooks/pre-receive")), 0755);
        push(false);
        EXPECT_EQ(dialog(), "Push failed") << qPrintable(words);
        EXPECT_EQ(message(), "");
        EXPECT_TRUE(store->dialog.peek()->output->contains("remote: " + words)) << qPrintable(words);
        // Closes the dialog, so that the next round cannot pass on the one left from this.
        store->answerDialog(true);
    }

    repository.git({"remote", "remove", "origin"});
    refresh(*project);
    push();
    EXPECT_EQ(toast(), "This repository has no remote to push to");
}

}  // namespace
}  // namespace qorv
