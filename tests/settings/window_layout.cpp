#include "settings/WindowLayout.h"

#include <gmock/gmock.h>

#include <limits>

namespace qorv::WindowLayout {
namespace {

const QSet<Region> everything{Region::sidebar, Region::list, Region::viewer, Region::terminal};

Placement laidOut(Preset preset, double width, const QSet<Region>& shown = everything, const QMap<SizeKey, double>& sizes = {}) {
    return frames(preset, shown, sizes, QRectF(0, 0, width, 800));
}

// "sidebar 0,0 240×800", with the dividers' ranges after the frames.
std::string summary(const Placement& placement) {
    constexpr std::array names{"sidebar", "list", "viewer", "terminal"};
    std::string text;
    const auto add = [&](const char* name, QRectF r) {
        text += QString::asprintf("%s %g,%g %g×%g\n", name, r.x(), r.y(), r.width(), r.height()).toStdString();
    };
    for (auto& [region, frame] : placement.frames) add(names[size_t(region)], frame);
    for (auto& d : placement.dividers) {
        add(d.sign > 0 ? "+" : "-", d.line);
        text.pop_back();
        text += QString::asprintf(" %g in %g…%g\n", d.length, d.least, d.most).toStdString();
    }
    return text;
}

TEST(WindowLayout, PlacesEachPresetWithItsDividers) {
    const std::pair<Preset, const char*> cases[]{
        {Preset::standard, "sidebar 0,0 240×800\nlist 241,0 300×800\nviewer 542,0 658×519\nterminal 542,520 658×280\n"
                           "+ 240,0 1×800 240 in 200…480\n+ 541,0 1×800 300 in 236…620\n- 542,519 658×1 280 in 120…760\n"},
        {Preset::terminalBottom, "sidebar 0,0 240×519\nlist 241,0 300×519\nviewer 542,0 658×519\nterminal 0,520 1200×280\n"
                                 "+ 240,0 1×519 240 in 200…480\n+ 541,0 1×519 300 in 236…620\n- 0,519 1200×1 280 in 120…659\n"},
        {Preset::terminalRight, "sidebar 0,0 240×800\nlist 241,0 300×800\nviewer 542,0 280×800\nterminal 823,0 377×800\n"
                                "+ 240,0 1×800 240 in 200…417\n+ 541,0 1×800 300 in 236…477\n- 822,0 1×800 377 in 200…377\n"},
        {Preset::listRight, "sidebar 0,0 240×800\nviewer 241,0 658×519\nterminal 241,520 658×280\nlist 900,0 300×800\n"
                            "+ 240,0 1×800 240 in 200…480\n- 241,519 658×1 280 in 120…760\n- 899,0 1×800 300 in 236…620\n"},
        {Preset::listTop, "sidebar 0,0 240×800\nlist 241,0 959×260\nviewer 241,261 959×258\nterminal 241,520 959×280\n"
                          "+ 240,0 1×800 240 in 200…480\n+ 241,260 959×1 260 in 120…479\n- 241,519 959×1 280 in 120…499\n"},
        {Preset::compact, "sidebar 0,0 300×320\nlist 0,321 300×479\nviewer 301,0 899×519\nterminal 301,520 899×280\n"
                          "+ 0,320 300×1 320 in 140…679\n+ 300,0 1×800 300 in 236…620\n- 301,519 899×1 280 in 120…760\n"},
    };
    for (auto& [preset, expected] : cases) EXPECT_EQ(summary(laidOut(preset, 1200)), expected) << name(preset).toStdString();
}

TEST(WindowLayout, SharesTheShortfallAndNeverGoesBelowTheLeast) {
    struct Case {
        double width, sidebar, list, viewer;
    };
    for (auto& [width, sidebar, list, viewer] :
         {Case{820, 239, 298, 281}, Case{700, 200, 236, 262}, Case{400, 200, 236, 0}}) {
        const auto placed = laidOut(Preset::standard, width).frames;
        EXPECT_EQ(frame(Region::sidebar, placed)->width(), sidebar) << width;
        EXPECT_EQ(frame(Region::list, placed)->width(), list) << width;
        EXPECT_EQ(frame(Region::viewer, placed)->width(), viewer) << width;
    }
}

// There it would leave neither itself nor the others anything to read.
TEST(WindowLayout, PutsATerminalWithoutRoomBelowTheViewer) {
    const auto placed = [](Preset preset, double width) {
        return summary(frames(preset, everything, {}, QRectF(0, 0, width, 800), {.viewer = {500, 39}}));
    };
    constexpr double enough = 200 + 236 + 500 + 200 + 3;
    EXPECT_EQ(placed(Preset::terminalRight, enough - 1), placed(Preset::standard, enough - 1));
    EXPECT_THAT(placed(Preset::terminalRight, enough), testing::HasSubstr("terminal 719,0 420×800"));
}

// A list that lies below another keeps its lines, unless its user has pulled it smaller.
TEST(WindowLayout, LeavesLowRegionsTheirLeast) {
    const Least least{.sidebar = {200, 200}, .list = {236, 250}};
    const auto heightOfList = [&](Preset preset, double height, const QMap<SizeKey, double>& sizes) {
        return frame(Region::list, frames(preset, everything, sizes, QRectF(0, 0, 1200, height), least).frames)->height();
    };
    EXPECT_EQ(heightOfList(Preset::compact, 500, {{SizeKey::sidebarHeight, 320}}), 250);
    EXPECT_EQ(heightOfList(Preset::compact, 450, {}), 450) << "it has no room below the sidebar";
    EXPECT_EQ(heightOfList(Preset::listTop, 800, {{SizeKey::listHeight, 130}}), 130);
    EXPECT_EQ(heightOfList(Preset::listTop, 250 + 39 + 120 + 2, {{SizeKey::listHeight, 300}}), 250);
}

// Dragged narrower, it doesn't jump back and forth.
TEST(WindowLayout, ANarrowingWindowTakesTheComparisonItsRoomOnce) {
    constexpr double enough = 576;
    for (const Preset preset : presets) {
        if (preset == Preset::terminalRight) continue;         // it goes below meanwhile
        int changes = 0;
        bool hadRoom = true;
        for (int width = 1600; width > 600; width--) {
            const auto placed = frames(preset, everything, {}, QRectF(0, 0, width, 800), {.viewer = {enough, 39}}).frames;
            const bool hasRoom = frame(Region::viewer, placed)->width() >= enough;
            changes += std::exchange(hadRoom, hasRoom) != hasRoom;
        }
        EXPECT_EQ(changes, 1) << name(preset).toStdString();
    }
}

TEST(WindowLayout, GivesTheRoomOfHiddenRegionsToTheOthers) {
    EXPECT_EQ(summary(laidOut(Preset::standard, 1200, {Region::sidebar, Region::list})),
              "sidebar 0,0 240×800\nlist 241,0 959×800\n+ 240,0 1×800 240 in 200…480\n");
    EXPECT_EQ(summary(laidOut(Preset::compact, 1200, {Region::terminal})), "terminal 0,0 1200×800\n");
    EXPECT_EQ(summary(laidOut(Preset::compact, 1200, {})), "");
}

TEST(WindowLayout, HoldsWhatThePreferencesSay) {
    constexpr double infinite = std::numeric_limits<double>::infinity();
    for (auto& [stored, used] : {std::pair(250.5, 251.0), {250.4, 250}, {100, 200}, {900, 480}, {-1e9, 200}}) {
        EXPECT_EQ(laidOut(Preset::standard, 2000, everything, {{SizeKey::sidebarWidth, stored}}).frames[0].second.width(), used);
    }
    for (double absurd : {1e308, infinite, std::numeric_limits<double>::quiet_NaN()}) {
        const auto placed =
            laidOut(Preset::listTop, 1200, everything, {{SizeKey::listHeight, absurd}, {SizeKey::terminalHeight, absurd}});
        EXPECT_EQ(frame(Region::viewer, placed.frames)->height(), 39 + 1) << "what rounding leaves";
    }
}

TEST(WindowLayout, KnowsTheRegionInTheUpperRightCorner) {
    const QRectF bounds(0, 0, 1200, 800);
    EXPECT_EQ(topTrailingRegion(laidOut(Preset::standard, 1200, everything).frames, bounds), Region::viewer);
    EXPECT_EQ(topTrailingRegion(laidOut(Preset::terminalRight, 1200, everything).frames, bounds), Region::terminal);
    EXPECT_EQ(topTrailingRegion({}, bounds), std::nullopt);
}

}  // namespace
}  // namespace qorv::WindowLayout
