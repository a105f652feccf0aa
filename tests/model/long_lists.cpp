// With thousands of changed files a worker makes what the lists show. Whatever happens meanwhile, it ends up right.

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

constexpr int count = 1200;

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
    static QString name(int i) { return QString(i % 2 ? "a/%1" : "b/%1").arg(i); }
    // One task sets off the next, a turn of the event loop later.
    void rest() const {
        int idleTurns = 0;
        EXPECT_TRUE(waitFor([&] { return (idleTurns = backgroundCalls() == 0 && !project->isRefreshing.peek() ? idleTurns + 1 : 0) > 10; }));
    }
    Inclusion section() const { return project->nextCommit->folders.value("g:changes"); }

    test::Repository repo;
    std::shared_ptr<Project> project;
};

TEST(LongList, TakesTicksInTheirOrder) {
    const LongList list;
    Project& project = *list.project;
    const QList<FileChange> all = project.allChanges();
    EXPECT_EQ(project.nextCommit->files, count);
    EXPECT_EQ(project.nextCommit->additions, 2 * count);

    project.setIncluded(false, all);
    project.setIncluded(true, {all[7]});           // while the others are still on their way
    list.rest();
    EXPECT_EQ(paths(project.includedChanges()), QStringList(all[7].path));
    EXPECT_EQ(project.nextCommit->files, 1);
    EXPECT_EQ(list.section(), Inclusion::mixed);

    project.setIncluded(true, all);
    project.setIncluded(false, {all[7]});
    project.refresh();
    list.rest();
    EXPECT_EQ(project.nextCommit->files, count - 1);
    EXPECT_EQ(project.commitOverrides.peek().size(), 1);
}

TEST(LongList, FollowsFilterFoldersAndStatusAtOnce) {
    const LongList list;
    Project& project = *list.project;
    project.refresh();
    project.collapsed.set({"d:changes:a"});
    project.filter.set("11");
    list.repo.write("a/911.new", "x\n");
    project.filter.set("111");
    project.refresh();
    project.filter.set("911");
    list.rest();
    const ChangeListing& listing = *project.changeListing;
    EXPECT_EQ(paths(listing.shown), (QStringList{"a/911", "a/911.new"}));
    QStringList rows;
    for (const ChangeRow& row : listing.rows) rows.append(row.id);
    EXPECT_EQ(rows, (QStringList{"g:changes", "d:changes:a", "g:unversioned", "d:unversioned:a", "f:a/911.new"}));
    EXPECT_EQ(listing.all.size(), count + 1);
}

// Counts may come while a refresh runs that has begun without them.
TEST(LongList, ShowsNothingAgainThatIsGone) {
    const LongList list;
    Project& project = *list.project;
    qsizetype most = count;
    const auto look = [&] {
        const RepoStatus& now = project.status.peek();
        EXPECT_LE(now.changes.size(), most);
        most = now.changes.size();
        for (const FileChange& change : now.changes) {
            const bool isGoing = change.path.sliced(2).toInt() % 100 < 50;         // may have no lines any more
            EXPECT_TRUE(isGoing || change.additions) << qPrintable(change.path);
        }
    };
    for (int round = 0; round < 12; round++) {
        for (int i = 0; i < 50; i++) std::ofstream(list.repo.path(LongList::name(100 * round + i)).toStdString()) << "old\n";
        for (int i = 50; i < 60; i++) std::ofstream(list.repo.path(LongList::name(100 * round + i)).toStdString()) << round;
        project.refresh();
        const double end = seconds() + 0.002 * round;
        waitFor([&] { return look(), seconds() > end; });
    }
    list.rest();
    look();
    EXPECT_EQ(most, count - 12 * 50);
}

}  // namespace
}  // namespace qorv
