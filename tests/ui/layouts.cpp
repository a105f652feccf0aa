/*
 * Checks how window layouts are pictured, picked and switched. The pictures are compared as plain
 * rectangles. The picker works on the store, so the tests click its labels and read the visible
 * regions back from there. The last test puts the switches and their card into one low window,
 * joined by a shared object that says whether the card is open.
 */
#include "model/Project.h"
#include "settings/RegionSettings.h"
#include "settings/WindowLayout.h"
#include "store/Regions.h"
#include "support.h"

#include "store/terminals/TerminalManager.h"
#include "ui/regions/FloorPlan.h"
#include "ui/regions/LayoutPicker.h"
#include "ui/regions/LayoutSwitches.h"

namespace qorv {
namespace {

using namespace view;
using WindowLayout::Preset;
using WindowLayout::Region;

struct Layouts : UiTest {};

TEST_F(Layouts, PicturesLeaveGapsOnlyBetweenRegions) {
    auto frames = floorPlanRects(Preset::standard, allRegions, {150, 94}, 2);
    // The sidebar touches the outer edges, from 0 over the full height of 94, and the gap appears
    // only between its right edge at 23 and the list at 25.1.
    EXPECT_EQ(WindowLayout::frame(Region::sidebar, frames), QRectF(0, 0, 23, 94));
    EXPECT_DOUBLE_EQ(WindowLayout::frame(Region::list, frames)->left(), 25.1);
}

TEST_F(Layouts, ShowOneRegionAloneAndPutTheRestBack) {
    store->settings.regions.layout.set(Preset::standard);
    auto project = std::make_shared<Project>(Location::folder("/gone"));
    store->projects.modify([&](auto& all) { all.append(project); });
    store->selectedProjectID.set(project->id);
    // The regions are set one by one so that the state to return to does not depend on defaults.
    for (auto* visible : {&store->sidebarVisible, &store->listVisible, &store->viewerVisible}) visible->set(true);
    store->terminals->isVisible.set(false);
    const auto before = Regions::visibleRegions(*store);
    bool closed = false;

    Probe probe(LayoutPicker{.done = [&] { closed = true; }}.provide(store.get()), {500, 400});
    // A click with Control leaves the region alone in the window, and one with Alt on the same
    // region brings back the set from before. "Diff Only" does both with plain clicks, the second
    // undoing the first.
    probe.find("Changes").click(Qt::ControlModifier);
    EXPECT_EQ(Regions::visibleRegions(*store), QSet{Region::list});
    probe.find("Changes").click(Qt::AltModifier);
    EXPECT_EQ(Regions::visibleRegions(*store), before);
    probe.find("Diff Only").click();
    EXPECT_EQ(Regions::visibleRegions(*store), QSet{Region::viewer});
    probe.find("Diff Only").click();
    EXPECT_EQ(Regions::visibleRegions(*store), before);
    probe.find("Sidebar").click();
    EXPECT_FALSE(Regions::visibleRegions(*store).contains(Region::sidebar));

    // Switching regions leaves the picker open for further clicks. Only the choice of a layout
    // calls done.
    EXPECT_FALSE(closed);
    probe.find("Compact").click();
    EXPECT_TRUE(closed);
    EXPECT_EQ(store->settings.regions.layout.peek(), Preset::compact);
}

TEST_F(Layouts, OpenInsideALowWindow) {
    // Both the switches and the card are given this object, so a click on the one can open the
    // other. It is declared before the probe and so outlives it.
    OpenLayouts layouts;
    View window = ZStack({VStack({LayoutSwitches{}, Spacer()}).padding({.top = 60}), LayoutCard{}.expand(Align::TopLeft)});
    Probe probe(window.provide(store.get()).provide(&layouts), {600, 380});
    probe.find("Layout and the parts shown…").click();
    // The button sits 60 below the top, and the card has to fit whole into the height of 380.
    EXPECT_GE(probe.find("Layout").frame().top(), 0);
    EXPECT_LE(probe.find("Compact").frame().bottom(), 380);
    store->showPopup(Popup::settings);             // opened by a key, and shown below this one
    probe.settle();
    EXPECT_FALSE(probe.has("Compact"));
}

}  // namespace
}  // namespace qorv
