/*
 * Drives roll-backs against real Git repositories and checks the files, the index, the messages
 * and the undo stack afterwards. A test writes a committed and a changed state, rolls back through
 * the store, lets pending work finish with settle(), and compares what Git and the disk then say.
 * The undo follows either by the key, through undo(), or by the button of the last message, and
 * the two can reach different steps. The fixtures build on each other: one adds the answer to the
 * dialog, one a viewer with two changes in a file, one a shorthand for whole files.
 */
#include "canvas/CodeScrollContainer.h"
#include "changes_fixture.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "model/ViewerModel.h"
#include "remote/SSHConnection.h"
#include "store/DeletingFiles.h"
#include "store/RollingBack.h"
#include "store/Staging.h"
#include "store/Undo.h"
#include "store/Viewing.h"
#include "support/sshd.h"

using namespace qorv;
using namespace qorv::test;

struct RollingBackTest : ChangesTest {
    // The answer only starts the roll-back, so the pending work has to finish before a test reads
    // files or the index.
    void confirm() const {
        store->answerDialog(true);
        settle();
    }
};

TEST_F(RollingBackTest, AsksAndIsUndone) {
    QMap<QString, QByteArray> before, after;
    // Eight files are more than the dialog lists: six names are shown and the other two are only
    // counted. The changed text ends in "\r\n" while the committed one ends in "\n", so the undo
    // has to bring back the exact bytes and not just the lines.
    for (char name = 'a'; name <= 'h'; name++) {
        before[QString(QChar(name))] = "1\n";
        after[QString(QChar(name))] = "2\r\n";
    }
    open(before, after);
    // An untracked file has no committed state to go back to. It is among all the changes, yet the
    // question says 8 and not 9, and it is still there afterwards.
    repository.write("new", "new\n");
    refresh(*project);
    RollingBack::confirmRollBack(*store, project->allChanges(), *project);
    ASSERT_EQ(dialog(), "Roll back 8 files?");
    EXPECT_EQ(store->dialog.peek()->items.size(), 6);
    EXPECT_EQ(store->dialog.peek()->hiddenCount, 2);
    EXPECT_EQ(store->dialog.peek()->message, "Their local changes will be discarded. Ctrl+Z brings them back.");
    confirm();
    EXPECT_EQ(repository.git({"status", "--porcelain"}), "?? new");
    EXPECT_EQ(toast(), "Rolled back 8 files");
    pressToastButton();
    for (const auto& [name, text] : after.asKeyValueRange()) EXPECT_EQ(repository.read(name), text);
}

// A merge commit without it would say that the other side's work was refused, and Git would never offer it again.
TEST_F(RollingBackTest, KeepsWhatAMergeHasBrought) {
    repository.commit("base", "brought", "1\n");
    repository.makeConflict("clash");
    // The conflicting merge is given up for now, so that the side branch can gain one changed and
    // one new file before it is merged again.
    repository.git({"merge", "--abort"});
    repository.git({"switch", "--quiet", "side"});
    repository.write("fresh", "theirs\n");
    repository.commit("more", "brought", "theirs\n");
    repository.git({"switch", "--quiet", "main"});
    // Git exits with 1 when a merge stops at a conflict. The merge stays open, with "brought" and
    // "fresh" already in the index beside the conflicted "clash", which makes the three changes
    // below.
    EXPECT_EQ(repository.status({"merge", "side"}), 1);
    open({}, {});
    EXPECT_EQ(project->allChanges().size(), 3);
    EXPECT_TRUE(rollable(project->allChanges()).isEmpty());
    // "fresh" does not exist in the last commit of main, but it belongs to the merge and so must
    // not count as a new file.
    EXPECT_TRUE(newFiles(project->allChanges()).isEmpty());
    project->selectedChangeID.set("f:brought");
    RollingBack::rollBackSelection(*store);
    EXPECT_EQ(toast(), "This came with the merge, so its commit always includes it");

    // An edit on top of the merge can be rolled back. The target is the merge's "theirs\n", not
    // the "1\n" of the last commit.
    repository.write("brought", "edited\n");
    refresh(*project);
    RollingBack::confirmRollBack(*store, {change("brought")}, *project);
    EXPECT_EQ(store->dialog.peek()->message, "Back to what the merge made of it. Ctrl+Z brings your edits back.");
    confirm();
    EXPECT_EQ(repository.read("brought"), "theirs\n");
    // The index must still differ from the last commit here. If the roll-back had reset the entry
    // as well, this list would be empty and the merge commit would lose the change.
    EXPECT_EQ(repository.git({"diff", "--cached", "--name-only", "--diff-filter=M", "--", "brought"}), "brought");
    undo();
    EXPECT_EQ(repository.read("brought"), "edited\n");
}

TEST_F(RollingBackTest, BringsBackTheTickAsItWas) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    // The change leaves the list when it is rolled back, so its cleared tick has to be restored by
    // the undo along with the text.
    project->ticks.setIncluded(false, {change("a")});
    RollingBack::confirmRollBack(*store, {change("a")}, *project);
    confirm();
    undo();
    EXPECT_FALSE(project->ticks.isIncluded(change("a")));
}

TEST_F(RollingBackTest, SaysWhatHappensToTheIndex) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}}, true);
    Staging::stageFiles(*store, {{project, {change("a")}}}, true);
    settle();
    // Returns the first two words of the dialog's message, which are enough to tell the cases
    // apart. Each call puts up a new question.
    const auto message = [&](const QList<FileChange>& changes) {
        RollingBack::confirmRollBack(*store, changes, *project);
        return store->dialog.peek()->message.section(' ', 0, 1);
    };
    EXPECT_EQ(message({change("a")}), "Staged and");
    EXPECT_EQ(message({change("b")}), "Unstaged changes");
    EXPECT_EQ(message(project->allChanges()), "Staged files");
    // Answers the last question asked, the one about all changes, so both files go back.
    confirm();
    EXPECT_EQ(repository.git({"status", "--porcelain"}), "");
    undo();
    // The undo restores the index too: "a" is staged again, while "b" returns only as an edit in
    // the working tree.
    EXPECT_EQ(staged(), "a");
    EXPECT_EQ(repository.read("b"), "2\n");
}

TEST_F(RollingBackTest, CountsWhatItHasRolledBackInSeveralRepositories) {
    open({{"a", "1\n"}}, {{"a", "2\n"}, {"new", "new\n"}});
    Repository other;
    other.commit("First", "b", "1\n");
    other.write("b", "2\n");
    Project& second = StoreTest::open(other);
    RollingBack::rollBack(*store, {{project, project->allChanges()}, {&second, second.allChanges()}});
    settle();
    // The two files are "a" and "b". The untracked "new" is passed in as well but is not counted.
    EXPECT_EQ(toast(), "Rolled back 2 files in 2 repositories");
    // One step covers both repositories, so a single undo brings back both texts.
    undo();
    EXPECT_EQ(repository.read("a") + other.read("b"), "2\n2\n");
}

// The selection goes to the next row of what stays, so that the viewer does not jump to the top.
TEST_F(RollingBackTest, MovesTheSelectionOffRowsThatLeave) {
    open({{"a", "1\n"}, {"c", "1\n"}}, {{"a", "2\n"}, {"b", "new\n"}, {"c", "2\n"}});
    repository.git({"add", "b"});
    refresh(*project);
    project->selectedChangeID.set("f:b");
    RollingBack::rollBack(*store, {{project, {change("b")}}});
    // Checked before settle(), because the selection has to move at once and not when Git is done.
    // Of the rows a, b and c, the one after b is c.
    EXPECT_EQ(project->selectedChangeID.peek(), "f:c");
    settle();
    EXPECT_EQ(repository.git({"status", "--porcelain"}), " M a\n M c\n?? b");
}

// ---------------------------------------------------------------------------------------------------- One change in the viewer

struct RollingBackHunks : RollingBackTest {
    CodeScrollContainer container;

    // Opens the two-change file in the viewer. With a host, the same directory is opened a second
    // time as a remote project, which then takes the place of the local one in the test.
    void show(const Host* host = nullptr) {
        open({{"a", "1\n2\n3\n4\n5\n6\n7\n8\n9\n"}}, {{"a", "one\n2\n3\n4\n5\n6\n7\n8\nnine\n"}});
        if (host) {
            auto remote = std::make_shared<Project>(host->location(repository.path()));
            store->attach(remote);
            Viewing::select(*store, *remote);
            project = remote.get();
            ASSERT_TRUE(waitFor([&] { return project->status.peek().changes.size() == 1; }));
        }
        container.resize(800, 600);
        store->viewer->attach(container);
        Viewing::updateViewer(*store);
        // The text is loaded in the background, and a change can be rolled back only once it is
        // there. A failed assertion leaves just this function, and the test goes on after it.
        ASSERT_TRUE(waitFor([&] { return store->viewer->canRevertChanges() && store->viewer->editor; }));
    }
};

TEST_F(RollingBackHunks, AreEditsOfTheText) {
    show();
    RollingBack::rollBackHunk(*store, 0);
    settle();
    EXPECT_EQ(repository.read("a"), "1\n2\n3\n4\n5\n6\n7\n8\nnine\n");
    pressToastButton();
    EXPECT_EQ(repository.read("a"), "one\n2\n3\n4\n5\n6\n7\n8\nnine\n");
    undo();                                        // of the window, where there is nothing left to do
    EXPECT_EQ(toast(), "Undone · Rolled back a change in a");
    EXPECT_EQ(repository.read("a"), "one\n2\n3\n4\n5\n6\n7\n8\nnine\n");
}

// The text looks at its file only afterwards. It must not take what stands there for the version of a program that had read the
// file before the roll-back.
TEST_F(RollingBackHunks, StayUndone) {
    const Host away;
    // The cast gives both elements the type const Host*, without which the loop could not deduce
    // the type of the list. The first round is local, the second goes through the host.
    for (const Host* host : {static_cast<const Host*>(nullptr), &away}) {
        show(host);
        RollingBack::rollBackHunk(*store, 0);
        settle();
        undo();
        project->following.refresh();
        EXPECT_TRUE(waitFor([&] { return store->viewer->editor->lines().first() == "one"; }));
        EXPECT_EQ(repository.read("a"), "one\n2\n3\n4\n5\n6\n7\n8\nnine\n");
    }
}

// By the message and by the key, and never in the file that is shown now.
TEST_F(RollingBackHunks, AreUndoneWhenAnotherFileIsShown) {
    show();
    repository.write("b", "b\n");
    refresh(*project);
    for (const bool byMessage : {true, false}) {
        RollingBack::rollBackHunk(*store, 0);
        settle();
        // Kept for comparison: the wait below ends only when the text of "b" has replaced that of
        // "a", so the undo really meets another file.
        const auto text = store->viewer->editor;
        project->selectedChangeID.set("f:b");
        Viewing::updateViewer(*store);
        ASSERT_TRUE(waitFor([&] { return store->viewer->editor && store->viewer->editor != text; }));
        byMessage ? pressToastButton() : undo();
        EXPECT_EQ(repository.read("a"), "one\n2\n3\n4\n5\n6\n7\n8\nnine\n");
        project->selectedChangeID.set("f:a");
        Viewing::updateViewer(*store);
        // Both changes must be back before the next round, which again rolls back index 0.
        ASSERT_TRUE(waitFor([&] { return store->viewer->canRevertChanges() && store->viewer->hunkCount.peek() == 2; }));
    }
}

TEST_F(RollingBackHunks, UnstageTheLastOfAFile) {
    show();
    repository.git({"add", "a"});
    RollingBack::rollBackHunk(*store, 0);
    settle();
    ASSERT_TRUE(waitFor([&] { return store->viewer->hunkCount.peek() == 1; }));
    RollingBack::rollBackHunk(*store, 0);
    // An empty status needs the index reset as well. With only the file restored, the staged
    // version would still differ from the commit and Git would report "MM a".
    EXPECT_TRUE(waitFor([&] { return repository.git({"status", "--porcelain"}).isEmpty(); }));
}

// Also where nothing but the lines that come back tells how the file is stored.
TEST_F(RollingBackHunks, BringBackTheBytesOfTheCommit) {
    // The changed versions below lack the bytes that show how the committed text is stored, so
    // these have to come from the commit. The last literal is split because a hex escape takes in
    // every hex digit after it, and the "1" would become part of it.
    const QMap<QString, QByteArray> committed = {{"chinese", "1\n\xD6\xD0\xCE\xC4\n"}, {"emptied", "\xD6\xD0\xCE\xC4\n"},
                                                 {"european", "caf\xE9\n2\n"}, {"marked", "\xEF\xBB\xBF" "1\n2\n"}};
    open(committed, {{"chinese", "1\n"}, {"emptied", ""}, {"european", "2\n"}, {"marked", "one\n2\n"}});
    container.resize(800, 600);
    store->viewer->attach(container);
    for (const auto& [name, bytes] : committed.asKeyValueRange()) {
        SCOPED_TRACE(name.toStdString());
        const QByteArray changed = repository.read(name);
        project->selectedChangeID.set("f:" + name);
        Viewing::updateViewer(*store);
        // The path is compared too, since the text and the count could still be those of the file
        // shown in the previous round.
        ASSERT_TRUE(waitFor([&] {
            return store->viewer->editor && store->viewer->request.peek()->path == name && store->viewer->hunkCount.peek() == 1;
        }));
        RollingBack::rollBackHunk(*store, 0);
        settle();
        EXPECT_EQ(repository.read(name), bytes);
        pressToastButton();
        EXPECT_EQ(repository.read(name), changed);
    }
}

// ---------------------------------------------------------------------------------------------------- The undo stack

struct UndoStack : RollingBackTest {
    void rollBack(const QString& name) const {
        // The tests write to the file directly, so the list of changes has to be read anew before
        // the change is looked up.
        refresh(*project);
        RollingBack::rollBack(*store, {{project, {change(name)}}});
        settle();
    }
};

TEST_F(UndoStack, GoesBackThroughSeveralChangesOfAFile) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    rollBack("a");
    repository.write("a", "3\n");
    rollBack("a");
    undo();
    EXPECT_EQ(repository.read("a"), "3\n");
    repository.write("a", "4\n");                  // by somebody else
    // The step that is left had put "1\n" there and would bring back "2\n". It finds "4\n", so it
    // writes nothing and gives up its place on the stack, but the button of its message can still
    // carry it out.
    undo();
    EXPECT_EQ(repository.read("a"), "4\n");
    EXPECT_EQ(toast(), "Not undone: the files have changed since");
    EXPECT_TRUE(store->undoStack.empty());         // or it would keep the key from older steps
    pressToastButton();
    EXPECT_EQ(repository.read("a"), "2\n");
    pressToastButton();                            // and back once more
    EXPECT_EQ(repository.read("a"), "4\n");
}

// As when a merge is taken back.
TEST_F(UndoStack, KnowsAFileThatGitHasWrittenAnew) {
    open({{"a", "1\n"}}, {{"a", "2\n"}});
    rollBack("a");
    repository.commit("Other", "a", "3\n");
    // The file holds "1\n" again, just as the roll-back left it, but it has been written twice
    // since. The undo therefore has to go by the content and not by the time of writing.
    repository.git({"reset", "--quiet", "--hard", "HEAD~1"});
    undo();
    EXPECT_EQ(repository.read("a"), "2\n");
}

// Six seconds are long: the button means what its text says, whatever was done since.
TEST_F(UndoStack, IsReachedFromTheMessageThatTellsOfAChange) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}}, true);
    rollBack("a");
    Staging::stageFiles(*store, {{project, {change("b")}}}, true);
    settle();
    pressToastButton();
    // The staging of "b" is the newer step and stays, while "a" comes back. The undo key would
    // have taken the staging back first.
    EXPECT_EQ(repository.git({"status", "--porcelain"}), " M a\nM  b");
}

// "Ctrl+Z brings them back" is said before a roll-back.
TEST_F(UndoStack, KeepsCopiesWhateverElseIsUndone) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "two hours of work\n"}, {"b", "2\n"}}, true);
    RollingBack::rollBack(*store, {{project, {change("a")}}});
    settle();
    // More steps than the stack keeps, followed by 22 from staging and unstaging. None of them may
    // push out the roll-back, which holds the only copy of the text.
    for (int i = 0; i < 25; i++) Undo::pushUndo(*store, {.parts = {}, .summary = QString::number(i)});
    for (int i = 0; i < 11; i++) {
        for (const bool stage : {true, false}) {
            Staging::stageFiles(*store, {{project, {change("b")}}}, stage);
            settle();
        }
    }
    ASSERT_EQ(store->undoStack.first().summary, "Rolled back a");
    // Leaves the roll-back as the only step, so that a single undo reaches it.
    store->undoStack = {store->undoStack.first()};
    undo();
    EXPECT_EQ(repository.read("a"), "two hours of work\n");
}

TEST_F(UndoStack, KeepsTwenty) {
    open({{"a", "1\n"}}, {});
    // Pushes "0" to "20". The twenty-first step drops the oldest, so "1" is now first.
    for (int i = 0; i < 21; i++) Undo::pushUndo(*store, {.parts = {}, .summary = QString::number(i)});
    EXPECT_EQ(store->undoStack.size(), 20);
    EXPECT_EQ(store->undoStack.first().summary, "1");
}

// The only copies of what was there lie on the host: they must outlive an undo that could not reach it.
TEST_F(UndoStack, KeepsItsCopiesWhileTheHostIsGone) {
    const Host host;
    repository.commit("First", "a", "1\n");
    repository.write("a", "2\n");
    repository.write("new", "new\n");
    auto remote = std::make_shared<Project>(host.location(repository.path()));
    store->attach(remote);
    Viewing::select(*store, *remote);
    ASSERT_TRUE(waitFor([&] { return remote->status.peek().changes.size() == 2; }));
    project = remote.get();
    settle();
    // Git has no version of an untracked file, so after this the undo's copy is the only one.
    DeletingFiles::deleteNewFiles(*store, {{project, {change("new")}}});
    settle();
    EXPECT_EQ(toast(), "Deleted new");
    ASSERT_FALSE(repository.has("new"));

    // Logins are refused before the connections are cut, so that no new connection can take the
    // place of a lost one.
    host.refuseLogins();
    host.cutConnections();
    undo();
    EXPECT_EQ(dialog(), "Could not undo everything");
    // The failed step stays on the stack, ready to be tried again.
    ASSERT_EQ(store->undoStack.size(), 1);
    host.acceptLogins();
    // Clears the failure noted on the connection, so that the second undo turns to the host again.
    SSHConnection::connection(host.target()).clearFailure();
    undo();
    EXPECT_EQ(repository.read("new"), "new\n");
    EXPECT_TRUE(store->undoStack.isEmpty());
}
