// Checking out, making branches, and what becomes of local changes.

#include "store/branches/Checkout.h"

#include "git/Git.h"
#include "git/branches/Switching.h"
#include "model/Project.h"
#include "store/Viewing.h"
#include "store/branches/Worktrees.h"
#include "store/rewriting/Merging.h"
#include "store/syncing_fixture.h"
#include "support/sshd.h"

#include <sys/stat.h>

namespace qorv {
namespace {

// Switches branches, tags and worktrees through the store in a real repository, and checks what is
// asked, what is told and what becomes of local changes. A test prepares the repository with plain
// Git commands and refreshes the project where the store has to know of them. checkOut then looks
// up the ref and starts the switch, which may end in a question instead, and confirm accepts that
// and lets the work go on. The repository is then read with Git, so the result does not rest on
// what the store says.
struct CheckingOut : test::SyncingTest {
    // Reads the refs afresh, so branches just made by Git are found. Name and kind both have to
    // match, as a tag and a branch may share a name. A question that comes up is left open for the
    // test to answer.
    void checkOut(const QString& name, GitRef::Kind kind = GitRef::Kind::local) const {
        for (const GitRef& ref : Git::refs(repository.location())) {
            if (ref.shortName != name || ref.kind != kind) continue;
            Checkout::checkOut(*store, *project, ref);
            return settle();
        }
        FAIL() << "no " << name.toStdString();
    }
    // Git prints nothing here when HEAD is detached.
    QString branch() const { return repository.git({"branch", "--show-current"}); }
};

TEST_F(CheckingOut, CarriesLocalChangesAlong) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "side"});
    repository.commit("Side", "a", "1\n2\n3\nside\n");
    repository.git({"switch", "--quiet", "main"});
    repository.write("d", "new\n");
    // This older stash is there to be left alone. The list must be the same after the checkout, so
    // any stash made to carry the changes has to be gone again, and this one must not be taken in
    // its place.
    repository.git({"stash", "push", "--quiet", "--include-untracked", "--message", "older"});
    const QString older = repository.git({"stash", "list"});

    repository.write("a", "staged\n1\n");
    repository.write("d", "staged\n");
    repository.git({"add", "a", "d"});
    // Now "d" differs between index and working tree. The AM expected below shows that the two
    // versions are still apart after the switch.
    repository.write("d", "edited since\n");
    refresh(*project);
    checkOut("side");
    EXPECT_EQ(dialog(), "Your changes would be overwritten by side");
    EXPECT_EQ(branch(), "main");
    confirm();
    EXPECT_EQ(toast(), "Checked out side · your changes came along");
    EXPECT_EQ(branch(), "side");
    EXPECT_EQ(repository.git({"status", "--short"}), "M  a\nAM d");        // as after a merge
    EXPECT_EQ(repository.git({"stash", "list"}), older);

    repository.git({"reset", "--quiet", "--hard"});
    repository.write("a", "clash\n");
    refresh(*project);
    checkOut("main");
    confirm();
    EXPECT_EQ(dialog(), "Checked out main · your local changes clash with it");
    // The changes could not be put back cleanly, so the stash has to stay as the copy from which
    // they can be recovered.
    EXPECT_TRUE(repository.git({"stash", "list"}).contains("Qorvel: before checking out main"));
}

// Git ends with the status of a hook that runs when all is done.
TEST_F(CheckingOut, TellsWhatHasWorkedFromAHookThatFails) {
    openPushed();
    repository.git({"branch", "side"});
    repository.write(".git/hooks/post-checkout", "#!/bin/sh\necho 'yarn: command not found' >&2\nexit 127\n");
    // Git skips a hook that is not executable.
    chmod(qPrintable(repository.path(".git/hooks/post-checkout")), 0755);
    checkOut("side");
    EXPECT_EQ(toast(), "Checked out side · a hook failed");
    pressToastButton();
    EXPECT_EQ(store->dialog.peek()->output, "yarn: command not found");
    store->answerDialog(true);

    const test::Folder place;
    // Making a worktree checks files out too, so the same hook runs and fails again.
    Worktrees::askNew(*store, *project);
    settle();
    store->answerDialog(true, "other", place.path("other"));
    settle();
    EXPECT_EQ(toast(), "Created worktree other · a hook failed");
    EXPECT_TRUE(place.has("other/a"));

    // Git lets a branch be checked out in one worktree only. Confirming therefore does not switch
    // here but selects the project of the other worktree.
    checkOut("other");
    EXPECT_EQ(dialog(), "other is checked out in another worktree");
    confirm();
    EXPECT_EQ(store->selectedProject()->url.path(), place.path("other"));
}

TEST_F(CheckingOut, MakesALocalBranchOfARemoteOneOnce) {
    openPushed();
    theyPush("b", "b\n", "feature/x");
    repository.git({"fetch", "--quiet"});
    checkOut("origin/feature/x", GitRef::Kind::remote);
    EXPECT_EQ(toast(), "Checked out feature/x");
    EXPECT_EQ(project->status.peek().upstream, "origin/feature/x");
    // The local branch made by the first call already follows the remote one, so it is found and
    // no second one is made.
    checkOut("origin/feature/x", GitRef::Kind::remote);
    EXPECT_EQ(toast(), "feature/x is already checked out");
    checkOut("origin/main", GitRef::Kind::remote);
    EXPECT_EQ(branch(), "main");

    // Without its upstream, the local feature/x is no longer known to belong to the remote branch,
    // yet its name is taken. So a name has to be asked for, and the new branch follows the remote
    // one.
    repository.git({"branch", "--unset-upstream", "feature/x"});
    checkOut("origin/feature/x", GitRef::Kind::remote);
    EXPECT_EQ(dialog(), "New branch from origin/feature/x");
    EXPECT_EQ(store->dialog.peek()->input->problemWith("main"), "A branch named “main” already exists");
    confirm("mine");
    EXPECT_EQ(project->status.peek().upstream, "origin/feature/x");
    EXPECT_EQ(branch(), "mine");
}

TEST_F(CheckingOut, AsksBeforeItLeavesAllBranches) {
    openPushed();
    repository.git({"tag", "v1"});
    checkOut("v1", GitRef::Kind::tag);
    EXPECT_EQ(dialog(), "Check out v1 without a branch?");
    confirm();
    EXPECT_EQ(toast(), "Checked out v1");
    EXPECT_EQ(branch(), "");
    Checkout::askNewBranch(*store, *project);
    settle();
    confirm("fresh");
    EXPECT_EQ(branch(), "fresh");
}

TEST_F(CheckingOut, IsNoFailureToWhoeverStopsIt) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "pictures"});
    repository.commit("Attributes", ".gitattributes", "*.bin filter=far\n");
    repository.commit("Picture", "p.bin", "x\n");
    repository.git({"switch", "--quiet", "main"});
    // Set only after the commits above, as Git would otherwise need the filter to add p.bin. The
    // smudge command runs when the file is written on checkout, which keeps the switch busy. Since
    // the filter is required, its failure makes the checkout fail.
    repository.git({"config", "filter.far.smudge", "sleep 60"});
    repository.git({"config", "filter.far.required", "true"});
    refresh(*project);
    // Starts the switch directly, since checkOut would settle and so wait for the sleeping filter.
    Checkout::run(*store, *project, "pictures", [](const Location& repo) { return Git::switchBranch("pictures", repo); });
    // Waits until a helper is named, so that the stop comes in the middle of the switch and not
    // before it.
    ASSERT_TRUE(test::waitFor([&] {
        const auto& running = project->work->activity.peek();
        return running && running->canStop && !running->helper.isEmpty();
    }));
    project->work->stop();
    settle();
    EXPECT_EQ(dialog(), "");
    EXPECT_EQ(toast(), "Could not check out pictures · it was stopped");
    EXPECT_EQ(branch(), "main");
}

TEST_F(CheckingOut, TellsWhichHostItsQuestionWaitsFor) {
    // The shell on this host does not answer for a minute, long enough for the toast to appear.
    // For the same reason the test does not settle after asking.
    const test::Host host({.shell = "exec sleep 60"});
    Project& far = add(host.location("/somewhere").projectKey());
    Viewing::select(*store, far);
    Checkout::askNewBranch(*store, far);
    EXPECT_TRUE(test::waitFor([&] { return toast().startsWith("Waiting for 127.0.0.1"); }));
}

TEST_F(CheckingOut, LetsFilesGoThatAreInTheWay) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "side"});
    repository.commit("Side", "secret", "theirs\n");
    repository.git({"switch", "--quiet", "main"});
    // Git by default overwrites ignored files without a word when it switches. Here the file has
    // to survive until the question is answered.
    repository.commit("Ignore it", ".gitignore", "secret\n");
    repository.write("secret", "mine\n");
    refresh(*project);
    checkOut("side");
    EXPECT_EQ(dialog(), "Could not check out side");
    EXPECT_EQ(store->dialog.peek()->items.first().title, "secret");
    EXPECT_EQ(repository.read("secret"), "mine\n");
    confirm();
    EXPECT_TRUE(test::waitFor([&] { return branch() == "side"; }));
    settle();
    EXPECT_EQ(repository.read("secret"), "theirs\n");

    checkOut("main");
    Merging::merge(*store, *project, {"side", "side"});
    settle();
    EXPECT_EQ(toast(), "Merged side into main");
    // Takes back the merge commit. HEAD~1 is its first parent, which is main as it was before,
    // without "secret", so the file can be put in the way again.
    repository.git({"reset", "--quiet", "--hard", "HEAD~1"});
    repository.write("secret", "mine again\n");
    refresh(*project);
    Merging::merge(*store, *project, {"side", "side"});
    settle();
    EXPECT_EQ(dialog(), "Merge failed");
    confirm();
    EXPECT_TRUE(test::waitFor([&] { return toast() == "Merged side into main"; }));
}

// Git names both in one message.
TEST_F(CheckingOut, LetsNoEditedFilesGoWithThem) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "side"});
    repository.write("new", "theirs\n");
    repository.commit("Side", "a", "1\n2\n3\nside\n");
    repository.git({"switch", "--quiet", "main"});
    repository.write("new", "mine\n");
    repository.write("a", "edited\n1\n");
    refresh(*project);
    checkOut("side");
    ASSERT_EQ(dialog(), "Could not check out side");
    // Only the untracked file is offered to be let go. "a" has edits to a tracked file, which the
    // next question offers to take along.
    EXPECT_EQ(store->dialog.peek()->items.size(), 1);
    EXPECT_EQ(store->dialog.peek()->items.first().title, "new");
    confirm();
    EXPECT_EQ(dialog(), "Your changes would be overwritten by side");
    confirm();
    // The local edit is above the line "1" and that of side below it, so both fit into one file.
    EXPECT_EQ(repository.read("a"), "edited\n1\n2\n3\nside\n");
}

TEST_F(CheckingOut, OffersABranchForCommitsThatHaveNone) {
    openPushed();
    repository.git({"switch", "--quiet", "--detach"});
    // No branch leads to this commit, so after the switch only its hash would find it.
    const QString made = repository.commit("On no branch", "a", "mine\n");
    refresh(*project);
    checkOut("main");
    EXPECT_EQ(branch(), "main");
    EXPECT_EQ(dialog(), "1 commit is on no branch");
    confirm();
    EXPECT_EQ(dialog(), "New branch from " + made.left(7));
    confirm("kept");
    EXPECT_EQ(repository.git({"rev-parse", "kept"}), made);

    // HEAD is detached again, but on a commit that main has, so leaving it loses nothing and
    // nothing is asked.
    repository.git({"switch", "--quiet", "--detach"});
    refresh(*project);
    checkOut("main");
    EXPECT_FALSE(store->dialog.peek());
}

}  // namespace
}  // namespace qorv
