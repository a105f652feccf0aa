#include "git/Git.h"
#include "model/ChangeList.h"
#include "model/PickableChange.h"
#include "model/ViewerModel.h"
#include "project_fixture.h"
#include "settings/Settings.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;
using test::paths;
using test::projectOf;

const FileChange modified{.path = "modified"}, untracked{.path = "untracked", .kind = Kind::untracked},
    added{.path = "added", .kind = Kind::added};

struct Ticked {
    std::shared_ptr<Project> project = projectOf(Location::folder("/x"));
    QStringList tracked;                           // "+path", "-path"
    int told = 0;

    Ticked() {
        project->show({.changes = {modified, untracked, added}});
        project->onTrack = [this](bool track, const QList<FileChange>& changes) {
            for (const FileChange& change : changes) tracked.append((track ? '+' : '-') + change.path);
        };
        project->onInclusionChanged = [this] { told++; };
    }
};

TEST(Inclusion, RemembersOnlyTicksThatDifferFromTheDefault) {
    Ticked ticked;
    Project& project = *ticked.project;
    EXPECT_EQ(paths(project.includedChanges()), (QStringList{"modified", "added"}));

    project.setIncluded(true, {untracked});
    project.setIncluded(false, {modified, added});
    EXPECT_EQ(paths(project.includedChanges()), QStringList("untracked"));
    EXPECT_EQ(ticked.tracked, (QStringList{"+untracked", "-added"}));

    project.setIncluded(true, {modified, added});
    project.setIncluded(false, {untracked});
    EXPECT_TRUE(project.choices().ticks.isEmpty());
    ticked.told = 0;
    project.setIncluded(true, {modified});
    EXPECT_EQ(ticked.told, 0);
    project.choose({.ticks = {{"gone", true}}, .leftOut = {}});
    EXPECT_EQ(ticked.told, 1);
}

TEST(Inclusion, LeavesItToTheIndexWhereThatIsUsed) {
    Ticked ticked;
    Project& project = *ticked.project;
    FileChange staged = modified, unstaged = modified;
    staged.stage = Stage::staged;
    unstaged.stage = Stage::unstaged;
    project.show({.changes = {modified}, .halves = {staged, unstaged}, .isSplit = true});
    EXPECT_EQ(project.allChanges(), QList<FileChange>{modified});
    project.changes.ask([](auto& asked) { asked.usesStagingArea = true; });
    EXPECT_EQ(project.allChanges(), (QList<FileChange>{staged, unstaged}));
    EXPECT_EQ(project.includedChanges(), QList<FileChange>{staged});

    QList<FileChange> toStage;
    project.onStage = [&](bool stage, const QList<FileChange>& changes) {
        if (stage) toStage = changes;
    };
    project.setIncluded(true, {unstaged});
    EXPECT_EQ(toStage, QList<FileChange>{unstaged});
    EXPECT_TRUE(project.choices().ticks.isEmpty());
}

PickableChange shown(const QStringList& left, const QStringList& right, const QList<Hunk>& hunks) {
    const auto old = std::make_shared<TextBuffer>(left), now = std::make_shared<TextBuffer>(right);
    return {modified, std::make_shared<DiffDocument>(old, now, hunks, LanguageSpec::text())};
}

// Two hunks: line 1 replaced, a line added at the end.
PickableChange twoHunks() { return shown({"a", "b", "c"}, {"a", "B", "c", "d"}, {{1, 1, 1, 1}, {3, 0, 3, 1}}); }

TEST(Inclusion, LeavesOutHunksAndLines) {
    Ticked ticked;
    Project& project = *ticked.project;
    const PickableChange change = twoHunks();
    const ChangeLine oldB{true, 1, "b"}, newB{false, 1, "B"}, newD{false, 3, "d"};

    project.toggleHunk(0, change);
    EXPECT_EQ(project.choices().leftOut["modified"], (QSet<ChangeLine>{oldB, newB}));
    EXPECT_EQ(project.inclusion(modified), Inclusion::mixed);
    EXPECT_EQ(project.commitTicks(modified), (CommitTicks{true, {1}, {1}}));
    project.includeLines(true, {oldB}, change);
    EXPECT_EQ(project.choices().leftOut["modified"], QSet<ChangeLine>{newB});

    // Half of a hunk left out: the hunk goes out as a whole, then comes back as a whole.
    project.toggleHunk(0, change);
    project.toggleHunk(0, change);
    EXPECT_EQ(project.inclusion(modified), Inclusion::on);

    // A file without any line is not ticked; one hunk of it leaves out the others.
    project.toggleHunk(0, change);
    project.toggleHunk(1, change);
    EXPECT_EQ(project.inclusion(modified), Inclusion::off);
    EXPECT_TRUE(project.choices().leftOut.isEmpty());
    project.toggleHunk(1, change);
    EXPECT_EQ(project.choices().leftOut["modified"], (QSet<ChangeLine>{oldB, newB}));

    project.setIncluded(true, {modified});
    EXPECT_TRUE(project.choices().leftOut.isEmpty());
}

TEST(Inclusion, KeepsLinesLeftOutWhereTheirTextGoes) {
    Ticked ticked;
    Project& project = *ticked.project;
    project.toggleHunk(1, twoHunks());
    project.moveExcludedLines(shown({"a", "b", "c"}, {"new", "new", "a", "b", "c", "d"}, {{0, 0, 0, 2}, {3, 0, 5, 1}}));
    EXPECT_EQ(project.choices().leftOut["modified"], (QSet<ChangeLine>{{false, 5, "d"}}));
}

// Else the commit would hold "b" and its new version, one below the other.
TEST(Inclusion, LeavesOutWhatALeftOutLineWasRewrittenTo) {
    Ticked ticked;
    Project& project = *ticked.project;
    project.toggleHunk(0, twoHunks());
    project.moveExcludedLines(shown({"a", "b", "c"}, {"a", "BB", "c", "d"}, {{1, 1, 1, 1}, {3, 0, 3, 1}}));
    EXPECT_EQ(project.choices().leftOut["modified"], (QSet<ChangeLine>{{true, 1, "b"}, {false, 1, "BB"}}));
}

TEST(Inclusion, PicksBothHalvesOfAChangedLine) {
    const PickableChange change = twoHunks();
    const QSet<ChangeLine> both = {{true, 1, "b"}, {false, 1, "B"}};
    EXPECT_EQ(change.linesAt({{Side::left, 1}}), both);
    EXPECT_EQ(change.linesAt({{Side::right, 0}, {Side::right, 1}, {Side::right, 2}}), both);
    EXPECT_EQ(change.linesAt({{Side::right, 3}}), (QSet<ChangeLine>{{false, 3, "d"}}));
    EXPECT_TRUE(change.linesAt({{Side::left, 2}}).isEmpty());
}

TEST(Inclusion, OffersLinesOnlyOfPlainLocalChanges) {
    const test::Repository repo;
    repo.commit("First", "a", "1\n");
    repo.write("a", "2\n");
    const auto project = projectOf(repo.location());
    ASSERT_TRUE(test::refreshed(*project));
    const auto viewer = std::make_shared<ViewerModel>(Settings::shared());
    const auto offers = [&](const DiffRequest& request) {
        viewer->open(request);
        EXPECT_TRUE(test::waitFor([&] { return !viewer->isLoading.peek(); }));
        return PickableChange::shownIn(*viewer, *project).has_value();
    };
    const FileChange change = project->allChanges().first();
    EXPECT_TRUE(offers(project->diffRequest(change, false)));
    project->comparison.set(Comparison{.target = "main", .title = "main"});
    EXPECT_FALSE(PickableChange::shownIn(*viewer, *project));
    project->comparison.set({});

    EXPECT_FALSE(offers(project->diffRequest(change, true)));
    EXPECT_FALSE(offers({.root = project->url, .path = "a", .source = DiffRequest::File{}}));
    EXPECT_FALSE(offers({.root = project->url, .path = "a", .source = DiffRequest::Worktree{repo.head()}}));
}

TEST(Inclusion, ForgetsFilesThatWereCommitted) {
    const test::Repository repo;
    repo.commit("First", "a", "1\n");
    repo.write("a", "2\n");
    repo.write("b", "1\n");
    const auto project = projectOf(repo.location());
    project->choose({.ticks = {{"a", false}, {"b", true}, {"gone", false}},
                     .leftOut = {{"a", {{false, 0, "2"}}}, {"gone", {{false, 0, "x"}}}}});
    ASSERT_TRUE(test::refreshed(*project));
    EXPECT_EQ(project->choices().ticks, (QHash<QString, bool>{{"a", false}, {"b", true}}));
    EXPECT_EQ(project->choices().leftOut.keys(), QStringList("a"));

    repo.git({"add", "b"});                        // now it is ticked by default
    ASSERT_TRUE(test::refreshed(*project));
    EXPECT_EQ(project->choices().ticks, (QHash<QString, bool>{{"a", false}}));
}

// Hooks put files aside and bring them back.
TEST(Inclusion, OutlivesTheAbsenceOfAFile) {
    const test::Repository repo;
    repo.commit("First", "a", "1\n");
    repo.commit("Second", "b", "1\n");
    const auto project = projectOf(repo.location());
    const auto show = [&](const QByteArray& text) {
        repo.write("a", text);
        ASSERT_TRUE(test::refreshed(*project));
    };
    show("2\n");
    project->setIncluded(false, project->allChanges());
    show("1\n");
    EXPECT_TRUE(project->allChanges().isEmpty());
    show("2\n");
    EXPECT_TRUE(project->includedChanges().isEmpty());

    repo.git({"commit", "--quiet", "--all", "--message=Third"});
    ASSERT_TRUE(test::refreshed(*project));
    show("3\n");
    EXPECT_EQ(project->includedChanges().size(), 1);
}

TEST(Inclusion, AsksForTheRightSides) {
    const auto project = projectOf(Location::folder("/x"));
    const auto source = [&](Kind kind, std::optional<Stage> stage) {
        const FileChange change{.path = "new", .oldPath = "old", .kind = kind, .stage = stage, .indexHash = "abc"};
        const DiffRequest request = project->diffRequest(change, false);
        const auto* worktree = std::get_if<DiffRequest::Worktree>(&request.source);
        return (worktree ? worktree->base : "staged " + std::get<DiffRequest::Staged>(request.source).base) +
               (request.oldPath ? " old" : "") + (request.indexVersion ? " abc" : "");
    };
    EXPECT_EQ(source(Kind::renamed, {}), "HEAD old");
    EXPECT_EQ(source(Kind::renamed, Stage::staged), "staged HEAD old abc");
    EXPECT_EQ(source(Kind::modified, Stage::unstaged), ":0 abc");
    EXPECT_EQ(source(Kind::untracked, Stage::unstaged), "HEAD old");
    project->conflictBase.set(ConflictBase::base);
    EXPECT_EQ(source(Kind::conflicted, Stage::unstaged), ":1 old");
    project->conflictBase.set(ConflictBase::incoming);
    EXPECT_EQ(source(Kind::conflicted, {}), ":3 old");
    EXPECT_EQ(source(Kind::modified, {}), "HEAD old");
    project->show({.isInitial = true});
    EXPECT_EQ(source(Kind::added, Stage::staged), "staged " + Git::emptyTree("") + " old abc");
}

}  // namespace
}  // namespace qorv
