// Deleting, ignoring and renaming files.

#include "canvas/CodeScrollContainer.h"
#include "changes_fixture.h"
#include "model/ChangeTree.h"
#include "model/ProjectFiles.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/leaving_out.h"
#include "model/saved.h"
#include "store/ChangeTargets.h"
#include "store/DeletingFiles.h"
#include "store/IgnoringFiles.h"
#include "store/RenamingFiles.h"
#include "store/RollingBack.h"
#include "store/UndoItem.h"
#include "store/Viewing.h"
#include "store/search/RecentFile.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

// Deletes, ignores, stops tracking and renames files through the store, then compares toasts,
// dialogs, Git's status and the files on disk. Several tests go on to undo the step and expect the
// earlier status again, so that the index is checked along with the files. Actions that ask first
// leave a dialog for answerDialog, and the work that follows has to settle before its result is
// read. For the tests with an open editor, beginToType puts the selection into the file and type
// then writes wherever its head is.
struct ChangingFiles : ChangesTest {
    void beginToType(CodeScrollContainer& container) {     // in the third line of "a"
        store->viewer->attach(container);
        Viewing::openFile(*store, "a", *project);
        settle();
        store->viewer->focus();
        store->viewer->editor->select(EditorSession::Selection{{2, 1}, {2, 1}});
        type(" and");
    }
    // Inserts at the head of the selection and then collapses the selection to the end of what was
    // inserted, so that calls in a row continue one another: behind "3", " and" and then " on"
    // give "3 and on". There must be an editor with a selection.
    void type(const QString& text) const {
        const auto& editor = store->viewer->editor;
        const auto place = editor->selection->head;
        editor->change(place.row, [&] {
            const auto outcome = editor->edit({place, place, text}, EditorSession::Kind::typing, *editor->selection);
            editor->selection = EditorSession::Selection{outcome.end, outcome.end};
            return QList{outcome};
        });
    }
    QString status() const { return repository.git({"status", "--porcelain"}); }
    // Git prints the path only if a rule ignores it and the index does not have it, so a path that
    // comes back is both ignored and untracked.
    QString ignored(const QString& path) const { return repository.git({"check-ignore", path}); }
};

TEST_F(ChangingFiles, DeletesNewFilesIntoTheTrash) {
    open({{"a", "1\n"}}, {{"a", "2\n"}, {"new", "new\n"}, {"staged", "staged\n"}});
    repository.git({"add", "staged"});
    refresh(*project);
    project->selectedChangeID.set("f:a");
    DeletingFiles::deleteSelectedNewFiles(*store);
    EXPECT_EQ(toast(), "Only new files can be deleted here · Ctrl+Alt+Z rolls changes back");

    // All three changes are handed over, but "a" is a change of a committed file and is left out,
    // hence 2 files in the question.
    DeletingFiles::confirmDeleteNewFiles(*store, project->allChanges(), *project);
    EXPECT_EQ(dialog(), "Move 2 files to the Trash?");
    store->answerDialog(true);
    settle();
    EXPECT_EQ(status(), " M a");
    EXPECT_EQ(toast(), "Moved 2 files to the Trash");
    pressToastButton();
    // The first column is the index, the second the working tree. "staged" has to return as A, so
    // the undo restores its index entry and not just the file, while "new" stays untracked.
    EXPECT_EQ(status(), " M a\nA  staged\n?? new");
    EXPECT_EQ(repository.read("new"), "new\n");
}

// It is listed as new, since the index has lost it.
TEST_F(ChangingFiles, DeletesNothingThatTheLastCommitHas) {
    open({{"a", "1\n"}}, {});
    repository.git({"rm", "--quiet", "--cached", "a"});
    refresh(*project);
    // Calls the deletion itself, without the question before it, so the refusal has to come from
    // there. Going by the index alone, "a" would pass for a new file and be lost.
    DeletingFiles::deleteNewFiles(*store, {{project, project->allChanges()}});
    settle();
    ASSERT_EQ(dialog(), "Could not delete");
    EXPECT_EQ(store->dialog.peek()->message, "“a” is in the last commit, so it is not a new file.");
    EXPECT_EQ(repository.read("a"), "1\n");
}

TEST_F(ChangingFiles, DeletesAnythingOfTheTree) {
    open({{"sub/a", "1\n"}, {"sub/b", "1\n"}}, {});
    project->files.reload();
    // The list of files is loaded in the background, and index is null until it has arrived.
    ASSERT_TRUE(waitFor([&] { return project->files.index != nullptr; }));
    DeletingFiles::confirmDelete(*store, "sub", true, *project);
    EXPECT_EQ(store->dialog.peek()->message,
              "The 2 files in it go too. It can be taken out of the Trash, or brought back with Ctrl+Z.");
    store->answerDialog(true);
    settle();
    EXPECT_FALSE(repository.has("sub"));
    EXPECT_EQ(toast(), "Moved sub to the Trash");
    undo();
    EXPECT_EQ(status(), "");
}

// Each step finds what the one before has left, and so does its undo.
TEST_F(ChangingFiles, GoesBackThroughSeveralChanges) {
    open({{"a", "1\n"}, {"src/b", "1\n"}, {"src/c/d", "1\n"}}, {{"src/b", "2\n"}, {"announced", "new\n"}});
    repository.git({"add", "--intent-to-add", "announced"});
    refresh(*project);
    // The status alone would miss a wrong blob in the index or other text in a changed file.
    // ls-files adds mode and blob of each entry, and diff adds how the working tree differs from
    // them.
    const auto state = [&] {
        return status() + '\n' + repository.git({"ls-files", "--stage"}) + '\n' + repository.git({"diff"});
    };
    const QString before = state();
    // Steps free a name that a later one takes, or bring back what an earlier one removed. In the
    // fourth chain the file "a" goes, a folder "a" is made for "a/b", and the rollback then meets
    // a folder where the commit has a file. Undoing has to clear the folder away before the file
    // can return.
    const QList<QStringList> chains[] = {
        {{"delete", "src"}, {"roll back"}, {"rename", "src", "lib"}},
        {{"delete", "src"}, {"rename", "a", "src"}},
        {{"roll back"}, {"rename", "src", "lib"}, {"roll back"}},
        {{"delete", "a"}, {"rename", "src/b", "a/b"}, {"roll back"}},
        {{"delete", "announced"}, {"rename", "src", "announced"}},
    };
    // The chains share one repository, so each has to end in the state it began with, or the next
    // would start from something else.
    for (const QList<QStringList>& chain : chains) {
        for (const QStringList& step : chain) {
            SCOPED_TRACE(step.join(' ').toStdString());
            const qsizetype count = store->undoStack.size();
            if (step[0] == "rename") RenamingFiles::rename(*store, step[1], step[2], true, *project);
            if (step[0] == "roll back") RollingBack::rollBack(*store, {{project, project->allChanges()}});
            if (step[0] == "delete") {
                DeletingFiles::confirmDelete(*store, step[1], true, *project);
                store->answerDialog(true);
            }
            settle();
            // A step that failed or did nothing would leave no entry, and one that was split up
            // would leave several. Either would make the undos below prove less.
            EXPECT_EQ(store->undoStack.size(), count + 1);
        }
        while (!store->undoStack.isEmpty()) undo();
        EXPECT_EQ(state(), before) << toast().toStdString();
    }
}

TEST_F(ChangingFiles, AsksBeforeAnIgnoreFileOutsideTheRepository) {
    // To a shell this name would be a command to run. It has to reach the ignore file as plain
    // text.
    open({{"base", "x"}}, {{"$(run me)", "x"}});
    const Folder home;
    home.write("profile", "mine\n");
    // symlink fails if the name is taken, so whatever exclude file there is has to go first.
    repository.remove(".git/info/exclude");
    EXPECT_EQ(symlink(qPrintable(home.path("profile")), qPrintable(repository.path(".git/info/exclude"))), 0);
    const auto add = [&] {
        IgnoringFiles::addToIgnoreFile(*store, {{"$(run me)"}}, true, *project);
        settle();
        EXPECT_TRUE(store->dialog.peek()->message.contains(home.path("profile")));
    };
    // The same question is asked twice: a refusal must leave the file behind the link as it is,
    // and only consent may add to it.
    add();
    store->answerDialog(false);
    settle();
    EXPECT_EQ(home.read("profile"), "mine\n");
    add();
    store->answerDialog(true);
    settle();
    // The rule is appended behind what was there, through the link. Its leading slash binds it to
    // the top folder of the repository.
    EXPECT_EQ(home.read("profile"), "mine\n/$(run me)\n");
}

TEST_F(ChangingFiles, IgnoresNamesAsTheyAre) {
    // Each name would mean something else as a bare rule: the star matches other names, Git drops
    // a blank at the end, and the line break would start a second rule, "!secret", that takes
    // "secret" out of the ignored ones.
    open({{"a", "1\n"}}, {{"x*y", ""}, {"blank ", ""}, {"line\n!secret", ""}, {"secret", ""}, {"build/x", ""}});
    QList<IgnoreTarget> targets;
    for (const auto& change : project->allChanges()) targets.append({change.path});
    IgnoringFiles::addToIgnoreFile(*store, targets, true, *project);
    settle();
    EXPECT_EQ(toast(), "Added 5 paths to .git/info/exclude");
    EXPECT_EQ(status(), "");
    // check-ignore ends with 1 if nothing ignores the path. An unescaped "x*y" would match "xzy"
    // and give 0.
    EXPECT_EQ(repository.status({"check-ignore", "xzy"}), 1);
    IgnoringFiles::addToIgnoreFile(*store, {{"secret"}}, true, *project);
    settle();
    EXPECT_EQ(toast(), "Already in .git/info/exclude");
    // This takes back the five paths and not the call just before, which changed nothing and so
    // left no entry to undo.
    undo();
    EXPECT_EQ(toast(), "Undone · Added 5 paths to .git/info/exclude");
    EXPECT_EQ(project->allChanges().size(), 5);

    // With false the rule goes into .gitignore rather than .git/info/exclude, and the mark for a
    // directory adds the slash at the end.
    IgnoringFiles::addToIgnoreFile(*store, {{"build", true}}, false, *project);
    settle();
    EXPECT_EQ(toast(), "Added /build/ to .gitignore");
    EXPECT_EQ(repository.read(".gitignore"), "/build/\n");
}

TEST_F(ChangingFiles, FindsWhatCanBeIgnored) {
    open({{"t/a", "1\n"}}, {{"t/a", "2\n"}, {"a/x", ""}, {"a/b/y", ""}, {"b", ""}});
    const auto targets = [&](const QSet<QString>& selected, const QString& clicked) {
        project->selectedChangeIDs.set(selected);
        QStringList found;
        for (const auto& target : ignoreTargets({.id = clicked, .kind = ChangeRow::Group{}}, *project)) {
            found.append(target.path + (target.isDirectory ? "/" : ""));
        }
        return found;
    };
    // The clicked row is selected, so the whole selection counts. Folder "a" already covers "a/b"
    // and "a/x", and "t" with "t/a" is tracked, which ignoring would not change. That leaves "a/"
    // and "b".
    EXPECT_THAT(targets({"d:unversioned:a", "d:unversioned:a/b", "f:a/x", "f:b", "f:t/a", "d:changes:t"}, "f:b"),
                ElementsAre("a/", "b"));
    // A click outside the selection is about the clicked row alone.
    EXPECT_THAT(targets({"f:a/x", "f:b"}, "f:a/b/y"), ElementsAre("a/b/y"));
    EXPECT_TRUE(targets({}, "f:t/a").isEmpty());
}

TEST_F(ChangingFiles, StopsTrackingAndKeepsTheFiles) {
    open({{"logs/a", "1\n"}, {"logs/b", "1\n"}, {".gitignore", "x\n"}}, {});
    IgnoringFiles::confirmStopTracking(*store, "logs", true, *project);
    store->answerDialog(true);
    settle();
    EXPECT_EQ(toast(), "Stopped tracking logs (2 files)");
    EXPECT_TRUE(repository.has("logs/a"));
    EXPECT_EQ(ignored("logs/a"), "logs/a");
    undo();
    // An empty status means that both files are tracked again and that .gitignore is as committed.
    EXPECT_EQ(status(), "");
    IgnoringFiles::stopTracking(*store, "none", false, *project);
    settle();
    EXPECT_EQ(toast(), "Git does not track “none”");
}

// ---------------------------------------------------------------------------------------------------- Renaming

TEST_F(ChangingFiles, RenamesWithTheTreeAndTheViewer) {
    open({{"src/sub/a.txt", "1\n"}, {"src/b.tar.gz", "1\n"}, {"blank ", "1\n"}}, {});
    project->files.expanded.set({"src", "src/sub"});
    Viewing::openFile(*store, "src/sub/a.txt", *project);
    project->files.reload();
    ASSERT_TRUE(waitFor([&] { return project->files.index != nullptr; }));

    RenamingFiles::askRename(*store, "src/b.tar.gz", false, *project);
    const auto& input = *store->dialog.peek()->input;
    // The input holds the whole path. The selection starts at 4, just behind "src/", so typing
    // over it keeps the folder.
    EXPECT_EQ(input.selection, (TextRange{4, 5}));
    EXPECT_FALSE(input.problemWith("src/other"));
    EXPECT_TRUE(input.problemWith("src/sub"));     // a folder of that name is there
    store->answerDialog(true, "./src/b.tar.gz/");  // the same as before
    // Accepted as it stands, this is no renaming either. If the blank at the end were trimmed, the
    // file would become "blank" and the undo stack would not be empty.
    RenamingFiles::askRename(*store, "blank ", false, *project);
    store->answerDialog(true);
    settle();
    EXPECT_TRUE(store->undoStack.isEmpty());

    RenamingFiles::rename(*store, "src", "lib/new", true, *project);
    settle();
    EXPECT_EQ(toast(), "Moved src to lib/new");
    // Expanded folders keep their state under the new path, and "lib" joins them, as the moved
    // folder would otherwise be hidden in a closed one.
    EXPECT_EQ(project->files.expanded.peek(), (QSet<QString>{"lib", "lib/new", "lib/new/sub"}));
    EXPECT_EQ(project->files.selectedID.peek(), "d:lib/new");
    EXPECT_EQ(project->browsedPath.peek(), "lib/new/sub/a.txt");
    EXPECT_EQ(store->recent, (QList<RecentFile>{{project->id, "lib/new/sub/a.txt"}}));
    undo();
    EXPECT_EQ(status(), "");
}

TEST_F(ChangingFiles, UndoesARenamingInAProjectThatIsNotShown) {
    open({{"a.txt", "1\n"}}, {});
    Viewing::openFile(*store, "a.txt", *project);
    RenamingFiles::rename(*store, "a.txt", "b.txt", false, *project);
    settle();
    const Repository other;
    other.write("new", "");
    // Names the base class because the open of ChangesTest hides it and would also point project
    // at the new repository. Here project has to stay the first one.
    StoreTest::open(other);
    undo();
    EXPECT_TRUE(repository.has("a.txt"));
    // The undo changes the first project's files but must not pull the viewer away from the one
    // that is shown.
    EXPECT_EQ(store->viewer->request.peek()->path, "new");
    Viewing::select(*store, *project);
    EXPECT_EQ(store->viewer->request.peek()->path, "a.txt");
}

TEST_F(ChangingFiles, LetsSomebodyTypeOnInAFileThatIsMovedInATerminal) {
    CodeScrollContainer container;
    container.resize(800, 600);
    open({{"a", "1\n2\n3\n4\n"}, {"folder/other", ""}}, {{"a", "one\n2\n3\n4\n"}});
    beginToType(container);
    QString last = "a";
    QByteArray line = "3 and";
    // The lambdas hold last by reference, so each move starts where the one before ended. byGit
    // also moves the entry in the index, byShell moves just the file, and committed leaves no
    // rename to be seen in the status.
    const auto byGit = [&](const QString& next) { repository.git({"mv", last, next}); };
    const auto byShell = [&](const QString& next) { files::moveItem(repository.path(last), repository.path(next)); };
    const auto committed = [&](const QString& next) {
        byGit(next);
        repository.commit("Renamed");
    };
    const std::pair<QString, std::function<void(const QString&)>> moves[] = {
        {"b", byGit}, {"c", byGit}, {"folder/d", byGit}, {"a", byGit}, {"e", byShell},
        {"f", byShell}, {"a", byShell}, {"g", committed}, {"h", committed}, {"folder/i", byShell},
    };
    for (const auto& [next, move] : moves) {
        SCOPED_TRACE((last + " to " + next).toStdString());
        move(next);
        // Typed after the move but before the store has looked again, so the editor still has the
        // old path. This text too has to end up in the moved file.
        type(" on");
        refresh(*project);
        ASSERT_TRUE(store->viewer->editor);
        ASSERT_EQ(store->viewer->editor->path, next);
        EXPECT_FALSE(store->viewer->editor->isReading);
        type(" " + next);
        EXPECT_EQ(test::saved(*store->viewer->typed), TextState::saved);
        line += " on " + next.toUtf8();
        // line grows with each move: "3 and", then "3 and on b", then "3 and on b on c". Comparing
        // the whole file shows that nothing typed is lost or doubled, and that no other line has
        // changed.
        EXPECT_EQ(repository.read(next), "one\n2\n" + line + "\n4\n");
        last = next;
    }
    // One entry after ten moves: a new path replaces the old one in the list instead of joining
    // it.
    EXPECT_EQ(store->recent, (QList<RecentFile>{{project->id, last}}));
}

// As many editors do when they save: the old version lies beside the file for a moment.
TEST_F(ChangingFiles, LetsSomebodyTypeOnInAFileThatIsOnlyPutAside) {
    CodeScrollContainer container;
    container.resize(800, 600);
    open({{"a", "1\n2\n3\n"}}, {{"a", "one\n2\n3\n"}});
    beginToType(container);
    EXPECT_EQ(test::saved(*store->viewer->typed), TextState::saved);
    files::moveItem(repository.path("a"), repository.path("a~"));
    project->following.refresh();
    // The two changes are the missing "a" and the new "a~". Seeing both proves that the store has
    // noticed the gap before the file returns.
    ASSERT_TRUE(waitFor([&] { return project->allChanges().size() == 2; }));
    // The condition is never met, so this just lets events run for 100 ms, in which the editor
    // could wrongly follow "a~" or close.
    waitFor([] { return false; }, std::chrono::milliseconds(100));
    repository.write("a", "ONE\n2\n3 and\n");
    repository.remove("a~");
    refresh(*project);
    // The editor has to have taken over "ONE" from the disk and kept its place behind "3 and", or
    // saving would bring back "one" or put the text elsewhere.
    type(" on");
    EXPECT_EQ(test::saved(*store->viewer->typed), TextState::saved);
    EXPECT_EQ(repository.read("a"), "ONE\n2\n3 and on\n");
}

TEST_F(ChangingFiles, LeavesOutOfTheCommitWhatIsRenamed) {
    open({{"a", "1\n2\n3\n"}, {"b/c", "1\n"}}, {{"a", "1\n2\nthree\n"}, {"b/c", "2\n"}});
    project->ticks.setIncluded(false, {change("b/c")});
    test::leaveOut({{false, 2, "three"}}, "a", *project);
    RenamingFiles::rename(*store, "b", "d", true, *project);
    settle();
    RenamingFiles::rename(*store, "a", "e", false, *project);
    settle();
    EXPECT_EQ(project->ticks.inclusion(change("d/c")), Inclusion::off);
    EXPECT_EQ(project->ticks.inclusion(change("e")), Inclusion::mixed);
    // Undoes just the second renaming, so "e" is "a" again while "b" is still "d".
    undo();
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::mixed);
}

TEST_F(ChangingFiles, RenamesOntoNothingThatExists) {
    // Needs a file system that tells upper from lower case. Both files exist there, so this is no
    // mere change of case, and renaming would overwrite the second one.
    open({{"README.md", "1\n"}, {"readme.md", "2\n"}}, {});
    RenamingFiles::rename(*store, "README.md", "readme.md", false, *project);
    settle();
    EXPECT_EQ(dialog(), "Could not rename");
    EXPECT_EQ(repository.read("readme.md"), "2\n");
    // The target lies outside the repository. The title says move here, since the folder would
    // change and not just the name.
    RenamingFiles::rename(*store, "README.md", "../outside", false, *project);
    settle();
    EXPECT_EQ(dialog(), "Could not move");
    EXPECT_TRUE(repository.has("README.md"));
}
