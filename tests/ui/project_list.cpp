/*
 * Tests the list of projects in the sidebar, from its arithmetic up to the mounted view.
 * ListedLines hands made-up lines to the layout functions and compares plain numbers. SidebarTest
 * fills the store with projects, mounts the sidebar, then drags, clicks or types, and reads the
 * outcome from the store and from the text on show. Where a test changes the store while a Probe
 * is up, it lets the probe settle before it looks again.
 */
#include "model/Following.h"
#include "model/Project.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/LateDialogs.h"
#include "support.h"

#include "store/terminals/TerminalManager.h"
#include "terminal/TerminalSession.h"
#include "ui/sidebar/ProjectListLayout.h"
#include "ui/sidebar/ProjectList.h"
#include "ui/sidebar/Sidebar.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using namespace view;
using testing::ElementsAre;

// ---------------------------------------------------------------------------------------------------- Where things go

class ListedLines : public UiTest {
   protected:
    QUuid a = QUuid::createUuid(), b = QUuid::createUuid(), c = QUuid::createUuid(), d = QUuid::createUuid();

    static ProjectListEntry line(const QUuid& id, bool aside = false, int depth = 0) {
        return {.id = id, .line = ProjectTree::Row{.depth = depth}, .aside = aside, .projects = {id}};
    }
    static ProjectListEntry divider() { return {.id = "divider"}; }
};

TEST_F(ListedLines, ReceiveWhatIsDroppedAmongThem) {
    // A line is 42 high and the divider 28. The mark stands one above the edge it belongs to:
    // lineY 41 is the edge at 42, and 125 is the end of three lines at 126.
    const QList<ProjectListEntry> plain{line(a), line(b), line(c)};                       // at 0, 42 and 84
    // b stands one level below a. A drop at 25, in the lower half of a, would otherwise go before
    // b; here it has to skip b and land before c, with the mark at 83 instead of 41.
    const QList<ProjectListEntry> nested{line(a), line(b, false, 1), line(c)};
    const QList<ProjectListEntry> empty{line(a), line(b), divider()};                     // at 84, for the drag alone
    const QList<ProjectListEntry> both{line(a), line(b), divider(), line(c, true), line(d, true)};        // 84, 112, 154
    struct {
        const char* what;
        QList<ProjectListEntry> entries;
        bool isFolded;
        double y;
        // A drop without "before" goes to the end of its section, and "aside" tells which section
        // that is. When the divider itself is the target, onDivider is set and there is no lineY.
        ProjectDrop drop;
    } cases[] = {
        {"upper half", plain, false, 19, {.before = a, .lineY = -1}},
        {"lower half", plain, false, 20, {.before = b, .lineY = 41}},
        {"below the last", plain, false, 500, {.lineY = 125}},
        {"never between a project and its worktrees", nested, false, 25, {.before = c, .lineY = 83}},
        {"above the divider", empty, false, 80, {.lineY = 83}},
        {"on the divider of an empty section", empty, false, 84, {.aside = true, .onDivider = true}},
        {"into the section", both, false, 90, {.before = c, .aside = true, .lineY = 111}},
        {"to its end", both, false, 190, {.aside = true, .lineY = 195}},
        {"into the folded section", empty, true, 300, {.before = c, .aside = true, .onDivider = true}},
    };
    for (const auto& [what, entries, isFolded, y, drop] : cases) {
        // The c handed in beside the entries matters when the section is folded: "empty" does not
        // list c, yet the drop at 300 has to come out before it.
        EXPECT_EQ(ProjectListLayout(entries, isFolded, c).dropAt(y), drop) << what;
    }
}

TEST_F(ListedLines, TakeTheRoomTheyNeedButLeaveSomeForTheFiles) {
    auto height = [](int lines, double sidebar, double most) {
        return naturalListHeight({.lines = lines, .leastLines = 2.5, .sidebar = sidebar, .most = most});
    };
    // Three lines take 3 * 42 = 126 and 4 more. With no lines there is still room for one: 42 + 4
    // = 46.
    EXPECT_EQ(height(3, 800, 700), 130);
    EXPECT_EQ(height(0, 800, 700), 46);
    EXPECT_EQ(height(40, 800, 700), 5.5 * 42);     // half a line shows that there is more
    // The 5.5 lines of the high sidebar do not fit a low one, so leastLines takes over: 2.5 * 42 =
    // 105. "most" outranks even that, and a negative "most" gives 0 rather than a negative height.
    EXPECT_EQ(height(40, 200, 700), 2.5 * 42);
    EXPECT_EQ(height(40, 200, 50), 50);
    EXPECT_EQ(height(40, 200, -20), 0);
}

// ---------------------------------------------------------------------------------------------------- The whole sidebar

struct SidebarTest : UiTest {
    // Whatever the list depends on gets a known value, so that no test builds on what was there
    // before. An empty projectsHeight leaves the height to the number of lines. Without animation,
    // frames can be read right after a change.
    SidebarTest() {
        qorv::fakes().animation = false;
        store->settings.regions.layout.set(WindowLayout::Preset::standard);
        store->settings.projects.projectTabs.set(false);
        store->settings.projects.projectsHeight.set({});
        store->projectGroups.set({});
        store->setAsideProjects.set({});
        store->setAsideFolded.set(false);
        store->collapsedProjects.set({});
    }
    // The status is handed in with made-up changes, not read from a repository. Each call also
    // selects the new project, so after several calls the last one is selected. The store owns the
    // project, which keeps the returned reference valid while it is listed there.
    Project& add(const QString& folder, int changes = 0) const {
        auto project = std::make_shared<Project>(Location::folder(folder));
        RepoStatus status{.branch = "main"};
        for (int i = 0; i < changes; i++) status.changes.append(FileChange{.path = QString::number(i)});
        project->following.show(status);
        store->projects.modify([&](auto& all) { all.append(project); });
        store->selectedProjectID.set(project->id);
        return *project;
    }
    // The order is the one in the store. Projects that are set aside are among them, wherever the
    // sidebar shows them.
    QStringList names() const {
        QStringList names;
        for (const auto& project : store->projects.peek()) names += project->name.peek();
        return names;
    }
    View sidebar() const { return Sidebar{}.provide(store.get()); }
};

TEST_F(SidebarTest, MovesProjectsByDragging) {
    for (const char* folder : {"/one", "/two", "/three"}) add(folder);
    Probe probe(sidebar(), {240, 800});
    auto at = [&](const QString& name) { return probe.find(name).frame().center(); };
    // Ten above the centre is the upper half of the line, so the drop goes before "one" and not
    // behind it.
    probe.drag(at("three"), at("one") - QPointF(0, 10));
    EXPECT_THAT(names(), ElementsAre("three", "one", "two"));

    probe.press(at("one"));
    // Goes step by step instead of calling drag: the place to drop on has no frame to aim at until
    // the first move has begun the drag.
    probe.move(at("one") + QPointF(0, 20));
    const QString place = "Drop here to set it aside as less used";
    ASSERT_TRUE(probe.has(place));                 // the empty section shows itself
    probe.move(at(place));
    probe.release(at(place));
    EXPECT_THAT(*store->setAsideProjects, ElementsAre("/one"));
    EXPECT_TRUE(probe.has("Less Used · 1"));

    // One drop does two things: it takes "one" out of the less used and moves it in front of
    // "three". With nothing left in it, the section and its heading go away.
    probe.drag(at("one"), at("three") - QPointF(0, 10));
    EXPECT_THAT(*store->setAsideProjects, ElementsAre());
    EXPECT_THAT(names(), ElementsAre("one", "three", "two"));
    EXPECT_FALSE(probe.has("Less Used · 1"));
}

TEST_F(SidebarTest, ScrollsWhileSomethingIsDragged) {
    // Scrolling during a drag goes by the time that passes, so the test moves the clock itself
    // instead of waiting.
    FakeClock clock;
    for (int i = 1; i <= 40; i++) add("/project-" + QString::number(i));
    // add has left the last project selected. Selecting the first brings the top of the list into
    // sight, where the drag begins.
    store->selectedProjectID.set(store->projects->first()->id);
    Probe probe(sidebar(), {240, 800});
    const QPointF start = probe.find("project-1").frame().center();
    probe.press(start);
    probe.move(start + QPointF(0, 20));
    // Four above the divider is the lower edge of the list, where holding the pointer still makes
    // it scroll.
    const QPointF foot(start.x(), probe.find("Divider").frame().top() - 4);
    probe.move(foot);
    clock.advance(std::chrono::seconds(10));       // to the end of the list, where the less used ones begin
    probe.settle();
    probe.release(foot);
    EXPECT_THAT(*store->setAsideProjects, ElementsAre("/project-1"));
    EXPECT_EQ(names().last(), "project-1");
}

TEST_F(SidebarTest, KeepsTheSelectedProjectInSightUntilItsUserLeavesIt) {
    // Holds a pointer to the query, so that the test can change the search while the list stays
    // mounted and keeps its scroll position.
    struct Panel : Component {
        Observed<QString>* query;
        View body() { return ProjectList{.query = *query}; }
    };
    // Index and name differ by ten: at(22) is project-32, at(20) is project-30 and at(1) is
    // project-11. The forty parts are appended behind these and stand below project-30 in the
    // list.
    for (int i = 10; i < 50; i++) add("/project-" + QString::number(i));
    for (int i = 10; i < 50; i++) add("/project-30/part-" + QString::number(i));
    store->collapsedProjects.set({"/project-30"});
    store->selectedProjectID.set(store->projects->at(22)->id);
    Observed<QString> query;
    Probe probe(Panel{.query = &query}.provide(store.get()), {240, 400});
    // Only what is in sight counts as shown: after the wheel has turned, project-11 is still in
    // the list but must not be found.
    const auto shows = [&](const QString& text, const QString& name) {
        query.set(text);
        probe.settle();
        return probe.has(name);
    };
    EXPECT_TRUE(shows("", "project-32"));
    // The search finds the parts although their parent is folded. Once it is cleared, the list has
    // to return to the selected project-32, and the same holds after the height was halved.
    EXPECT_TRUE(shows("part", "part-10"));
    EXPECT_TRUE(shows("", "project-32"));
    probe.resize({240, 200});
    EXPECT_TRUE(shows("", "project-32"));
    probe.resize({240, 400});

    store->selectedProjectID.set(store->projects->at(20)->id);
    EXPECT_TRUE(shows("", "project-30"));
    store->selectedProjectID.set(store->projects->at(22)->id);
    EXPECT_TRUE(shows("", "project-32"));
    store->collapsedProjects.set({});              // whoever opens a project looks at what stands below it
    EXPECT_TRUE(shows("", "project-30"));
    store->selectedProjectID.set(store->projects->at(1)->id);
    EXPECT_TRUE(shows("", "project-11"));
    // Scrolling by hand ends the following: the selection is still project-11, but the list must
    // no longer jump back to it.
    probe.wheel({100, 100}, -1000);
    EXPECT_FALSE(shows("", "project-11"));
}

TEST_F(SidebarTest, FindsProjectsByKeyboard) {
    for (const char* folder : {"/src/app", "/src/lib", "/old/app", "/src/app/vendor/zlib"}) add(folder);
    // Both the group and the project in it start out folded, so that the search has to look into
    // folded branches.
    store->projectGroups.set({"/src"});
    store->collapsedProjects.set({"/src", "/src/app"});
    show(sidebar(), {240, 800});
    auto selected = [&] { return store->selectedProject()->key; };
    auto open = [&] { robot::click(window.get(), {192, 19}); };
    open();
    robot::type(window.get(), "  ");
    EXPECT_TRUE(has("app · old"));                 // blanks search for nothing
    robot::type(window.get(), "vendor");
    EXPECT_TRUE(has("vendor/zlib"));               // though its parent is folded
    press("⌘A");
    // Both words occur in the path /src/app/vendor/zlib as well, yet that project must not be
    // listed; lib lacks "app".
    robot::type(window.get(), "src app");
    EXPECT_FALSE(has("lib"));
    EXPECT_FALSE(has("vendor/zlib"));
    // The arrow alone selects already. Return keeps that selection and ends the search, after
    // which lib is listed again although its group was folded at the start.
    press("↑");
    EXPECT_EQ(selected(), "/src/app");
    press("↩");
    EXPECT_EQ(selected(), "/src/app");
    EXPECT_TRUE(has("lib"));

    open();
    robot::type(window.get(), "nowhere");
    EXPECT_TRUE(has("No projects match"));
    // With nothing found, arrow and Return have nothing to act on, so the selection stays as it
    // was.
    press("↓");
    press("↩");
    press("⎋");
    EXPECT_EQ(selected(), "/src/app");
    EXPECT_FALSE(has("No projects match"));
}

TEST_F(SidebarTest, CountsWhatIsFoldedAway) {
    add("/app", 2);
    add("/app/vendor/zlib", 3);
    add("/app/vendor/png", 4);
    add("/worktree").worktreeOf.set(store->projects->first()->id);
    Probe probe(sidebar(), {240, 800});
    EXPECT_TRUE(probe.has("vendor/zlib"));
    EXPECT_TRUE(probe.has("2"));
    // Folded, /app shows the sum: its own 2 and the 3 and 4 below it make 9, while the tooltip
    // counts only the hidden 7. The worktree was added last and so was selected; as it is hidden
    // now, the selection moves up to /app.
    probe.find("Collapse").click();
    EXPECT_FALSE(probe.has("vendor/zlib"));
    EXPECT_TRUE(probe.has("9"));
    EXPECT_EQ(probe.toolTip(probe.find("app").frame().center()), "/app\n7 changes folded away under it");
    EXPECT_EQ(store->selectedProject()->key, "/app");

    store->projectGroups.set({"/app/vendor", "/"});
    store->setAsideProjects.set({"/app"});
    probe.settle();
    // The section starts out open, so this click folds it. Its count is 1 because only /app was
    // set aside, not what stands below it.
    probe.find("Less Used · 1").click();
    EXPECT_FALSE(probe.has("app"));
}

TEST_F(SidebarTest, TellsOfTerminals) {
    Project& project = add("/app");
    Probe probe(sidebar(), {240, 800});
    // Points near the right edge, level with the foot of the name, where a line has its sign.
    // Without a sign the tooltip is the project's own, its path.
    const auto sign = [&] { return probe.toolTip({218, probe.find("app").frame().bottom()}); };
    EXPECT_EQ(sign(), "/app");
    auto& tab = *store->terminals->open(project.id, project.url);
    probe.settle();
    EXPECT_EQ(sign(), "Has open terminals");
    // The tab stays open, so both signs would apply; the one that wants attention has to win.
    tab.needsAttention.set(true);
    probe.settle();
    EXPECT_EQ(sign(), "A terminal here wants attention");
}

// They wait at the foot of the window, where nobody may look.
TEST_F(SidebarTest, TellsOfMessagesThatWait) {
    const Project& there = add("/app");
    add("/other");
    Probe probe(sidebar(), {240, 800});
    const auto sign = [&](const char* name) { return probe.toolTip({218, probe.find(name).frame().bottom()}); };
    Errand errand = Errand::unasked();
    // The place ties the message to /app, and so the line of /other keeps its plain path. The 1
    // below is the key by which cancel finds the message again.
    errand.matter.place = there.url.projectKey();
    store->lateDialogs->waiting.set({{1, {.title = "Commit failed"}, errand, {}, true}});
    probe.settle();
    EXPECT_TRUE(sign("app").startsWith("Commit failed"));
    EXPECT_EQ(sign("other"), "/other");
    store->lateDialogs->cancel(1);
    probe.settle();
    EXPECT_EQ(sign("app"), "/app");
}

TEST_F(SidebarTest, TellsWhyARepositoryCannotBeRead) {
    Project& project = add("/app");
    Probe probe(sidebar(), {240, 800});
    // Git's long advice must not reach the tooltip as it is: the line has to end in a plain
    // reason.
    project.errorMessage.set("fatal: detected dubious ownership in repository at '/app'\n"
                             "To add an exception for this directory, call:\n\n\tgit config --global --add safe.directory /app");
    probe.settle();
    EXPECT_TRUE(probe.toolTip({218, probe.find("app").frame().bottom()}).endsWith("it belongs to another user"));
}

TEST_F(SidebarTest, KeepsTheHeightThatTheListWasGiven) {
    for (const char* folder : {"/one", "/two", "/three"}) add(folder);
    Probe probe(sidebar(), {240, 800});
    auto grip = [&] { return probe.find("Divider").frame().center(); };
    const double before = grip().y();
    probe.drag(grip(), grip() + QPointF(0, 50));
    EXPECT_EQ(grip().y(), before + 50);
    // Three lines took 130 by themselves, and the 50 of the drag make 180. Dragging to the very
    // top cannot go below 1.5 * 42 = 63.
    EXPECT_EQ(*store->settings.projects.projectsHeight, 180);
    probe.drag(grip(), {120, 0});
    EXPECT_EQ(*store->settings.projects.projectsHeight, 63);        // one and a half lines
    // A double click on the grip drops the given height, and the list goes back to the one its
    // lines ask for.
    probe.find("Divider").click({}, 2);
    EXPECT_EQ(grip().y(), before);
}

}  // namespace
}  // namespace qorv
