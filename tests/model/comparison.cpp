/*
 * Compares branches, commits and a stash of real Git repositories through Project. A test sets
 * project.comparison, starts loadComparison() and reads the files, counts and errors from the
 * project. Loading goes on in the background, so compare() and load() wait for it to end. Parted
 * gives each test a history of its own, with one commit on either side of the fork and one file
 * that is not committed.
 */
#include "project_fixture.h"
#include "model/ChangeList.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::paths;
using test::projectOf;
using test::Repository;
using test::waitFor;

// "main" has changed one file since "side" left it, "side" another.
struct Parted {
    Repository repo;
    QString fork, side;
    std::shared_ptr<Project> project;

    Parted() {
        fork = repo.commit("Fork", "base", "1\n");
        repo.git({"checkout", "-b", "side"});
        side = repo.commit("Side", "theirs", "2\n");
        repo.git({"checkout", "main"});
        repo.commit("Main", "ours", "3\n");
        // Left uncommitted, so "new" shows up when the working tree is one end of a comparison,
        // and is missing when both ends are commits.
        repo.write("new", "1\n");
        project = projectOf(repo.location());
        EXPECT_TRUE(test::refreshed(*project));
    }
    void compare(const Comparison& comparison) {
        project->comparison.set(comparison);
        load();
    }
    void load() {
        bool loaded = false;
        // Set before loading starts, so that the call can't be missed.
        project->onRefreshed = [&](Project&) { loaded = true; };
        project->loadComparison();
        EXPECT_TRUE(waitFor([&] { return loaded && backgroundCalls() == 0; }));      // a refresh may tell first
        // The callback holds a reference to the local flag and must be gone before this returns.
        project->onRefreshed = {};
    }
};

TEST(Comparing, ListsFilesAndCountsCommits) {
    Parted parted;
    Project& project = *parted.project;
    parted.compare({.target = "side", .title = "side"});
    EXPECT_THAT(paths(project.compared.shown.peek().of.changes()), testing::UnorderedElementsAre("new", "ours", "theirs"));
    EXPECT_EQ(project.compareCounts.peek(), (CompareCounts{.newer = 1, .older = 1}));
    EXPECT_EQ(project.comparison.peek()->base, parted.side);
    EXPECT_EQ(project.compareRevisions(), (Project::CompareTitles{.newer = "main", .older = "side"}));

    // Measured from the fork, what "side" did since then no longer counts, and "theirs" drops out.
    parted.compare({.target = "side", .title = "side", .forkPoint = true});
    EXPECT_THAT(paths(project.compared.shown.peek().of.changes()), testing::UnorderedElementsAre("new", "ours"));

    // A second end takes the place of the working tree, so what is on main and uncommitted is left
    // out.
    parted.compare({.target = parted.fork, .title = "fork", .other = Comparison::End{"side", "side", ""}});
    EXPECT_EQ(paths(project.compared.shown.peek().of.changes()), QStringList("theirs"));
    EXPECT_EQ(project.compareRevisions()->newer, "side");
}

TEST(Comparing, FollowsABranchAndOutlivesIt) {
    Parted parted;
    Project& project = *parted.project;
    parted.compare({.target = "side", .title = "side"});
    parted.repo.git({"branch", "-f", "side", parted.fork});
    ASSERT_TRUE(test::refreshed(project));
    // The refresh alone must notice that the branch has moved. Its new commit is the fork, which
    // main contains, hence no older commits.
    EXPECT_TRUE(waitFor([&] { return project.comparison.peek()->base == parted.fork; }));
    EXPECT_EQ(project.compareCounts.peek()->older, 0);

    parted.repo.git({"branch", "-D", "side"});
    parted.load();
    EXPECT_EQ(project.compareError.peek(), "side no longer exists · showing the last commit found");
    // The last commit found was the fork, so the list is what main and the working tree have added
    // since.
    EXPECT_THAT(paths(project.compared.shown.peek().of.changes()), testing::UnorderedElementsAre("new", "ours"));

    parted.repo.git({"branch", "other", parted.side});
    parted.compare({.target = parted.fork, .title = "fork", .other = Comparison::End{"other", "other", ""}});
    EXPECT_EQ(project.compareError.peek(), std::nullopt);
    parted.repo.git({"branch", "-D", "other"});
    parted.load();
    // The same holds when the branch that is gone was the other end.
    EXPECT_EQ(project.compareError.peek(), "other no longer exists · showing the last commit found");
    EXPECT_EQ(paths(project.compared.shown.peek().of.changes()), QStringList("theirs"));
}

TEST(Comparing, EndsWhatIsLoading) {
    Parted parted;
    Project& project = *parted.project;
    // Set by hand, since compare() would wait until the loading is over.
    project.comparison.set(Comparison{.target = "side", .title = "side"});
    project.loadComparison();
    EXPECT_TRUE(project.isLoadingCompare.peek());
    project.comparison.set({});
    project.loadComparison();
    EXPECT_FALSE(project.isLoadingCompare.peek());
    // Leaves time for an answer of the abandoned loading to arrive. It must not fill the list.
    test::pass(std::chrono::milliseconds(300));
    EXPECT_TRUE(project.compared.shown.peek().of.changes().isEmpty());
}

TEST(Comparing, ShowsAStash) {
    Parted parted;
    parted.repo.write("base", "2\n");
    // Git keeps untracked files of a stash in a third parent of its commit, which is why stash^3
    // is read below.
    parted.repo.git({"stash", "--include-untracked"});
    const StashEntry stash{.hash = parted.repo.git({"rev-parse", "stash"}),
                           .base = parted.repo.head(),
                           .untracked = parted.repo.git({"rev-parse", "stash^3"})};
    parted.compare({.target = stash.base, .title = "stash@{0}", .base = stash.base,
                    .other = Comparison::End{stash.hash, "stash@{0}", stash.hash}, .stash = stash});
    // "base" comes from the stash commit and "new" from that third parent. The assertion stops
    // here, because the next line takes the last entry.
    ASSERT_EQ(paths(parted.project->compared.shown.peek().of.changes()), (QStringList{"base", "new"}));
    EXPECT_EQ(parted.project->compared.shown.peek().of.changes().last().kind, FileChange::Kind::untracked);
    EXPECT_FALSE(parted.project->compareCounts.peek());
    EXPECT_FALSE(parted.project->compareRevisions());
}

}  // namespace
}  // namespace qorv
