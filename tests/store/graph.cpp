/*
 * Checks the popup with the commit graph, from the rows of its branch list to what it hands over
 * to the Log. The first tests call plain functions on made-up refs and commits: how branches are
 * sorted into sections and folders, and how a filtered history is joined up. The others use real
 * repositories: they open the popup, choose branches or search in the GitGraphModel, and wait for
 * its log to load. Several change branches with git behind the program's back and refresh the
 * project to see the graph follow.
 */
#include "model/CommitLog.h"
#include "model/Following.h"
#include "model/Project.h"
#include "settings/HistorySettings.h"
#include "store/Viewing.h"
#include "store/branches/Branches.h"
#include "store/graph/GitGraphModel.h"

#include "store/graph/GraphPopup.h"
#include "store/graph/LinkedSearch.h"
#include "store/store_fixture.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;

namespace {

using Kind = GitRef::Kind;

// Whatever is neither under refs/heads/ nor refs/tags/ counts as remote, so the tests must pass
// full names.
GitRef ref(const QString& name) {
    const Kind kind = name.startsWith("refs/heads/") ? Kind::local : name.startsWith("refs/tags/") ? Kind::tag : Kind::remote;
    return {.name = name, .shortName = shortRefName(name), .kind = kind};
}

// "v Local 5", "  main", "  > feature 2"
QStringList drawn(const QList<BranchRow>& rows) {
    QStringList lines;
    for (const BranchRow& row : rows) {
        const QString indent(row.depth * 2, ' ');
        // Headings and folders are different types with the same members, so one generic lambda
        // draws both: "v" for open, ">" for closed, then title and count.
        const auto open = [&](const auto& part) {
            return fill("%1%2 %3 %4", indent, part.isOpen ? "v" : ">", part.title, part.count);
        };
        // What is none of the three kinds is a branch or tag. It shows its last part only, "a" for
        // feature/a, unless the row asks for the full name because no folder around it tells the
        // rest.
        if (const auto* heading = std::get_if<BranchRow::Heading>(&row.content)) lines += open(*heading);
        else if (const auto* folder = std::get_if<BranchRow::Folder>(&row.content)) lines += open(*folder);
        else if (const auto* history = std::get_if<BranchRow::History>(&row.content)) lines += '[' + history->title + ']';
        else lines += indent + (row.fullName ? row.ref()->shortName : row.ref()->shortName.section('/', -1));
    }
    return lines;
}

}  // namespace

TEST(BranchRows, StandInFoldersWithTheImportantOnesOnTop) {
    QList<GitRef> refs;
    for (const char* name :
         {"heads/feature/b", "heads/main", "heads/feature/a", "heads/zeta", "heads/alpha", "remotes/origin/main",
          "remotes/origin/feature/x", "remotes/mirror/main", "tags/release-10", "tags/release-9"}) {
        refs.append(ref(QString("refs/") + name));
    }
    refs[2].isHead = true;
    BranchListState state{.favorites = {{"refs/heads/zeta", true}}};
    state.openFolders.insert("local:feature");
    // refs and state are captured by reference, so each call shows the changes made to them just
    // before.
    const auto rows = [&](const QStringList& recent = {}) { return drawn(branchRows(SortedRefs(refs), recent, state)); };
    // The favourites main and zeta stand above the folder and alpha below it. With nothing said
    // about them, origin is open, while mirror and the tags are closed.
    EXPECT_EQ(rows(), (QStringList{"[All branches]", "v Local 5", "main", "zeta", "v feature 2", "  a", "  b", "alpha",
                                   "v Remote 3", "  > mirror 1", "  v origin 2", "    main", "    > feature 1", "> Tags 2"}));

    // This replaces the whole set, so the tags, closed until now, open. They sort by number, 9
    // before 10, and "gone" is skipped because no such ref exists.
    state.closedSections = {"local", "remote"};
    EXPECT_EQ(rows({"gone", "zeta", "feature/b"}), (QStringList{"[All branches]", "v Recent 2", "zeta", "feature/b", "> Local 5",
                                                                "> Remote 3", "v Tags 2", "release-9", "release-10"}));
    // The filter ignores case and the spaces around it, and looks at the whole name: "x" stays
    // because it is feature/x. Sections with matches open although closedSections still names
    // them.
    state.filter = " FEATURE/ ";
    EXPECT_EQ(rows({"zeta", "feature/b"}),
              (QStringList{"[All branches]", "v Recent 1", "feature/b", "v Local 2", "v feature 2", "  a", "  b", "v Remote 1",
                           "  v origin 1", "    v feature 1", "      x"}));

    // What is closed while filtering is kept apart from closedSections, so folding results does
    // not touch the usual list.
    state.closedWhileFiltering = {"local", "remote:origin"};
    EXPECT_EQ(rows(), (QStringList{"[All branches]", "> Local 2", "v Remote 1", "  > origin 1"}));
    state.find("feature");                         // opens all again
    EXPECT_TRUE(rows().contains("v Local 2"));

    refs[2].isHead = false;
    state.filter = "nothing like it";
    EXPECT_EQ(rows(), QStringList("[All branches]"));      // on a new branch without commits
    // The row for a detached HEAD is no branch and stays whatever the filter says.
    state.isDetached = true;
    EXPECT_EQ(rows(), (QStringList{"[All branches]", "[HEAD (detached)]"}));
    // A recent name without a ref leaves no empty "Recent" heading behind.
    EXPECT_EQ(drawn(branchRows({}, {"main"}, {})), QStringList("[All branches]"));
}

TEST(BranchRows, KnowWhatIsAFavourite) {
    // An entry is the user's own choice and beats the default both ways: here main is taken out
    // and a tag put in.
    BranchListState state{.favorites = {{"refs/heads/main", false}, {"refs/tags/v1", true}}};
    // By default main and master are favourites, locally or directly below a remote. origin/x/main
    // lies one level deeper and is not, nor is a tag of that name.
    const std::pair<const char*, bool> cases[] = {{"heads/main", false}, {"heads/master", true}, {"remotes/origin/main", true},
                                                  {"remotes/origin/x/main", false}, {"tags/main", false}, {"tags/v1", true}};
    for (const auto& [name, expected] : cases) EXPECT_EQ(state.isFavorite(ref(QString("refs/") + name)), expected) << name;
    // The folders come from the outside in, each with its section in front; the branch itself is
    // not among them.
    EXPECT_EQ(foldersAround(ref("refs/heads/a/b/c")), (QStringList{"local:a", "local:a/b"}));
}

// The rows tell of the real commits; only the lines leave the hidden ones out.
TEST(LinkedSearch, JoinsMatchesThroughHiddenCommits) {
    QList<Commit> all = {{.hash = "c", .parents = {"b"}, .subject = "fix"},
                         {.hash = "b", .parents = {"a"}, .subject = "x"},
                         {.hash = "a", .subject = "fix"}};
    // The history is c, b, a, and only b fails to match.
    const LinkedRows found = linkedRows(all, "fix", {});
    ASSERT_EQ(found.rows.first(3), (QList<Commit>{all[0], all[2]}));
    // The line from c skips b and leads to a, while the commit in `rows` keeps b as its real
    // parent.
    EXPECT_EQ(found.linked[0].parents, QStringList("a"));
    EXPECT_EQ(found.rows.row(1).segments.size(), 1);
}

// `graph` is null until shown() has opened the popup, and log(), loaded() and row() all go through
// it.
struct Graph : StoreTest {
    Repository repository;
    GitGraphModel* graph = nullptr;

    // `count` commits "Number 1" and so on, the last one checked out.
    Project& openLong(int count) {
        // One fast-import makes thousands of commits in a single call of git. The number after
        // "data" must be the exact length of the message in bytes, 8 for "Number 7". The times
        // rise by a second per commit, which makes the order certain.
        QByteArray stream = "reset refs/heads/main\n";
        for (int i = 1; i <= count; i++) {
            const QByteArray message = "Number " + QByteArray::number(i);
            stream += "commit refs/heads/main\ncommitter A <a@example.com> " + QByteArray::number(1'700'000'000 + i) +
                      " +0000\ndata " + QByteArray::number(message.size()) + '\n' + message + '\n';
        }
        repository.git({"fast-import", "--quiet"}, stream);
        return shown();
    }
    Project& shown() {
        Project& project = open(repository);
        graph = store->gitGraph.get();
        GraphPopup::toggle(*store);
        EXPECT_TRUE(loaded());
        return project;
    }
    CommitLog& log() const { return *graph->log.peek(); }
    // Commits and refs arrive independently, so both are waited for. In a repository without
    // commits there are no refs and this would give false after the full wait.
    bool loaded() const {
        return waitFor([&] { return !log().isLoading.peek() && !graph->refs.peek()->isEmpty(); });
    }
    QStringList subjects() const {
        QStringList all;
        for (const Commit& commit : log().commits.peek()) all += commit.subject;
        return all;
    }
    // An unknown id is noted as a failure and gives an empty row, so the test goes on without
    // reading past the end.
    BranchRow row(const QString& id) const {
        const auto& rows = graph->rows.peek();
        const auto found = std::ranges::find(rows, id, &BranchRow::id);
        EXPECT_NE(found, rows.end()) << id.toStdString();
        return found == rows.end() ? BranchRow() : *found;
    }
};

TEST_F(Graph, ShowsThreePagesAndSendsToTheLogForOlderCommits) {
    Project& project = openLong(5000);
    EXPECT_EQ(graph->summary(), "All branches · 400+ commits");
    // A page has 400 commits. Two more make 1200, which is the limit, so the third request adds
    // nothing.
    for (int page = 0; page < 3; page++) {
        log().more();
        ASSERT_TRUE(loaded());
    }
    EXPECT_EQ(graph->summary(), "All branches · latest 1200 commits · older ones in the Log");
    EXPECT_EQ(log().selectedCommit()->subject, "Number 5000");

    // Typing reads the history once; each further letter only looks through it.
    for (const char* text : {"n", "number 7", "number 77"}) graph->search(text, {});
    // The matches are 77 and 770 to 779, eleven in all. They lie far below the 1200 commits shown
    // before, so the search covers the whole history.
    ASSERT_TRUE(waitFor([&] { return log().commits.peek().size() == 11; }));
    EXPECT_EQ(graph->summary(), "All branches · 11 matches");
    EXPECT_TRUE(log().row(0));
    graph->search("NUMBER 777", {});
    ASSERT_TRUE(waitFor([&] { return subjects() == QStringList("Number 777"); }));
    // Kept now, because closing the popup empties the graph's log.
    const QString found = log().selected.peek().value();

    // Hands the search text and the selected commit to the project's own log, switches to its tab
    // and closes the popup.
    GraphPopup::showInLog(*store, found);
    EXPECT_FALSE(store->popup.peek());
    EXPECT_TRUE(waitFor([&] { return project.log.commits.peek().size() == 1 && !project.log.isLoading.peek(); }));
    EXPECT_EQ(project.log.selected.peek(), found);
    EXPECT_EQ(project.log.query.peek().text, "NUMBER 777");
    EXPECT_EQ(project.tab.peek(), ProjectTab::log);
    EXPECT_TRUE(log().commits.peek().isEmpty());   // the closed graph keeps nothing but what was chosen

    GraphPopup::toggle(*store);
    EXPECT_TRUE(waitFor([&] { return subjects() == QStringList("Number 777"); }));
    graph->search("", {});                         // one more page is read in search of the selected commit
    // Two pages of 400 make 800. Number 777 is the 4224th from the top and not among them, and the
    // reading does not go on until it is found.
    EXPECT_TRUE(waitFor([&] { return log().commits.peek().size() == 800; }));
}

TEST_F(Graph, FollowsTheChosenBranches) {
    repository.commit("Base", "a", "1");
    repository.git({"checkout", "-q", "-b", "feature/one"});
    repository.commit("One", "a", "2");
    repository.git({"checkout", "-q", "-b", "two", "main"});
    repository.commit("Two", "a", "3");
    repository.git({"checkout", "-q", "feature/one"});
    shown();
    // One and Two are on separate branches and neither follows the other, so their order is left
    // open.
    EXPECT_THAT(subjects(), testing::UnorderedElementsAre("Base", "One", "Two"));
    EXPECT_EQ(log().selectedCommit()->subject, "One");                   // where HEAD is
    // The folder around the checked-out branch opens by itself.
    EXPECT_TRUE(graph->list.peek().openFolders.contains("local:feature"));

    graph->select(row("ref:refs/heads/two"));
    ASSERT_TRUE(waitFor([&] { return subjects() == QStringList({"Two", "Base"}); }));
    // The heading may be selected along with branches but adds nothing to the history shown.
    graph->selectBranches({"ref:refs/heads/main", "ref:refs/heads/two", "section:local"});
    EXPECT_EQ(graph->scopeTitle(), "main, two");
    graph->select(row("section:local"));
    EXPECT_EQ(graph->scopeTitle(), "main, two");   // a heading has no history of its own
    graph->fold(row("section:local"));
    EXPECT_TRUE(graph->list.peek().closedSections.contains("local"));

    // What happens in a terminal is seen here too.
    graph->select(row("scope:all"));
    // The full history is loaded before the new commit is made, so that only the refresh can bring
    // it in.
    ASSERT_TRUE(loaded());
    repository.commit("Three", "a", "4");
    store->selectedProject()->following.refresh();
    EXPECT_TRUE(waitFor([&] { return subjects().contains("Three"); }));
}

TEST_F(Graph, FollowsARenamedBranchAndLeavesADeletedOne) {
    repository.commit("Base", "a", "1");
    // Both branches stay at Base while main goes one further, so a history of just "Base" shows
    // that the graph is on one of them.
    repository.git({"branch", "old"});
    repository.git({"branch", "other"});
    repository.commit("On main", "a", "2");
    Project& project = shown();
    project.tab.set(ProjectTab::log);
    // The old name is now used in four places: the log's query, the favourites, the graph's scope
    // and its selected row. The rename has to reach each of them.
    project.log.show({.refs = {"refs/heads/old"}});
    graph->toggleFavorite(*graph->refs.peek()->find("refs/heads/old"));
    graph->select(row("ref:refs/heads/old"));
    ASSERT_TRUE(waitFor([&] { return subjects() == QStringList("Base") && !project.log.isLoading.peek(); }));

    Branches::askRename(*store, project, *graph->refs.peek()->find("refs/heads/old"));
    ASSERT_TRUE(waitFor([&] { return store->dialog.peek().has_value(); }));
    store->answerDialog(true, "new");
    ASSERT_TRUE(waitFor([&] { return graph->refs.peek()->find("refs/heads/new"); }));
    EXPECT_EQ(graph->scope.peek(), QStringList("refs/heads/new"));
    EXPECT_EQ(graph->selectedBranchID.peek(), "ref:refs/heads/new");
    EXPECT_EQ(project.log.query.peek().refs, QStringList("refs/heads/new"));
    EXPECT_TRUE(store->settings.history.branchFavorites.peek()[project.key].value("refs/heads/new"));
    EXPECT_TRUE(waitFor([&] { return subjects() == QStringList("Base"); }));

    // Of two chosen branches, the first to be deleted leaves the other as the scope. When that
    // goes too, the graph returns to all branches instead of showing an empty history.
    graph->selectBranches({"ref:refs/heads/new", "ref:refs/heads/other"});
    for (const char* name : {"new", "other"}) {
        repository.git({"branch", "-D", name});
        project.following.refresh();
        ASSERT_TRUE(waitFor([&] { return !graph->refs.peek()->find("refs/heads/" + QString(name)); }));
        const bool isLast = QString(name) == "other";
        EXPECT_EQ(graph->scope.peek(), isLast ? LogQuery::allBranches() : QStringList("refs/heads/other"));
    }
    EXPECT_TRUE(waitFor([&] { return subjects() == QStringList({"On main", "Base"}); }));
    // The project's own log was on the same branch, and it drops its filter as well.
    EXPECT_TRUE(waitFor([&] { return project.log.query.peek().refs.isEmpty() && project.log.commits.peek().size() == 2; }));
}

TEST_F(Graph, CountsTheDistanceOfBranchesInSight) {
    repository.commit("Base", "a", "1");
    // Work is one commit ahead of main, and old follows work from Base, so old is one behind.
    repository.git({"checkout", "-q", "-b", "work", "--track", "main"});
    repository.commit("Ahead", "a", "2");
    repository.git({"branch", "-q", "old", "main"});
    repository.git({"branch", "-q", "--set-upstream-to=work", "old"});
    shown();
    const GitRef old = *graph->refs.peek()->find("refs/heads/old");
    // The answer does not depend on the distance, which is still unknown at this point.
    EXPECT_TRUE(graph->isUpdatable(old));
    EXPECT_FALSE(graph->isUpdatable(*graph->refs.peek()->find("refs/heads/work")));
    EXPECT_EQ(graph->distance(old).behind, 0);     // not known yet
    // The distance is counted in the background, and asking again gives the number once it is
    // there.
    EXPECT_TRUE(waitFor([&] { return graph->distance(old).behind == 1; }));
    graph->select(row("ref:refs/heads/old"));
    ASSERT_TRUE(graph->selectedBranchToUpdate());
    EXPECT_EQ(graph->selectedBranchToUpdate()->shortName, "old");

    graph->toggleFavorite(old);
    const auto stored = store->settings.history.branchFavorites.peek().value(store->selectedProject()->key);
    // Only what was toggled is stored, under the key of the project. The default favourite main
    // does not appear.
    EXPECT_EQ(stored, (QMap<QString, bool>{{"refs/heads/old", true}}));
}

TEST_F(Graph, ShowsARepositoryOnAHost) {
    const Host host;
    repository.commit("Base", "a", "1");
    repository.git({"checkout", "-q", "-b", "work", "--track", "main"});
    repository.commit("Fix it", "a", "2");
    // shown() would open the folder directly, so its steps are repeated here with a project
    // located on the host.
    auto project = std::make_shared<Project>(host.location(repository.path()));
    store->attach(project);
    Viewing::select(*store, *project);
    graph = store->gitGraph.get();
    GraphPopup::toggle(*store);
    EXPECT_TRUE(waitFor([&] { return subjects() == QStringList({"Fix it", "Base"}); }));
    EXPECT_TRUE(waitFor([&] { return !graph->refs.peek()->isEmpty(); }));
    const GitRef work = *graph->refs.peek()->find("refs/heads/work");
    EXPECT_TRUE(waitFor([&] { return graph->distance(work).ahead == 1; }));
    graph->search("fix", {});
    EXPECT_TRUE(waitFor([&] { return subjects() == QStringList("Fix it"); }));
}

TEST_F(Graph, OpensWithoutAnyCommit) {
    open(repository);
    GraphPopup::toggle(*store);
    // shown() is not used because it expects refs, and before the first commit there are none.
    graph = store->gitGraph.get();
    EXPECT_TRUE(waitFor([&] { return !log().isLoading.peek(); }));
    // An empty history is a normal state here, not a failure to read it.
    EXPECT_FALSE(log().problem.peek());
    EXPECT_EQ(graph->summary(), "All branches · 0 commits");
    GraphPopup::toggle(*store);
    EXPECT_FALSE(store->popup.peek());
}
