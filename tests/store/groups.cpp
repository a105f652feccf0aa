// Several repositories of one folder, worked on as if they were one.

#include "model/Following.h"
#include "store/AppCommand.h"
#include "store/Groups.h"
#include "store/Stepping.h"
#include "store/changes_fixture.h"

#include "model/RowIds.h"
#include "model/Ticks.h"
#include "model/leaving_out.h"
#include "model/ViewerModel.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "store/committing/Committing.h"
#include "store/groups/GroupChanges.h"
#include "store/groups/GroupList.h"
#include "store/groups/ShownGroup.h"
#include "store/sync/Pushing.h"
#include "support/sshd.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

namespace qorv {
namespace {

// The inherited `repository` serves mainly to run git, with -C pointing at the member meant. The
// members themselves are made in `place`.
struct GroupsTest : test::ChangesTest {
    const test::Folder place;
    QString folder;                                // of the group, as it is stored
    // Plain pointers: the projects belong to the store they were attached to.
    QMap<QString, Project*> members;

    // Real repositories in one folder, each with a commit and a change of "a".
    void openGroup(const QStringList& names, const test::Host* host = nullptr) {
        // With a host the files are still written directly, and only the program goes through SSH
        // to the same folder.
        const auto locate = [&](const QString& path) { return host ? host->location(path) : Location::folder(path); };
        folder = locate(place.path()).projectKey();
        for (const QString& name : names) {
            const QString path = place.path(name);
            // The folder is made while the arguments are put together, before git is started in
            // it. The commands are split at spaces, so no value in them may contain one. Running
            // init in an existing repository does no harm, which StopTogether relies on.
            for (const QString command : {"init --quiet", "config user.name Me", "config user.email me@here"})
                repository.git(QStringList{"-C", makeFolder(path)} + command.split(' '));
            place.write(name + "/a", "1\n");
            git(name, {"add", "a"});
            git(name, {"commit", "--quiet", "--message=First"});
            place.write(name + "/a", "2\n");
            auto project = std::make_shared<Project>(locate(path));
            store->attach(project);
            project->following.refresh();
            members[name] = project.get();
        }
        // The members are attached and read before the group is made known and opened.
        store->projectGroups.set({folder});
        settle();
        Groups::openGroup(*store, folder);
        settle();
    }
    static QString makeFolder(const QString& path) {
        files::makeFolders(path);
        return path;
    }
    QString git(const QString& name, const QStringList& arguments) const {
        return repository.git(QStringList{"-C", place.path(name)} + arguments);
    }
    // Subject of the newest commit. Tests string several together to compare them in one go:
    // "BothFirstBoth" means that the second repository was left alone.
    QString last(const QString& name) const { return git(name, {"log", "-1", "--format=%s"}); }
    // Writes the one message of the group and waits until the last repository has answered.
    // Whether it worked is for the caller to check. Tests that step in during a commit call
    // Committing directly.
    void commit(const QString& message) const {
        store->group.messages.set({{folder, message}});
        Committing::commit(*store);
        EXPECT_TRUE(test::waitFor([&] { return !store->group.isCommitting.peek(); }));
        settle();
    }
    QString row(const QString& name, const QString& inner) const {
        return members[name]->id.toString(QUuid::WithoutBraces) + '|' + inner;
    }
};

TEST_F(GroupsTest, CommitWithOneMessageAndTakeItBack) {
    openGroup({"one", "three", "two"});
    // The only change of "two" is unticked, so the commit has nothing to do there.
    members["two"]->ticks.setIncluded(false, {members["two"]->allChanges().first()});
    // Unsaved text in a single repository holds back the commit in the others too.
    auto unsaved = keepUnsaved(*store, members["one"]->url, "a");
    commit("Both");
    EXPECT_EQ(toast(), "Your latest changes to a are not saved yet");
    unsaved.reset();
    Pushing::commitAndPush(*store);
    EXPECT_EQ(toast(), "The repositories of a group are pushed one by one");
    // Both refusals came before anything was committed.
    EXPECT_EQ(last("one") + last("three"), "FirstFirst");

    commit("Both");
    EXPECT_EQ(toast(), "Committed 2 files to 2 repositories");
    EXPECT_EQ(last("one") + last("two") + last("three"), "BothFirstBoth");
    EXPECT_EQ(store->group.messages.peek().value(folder), "");

    // This commit comes from outside. Undoing must not take it away, so "one" keeps everything and
    // only "three" goes back to "First".
    git("one", {"commit", "--quiet", "--allow-empty", "--message=On top"});
    pressToastButton();
    EXPECT_TRUE(test::waitFor([&] { return toast().startsWith("Commit undone"); }));
    EXPECT_EQ(last("one") + last("three"), "On topFirst");
    // The message is offered again, although one of the two commits stayed.
    EXPECT_EQ(store->group.messages.peek().value(folder), "Both");
}

// The menu means what the list shows: all repositories.
TEST_F(GroupsTest, AreWhatTheGitMenuIsAbout) {
    openGroup({"one", "two"});
    commit("Both");
    const auto choose = [&](const char* command) { buildCommand(command, *store)->action(); };
    for (auto command : {"git.pull", "git.fetch", "git.push", "git.stash", "git.newBranch", "git.continue"}) {
        // The same toast is expected each time, so the previous one has to go first.
        store->dismissToast();
        choose(command);
        EXPECT_TRUE(toast().startsWith("Select a single repository first")) << command;
    }
    // Unlike the commands above, undoing works on the whole group, as a commit does.
    choose("git.undoCommit");
    EXPECT_TRUE(test::waitFor([&] { return toast().startsWith("2 commits undone"); })) << toast().toStdString();
    EXPECT_EQ(last("one") + last("two"), "FirstFirst");
    // The "First" commits are still there but were made by git itself, and only those made by the
    // program can be taken back.
    choose("git.undoCommit");
    EXPECT_EQ(toast(), "No commit made here to undo");
}

// Each says what is the matter with it, and the others go on.
TEST_F(GroupsTest, CommitWhatCanBeCommitted) {
    openGroup({"free", "hook", "merging"});
    place.write("hook/.git/hooks/pre-commit", "#!/bin/sh\necho 'no tabs' >&2; exit 1\n");
    chmod(pathToBytes(place.path("hook/.git/hooks/pre-commit")), 0755);
    // The change is stashed so that switching is free of it. Each side then gets a commit of its
    // own, or the merge would be a mere fast-forward, and --no-commit leaves it in progress.
    git("merging", {"stash"});
    git("merging", {"switch", "--quiet", "-c", "side"});
    git("merging", {"commit", "--quiet", "--allow-empty", "--message=Theirs"});
    git("merging", {"switch", "--quiet", "-"});
    git("merging", {"commit", "--quiet", "--allow-empty", "--message=Ours"});
    git("merging", {"merge", "--quiet", "--no-commit", "side"});
    // Gives the repository a change again, so that the merge is what stands in the way and not a
    // lack of files.
    place.write("merging/a", "2\n");
    git("merging", {"add", "a"});
    refresh(*members["merging"]);
    commit("Try");
    EXPECT_TRUE(toast().startsWith("Committed 1 file to free · "));
    ASSERT_EQ(dialog(), "Commit failed in 2 repositories");
    const QString reasons = store->dialog.peek()->output.value_or(QString());
    // Each reason stands under the name of its repository, with two empty lines before the next.
    EXPECT_TRUE(reasons.startsWith("hook\n\nno tabs\n\n\nmerging\n\nA merge is in progress")) << reasons.toStdString();
    // As long as one repository has not committed, the message stays for another try.
    EXPECT_EQ(store->group.messages.peek().value(folder), "Try");
    EXPECT_EQ(last("merging"), "Ours");
}

// What was left out of one commit does not come into it by trying again for another repository.
TEST_F(GroupsTest, LeaveOutTheSameWhenTheyTryAgain) {
    openGroup({"free", "hook"});
    const QString hook = place.path("hook/.git/hooks/pre-commit");
    place.write("hook/.git/hooks/pre-commit", "#!/bin/sh\nexit 1\n");
    chmod(pathToBytes(hook), 0755);
    place.write("free/a", "one\npassword\n");
    refresh(*members["free"]);
    // Lines count from zero, so 1 is "password". The first try commits "one" alone and leaves the
    // password as a change in "free".
    test::leaveOut({{false, 1, "password"}}, "a", *members["free"]);
    commit("Try");
    EXPECT_EQ(dialog(), "Commit failed in hook");
    store->answerDialog(true);
    files::removeItem(hook);
    commit("Try");
    EXPECT_EQ(last("hook"), "Try");
    // The second try was for "hook" only. Had the rest of "free" been ticked again in between, the
    // password would now be committed.
    EXPECT_EQ(git("free", {"show", "HEAD:a"}), "one");
}

// The program may end before the last one has answered, and its user tries again after the next start.
TEST_F(GroupsTest, LeaveOutTheSameUntilAllHaveAnswered) {
    openGroup({"free", "hook"});
    // The hook tells by "begun" that it runs and then waits for "go", which lets the test look
    // around in the middle of the commit.
    place.write("hook/.git/hooks/pre-commit", "#!/bin/sh\ntouch begun; until [ -e go ]; do sleep 0.02; done\n");
    chmod(pathToBytes(place.path("hook/.git/hooks/pre-commit")), 0755);
    place.write("free/a", "one\npassword\n");
    refresh(*members["free"]);
    test::leaveOut({{false, 1, "password"}}, "a", *members["free"]);
    store->group.messages.set({{folder, "Try"}});
    Committing::commit(*store);
    ASSERT_TRUE(test::waitFor([&] { return files::info(place.path("hook/begun")).has_value(); }));
    // "free" has finished and is read again while "hook" still runs. The line left out must
    // already be unticked, since a program ending now would not get to it later.
    members["free"]->following.refresh();
    EXPECT_TRUE(test::waitFor([&] { return members["free"]->ticks.includedChanges().isEmpty(); }));
    place.write("hook/go", "");
    EXPECT_TRUE(test::waitFor([&] { return !store->group.isCommitting.peek(); }));
    settle();
    // With each repository committed there is no second try to guard against, and the remaining
    // change is ticked again like a new one.
    EXPECT_EQ(members["free"]->ticks.includedChanges().size(), 1);
}

// Also when the others take longer, whose end is told as well.
TEST_F(GroupsTest, TellOfHooksThatCommitMore) {
    openGroup({"adds", "slow"});
    // The hook stages the whole file, including the line left out, so the commit holds more than
    // was chosen.
    place.write("adds/.git/hooks/pre-commit", "#!/bin/sh\ngit add a\n");
    place.write("slow/.git/hooks/pre-commit", "#!/bin/sh\nsleep 1\n");
    for (const QString name : {"adds", "slow"}) chmod(pathToBytes(place.path(name + "/.git/hooks/pre-commit")), 0755);
    place.write("adds/a", "one\npassword\n");
    refresh(*members["adds"]);
    test::leaveOut({{false, 1, "password"}}, "a", *members["adds"]);
    commit("One line");
    // "slow" finishes a second later, and its success may be told first, so the message about the
    // hook is waited for.
    EXPECT_TRUE(test::waitFor([&] { return toast() == "A hook has also committed what you had left out of a"; }))
        << toast().toStdString();
}

// Repositories are committed side by side, but not the worktrees of one. Those after it are not begun, and the message stays.
TEST_F(GroupsTest, StopTogether) {
    // A worktree needs a commit to start from, so this repository gets one before openGroup fills
    // it.
    repository.git({"init", "--quiet", place.path("hangs")});
    git("hangs", {"commit", "--quiet", "--allow-empty", "--message=Begin"});
    git("hangs", {"worktree", "add", "--quiet", place.path("later")});
    openGroup({"first", "hangs", "later", "waits"});
    place.write("hangs/.git/hooks/pre-commit", "#!/usr/bin/perl\nopen F, '>begun'; sleep 60;\n");
    chmod(pathToBytes(place.path("hangs/.git/hooks/pre-commit")), 0755);
    store->group.messages.set({{folder, "Try"}});
    // Holding the work of "waits" keeps its commit from starting until the test lets go.
    auto otherWork = RepositoryWork::tryEnter({members["waits"]->url});
    ASSERT_TRUE(otherWork);
    Committing::commit(*store);
    // The state to stop in: "first" is done and "hangs" is in the middle of its hook, with "later"
    // behind it as a worktree of the same repository.
    ASSERT_TRUE(test::waitFor([&] { return files::info(place.path("hangs/begun")).has_value() && last("first") == "Try"; }));
    for (Project* project : members) project->work->stopCommit();
    // Released only after the stop. The other way round, "waits" could commit before it heard of
    // it.
    otherWork.reset();
    EXPECT_TRUE(test::waitFor([&] { return !store->group.isCommitting.peek(); }));
    EXPECT_TRUE(toast().startsWith("Committed 1 file to first · "));
    // Being stopped is the user's wish and not reported as a failure.
    EXPECT_EQ(dialog(), "");
    EXPECT_EQ(last("first") + last("hangs") + last("later") + last("waits"), "TryFirstFirstFirst");
    EXPECT_EQ(store->group.messages.peek().value(folder), "Try");
}

TEST_F(GroupsTest, WorkOnHostsToo) {
    const test::Host host;
    openGroup({"one", "two"}, &host);
    commit("Far away");
    EXPECT_EQ(toast(), "Committed 2 files to 2 repositories");
    EXPECT_EQ(last("one") + last("two"), "Far awayFar away");
    host.cutConnections();
    host.refuseLogins();
    // The change is made after the host has gone, so the refresh cannot see it and finds only that
    // the host does not answer.
    place.write("one/a", "3\n");
    refresh(*members["one"]);
    GroupList list(*store, folder);
    ASSERT_EQ(list.listed().rows.size(), 1);       // it cannot be read, and says so
    EXPECT_FALSE(std::get<ChangeRow::Repository>(list.listed().rows[0].kind).branch->isEmpty());
}

TEST_F(GroupsTest, StepAcrossRepositories) {
    openGroup({"one", "two"});
    const QString first = row("one", "f:a"), second = row("two", "f:a");
    EXPECT_EQ(store->group.selection.peek(), first);
    // "two" is folded, so the next file is hidden. The step has to unfold it, not pass it over.
    store->group.folded.set({RowIds::repository(members["two"]->id)});
    EXPECT_TRUE(Stepping::stepFile(*store, 1));
    settle();
    EXPECT_EQ(store->group.selection.peek(), second);
    // The selected project moves along with the row, while the group stays the one being worked
    // on.
    EXPECT_EQ(store->selectedProject(), members["two"]);
    EXPECT_TRUE(store->group.folded.peek().isEmpty());
    // There is no file after the last one, and the step does not start over at the first.
    EXPECT_FALSE(Stepping::stepFile(*store, 1));
    EXPECT_TRUE(Groups::activeGroup(*store));
}

TEST_F(GroupsTest, ListTickAndRollBackTogether) {
    openGroup({"one", "two"});
    place.write("two/new", "new\n");
    refresh(*members["two"]);
    GroupList list(*store, folder);
    QStringList ids;
    // Cuts an id down to the kind of its row: of "…|f:a" the part after the bar is "f:a", and
    // before the colon "f".
    for (const ChangeRow& listed : list.listed().rows) ids.append(listed.id.section('|', -1).section(':', 0, 0));
    EXPECT_EQ(ids, QStringList({"r", "f", "r", "f", "g", "f"}));
    // Only files count: a in both repositories and the new one.
    EXPECT_EQ(list.listed().count(), 3);
    EXPECT_EQ(list.shown->inclusion(list.listed().rows[0]), Inclusion::on);
    // In "two" the changed file is ticked and the new one is not.
    EXPECT_EQ(list.shown->inclusion(list.listed().rows[2]), Inclusion::mixed);
    Groups::toggleInclusion(Groups::changesOf({list.listed().rows[0].id}, *store), *store);
    EXPECT_EQ(list.shown->inclusion(list.listed().rows[0]), Inclusion::off);

    // The two repository rows stand for three files, but the new one has no earlier state to
    // return to, so the question speaks of two.
    store->group.selectedIDs.set({list.listed().rows[0].id, list.listed().rows[2].id});
    store->group.selection.set(list.listed().rows[2].id);
    Groups::confirmRollBack(Groups::selectedChanges(*store), *store);
    EXPECT_EQ(dialog(), "Roll back 2 files in 2 repositories?");
    store->answerDialog(true);
    // The choice moves to one repository while the rollback is still running. It must go on for
    // both, and the toast must still speak of both.
    store->selectedProjectID.set(members["two"]->id);      // a click on its file
    settle();
    EXPECT_EQ(toast(), "Rolled back 2 files in 2 repositories");
    EXPECT_EQ(place.read("one/a") + place.read("two/a"), "1\n1\n");
    undo();
    EXPECT_EQ(place.read("one/a") + place.read("two/a"), "2\n2\n");
    // "one" has a changed file but no new one, so there is nothing to ask and a toast says what to
    // select.
    Groups::confirmDeleteNewFiles(Groups::changesOf({list.listed().rows[0].id}, *store), *store);
    EXPECT_EQ(toast(), "Select new files to delete");
}

}  // namespace
}  // namespace qorv
