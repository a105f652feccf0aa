/*
 * Exercises a Project directly, without any window: its key and names, the viewer that opens when
 * something is picked, the title of its branch, the files it can hand out, and its end while work
 * is still running. The tests set the project's observed values or show it a status, then peek at
 * what follows from that. The last one works on a real repository and needs the event loop to run
 * between its steps.
 */
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/ProjectFiles.h"
#include "project_fixture.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::projectOf;

TEST(Project, KnowsItselfByItsKey) {
    const auto first = projectOf(Location::folder("/home/me//src/app/"));
    const auto second = projectOf(Location::folder("/home/me/src/app"));
    EXPECT_EQ(first->key, "/home/me/src/app");
    EXPECT_EQ(first->name.peek(), "app");
    EXPECT_EQ(first->key, second->key);
    // Equal keys name the same place, but each object still has an id of its own.
    EXPECT_NE(first->id, second->id);

    EXPECT_EQ(first->keySuffix("/home/me"), "src/app");
    // "/home/m" begins the key as text but is no folder above it, so only the name is left.
    EXPECT_EQ(first->keySuffix("/home/m"), "app");
    first->worktreeOf.set(second->id);
    EXPECT_EQ(first->keySuffix("/home/me"), "app");
}

TEST(Project, OpensAClosedViewerForWhatIsPicked) {
    const auto project = projectOf(Location::folder("/x"));
    // Closes the viewer before each pick, so the answer tells whether that pick alone opened it.
    const auto opens = [&](auto pick) {
        project->viewerClosed.set(true);
        pick();
        return !project->viewerClosed.peek();
    };
    for (auto* picked :
         {&project->selectedChangeID, &project->selectedCommitFileID, &project->compareSelectedID, &project->browsedPath}) {
        EXPECT_TRUE(opens([&] { picked->set("a"); }));
        // Picking the same thing again must open the viewer too, whereas setting the same tab
        // again, below, does not.
        EXPECT_TRUE(opens([&] { picked->set("a"); }));
        EXPECT_FALSE(opens([&] { picked->set({}); }));
    }
    EXPECT_TRUE(opens([&] { project->tab.set(ProjectTab::log); }));
    EXPECT_FALSE(opens([&] { project->tab.set(ProjectTab::log); }));
}

TEST(Project, NamesItsBranchOrCommit) {
    const auto project = projectOf(Location::folder("/x"));
    const std::pair<RepoStatus, QString> cases[] = {
        {{.branch = "main", .headOID = "0123456789"}, "main"},
        {{.headOID = "0123456789"}, "0123456"},
        {{.isInitial = true}, "no commits"},
        {{}, "—"},
    };
    for (const auto& [status, title] : cases) {
        project->following.show(status);
        EXPECT_EQ(project->branchTitle(), title);
    }
}

TEST(Project, GivesTheFilesThatExist) {
    const test::Folder folder;
    folder.write("here.txt", "1");
    // The file is on disk, so only its kind can keep this one out.
    const FileChange deleted{.path = "here.txt", .kind = FileChange::Kind::deleted};
    const QList<FileChange> changes = {{.path = "here.txt"}, {.path = "gone.txt"}, deleted};
    EXPECT_EQ(projectOf(folder.location())->existingFiles(changes), QStringList(folder.path("here.txt")));
    EXPECT_TRUE(projectOf(Location::fromProjectKey("ssh://host" + folder.path()))->existingFiles(changes).isEmpty());
}

// Whatever is still under way then finds nobody to tell.
TEST(Project, MayGoAtAnyMoment) {
    const test::Repository repo;
    repo.commit("First", "a", "1");
    for (const int wait : {0, 1, 3, 10, 30}) {
        auto project = projectOf(repo.location());
        project->comparison.set(Comparison{.target = "main", .title = "main"});
        project->tab.set(ProjectTab::log);
        project->following.startWatching();
        EXPECT_TRUE(test::refreshed(*project));
        project->log.isStale = true;
        project->following.refresh();
        project->following.scheduleRefresh();
        // The callback holds a bare pointer, since a shared one would keep the project alive and
        // the check at the end would fail.
        project->log.show({}, 0, [kept = project.get()] { kept->loadCommitDetails([] {}); });
        project->loadUnpushed();
        project->files.reload();
        test::pass(std::chrono::milliseconds(wait));
        const std::weak_ptr<Project> gone = project;
        project.reset();
        test::pass(std::chrono::milliseconds(50));
        EXPECT_TRUE(gone.expired());
    }
}

}  // namespace
}  // namespace qorv
