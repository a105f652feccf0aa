// The lists of changed files: the local ones, and those of a comparison.

#include "model/Following.h"
#include "store/ChangeTargets.h"
#include "support.h"

#include "model/ChangeList.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "platform/windows/focus.h"
#include "settings/ChangesSettings.h"
#include "ui/changes/ChangeRowView.h"
#include "ui/changes/ChangesList.h"
#include "ui/changes/ComparisonList.h"

#include <QLineEdit>
#include <QMenu>

#include <gmock/gmock.h>

namespace qorv {
namespace {

using namespace view;
using testing::ElementsAre;
using Kind = FileChange::Kind;

// The project's folder isn't a repository; tests hand it its state through following.show() and
// then look at the panel. Rows have IDs: g: for a group, d: for a folder with its group, and f:
// for a file.
struct ChangedFilesTest : UiTest {
    std::shared_ptr<Project> project = std::make_shared<Project>(Location::folder("/no/repository"));

    ChangedFilesTest() {
        qorv::fakes().animation = false;
        store->settings.changes.flatList.set(false);
        store->projects.set({project});
        store->selectedProjectID.set(project->id);
        project->ticks.choose({});                       // those of the test before
        // Until a project has loaded, an empty list doesn't call the working tree clean.
        project->hasLoaded.set(true);
    }

    // The first call opens the panel; later ones only change what the open panel shows.
    void list(const QList<FileChange>& changes) {
        project->following.show({.branch = "main", .changes = changes});
        if (!window) open(ChangesList{.project = project}, 300);
    }
    void open(const View& panel, double width) {
        show(panel.provide(store.get()), {width, 500});
        store->focusList();
        // The comma drops the result of has({}), which is called for its effect before the focus
        // is looked at. An empty list needn't take the focus, so it ends the wait at once.
        EXPECT_TRUE(test::waitFor([&] { return has({}), focusName(window.get()) == "list" || project->allChanges().isEmpty(); }));
    }
    bool hasFilter() const {
        has({});
        return std::ranges::any_of(window->findChildren<QLineEdit*>(), &QWidget::isVisible);
    }
    void select(const QString& row) {
        project->selectedChangeID.set(row);
        has({});
    }
    // The selected row comes first, a dash if there is none, then the closed folders.
    // "d:changes:a/b | d:changes:a/b" means that the folder is both selected and closed.
    QString state() const {
        QStringList closed = project->changes.shown.peek().of.closed.values();
        return (QStringList(project->selectedChangeID.peek().value_or("-")) + closed).join(" | ");
    }
    // What the menu of the selected row offers, its separators as dashes.
    QString menu() {
        // The menu is a window of its own, so it is looked for among the top-level widgets. It is
        // closed again, or the next call would find it as well.
        robot::pressMenuKey(window.get());
        QStringList titles;
        for (auto* widget : QApplication::topLevelWidgets()) {
            auto* menu = qobject_cast<QMenu*>(widget);
            if (!menu || !menu->isVisible()) continue;
            for (auto* action : menu->actions()) titles += action->isSeparator() ? "-" : action->text();
            menu->close();
        }
        // Entries that mention an editor are left out, so the expected menus don't have to list
        // them.
        titles.removeIf([](const QString& title) { return title.contains("Editor"); });
        return titles.join(", ");
    }
};

// In a narrow list. A long folder beside the name takes nothing from either.
TEST_F(ChangedFilesTest, KeepTheirNamesBeforeTheirNumbers) {
    const FileChange change{.path = "a/folder/with/a/rather/long/name/Regions.cpp", .additions = 17, .deletions = 24};
    const ChangeRow row{.id = "f", .depth = 2, .kind = change};
    for (const auto& [width, shows] : {std::pair(300, true), {236, false}}) {
        // At 300 there is room for the numbers. At 236 they must go, so that the name keeps its
        // full width, give or take a pixel.
        Probe probe(ChangeRowView{.row = row, .showDirectory = true, .inclusion = Inclusion::on}, {double(width), 24});
        EXPECT_EQ(probe.has("+17"), shows);
        const double whole = widthOf(QString("Regions.cpp"), qorv::font(pt(12.5)));
        EXPECT_GE(probe.find("Regions.cpp").frame().width(), whole - 1) << width;
    }
}

TEST_F(ChangedFilesTest, AreWalkedThroughByKeys) {
    list({{.path = "a/b/1"}, {.path = "a/c/2"}, {.path = "top"}});
    // Each step starts where the one before ended. Left on an open folder closes it, and on a
    // closed folder or a file goes to the parent; Right opens a closed folder and does nothing on
    // an open one; Return toggles.
    const struct {
        const char *keys, *expected;
    } steps[] = {
        {"↖↓↓↓", "f:a/b/1"},
        {"→", "f:a/b/1"},
        {"←", "d:changes:a/b"},
        {"←", "d:changes:a/b | d:changes:a/b"},
        {"←", "d:changes:a | d:changes:a/b"},
        {"→", "d:changes:a | d:changes:a/b"},
        {"↓→", "d:changes:a/b"},
        {"↩", "d:changes:a/b | d:changes:a/b"},
        {"↩", "d:changes:a/b"},
        {"←←←←", "g:changes | d:changes:a/b"},
    };
    for (const auto& [keys, expected] : steps) {
        for (QChar key : QString::fromUtf8(keys)) press(key);
        has({});
        // The four keys close a/b, go to a, close a and go to the group. Two folders are closed by
        // then, so the closed ones are set to a/b alone and the text doesn't depend on their
        // order.
        if (QString::fromUtf8(keys) == "←←←←") project->changes.close({"d:changes:a/b"});
        EXPECT_EQ(state(), expected) << keys;
    }
}

TEST_F(ChangedFilesTest, TickWholeFoldersFirst) {
    // Tracked changes start out ticked and untracked ones don't, so a/new is missing from the
    // results. It stands in another group, so ticking the folder a among the changes doesn't reach
    // it.
    list({{.path = "a/1"}, {.path = "a/2"}, {.path = "a/new", .kind = Kind::untracked}, {.path = "b"}});
    auto ticked = [&] {
        QStringList paths;
        for (const auto& change : project->ticks.includedChanges()) paths += change.path;
        return paths.join(' ');
    };
    select("f:a/1");
    press("Space");
    EXPECT_EQ(ticked(), "a/2 b");
    select("d:changes:a");
    press("Space");
    EXPECT_EQ(ticked(), "a/1 a/2 b");              // a mixed folder is completed
    press("Space");
    EXPECT_EQ(ticked(), "b");
    // Of the two selected files only b is ticked, a mixed state, so Space ticks both.
    project->selectedChangeIDs.set({"f:a/1", "f:b"});
    project->selectedChangeID.set("f:b");
    press("Space");
    EXPECT_EQ(ticked(), "a/1 b");
    project->filterFiles("a/");                    // what the filter hides is left alone
    select("g:changes");
    // The filter leaves a/1 and a/2, of which only the first is ticked. The first Space completes
    // them and the second clears them, while the hidden b keeps its tick.
    press("Space");
    press("Space");
    EXPECT_EQ(ticked(), "b");
    project->filterFiles({});
    select("f:a/1");
    project->changes.close({"d:changes:a"});       // and what stands in a closed folder
    press("Space");
    EXPECT_EQ(ticked(), "b");
}

TEST_F(ChangedFilesTest, OfferWhatCanBeDoneWithThem) {
    list({{.path = "src/added", .kind = Kind::added},
          {.path = "src/conflict", .kind = Kind::conflicted},
          {.path = "src/gone", .kind = Kind::deleted},
          {.path = "src/module", .isSubmodule = true},
          {.path = "new/1", .kind = Kind::untracked},
          {.path = "new/2", .kind = Kind::untracked}});
    const QString file = "-, Show in File Manager, Copy Path", folder = "-, Collapse, Expand All";
    const QString ignore = "-, Add to .gitignore, Add to .git/info/exclude (This Clone Only), ";
    // Actions for a folder count only the files they apply to. In src the added and the deleted
    // file can be rolled back, but only the added one can be deleted, so that title has no number;
    // the conflict and the submodule count for neither.
    const std::pair<const char*, QString> menus[] = {
        {"f:src/added", "Show Diff, -, Rollback…, Delete…, " + file},
        {"f:src/conflict", "Resolve…, Mark as Resolved, -, Keep HEAD’s Version, Take Incoming Version, " + file},
        {"f:src/gone", "Show Diff, Show History, -, Rollback…, " + file},
        {"f:src/module", "Show Diff, Show History, " + file},
        {"f:new/1", "Show Diff, -, Delete…, " + ignore + file},
        {"d:changes:src", "Rollback 2 Files…, Delete…, " + folder},
        {"d:unversioned:new", "Delete 2 Files…, " + ignore + folder},
    };
    for (const auto& [row, expected] : menus) {
        select(row);
        EXPECT_EQ(menu(), expected) << row;
    }
    project->selectedChangeIDs.set({"f:src/added", "f:src/gone", "f:new/1"});
    EXPECT_EQ(menu(), menus[6].second) << "of a row outside of the selection";
    select("f:src/gone");
    // Now the row is part of the selection, so the menu is about all three: rollback fits
    // src/added and src/gone, deletion src/added and new/1.
    project->selectedChangeIDs.set({"f:src/added", "f:src/gone", "f:new/1"});
    EXPECT_THAT(menu().toStdString(), testing::HasSubstr("Rollback 2 Files…, Delete 2 Files…"));
}

TEST_F(ChangedFilesTest, GetAFilterOnceTheyAreMany) {
    QList<FileChange> changes;
    // Eight files don't bring up the filter field; the ninth does.
    for (int i = 1; i <= 8; i++) changes.append({.path = QString("file%1").arg(i)});
    list(changes);
    EXPECT_FALSE(hasFilter());
    // The name looks like markup and has to appear as it is written.
    changes.append({.path = "<b>x&amp;y"});
    list(changes);
    EXPECT_TRUE(hasFilter());
    EXPECT_TRUE(has("<b>x&amp;y"));
    press("⎋");
    // The filter ignores case and takes the ampersand literally. Escape clears it again.
    project->filterFiles("&AMP");
    EXPECT_TRUE(has("<b>x&amp;y") && !has("file1"));
    press("⎋");
    EXPECT_TRUE(has("file1"));
    project->filterFiles("nowhere");
    EXPECT_TRUE(has("No files match"));
    // One file alone wouldn't bring up the field, but the filter still hides that file, so the
    // field must stay.
    list({{.path = "a"}});
    EXPECT_TRUE(has("No files match") && hasFilter()) << "the field is the way back";
}

TEST_F(ChangedFilesTest, KeepTheFilterForWhoeverWritesInIt) {
    QList<FileChange> changes;
    for (int i = 1; i <= 9; i++) changes.append({.path = QString("file%1").arg(i)});
    list(changes);
    ASSERT_TRUE(hasFilter());
    giveFocus(window->findChild<QLineEdit*>());
    // With no files left the field would go, but it has the focus, and taking it away would lose
    // what is being typed.
    list({});                                      // a test run that puts all changes aside
    ASSERT_TRUE(hasFilter());
    robot::type(window.get(), "a");
    EXPECT_EQ(project->changes.asked.peek().filter, "a");
    press("⌫");
    list({{.path = "a"}});
    EXPECT_TRUE(hasFilter());
    press("↩");                                    // into the list
    ASSERT_TRUE(test::waitFor([&] { return has({}), focusName(window.get()) == "list"; }));
    // The focus is back in the list and the filter is empty, so two files no longer keep the
    // field.
    list({{.path = "a"}, {.path = "b"}});
    EXPECT_FALSE(hasFilter());
}

// Also when its user has scrolled away from that of the repository before, and both have the same name.
TEST_F(ChangedFilesTest, ShowWhatIsSelectedInEachRepository) {
    // The panel reads the project from an observed value, so the same view goes from one
    // repository to the other.
    struct Panel : Component {
        Observed<std::shared_ptr<Project>>* project;
        View body() { return ChangesList{.project = *project}; }
    };
    QList<FileChange> changes;
    // There are eighty files, far more than fit into the window, and each number has two digits,
    // so their order by name is that by number.
    for (int i = 10; i < 90; i++) changes.append({.path = QString("file%1").arg(i)});
    const auto other = std::make_shared<Project>(Location::folder("/no/other"));
    store->projects.set({project, other});
    for (const auto& each : {project, other}) {
        each->following.show({.branch = "main", .changes = changes});
        each->hasLoaded.set(true);
        // The ID is the same in both projects, so a change of the ID can't be what makes the list
        // scroll.
        each->selectedChangeID.set("f:file70");
    }
    Observed<std::shared_ptr<Project>> shown = project;
    Probe probe(Panel{.project = &shown}.provide(store.get()), {300, 500});
    EXPECT_TRUE(probe.has("file70"));
    probe.wheel({150, 100}, 1000);
    EXPECT_FALSE(probe.has("file70"));
    shown.set(other);
    probe.settle();
    EXPECT_TRUE(probe.has("file70"));

    probe.wheel({150, 100}, -1000);
    // The list has been scrolled far down, but ten files match now, file80 to file89, and the
    // first must be in view.
    other->filterFiles("file8");                   // what is found stands at the top
    probe.settle();
    EXPECT_TRUE(probe.has("file80"));
}

// Their rows take a moment. Until then nothing is done to a file that the list still hides.
TEST_F(ChangedFilesTest, FollowTheFilterTogetherWithWhatIsDoneToThem) {
    QList<FileChange> changes{{.path = "wanted"}};
    // So many files are listed that a new filter doesn't take effect at once; showsOnly() waits
    // until the shown files have the expected number.
    for (int i = 0; i < 3000; i++) changes.append({.path = QString("other/%1").arg(i)});
    list(changes);
    const auto showsOnly = [&](qsizetype count) {
        return test::waitFor([&] { return has({}), project->changes.shown->files.size() == count; });
    };
    project->filterFiles("want");
    ASSERT_TRUE(showsOnly(1));
    EXPECT_TRUE(has("wanted") && !has("other"));
    project->filterFiles({});
    project->selectedChangeID.set("g:changes");
    // The filter is gone, but the list may still show one file. Whatever it shows at this moment
    // is what an action on the group may touch.
    EXPECT_EQ(selectedChanges(*project).size(), project->changes.shown->files.size());
    press("Space");
    // All 3001 files begin ticked. Space takes the tick only from the one that was shown, which
    // leaves 3000; had it reached the hidden ones, none would be left.
    EXPECT_TRUE(test::waitFor([&] { return project->ticks.includedChanges().size() == 3000; }));
    ASSERT_TRUE(showsOnly(3001));

    project->filterFiles("nowhere");               // overtaken by what is typed next
    project->filterFiles("other/299");
    // That is other/299 itself and other/2990 to other/2999, eleven files.
    ASSERT_TRUE(showsOnly(11));
    // The filter also holds for a list that arrives later, so "new" stays hidden.
    project->following.show({.changes = {{.path = "other/2991"}, {.path = "new"}}});
    ASSERT_TRUE(showsOnly(1));
}

TEST_F(ChangedFilesTest, SayWhyThereAreNone) {
    list({});
    EXPECT_TRUE(has("Working tree clean"));
    project->errorMessage.set("not a repository");
    EXPECT_TRUE(has("Could not read repository") && has("not a repository"));
    // The error is still set, but files that are known matter more than the message.
    project->following.show({.changes = {{.path = "older"}}});
    EXPECT_TRUE(has("older"));
    project->errorMessage.set({});
    project->following.show({});
    project->hasLoaded.set(false);
    EXPECT_FALSE(has("Working tree clean"));
}

TEST_F(ChangedFilesTest, StandBelowTheStateOfTheBranch) {
    list({{.path = "a", .kind = Kind::conflicted}});
    // The copy keeps the branch and the changes, so each step below alters only one thing about
    // the state.
    RepoStatus status = project->status.peek();
    status.upstream = "origin/main";
    project->following.show(status);
    EXPECT_FALSE(has("origin/main"));
    status.ahead = 2;
    project->following.show(status);
    EXPECT_TRUE(has("↑2 to push") && has("origin/main"));
    // A running rebase takes the place of the line about pushing.
    status.operation = RepoOperation::rebase;
    project->following.show(status);
    EXPECT_TRUE(has("Rebasing") && has("1 file in conflict · open it to pick a side") && !has("origin/main"));
}

TEST_F(ChangedFilesTest, OfAComparisonKnowNoTicks) {
    // The local list and the comparison are separate states of one project, and "new" is in both.
    project->following.show({.branch = "main", .changes = {{.path = "new", .kind = Kind::untracked}}});
    project->comparison.set(Comparison{.target = "refs/heads/side", .title = "side", .base = QString(40, '1')});
    project->showCompared({{.path = "a/committed", .kind = Kind::added}, {.path = "new", .kind = Kind::untracked}});
    project->compareCounts.set(CompareCounts{.newer = 3, .older = 0});
    open(ComparisonList{.project = project}, 400);
    // The base commit is shortened to its first seven digits.
    EXPECT_TRUE(has("Compared with side") && has("1111111 → working tree, commits included"));
    EXPECT_TRUE(has("↑3 only on main") && has("↓0 only on side"));

    const std::pair<const char*, QString> menus[] = {
        {"f:a/committed", "Show Diff, Show History, -, Show in File Manager, Copy Path"},  // here it is no new file
        {"f:new", "Show Diff, -, Show in File Manager, Copy Path"},
        {"d:changes:a", "Collapse, Expand All"},
    };
    for (const auto& [row, expected] : menus) {
        // The comparison has a selection of its own, apart from selectedChangeID.
        project->compareSelectedID.set(QString(row));
        has({});
        EXPECT_EQ(menu(), expected) << row;
    }
    // In the local list Space would tick; here it must leave the project's ticks alone.
    press("Space");
    EXPECT_TRUE(project->ticks.choices().ticks.isEmpty());
    project->compareError.set("side no longer exists");
    EXPECT_TRUE(has("side no longer exists"));
    project->changes.ask([](auto& asked) { asked.status.operation = RepoOperation::merge; });
    EXPECT_TRUE(has("Merging") && has("Abort"));
    project->compareError.set({});
    project->showCompared({});
    EXPECT_TRUE(has("The working tree is the same as side."));
    // Counted from the fork point, an empty result means something else, so the sentence names
    // both branches.
    project->comparison.modify([](auto& comparison) { comparison->forkPoint = true; });
    EXPECT_TRUE(has("Nothing has changed here since main and side parted."));
    // Now both names are "main", and a sentence about main and main parting would make no sense,
    // so the plain one returns.
    project->comparison.modify([](auto& comparison) { comparison->title = "main"; });      // it was checked out meanwhile
    EXPECT_TRUE(has("The working tree is the same as main."));
    // The list is still empty, but an error must win over the claim that nothing differs.
    project->compareError.set("bad revision");
    EXPECT_TRUE(has("bad revision"));
}

}  // namespace
}  // namespace qorv
