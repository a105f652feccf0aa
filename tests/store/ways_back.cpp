// The one list of ways back: what Ctrl+Z takes back, and when.

#include "changes_fixture.h"
#include "git/branches/GitRef.h"
#include "git/branches/Tags.h"
#include "git/stashes/Stash.h"
#include "store/RollingBack.h"
#include "store/Undo.h"
#include "store/branches/Branches.h"
#include "store/branches/Tags.h"
#include "store/committing/Committing.h"
#include "store/stashes/Stashes.h"
#include "store/sync/WayBack.h"

using namespace qorv;
using namespace qorv::test;

// Adds what these tests ask for again and again: which branches exist, and what the next undo
// would take back. Both are read anew with each call, so they are good after an undo too.
struct WaysBack : ChangesTest {
    void deleteBranch(const QString& name) const {
        Branches::remove(*store, *project, {.name = "refs/heads/" + name, .shortName = name, .kind = GitRef::Kind::local});
        // The deletion has to be finished before a test asks for the way back that it leaves.
        settle();
    }
    // Puts the names on one line, so two branches read "main open".
    QString branches() const { return repository.git({"branch", "--format=%(refname:short)"}).replace('\n', ' '); }
    QString next() const { return Undo::nextUndo(*store) ? Undo::nextUndo(*store)->summary : "none"; }
};

TEST_F(WaysBack, LeadFromTheNewestToTheOldest) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    repository.git({"branch", "open"});
    RollingBack::rollBack(*store, {{project, {change("a")}}});
    settle();
    // Deleted after the rollback, so the branch has to come back first and the file second.
    deleteBranch("open");
    EXPECT_EQ(next(), "Deleted open");
    undo();
    EXPECT_EQ(branches(), "main open");
    EXPECT_EQ(toast(), "Restored open");
    EXPECT_EQ(next(), "Rolled back a");
    undo();
    EXPECT_EQ(repository.read("a"), "2\n");
    EXPECT_EQ(next(), "none");
}

// Whoever presses the key after a commit means that, or does not know what comes next.
TEST_F(WaysBack, StayBehindACommitUntilTheyAreNamed) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    RollingBack::rollBack(*store, {{project, {change("a")}}});
    settle();
    const auto commit = [&] {
        project->commitMessage.set("Work");
        Committing::commit(*store);
        settle();
    };
    commit();
    for (int time = 0; time < 2; time++) {         // not only while the message is there that tells of the commit
        undo();
        EXPECT_TRUE(toast().startsWith("“Undo Last Commit” takes the commit back")) << qPrintable(toast());
        EXPECT_TRUE(toast().contains("“Rolled back a”")) << qPrintable(toast());
        EXPECT_EQ(repository.read("a"), "1\n");
        // Another message takes the place of the explanation, so the second press has to explain
        // again.
        if (time == 0) store->showToast("Something else");
    }
    // The explanation is still showing this time, so the press goes past the commit: the file
    // comes back and "Work" stays in the log.
    undo();
    EXPECT_EQ(repository.read("a"), "2\n");
    EXPECT_EQ(repository.git({"log", "-1", "--format=%s"}), "Work");

    RollingBack::rollBack(*store, {{project, {change("a")}}});
    settle();
    // Without another change there would be nothing to commit, as a was just rolled back.
    repository.write("b", "3\n");
    refresh(*project);
    commit();
    Committing::undoLast(*store);
    settle();
    store->dismissToast();
    // The first press merely names the next way back, and the second takes it.
    undo();                                        // nobody is told of a commit that is gone
    EXPECT_EQ(toast(), "Next to undo: Rolled back a");
    undo();
    EXPECT_EQ(repository.read("a"), "2\n");
}

// Git keeps nothing then that has lost its name.
TEST_F(WaysBack, LeadBackAfterACleanUp) {
    open({{"a", "1\n"}}, {});
    // This commit is not part of main, so once the branch is deleted no name leads to it.
    const QString commit = repository.git({"commit-tree", "HEAD^{tree}", "-p", "HEAD", "-m", "nowhere else"});
    repository.git({"branch", "open", commit});
    repository.git({"tag", "-a", "-m", "the first", "v1"});
    repository.write("a", "2\n");
    repository.git({"stash"});
    refresh(*project);
    const QString refs = repository.git({"for-each-ref"});
    deleteBranch("open");
    // Deleting a branch whose commit is nowhere else raises a question, which has to be confirmed.
    store->answerDialog(true);
    settle();
    Tags::remove(*store, *project, "v1");
    settle();
    Stashes::confirmDrop(*store, *project, Git::stashes(repository.location()).first());
    store->answerDialog(true);
    settle();
    EXPECT_EQ(repository.git({"for-each-ref", "--format=%(refname)"}), "refs/heads/main");

    // Removes at once what nothing refers to. The undos after it work only if the deleted commit,
    // tag and stash were held in some other way than by the refs listed above.
    repository.git({"gc", "--quiet", "--prune=now"});
    for (int i = 0; i < 3; i++) undo();
    // The listing contains the object hashes, so the names must lead to the very same objects as
    // before.
    EXPECT_EQ(repository.git({"for-each-ref"}), refs);
    EXPECT_EQ(repository.git({"stash", "show", "--patch"}).section('\n', -1), "+2");
}

TEST_F(WaysBack, StayWhileTheyCannotBegin) {
    open({{"a", "1\n"}}, {});
    repository.git({"branch", "open"});
    deleteBranch("open");
    bool ends = false;
    // Keeps the project busy until the test sets ends, so the undo meets running work.
    project->work->run("Working", false, store, [&ends]() -> Task<> {
        while (!ends) co_await sleepFor(std::chrono::milliseconds(1));
    });
    Undo::undo(*store);
    EXPECT_EQ(toast(), "Wait for “Working” to finish");
    ends = true;
    settle();
    pressToastButton();                            // which is still offered
    EXPECT_EQ(branches(), "main open");

    deleteBranch("open");
    // Git does not write a ref while its lock file exists, so restoring fails. The way back must
    // remain, as the undo after the lock is gone shows.
    repository.write(".git/refs/heads/open.lock", "");     // another program is at it
    undo();
    EXPECT_EQ(dialog(), "Could not restore open");
    repository.remove(".git/refs/heads/open.lock");
    undo();
    EXPECT_EQ(branches(), "main open");
}

// No key pressed an hour later may push.
TEST_F(WaysBack, ToAServerEndWithTheirMessage) {
    open({{"a", "1\n"}}, {});
    repository.git({"branch", "open"});
    deleteBranch("open");
    int pushed = 0;
    // Counts the runs in place of pushing; isOnServer is what ties this way back to its message.
    const Activity::WayBack back{.run = [&](const Location&) { pushed++; }, .done = "Pushed back", .isOnServer = true};
    Activity::tellUndoable(*store, *project, "Deleted origin/a", back);
    EXPECT_EQ(next(), "Deleted origin/a");
    pressToastButton();
    EXPECT_EQ(pushed, 1);
    Activity::tellUndoable(*store, *project, "Deleted origin/a", back);
    // The new message replaces the one with the button, and the way back goes with it. The older,
    // local one is next again.
    store->showToast("Copied");
    EXPECT_EQ(next(), "Deleted open");
}

TEST_F(WaysBack, AreNotTakenBehindACommitOrAQuestion) {
    open({{"a", "1\n"}}, {});
    repository.git({"branch", "open"});
    deleteBranch("open");
    // While a message offers to undo a commit, the older way back is hidden, not dropped: it
    // returns when the message goes.
    store->showToast("Committed 1 file", ToastAction{.title = "Undo Commit", .handler = {}, .undoesCommit = true});
    EXPECT_EQ(next(), "none");
    store->dismissToast();
    EXPECT_EQ(next(), "Deleted open");
    // An open question hides it in the same manner until it is answered.
    store->presentDialog({.symbol = "trash", .title = "Delete?", .confirmTitle = "Delete", .onConfirm = [] {}});
    EXPECT_EQ(next(), "none");
    store->answerDialog(false);
    EXPECT_EQ(next(), "Deleted open");
}

TEST_F(WaysBack, LeaveAloneWhatHasChangedSince) {
    open({{"a", "1\n"}}, {});
    // Holds the commit that was the head at this moment; the tag may be taken back only while it
    // is there.
    const auto takeBack = [at = repository.head()](const Location& repo) { Git::takeTagBack("1.0", at, repo); };
    Activity::tellUndoable(*store, *project, "Created the tag 1.0", {.run = takeBack, .done = "Gone"});
    repository.commit("Second", "a", "2\n");
    repository.git({"tag", "1.0"});                // by somebody else, at another commit
    undo();
    EXPECT_EQ(dialog(), "Could not undo");
    EXPECT_EQ(repository.git({"tag"}), "1.0");
    EXPECT_EQ(next(), "Created the tag 1.0");      // it may fit again
    // HEAD^ is that first commit, so the tag is where the way back expects it and can be removed.
    repository.git({"tag", "--force", "1.0", "HEAD^"});
    undo();
    EXPECT_EQ(toast(), "Gone");
}

TEST_F(WaysBack, LetOlderOnesGoFirstOnceTheyWereRefusedTwice) {
    open({{"a", "1\n"}}, {});
    for (const char* name : {"older", "newer"})
        Activity::tellUndoable(*store, *project, name, {.run = [](const Location&) { throw Error{"No."}; }, .done = "Gone"});
    // Both ways back fail whenever they are run. The first refusal leaves the newer one in front
    // for another try; the second lets the older one pass it.
    undo();
    EXPECT_EQ(next(), "newer");
    undo();
    EXPECT_EQ(next(), "older");
}
