/*
 * Checks staging, unstaging and ticking against a real Git repository. A test makes its request
 * through the store or the project's ticks, lets settle() wait for the work, and then asks Git
 * itself what its index holds. Requests are queued for a repository, so several tests occupy it
 * with RepositoryWork::tryEnter and look at what is shown before anything has run. Most tests open
 * the project with the staging area in use; the ones about the ticks of new files go without it.
 */
#include "changes_fixture.h"
#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "store/ChangeTargets.h"
#include "store/Staging.h"
#include "store/Undo.h"

using namespace qorv;
using namespace qorv::test;

using Stage = FileChange::Stage;

struct StagingTest : ChangesTest {
    // Waits for the work to end, since the index may be asked only after that.
    void stage(const QList<ProjectChanges>& changes, bool stage = true) const {
        Staging::stageFiles(*store, changes, stage);
        settle();
    }
    QString cached() const { return repository.git({"diff", "--cached", "--unified=0"}).section("@@", 2); }
};

TEST_F(StagingTest, IsUndoneStepByStep) {
    open({{"a", "1\n2\n3\n"}, {"b", "1\n"}}, {{"a", "one\n2\nthree\n"}, {"b", "2\n"}}, true);
    stage({{project, {change("b")}}});
    EXPECT_EQ(staged(), "b");
    // A line is named by its side, its index from 0 and its text: here "1" is removed and "one"
    // added. The third line stays as it was committed, so the index holds "one", "2", "3".
    Staging::stageLines(*store, {{true, 0, "1"}, {false, 0, "one"}}, change("a"), *project, true);
    settle();
    EXPECT_EQ(repository.git({"show", ":a"}), "one\n2\n3");
    // The file now has a staged and an unstaged part, so the change must say which is meant. Only
    // the added "three" is taken, not the removal of "3", and the index holds both lines.
    Staging::stageLines(*store, {{false, 2, "three"}}, change("a", Stage::unstaged), *project, false);
    settle();
    EXPECT_EQ(repository.git({"show", ":a"}), "one\n2\n3\nthree");
    EXPECT_EQ(store->undoStack.last().summary, "Staged lines of a");
    // Each undo takes back one request: the line "three", then the first lines of "a", then "b".
    undo();
    EXPECT_EQ(repository.git({"show", ":a"}), "one\n2\n3");
    undo();
    EXPECT_EQ(staged(), "b");
    undo();
    EXPECT_EQ(staged(), "");
    EXPECT_EQ(toast(), "Undone · Staged b");
    undo();
    EXPECT_EQ(toast(), "Nothing to undo");
}

// However fast they follow each other, and whatever the list shows meanwhile.
TEST_F(StagingTest, TakesTicksInTheirOrder) {
    open({{"a", "1\n"}, {"b", "1\n"}, {"c", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}, {"c", "2\n"}}, true);
    // While this is held no queued work can begin, so the four requests pile up until
    // busy.reset().
    auto busy = RepositoryWork::tryEnter({project->url});
    for (const auto& [path, stages] :
         std::initializer_list<std::pair<const char*, bool>>{{"a", true}, {"b", true}, {"a", false}, {"c", true}}) {
        Staging::stageFiles(*store, {{project, {change(path)}}}, stages);
        EXPECT_EQ(project->ticks.isIncluded(change(path)), stages);            // at once
    }
    // "b" and "c" count, "a" has been taken out again.
    EXPECT_EQ(project->changes.shown->commit.files, 2);
    Undo::undo(*store);                                 // of the last one, which has not even begun
    busy.reset();
    settle();
    EXPECT_EQ(staged(), "b");
    EXPECT_FALSE(project->ticks.isIncluded(change("c")));
    // The two undone now are the unstaging of "a", which puts it back, and the staging of "b".
    // That leaves "a".
    Undo::undo(*store);
    Undo::undo(*store);
    settle();
    EXPECT_EQ(staged(), "a");
}

TEST_F(StagingTest, TakesOneHunkAfterTheOther) {
    open({{"a", "1\n2\n3\n"}}, {{"a", "one\n2\nthree\n"}, {"new", "1\n2\n3\n"}}, true);
    const FileChange a = change("a"), file = change("new");
    // The same lines are asked for twice, both times with the change as it was before the first
    // request. The second must neither fail nor add "one" again.
    for (int clicks = 0; clicks < 2; clicks++)
        Staging::stageLines(*store, {{true, 0, "1"}, {false, 0, "one"}}, a, *project, true);
    // Both indices count in the file on the disk, although the index holds just "1" when "3" is
    // added to it.
    Staging::stageLines(*store, {{false, 0, "1"}}, file, *project, false);
    Staging::stageLines(*store, {{false, 2, "3"}}, file, *project, false);
    settle();
    EXPECT_EQ(dialog(), "");
    EXPECT_EQ(repository.git({"show", ":a"}), "one\n2\n3");
    EXPECT_EQ(repository.git({"show", ":new"}), "1\n3");
}

// As a file's row does.
TEST_F(StagingTest, TakesTheSelectionOfAFolderAlong) {
    open({{"src/a", "1\n"}, {"src/b", "1\n"}, {"c", "1\n"}}, {{"src/a", "2\n"}, {"src/b", "2\n"}, {"c", "2\n"}}, true);
    // The selected row before, the row that must be selected after, and the number of files it
    // stands for. The second round stages only "c", but the staged group then has the two files of
    // the first as well.
    for (const auto& [selected, after, files] :
         {std::tuple("d:changes:src", "d:staged:src", 2), std::tuple("g:changes", "g:staged", 3)}) {
        project->selectedChangeID.set(selected);
        toggleIncluded(*store, *project);
        settle();
        EXPECT_EQ(project->selectedChangeID.peek(), after);
        EXPECT_EQ(selectedChanges(*project).size(), files);
    }
    EXPECT_EQ(staged(), "c\nsrc/a\nsrc/b");
}

TEST_F(StagingTest, TellsOfAnUnstagedFileThatDiffersOnDisk) {
    open({{"a", "1\n"}, {"b", "1\n"}}, {{"a", "2\n"}, {"b", "2\n"}}, true);
    stage({{project, project->allChanges()}});
    // The disk still has the text that was staged of "b", so unstaging it needs no word.
    stage({{project, {change("b")}}}, false);
    EXPECT_EQ(toast(), "");
    // Now "2" is staged while the disk has "3" and the last commit "1"; unstaging takes "2" out of
    // the index, and this is told.
    repository.write("a", "3\n");
    refresh(*project);
    stage({{project, {change("a", Stage::staged)}}}, false);
    EXPECT_EQ(toast(), "Unstaged a");
}

TEST_F(StagingTest, DoesWhatItCanInSeveralRepositories) {
    const Repository other;
    other.commit("First", "x", "1\n");
    other.write("x", "2\n");
    open({{"a", "1\n"}}, {{"a", "2\n"}}, true);
    // Named with its class, because the open() of the nearer fixture hides it.
    Project& second = StoreTest::open(other);
    settle();
    // Git makes this file while it writes the index and refuses to begin if it exists. The locked
    // repository comes first in the list, so its failure must not keep the other from being
    // staged.
    other.write(".git/index.lock", "");
    stage({{&second, second.allChanges()}, {project, project->allChanges()}});
    EXPECT_EQ(dialog(), "Could not change the staging area");
    EXPECT_TRUE(store->dialog.peek()->message.endsWith("Part of it was done. Ctrl+Z takes that part back."));
    EXPECT_EQ(staged(), "a");
    // What was done makes one step on the undo stack, and that step covers the other repository
    // only.
    ASSERT_EQ(store->undoStack.size(), 1);
    undo();
    EXPECT_EQ(staged(), "");
}

TEST_F(StagingTest, LeavesConflictsAlone) {
    repository.makeConflict("a");
    repository.write("b", "new\n");
    open({}, {}, true);
    // Alone, the file in conflict gives a hint. Among others it is left out and the rest is
    // staged.
    stage({{project, {change("a")}}});
    EXPECT_EQ(toast(), "Resolve the conflict, then Mark as Resolved");
    stage({{project, project->allChanges()}});
    EXPECT_EQ(project->status.peek().conflictCount(), 1);
    EXPECT_TRUE(staged().contains("b"));
}

// Without the staging area Git learns of a new file when it is ticked. However fast the ticks follow, the last one counts.
TEST_F(StagingTest, FollowsTheTicksOfNewFiles) {
    open({{"a", "1\n"}}, {{"new", "1\n"}, {"other", "1\n"}});
    const FileChange file = change("new");
    project->ticks.setIncluded(true, {file});
    settle();
    EXPECT_EQ(staged(), "new");
    EXPECT_TRUE(project->ticks.isIncluded(change("new")));
    project->ticks.setIncluded(false, {change("new")});
    settle();
    EXPECT_EQ(staged(), "");

    project->ticks.setIncluded(true, {file});
    // Still uses the change as it was before either tick.
    project->ticks.setIncluded(false, {file});
    settle();
    EXPECT_EQ(staged(), "");

    project->ticks.setIncluded(true, {file});
    ASSERT_TRUE(waitFor([&] { return !staged().isEmpty(); }));     // done, but not yet known to the list
    project->ticks.setIncluded(false, {change("new")});
    settle();
    EXPECT_EQ(staged(), "");
    // Git is finished before the list has heard of it, hence the wait.
    EXPECT_TRUE(waitFor([&] { return !project->ticks.isIncluded(change("new")); }));
}

// The list may learn at any moment what an earlier tick has done.
TEST_F(StagingTest, FollowsTheLastTickWhateverTheListSaysMeanwhile) {
    open({{"a", "1\n"}}, {{"new", "1\n"}});
    const FileChange untracked = change("new");
    // Holds the repository so that both ticks wait, and lets Git do by hand what the first one
    // asks for. The list then learns of that state while the second, opposite tick is pending, and
    // the second must win both at once and after the work.
    const auto tickTwice = [&](bool last, const FileChange& file) {
        auto busy = RepositoryWork::tryEnter({project->url});
        project->ticks.setIncluded(!last, {file});
        repository.git(last ? QStringList{"rm", "--cached", "--quiet", "new"} : QStringList{"add", "new"});
        project->ticks.setIncluded(last, {file});
        project->following.refresh();
        // The kind of the change turns when Git learns of the file or forgets it, which shows that
        // the list has caught up.
        EXPECT_TRUE(waitFor([&] { return change("new").kind != file.kind && !project->isRefreshing.peek(); }));
        EXPECT_EQ(project->ticks.isIncluded(change("new")), last);
        busy.reset();
        settle();
        EXPECT_EQ(staged(), last ? "new" : "");
        EXPECT_TRUE(waitFor([&] {
            // With true as the default, an untick must be recorded as false, while for a tick no
            // entry is needed.
            return project->ticks.isIncluded(change("new")) == last && project->ticks.choices().ticks.value("new", true) == last;
        }));
    };
    tickTwice(false, untracked);
    // The second run starts from the opposite state, with the file already known to Git and to the
    // list.
    repository.git({"add", "new"});
    refresh(*project);
    tickTwice(true, change("new"));
}

TEST_F(StagingTest, ForgetsTicksThatFailed) {
    open({{"a", "1\n"}}, {{"new", "1\n"}});
    // The lock makes Git refuse to write the index; the tick must then go back instead of showing
    // what did not happen.
    repository.write(".git/index.lock", "");
    project->ticks.setIncluded(true, {change("new")});
    settle();
    EXPECT_FALSE(dialog().isEmpty());
    EXPECT_FALSE(project->ticks.isIncluded(change("new")));
}
