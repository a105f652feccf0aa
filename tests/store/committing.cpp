/*
 * Checks committing from the user's choice to what Git holds afterwards, with real repositories in
 * folders. A test opens a project with changes, ticks, stages or types something, and commits;
 * then it compares the commit, the index and the files with what the toast, the dialog and the
 * message box say. Much of this runs in the background, so settle() or waitFor() stands before
 * checks that need its result, and is left out on purpose where a commit has to do the waiting.
 * CommitsOnAHost reaches the same kind of repository through a host, while the test goes on
 * reading the folder directly.
 */
#include "committing_fixture.h"

#include "canvas/CodeScrollContainer.h"
#include "markdown/PastedPictures.h"
#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/leaving_out.h"
#include "platform/files/files.h"
#include "store/ChangeTargets.h"
#include "store/Staging.h"
#include "store/Undo.h"
#include "store/Viewing.h"
#include "store/WiderSettings.h"
#include "store/committing/Amending.h"
#include "support/sshd.h"

using namespace qorv;
using namespace qorv::test;

// The app sees the repository only as `there`, through the host, while `repository` works on the
// same folder directly and can play another program.
struct CommitsOnAHost : Commits {
    void openThere() {
        there = std::make_shared<Project>(host.location(repository.path()));
        store->attach(there);
        Viewing::select(*store, *there);
        // Loaded isn't enough: a refresh that still runs could change the list during the test.
        ASSERT_TRUE(waitFor([&] { return there->hasLoaded.peek() && !there->isRefreshing.peek(); }));
    }
    // Types in the shown file and commits at once.
    void typeAndCommit(const std::function<void()>& inBetween = {}) {
        // The viewer needs a container before it makes an editor. This one lives only as long as
        // the function, which therefore waits for the end of the commit.
        CodeScrollContainer container;
        container.resize(800, 600);
        store->viewer->attach(container);
        Viewing::openFile(*store, "a", *there);
        ASSERT_TRUE(waitFor([&] { return store->viewer->editor != nullptr; }));
        EditorSession& editor = *store->viewer->editor;
        // Start and end are the same position, so this inserts at the very beginning and replaces
        // nothing: "1" becomes "typed 1".
        editor.change(0, [&] { return QList{editor.edit({{0, 0}, {0, 0}, "typed "}, EditorSession::Kind::typing, {})}; });
        // Runs after the typing and before the commit, so a test can change the file beneath the
        // typed text.
        if (inBetween) inBetween();
        there->commitMessage.set("Typed");
        Committing::commit(*store);
        // Success and refusal both show a toast, so this ends either way.
        ASSERT_TRUE(waitFor([&] { return !toast().isEmpty() && !there->work->isCommitting.peek(); }));
    }

    const Host host;
    std::shared_ptr<Project> there;
};

TEST_F(Commits, TakesExactlyWhatIsIncluded) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}, {"new", "new\n"}});
    // Changed files are ticked from the start and new ones are not, so both choices here go
    // against the default.
    project->ticks.setIncluded(false, {change("b")});
    project->ticks.setIncluded(true, {change("new")});
    settle();
    commit("Some of it");
    EXPECT_EQ(committed(), "Some of it a new");
    EXPECT_EQ(repository.git({"status", "--porcelain"}), " M b");
    EXPECT_TRUE(toast().startsWith("Committed 2 files · ")) << toast().toStdString();
    // Only a commit that was made empties the box.
    EXPECT_EQ(project->commitMessage.peek(), "");

    // From here on the index decides, not the ticks. The file is staged with 3 and then goes on to
    // 4, and the commit must hold 3.
    WiderSettings::setUsesStagingArea(*store, true);
    repository.write("a", "3\n");
    refresh(*project);
    Staging::stageFiles(*store, {{project, {change("a")}}}, true);
    settle();
    repository.write("a", "4\n");
    refresh(*project);
    commit("What is staged");
    EXPECT_EQ(committed(), "What is staged a");
    EXPECT_EQ(text("a"), "3");
}

// A worker ticks thousands of files; whoever is faster must not commit what was ticked before.
TEST_F(Commits, WaitsForTheTicksOfThousandsOfFiles) {
    QMap<QString, QByteArray> before, after;
    for (int i = 0; i < 1100; i++) {
        before[QString::number(i)] = "1\n";
        after[QString::number(i)] = "two\n";
    }
    open(before, after);
    // Neither this commit nor the next is preceded by settle(), so it must wait by itself until
    // the ticks have reached the index.
    project->ticks.setIncluded(false, project->allChanges());
    project->ticks.setIncluded(true, {change("7")});
    commit("One");
    EXPECT_EQ(committed(), "One 7");
    project->ticks.setIncluded(true, project->allChanges());
    commit("The others");
    // Nothing is left, so the second commit took all the other 1099 files.
    EXPECT_EQ(repository.git({"status", "--porcelain"}), "");
}

// The list shows none of it yet: a document that was typed in, its new picture, and what another program has changed. Nobody has
// seen the latter.
TEST_F(Commits, TakesWhatWasTypedAMomentAgo) {
    CodeScrollContainer container;
    container.resize(800, 600);
    open({{"a.md", "1\n"}, {"listed", "1\n"}, {"theirs", "1\n"}}, {{"listed", "2\n"}});
    store->viewer->attach(container);
    Viewing::openFile(*store, "a.md", *project);
    ASSERT_TRUE(waitFor([&] { return store->viewer->editor != nullptr; }));
    // The status is read to its end before the files below are written, so the list can't know of
    // them yet.
    settle();
    repository.write("theirs", "2\n");
    repository.write("x.png", "picture");
    // Tells that the picture was placed in a.md. It is a new file, which a commit wouldn't take by
    // itself. The list is shared, so the test empties it afterwards.
    placedPictures() = {{project->url, "a.md", "x.png"}};
    EditorSession& editor = *store->viewer->editor;
    editor.change(0, [&] { return QList{editor.edit({{0, 0}, {0, 0}, "![x](x.png) "}, EditorSession::Kind::typing, {})}; });
    commit("Typed");
    placedPictures().clear();
    EXPECT_EQ(committed(), "Typed a.md listed x.png");
    EXPECT_EQ(text("a.md"), "![x](x.png) 1");
    // The file changed by the other program is still there as a change. By the next commit the
    // list has shown it, so that one takes it.
    EXPECT_EQ(repository.git({"status", "--porcelain"}), " M theirs");
    commit("Theirs");
    EXPECT_EQ(committed(), "Theirs theirs");
}

// A script has them for a moment. Without them the commit would hold less than is seen, and Git would not bring them back over
// what was typed since.
TEST_F(Commits, WaitForChangesThatAreStashed) {
    CodeScrollContainer container;
    container.resize(800, 600);
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    store->viewer->attach(container);
    Viewing::openFile(*store, "a", *project);
    ASSERT_TRUE(waitFor([&] { return store->viewer->editor != nullptr; }));
    const auto type = [&](const QString& text) {
        EditorSession& editor = *store->viewer->editor;
        editor.change(0, [&] { return QList{editor.edit({{0, 0}, {0, 0}, text}, EditorSession::Kind::typing, {})}; });
    };
    type("before ");
    // "before " has to be on disk, so that the stash takes it along, while "since " is typed later
    // and exists only in the editor.
    store->viewer->typed->save();
    ASSERT_TRUE(waitFor([&] { return !store->viewer->typed->isDirty.peek() && !store->viewer->typed->isOnItsWay(); }));
    repository.git({"stash"});
    type("since ");
    refresh(*project);
    Committing::revealChanges(*store);             // which looks whether there is anything to commit
    project->commitMessage.set("Whole");
    Committing::commit(*store);
    // Half a second later the commit must still be waiting, since what was to be committed lies in
    // the stash.
    EXPECT_FALSE(waitFor([&] { return !project->work->isCommitting.peek(); }, std::chrono::milliseconds(500)));
    repository.git({"stash", "pop"});              // fails the test unless Git succeeds
    settle();
    EXPECT_EQ(committed(), "Whole a b");
    // Both were typed at the very beginning, so the later text stands first: "2", "before 2",
    // "since before 2".
    EXPECT_EQ(text("a"), "since before 2");
}

// The status does not show yet what was staged, and the one being read will not show it either.
TEST_F(Commits, TakesWhatWasStagedAMomentAgo) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}}, true);
    // Starts to read the status before the file is staged, so the commit can't rely on what this
    // reading brings.
    project->following.refresh();
    Staging::stageFiles(*store, {{project, {change("a")}}}, true);
    commit("At once");
    EXPECT_EQ(committed(), "At once a");
    commit("Nothing");
    EXPECT_EQ(toast(), "Stage the files to commit first");
}

// The key says what does it. The undo of a tick would take the new file out of Git again, and the next commit would delete it.
TEST_F(Commits, IsNotUndoneByTheKeyForFiles) {
    open({{"a", "1\n"}}, {{"new", "new\n"}});
    // A tick on a new file adds it to the index and can be undone by itself. That older step is
    // what the undo key must not reach after the commit.
    project->ticks.setIncluded(true, {change("new")});
    settle();
    commit("New");
    for (int time = 0; time < 2; time++) {         // also when the message has gone that tells of the commit
        undo();
        EXPECT_EQ(toast(), "“Undo Last Commit” takes the commit back");
        // Nothing has changed, neither the index nor the files: the key only tells what to use
        // instead.
        EXPECT_EQ(repository.git({"status", "--porcelain"}), "");
        EXPECT_EQ(committed(), "New new");
        if (time == 0) store->dismissToast();
    }
    // The button takes back the commit but not the tick, so the file is staged as a new one again.
    pressToastButton();
    EXPECT_EQ(repository.git({"status", "--porcelain"}), "A  new");
    store->dismissToast();
    undo();
    // The tick that was committed has left the undo stack and doesn't come back with the file.
    EXPECT_EQ(toast(), "Nothing to undo");
}

TEST_F(Commits, LeavesOutPickedLines) {
    open({{"a", "1\n2\n3\n4\n5\n"}}, {{"a", "one\n2\n3\n4\nfive\n"}});
    // A changed line consists of an old and a new one, marked true and false, with lines counted
    // from 0. Both are left out, so the fifth line stays "5" in the commit.
    test::leaveOut({{true, 4, "5"}, {false, 4, "five"}}, "a", *project);
    commit("The first line");
    EXPECT_EQ(text("a"), "one\n2\n3\n4\n5");
    EXPECT_TRUE(toast().startsWith("Committed 1 file, 1 in part · ")) << toast().toStdString();
    // The left out lines count for one commit. The rest of the file is ticked whole for the next.
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::on);
}

TEST_F(Commits, RefusesWithAReason) {
    open({}, {{"a", "1\n"}});
    // A message of blanks counts as none, and that is checked before the ticks: nothing is ticked
    // here either.
    commit("  \n");
    EXPECT_EQ(toast(), "Write a commit message first");
    commit("First");
    EXPECT_EQ(toast(), "Tick the files to commit");
    project->ticks.setIncluded(true, {change("a")});
    settle();
    commit("First");                               // of a repository without any
    EXPECT_EQ(committed(), "First a");
    repository.makeConflict();
    refresh(*project);
    commit("Merge");
    EXPECT_EQ(toast(), "Resolve the conflicts first");
}

// As when its host is away. There may well be changes.
TEST_F(Commits, SaysThatTheRepositoryCannotBeRead) {
    open({}, {{"a", "1\n"}});
    // Git doesn't recognise a repository whose HEAD is empty. The commit must give that as the
    // reason, not that there is nothing to commit.
    repository.write(".git/HEAD", "");
    refresh(*project);
    commit("First");
    EXPECT_EQ(toast(), "Could not read repository");
}

TEST_F(Commits, KeepsEverythingWhenAHookRefuses) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    project->ticks.setIncluded(false, {change("b")});
    addHook("pre-commit", "echo 'no tabs, please' >&2; exit 1\n");
    commit("Try");
    EXPECT_EQ(dialog(), "Commit failed");
    EXPECT_TRUE(store->dialog.peek()->output.value_or("").contains("no tabs, please"));
    // After a refusal the user can go on where he was: the message and the missing tick are kept,
    // and no commit was made.
    EXPECT_EQ(project->commitMessage.peek(), "Try");
    EXPECT_FALSE(project->ticks.isIncluded(change("b")));
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "1");
}

TEST_F(Commits, AskWhoMakesThem) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    const Folder home;
    // Git takes its global settings from the file named here, so the test's own file replaces it
    // until the old value is set again at the end.
    const QByteArray usual = qgetenv("GIT_CONFIG_GLOBAL");
    // With this setting Git doesn't make up an address from the names of user and computer, but
    // refuses to commit.
    home.write("config", "[user]\n\tuseConfigOnly = true\n");
    qputenv("GIT_CONFIG_GLOBAL", home.path("config").toUtf8());
    commit("Second");
    EXPECT_EQ(dialog(), "Who are you?");
    store->answerDialog(true, " . ", "grace@example.org");         // Git would refuse this name
    // The dialog stays instead of letting the commit fail on the name.
    EXPECT_EQ(dialog(), "Who are you?");
    store->answerDialog(true, "Grace Example", "grace@example.org");
    EXPECT_TRUE(waitFor([&] { return toast().startsWith("Committed 1 file"); }));
    settle();
    EXPECT_EQ(repository.git({"log", "-1", "--format=%an %ae %s"}), "Grace Example grace@example.org Second");

    // A general address would override those that the user has for some folders.
    home.write("config", "[includeIf \"gitdir:/company/\"]\n\tpath = work\n[user]\n\tuseConfigOnly = true\n");
    repository.write("a", "3\n");
    refresh(*project);
    commit("Third");
    // The file was written anew without the name from before, so the question comes again.
    store->answerDialog(true, "Grace Example", "grace@home.example");
    EXPECT_TRUE(waitFor([&] { return repository.git({"log", "-1", "--format=%ae %s"}) == "grace@home.example Third"; }));
    settle();
    // The commit has the address, but the global file must not.
    EXPECT_FALSE(home.read("config").contains("grace"));
    qputenv("GIT_CONFIG_GLOBAL", usual);
}

TEST_F(Commits, WaitForTextThatCouldNotBeSaved) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}});
    // As long as this is held, a counts as having text that isn't saved.
    auto unsaved = keepUnsaved(*store, project->url, "a");
    commit("Second");
    EXPECT_EQ(toast(), "Your latest changes to a are not saved yet");
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "1");
    // Takes the tick from a, so that only b is to be committed and the unsaved text no longer
    // matters.
    project->ticks.setIncluded(false, {project->status.peek().changes.first()});
    commit("Second");                              // the others need not wait
    EXPECT_EQ(repository.git({"show", "--format=", "--name-only"}), "b");
    project->ticks.setIncluded(true, project->status.peek().changes);
    unsaved.reset();
    commit("Third");
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "3");
}

// Else the next commit would take this one back.
TEST_F(Commits, BringsTheIndexUpToDateOnceItIsFree) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    // Puts a folder in the place of the lock while the commit is being made. The commit itself
    // succeeds, but the index can't be written after it.
    addHook("commit-msg", "rm .git/index.lock; mkdir .git/index.lock\n");
    project->ticks.setIncluded(true, {change("a")});
    test::leaveOut({{true, 0, "1"}}, "a", *project);          // so that the commit is made from an index of its own
    commit("Locked");
    ASSERT_EQ(dialog(), "The commit was made, but the index is locked");
    repository.remove(".git/index.lock");
    // Confirming the dialog tries again, now that the lock is gone. An empty result means that the
    // index agrees with the new commit.
    store->answerDialog(true);
    settle();
    EXPECT_EQ(staged(), "");
}

// While a slow hook runs nobody else touches the index, the user can type the next message, and work in
// other repositories goes on.
TEST_F(Commits, HasTheRepositoryToItself) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}}, true);
    // Waits for the file "go", but also ends when the repository is deleted, so that it doesn't
    // outlive a test that fails.
    addHook("pre-commit", "touch .git/waiting; while [ -d .git -a ! -e .git/go ]; do sleep 0.05; done\n");
    Staging::stageFiles(*store, {{project, {change("a")}}}, true);
    settle();
    project->commitMessage.set("Slow");
    Committing::commit(*store);
    ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")); }));
    // Staging now could get into the commit that is being made, so it is refused with a message.
    Staging::stageFiles(*store, {{project, {change("b")}}}, true);
    EXPECT_EQ(toast(), "Wait until the commit is made");
    Undo::undo(*store);
    // A second commit while the first still runs must do nothing, and neither may the undo before
    // it. The count of 2 below proves it.
    Committing::commit(*store);
    project->commitMessage.set("Slow\nNext");       // typed on behind the one that is being committed

    const Repository other;
    other.write("new", "1\n");
    auto& elsewhere = StoreTest::open(other);
    elsewhere.ticks.setIncluded(true, elsewhere.allChanges());
    // The other repository stages its file while the hook still holds up this one, so the wait
    // doesn't block the whole app.
    EXPECT_TRUE(waitFor([&] { return other.git({"diff", "--cached", "--name-only"}) == "new"; }));

    repository.write(".git/go", "");
    settle();
    EXPECT_EQ(committed(), "Slow a");
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "2");
    // The committed text is cut from the start of the box and what was typed after it stays.
    EXPECT_EQ(project->commitMessage.peek(), "Next");
    ASSERT_EQ(store->undoStack.size(), 1);         // what is committed can no longer be unstaged
    EXPECT_EQ(store->undoStack.first().summary, "Staged new");
}

TEST_F(Commits, IsTakenBackInItsOwnRepository) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    const Repository other;
    other.commit("First", "x", "1\n");
    commit("Mine");
    const QString theirs = other.head();
    // Opening the other project selects it, and now it has a commit to undo as well. The button
    // must still act on the project whose commit the toast tells of.
    StoreTest::open(other).lastCommit.set(WorkingTree::CommitResult{.hash = theirs});
    settle();
    pressToastButton();
    EXPECT_EQ(other.head(), theirs);
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "1");
    EXPECT_EQ(project->commitMessage.peek(), "Mine");
    // The change isn't lost, it is staged as before the commit.
    EXPECT_EQ(staged(), "a");

    Viewing::select(*store, *project);
    commit("Again");
    // The second press comes before the first has finished, and must neither take back one more
    // commit nor raise a dialog.
    for (int press = 0; press < 2; press++) Committing::undoLast(*store);
    settle();
    EXPECT_EQ(dialog(), "");
    Committing::undoLast(*store);
    // "First" is still there, but it wasn't made in the app.
    EXPECT_EQ(toast(), "No commit made here to undo");
}

// ---------------------------------------------------------------------------------------------------- Amending

TEST_F(Commits, AmendsTheCommitWhoseMessageWasShown) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    project->commitMessage.set("Draft");
    const auto amend = [&](bool on) {
        Amending::setAmend(*store, on);
        settle();
    };
    amend(true);
    EXPECT_EQ(project->commitMessage.peek(), "First");
    amend(false);
    EXPECT_EQ(project->commitMessage.peek(), "Draft");

    amend(true);
    // Another program commits behind the app's back, so the newest commit is no longer the one
    // whose message was shown.
    repository.git({"commit", "--quiet", "--allow-empty", "--message", "From a terminal"});
    const QString theirs = repository.head();
    commit("Better");
    // Nothing was amended, since "Better" was meant for another commit. The box goes on amending,
    // now with the message of the newer one.
    EXPECT_EQ(repository.head(), theirs);
    EXPECT_TRUE(toast().startsWith("There is a newer commit")) << toast().toStdString();
    EXPECT_TRUE(project->messageBox.amends());
    EXPECT_EQ(project->commitMessage.peek(), "From a terminal");

    commit("From the box");
    EXPECT_EQ(committed(), "From the box a");
    // Amending replaces a commit, so there are still two: the first one and the one from the box.
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "2");
    EXPECT_FALSE(project->messageBox.amends());
    pressToastButton();
    // The very same commit is back, with its old hash, not a copy with the same contents.
    EXPECT_EQ(repository.head(), theirs);
    EXPECT_EQ(toast(), fill("Amend undone · %1 is back; what it added is staged", theirs.left(7)));

    project->ticks.setIncluded(false, {change("a")});
    settle();
    // Without ticked files only the message is amended. Undoing it leaves nothing staged, so the
    // toast says something else.
    commit("Other words alone");
    EXPECT_EQ(committed(), "Other words alone");
    pressToastButton();
    EXPECT_EQ(toast(), fill("Amend undone · %1 is back with its message", theirs.left(7)));
}

// Git takes a moment, and somebody writes meanwhile.
TEST_F(Commits, KeepsWhatIsWrittenSinceItWasAskedToAmend) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    project->commitMessage.set("Draft");
    Amending::setAmend(*store, true);
    // Written before the old message has arrived, so that message must not replace it when it
    // does.
    project->commitMessage.set("Draft, no: First, better");
    settle();
    EXPECT_TRUE(project->messageBox.amends());
    EXPECT_EQ(project->commitMessage.peek(), "Draft, no: First, better");
    Amending::setAmend(*store, false);
    // The draft is what stood in the box when amending was asked for, not what was written after.
    EXPECT_EQ(project->commitMessage.peek(), "Draft");
}

TEST_F(Commits, AmendsForWhoeverCommitsAtOnce) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    Amending::setAmend(*store, true);
    // The old message hasn't come yet. The commit has to wait for it, else it would have no
    // message or make a second commit.
    Committing::commit(*store);
    ASSERT_TRUE(waitFor([&] { return project->lastCommit.peek().has_value(); }));
    settle();
    EXPECT_EQ(committed(), "First a");
    EXPECT_EQ(repository.git({"rev-list", "--count", "HEAD"}), "1");
}

// Whatever ends the amending, the draft for the next commit comes back, and what was made of the old
// message is there at the next tick.
TEST_F(Commits, KeepsEachMessageWhereItBelongs) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    const auto amend = [&](bool on) {
        Amending::setAmend(*store, on);
        settle();
        return project->commitMessage.peek();
    };
    project->commitMessage.set("Draft");
    EXPECT_EQ(amend(true), "First");
    project->commitMessage.set("First, reworded");
    EXPECT_EQ(amend(false), "Draft");
    // The reworded text is kept apart from the draft, so switching back and forth loses neither.
    EXPECT_EQ(amend(true), "First, reworded");

    commit("First, better");
    // The amended message has been used up, so the box returns to the draft.
    EXPECT_EQ(project->commitMessage.peek(), "Draft");
    pressToastButton();
    // Undoing an amend also brings back the state of the box before it: amending, with the better
    // message.
    EXPECT_TRUE(project->messageBox.amends());
    EXPECT_EQ(project->commitMessage.peek(), "First, better");
    EXPECT_EQ(amend(false), "Draft");

    commit("Second");
    amend(true);
    Committing::undoLast(*store);
    settle();
    // The commit that was to be amended no longer exists. Its message stays in the box, as after
    // any commit taken back.
    EXPECT_FALSE(project->messageBox.amends());
    EXPECT_EQ(project->commitMessage.peek(), "Second");

    project->commitMessage.set("Draft");
    amend(true);
    // Only the date changes, but that gives the commit another hash. The amending must follow it
    // to the new one instead of ending.
    repository.git({"commit", "--quiet", "--amend", "--no-edit", "--date=2000-01-01T00:00:00"});
    refresh(*project);
    EXPECT_EQ(project->messageBox.purpose.peek()->hash, repository.head());    // the same work
    // A new commit from elsewhere ends the amending. If the user is just writing, his words stay
    // and the draft follows below them; otherwise the draft alone comes back.
    for (const bool isBeingWritten : {false, true}) {
        amend(true);
        project->commitMessage.set("Reworded");
        project->messageBox.isBeingWritten.set(isBeingWritten);
        repository.git({"commit", "--quiet", "--allow-empty", isBeingWritten ? "--message=Again" : "--message=Elsewhere"});
        refresh(*project);
        EXPECT_FALSE(project->messageBox.amends());
        EXPECT_EQ(project->commitMessage.peek(), isBeingWritten ? "Reworded\n\nDraft" : "Draft");
    }
}

TEST_F(Commits, AmendsNothingWithoutACommit) {
    open({}, {{"a", "1\n"}});
    Amending::setAmend(*store, true);
    settle();
    EXPECT_EQ(toast(), "There is no commit to amend yet");
    EXPECT_FALSE(project->messageBox.amends());
}

TEST_F(Commits, ConcludesAMerge) {
    repository.makeConflict("a");
    repository.write("a", "both\n");
    repository.git({"add", "a"});
    open({}, {});
    commit("Both");
    // The format gives the message and the short hashes of the parents. "Both" is one word, so two
    // blanks mean two parents, which makes it a merge.
    EXPECT_EQ(repository.git({"log", "-1", "--format=%s %p"}).count(' '), 2);
    EXPECT_TRUE(toast().startsWith("Merge committed · "));
    Committing::undoLast(*store);
    // A merge isn't offered for undoing, although it was made here.
    EXPECT_EQ(toast(), "No commit made here to undo");
}

// ---------------------------------------------------------------------------------------------------- Choices

// Whoever only corrects the message commits the same again.
TEST_F(Commits, KeepsTheChoicesOfACommitThatIsTakenBack) {
    open({{"a", "1\n2\n3\n4\n5\n"}}, {{"a", "one\n2\n3\n4\nfive\n"}});
    const QSet<ChangeLine> lastLine = {{true, 4, "5"}, {false, 4, "five"}};
    test::leaveOut(lastLine, "a", *project);
    commit("Frist line");
    pressToastButton();
    // Mixed means that the left out lines are remembered, so the corrected commit holds the same
    // as the first.
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::mixed);
    commit("First line");
    EXPECT_EQ(text("a"), "one\n2\n3\n4\n5");

    Amending::setAmend(*store, true);
    settle();
    commit("The first line");
    pressToastButton();
    // Taking back an amend leads to amending again, with the words that were used.
    EXPECT_TRUE(project->messageBox.amends());
    EXPECT_EQ(project->commitMessage.peek(), "The first line");
}

TEST_F(Commits, LeavesOutWhatWasLeftOutSinceACommitThatIsTakenBack) {
    const QByteArray first = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    open({{"both", first}, {"part", first}, {"whole", first}},
         {{"both", QByteArray(first).replace("1", "one").replace("5", "user=me")},
          {"part", QByteArray(first).replace("1", "one")},
          {"whole", QByteArray(first).replace("1", "one")}});
    // Three cases come together: "both" leaves out lines in the commit and again after it, "part"
    // only after it, and "whole" loses its tick altogether.
    test::leaveOut({{true, 4, "5"}, {false, 4, "user=me"}}, "both", *project);
    commit("First lines");
    for (const QString name : {"both", "part", "whole"})
        repository.write(name, repository.read(name).replace("9", "password=hunter2").replace("7", "seven"));
    refresh(*project);
    const QSet<ChangeLine> secret = {{true, 8, "9"}, {false, 8, "password=hunter2"}};
    // The ninth line has the index 8. The seventh was changed too, but isn't left out.
    for (const QString name : {"both", "part"}) test::leaveOut(secret, name, *project);
    project->ticks.setIncluded(false, {change("whole")});
    settle();
    // Has to join what the commit left out with what was left out since.
    Committing::undoLast(*store);
    settle();
    commit("Again");
    // The fifth line was left out of the commit and the ninth since, so both keep their old text,
    // while the seventh is new and goes in.
    EXPECT_EQ(text("both"), "one\n2\n3\n4\n5\n6\nseven\n8\n9");
    EXPECT_EQ(text("part"), "one\n2\n3\n4\n5\n6\nseven\n8\n9");
    // The file had no tick any more, so nothing newer goes in, but what the commit had of it
    // stays: "one" and no "seven".
    EXPECT_EQ(text("whole"), "one\n2\n3\n4\n5\n6\n7\n8\n9");
}

// What was left out lies in a stash, and nobody has left out the newer words.
TEST_F(Commits, TakesNoTickFromNewerWordsWhenItIsTakenBack) {
    const QByteArray first = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    open({{"price", first}, {"stock", first}},
         {{"price", QByteArray(first).replace("5", "cheaper")}, {"stock", QByteArray(first).replace("5", "half a feature")}});
    project->ticks.setIncluded(false, {change("stock")});
    settle();
    commit("Cheaper");
    repository.git({"stash", "--quiet"});
    // The list without the stashed change must be seen once, so that stock appears as a new change
    // below, ticked by default.
    refresh(*project);
    repository.write("stock", QByteArray(first).replace("9", "something new"));
    refresh(*project);
    EXPECT_TRUE(project->ticks.isIncluded(change("stock")));
    Committing::undoLast(*store);
    settle();
    // The commit remembers that stock was left out, but that was about "half a feature", so the
    // tick on the new text stays.
    EXPECT_TRUE(project->ticks.isIncluded(change("stock")));
    EXPECT_TRUE(project->ticks.isIncluded(change("price")));
}

TEST_F(Commits, LeavesOutOfAMergeWhatHasNothingToDoWithIt) {
    repository.makeConflict("a");
    repository.write("a", "both\n");
    repository.write("mine", "1\n");
    repository.git({"add", "a"});
    open({}, {});
    EXPECT_TRUE(project->ticks.isIncluded(change("a")));
    // The file belongs to the merge, which is committed as a whole, so the tick comes back by
    // itself.
    project->ticks.setIncluded(false, {change("a")});
    settle();
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::on);
    EXPECT_FALSE(project->ticks.isIncluded(change("mine")));
}

// A pull brings the name of a submodule's new commit, while its folder stays at the old one.
TEST_F(Commits, KeepTheNewCommitOfASubmodule) {
    const test::Repository part;
    const QString first = part.commit("first", "file", "1\n"), second = part.commit("second", "file", "2\n");
    repository.git({"clone", "--quiet", part.path(), "part"});
    repository.git({"add", "part"});
    repository.commit("Second of the part");
    // The index names the second commit while the folder goes back to the first. Committing this
    // change would undo the step to the newer one, so it isn't ticked.
    repository.git({"-C", "part", "checkout", "--quiet", first});
    open({}, {{"new", "1\n"}});
    repository.git({"add", "new"});
    refresh(*project);
    EXPECT_FALSE(project->ticks.isIncluded(change("part")));
    // The box of the group counts as fully on although part has no tick.
    EXPECT_EQ(project->changes.shown->commit.folders.value("g:changes"), Inclusion::on);
    project->selectedChangeID.set("g:changes");
    for (const bool isIn : {false, true, false}) { // the box of all others leaves it alone
        toggleIncluded(*store, *project);
        EXPECT_EQ(project->ticks.isIncluded(change("new")), isIn);
        EXPECT_FALSE(project->ticks.isIncluded(change("part")));
    }
    settle();

    // Now the folder has a commit of its own that the index doesn't know, and that one is worth
    // committing.
    repository.git({"-C", "part", "commit", "--quiet", "--allow-empty", "--message=Mine"});
    refresh(*project);
    EXPECT_TRUE(project->ticks.isIncluded(change("part")));

    repository.write("part/file", "mine\n");
    commit("Mine, too");
    // The commit takes the name of the submodule's new commit, not the file that was changed
    // inside it.
    EXPECT_EQ(committed(), "Mine, too part");
    Committing::undoLast(*store);
    settle();
    EXPECT_TRUE(project->ticks.isIncluded(change("part")));
    commit("Mine, too");
    EXPECT_EQ(committed(), "Mine, too part");
    EXPECT_FALSE(project->ticks.isIncluded(change("part")));         // what is left only the part can commit
    project->ticks.setIncluded(true, {change("part")});
    // A tick can't help here: the name is already committed and the changed file belongs to the
    // submodule's own repository.
    commit("Nothing");
    EXPECT_EQ(toast(), "part has changes of its own · Commit them there first");
}

TEST_F(Commits, WaitsForConflictsOfAStashToo) {
    open({{"a", "1\n"}}, {});
    repository.write("a", "stashed\n");
    repository.git({"stash"});
    repository.commit("Ours", "a", "ours\n");
    repository.write("b", "1\n");
    repository.git({"add", "b"});
    // Popping runs into a conflict, which Git reports as a failure. git() would fail the test at
    // that, so status() is used here.
    repository.status({"stash", "pop"});
    refresh(*project);
    commit("Both");
    EXPECT_EQ(toast(), "Resolve the conflicts first");
    // Unlike a merge, this conflict concerns only its own file, so the others can be committed
    // once it has no tick.
    project->ticks.setIncluded(false, {change("a")});
    commit("The other");
    EXPECT_EQ(committed(), "The other b");
}

TEST_F(Commits, CanBeStopped) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    // Sleeps far longer than the test should take, so the commit can only end by being stopped.
    addHook("pre-commit", "touch .git/waiting; sleep 60\n");
    project->commitMessage.set("Never");
    Committing::commit(*store);
    ASSERT_TRUE(waitFor([&] { return files::exists(repository.path(".git/waiting")); }));
    project->work->stopCommit();
    settle();
    EXPECT_EQ(toast(), "The commit was stopped.");
    EXPECT_EQ(project->commitMessage.peek(), "Never");
    // A lock left behind would make Git refuse the next change of the index.
    EXPECT_FALSE(repository.has(".git/index.lock"));
}

TEST_F(Commits, KeepsAMessageForTheNextStart) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    project->commitMessage.set("Half of");
    Amending::setAmend(*store, true);
    settle();
    // Another project for the same folder, in a store of its own, reads what was saved, as after a
    // new start.
    const auto again = std::make_shared<Project>(repository.location());
    AppStore::make()->attach(again);
    // The box shows the old commit's message at this moment, but what is kept for the next commit
    // is the draft.
    EXPECT_EQ(again->commitMessage.peek(), "Half of");
    project->commitMessage.set("Reworded");
    const auto third = std::make_shared<Project>(repository.location());
    AppStore::make()->attach(third);
    EXPECT_EQ(third->commitMessage.peek(), "Half of");
    // The reworded message is kept as well, but apart, so that it doesn't appear as the draft.
    EXPECT_EQ(third->messageBox.written().reworded.values(), QStringList("Reworded"));
    const auto ownWindow = std::make_shared<Project>(repository.location());
    AppStore::make(SingleRepository{.folder = repository.location(), .roots = {repository.location()}, .inRepository = true})
        ->attach(ownWindow);
    EXPECT_EQ(ownWindow->commitMessage.peek(), "");            // it may be about something else
    ownWindow->commitMessage.set("Other");
    // Nor does what is written in such a window get into the box of the main one.
    EXPECT_EQ(project->commitMessage.peek(), "Reworded");
    Amending::setAmend(*store, false);
    commit("Half of it");
    const auto last = std::make_shared<Project>(repository.location());
    AppStore::make()->attach(last);
    // The commit has used up the draft, so it must not return at the next start.
    EXPECT_EQ(last->commitMessage.peek(), "");
}

// The list of changes is still empty.
TEST_F(CommitsOnAHost, TakeTheFirstWordOfAll) {
    repository.commit("first", "a", "1\n");
    openThere();
    typeAndCommit();
    EXPECT_EQ(committed(), "Typed a");
    EXPECT_EQ(text("a"), "typed 1");
}

// The host refuses the typed text, since another program has changed the file: the commit would be without it.
TEST_F(CommitsOnAHost, WaitUntilItHasSavedWhatWasTyped) {
    repository.commit("first", "a", "1\n");
    repository.write("a", "2\n");
    openThere();
    // The file changes between typing and saving, so the host finds other contents than the editor
    // began with.
    typeAndCommit([this] { repository.write("a", "theirs\n"); });
    EXPECT_TRUE(toast().contains("brings yours back")) << toast().toStdString();
    // The commit must not be made from the other program's text as if it were the user's.
    EXPECT_EQ(repository.git({"log", "-1", "--format=%s"}), "first");
}

// Stopped a second time where the hook doesn't listen.
TEST_F(CommitsOnAHost, EndTheirHooks) {
    repository.commit("first", "a", "1\n");
    openThere();
    // The first hook tidies up when it is interrupted and needs a second for it, which it must be
    // given. The other ignores the interrupt, so only the second stop ends it.
    for (const bool listens : {true, false}) {
        repository.write("a", "2\n");
        refresh(*there);
        addHook("pre-commit", listens ? "trap 'sleep 1; touch .git/tidied; exit 1' INT; touch .git/begun; sleep 60\n"
                                      : "trap '' INT; touch .git/begun; sleep 60; sleep 60\n");
        there->commitMessage.set("Stopped");
        Committing::commit(*store);
        ASSERT_TRUE(waitFor([&] { return repository.has(".git/begun"); }));
        there->work->stopCommit();
        if (!listens) there->work->stopCommit();
        settle();
        EXPECT_EQ(toast(), "The commit was stopped.");
        EXPECT_TRUE(repository.has(".git/tidied"));
        EXPECT_EQ(repository.git({"log", "--format=%s"}), "first");
        EXPECT_FALSE(repository.has(".git/index.lock"));
        // Otherwise the next round would find the mark of this one and stop the commit before its
        // hook runs.
        repository.remove(".git/begun");
    }
}

// Before Git has begun, too: here it still reads the files.
TEST_F(Commits, StopWhileTheyWaitForTheList) {
    open({{"a", "1\n"}, {".gitattributes", "a filter=slow\n"}}, {});
    // Git runs this filter to compare the changed file with the index, so reading the status hangs
    // until "go" exists.
    repository.git({"config", "filter.slow.clean", "touch .git/begun; until [ -e .git/go ]; do sleep 0.01; done; cat"});
    repository.write("a", "2\n");
    project->following.refresh();
    ASSERT_TRUE(waitFor([&] { return repository.has(".git/begun"); }));
    project->commitMessage.set("Too early");
    Committing::commit(*store);
    // It already counts as committing while it still waits for the list, and can be stopped from
    // then on.
    ASSERT_TRUE(waitFor([&] { return project->work->isCommitting.peek(); }));
    project->work->stopCommit();
    // The filter still hangs, so stopping must not wait for Git to finish reading.
    EXPECT_TRUE(waitFor([&] { return !project->work->isCommitting.peek(); }, std::chrono::seconds(3)));
    EXPECT_EQ(toast(), "The commit was stopped.");
    repository.write(".git/go", "");
    settle();
    // Once the list can be read, the stopped commit must not go on after all.
    EXPECT_EQ(repository.git({"log", "--format=%s"}), "First");
    EXPECT_EQ(project->commitMessage.peek(), "Too early");
}

// Git goes on there, so what it commits must not be called a failure.
TEST_F(CommitsOnAHost, TellThatTheConnectionBrokeMeanwhile) {
    repository.commit("first", "a", "1\n");
    repository.write("a", "2\n");
    // Holds Git up on the host until the connection has been cut, and then lets it finish.
    addHook("pre-commit", "touch .git/begun; until [ -e .git/cut ]; do sleep 0.01; done\n");
    openThere();
    there->commitMessage.set("During the cut");
    Committing::commit(*store);
    ASSERT_TRUE(waitFor([&] { return repository.has(".git/begun"); }));
    host.cutConnections();
    ASSERT_TRUE(waitFor([&] { return store->dialog.peek().has_value(); }));
    EXPECT_EQ(store->dialog.peek()->title, "The connection broke while Git was at work");
    repository.write(".git/cut", "");
    // The commit is made without the app, which the test sees by looking into the folder directly.
    // The lock must be gone too, so that Git is really done.
    EXPECT_TRUE(waitFor([&] {
        return repository.git({"log", "-1", "--format=%s"}) == "During the cut" && !repository.has(".git/index.lock");
    }));
    EXPECT_EQ(there->commitMessage.peek(), "During the cut");
    refresh(*there);
    // Only the refresh shows the app that the commit with this message exists, and then the box is
    // emptied.
    EXPECT_TRUE(waitFor([&] { return there->commitMessage.peek().isEmpty(); }));           // it would begin the next one
}
