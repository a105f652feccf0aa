/*
 * Checks what a project loads about the commits selected in its log, against a real repository
 * with three commits. The fixture makes the commits, opens the project and waits until the log has
 * loaded. Its select() then sets the selection, starts the load and waits for the callback, after
 * which the tests peek at the details. Branch names are waited for on their own, so nothing here
 * counts on them being there at the callback.
 */
#include "model/CommitLog.h"
#include "project_fixture.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::paths;
using test::projectOf;
using test::Repository;
using test::waitFor;

struct Logged {
    Repository repo;
    QString first, second, third;
    std::shared_ptr<Project> project;

    Logged() {
        first = repo.commit("A\n\nIn full", "z.txt", "1\n");
        // Not committed by itself: it goes into the second commit together with a.txt, which gives
        // that commit a folder and a file at the top.
        repo.write("folder/b.txt", "1\n");
        second = repo.commit("B", "a.txt", "1\n");
        // The move is staged, so the third commit renames z.txt besides changing a.txt.
        repo.git({"mv", "z.txt", "y.txt"});
        third = repo.commit("C", "a.txt", "2\n");
        project = projectOf(repo.location());
        loadLog();
    }
    void loadLog() {
        project->log.refresh();
        EXPECT_TRUE(waitFor([&] { return !project->log.isLoading.peek(); }));
    }
    // Selects them and waits until their details are there.
    void select(const QStringList& hashes) {
        project->log.selected.set(hashes.first());
        project->log.selectedAll.set(QSet<QString>(hashes.begin(), hashes.end()));
        bool done = false;
        project->loadCommitDetails([&] { done = true; });
        EXPECT_TRUE(waitFor([&] { return done; }));
    }
};

TEST(CommitDetails, ListFilesMessageAndBranches) {
    Logged logged;
    Project& project = *logged.project;
    logged.select({logged.first});
    EXPECT_EQ(paths(project.log.details.peek()->files), QStringList("z.txt"));
    EXPECT_EQ(project.log.details.peek()->message, "A\n\nIn full");
    EXPECT_TRUE(waitFor([&] { return project.log.details.peek()->branches == QStringList("main"); }));

    // Folders stand first in the tree, so what is shown is not the first in the list.
    logged.select({logged.second});
    EXPECT_EQ(project.selectedCommitFileID.peek(), "f:folder/b.txt");
    // The third commit has a.txt too, so this selection outlasts the change of commit.
    project.selectedCommitFileID.set("f:a.txt");
    logged.select({logged.third});
    EXPECT_EQ(project.selectedCommitFileID.peek(), "f:a.txt");

    project.log.selected.set({});
    logged.select({""});
    EXPECT_FALSE(project.log.details.peek());
    EXPECT_FALSE(project.selectedCommitFileID.peek());
}

TEST(CommitDetails, TellTheBranchesOfACommitWhoseFilesAreLost) {
    Logged logged;
    // Git keeps a loose object in a folder named by the first two digits of its hash. Without the
    // tree the commit can still be read, but its files cannot be listed.
    const QString tree = logged.repo.git({"rev-parse", "HEAD^{tree}"});
    logged.repo.remove(".git/objects/" + tree.first(2) + '/' + tree.sliced(2));
    logged.select({logged.third});
    const auto& details = *logged.project->log.details;
    EXPECT_TRUE(details->problem);
    EXPECT_TRUE(waitFor([&] { return details->branches == QStringList("main"); }));
}

TEST(CommitDetails, PutSeveralCommitsTogether) {
    Logged logged;
    Project& project = *logged.project;
    logged.select({logged.third, logged.second});
    // Both commits touch a.txt, yet it is listed once.
    EXPECT_THAT(paths(project.log.details.peek()->files), testing::UnorderedElementsAre("a.txt", "folder/b.txt", "y.txt"));
    EXPECT_EQ(project.log.details.peek()->message, logged.third.first(7) + "  C\n" + logged.second.first(7) + "  B");
    // A combined file spans the whole selection: it ends at the newest commit and starts from the
    // one before the oldest, here the first.
    EXPECT_EQ(project.log.details.peek()->combined->value("a.txt").after, logged.third);
    EXPECT_EQ(project.log.details.peek()->combined->value("a.txt").before, logged.first);

    // Of two only one is in the log: then it is shown alone.
    logged.select({logged.second, "0123456789"});
    EXPECT_EQ(project.log.details.peek()->message, "B");
    EXPECT_FALSE(project.log.details.peek()->combined);
}

TEST(CommitDetails, DropWhatIsNotSelectedAnyMore) {
    Logged logged;
    Project& project = *logged.project;
    bool told = false;
    project.log.selected.set(logged.first);
    project.loadCommitDetails([&] { told = true; });
    // Nothing has waited in between, so the load for the first commit finds another selection when
    // it is done.
    project.log.selected.set(logged.second);
    test::pass(std::chrono::milliseconds(300));
    EXPECT_FALSE(told);
    EXPECT_FALSE(project.log.details.peek());
}

TEST(CommitDetails, ShowTheFileOfAHistoryUnderItsNameThen) {
    Logged logged;
    // The history is asked for under today's name; in the first commit the same file was still
    // z.txt.
    logged.project->log.show({.history = HistoryFilter{.path = "y.txt"}});
    EXPECT_TRUE(waitFor([&] { return !logged.project->log.isLoading.peek(); }));
    logged.select({logged.first});
    EXPECT_EQ(logged.project->selectedCommitFileID.peek(), "f:z.txt");
    logged.select({logged.third});
    EXPECT_EQ(logged.project->selectedCommitFileID.peek(), "f:y.txt");
}

}  // namespace
}  // namespace qorv
