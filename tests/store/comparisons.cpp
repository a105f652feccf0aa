/*
 * Tests comparisons of a project's checked-out branch with another branch, with the point where
 * the two parted, or of one commit with another. The fixture builds a repository whose branches
 * differ by one small file each, so a list of paths is enough to tell one result from another. Git
 * answers later, so a test starts a comparison, then polls the project's state before it looks at
 * the log, the viewer or the toast.
 */
#include "model/ChangeList.h"
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/tasks/tasks.h"
#include "remote/SSHConnection.h"
#include "store/ComparedFiles.h"
#include "store/Comparisons.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"
#include "support/sshd.h"

using namespace qorv;
using namespace qorv::test;

// "main" and "side" have changed a file each since they parted; "alone" shares nothing with them.
struct Comparing : StoreTest {
    Repository repository;
    Project* project = nullptr;

    Comparing() {
        repository.commit("Fork", "base", "1\n");
        repository.git({"switch", "-qc", "side"});
        repository.commit("Side", "theirs", "2\n");
        repository.git({"switch", "-q", "main"});
        repository.commit("Main", "ours", "3\n");
        // An orphan branch begins without a parent and without the tracked files, so "alone" has
        // no merge base with the others.
        repository.git({"switch", "-q", "--orphan", "alone"});
        repository.commit("Alone", "alone", "4\n");
        // Has to come last: HEAD is one side of the comparisons, and the log is expected to read
        // "Main, Fork".
        repository.git({"switch", "-q", "main"});
        project = &open(repository);
    }

    QString files() const {
        QStringList paths;
        for (const auto& change : project->compared.shown.peek().of.changes()) paths += change.path;
        return paths.join(' ');
    }
    bool compares(const QString& title, const QString& paths) const {
        // All of it has to hold in one poll. The title alone could match while the list is still
        // that of an earlier comparison, as when the same branch is compared twice.
        return waitFor([&] {
            const auto& comparison = project->comparison.peek();
            return comparison && comparison->title == title && !project->isLoadingCompare.peek() && files() == paths;
        });
    }
    QString log() const {
        QStringList subjects;
        for (const auto& commit : project->log.commits.peek()) subjects += commit.subject;
        return subjects.join(", ");
    }
    bool logs(const QString& subjects) const {
        return waitFor([&] { return !project->log.isLoading.peek() && log() == subjects; });
    }
    bool says(const QString& text) const {
        return waitFor([&] { return store->toast.peek() == text; });
    }
};

TEST_F(Comparing, BeginsWithABranchItsForkPointOrTwoCommits) {
    store->popup.set(Popup::quickOpen);
    project->tab.set(ProjectTab::log);
    Comparisons::compare(*store, "refs/heads/side", "side", false, *project);
    EXPECT_TRUE(compares("side", "ours theirs"));
    EXPECT_FALSE(store->popup.peek());
    EXPECT_EQ(project->tab.peek(), ProjectTab::changes);
    EXPECT_TRUE(waitFor([&] { return store->viewer->request.peek() && store->viewer->request.peek()->path == "ours"; }));
    EXPECT_EQ(project->compareSelectedID.peek(), "f:ours");

    // From the fork point only what main did since counts, so "theirs" drops out; tip against tip,
    // above, showed both.
    Comparisons::compare(*store, "refs/heads/side", "side", true, *project);
    EXPECT_TRUE(compares("side", "ours"));

    Viewing::showTab(*store, ProjectTab::log);
    ASSERT_TRUE(logs("Main, Fork"));
    // Newest first: commits[0] is Main and commits[1] is Fork. The title is the first seven digits
    // of Fork's hash, and "ours" counts as added because Fork lacks it.
    const QList<Commit> commits = project->log.commits.peek().first(2);
    const auto pair = Comparisons::selectedPair({commits[0].hash, commits[1].hash}, commits);
    ASSERT_TRUE(pair);
    Comparisons::compareCommits(*store, pair->first, pair->second, *project);
    EXPECT_TRUE(compares(commits[1].hash.left(7), "ours"));
    EXPECT_EQ(project->compared.shown.peek().of.changes().first().kind, FileChange::Kind::added);  // from older to newer
    EXPECT_FALSE(Comparisons::selectedPair({commits[0].hash, "gone"}, commits));

    // Neither of the two is the file itself, which can be edited.
    Viewing::openFile(*store, "ours", *project);
    EXPECT_TRUE(std::holds_alternative<DiffRequest::File>(store->viewer->request.peek()->source));
    Viewing::updateViewer(*store);
    EXPECT_TRUE(std::holds_alternative<DiffRequest::File>(store->viewer->request.peek()->source));
}

TEST_F(Comparing, LeadsNobodyAwayWhoHasChosenAnotherProjectSince) {
    Repository elsewhere;
    Project& other = open(elsewhere);
    Viewing::select(*store, *project);
    Comparisons::compare(*store, "side", "side", false, *project);
    Viewing::select(*store, other);
    QCoreApplication::processEvents();             // Git is asked
    // That nothing happens cannot be polled for, so the test lets the background work run out
    // before it looks.
    EXPECT_TRUE(waitFor([] { return backgroundCalls() == 0; }));
    EXPECT_EQ(store->selectedProject(), &other);
    EXPECT_FALSE(project->comparison.peek());
}

TEST_F(Comparing, RefusesWhatCannotBeCompared) {
    Comparisons::compare(*store, "side", "side", false, *project);
    ASSERT_TRUE(compares("side", "ours theirs"));
    Comparisons::compare(*store, "refs/heads/alone", "alone", true, *project);
    EXPECT_TRUE(says("alone and HEAD have no commit in common"));
    // An unknown name, one that Git would read as an option, and an empty one get the same answer.
    // The comparison shown before stays, as the last line checks.
    for (const char* target : {"nowhere", "--all", ""}) {
        Comparisons::compare(*store, target, target, false, *project);
        EXPECT_TRUE(says(QString("No commit named “%1”").arg(target)));
    }
    EXPECT_TRUE(compares("side", "ours theirs"));
}

TEST_F(Comparing, BeginsOnceTheHostAnswers) {
    const Host host;
    project = &add(host.location(repository.path()).projectKey());
    Viewing::select(*store, *project);
    // The first attempt has to fail, which the toast shows. Nobody asks for the comparison again
    // after that: with logins accepted and the failure cleared, the refresh alone brings it.
    host.refuseLogins();
    Comparisons::compare(*store, "side", "side", false, *project);
    EXPECT_TRUE(waitFor([&] { return store->toast.peek().has_value(); }));
    host.acceptLogins();
    SSHConnection::connection(host.target()).clearFailure();
    project->following.refresh();
    EXPECT_TRUE(compares("side", "ours theirs"));
}

TEST_F(Comparing, ListsTheCommitsOfOneSide) {
    // With a branch and a file of the same name, Git calls a bare "side" ambiguous unless told
    // which is meant. The file is untracked and still listed.
    repository.write("side", "a file that is called like the branch\n");
    Comparisons::compare(*store, "side", "side", false, *project);
    ASSERT_TRUE(compares("side", "ours side theirs"));
    // true lists what HEAD has and side lacks, false the reverse, so Fork, which both have, is in
    // neither.
    Comparisons::showComparisonCommits(*store, true, *project);
    EXPECT_TRUE(logs("Main"));
    Comparisons::showComparisonCommits(*store, false, *project);
    EXPECT_TRUE(logs("Side"));
    EXPECT_EQ(project->log.query.peek().range->excludeTitle, "main");

    Comparisons::endComparison(*store);
    EXPECT_TRUE(logs("Main, Fork"));
    EXPECT_TRUE(!project->comparison.peek() && !project->log.query.peek().range && files().isEmpty());
    EXPECT_EQ(project->tab.peek(), ProjectTab::log);
}

TEST_F(Comparing, ShowsTheSelectedFile) {
    Comparisons::compare(*store, "side", "side", true, *project);
    ASSERT_TRUE(compares("side", "ours"));
    // This is not committed, so the comparison has to reach up to the working tree to list it.
    repository.write("base", "changed\n");
    project->following.refresh();
    ASSERT_TRUE(compares("side", "base ours"));
    project->compareSelectedID.set("f:ours");
    ComparedFiles::showSelectedComparisonFile(*store, *project);
    EXPECT_EQ(store->viewer->request.peek()->path, "ours");
    project->compareSelectedID.set("g:changes");   // a section: the file stays
    Viewing::updateViewer(*store);
    EXPECT_EQ(store->viewer->request.peek()->path, "ours");
    // An ID without a file falls back to the first in the list, which is now "base", ahead of
    // "ours".
    project->compareSelectedID.set("f:gone");
    Viewing::updateViewer(*store);
    EXPECT_EQ(store->viewer->request.peek()->path, "base");
}

TEST_F(Comparing, ShowsNoFileOfAnotherProject) {
    Comparisons::compare(*store, "side", "side", true, *project);
    ASSERT_TRUE(compares("side", "ours"));
    // With a section selected the viewer keeps its file. On the way back from the other project
    // that would be "new", which is not in this comparison, so "ours" has to be chosen afresh.
    project->compareSelectedID.set("g:changes");
    const Repository other;
    other.write("new", "");
    open(other);
    ASSERT_EQ(store->viewer->request.peek()->path, "new");
    Viewing::select(*store, *project);
    EXPECT_EQ(store->viewer->request.peek()->path, "ours");
}
