/*
 * Checks the list of files that a project keeps: when it is read again, how ignored files get into
 * it, how it is filtered and how a path is revealed. The fixture's reload() refreshes the status
 * first, because without a status the list does not load, and then waits for a higher version. The
 * version rises when a new index takes over, so a false result means that the old one stayed. The
 * last tests cover listings that fail or are overtaken by a change.
 */
#include "model/FileTreeIndex.h"
#include "model/ProjectFiles.h"
#include "platform/files/files.h"
#include "project_fixture.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::pass;
using test::projectOf;
using test::refreshed;
using test::Repository;
using test::waitFor;
using namespace std::chrono_literals;

struct Browsed {
    Repository repo;
    std::shared_ptr<Project> project;

    Browsed() {
        repo.write(".gitignore", "*.log\n");
        repo.write("src/a/b.txt", "1\n");
        repo.commit("First", "top.txt", "1\n");
        project = projectOf(repo.location());
    }
    bool reload(std::chrono::milliseconds limit = 60s) {
        // Taken before the refresh, so that an index which the refresh itself brings about counts
        // as well.
        const int version = project->files.version.peek();
        EXPECT_TRUE(refreshed(*project));
        project->files.reload();
        // False comes only after the full limit. Tests that expect no new index therefore pass a
        // short one.
        return waitFor([&] { return project->files.version.peek() > version; }, limit);
    }
    QStringList rows() const {
        QStringList all;
        for (const TreeRow& row : project->files.rows()) all.append(row.id);
        return all;
    }
};

TEST(ProjectFiles, AreListedAgainOnlyWhenFilesComeOrGo) {
    Browsed browsed;
    browsed.project->files.reload();                 // too early: no status yet
    EXPECT_FALSE(browsed.project->files.isLoading.peek());
    browsed.project->files.selectedID.set("f:top.txt");
    ASSERT_TRUE(browsed.reload());
    EXPECT_EQ(browsed.rows(), (QStringList{"d:src/a", "f:.gitignore", "f:top.txt"}));
    // The file selected beforehand is revealed with the first list. The token stays at 1 below, so
    // later lists do not reveal it again.
    EXPECT_EQ(browsed.project->files.revealToken.peek(), 1);

    // New content under a known name leaves the set of paths as it was, so no new index is made.
    browsed.repo.write("top.txt", "2\n");
    EXPECT_FALSE(browsed.reload(500ms));
    browsed.repo.write("new.txt", "1\n");
    ASSERT_TRUE(browsed.reload());
    EXPECT_TRUE(browsed.rows().contains("f:new.txt"));
    EXPECT_EQ(browsed.project->files.revealToken.peek(), 1);
}

TEST(ProjectFiles, ShowIgnoredOnesOnDemand) {
    Browsed browsed;
    browsed.repo.write("x.log", "1\n");
    ASSERT_TRUE(browsed.reload());
    EXPECT_FALSE(browsed.rows().contains("f:x.log"));
    browsed.project->files.showsIgnored = browsed.project->files.forceReload = true;
    ASSERT_TRUE(browsed.reload());
    EXPECT_TRUE(browsed.rows().contains("f:x.log"));

    // No status tells of them, so they are looked for each time; without news the index stays.
    EXPECT_FALSE(browsed.reload(500ms));
    browsed.repo.write("y.log", "1\n");
    EXPECT_TRUE(browsed.reload());
}

TEST(ProjectFiles, InIgnoredFoldersAreReadWhenTheseAreOpened) {
    Browsed browsed;
    Project& project = *browsed.project;
    // The pattern *.log matches the folder's name, which makes the whole folder ignored.
    browsed.repo.write("x.log/in/a.txt", "1\n");
    project.files.showsIgnored = true;
    ASSERT_TRUE(browsed.reload());
    // Opening is enough to have both levels read; no reload is asked for here.
    project.files.expanded.set({"x.log", "x.log/in"});
    EXPECT_TRUE(waitFor([&] { return browsed.rows().contains("f:x.log/in/a.txt"); }));

    EXPECT_FALSE(browsed.reload(500ms));
    browsed.repo.write("x.log/in/b.txt", "1\n");
    ASSERT_TRUE(browsed.reload());
    EXPECT_TRUE(browsed.rows().contains("f:x.log/in/b.txt"));            // at once: the folder does not close in between
}

TEST(ProjectFiles, AreFilteredAndRevealed) {
    Browsed browsed;
    Project& project = *browsed.project;
    ASSERT_TRUE(browsed.reload());
    const auto filter = [&](const QString& text) {
        project.files.filter.set(text);
        project.files.applyFilter();
        EXPECT_TRUE(waitFor([&] { return !project.files.isFiltering.peek(); }));
    };
    // Blanks alone are no filter: the three rows of the tree stay.
    filter("  ");
    EXPECT_EQ(browsed.rows().size(), 3);
    filter("txt");
    // With a filter the rows are a plain list of files without folders. In .gitignore no "x"
    // follows the "t", so it drops out.
    EXPECT_EQ(browsed.rows(), (QStringList{"f:src/a/b.txt", "f:top.txt"}));
    // Nothing was selected, so the first match is. A selection that still matches is kept, as the
    // filter "t" shows, and one without any match is cleared.
    EXPECT_EQ(project.files.selectedID.peek(), "f:src/a/b.txt");
    project.files.selectedID.set("f:top.txt");
    filter("t");
    EXPECT_EQ(project.files.selectedID.peek(), "f:top.txt");
    filter("nothing");
    EXPECT_FALSE(project.files.selectedID.peek());

    EXPECT_FALSE(project.files.reveal("gone.txt", true));
    // A path has to name a file or folder in full; the beginning of a name does not do.
    EXPECT_FALSE(project.files.reveal("sr", true));
    EXPECT_TRUE(project.files.reveal("src", true));
    EXPECT_EQ(project.files.selectedID.peek(), "d:src");
    EXPECT_TRUE(project.files.reveal("src/a/b.txt", true));
    // Revealing clears the filter, since the row might not be among the matches, and opens the
    // folders on the way. That includes "src", which the tree shows joined with "a".
    EXPECT_EQ(project.files.filter.peek(), "");
    EXPECT_EQ(project.files.expanded.peek(), (QSet<QString>{"src", "src/a"}));
    EXPECT_EQ(project.files.selectedID.peek(), "f:src/a/b.txt");
    EXPECT_EQ(project.files.flashID.peek(), "f:src/a/b.txt");
    EXPECT_TRUE(waitFor([&] { return !project.files.flashID.peek(); }));
}

TEST(ProjectFiles, OutliveAFailedListing) {
    Browsed browsed;
    Project& project = *browsed.project;
    ASSERT_TRUE(browsed.reload());
    const QStringList rows = browsed.rows();
    // Without .git the listing fails. The rows known so far must stay instead of giving way to an
    // empty list.
    files::moveItem(browsed.repo.path(".git"), browsed.repo.path("git-away"));
    project.files.forceReload = true;
    project.files.reload();
    pass(200ms);
    EXPECT_EQ(browsed.rows(), rows);

    // Without any further change it is tried again, also when somebody asks before it has failed.
    project.files.forceReload = true;
    project.files.reload();
    // Lets the forced listing begin, so that the next request comes while it is under way.
    pass(0ms);
    project.files.reload();
    files::moveItem(browsed.repo.path("git-away"), browsed.repo.path(".git"));
    browsed.repo.write("new.txt", "1\n");
    // Not forced again: the failed attempt must not have used up the wish for a new list.
    project.files.reload();
    EXPECT_TRUE(waitFor([&] { return browsed.rows().contains("f:new.txt"); }));
}

// Whoever asks after a change must not get the list that was begun before it.
TEST(ProjectFiles, AreListedAnewAfterAChange) {
    Browsed browsed;
    Project& project = *browsed.project;
    QStringList before, after;
    const Job first =
        spawn(project.weak_from_this(), [&]() -> Task<> { before = (co_await project.files.searchableFiles())->texts; });
    // Gives the first listing time to begin before the new file is written.
    pass(1ms);
    browsed.repo.write("new.txt", "1\n");
    // Tells that a list already under way is out of date, so the second request needs one of its
    // own.
    project.files.isStale = true;
    const Job second =
        spawn(project.weak_from_this(), [&]() -> Task<> { after = (co_await project.files.searchableFiles())->texts; });
    // Both tasks write to the local lists by reference, so they have to end before the test does.
    ASSERT_TRUE(waitFor([&] { return !first.running() && !second.running(); }));
    EXPECT_TRUE(before.contains("top.txt"));
    EXPECT_TRUE(after.contains("new.txt"));
    EXPECT_FALSE(project.files.isStale);
    // The later listing is the one that is kept, whichever way the two overlap.
    EXPECT_EQ(project.files.lastListed, after);
}

}  // namespace
}  // namespace qorv
