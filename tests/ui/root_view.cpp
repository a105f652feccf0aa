/*
 * Builds the whole root view over a fresh store and checks, by the texts shown and the frames they
 * take, how it answers to window size, layout, hidden parts, dragging and toasts. The fixture
 * first puts layout, region sizes and visibility into a known state, so that widths can be
 * reckoned. Tests change the store's observed values, let the view settle and then look; where a
 * repository is read in the background they poll with waitFor instead. Most own a Probe, while
 * those that resize or drop onto a real window use the one opened by show().
 */
#include "canvas/CodeCanvasView.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "settings/ViewerSettings.h"
#include "settings/WindowLayout.h"
#include "store/AddingProjects.h"
#include "store/Regions.h"
#include "store/RemovingProjects.h"
#include "support.h"

#include "store/terminals/TerminalManager.h"
#include "support/repository.h"
#include "ui/frame/RootView.h"

namespace qorv {
namespace {

using namespace view;
using WindowLayout::SizeKey;

struct Root : UiTest {
    // Without animation a frame can be measured as soon as the view has settled. Sizes and
    // visibility are set one by one because the tests below drag dividers and sum up widths from
    // exactly this state.
    Root() {
        qorv::fakes().animation = false;
        auto& settings = store->settings;
        settings.regions.layout.set(WindowLayout::Preset::standard);
        settings.projects.projectTabs.set(false);
        for (SizeKey key : WindowLayout::sizeKeys) settings.regions.setSize(WindowLayout::defaultValue(key), key);
        for (auto* visible : {&store->sidebarVisible, &store->listVisible, &store->viewerVisible}) visible->set(true);
        store->terminals->isVisible.set(false);
    }
    // The reference stays good after the local pointer is gone, since the store's list shares
    // ownership. The project is selected as well, so the root view turns to it at the next settle.
    Project& add(const QString& folder) const {
        auto project = std::make_shared<Project>(Location::folder(folder));
        store->projects.modify([&](auto& all) { all.append(project); });
        store->selectedProjectID.set(project->id);
        return *project;
    }
    View root() const { return RootView{}.provide(store.get()); }
};

TEST_F(Root, SaysWhatStandsInTheWayOfAProject) {
    Probe probe(root(), {1360, 840});
    EXPECT_TRUE(probe.has("Welcome to Qorvel"));
    auto& project = add("/gone");
    project.needsAccess.set(true);
    // Both hindrances now hold at once, and the missing Git has to be told. Clearing this flag
    // while needsAccess is still set must bring up the request for access in its place.
    store->gitMissing.set(true);
    probe.settle();
    EXPECT_TRUE(probe.has("Qorvel needs Git"));
    store->gitMissing.set(false);
    probe.settle();
    EXPECT_TRUE(probe.has("Qorvel needs access to gone"));
    EXPECT_FALSE(probe.has("Qorvel needs Git"));
    project.needsAccess.set(false);
    probe.settle();
    EXPECT_FALSE(probe.has("Qorvel needs access to gone"));
}

TEST_F(Root, TellsOfWorkThatLasts) {
    // Time for the views stands still until advance() is called, so the delay tested below doesn't
    // depend on how fast the machine is.
    FakeClock clock;
    auto& project = add("/gone");
    Probe probe(root(), {1360, 840});
    // Settles before it looks, so every round of waitFor sees a view built from the latest
    // activity.
    const auto shows = [&](const QString& title) { return probe.settle(), probe.has(title); };
    project.work->activity.set(RepositoryWork::Activity{.title = "Pulling…", .canStop = true});
    EXPECT_TRUE(test::waitFor([&] { return shows("Pulling…"); }));
    // This one cannot be stopped, and such work is told only after a delay. The 100 ms waited next
    // are real time and don't move the fake clock, so the title must stay away; after 250 ms on
    // the fake clock it has to come. The stoppable work above needed no advance at all.
    project.work->activity.set(RepositoryWork::Activity{.title = "Merging…"});
    EXPECT_FALSE(test::waitFor([&] { return shows("Merging…"); }, std::chrono::milliseconds(100)));
    clock.advance(std::chrono::milliseconds(250));
    EXPECT_TRUE(test::waitFor([&] { return shows("Merging…"); }));
    project.work->activity.set({});
}

TEST_F(Root, DividersStopAtTheirBounds) {
    add("/gone");
    Probe probe(root(), {1360, 840});
    auto width = [&] { return store->settings.regions.size(SizeKey::sidebarWidth); };
    double before = width();
    // The divider is gripped half a point beside the edge, so the pointer travels 30.5 points
    // while the width grows by 31.
    probe.drag({before + 0.5, 300}, {before + 31, 300});
    EXPECT_EQ(width(), before + 31);               // halves go up
    // Far beyond the lower bound: the width stops at 200 instead of following the pointer to 5.
    // The next drag does the same at the upper bound.
    probe.drag({width() + 0.5, 300}, {5, 300});
    EXPECT_EQ(width(), 200);
    probe.drag({width() + 0.5, 300}, {1350, 300});
    EXPECT_EQ(width(), WindowLayout::maximum(SizeKey::sidebarWidth));
    probe.resize({900, 840});
    probe.settle();
    // In the narrower window the sidebar is drawn 200 wide although the setting still holds the
    // maximum, so the divider is gripped at 200.5 and not at width(). A drag that finds no room
    // must not overwrite the setting.
    probe.drag({200.5, 300}, {230, 300});
    EXPECT_EQ(width(), WindowLayout::maximum(SizeKey::sidebarWidth)) << "it has no room here, and keeps what was chosen";
}

// The lists beside a comparison give way until both sides can be read. When that isn't enough, they stand in one column.
TEST_F(Root, LeavesTheComparisonItsRoom) {
    const test::Repository repository;
    AddingProjects::addFolders(*store, {repository.location()});
    auto& viewer = *store->viewer;
    show(root(), {1360, 840});
    ASSERT_TRUE(test::waitFor([&] { return viewer.canvas(); }));
    // Widths of widgets are whole numbers, so the bound is rounded up: this is the smallest canvas
    // that still holds both sides.
    const int enough = int(std::ceil(viewer.leastComparison()));
    for (const double textSize : {13, 17}) {
        setInterfaceSize(textSize);
        // The width taken by the lists at their chosen sizes, and at their smallest: 438 for text
        // size 13 and 506 for 17. Whatever the window has beyond that belongs to the canvas.
        const int usual = int(len(240) + len(300)) + 2, least = textSize == 13 ? 200 + 236 + 2 : 231 + 273 + 2;
        const auto widthIn = [&](int width) {
            window->resize(width, 840);            // painted next: no frame shows one without the other
            // Checked straight after the resize, with no settle between. A canvas of exactly the
            // needed width still shows two sides; one point less makes it a single column.
            EXPECT_EQ(viewer.isUnified(), viewer.canvas()->width() < enough) << width;
            return viewer.canvas()->width();
        };
        EXPECT_EQ(widthIn(usual + enough), enough);
        // Halfway between both sums the lists have given up a part of their width and the canvas
        // keeps what it needs. A point of tolerance covers the halves lost in dividing and in
        // sharing out the rest.
        EXPECT_NEAR(widthIn((usual + least) / 2 + enough), enough, 1);
        EXPECT_EQ(widthIn(least + enough), enough);
        // The lists are at their smallest now, so the missing point is taken from the canvas, and
        // the comparison turns into one column.
        EXPECT_EQ(widthIn(least + enough - 1), enough - 1);
        EXPECT_EQ(widthIn(900), 900 - least);
        EXPECT_EQ(widthIn(1360), 1360 - usual) << "the chosen widths have come back";
    }
    // The single column came from the lack of room alone; the user's setting must not have been
    // written.
    EXPECT_FALSE(store->settings.viewer.unified.peek());
}

// In whichever layout, which is the standard one where the lists of another would be too low.
TEST_F(Root, ShowsThreeLinesOfEachListInALowWindow) {
    const test::Repository repository;
    for (const QString name : {"alpha", "beta", "gamma"}) repository.commit("Add " + name, name + "/text", "1\n");
    repository.commit("Nothing");
    AddingProjects::addFolders(*store, {repository.location()});
    // These go straight into the list, so the selection stays with the repository. They only make
    // the list of projects longer.
    for (const QString folder : {"/one", "/two", "/three"}) store->projects.modify([&](auto& all) {
        all.append(std::make_shared<Project>(Location::folder(folder)));
    });
    Probe probe(root(), {900, 560});
    ASSERT_TRUE(test::waitFor([&] { return probe.has("gamma"); }));
    Regions::showListTab(*store, ProjectTab::log);
    ASSERT_TRUE(test::waitFor([&] { return probe.has("Add gamma"); }));
    for (const auto layout : {WindowLayout::Preset::compact, WindowLayout::Preset::terminalBottom}) {
        store->settings.regions.layout.set(layout);
        store->terminals->isVisible.set(layout == WindowLayout::Preset::terminalBottom);
        for (const double height : {530, 600, 650, 700, 800}) {
            probe.resize({900, height});
            // With the newest commit first the log reads Nothing, Add gamma, Add beta. The third
            // line must therefore begin above the message field, at each of the heights.
            EXPECT_LT(probe.find("Add beta").frame().top(), probe.find("Message").frame().top()) << height;
            EXPECT_LT(probe.find("gamma").frame().bottom(), probe.find("Settings (Ctrl+,)").frame().top()) << height;
        }
    }
}

// Whatever is hidden, without changes and without any project: arrows and a reader begin at something that can be seen.
TEST_F(Root, AlwaysHasSomebodyWithTheKeyboard) {
    const test::Repository repository;
    repository.commit("Begin", "file.txt", "text");
    Probe probe(root(), {1360, 840});
    probe.host().show();
    probe.host().activateWindow();
    // focusWidget() names the child that holds the focus within this window. The host itself
    // doesn't count, nor does a child that is hidden, as neither gives the arrow keys a visible
    // place to start from.
    const auto holder = [&] {
        probe.settle();
        auto* focused = probe.host().focusWidget();
        return focused && focused != &probe.host() && focused->isVisible();
    };
    EXPECT_TRUE(holder()) << "without a project";
    AddingProjects::addFolders(*store, {repository.location()});
    ASSERT_TRUE(test::waitFor([&] { return probe.has("Working tree clean"); }));
    for (const auto preset : WindowLayout::presets) {
        store->settings.regions.layout.set(preset);
        // The three bits stand for sidebar, list and viewer, so 0 to 7 runs through all
        // combinations: 5 shows sidebar and viewer without the list, 0 hides all three.
        for (int shown = 0; shown < 8; shown++) {
            store->sidebarVisible.set(shown & 1);
            store->listVisible.set(shown & 2);
            store->viewerVisible.set(shown & 4);
            EXPECT_TRUE(holder()) << WindowLayout::name(preset).toStdString() << shown;
        }
    }
    RemovingProjects::remove(*store, *store->selectedProject());
    EXPECT_TRUE(holder()) << "after the last project has gone";
}

// The terminal leaves the viewer little more than its head, and that stands where the viewer begins.
TEST_F(Root, KeepsTheHeadOfALowPanel) {
    const test::Repository repository;
    repository.write("new.txt", "new");
    AddingProjects::addFolders(*store, {repository.location()});
    store->terminals->isVisible.set(true);
    Probe probe(root(), {880, 420});
    ASSERT_TRUE(test::waitFor([&] { return probe.has("Working Tree"); }));
    // The view is built with enough height and then made low, so the head has to hold its place
    // through a resize.
    probe.resize({880, 150});
    probe.settle();
    EXPECT_NEAR(probe.find("Layout and the parts shown…").frame().center().y(), store->titlebarHeight / 2, 1);
}

TEST_F(Root, ToastsTakeClicksOnlyForTheirButton) {
    Probe probe(root(), {1360, 840});
    store->showToast("Done");
    probe.settle();
    auto place = probe.find("Done").frame().center();
    // No child widget at the middle of the toast means that a click there passes it by.
    EXPECT_FALSE(probe.host().childAt(place.toPoint()));
    // Starts out with a value, so the nullopt at the end can only have been put there by the
    // handler. It proves that the action ran and that its toast was already gone by then.
    std::optional<QString> shownWhileRunning = "";
    store->showToast("Removed", ToastAction{"Undo", [&] { shownWhileRunning = store->toast.peek(); }});
    probe.settle();
    const QPoint button = probe.find("Undo").frame().center().toPoint();
    EXPECT_TRUE(probe.host().childAt(button));
    EXPECT_FALSE(probe.host().childAt(button - QPoint(0, 24)));          // where its shadow lies
    probe.find("Undo").click();
    EXPECT_EQ(shownWhileRunning, std::nullopt);
}

// In the smallest window, too.
TEST_F(Root, ToastsLeaveTheCommitButtonFree) {
    const test::Repository repository;
    repository.write("new.txt", "new");
    AddingProjects::addFolders(*store, {repository.location()});
    Probe probe(root(), {880, 520});
    ASSERT_TRUE(test::waitFor([&] { return probe.has("More ways to commit"); }));
    store->showToast("Committed 4 files · 0a51a24", ToastAction{"Undo Commit", [] {}});
    probe.settle();
    EXPECT_GT(probe.find("Committed 4 files · 0a51a24").frame().left(), probe.find("More ways to commit").frame().right());
    // A long message is broken, its button is not.
    setInterfaceSize(17);
    probe.settle();
    // A button known to fit on one line gives the measure. The longer title further down must come
    // out equally high, or it was broken into two lines.
    const double height = probe.find("Undo Commit").frame().height();
    store->showToast("Exported guide.html", ToastAction{"Show in the File Manager", [] {}});
    probe.settle();
    EXPECT_EQ(probe.find("Show in the File Manager").frame().height(), height);
}

TEST_F(Root, TakesDroppedFolders) {
    // Both folders come in one drop. They are added some time later, hence the wait, and the first
    // of them ends up selected.
    test::Repository first, second;
    show(root(), {900, 600});
    robot::drop(window.get(), {500, 300}, {first.path(), second.path()});
    ASSERT_TRUE(test::waitFor([&] { return store->projects->size() == 2; }));
    EXPECT_EQ(store->selectedProject()->key, first.path());
}

}  // namespace
}  // namespace qorv
