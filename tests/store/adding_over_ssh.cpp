// Repositories on another computer, and Git actions there.

#include "store/hosts/AddingOverSSH.h"

#include "model/Project.h"
#include "platform/files/files.h"
#include "store/Viewing.h"
#include "store/branches/Checkout.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Operations.h"
#include "store/sync/Pulling.h"
#include "store/syncing_fixture.h"
#include "support/sshd.h"

#include <sys/stat.h>

namespace qorv {
namespace {

// Each test gets an SSH host whose folders lie on this machine's own disk. So the tests can
// prepare and check a repository directly with Git, while the store reaches the same path through
// the host's SSH target.
struct AddingOverSSHTest : test::SyncingTest {
    const test::Host host;

    // Clears the toast first, so that what is read afterwards comes from this call and not from an
    // earlier one.
    void add(const QString& path) const {
        store->dismissToast();
        AddingOverSSH::add(*store, {.target = host.target(), .path = path});
        settle();
    }
    QString message() const { return store->dialog.peek() ? store->dialog.peek()->message : toast(); }
    QString at(const QString& path) const { return host.target().address() + ':' + path; }
};

TEST_F(AddingOverSSHTest, TellsWhatIsThere) {
    const test::Folder place;
    repository.commit("First", "folder/a", "1\n");
    // The folder given lies inside the repository, yet its root is what is added; adding the root
    // next therefore counts as a duplicate.
    add(repository.path("folder"));
    EXPECT_EQ(toast(), "Added " + displayLocation(host.location(repository.path())));
    EXPECT_EQ(store->selectedProject()->status.peek().branch, "main");
    add(repository.path());
    EXPECT_EQ(toast(), "Already in the list");

    // The folder itself is no repository, so the search goes below it and finds clones one and two
    // levels down. Both come under one group.
    for (const char* name : {"one", "deeper/two"}) repository.git({"clone", "--quiet", repository.path(), place.path(name)});
    add(place.path());
    EXPECT_EQ(toast(), "Added 2 repositories in " + at(place.path()));
    EXPECT_EQ(store->projectGroups.peek().size(), 1);

    add("/nowhere");
    EXPECT_EQ(message(), "There is no folder " + at("/nowhere") + ".");
    const test::Folder empty;
    add(empty.path());
    EXPECT_EQ(message(), "No Git repository at " + at(empty.path()) + ".");

    // New logins are refused before the open connections are cut, so that the next add can't get
    // through on either.
    host.refuseLogins();
    host.cutConnections();
    add(repository.path());
    EXPECT_EQ(dialog(), "Could not add the repository");
    EXPECT_TRUE(store->dialog.peek()->alternateTitle->startsWith("Copy “ssh -p "))
        << store->dialog.peek()->alternateTitle->toStdString();
    host.acceptLogins();
}

TEST_F(AddingOverSSHTest, SaysThatItsGitIsTooOldForCommits) {
    repository.commit("First", "a", "1\n");
    files::makeFolders(host.home() + "/bin");
    // A login shell reads .profile, which puts the host's own bin in front of the system's
    // folders, so the script below is found as git.
    files::writeAtomic(host.home() + "/.profile", "PATH=$HOME/bin:$PATH; export PATH\n");
    // Only the exact call "git version" gets the made-up number; every other call goes on to the
    // real Git with its arguments intact. So adding succeeds and the project is listed despite the
    // warning.
    const QByteArray old = "#!/bin/sh\n[ \"$*\" = version ] && exec echo git version 2.20.1\nexec /usr/bin/git \"$@\"\n";
    files::writeAtomic(host.home() + "/bin/git", old, 0755);
    add(repository.path());
    EXPECT_EQ(store->projects.peek().size(), 1);
    EXPECT_EQ(dialog(), "Git on " + host.target().address() + " is too old for commits");
}

// The repository that was selected before has nothing to do with it.
TEST_F(AddingOverSSHTest, IsToldOfTheNewOneAlone) {
    const test::Folder place;
    repository.commit("First", "a", "1\n");
    repository.git({"clone", "--quiet", repository.path(), place.path("new")});
    add(repository.path());
    AddingOverSSH::ask(*store);
    store->answerDialog(true, host.location(place.path("new")).projectKey());
    settle();
    EXPECT_EQ(toast(), "Added " + displayLocation(host.location(place.path("new"))));
}

TEST_F(AddingOverSSHTest, SearchesBelowTheHomeFolderAndTellsWhatIsLeftOut) {
    // Hides the fixture's add: the path counts from the home folder, and nothing waits for the
    // end, which the short-lived toast about many repositories needs.
    const auto add = [&](const QString& path) {
        store->dismissToast();
        AddingOverSSH::add(*store, {.target = host.target(), .path = path, .fromHome = true});
    };
    const auto addFromHome = [&](const QString& path) {
        add(path);
        settle();
    };
    const auto make = [&](const QString& path) { repository.git({"init", "--quiet", host.home() + '/' + path}); };
    make("code/one");
    addFromHome("code");
    EXPECT_EQ(toast(), "Added 1 repository in " + host.target().address() + ":~/code");
    EXPECT_EQ(store->selectedProject()->url, host.location(host.home() + "/code/one"));

    make("code/one/nested/down");                  // comes with "one"
    addFromHome("code");
    EXPECT_EQ(toast(), "Already in the list");
    // Three levels below code is beyond the search, which found deeper/two at two levels in the
    // first test. As code/one is known already, the toast points at the rest and offers an action.
    make("code/a/b/deep");
    addFromHome("code");
    EXPECT_EQ(toast(), "There are more repositories in deeper folders");
    EXPECT_TRUE(store->toastAction.peek());
    make("deep/a/b/two");
    addFromHome("deep");
    EXPECT_EQ(toast(), "The repositories are in deeper folders than are searched");
    EXPECT_FALSE(store->dialog.peek());

    // One more than the 60 that are added in one go. An empty .git folder is enough for the search
    // to count it.
    for (int i = 0; i < 61; i++) files::makeFolders(fill("%1/many/%2/.git", host.home(), i));
    add("many");
    EXPECT_TRUE(test::waitFor([&] { return toast().startsWith("60 repositories were added · "); })) << toast().toStdString();
    settle();                                      // takes longer than the toast stays

    make("broken");
    make("broken/inside");
    // Git's failure on the outer repository must be told, even though a sound one lies inside it.
    files::writeAtomic(host.home() + "/broken/.git/config", "nonsense [");
    addFromHome("broken");
    EXPECT_TRUE(message().startsWith("Git can't open ")) << message().toStdString();
}

// It is no matter of the repository that was selected when somebody asked for it.
TEST_F(AddingOverSSHTest, SpeaksOfNoOtherRepository) {
    repository.commit("First", "a", "1\n");
    StoreTest::open(theirs);
    AddingOverSSH::ask(*store);
    const QString place = displayLocation(host.location(repository.path()));
    confirm(place);
    EXPECT_EQ(toast(), "Added " + place);
    Viewing::revealInFileManager(*store, host.location(repository.path()));
    EXPECT_EQ(toast(), "What lies on another computer can't be shown in a file manager here");
}

// What has stopped is looked up there, not in a folder of the same path here.
TEST_F(AddingOverSSHTest, ActionsWorkThereAsHere) {
    repository.commit("First", "a", "1\n");
    for (const auto* clone : {&repository, &theirs}) clone->git({"remote", "add", "origin", shared.path()});
    repository.git({"push", "--quiet", "--set-upstream", "origin", "main"});
    theirs.git({"pull", "--quiet", "origin", "main"});
    add(repository.path());
    Project& there = *store->selectedProject();
    theyPush("b");
    Pulling::pull(*store, there);
    settle();
    EXPECT_EQ(toast(), "Pulled 1 commit from origin/main");

    // Both sides now change the same file, so that the rebase has to stop.
    theyPush("a");
    repository.commit("Mine", "a", "mine\n");
    refresh(there);
    Pulling::pull(*store, there, PullStrategy::rebase);
    settle();
    EXPECT_EQ(dialog(), "The pull stopped at conflicts");
    // Resolving by hand needs the file staged, and the refresh lets the project see that before
    // the rebase goes on.
    repository.write("a", "both\n");
    repository.git({"add", "a"});
    refresh(there);
    Operations::proceed(*store, there);
    settle();
    EXPECT_EQ(toast(), "The rebase is done");
    // Mine on top of Their a shows a rebase; a merge would have added a commit of its own.
    EXPECT_EQ(repository.git({"log", "--format=%s", "-2"}), "Mine\nTheir a");

    const test::Folder place;
    // Git allows a branch in one worktree at a time, so the offer is to go to that worktree, and
    // its location must carry the same SSH target.
    repository.git({"worktree", "add", "--quiet", "-b", "side", place.path("side")});
    Checkout::checkOut(*store, there, {.name = "refs/heads/side", .shortName = "side"});
    settle();
    EXPECT_EQ(dialog(), "side is checked out in another worktree");
    confirm();
    EXPECT_EQ(store->selectedProject()->url, there.url.sshTarget()->location(place.path("side")));
}

}  // namespace
}  // namespace qorv
