/*
 * Drives the panel in which a commit is written, and its neighbours, with a Git repository and the
 * store of the fixture. A test gives the repository its contents, then opens it as the selected
 * project and waits until its status has been read. From there it either puts a made-up status
 * into the project's model or types and clicks like a user, and compares what is on screen, the
 * message kept in the project and Git's own log. The views share that model, so a change made
 * there has to show without the panel being built again.
 */
#include "model/Following.h"
#include "store/AddingProjects.h"
#include "store/Groups.h"
#include "store/Viewing.h"
#include "store/committing/Committing.h"
#include "support.h"

#include "model/ChangeList.h"
#include "model/Ticks.h"
#include "platform/files/paths.h"
#include "support/repository.h"
#include "ui/changes/ChangesList.h"
#include "ui/changes/CommitPanel.h"
#include "ui/changes/GroupPanel.h"
#include "ui/changes/StopCommitButton.h"

#include <QPlainTextEdit>

namespace qorv {
namespace {

using namespace view;

struct CommitPanels : UiTest {
    test::Repository repository;
    std::shared_ptr<Project> project;

    // Call it once the repository has the contents the test needs. It waits for the first reading
    // to end, since a refresh still running could replace a status that a test sets by hand
    // afterwards.
    void open() {
        project = std::make_shared<Project>(repository.location());
        store->attach(project);
        Viewing::select(*store, *project);
        ASSERT_TRUE(test::waitFor([&] { return project->hasLoaded.peek() && !project->isRefreshing.peek(); }));
        show(View(CommitPanel{.project = project, .columnHeight = 500}).provide(store.get()), {300, 300});
    }
    QPlainTextEdit& editor() const { return *window->findChild<QPlainTextEdit*>(); }
};

TEST_F(CommitPanels, SaysWhatTheNextCommitTakes) {
    repository.commit("First", "a", "1\n");
    open();
    const QString hash = repository.head().left(7);
    const auto modified = [](const QString& path, FileChange::Kind kind = FileChange::Kind::modified) {
        return FileChange{.path = path, .kind = kind, .additions = 3, .deletions = 1};
    };
    const auto staged = [&](const QString& path) {
        FileChange change = modified(path);
        change.stage = FileChange::Stage::staged;
        return change;
    };
    const RepoStatus ticked{.branch = "main",
                            .headOID = repository.head(),
                            .changes = {modified("a"), modified("b"), modified("new", FileChange::Kind::untracked)}};
    // Both start as copies, so branch, head and the three files stay equal and just the split or
    // the merge makes the difference.
    RepoStatus split = ticked, merging = ticked;
    split.isSplit = true;
    split.halves = {staged("a")};
    merging.operation = RepoOperation::merge;
    for (FileChange& change : merging.changes) change.indexState = change.kind == FileChange::Kind::untracked ? u'?' : u'M';

    struct Case {
        RepoStatus status;
        bool amend;
        QString text, button;
    };
    // A merge wins over amending: the last case has amend set, yet the button finishes the merge.
    const Case cases[]{
        {ticked, false, "2 of 3 files to commit · 1 in part", "Commit"},
        {ticked, true, "Amending " + hash + ", adding 2 of 3 files · 1 in part", "Amend Commit"},
        {split, false, "1 file staged to commit", "Commit"},
        {split, true, "Amending " + hash + ", adding 1 staged file", "Amend Commit"},
        {merging, true, "Finishing the merge: what it brought, plus the ticked files", "Commit Merge"},
    };
    for (const auto& [status, amend, text, button] : cases) {
        project->changes.ask([&](auto& asked) { asked.usesStagingArea = status.isSplit; });
        project->following.show(status);
        // A purpose turns the panel to amending, and its absence back to a new commit, so the
        // cases can follow each other on one panel.
        project->messageBox.purpose.set(amend ? std::optional(MessageBox::Purpose{.message = "First"}) : std::nullopt);
        // No tick is set by hand, so the defaults count: a and b are in, the untracked file is
        // out, which makes 2 of 3. One line of a is left out, hence 1 in part.
        project->ticks.choose({.ticks = {}, .leftOut = {{"a", {.lines = {{.isOut = true}, {}}}}}});
        EXPECT_TRUE(has(text)) << text.toStdString();
        EXPECT_TRUE(has(button)) << button.toStdString();
        // Counts what is really taken: 3 - 1 additions of a, plus 3 of b, give 5. The one staged
        // file of the split status has 3.
        EXPECT_EQ(has("+5"), !status.isSplit);
    }
}

TEST_F(CommitPanels, OffersToWriteNoMessageThatGitHas) {
    repository.commit("First", "a", "1\n");
    repository.write("a", "2\n");
    open();
    Probe panel(View(CommitPanel{.project = project, .columnHeight = 500}).provide(store.get()), {400, 300});
    const QString offer = "Generate the commit message with AI: set up the command first";
    EXPECT_TRUE(panel.has(offer));
    // The status as it was read, with just the operation changed: the merge alone, for which Git
    // has a message ready, must make the offer go.
    RepoStatus merging = project->status.peek();
    merging.operation = RepoOperation::merge;
    project->following.show(merging);
    panel.settle();
    EXPECT_FALSE(panel.has(offer));
}

TEST_F(CommitPanels, StayWholeWhereThereIsNoRoomForTheList) {
    repository.commit("First", "a", "1\n");
    for (int i = 0; i < 20; i++) repository.write(QString("file %1").arg(i), "1\n");
    open();
    project->messageBox.purpose.set(MessageBox::Purpose{.message = "First"});
    // Far too low for 20 files. Both buttons still have to lie wholly within these 200 by 110.
    const QRectF room(0, 0, 200, 110);
    Probe panel(View(ChangesList{.project = project}).provide(store.get()), room.size());
    for (const char* part : {"Amend Commit", "More ways to commit"}) EXPECT_TRUE(room.contains(panel.find(part).frame())) << part;
}

TEST_F(CommitPanels, CommitsFromTheKeyboard) {
    repository.commit("First", "a", "1\n");
    repository.write("a", "2\n");
    open();
    // The editor does not get the keyboard at once, and keys sent before that would go elsewhere.
    Committing::revealChanges(*store);
    ASSERT_TRUE(test::waitFor([&] { return editor().hasFocus(); }));
    robot::type(window.get(), "Second");
    press("↩");
    robot::type(window.get(), "a\u00A0:");          // as French writes
    // Qt's toPlainText() turns a no-break space into an ordinary one, so the message has to be
    // taken from the editor in a way that keeps U+00A0.
    EXPECT_EQ(project->commitMessage.peek(), "Second\na\u00A0:");

    robot::compose("ni");                          // of an input method: its keys are its own
    EXPECT_EQ(project->commitMessage.peek(), "Second\na\u00A0:");
    robot::compose("你");                          // still underlined when it is committed
    // The shortcut has to take the underlined text into the message first, or the log would lack
    // its last character.
    press("⌘↩");
    ASSERT_TRUE(test::waitFor([&] { return !project->work->isCommitting.peek(); }));
    EXPECT_EQ(repository.git({"log", "-1", "--format=%B"}).trimmed(), "Second\na\u00A0:你");
    EXPECT_TRUE(test::waitFor([&] { return editor().toPlainText().isEmpty(); }));
    editor().undo();                               // nothing that stood there is out of reach
    EXPECT_EQ(project->commitMessage.peek(), "Second\na\u00A0:你");
}

TEST_F(CommitPanels, ADoubleClickStopsACommitGently) {
    const auto stopped = std::make_shared<Project>(repository.location());
    const auto commit = stopped->work->beginCommit();
    stopped->work->isCommitSlow.set(true);
    Probe probe(StopCommitButton{.projects = {stopped}}, {200, 50});
    // Two quick clicks count as one: the commit is asked to stop, but not ended. That takes a
    // further click on the button, which now reads Stopping….
    probe.find("Stop").click({}, 2);
    EXPECT_TRUE(*stopped->work->commitStop());
    EXPECT_FALSE(*stopped->work->commitEnd()) << "the hooks may still bring back what they have put aside";
    probe.find("Stopping…").click();
    EXPECT_TRUE(*stopped->work->commitEnd());
}

// Its title is longer than the narrowest panel.
TEST_F(CommitPanels, KeepTheButtonOfAGroupInside) {
    test::Repository other;
    // The group is the folder that holds both test repositories, so they have to lie next to each
    // other.
    const QString both = parentPath(other.path());
    for (const auto* each : {&repository, &other}) {
        each->commit("Begin", "a", "1\n");
        each->write("a", "2\n");
        AddingProjects::addFolders(*store, {each->location()});
    }
    const auto hasChanges = [](const auto& each) { return !each->allChanges().isEmpty(); };
    // The title counts repositories, so the changes of both must have been read before the group
    // is opened.
    ASSERT_TRUE(test::waitFor([&] { return std::ranges::count_if(store->projects.peek(), hasChanges) == 2; }));
    store->projectGroups.set({both});
    Groups::openGroup(*store, both);
    setInterfaceSize(17);
    Probe probe(View(GroupPanel{.folder = both}).provide(store.get()), {273, 500});
    ASSERT_TRUE(test::waitFor([&] { return probe.has("Commit to 2 Repositories"); }));
    EXPECT_LE(probe.find("Commit to 2 Repositories").frame().right(), 273);
}

}  // namespace
}  // namespace qorv
