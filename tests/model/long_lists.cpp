// With thousands of changed files a worker makes what the lists show. Whatever happens meanwhile, it ends up right.

#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Ticks.h"
#include "model/leaving_out.h"
#include "platform/files/files.h"
#include "project_fixture.h"

#include <gtest/gtest.h>

#include <fstream>

namespace qorv {
namespace {

using test::paths;
using test::projectOf;
using test::refreshed;
using test::waitFor;

// Even, so that the two folders get 600 files each, and a multiple of 100, which the rounds of the
// last test go through.
constexpr int count = 1200;

// Each test makes its own: all files are committed with one line, then rewritten before the
// project opens, so the first refresh finds them all changed. The constructor returns only once
// the background work has settled.
struct LongList {
    LongList() {
        write("old\n");
        repo.commit("First");
        write("new\nand longer\n");
        project = projectOf(repo.location());
        EXPECT_TRUE(refreshed(*project));
        rest();
    }
    void write(const char* text) const {
        for (const char* folder : {"a", "b"}) files::makeFolders(repo.path(folder));
        for (int i = 0; i < count; i++) std::ofstream(repo.path(name(i)).toStdString()) << text;
    }
    // Odd numbers go to one folder, even ones to the other: 911 gives "a/911", 12 gives "b/12".
    static QString name(int i) { return QString(i % 2 ? "a/%1" : "b/%1").arg(i); }
    // One task sets off the next, a turn of the event loop later.
    void rest() const {
        // A single idle moment proves nothing, since a finished task may only just be about to
        // start another. Eleven idle turns in a row are needed, and a busy one sets the count back
        // to 0.
        int idleTurns = 0;
        EXPECT_TRUE(waitFor([&] {
            const bool isIdle = backgroundCalls() == 0 && !project->isRefreshing.peek();
            return (idleTurns = isIdle ? idleTurns + 1 : 0) > 10;
        }));
    }
    Inclusion section() const { return project->changes.shown->commit.folders.value("g:changes"); }

    // Declared before the project, so that it is destroyed after it.
    test::Repository repo;
    std::shared_ptr<Project> project;
};

TEST(LongList, TakesTicksInTheirOrder) {
    const LongList list;
    Project& project = *list.project;
    const QList<FileChange> all = project.allChanges();
    EXPECT_EQ(project.changes.shown->commit.files, count);
    // "old" gives way to two new lines in each file, which makes 2400.
    EXPECT_EQ(project.changes.shown->commit.additions, 2 * count);

    project.ticks.setIncluded(false, all);
    project.ticks.setIncluded(true, {all[7]});           // while the others are still on their way
    list.rest();
    EXPECT_EQ(paths(project.ticks.includedChanges()), QStringList(all[7].path));
    EXPECT_EQ(project.changes.shown->commit.files, 1);
    EXPECT_EQ(list.section(), Inclusion::mixed);

    // The opposite order: the single tick comes last again and has to outlast both the big one and
    // a refresh.
    project.ticks.setIncluded(true, all);
    project.ticks.setIncluded(false, {all[7]});
    project.following.refresh();
    list.rest();
    EXPECT_EQ(project.changes.shown->commit.files, count - 1);
    // One entry is left for the one file that differs, not 1200.
    EXPECT_EQ(project.ticks.choices().ticks.size(), 1);
}

// What is ticked is what one sees; the next tick goes on from the last one all the same.
TEST(LongList, ShowsTicksTogetherWithTheirFolders) {
    const LongList list;
    Project& project = *list.project;
    const FileChange first = project.allChanges().first(), last = project.allChanges().last();
    project.ticks.setIncluded(false, {first});
    project.ticks.setIncluded(false, {last});
    test::leaveOut({{false, 1, "and longer"}}, last.path, project);
    EXPECT_TRUE(project.ticks.isTicking());
    // Either state may be shown here, the old or the new, but file and section have to agree: both
    // on, or the file off and the section mixed.
    EXPECT_EQ(project.ticks.isIncluded(first), list.section() == Inclusion::on);
    EXPECT_FALSE(project.changes.asked.peek().rules().includes(first));
    list.rest();
    EXPECT_FALSE(project.ticks.isTicking());
    // The last file stays unticked although a line of it was left out afterwards, so 1198 remain,
    // and that choice of lines is kept as well.
    EXPECT_EQ(project.ticks.includedChanges().size(), count - 2);
    EXPECT_EQ(list.section(), Inclusion::mixed);
    EXPECT_TRUE(project.ticks.choices().leftOut.contains(last.path));
}

TEST(LongList, FollowsFilterFoldersAndStatusAtOnce) {
    const LongList list;
    Project& project = *list.project;
    project.following.refresh();
    project.changes.close({"d:changes:a"});
    project.changes.filter("11");
    // Written between two refreshes: the first may miss it, the second must not.
    list.repo.write("a/911.new", "x\n");
    project.changes.filter("111");
    project.following.refresh();
    project.changes.filter("911");
    list.rest();
    const ChangesShown& listed = *project.changes.shown;
    EXPECT_EQ(paths(listed.files), (QStringList{"a/911", "a/911.new"}));
    QStringList rows;
    for (const ChangeRow& row : listed.rows) rows.append(row.id);
    // "a/911" has no row because its folder is closed under the changes; the folder of the same
    // name under the unversioned files is still open.
    EXPECT_EQ(rows, (QStringList{"g:changes", "d:changes:a", "g:unversioned", "d:unversioned:a", "f:a/911.new"}));
    EXPECT_EQ(listed.of.changes().size(), count + 1);
}

// The next key has to find the rows that the one before has opened or closed.
TEST(LongList, FoldsAtOnce) {
    const LongList list;
    ChangeList& changes = list.project->changes;
    const qsizetype all = changes.shown->rows.size();
    changes.close({"d:changes:a"});
    // No rest before this: the 600 files have to be gone from the rows when the call returns,
    // while the row of their folder stays.
    EXPECT_EQ(changes.shown->rows.size(), all - count / 2);
    // The list given replaces the one before, so an empty one opens everything.
    changes.close({});
    EXPECT_EQ(changes.shown->rows.size(), all);
}

// Counts may come while a refresh runs that has begun without them.
TEST(LongList, ShowsNothingAgainThatIsGone) {
    const LongList list;
    Project& project = *list.project;
    qsizetype most = count;
    // Run at every poll: the number of changes may only fall, as a rise would mean that an older
    // status has come back.
    const auto look = [&] {
        const RepoStatus& now = project.status.peek();
        EXPECT_LE(now.changes.size(), most);
        most = now.changes.size();
        for (const FileChange& change : now.changes) {
            // The number after "a/" or "b/" decides: 1148 may lack its count, 1151 must have one.
            const bool isGoing = change.path.sliced(2).toInt() % 100 < 50;         // may have no lines any more
            EXPECT_TRUE(isGoing || change.additions) << qPrintable(change.path);
        }
    };
    for (int round = 0; round < 12; round++) {
        for (int i = 0; i < 50; i++) std::ofstream(list.repo.path(LongList::name(100 * round + i)).toStdString()) << "old\n";
        // These ten stay changed with a single new line, so their counts have to be made anew.
        for (int i = 50; i < 60; i++) std::ofstream(list.repo.path(LongList::name(100 * round + i)).toStdString()) << round;
        project.following.refresh();
        // From 0 to 22 ms, so that each round's writes meet the refresh before at another point.
        const double end = seconds() + 0.002 * round;
        waitFor([&] { return look(), seconds() > end; });
    }
    list.rest();
    look();
    EXPECT_EQ(most, count - 12 * 50);
}

}  // namespace
}  // namespace qorv
