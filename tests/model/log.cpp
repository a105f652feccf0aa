/*
 * Tests the commit log of a project: its pages, graph, search, filters and selection. Each test
 * builds a history in a repository of its own, asks the log to show, refresh or load more, waits
 * until it has stopped loading, and reads rows and state back. Long histories are streamed into
 * Git at once, with times that only rise, so their order is known. A page has 200 rows, and many
 * of the numbers below are chosen to fall on either side of that border.
 */
#include "model/CommitLog.h"
#include "project_fixture.h"
#include "support/graph.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::projectOf;
using test::Repository;
using test::subjects;
using test::waitFor;

// Call it only once a reading has begun. With none under way it is true at once, and the rows are
// still the old ones.
bool logLoaded(Project& project) {
    return waitFor([&] { return !project.log.isLoading.peek(); });
}

// On top of what is there, made at once.
void commitMany(const Repository& repo, int count, const QByteArray& author = "A", const QByteArray& subject = "x") {
    // Goes on through all calls, so a later batch is newer than an earlier one and no two of these
    // commits share a time.
    static int time = 1'700'000'000;
    // Writes to main whichever branch is checked out, but starts from HEAD. In a repository
    // without a commit the "from" is left out and the branch begins anew.
    QByteArray stream = "reset refs/heads/main\n";
    if (repo.status({"rev-parse", "--verify", "-q", "HEAD"}) == 0) stream += "from " + repo.head().toUtf8() + "\n";
    for (int i = 0; i < count; i++) {
        // Git reads as many bytes as the number after "data" says, so it must be the size in
        // bytes: "x" gives 1.
        stream += "commit refs/heads/main\ncommitter " + author + " <a@b> " + QByteArray::number(time++) + " +0000\ndata " +
                  QByteArray::number(subject.size()) + "\n" + subject + "\n";
    }
    repo.git({"fast-import", "--quiet"}, stream);
}

struct LogTest : testing::Test {
    Repository repo;
    std::shared_ptr<Project> project = projectOf(repo.location());
    // Refers into the project above, so the members must stay in this order and a test must not
    // replace the project.
    CommitLog& log = project->log;

    // Gives the subjects of the rows loaded so far, which for a long history is the first page
    // only.
    QStringList shown(const LogQuery& query) {
        log.show(query);
        EXPECT_TRUE(logLoaded(*project));
        return subjects(log.commits.peek());
    }
    int count() const { return int(log.commits.peek().size()); }
};

TEST_F(LogTest, LoadsPageAfterPage) {
    commitMany(repo, 450);
    log.refresh();
    log.more();                                    // the end of nothing: the first page is enough
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(count(), 200);
    log.refresh();
    log.more();                                    // remembered: the end came into sight while it was loading
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(count(), 400);
    EXPECT_EQ(log.selected.peek(), log.commits.peek().first().hash);

    // Git goes on where it was, whatever has been committed since.
    repo.git({"commit", "--allow-empty", "-m", "a"});
    log.more();
    ASSERT_TRUE(logLoaded(*project));
    // The last page has 50 rows. The new commit is not among them, as it would shift the rows and
    // repeat one at the border.
    EXPECT_EQ(count(), 450);
    EXPECT_FALSE(log.hasMore.peek());

    const QString picked = log.commits.peek()[300].hash;
    log.selected.set(picked);
    log.refresh();
    EXPECT_EQ(count(), 450);                       // the old rows stay until the new ones are there
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(log.commits.peek().first().subject, "a");
    EXPECT_EQ(log.selected.peek(), picked);
    // One further down than before, because "a" is now on top. The refresh has to read past the
    // first page to keep this row.
    EXPECT_EQ(log.place(picked), 301);
    EXPECT_EQ(log.selectedCommit()->hash, picked);

    // Nor does a new commit take the last one away from the user.
    log.show({});
    ASSERT_TRUE(logLoaded(*project));
    const int rows = count();
    // The last row of the first page, at 199. The next commit pushes it to 200, just beyond that
    // page, and the refresh must still reach it.
    const QString last = log.commits.peek()[rows - 1].hash;
    log.selected.set(last);
    repo.git({"commit", "--allow-empty", "-m", "b"});
    log.refresh();
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(log.selected.peek(), last);
    EXPECT_EQ(log.place(last), rows);
}

// As if it had been laid out at once.
TEST_F(LogTest, GoesOnWithTheGraphOfTheLastPage) {
    commitMany(repo, 150);
    repo.git({"checkout", "-q", "-b", "side"});
    // This lands on main, since commitMany writes there, with the tip of side as its parent. The
    // next two commands give the commit to side and set main back by one.
    commitMany(repo, 1, "A", "side");
    repo.git({"update-ref", "refs/heads/side", "main"});
    repo.git({"update-ref", "refs/heads/main", "main~1"});
    repo.git({"checkout", "-q", "main"});
    commitMany(repo, 150);
    repo.git({"merge", "--no-edit", "side"});
    log.refresh();
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(count(), 200);
    log.more();
    ASSERT_TRUE(logLoaded(*project));
    // 150 commits, one on the side, 150 more and the merge make 302. The border after 200 rows
    // falls into the older, straight part.
    ASSERT_EQ(count(), 302);
    EXPECT_EQ(log.lanes(), 2);
    const QList<GraphRow> rows = test::graphOf(log.commits.peek().first(count()));
    // Compares with a layout of the whole list in one go, row by row, so a difference at the
    // border is named by its number.
    for (int i = 0; i < rows.size(); i++) ASSERT_EQ(*log.row(i), rows[i]) << i;
    EXPECT_FALSE(log.row(302));
}

// Where clocks were wrong, Git lists commits before their children, also on an earlier page. No line may go on for ever.
TEST_F(LogTest, EndsEveryLineOfAHistoryWithWrongClocks) {
    QByteArray stream;
    for (int i = 1; i <= 900; i++) {
        // One minute from commit to commit, but each 23rd is set back by a day. That is 1440
        // minutes, more than the 900 of the whole history, so such a commit looks older than its
        // own ancestors.
        const int time = 1'700'000'000 + 60 * i - (i % 23 == 0 ? 86'400 : 0);
        const auto mark = [](const char* word, int commit) {
            return QByteArray(word) + " :" + QByteArray::number(commit) + '\n';
        };
        stream += "commit refs/heads/main\n" + mark("mark", i) + "committer A <a@b> " + QByteArray::number(time) +
                  " +0000\ndata 1\nx\n";
        // Each fifth commit joins two lines: 10 has the parents 6 and 9, while 7, 8 and 9 follow
        // one another from 6.
        if (i > 1) stream += mark("from", i % 5 == 0 ? i - 4 : i - 1);
        if (i > 1 && i % 5 == 0) stream += mark("merge", i - 1);
    }
    repo.git({"fast-import", "--quiet"}, stream);
    log.refresh();
    ASSERT_TRUE(logLoaded(*project));
    while (log.hasMore.peek()) {
        log.more();
        ASSERT_TRUE(logLoaded(*project));
    }
    ASSERT_EQ(count(), 900);
    // Lines that did not end would pile up side by side, so a small number of lanes shows that
    // they are closed.
    EXPECT_LE(log.lanes(), 8);
    // In the last row each line must end in the commit. One that passed it would lead to nothing.
    for (const GraphRow::Segment& line : log.row(899)->segments) EXPECT_EQ(line.span, GraphRow::Segment::Span::intoNode);
}

TEST_F(LogTest, FindsByMessageAuthorAndAbbreviatedHash) {
    const QString first = repo.commit("Mend the [roof]");
    repo.commit("Paint the door");
    // Gives the commit an author whose name contains "roof", while its message does not. It can
    // then be found only by its author.
    repo.git({"commit", "--quiet", "--amend", "--allow-empty", "--no-edit", "--author=Roofus Smith <r@example.org>"});
    repo.commit("Sweep the floor");
    const auto find = [&](const QString& text, const std::optional<LogAuthor>& author = {}) {
        const QStringList found = shown({.text = text, .author = author});
        // A search leaves out commits in between, so its rows have no graph.
        EXPECT_FALSE(log.row(0));
        return found;
    };
    EXPECT_THAT(find(" ROOF "), testing::ElementsAre("Paint the door", "Mend the [roof]"));
    // Taken as plain text. As a pattern the brackets would match any one of the letters r, o and
    // f, and so the other messages too.
    EXPECT_THAT(find("[roof]"), testing::ElementsAre("Mend the [roof]"));
    EXPECT_THAT(find(first.first(8)), testing::ElementsAre("Mend the [roof]"));
    // The mail address decides, even under another name. In the next line the address is empty,
    // and the name is used instead.
    EXPECT_THAT(find("the", LogAuthor{"Anybody", "r@example.org"}), testing::ElementsAre("Paint the door"));
    EXPECT_THAT(find("", LogAuthor{"Ada Example", ""}), testing::ElementsAre("Sweep the floor", "Mend the [roof]"));
    // A text that begins with a dash must not reach Git as an option.
    EXPECT_THAT(find("-x"), testing::ElementsAre());
}

// The commits of an author with such a name lie below, between and above those with such a message.
TEST_F(LogTest, MissesNothingBetweenThePagesOfASearch) {
    // 130 match by author, 250 by message and the last 60 by both, which must count only once.
    // Together that makes 440: two full pages and 40 rows. The 1000 in between match nothing.
    commitMany(repo, 130, "Fixer", "other");
    commitMany(repo, 250, "A", "fix it");
    commitMany(repo, 1000, "A", "other");
    commitMany(repo, 60, "Fixer", "fix it too");
    // Newest first. Matches by author and by message have to be merged by date, also across the
    // pages.
    const auto isSorted = [&] { return std::ranges::is_sorted(log.commits.peek(), std::greater(), &Commit::date); };
    EXPECT_EQ(shown({.text = "fix"}).size(), 200);
    EXPECT_TRUE(isSorted());
    for (const int expected : {400, 440}) {
        EXPECT_TRUE(log.hasMore.peek());
        log.more();
        ASSERT_TRUE(logLoaded(*project));
        EXPECT_EQ(count(), expected);
        EXPECT_TRUE(isSorted());
    }
    EXPECT_FALSE(log.hasMore.peek());
}

TEST_F(LogTest, ShowsOnlyTheLatestOfSeveralReadings) {
    repo.commit("Fix one", "a", "1");
    repo.commit("Other", "a", "2");
    QStringList told;
    log.show({}, 0, [&] { told.append("first"); });
    log.show({.text = " fix "}, 0, [&] { told.append("second"); });
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(subjects(log.commits.peek()), QStringList("Fix one"));
    // The reading that was overtaken does not call back, so whoever waits for it must not count on
    // being told.
    EXPECT_EQ(told, QStringList("second"));
}

// While somebody types, neither the old rows nor what is on its way belong to the text.
TEST_F(LogTest, SearchesOnceTheTypingPauses) {
    commitMany(repo, 250, "A", "fix it");
    commitMany(repo, 10, "A", "other");
    log.refresh();
    ASSERT_TRUE(logLoaded(*project));
    // Still under way when the typing begins. Its rows belong to the old query and must not turn
    // up later.
    log.more();
    for (auto text : {"o", "ot", "oth"}) log.search(text);
    EXPECT_EQ(log.query.peek().text, "oth");
    // The rows go with the first letter, and loading is shown at once, though the search itself
    // waits for a pause.
    EXPECT_EQ(count(), 0);
    EXPECT_TRUE(log.isLoading.peek());
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(count(), 10);
}

TEST_F(LogTest, NarrowsDownToRevisionsAndAuthors) {
    repo.commit("Base", "a", "1");
    repo.git({"checkout", "-b", "docs"});
    repo.commit("Feature", "docs/x", "1");         // a folder called like the branch
    repo.git({"checkout", "main"});
    repo.git({"commit", "--allow-empty", "-m", "Mine", "--author=Somebody <some@body>"});
    const auto now = [&] {
        EXPECT_TRUE(logLoaded(*project));
        return subjects(log.commits.peek());
    };

    project->showAllBranches();
    EXPECT_THAT(now(), testing::UnorderedElementsAre("Base", "Feature", "Mine"));
    // Only what docs has and main does not. "Base" is on both and drops out.
    EXPECT_EQ(shown({.range = LogRange{.include = "docs", .exclude = "main", .heading = "To push"}}), QStringList("Feature"));
    project->clearPushRange();
    EXPECT_FALSE(log.query.peek().range);

    project->toggleLogRef("refs/heads/docs");
    EXPECT_EQ(now(), (QStringList{"Feature", "Base"}));
    // A branch that is gone may still be among the chosen ones. It is passed over, and the others
    // are shown as before.
    project->toggleLogRef("refs/heads/deleted");
    EXPECT_EQ(now(), (QStringList{"Feature", "Base"}));
    project->toggleLogRef("refs/heads/deleted");
    project->toggleLogRef("refs/heads/docs");
    // With no branch chosen any more, the log is back at the history of HEAD, without "Feature".
    EXPECT_EQ(now(), (QStringList{"Mine", "Base"}));

    spawn(project, [this]() -> Task<> { co_await log.loadAuthors(); });
    ASSERT_TRUE(waitFor([&] { return log.authors.peek().size() == 2; }));
    // Read as soon as both authors are there. The names come first, and the numbers follow in a
    // second step.
    EXPECT_EQ(log.authors.peek().first().commits, 0);            // those of the rows, until Git has counted
    ASSERT_TRUE(waitFor([&] { return log.authors.peek().first().commits > 0; }));
    EXPECT_TRUE(log.me.peek());
    EXPECT_EQ(shown({.author = LogAuthor{"Somebody", "some@body"}}), QStringList("Mine"));
}

TEST_F(LogTest, FollowsAFileAndItsLines) {
    repo.commit("One", "old.c", "a\nb\nc\nd\ne\n");
    repo.commit("Elsewhere", "other", "1");
    repo.git({"mv", "old.c", "new.c"});
    repo.commit("Moved");
    repo.commit("Line 2", "new.c", "a\nB\nc\nd\ne\n");
    repo.commit("Line 5", "new.c", "a\nB\nc\nd\nE\n");
    const auto history = [&](std::optional<HistoryFilter::Lines> lines, const QString& text = {}) {
        const QStringList found = shown({.text = text, .history = HistoryFilter{.path = "new.c", .lines = lines}});
        // The oldest row must know the name the file had then, or its diff would look for a path
        // that did not exist.
        EXPECT_EQ(log.pathAt(log.commits.peek().last().hash), "old.c");
        return found;
    };
    EXPECT_EQ(history({}), (QStringList{"Line 5", "Line 2", "Moved", "One"}));
    EXPECT_EQ(history({}, "one"), QStringList("One"));
    EXPECT_EQ(history(HistoryFilter::Lines{LineNumber(2), LineNumber(2)}), (QStringList{"Line 2", "One"}));
    EXPECT_EQ(history(HistoryFilter::Lines{LineNumber(2), LineNumber(2)}, "one"), QStringList("One"));

    // One that is not in this history at all.
    ASSERT_EQ(shown({}).indexOf("Elsewhere"), 3);
    // A copy, because the rows are replaced by the next query.
    const Commit elsewhere = log.commits.peek()[3];
    shown({.history = HistoryFilter{.path = "new.c"}});
    bool isTold = false;
    // The refresh comes before this is done. The caller must still be told, and the commit must
    // still be on top afterwards.
    log.putOnTop(elsewhere, [&] { isTold = true; });
    log.refresh();                                 // as after each change in the repository
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_TRUE(isTold);
    EXPECT_EQ(subjects(log.commits.peek()), (QStringList{"Elsewhere", "Line 5", "Line 2", "Moved", "One"}));
    EXPECT_EQ(log.selected.peek(), elsewhere.hash);
    // The foreign commit stays only while it is selected. With another row chosen, the next
    // refresh drops it.
    log.selected.set(log.commits.peek()[1].hash);
    log.refresh();
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_EQ(subjects(log.commits.peek()).first(), "Line 5");
}

TEST_F(LogTest, TellsWhyADamagedHistoryEnds) {
    const QString first = repo.commit("First", "a", "1");
    repo.commit("Second", "a", "2");
    repo.commit("Third", "a", "3");
    // Git keeps a fresh object in a folder named after the first two digits of its hash, in a file
    // named after the rest. Without it the walk fails at the parent of "Second".
    repo.remove(".git/objects/" + first.first(2) + '/' + first.sliced(2));
    log.refresh();
    ASSERT_TRUE(logLoaded(*project));
    EXPECT_TRUE(log.problem.peek().value_or("").contains(first)) << log.problem.peek().value_or("none").toStdString();
    EXPECT_FALSE(log.hasMore.peek());
}

TEST_F(LogTest, TellsWhatIsOnNoRemote) {
    const QString pushed = repo.commit("Pushed", "a", "1"), local = repo.commit("Local", "a", "2");
    repo.git({"remote", "add", "origin", "git@github.com:me/x.git"});
    // Sets the remote branch by hand, so no network is needed. It stands at the first commit,
    // which leaves the second as the only one not pushed.
    repo.git({"update-ref", "refs/remotes/origin/main", pushed});
    log.refresh();
    EXPECT_TRUE(waitFor([&] { return project->onGitHub.peek(); }));
    EXPECT_EQ(project->unpushed.peek(), QSet<QString>{local});
}

TEST_F(LogTest, AllBranchesHaveNothingOfGitsOwn) {
    EXPECT_EQ(shown({.refs = LogQuery::allBranches()}), QStringList());
    repo.commit("First", "a", "1");
    repo.write("a", "2");
    repo.git({"stash", "push", "--quiet"});
    repo.git({"notes", "add", "--message=A note"});
    // Prefetched refs are Git's own, like the stash and the notes. This one points to the stash,
    // so its commits would show up if such refs were counted.
    repo.git({"update-ref", "refs/prefetch/remotes/origin/main", "refs/stash"});
    EXPECT_EQ(shown({.refs = LogQuery::allBranches()}), QStringList("First"));
    repo.git({"switch", "--quiet", "--orphan", "pages"});        // HEAD is no revision there
    EXPECT_EQ(shown({.refs = LogQuery::allBranches()}), QStringList("First"));
    // The count of authors has to cope with the missing HEAD as well.
    EXPECT_EQ(Git::authors(LogQuery::allBranches(), repo.location()).size(), 1);
}

TEST(LogQuery, NamesWhatItShowsInShort) {
    EXPECT_FALSE(LogQuery().refsTitle());
    EXPECT_FALSE(LogQuery{.refs = LogQuery::allBranches()}.refsTitle());
    const LogQuery query{.refs = {"refs/heads/main", "refs/remotes/origin/dev", "release", "refs/tags/v1"}};
    // Two names are written out without their prefixes, and the rest is only counted: four refs
    // give +2.
    EXPECT_EQ(query.refsTitle(), "main, origin/dev +2");

    using Lines = std::optional<HistoryFilter::Lines>;
    // Without lines the title is the bare file name. One line gives a single number, several give
    // first and last.
    const std::pair<Lines, QString> cases[] = {
        {{}, "a.c"}, {{{LineNumber(12), LineNumber(12)}}, "a.c:12"}, {{{LineNumber(12), LineNumber(20)}}, "a.c:12-20"}};
    for (const auto& [lines, title] : cases) EXPECT_EQ((HistoryFilter{.path = "src/a.c", .lines = lines}.title()), title);
}

}  // namespace
}  // namespace qorv
