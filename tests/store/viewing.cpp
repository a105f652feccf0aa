/*
 * Checks which file the viewer shows after a selection, a refresh, a change of tab or a step
 * through a list, and what becomes of typed text when Git changes the file meanwhile. A test
 * typically begins with openWith, which commits four files and rewrites some of them. It then acts
 * through Git or by setting a selected row, calls refresh so that the project reads the new state,
 * and looks at the viewer's request. Where text is typed, a container is attached first and the
 * editor has to arrive before the test can go on.
 */
#include "canvas/CodeScrollContainer.h"
#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "model/FileTreeIndex.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "model/saved.h"
#include "settings/ChangesSettings.h"
#include "platform/files/paths.h"
#include "store/ChangeTargets.h"
#include "store/Groups.h"
#include "store/SelectedRow.h"
#include "store/Stepping.h"
#include "store/Viewing.h"
#include "store/groups/GroupChanges.h"
#include "store/search/RecentFile.h"
#include "store/store_fixture.h"

using namespace qorv;
using namespace qorv::test;

struct ViewingTest : StoreTest {
    Repository repository;
    Project* project = nullptr;

    // The four files are committed with "one" and the names in changed are then written with
    // "two", uncommitted. A name that is not among the four, such as new.txt, so becomes an
    // untracked file.
    void openWith(const QStringList& changed) {
        for (auto name : {"a.txt", "b.txt", "sub/c.txt", "same.txt"}) repository.write(name, "one\n");
        repository.commit("First");
        for (const auto& name : changed) repository.write(name, "two\n");
        project = &open(repository);
    }
    // Puts a wrapper around the project's handler for the time of one refresh. The earlier handler
    // runs first, so its work is done when the wait ends.
    void refresh() const {
        bool done = false;
        auto before = std::exchange(project->onRefreshed, {});
        project->onRefreshed = [&](Project& refreshed) {
            before(refreshed);
            done = true;
        };
        project->following.refresh();
        // An expectation and not an assertion: after a timeout the old handler must still be put
        // back, because the wrapper refers to locals of this method.
        EXPECT_TRUE(waitFor([&] { return done; }));
        project->onRefreshed = before;
    }
    const std::optional<DiffRequest>& shown() const { return store->viewer->request.peek(); }
    // "nothing" stands for an empty viewer, so tests can compare paths without looking into an
    // empty request.
    QString path() const { return shown() ? shown()->path : "nothing"; }
    // Tells where the shown text comes from, such as the working tree, the staging area or a
    // commit; false when nothing is shown.
    template <class Source>
    bool shows() const {
        return shown() && std::holds_alternative<Source>(shown()->source);
    }
};

TEST_F(ViewingTest, FollowsTheChanges) {
    openWith({"a.txt", "b.txt"});
    EXPECT_EQ(path(), "a.txt");
    project->selectedChangeID.set("f:b.txt");
    Viewing::followSelectedChange(*store, *project);
    EXPECT_EQ(path(), "b.txt");
    project->selectedChangeID.set("g:changes");  // a section: the file stays
    Viewing::updateViewer(*store);
    EXPECT_EQ(path(), "b.txt");

    project->selectedChangeID.set("f:b.txt");
    // This takes back the change of the selected file. Its row goes, and the viewer moves to the
    // change that is left.
    repository.git({"checkout", "--", "b.txt"});
    refresh();
    EXPECT_EQ(path(), "a.txt");
    project->selectedChangeID.set("g:changes");  // … as long as it has changes
    repository.commit("All");
    refresh();
    EXPECT_EQ(path(), "nothing");
    EXPECT_FALSE(project->selectedChangeID.peek());
}

TEST_F(ViewingTest, FollowsAFileThatIsStaged) {
    // Set before the project is opened, so its first list already separates staged from unstaged
    // changes.
    store->settings.changes.useStagingArea.set(true);
    openWith({"a.txt", "b.txt"});
    project->selectedChangeID.set("f:b.txt");
    Viewing::followSelectedChange(*store, *project);
    EXPECT_TRUE(shows<DiffRequest::Worktree>());
    repository.git({"add", "b.txt"});
    refresh();
    // The row of a staged change has the character 1 between prefix and path, so one file can have
    // a staged and an unstaged row at once. The selection has to move from one ID to the other.
    EXPECT_EQ(project->selectedChangeID.peek(), QString("f:") + QChar(1) + "b.txt");
    // The old ID must not stay behind in the set of selected rows.
    EXPECT_EQ(project->selectedChangeIDs.peek().size(), 1);
    EXPECT_TRUE(shows<DiffRequest::Staged>());
    EXPECT_EQ(path(), "b.txt");
}

// Staging one change after the other, one would take back the first with the second click.
TEST_F(ViewingTest, StaysAtWhatIsNotStagedYetOfAFileOfTheTree) {
    store->settings.changes.useStagingArea.set(true);
    openWith({"a.txt"});
    Viewing::openFile(*store, "a.txt", *project);
    // The first edit is staged and a second one follows, so a.txt now has a change of both kinds.
    // The viewer stays with the unstaged one.
    repository.git({"add", "a.txt"});
    repository.write("a.txt", "two\nthree\n");
    refresh();
    EXPECT_TRUE(shows<DiffRequest::Worktree>());
    EXPECT_EQ(project->selectedChangeID.peek(), "f:a.txt");
    // Now nothing unstaged is left, and the viewer goes on to the staged change.
    repository.git({"add", "a.txt"});
    refresh();
    EXPECT_TRUE(shows<DiffRequest::Staged>());
}

TEST_F(ViewingTest, ShowsFilesOfTheTree) {
    openWith({"sub/c.txt"});
    // With its folder closed the row is hidden; opening the file has to open the folder again.
    project->changes.close({"d:changes:sub"});
    Viewing::openFile(*store, "sub/c.txt", *project);  // changed: as its change, with its row in sight
    EXPECT_TRUE(shows<DiffRequest::Worktree>());
    EXPECT_EQ(project->selectedChangeID.peek(), "f:sub/c.txt");
    EXPECT_TRUE(project->changes.shown.peek().of.closed.isEmpty());
    // A file without changes has no row in the list, so the selection there is cleared.
    Viewing::openFile(*store, "same.txt", *project);
    EXPECT_TRUE(shows<DiffRequest::File>());
    EXPECT_FALSE(project->selectedChangeID.peek());

    repository.remove("same.txt");  // committed as gone, so no list has it
    repository.git({"commit", "-qam", "Gone"});
    refresh();
    // The viewer may be emptied a little after the refresh has ended, hence the wait.
    EXPECT_TRUE(waitFor([&] { return path() == "nothing"; }));
    EXPECT_FALSE(project->browsedPath.peek());
}

// Its text was saved, so nothing is lost.
TEST_F(ViewingTest, LeavesATypedFileThatIsDeletedElsewhere) {
    CodeScrollContainer container;
    openWith({"a.txt", "new.txt"});
    store->viewer->attach(container);
    project->selectedChangeID.set("f:new.txt");
    Viewing::followSelectedChange(*store, *project);
    // The editor can be absent while loading, or still be that of the file shown before, so both
    // are checked.
    ASSERT_TRUE(waitFor([&] { return store->viewer->editor && store->viewer->editor->path == "new.txt"; }));
    // The empty range at the start of the text makes this an insertion: "two" becomes "typed two".
    store->viewer->editor->change(0, [&] { return store->viewer->editor->replaceBatch({{{0, 0}, {0, 0}, "typed "}}, {}, {}); });
    ASSERT_EQ(test::saved(*store->viewer->typed), TextState::saved);
    refresh();
    EXPECT_EQ(path(), "new.txt");

    store->viewer->focus();
    // The stash takes the change of a.txt along with the untracked file, so the list is empty and
    // offers no other change to move to.
    repository.git({"stash", "--quiet", "--include-untracked"});           // by a script that brings it back
    refresh();
    // Waiting until the background calls are over as well gives a late reload its chance to close
    // the file.
    ASSERT_TRUE(waitFor([&] { return !store->viewer->isLoading && backgroundCalls() == 0; }));
    EXPECT_EQ(path(), "new.txt");
    EXPECT_TRUE(store->viewer->editor);
    repository.git({"stash", "pop", "--quiet"});
    refresh();

    // This time a.txt is still in the list, and the viewer moves there.
    repository.remove("new.txt");
    refresh();
    EXPECT_TRUE(waitFor([&] { return path() == "a.txt"; }));
}

TEST_F(ViewingTest, TellsAFileThatGitForgetsFromTheOneOnTheDisk) {
    openWith({});
    // Git now lists one path twice: as deleted from the index and as an untracked file on the
    // disk.
    repository.git({"rm", "--quiet", "--cached", "a.txt"});
    refresh();
    // Line counts can arrive after the list itself. The one added line belongs to the untracked
    // file, which comes second.
    ASSERT_TRUE(waitFor([&] { return project->allChanges().size() == 2 && project->allChanges()[1].additions == 1; }));
    // The list is copied because following a change could replace the one being walked.
    for (const FileChange& change : QList(project->allChanges())) {
        const QString row = ChangeTree::rowID(change);
        // Two changes with the same path need different row IDs, and a row must lead back to
        // exactly its own change.
        EXPECT_EQ(ChangeTree::changesForRows({row}, project->allChanges()), QList{change});
        project->selectedChangeID.set(row);
        Viewing::followSelectedChange(*store, *project);
        EXPECT_EQ(shown()->kind, change.kind);
        // The way back from the request to the change must not mix up the two either.
        EXPECT_EQ(project->changeShownBy(*shown()), change);
    }
    // Asked for by path alone, the file on the disk wins over the deleted one.
    Viewing::openFile(*store, "a.txt", *project);
    EXPECT_EQ(shown()->kind, FileChange::Kind::untracked);
}

TEST_F(ViewingTest, ShowsFilesOfTheSelectedCommit) {
    openWith({"a.txt"});
    repository.commit("Second");
    refresh();
    Viewing::showTab(*store, ProjectTab::log);
    ASSERT_TRUE(waitFor([&] { return project->log.commits.peek().size() == 2; }));
    const auto commits = project->log.commits.peek();
    // The log begins with the newest commit. "Second" has "First" as its parent, while "First" is
    // the root and has none.
    for (const auto& [commit, parent] :
         {std::pair(commits[0], std::optional(commits[1].hash)), std::pair(commits[1], std::optional<QString>())}) {
        const auto before = shown();
        // The hash changes before the details are loaded. A file from the old list must not be
        // shown under the new commit, so the request stays as it was.
        project->log.selected.set(commit.hash);
        // As when more commits have come: the list of files is still that of the last one.
        Viewing::showCommitFileSelection(*store, *project);
        EXPECT_EQ(shown(), before);
        // Once the details are there, the callback lets the viewer pick a file of this commit.
        project->loadCommitDetails([&] { Viewing::commitDetailsLoaded(*store, *project); });
        ASSERT_TRUE(waitFor([&, hash = commit.hash] {
            return shows<DiffRequest::Commit>() && std::get<DiffRequest::Commit>(shown()->source).hash == hash;
        }));
        EXPECT_EQ(std::get<DiffRequest::Commit>(shown()->source).parent, parent);
    }
}

TEST_F(ViewingTest, FindsTheLogAsGitHasItNow) {
    openWith({"a.txt"});
    // Switches to the log and waits until it holds this number of commits.
    const auto opensWith = [&](int commits) {
        Viewing::showTab(*store, ProjectTab::log);
        return waitFor([&] { return project->log.commits.peek().size() == commits; });
    };
    EXPECT_TRUE(opensWith(1));
    // The log must not be the tab in front while the commit is made, or coming back to it would
    // prove nothing.
    Viewing::showTab(*store, ProjectTab::changes);
    repository.git({"commit", "-qam", "Second"});
    // No refresh is called here: the project has to notice the commit by itself before the log is
    // opened again.
    EXPECT_TRUE(waitFor([&] { return project->status.peek().changes.isEmpty(); }));
    EXPECT_TRUE(opensWith(2));
}

TEST_F(ViewingTest, StaysClosedUntilAFileIsPicked) {
    openWith({"a.txt", "b.txt"});
    Viewing::openFile(*store, "same.txt", *project);
    // Closing the viewer must leave the selected row of the tree alone.
    project->files.selectedID.set("f:same.txt");
    Stepping::closeViewer(*store);
    EXPECT_EQ(path(), "nothing");
    EXPECT_EQ(project->files.selectedID.peek(), "f:same.txt");
    // Neither a refresh nor selecting the project again may reopen what was closed, though two
    // changes are there to show.
    refresh();
    Viewing::select(*store, *project);
    EXPECT_EQ(path(), "nothing");
    project->selectedChangeID.set("f:b.txt");
    Viewing::followSelectedChange(*store, *project);
    EXPECT_EQ(path(), "b.txt");
}

// Each list keeps its selected row while a file is looked at that is not in it, and after that was closed.
TEST_F(ViewingTest, ShowsTheSelectedRowToWhoeverAsksForIt) {
    openWith({"a.txt", "b.txt"});
    // Tries both ways back to the selected row: asking for it while same.txt is shown, and
    // stepping to the next difference after the viewer was closed. The file passed in is the one
    // that the current list has selected.
    const auto returnsTo = [&](const QString& file) {
        Viewing::openFile(*store, "same.txt", *project);
        EXPECT_EQ(path(), "same.txt");
        EXPECT_TRUE(SelectedRow::show(*store));
        EXPECT_EQ(path(), file);
        Stepping::closeViewer(*store);
        // The refresh in between must neither open a file nor lose the selected row.
        refresh();
        EXPECT_EQ(path(), "nothing");
        Stepping::stepDifference(*store, 1);
        EXPECT_EQ(path(), file);
    };
    Viewing::showTab(*store, ProjectTab::log);
    ASSERT_TRUE(waitFor([&] { return !project->log.commits.peek().isEmpty(); }));
    project->log.selected.set(project->log.commits.peek().first().hash);
    Viewing::loadCommitDetails(*store, *project);
    ASSERT_TRUE(waitFor([&] { return shows<DiffRequest::Commit>(); }));
    // The first commit contains the four files, so this row exists although sub/c.txt has no
    // change now.
    project->selectedCommitFileID.set("f:sub/c.txt");
    returnsTo("sub/c.txt");

    // The folder around the project becomes a group, whose list has a selected row of its own.
    store->projectGroups.set({parentPath(project->key)});
    Groups::openGroup(*store, parentPath(project->key));
    // Rows of a group carry a prefix made from the project's ID, so equal paths in two projects
    // stay apart.
    Groups::selectRow(GroupChangeTree::prefix(project->id) + "f:b.txt", *store);
    returnsTo("b.txt");
}

// A file that was typed in stays open when it has left the list, and its text is kept when it cannot be saved.
TEST_F(ViewingTest, KeepsWhatIsBeingTyped) {
    openWith({"a.txt", "b.txt"});
    CodeScrollContainer container;
    container.resize(800, 600);
    store->viewer->attach(container);
    project->selectedChangeID.set("f:b.txt");
    Viewing::followSelectedChange(*store, *project);
    ASSERT_TRUE(waitFor([&] { return store->viewer->editor && store->viewer->editor->path == "b.txt"; }));
    auto type = [&](const QString& text) {         // in place of the first three letters
        container.canvas->placeCaret(0, 0);
        EditorSession& editor = *store->viewer->editor;
        editor.change(0, [&] {
            return QList{editor.edit({{0, 0}, {0, 3}, text}, EditorSession::Kind::typing, *editor.selection)};
        });
    };
    // This turns "two" back into "one", so b.txt equals its commit and leaves the list. Only a.txt
    // remains there, yet the file being typed in stays open.
    type("one");                                   // as it is committed
    ASSERT_EQ(test::saved(*store->viewer->typed), TextState::saved);
    refresh();
    EXPECT_EQ(project->allChanges().size(), 1);
    EXPECT_EQ(path(), "b.txt");

    // A file without changes is shown alone, also when the list selects its first one.
    Viewing::openFile(*store, "same.txt", *project);
    ASSERT_TRUE(waitFor([&] { return store->viewer->editor && store->viewer->editor->path == "same.txt"; }));
    // Now same.txt differs from its commit and joins a.txt in the list, but the viewer goes on
    // showing it as a plain file.
    type("two");
    ASSERT_EQ(test::saved(*store->viewer->typed), TextState::saved);
    refresh();
    ASSERT_TRUE(waitFor([&] { return project->allChanges().size() == 2; }));   // the first status may be older than the file
    Viewing::followSelectedChange(*store, *project);
    EXPECT_TRUE(shows<DiffRequest::File>());

    project->selectedChangeID.set("f:a.txt");
    Viewing::followSelectedChange(*store, *project);
    // Brings b.txt back into the list while another file is shown, so it can be opened as a change
    // again.
    repository.write("b.txt", "two\n");
    refresh();
    project->selectedChangeID.set("f:b.txt");
    Viewing::followSelectedChange(*store, *project);
    ASSERT_TRUE(waitFor([&] { return store->viewer->editor && store->viewer->editor->path == "b.txt"; }));
    type("more");
    repository.remove("b.txt");
    // A folder now has the name of the file, so the typed text cannot be written there.
    repository.write("b.txt/now a folder", "");
    Stepping::closeViewer(*store);
    // The text that could not be saved must still be held under its path after the viewer was
    // closed, and the toast tells of it.
    EXPECT_TRUE(waitFor([&] { return store->viewer->typed->isMissing(repository.location(), "b.txt"); }));
    EXPECT_TRUE(store->toast.peek());
    repository.remove("b.txt");
}

// By whomever: the shown comparison is the one that Git would show now, and the text stays that of who types.
TEST_F(ViewingTest, ComparesWhatIsTypedWithWhatGitHoldsNow) {
    // The order matters, as later steps build on earlier ones. Amending replaces "New", and "More"
    // comes on top. The soft reset takes "More" from the history but not from the index, the next
    // reset clears the index too, and the third goes behind "Amended", where the file is unknown
    // to Git again. The last two add it and take it out once more.
    const QList<QStringList> steps = {{"add", "-A"},
                                      {"commit", "-qm", "New"},
                                      {"commit", "-q", "--amend", "-am", "Amended"},
                                      {"commit", "-qam", "More"},
                                      {"reset", "-q", "--soft", "HEAD~1"},
                                      {"reset", "-q"},
                                      {"reset", "-q", "HEAD~1"},
                                      {"add", "-A"},
                                      {"rm", "-qf", "--cached", "*.new"}};
    for (const bool isStaging : {false, true}) {
        store->settings.changes.useStagingArea.set(isStaging);
        openWith({"a.txt", "b.txt"});
        const QString name = isStaging ? "second.new" : "first.new";   // one that was just typed in would keep its words
        repository.write(name, "new\n");
        refresh();
        CodeScrollContainer container;
        container.resize(800, 600);
        store->viewer->attach(container);
        project->selectedChangeID.set("f:" + name);
        Viewing::followSelectedChange(*store, *project);
        ASSERT_TRUE(waitFor([&] { return store->viewer->editor && store->viewer->editor->path == name; }));
        // Refers to the viewer's own pointer, so an editor that replaces this one during a refresh
        // is seen too.
        const auto& editor = store->viewer->editor;
        QString typed = "new";
        for (const QStringList& step : steps) {
            SCOPED_TRACE((isStaging ? "staging: " : "") + step.join(' ').toStdString());
            // The first word is saved before Git acts. The second follows with no Git step, so the
            // comparison must hold still while the text grows.
            for (const char* word : {" one", " two"}) {
                editor->change(0, [&] {
                    // The text typed so far gives the end of the first line, where the next word
                    // is appended.
                    const TextPosition end{0, int(typed.size())};
                    return QList{editor->edit({end, end, word}, EditorSession::Kind::typing, {end, end})};
                });
                typed += word;
                ASSERT_EQ(test::saved(*store->viewer->typed), TextState::saved);
                // Compared as a QByteArray, since two char pointers would be compared by address.
                if (word == QByteArray(" one")) repository.git(step);
                refresh();
                // Without the staging area an added file is as new as an unknown one.
                const QString version = (isStaging ? ":0:" : "HEAD:") + name;
                // The command ends with 0 if Git has this version. Otherwise the editor must have
                // no base at all, which differs from an empty one.
                const bool isKept = repository.status({"cat-file", "-e", version}) == 0;
                // The helper returns output without its last newline, so that is put back before
                // comparing bytes.
                const std::optional<QByteArray> kept = isKept ? std::optional((repository.git({"show", version}) + '\n').toUtf8())
                                                              : std::nullopt;
                EXPECT_TRUE(waitFor([&] { return !store->viewer->isLoading && editor && editor->base == kept; }));
                ASSERT_TRUE(editor);
                // Whatever the base became, the words typed so far must be there unchanged.
                EXPECT_EQ(editor->lines().first(), typed);
            }
        }
    }
}

// Written and staged at once, as agents do: the file never was in the list of what is not staged.
TEST_F(ViewingTest, ComparesWhatIsTypedWithWhatOthersHaveStagedMeanwhile) {
    store->settings.changes.useStagingArea.set(true);
    openWith({"a.txt"});
    CodeScrollContainer container;
    container.resize(800, 600);
    store->viewer->attach(container);
    project->selectedChangeID.set("f:a.txt");
    Viewing::followSelectedChange(*store, *project);
    const auto& editor = store->viewer->editor;
    ASSERT_TRUE(waitFor([&] { return editor && editor->path == "a.txt"; }));
    editor->change(0, [&] { return QList{editor->edit({{0, 3}, {0, 3}, " words"}, EditorSession::Kind::typing, {})}; });
    ASSERT_EQ(test::saved(*store->viewer->typed), TextState::saved);
    // Refreshes and waits until the editor's base is this text, with a limit of ten seconds.
    const auto isComparedWith = [&](const QByteArray& text) {
        refresh();
        return waitFor([&] { return !store->viewer->isLoading && editor->base == text; }, std::chrono::seconds(10));
    };
    // The commit includes the saved words, so "two words" is now what the file is compared with.
    repository.git({"commit", "-qam", "All"});
    EXPECT_TRUE(isComparedWith("two words\n"));
    for (const char* text : {"three\n", "four\n"}) {
        // No refresh comes between writing and staging, so the project sees just the result.
        repository.write("a.txt", text);
        repository.git({"add", "a.txt"});
        EXPECT_TRUE(isComparedWith(text)) << text;
    }
}

TEST_F(ViewingTest, RemembersFortyFiles) {
    Project& project = add("/some/where");
    // Files 0 to 40 are one more than the list holds, so 0 drops out. Noting 7 again moves it to
    // the front without a second entry, which leaves 1 as the oldest.
    for (int i = 0; i < 41; i++) Viewing::noteRecent(*store, QString::number(i), project);
    Viewing::noteRecent(*store, "7", project);
    EXPECT_EQ(store->recent.size(), 40);
    EXPECT_EQ(store->recent.first().path, "7");
    EXPECT_EQ(store->recent.last().path, "1");
}

// ---------------------------------------------------------------------------------------------------- Stepping

TEST_F(ViewingTest, StepsThroughTheListAndStopsAtItsEnds) {
    openWith({"a.txt", "b.txt", "sub/c.txt"});
    project->changes.close({"d:changes:sub"});
    QStringList seen{path()};
    // The set of selected rows is what a rollback would act on, so stepping has to replace it and
    // not add to it.
    project->selectedChangeIDs.set({"f:a.txt"});
    // nextFileStep tells where a step would lead without taking it; stepFile must then arrive
    // there.
    while (auto next = Stepping::nextFileStep(*store, 1)) {
        ASSERT_TRUE(Stepping::stepFile(*store, 1));
        EXPECT_EQ(path(), next->path);
        EXPECT_EQ(selectedChanges(*project).size(), 1) << "the files left behind would be rolled back too";
        seen.append(path());
    }
    EXPECT_FALSE(Stepping::stepFile(*store, 1));
    // Compared as sets, because the order of the rows does not matter here.
    EXPECT_EQ(QSet<QString>(seen.begin(), seen.end()), (QSet<QString>{"a.txt", "b.txt", "sub/c.txt"}));
    while (Stepping::stepFile(*store, -1)) seen.removeLast();
    // Each step back removed one name, so what is left is the first file, and that is the one
    // shown.
    EXPECT_EQ(seen, QStringList{path()});
    // Stepping to sub/c.txt opened the folder that was closed above.
    EXPECT_TRUE(project->changes.shown.peek().of.closed.isEmpty());

    // The filter leaves b.txt alone. From the section's own row both directions lead to it.
    project->changes.filter("b.t");
    project->selectedChangeID.set("g:changes");
    EXPECT_EQ(Stepping::nextFileStep(*store, 1)->path, "b.txt");
    EXPECT_EQ(Stepping::nextFileStep(*store, -1)->path, "b.txt");
}

TEST_F(ViewingTest, StepsThroughTheTreeFromAFileOfTheTree) {
    openWith({"b.txt"});
    // Stepping through the tree needs its rows, which are there only after loading.
    project->files.reload();
    ASSERT_TRUE(waitFor([&] { return !project->files.rows().isEmpty(); }));
    Viewing::openFile(*store, "a.txt", *project);
    EXPECT_EQ(Stepping::nextFileStep(*store, 1)->list, Stepping::FileStep::List::tree);
    ASSERT_TRUE(Stepping::stepFile(*store, 1));
    EXPECT_EQ(path(), "b.txt");  // which is a change, so its list goes on
    // It is the only change, so that list ends here although the tree has more files.
    EXPECT_FALSE(Stepping::stepFile(*store, 1));
    // In the log the list of changes is not in front, so from the same file the step goes on
    // through the tree.
    Viewing::showTab(*store, ProjectTab::log);
    Viewing::openFile(*store, "b.txt", *project);
    ASSERT_TRUE(Stepping::stepFile(*store, 1));
    EXPECT_EQ(path(), "same.txt");
}

TEST_F(ViewingTest, OpensAGroupWhereSomethingHasChanged) {
    const Folder place;
    openWith({"b.txt"});
    add(place.path("quiet"));
    store->projectGroups.set({repository.path().section('/', 0, -2)});
    Project& other = add("/other");
    // Another project is selected first, so that opening the group has to change the selection.
    store->selectedProjectID.set(other.id);
    // A folder that is not among the groups must not become active.
    Groups::openGroup(*store, "/nowhere");
    EXPECT_FALSE(Groups::activeGroup(*store));
    Groups::openGroup(*store, store->projectGroups.peek().first());
    EXPECT_TRUE(Groups::activeGroup(*store));
    EXPECT_EQ(store->selectedProject(), project);
    EXPECT_EQ(path(), "b.txt");
    // Showing another tab leaves the group.
    Viewing::showTab(*store, ProjectTab::log);
    EXPECT_FALSE(Groups::activeGroup(*store));
}
