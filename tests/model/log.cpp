#include "project_fixture.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::projectOf;
using test::Repository;
using test::subjects;
using test::waitFor;

bool logLoaded(Project& project) {
    return waitFor([&] { return !project.isLoadingLog.peek(); });
}

// On top of what is there, made at once.
void commitMany(const Repository& repo, int count, const QByteArray& author = "A", const QByteArray& subject = "x") {
    QByteArray stream = "reset refs/heads/main\n";
    if (repo.status({"rev-parse", "--verify", "-q", "HEAD"}) == 0) stream += "from " + repo.head().toUtf8() + "\n";
    for (int i = 0; i < count; i++) {
        stream += "commit refs/heads/main\ncommitter " + author + " <a@b> " + QByteArray::number(1'700'000'000 + i) +
                  " +0000\ndata " + QByteArray::number(subject.size()) + "\n" + subject + "\n";
    }
    repo.git({"fast-import", "--quiet"}, stream);
}

TEST(ProjectLog, LoadsPageAfterPage) {
    const Repository repo;
    commitMany(repo, 450);
    const auto project = projectOf(repo.location());
    project->loadLog(true);
    project->loadLog(false);                       // ignored: a load is running
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->commits.peek().size(), 200);
    EXPECT_EQ(project->selectedCommitID.peek(), project->commits.peek().first().hash);

    // Two new commits push two old ones into the next page.
    repo.git({"commit", "--allow-empty", "-m", "a"});
    repo.git({"commit", "--allow-empty", "-m", "b"});
    project->loadLog(false);
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->commits.peek().size(), 398);
    EXPECT_TRUE(project->hasMoreCommits.peek());
    project->loadLog(false);
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->commits.peek().size(), 450);
    EXPECT_FALSE(project->hasMoreCommits.peek());

    const auto graph = project->logGraph();
    ASSERT_TRUE(graph);
    EXPECT_EQ(graph->rows.size(), 450);
    EXPECT_EQ(project->logGraph()->rows.constData(), graph->rows.constData());

    project->loadLog(true, 300);
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->commits.peek().size(), 300);
}

// As if it had been laid out at once.
TEST(ProjectLog, GoesOnWithTheGraphOfTheLastPage) {
    const Repository repo;
    commitMany(repo, 150);
    repo.git({"checkout", "-q", "-b", "side"});
    repo.git({"commit", "--allow-empty", "-m", "side"});
    repo.git({"checkout", "-q", "main"});
    commitMany(repo, 150);
    repo.git({"merge", "--no-edit", "side"});
    const auto project = projectOf(repo.location());
    project->loadLog(true);
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->logGraph()->rows.size(), 200);
    project->loadLog(false);
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->logGraph(), LogGraph(GraphRow::layout(project->commits.peek())));
    EXPECT_EQ(project->logGraph()->lanes, 2);

    project->selectedCommitID.set(project->commits.peek()[250].hash);
    EXPECT_EQ(project->selectedCommit(), project->commits.peek()[250]);
    project->commits.modify([](auto& commits) { commits.removeFirst(); });
    EXPECT_EQ(project->selectedCommit(), project->commits.peek()[249]);
    EXPECT_EQ(project->logGraph()->rows.size(), 301);
}

// The first page also has the commits of an author with such a name; they must not push others out of the next one.
TEST(ProjectLog, MissesNothingBetweenThePagesOfASearch) {
    const Repository repo;
    commitMany(repo, 250, "A", "fix it");
    commitMany(repo, 60, "Fixer", "other");
    const auto project = projectOf(repo.location());
    project->logQuery.set("fix");
    project->loadLog(true);
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->commits.peek().size(), 260);
    project->loadLog(false);
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->commits.peek().size(), 310);
}

TEST(ProjectLog, ShowsOnlyTheLatestOfSeveralLoads) {
    const Repository repo;
    repo.commit("Fix one", "a", "1");
    repo.commit("Other", "a", "2");
    const auto project = projectOf(repo.location());
    QStringList told;
    project->loadLog(true, 0, [&] { told.append("first"); });
    project->logQuery.set(" fix ");
    project->loadLog(true, 0, [&] { told.append("second"); });
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(subjects(project->commits.peek()), QStringList("Fix one"));
    EXPECT_EQ(told, QStringList("second"));
    EXPECT_FALSE(project->logGraph());
}

// While somebody types, what is on its way and the next page belong to another text.
TEST(ProjectLog, SearchesOnceTheTypingPauses) {
    const Repository repo;
    commitMany(repo, 250, "A", "fix it");
    commitMany(repo, 10, "A", "other");
    const auto project = projectOf(repo.location());
    project->loadLog(true);
    ASSERT_TRUE(logLoaded(*project));
    project->loadLog(false);
    for (auto text : {"o", "ot", "oth"}) project->searchLog(text);
    project->loadLog(false);
    EXPECT_EQ(project->logQuery.peek(), "oth");
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(project->commits.peek().size(), 10);
}

TEST(ProjectLog, NarrowsDownToRevisionsAndAuthors) {
    const Repository repo;
    repo.commit("Base", "a", "1");
    repo.git({"checkout", "-b", "docs"});
    repo.commit("Feature", "docs/x", "1");         // a folder called like the branch
    repo.git({"checkout", "main"});
    repo.git({"commit", "--allow-empty", "-m", "Mine", "--author=Somebody <some@body>"});
    const auto project = projectOf(repo.location());
    const auto shown = [&] {
        EXPECT_TRUE(logLoaded(*project));
        return subjects(project->commits.peek());
    };

    project->showAllBranches();
    EXPECT_THAT(shown(), testing::UnorderedElementsAre("Base", "Feature", "Mine"));
    project->logRange.set(LogRange{.include = "docs", .exclude = "main", .heading = "To push"});
    project->loadLog(true);
    EXPECT_EQ(shown(), QStringList("Feature"));
    project->clearPushRange();
    EXPECT_FALSE(project->logRange.peek());

    project->toggleLogRef("refs/heads/docs");
    EXPECT_EQ(shown(), (QStringList{"Feature", "Base"}));
    EXPECT_EQ(project->logRefsTitle(), "docs");
    project->toggleLogRef("refs/heads/docs");
    EXPECT_EQ(shown(), (QStringList{"Mine", "Base"}));

    project->loadLogAuthors();
    ASSERT_TRUE(waitFor([&] { return project->logAuthors.peek().size() == 2; }));
    EXPECT_TRUE(project->me.peek());
    project->setLogAuthor(LogAuthor{"Somebody", "some@body"});
    EXPECT_EQ(shown(), QStringList("Mine"));
}

TEST(ProjectLog, FollowsAFileAndItsLines) {
    const Repository repo;
    repo.commit("One", "old.c", "a\nb\nc\nd\ne\n");
    repo.commit("Elsewhere", "other", "1");
    repo.git({"mv", "old.c", "new.c"});
    repo.commit("Moved");
    repo.commit("Line 2", "new.c", "a\nB\nc\nd\ne\n");
    repo.commit("Line 5", "new.c", "a\nB\nc\nd\nE\n");
    const auto project = projectOf(repo.location());
    const auto shown = [&](std::optional<HistoryFilter::Lines> lines, const QString& query = {}) {
        project->history.set(HistoryFilter{.path = "new.c", .lines = lines});
        project->logQuery.set(query);
        project->loadLog(true);
        EXPECT_TRUE(logLoaded(*project));
        return subjects(project->commits.peek());
    };
    EXPECT_EQ(shown({}), (QStringList{"Line 5", "Line 2", "Moved", "One"}));
    EXPECT_EQ(project->historyPaths[project->commits.peek().last().hash], "old.c");
    EXPECT_EQ(shown(HistoryFilter::Lines{2, 2}), (QStringList{"Line 2", "One"}));
    EXPECT_EQ(project->historyPaths[project->commits.peek().last().hash], "old.c");
    EXPECT_EQ(shown(HistoryFilter::Lines{2, 2}, "one"), QStringList("One"));
}

TEST(ProjectLog, TellsWhatIsOnNoRemote) {
    const Repository repo;
    const QString pushed = repo.commit("Pushed", "a", "1"), local = repo.commit("Local", "a", "2");
    repo.git({"remote", "add", "origin", "git@github.com:me/x.git"});
    repo.git({"update-ref", "refs/remotes/origin/main", pushed});
    const auto project = projectOf(repo.location());
    project->loadLog(true);
    EXPECT_TRUE(waitFor([&] { return project->onGitHub.peek(); }));
    EXPECT_EQ(project->unpushed.peek(), QSet<QString>{local});
}

TEST(ProjectLog, NamesFiltersInShort) {
    const auto project = projectOf(Location::folder("/x"));
    EXPECT_FALSE(project->logRefsTitle());
    project->logRefs.set({"refs/heads/main", "refs/remotes/origin/dev", "release", "refs/tags/v1"});
    EXPECT_EQ(project->logRefsTitle(), "main, origin/dev +2");

    using Lines = std::optional<HistoryFilter::Lines>;
    const std::pair<Lines, QString> cases[] = {{{}, "a.c"}, {{{12, 12}}, "a.c:12"}, {{{12, 20}}, "a.c:12-20"}};
    for (const auto& [lines, title] : cases) EXPECT_EQ((HistoryFilter{.path = "src/a.c", .lines = lines}.title()), title);
}

}  // namespace
}  // namespace qorv
