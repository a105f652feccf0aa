// Branches, tags, worktrees and stashes: what is taken away can be had back.

#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Project.h"
#include "store/branches/Branches.h"

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/stashes/Stash.h"
#include "store/UndoItem.h"
#include "store/branches/Tags.h"
#include "store/branches/Worktrees.h"
#include "store/stashes/Stashes.h"
#include "store/syncing_fixture.h"

#include <sys/stat.h>

namespace qorv {
namespace {

struct BranchActions : test::SyncingTest {
    bool exists(const QString& ref) const { return repository.status({"rev-parse", "--verify", "--quiet", ref}) == 0; }
    void askRename(const GitRef& ref) const {
        Branches::askRename(*store, *project, ref);
        settle();
    }
};

TEST_F(BranchActions, RenameAndBack) {
    openPushed();
    repository.git({"branch", "taken"});
    run(Branches::askRenameCurrent);
    EXPECT_EQ(message(), "It goes on following origin/main; the remote branch keeps its name.");
    // A name in use is refused while it is typed, but the branch's own name is no problem.
    EXPECT_EQ(store->dialog.peek()->input->problemWith("taken"), "A branch named “taken” already exists");
    EXPECT_EQ(store->dialog.peek()->input->problemWith("main"), std::nullopt);
    confirm(" trunk ");
    EXPECT_EQ(toast(), "Renamed main to trunk");
    EXPECT_EQ(project->status.peek().upstream, "origin/main");
    pressToastButton();
    EXPECT_EQ(toast(), "Renamed trunk to main");
    // Going back is not offered for undoing again.
    EXPECT_FALSE(store->toastAction.peek());
}

TEST_F(BranchActions, DeleteOnlyWhatCanBeHadBack) {
    openPushed();
    repository.git({"switch", "--quiet", "-c", "side"});
    for (int i = 0; i < 7; i++) repository.commit(fill("Side %1", i), "b", QByteArray::number(i));
    repository.git({"switch", "--quiet", "main"});
    // Taken before the branch moves on. The next two commands add a commit without checking side
    // out, so listed is out of date, and deleting must work from the branch as it stands by then.
    const GitRef listed = ref("side");
    const QString newest = repository.git({"commit-tree", "-p", "side", "-m", "since then", "side^{tree}"});
    repository.git({"update-ref", "refs/heads/side", newest});
    run(Branches::remove, listed);
    EXPECT_EQ(dialog(), "side is not fully merged");
    EXPECT_EQ(store->dialog.peek()->items.first().title, "since then");
    // Seven commits and the one since then are unmerged: five are shown, newest first, and three
    // are counted.
    EXPECT_EQ(store->dialog.peek()->hiddenCount, 3);
    confirm();
    EXPECT_FALSE(exists("refs/heads/side"));
    pressToastButton();
    EXPECT_EQ(repository.git({"rev-parse", "side"}), newest);
    run(Branches::remove, ref("main"));
    EXPECT_EQ(toast(), "main is checked out · check out another branch first");

    const test::Folder place;
    // Git refuses to delete a branch that another worktree has checked out, which is told in a
    // dialog.
    repository.git({"worktree", "add", "--quiet", place.path("side"), "side"});
    run(Branches::remove, ref("side"));
    EXPECT_EQ(dialog(), "Could not delete side");
    EXPECT_TRUE(store->dialog.peek()->message.endsWith("So it can't be deleted.")) << qPrintable(store->dialog.peek()->message);
}

TEST_F(BranchActions, DeleteOnTheRemoteOnlyWhatWasSeen) {
    openPushed();
    const QString seen = theyPush("b", "b\n", "side");
    repository.git({"fetch", "--quiet"});
    const GitRef side = ref("origin/side");
    // Pushed after the fetch, so the ref here still has the older commit. Deleting is bound to the
    // commit that was seen and fails, which keeps the newer one on the server. After the next
    // fetch the ref has to be read anew.
    const QString newer = theyPush("c", "c\n", "side");
    run(Branches::confirmRemoveFromRemote, side);
    confirm();
    EXPECT_EQ(dialog(), "Could not delete origin/side");
    EXPECT_EQ(onServer("side"), newer);
    repository.git({"fetch", "--quiet"});
    run(Branches::confirmRemoveFromRemote, ref("origin/side"));
    confirm();
    EXPECT_EQ(toast(), "Deleted origin/side");
    pressToastButton();
    EXPECT_EQ(onServer("side"), newer);
    run(Branches::confirmRemoveFromRemote, ref("origin/main"));
    EXPECT_EQ(toast(), "Qorvel doesn't delete origin/main");
}

TEST_F(BranchActions, MakeDeleteAndRestoreTags) {
    openPushed();
    const Commit head = Git::log({"HEAD"}, 1, repository.location()).first();
    run(Tags::askNew, head);
    EXPECT_EQ(store->dialog.peek()->option->title, "Push it to origin");
    store->toggleDialogOption();
    confirm("release/1");
    EXPECT_EQ(toast(), "Created the tag release/1 and pushed it to origin");
    // A plain tag stands for the commit itself, so what the server has can be compared with the
    // commit's hash.
    EXPECT_EQ(onServer("refs/tags/release/1"), head.hash);

    repository.git({"tag", "--annotate", "--message=notes", "v2"});
    // For an annotated tag this is the tag object and not its commit. Undo has to bring back that
    // object, or the notes would be lost.
    const QString object = repository.git({"rev-parse", "v2"});
    run(Tags::remove, QString("v2"));
    pressToastButton();
    EXPECT_EQ(repository.git({"rev-parse", "v2"}), object);
    // Moves the tag here to the object of v2, while origin keeps the old one. Both lead to the
    // same commit, yet they are different tags, and the question says so.
    repository.git({"tag", "--force", "release/1", "v2"});
    run(Tags::confirmRemoveFromRemote, QString("release/1"), QString("origin"));
    EXPECT_TRUE(message().startsWith("It is another tag than the one here: on origin it stands at commit " + head.hash.left(7)));
    confirm();
    EXPECT_EQ(toast(), "Deleted the tag release/1 from origin");
    EXPECT_TRUE(exists("refs/tags/release/1"));
    run(Tags::confirmRemoveFromRemote, QString("release/1"), QString("origin"));
    EXPECT_EQ(toast(), "origin has no tag release/1");
}

TEST_F(BranchActions, MakeAndRemoveWorktrees) {
    openPushed();
    // Excluded files don't show in the plain status, so removing the worktree has to look for them
    // specially; .env is listed before it is lost.
    repository.write(".git/info/exclude", ".env\n");
    run(Worktrees::askNew);
    EXPECT_TRUE(store->dialog.peek()->input->problemWith("main")->startsWith("“main” is checked out in "));
    // A slash would make a folder within a folder, so it becomes a hyphen.
    EXPECT_TRUE(store->dialog.peek()->secondInput->follows("feature/login").endsWith("/feature-login"));
    // A branch named like the repository's own folder would lead to that very folder, which is
    // taken, so the folder's name is put in front.
    const QString taken = project->url.name();
    EXPECT_TRUE(store->dialog.peek()->secondInput->follows(taken).endsWith('/' + taken + '-' + taken));
    const test::Folder place;
    EXPECT_EQ(store->dialog.peek()->secondInput->problemWith(repository.path()), "That folder is there and not empty");
    store->answerDialog(true, "side", place.path("side"));
    settle();
    ASSERT_TRUE(test::waitFor([&] { return store->projects.peek().size() == 2; }));
    settle();
    Project& worktree = *store->projects.peek().last();
    EXPECT_EQ(store->selectedProject(), &worktree);
    EXPECT_EQ(worktree.status.peek().branch, "side");

    place.write("side/.env", "secret\n");
    Worktrees::remove(*store, worktree);
    settle();
    EXPECT_EQ(store->dialog.peek()->items.first().title, ".env");
    confirm();
    EXPECT_EQ(toast(), "Removed worktree side; branch side stays");
    EXPECT_FALSE(place.has("side"));
    EXPECT_EQ(store->projects.peek().size(), 1);
}

TEST_F(BranchActions, SelectANewWorktreeThatWasListedWhileGitStillFilledIt) {
    openPushed();
    // Git runs this hook after the files are written and waits for it to end. So the worktree is
    // there and can be listed while the command that makes it is still running.
    repository.write(".git/hooks/post-checkout",
                     "#!/bin/sh\nuntil [ -e '" + repository.path(".git/go").toUtf8() + "' ]; do sleep 0.01; done\n");
    // Git skips a hook that isn't executable.
    chmod(qPrintable(repository.path(".git/hooks/post-checkout")), 0755);
    const test::Folder place;
    run(Worktrees::askNew);
    store->answerDialog(true, "side", place.path("side"));
    ASSERT_TRUE(test::waitFor([&] { return place.has("side/a"); }));
    project->following.refresh();
    ASSERT_TRUE(test::waitFor([&] { return store->projects.peek().size() == 2; }));
    // Being listed by a refresh doesn't select it; that comes when the command ends.
    EXPECT_EQ(store->selectedProject(), project);
    repository.write(".git/go", "");
    EXPECT_TRUE(test::waitFor([&] { return store->selectedProject() == store->projects.peek().last().get(); }));
    settle();
}

TEST_F(BranchActions, MakeWorktreesOfBranchesThatOnlyARemoteHas) {
    openPushed();
    const QString review = theyPush("b", "b\n", "review");
    repository.git({"fetch", "--quiet"});
    const test::Folder place;
    run(Worktrees::askNew);
    // The bare name of a branch that one remote has makes a local branch that follows it.
    store->answerDialog(true, "review", place.path("review"));
    settle();
    EXPECT_EQ(repository.git({"rev-parse", "review"}), review);
    EXPECT_EQ(repository.git({"rev-parse", "--abbrev-ref", "review@{upstream}"}), "origin/review");

    // The worktree goes first, as Git won't delete a branch that is checked out in one. With a
    // second remote on the same server, review is ambiguous, and the remote's name decides what
    // the new branch follows.
    repository.git({"worktree", "remove", place.path("review")});
    repository.git({"branch", "--quiet", "-D", "review"});
    repository.git({"remote", "add", "fork", shared.path()});
    repository.git({"fetch", "--quiet", "fork"});
    run(Worktrees::askNew);
    EXPECT_EQ(store->dialog.peek()->input->problemWith("review"), "There are several: type fork/review or origin/review");
    store->answerDialog(true, "fork/review", place.path("review"));
    settle();
    EXPECT_EQ(repository.git({"rev-parse", "--abbrev-ref", "review@{upstream}"}), "fork/review");
}

TEST_F(BranchActions, AskBeforeCommitsGoWithTheirWorktree) {
    openPushed();
    const test::Folder place;
    repository.git({"worktree", "add", "--quiet", "--detach", place.path("side")});
    // No branch holds this commit, so it would be out of reach once the worktree is gone. That is
    // why the removal asks, although no file is lost.
    repository.git({"-C", place.path("side"), "commit", "--quiet", "--allow-empty", "--message=Only there"});
    refresh(*project);
    ASSERT_TRUE(test::waitFor([&] { return store->projects.peek().size() == 2; }));
    settle();
    Worktrees::remove(*store, *store->projects.peek().last());
    settle();
    EXPECT_EQ(dialog(), "Remove worktree side and its commits?");
    EXPECT_EQ(store->dialog.peek()->items.first().title, "Only there");
    confirm();
    EXPECT_EQ(toast(), "Removed worktree side");
}

TEST_F(BranchActions, PutChangesAsideAndBringThemBack) {
    openPushed();
    // Three states of work in one go: staged, changed after staging, and not yet known to Git.
    // Undo must give back each, so the status is MM again and the index holds the staged text.
    repository.write("a", "staged\n");
    repository.git({"add", "a"});
    repository.write("a", "edited\n");
    repository.write("new", "new\n");
    run(Stashes::ask);
    EXPECT_EQ(store->dialog.peek()->option->title, "Include 1 new file");
    store->toggleDialogOption();
    confirm("half a feature");
    EXPECT_EQ(toast(), "Stashed · half a feature");
    EXPECT_EQ(repository.git({"status", "--short"}), "");
    pressToastButton();
    EXPECT_EQ(repository.git({"status", "--short"}), "MM a\n?? new");
    EXPECT_EQ(repository.git({"show", ":a"}), "staged");

    run(Stashes::ask);
    confirm();
    EXPECT_EQ(store->undoStack.size(), 1);
    run(Stashes::apply, Git::stashes(repository.location()).first(), true);
    EXPECT_TRUE(store->undoStack.isEmpty());       // the stash is gone

    repository.git({"stash", "push", "--quiet", "--include-untracked", "--message", "kept"});
    const StashEntry entry = Git::stashes(repository.location()).first();
    run(Stashes::show, entry);
    EXPECT_EQ(project->compared.shown.peek().of.changes().size(), 2);
    // Dropping also closes the comparison that shows the stash, and undo brings back an entry
    // equal to the old one.
    run(Stashes::confirmDrop, entry);
    confirm();
    EXPECT_FALSE(project->comparison.peek());
    pressToastButton();
    EXPECT_EQ(Git::stashes(repository.location()).first(), entry);

    repository.commit("Clash", "a", "clash\n");
    // Although true asks for the stash to be removed, one that clashes is kept, so its changes
    // aren't lost.
    run(Stashes::apply, entry, true);
    EXPECT_EQ(dialog(), "The stash clashes with your files");
    EXPECT_EQ(Git::stashes(repository.location()).size(), 1);
}

// The program was ended between putting changes aside and taking them back.
TEST_F(BranchActions, OfferWhatWasLeftAside) {
    repository.commit("First", "a", "1\n");
    repository.write("a", "mine\n");
    // The message has the form of one that the program writes before a checkout, so opening the
    // repository offers to take the changes back.
    repository.git({"stash", "push", "--quiet", "--message", "Qorvel: before checking out side"});
    open({}, {});
    EXPECT_TRUE(toast().endsWith(" are still put aside")) << toast().toStdString();
    pressToastButton();
    EXPECT_EQ(repository.read("a"), "mine\n");
}

}  // namespace
}  // namespace qorv
