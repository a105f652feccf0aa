/*
 * Checks which changes, hunks and lines go into the next commit, and that what was left out stays
 * out while Git or other programs move the files about. The first tests feed a made-up status to a
 * project and read its ticks back. Those built on LeftOut work in a real repository: they change
 * files or run Git, refresh, and compare one string that sums up the state of the files. Choices
 * belong to the place of a repository rather than to one Project, so several projects can share
 * them and tests must clear them. After a change on disk, the status has to be refreshed before
 * the ticks are asked.
 */
#include "git/Git.h"
#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/KeptChoices.h"
#include "model/PickableChange.h"
#include "model/Ticks.h"
#include "model/ViewerModel.h"
#include "model/leaving_out.h"
#include "platform/files/paths.h"
#include "platform/files/realplaces.h"
#include "platform/text/hash.h"
#include "project_fixture.h"
#include "settings/Settings.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace qorv {
namespace {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;
using test::paths;
using test::projectOf;

// Without a choice of the user, the modified and the added file are ticked and the untracked one
// is not. The expectations on stored ticks rest on this default.
const FileChange modified{.path = "modified"}, untracked{.path = "untracked", .kind = Kind::untracked},
    added{.path = "added", .kind = Kind::added};

// A project without a repository behind it: the status is handed in by following.show. It records
// what the ticks ask to be tracked and how often they report a change.
struct Ticked {
    std::shared_ptr<Project> project = projectOf(Location::folder("/x"));
    QStringList tracked;                           // "+path", "-path"
    int told = 0;

    Ticked() {
        // Several tests use the same folder, and choices outlive a Project, so what an earlier
        // test chose has to go first.
        project->ticks.choose({});
        project->following.show({.changes = {modified, untracked, added}});
        // Set only after the choices and the status, so the setup itself leaves no trace in
        // tracked or told. The callbacks hold this, so a Ticked must stay where it was made.
        project->ticks.onTrack = [this](bool track, const QList<FileChange>& changes) {
            for (const FileChange& change : changes) tracked.append((track ? '+' : '-') + change.path);
        };
        project->ticks.onChanged = [this] { told++; };
    }
};

TEST(Inclusion, RemembersOnlyTicksThatDifferFromTheDefault) {
    Ticked ticked;
    Project& project = *ticked.project;
    EXPECT_EQ(paths(project.ticks.includedChanges()), (QStringList{"modified", "added"}));

    project.ticks.setIncluded(true, {untracked});
    // Only the untracked and the added file lead to a call of onTrack. Leaving out the modified
    // one is a matter of its tick alone, so "-modified" is not expected.
    project.ticks.setIncluded(false, {modified, added});
    EXPECT_EQ(paths(project.ticks.includedChanges()), QStringList("untracked"));
    EXPECT_EQ(ticked.tracked, (QStringList{"+untracked", "-added"}));

    project.ticks.setIncluded(true, {modified, added});
    project.ticks.setIncluded(false, {untracked});
    // Back at the default, the entries are removed rather than kept with the default value.
    EXPECT_TRUE(project.ticks.choices().ticks.isEmpty());
    ticked.told = 0;
    // The file is ticked already, so nobody is told. A call that changes nothing must stay silent.
    project.ticks.setIncluded(true, {modified});
    EXPECT_EQ(ticked.told, 0);
    // A choice for a path that is not in the status still counts as a change and is reported once.
    project.ticks.choose({.ticks = {{"gone", true}}, .leftOut = {}});
    EXPECT_EQ(ticked.told, 1);
}

TEST(Inclusion, LeavesItToTheIndexWhereThatIsUsed) {
    Ticked ticked;
    Project& project = *ticked.project;
    FileChange staged = modified, unstaged = modified;
    staged.stage = Stage::staged;
    unstaged.stage = Stage::unstaged;
    // The status carries both views of the file: the change as a whole, and its staged and
    // unstaged halves. Which of them allChanges gives depends on the setting below, not on isSplit
    // alone.
    project.following.show({.changes = {modified}, .halves = {staged, unstaged}, .isSplit = true});
    EXPECT_EQ(project.allChanges(), QList<FileChange>{modified});
    project.changes.ask([](auto& asked) { asked.usesStagingArea = true; });
    EXPECT_EQ(project.allChanges(), (QList<FileChange>{staged, unstaged}));
    // With the staging area in use, the stage of a half decides whether it is included. No tick is
    // looked up.
    EXPECT_EQ(project.ticks.includedChanges(), QList<FileChange>{staged});

    QList<FileChange> toStage;
    project.ticks.onStage = [&](bool stage, const QList<FileChange>& changes) {
        if (stage) toStage = changes;
    };
    // Ticking the unstaged half becomes a request to stage it. The choices stay empty, so the
    // index remains the one place where this is recorded.
    project.ticks.setIncluded(true, {unstaged});
    EXPECT_EQ(toStage, QList<FileChange>{unstaged});
    EXPECT_TRUE(project.ticks.choices().ticks.isEmpty());
}

// Makes a diff from given lines and hunks, without Git. A hunk is start and count on the left,
// then start and count on the right, from zero: {3, 0, 3, 1} takes nothing away at 3 and adds one
// line there. The change is always the modified file, so a caller with another file must replace
// it.
PickableChange shown(const QStringList& left, const QStringList& right, const QList<Hunk>& hunks) {
    const auto old = std::make_shared<TextBuffer>(left), now = std::make_shared<TextBuffer>(right);
    return {modified, std::make_shared<DiffDocument>(old, now, hunks, LanguageSpec::text())};
}

// Two hunks: line 1 replaced, a line added at the end.
PickableChange twoHunks() { return shown({"a", "b", "c"}, {"a", "B", "c", "d"}, {{1, 1, 1, 1}, {3, 0, 3, 1}}); }

TEST(Inclusion, LeavesOutHunksAndLines) {
    Ticked ticked;
    Project& project = *ticked.project;
    const PickableChange change = twoHunks();
    // The flag tells the old side from the new one, the number counts from zero on that side, and
    // the text belongs to the identity of the line.
    const ChangeLine oldB{true, 1, "b"}, newB{false, 1, "B"}, newD{false, 3, "d"};

    project.ticks.toggleHunk(0, change);
    EXPECT_EQ(project.ticks.leftOutLines(change), (QSet<ChangeLine>{oldB, newB}));
    EXPECT_EQ(project.ticks.inclusion(modified), Inclusion::mixed);
    // The left-out lines as bare numbers for each side: "b" and "B" both stand at 1.
    EXPECT_EQ(project.ticks.of(change), (CommitTicks{true, {1}, {1}}));
    // The halves of a replaced line can be chosen one by one. Here "b" is taken away by the commit
    // while "B" stays out.
    project.ticks.includeLines(true, {oldB}, change);
    EXPECT_EQ(project.ticks.leftOutLines(change), QSet<ChangeLine>{newB});

    // Half of a hunk left out: the hunk goes out as a whole, then comes back as a whole.
    project.ticks.toggleHunk(0, change);
    project.ticks.toggleHunk(0, change);
    EXPECT_EQ(project.ticks.inclusion(modified), Inclusion::on);

    // A file without any line is not ticked; one hunk of it leaves out the others.
    project.ticks.toggleHunk(0, change);
    // Hunk 0 is out already, so this takes the last line away and the file turns from mixed to
    // off.
    project.ticks.toggleHunk(1, change);
    EXPECT_EQ(project.ticks.inclusion(modified), Inclusion::off);
    EXPECT_EQ(paths(project.ticks.includedChanges()), QStringList("added"));
    // Ticking hunk 1 in a file that is off brings back only "d". The two lines of hunk 0 are still
    // left out.
    project.ticks.toggleHunk(1, change);
    EXPECT_EQ(project.ticks.leftOutLines(change), (QSet<ChangeLine>{oldB, newB}));

    // Ticking the whole file also forgets the lines left out of it, so no entry remains.
    project.ticks.setIncluded(true, {modified});
    EXPECT_TRUE(project.ticks.choices().leftOut.isEmpty());
}

// Also before the list has heard of the edit.
TEST(Inclusion, KeepsLinesLeftOutWhereTheyGo) {
    // The lines are left out in the diff of twoHunks and then looked for in a newer one. The first
    // case puts two lines on top, so "d" moves from 3 to 5. In the second, "B" has become "BB" in
    // the same place.
    const struct {
        PickableChange now;
        // The hunk to leave out, counted in twoHunks and not in the newer diff.
        int toggled;
        QSet<ChangeLine> leftOut;
    } cases[] = {
        {shown({"a", "b", "c"}, {"new", "new", "a", "b", "c", "d"}, {{0, 0, 0, 2}, {3, 0, 5, 1}}), 1, {{false, 5, "d"}}},
        // Else the commit would hold "b" and its new version, one below the other.
        {shown({"a", "b", "c"}, {"a", "BB", "c", "d"}, {{1, 1, 1, 1}, {3, 0, 3, 1}}), 0, {{true, 1, "b"}, {false, 1, "BB"}}},
    };
    for (const auto& [now, toggled, leftOut] : cases) {
        Ticked ticked;
        ticked.project->ticks.toggleHunk(toggled, twoHunks());
        // Nothing is refreshed in between: the newer diff alone must be enough to find the lines
        // again.
        EXPECT_EQ(ticked.project->ticks.leftOutLines(now), leftOut);
        ticked.project->ticks.choose({});
    }
}

TEST(Inclusion, PicksBothHalvesOfAChangedLine) {
    const PickableChange change = twoHunks();
    const QSet<ChangeLine> both = {{true, 1, "b"}, {false, 1, "B"}};
    // A place on one side is enough to get the old and the new line of a replacement.
    EXPECT_EQ(change.linesAt({{Side::left, 1}}), both);
    EXPECT_EQ(change.linesAt({{Side::right, 0}, {Side::right, 1}, {Side::right, 2}}), both);
    EXPECT_EQ(change.linesAt({{Side::right, 3}}), (QSet<ChangeLine>{{false, 3, "d"}}));
    EXPECT_TRUE(change.linesAt({{Side::left, 2}}).isEmpty());
}

TEST(Inclusion, OffersLinesOnlyOfPlainLocalChanges) {
    const test::Repository repo;
    // The same text in UTF-16 with a byte order mark. It makes a second changed file, which the
    // list puts after "a".
    repo.write("wide", *encode(u"\uFEFF1\n2\n", Encoding::Utf16LE));
    repo.commit("First", "a", "1\n");
    repo.write("wide", *encode(u"\uFEFF1\nzwei\n", Encoding::Utf16LE));
    repo.write("a", "2\n");
    const auto project = projectOf(repo.location());
    ASSERT_TRUE(test::refreshed(*project));
    const auto viewer = std::make_shared<ViewerModel>(Settings::shared());
    const auto offers = [&](const DiffRequest& request) {
        viewer->open(request);
        // What the viewer shows is the thing being asked about, so its reading has to be finished
        // first.
        EXPECT_TRUE(test::waitFor([&] { return !viewer->isLoading.peek(); }));
        return PickableChange::shownIn(*viewer, *project).has_value();
    };
    const FileChange change = project->allChanges().first();
    EXPECT_TRUE(offers(project->diffRequest(change, false)));
    // The viewer still shows the diff accepted a moment ago. Comparing with a branch is enough to
    // refuse its lines, and it is undone below so that the other cases depend on their requests
    // alone.
    project->comparison.set(Comparison{.target = "main", .title = "main"});
    EXPECT_FALSE(PickableChange::shownIn(*viewer, *project));
    project->comparison.set({});

    EXPECT_FALSE(offers(project->diffRequest(change, true)));
    EXPECT_FALSE(offers(project->diffRequest(project->allChanges().last(), false)));       // of UTF-16 all or nothing
    EXPECT_FALSE(offers({.root = project->url, .path = "a", .source = DiffRequest::File{}}));
    // The hash names the very commit HEAD is at, so the texts would be the same as in the accepted
    // diff. A request with a fixed commit as its base gets no lines all the same.
    EXPECT_FALSE(offers({.root = project->url, .path = "a", .source = DiffRequest::Worktree{repo.head()}}));
}

// ---------------------------------------------------------------------------------------------------- What was left out

// A repository with a file that is left out whole and one that is left out in part, seen by one or several windows.
struct LeftOut : testing::Test {
    // Leaves out "folder/whole" by its tick and one of two changes in "folder/part" by its lines.
    // That file begins with 11, so 25 stands at 14 counted from zero. The other change,
    // "thirteen", stays in and makes the file mixed.
    void SetUp() override {
        repo.write("folder/whole", lines(1, 9));
        repo.write("folder/part", lines(11, 30));
        repo.write("other", "1\n");
        repo.commit("First");
        repo.write("folder/whole", lines(1, 9).replace("5\n", "token=abc\n"));
        repo.write("folder/part", lines(11, 30).replace("13\n", "thirteen\n").replace("25\n", "password=hunter2\n"));
        open();
        project->ticks.setIncluded(false, {change("folder/whole")});
        test::leaveOut({{true, 14, "25"}, {false, 14, "password=hunter2"}}, "folder/part", *project);
        EXPECT_EQ(seen(), "folder/part mixed, folder/whole off");
        // Waits for the work that leaving out sets off, so a test does not begin in the middle of
        // it.
        rest();
    }
    // Empties what is kept for the place, which would otherwise outlive the project.
    void TearDown() override { project->ticks.choose({}); }

    // One number in each line, both ends included. The line of n stands at n - from, and nothing
    // comes out if from is greater than to.
    static QByteArray lines(int from, int to) {
        QByteArray text;
        for (int i = from; i <= to; i++) text += QByteArray::number(i) + '\n';
        return text;
    }
    // Opens another project on the same repository, as a second window would. The one before lives
    // on only if the test has kept a pointer to it.
    void open() {
        project = projectOf(repo.location());
        refresh();
    }
    // One task sets off the next, a turn of the event loop later.
    void rest() const {
        int idleTurns = 0;
        ASSERT_TRUE(test::waitFor([&] {
            const bool isIdle = backgroundCalls() == 0 && !project->isRefreshing.peek();
            // Counts idle turns in a row, and one busy turn sets the count back: idle, idle, busy
            // gives 1, 2, 0. It takes eleven in a row to pass, so a pause between two tasks is not
            // taken for the end.
            return (idleTurns = isIdle ? idleTurns + 1 : 0) > 10;
        }));
    }
    void refresh() const {
        // A failed assertion leaves only this function, and the test goes on with the old status.
        ASSERT_TRUE(test::refreshed(*project));
        rest();
    }
    // Looks in the list as last refreshed. A path that is not there gives an empty change and no
    // failure, so refresh before asking for a new file.
    FileChange change(const QString& path) const {
        for (const FileChange& change : project->allChanges())
            if (change.path == path) return change;
        return {};
    }
    // Names each file of the list in its order, so a file too many or too few fails a comparison
    // as well as a wrong tick. It is empty when nothing has changed.
    QString seen() const {
        QStringList files;
        for (const FileChange& change : project->allChanges()) {
            const Inclusion inclusion = project->ticks.inclusion(change);
            files.append(change.path + (inclusion == Inclusion::on ? " on" : inclusion == Inclusion::off ? " off" : " mixed"));
        }
        return files.join(", ");
    }
    // Refreshes after each command, not once at the end. The project thus sees the states in
    // between, such as the one in which a stash has taken the changes away.
    void run(const QList<QStringList>& commands) const {
        for (const QStringList& command : commands) {
            repo.git(command);
            refresh();
        }
    }

    // Declared before the project, so it is destroyed after it.
    const test::Repository repo;
    std::shared_ptr<Project> project;
};

TEST_F(LeftOut, StaysOutWhileItIsPutAside) {
    // After the first command the files are no longer in the status, and the commit moves HEAD
    // before they return. Neither may cost them their choices.
    run({{"stash"}, {"commit", "--quiet", "--allow-empty", "--message=Meanwhile"}, {"stash", "pop"}});
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off");
}

// It empties the file first. What comes in place of the lines stays out as well.
TEST_F(LeftOut, StaysOutWhileAProgramWritesTheFileAnew) {
    // The left-out line itself changes to another text, so looking for the old text would not find
    // it.
    const QByteArray next = repo.read("folder/part").replace("hunter2", "secret");
    // Opening the file empties it at once, and it stays so until the thread writes.
    std::ofstream file(repo.path("folder/part").toStdString(), std::ios::trunc);
    // Uses next and file by reference. Being declared after them, it is joined before they are
    // destroyed.
    const std::jthread program([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(120));
        file << next.constData() << std::flush;
        file.close();
    });
    // The first reading can meet the empty file, in which the left-out line is missing. The second
    // gives the choices a chance to find their lines again.
    refresh();
    refresh();
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off");
}

TEST_F(LeftOut, StaysOutUnderOtherNames) {
    run({{"mv", "folder", "moved"}});
    EXPECT_EQ(seen(), "moved/part mixed, moved/whole off");
    run({{"mv", "moved", "folder"}});
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off");
    // A pull may bring the new names.
    run({{"stash"}, {"mv", "folder", "pulled"}, {"commit", "--quiet", "--message=Moved"}, {"stash", "pop"}});
    // Here the rename is part of HEAD, and Git brings the stashed edits to the new paths when it
    // puts them back. The choices were made for the old ones.
    EXPECT_EQ(seen(), "pulled/part mixed, pulled/whole off");
}

// To make one commit of several.
TEST_F(LeftOut, TakesNothingAlongWhenCommitsAreTakenBack) {
    // Five lines come before it, so it stands at 5 counted from zero.
    const QSet<ChangeLine> secret = {{false, 5, "password=hunter2"}};
    repo.write("part", lines(1, 9));
    repo.write("whole", lines(1, 9));
    repo.git({"add", "part", "whole"});
    // The paths keep the files of the fixture out of this commit. They must still be uncommitted
    // changes later on.
    repo.git({"commit", "--quiet", "--message=More", "--", "part", "whole"});
    // This file gets a second change, the "10" at its end, and loses only the password by its
    // lines. The other gets the password alone and is left out by its tick.
    repo.write("part", lines(1, 5) + "password=hunter2\n" + lines(6, 9) + "10\n");
    repo.write("whole", lines(1, 5) + "password=hunter2\n" + lines(6, 9));
    refresh();
    test::leaveOut(secret, "part", *project);
    project->ticks.setIncluded(false, {change("whole")});
    refresh();
    run({{"reset", "--soft", "HEAD~1"}});
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off, part mixed, whole mixed");
    for (const QString path : {"part", "whole"}) {
        const auto versions = WorkingTree::versionsToCommit(change(path), project->url);
        // The string above shows only that something is out. This makes sure that it is the
        // password and nothing else.
        EXPECT_EQ(project->ticks.choices().leftOut[path].leftOut(versions.sides), secret) << qPrintable(path);
    }
}

TEST_F(LeftOut, StaysOutInOtherWindows) {
    const auto first = project;
    open();
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off");
    project->ticks.setIncluded(true, {change("folder/whole")});
    // The first project is not refreshed: a choice made in one window holds in the other at once.
    EXPECT_EQ(first->ticks.inclusion(change("folder/whole")), Inclusion::on);
    first->ticks.setIncluded(false, {change("folder/whole")});
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off");
}

// As while nobody can see it. It must not take away what it does not know, nor keep both busy.
TEST_F(LeftOut, StaysOutBesideAWindowThatKnowsOnlyAnOlderStatus) {
    open();
    const auto hidden = project;
    // Stands for a window out of sight. The test does not refresh it again, so its list does not
    // have the file written below.
    hidden->isVisibleProvider = [] { return false; };
    open();
    repo.write("later", "new\n");
    repo.git({"add", "later"});
    refresh();
    project->ticks.setIncluded(false, {change("later")});
    rest();
    // Zero means that the file does not count as away. The hidden window misses it in its own
    // list, but must not mark it so for both.
    EXPECT_EQ(project->ticks.choices().leftOut["later"].awaySince, 0);
    EXPECT_EQ(hidden->ticks.choices(), project->ticks.choices());
}

TEST_F(LeftOut, StaysOutOnHosts) {
    const test::Host host;
    // The same folder reached through a host has choices of its own, so both files are ticked
    // again and have to be left out anew.
    project = projectOf(host.location(repo.path()));
    refresh();
    EXPECT_EQ(seen(), "folder/part on, folder/whole on");      // another project
    project->ticks.setIncluded(false, {change("folder/whole")});
    test::leaveOut({{true, 14, "25"}, {false, 14, "password=hunter2"}}, "folder/part", *project);
    rest();
    run({{"mv", "folder", "moved"}, {"stash"}, {"stash", "pop", "--index"}});
    EXPECT_EQ(seen(), "moved/part mixed, moved/whole off");
    // Puts a line on top and changes the left-out line itself. On the old side it stays at 14, on
    // the new one it moves to 15 with its new text.
    repo.write("moved/part", "above\n" + repo.read("moved/part").replace("=", " = "));
    refresh();
    const auto versions = WorkingTree::versionsToCommit(change("moved/part"), project->url);
    EXPECT_EQ(project->ticks.choices().leftOut["moved/part"].leftOut(versions.sides),
              (QSet<ChangeLine>{{true, 14, "25"}, {false, 15, "password = hunter2"}}));
}

// Neither a picture nor a submodule has lines. In doubt they stay out.
TEST_F(LeftOut, MayHaveNoLines) {
    const test::Repository part;
    const QString first = part.commit("first", "file", "1\n");
    part.commit("second", "file", "2\n");
    // Git refuses by default to clone a submodule from a local path, hence the setting for this
    // one command.
    repo.git({"-c", "protocol.file.allow=always", "submodule", "--quiet", "add", part.path(), "part"});
    // The zero byte makes Git take the file as binary. The length must be given, as the text would
    // otherwise end at that byte.
    repo.write("picture", QByteArray("\0\1", 2));
    repo.git({"add", "picture"});
    repo.git({"commit", "--quiet", "--message=More", "--", "picture", "part", ".gitmodules"});
    repo.write("picture", QByteArray("\0\2", 2));
    // Moves the submodule to another commit, which is a change of the outer repository without any
    // line in it.
    repo.git({"-C", "part", "commit", "--quiet", "--allow-empty", "--message=third"});
    refresh();
    project->ticks.setIncluded(false, {change("picture"), change("part")});
    rest();
    run({{"stash"}, {"stash", "pop"}});
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off, part off, picture off");
}

// Nobody has left out what comes in its place.
TEST_F(LeftOut, LetsOtherChangesIn) {
    run({{"commit", "--quiet", "--all", "--message=By another program"}, {"mv", "folder/whole", "moved"}});
    // The commit took in all that had been left out. The rename after it is a new change, so the
    // old tick for "folder/whole" must not follow it.
    EXPECT_EQ(seen(), "moved on");
    run({{"mv", "moved", "folder/whole"}});
    // The token is in HEAD by now and no longer a change. Only "two" is new here, and "twenty" in
    // the other file.
    repo.write("folder/whole", lines(1, 9).replace("5\n", "token=abc\n").replace("2\n", "two\n"));
    repo.write("folder/part",
               lines(11, 30).replace("13\n", "thirteen\n").replace("25\n", "password=hunter2\n").replace("20\n", "twenty\n"));
    refresh();
    EXPECT_EQ(seen(), "folder/part on, folder/whole on");

    // The password is taken out again, and one line of another change is left out.
    repo.write("folder/part", lines(11, 30).replace("13\n", "thirteen\n"));
    repo.write("folder/whole", lines(1, 9).replace("5\n", "token=abc\n").replace("2\n", "two\n").replace("8\n", "eight\n"));
    refresh();
    const auto sides = WorkingTree::versionsToCommit(change("folder/whole"), project->url).sides;
    PickableChange picked = shown(sides.oldText, sides.newText, sides.hunks);
    // The helper names a made-up file, so the real one has to be put in before the ticks are
    // asked.
    picked.change = change("folder/whole");
    // Leaves out "two", the first of two hunks. "eight" remains, hence mixed.
    project->ticks.toggleHunk(0, picked);
    EXPECT_EQ(seen(), "folder/part on, folder/whole mixed");
}

// Left out by its own tick, a file stays out with all that comes. Left out change by change it does not.
TEST_F(LeftOut, LetsOtherChangesInBesideTheOnlyOne) {
    // Without "thirteen", the left-out line is the only change, so the file counts as off, just
    // like the one left out by its tick.
    repo.write("folder/part", lines(11, 30).replace("25\n", "password=hunter2\n"));
    refresh();
    EXPECT_EQ(seen(), "folder/part off, folder/whole off");
    for (const QString path : {"folder/part", "folder/whole"}) repo.write(path, "new\n" + repo.read(path));
    refresh();
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off");
}

// Git add, as another program runs it.
TEST_F(LeftOut, StaysOutWhenOthersAddItToGit) {
    repo.write("new", "secret\n");
    run({{"add", "new"}});
    project->ticks.setIncluded(false, {change("new")});
    // Between the two commands the file is untracked and then added again, so its default changes
    // from out to in. Only the kept choice holds it back.
    run({{"reset", "--quiet", "new"}, {"add", "new"}});
    EXPECT_EQ(seen(), "folder/part mixed, folder/whole off, new off");
}

TEST(Inclusion, AsksForTheRightSides) {
    const auto project = projectOf(Location::folder("/x"));
    // Writes a request as a short text: the base, with "staged" before it if the new side is the
    // index, then "old" and "abc" if the old path and the index version are passed on.
    const auto source = [&](Kind kind, std::optional<Stage> stage) {
        const FileChange change{.path = "new", .oldPath = "old", .kind = kind, .stage = stage, .indexHash = "abc"};
        const DiffRequest request = project->diffRequest(change, false);
        const auto* worktree = std::get_if<DiffRequest::Worktree>(&request.source);
        return (worktree ? worktree->base : "staged " + std::get<DiffRequest::Staged>(request.source).base) +
               (request.oldPath ? " old" : "") + (request.indexVersion ? " abc" : "");
    };
    EXPECT_EQ(source(Kind::renamed, {}), "HEAD old");
    EXPECT_EQ(source(Kind::renamed, Stage::staged), "staged HEAD old abc");
    // In Git's notation :0 is the file in the index. During a conflict, :1 is the common base and
    // :3 the incoming version.
    EXPECT_EQ(source(Kind::modified, Stage::unstaged), ":0 abc");
    EXPECT_EQ(source(Kind::untracked, Stage::unstaged), "HEAD old");
    project->conflictBase.set(ConflictBase::base);
    EXPECT_EQ(source(Kind::conflicted, Stage::unstaged), ":1 old");
    project->conflictBase.set(ConflictBase::incoming);
    EXPECT_EQ(source(Kind::conflicted, {}), ":3 old");
    // The base chosen for conflicts is still set, but has no effect on other kinds of changes.
    EXPECT_EQ(source(Kind::modified, {}), "HEAD old");
    // Before the first commit there is no HEAD to compare with, so the empty tree takes its place.
    project->following.show({.isInitial = true});
    EXPECT_EQ(source(Kind::added, Stage::staged), "staged " + Git::emptyTree("") + " old abc");
}

// The program starts again while changes are away, say in a stash. Another folder stands for the next start.
TEST(Inclusion, IsKnownAgainAfterARestartWithAllThatIsAway) {
    // The values need not make sense together. They fill the fields so that one lost in writing or
    // reading shows in the comparison at the end.
    const SeenChange last{.lines = {{.text = 3, .words = 5, .line = 7, .isOut = true}}, .oldSize = 9, .key = 1, .head = "last"};
    SeenChange away = last;
    away.oldSize = SeenChange::wholeFile;
    away.awaySince = 1'800'000'000;
    away.besideTakenBack = {last};
    SeenChange now = last;
    now.besideTakenBack = {last};
    // Nests the records: "a" has one waiting that is away and has another beside it. Reading must
    // go down to that depth.
    now.waiting = {last, away};
    const CommitChoices choices{.ticks = {{"b", false}}, .leftOut = {{"a", now}, {"b", away}}, .leftOutOfLast = {{"c", last}}};

    const Location before = Location::folder("/before"), after = Location::folder("/after");
    // Repeats how the file of a repository is named: the first 32 characters of a hash of its key.
    // It must change together with KeptChoices.
    const auto fileOf = [](const Location& repo) {
        return (dataFolder() + "/LeftOut/" + sha256(pathToBytes(repo.projectKey())).first(32)).toStdString();
    };
    KeptChoices::of(before)->keep(choices);
    // The file must be on disk before it can be copied.
    KeptChoices::flush();
    // Only the choices of the first folder are cleared at the end, so a copy from an earlier run
    // may still be there.
    std::filesystem::copy_file(fileOf(before), fileOf(after), std::filesystem::copy_options::overwrite_existing);
    const auto kept = KeptChoices::of(after);
    bool isLoaded = false;
    spawn([&]() -> Task<> {
        co_await kept->load();
        isLoaded = true;
    });
    EXPECT_TRUE(test::waitFor([&] { return isLoaded; }));
    EXPECT_TRUE(kept->now.peek() == choices);
    KeptChoices::of(before)->keep({});
    KeptChoices::flush();
}

// The list had it twice, once by a path with a link in it.
TEST(Inclusion, OfARepositoryWithTwoPathsLeavesOutWhatEitherLeftOut) {
    const test::Repository repo;
    const test::Folder place;
    std::filesystem::create_symlink(repo.path().toStdString(), place.path("linked").toStdString());
    const Location linked = Location::folder(place.path("linked"));
    repo.write("a", "1");
    repo.write("b", "1");
    repo.commit("base");
    repo.write("a", "2");
    repo.write("b", "2");
    // Kept under the path with the link, before any project has been opened.
    KeptChoices::of(linked)->keep({.ticks = {{"a", false}}, .leftOut = {}});
    KeptChoices::flush();

    // Comes before the project is made, which can then go by the real path. The next check depends
    // on it.
    lookForRealPlace(linked.path());
    const auto project = test::projectOf(linked);
    EXPECT_EQ(project->url, repo.location());
    EXPECT_TRUE(test::refreshed(*project));
    // "a" was left out by way of the link, so only "b" remains of the two.
    EXPECT_EQ(project->ticks.includedChanges().size(), 1);
    const auto again = test::projectOf(repo.location());
    EXPECT_TRUE(test::refreshed(*again));
    EXPECT_EQ(again->ticks.includedChanges().size(), 1);
    // The last in the list is "b", so now both are out. The project opened through the link has to
    // hear of it, which may take a moment.
    again->ticks.setIncluded(false, {again->allChanges().last()});
    EXPECT_TRUE(test::waitFor([&] { return project->ticks.includedChanges().isEmpty(); }));
}

}  // namespace
}  // namespace qorv
