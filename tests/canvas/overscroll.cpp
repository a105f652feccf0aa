// Going on to the next file by pushing past the end of this one.

#include "support.h"

#include <QWheelEvent>

namespace qorv {
namespace {

using Edge = OverscrollStep::Edge;
using Gesture = OverscrollStep::Gesture;
using Place = OverscrollStep::Place;

// The first number is where the view stands and the second the farthest it can scroll, so {500,
// 1000} is the middle and {1008, 1000}, used further down, is content held 8 past its end.
constexpr Place atTop{0, 1000}, atBottom{1000, 1000};

struct Overscroll : testing::Test {
    OverscrollStep state;
    bool hasNeighbour = true;
    int scrolled = 0;

    // Reads hasNeighbour at each call, so a test can take the neighbour away midway; an empty
    // optional means there is no file on that side.
    OverscrollStep::Neighbour neighbour = [this](Edge edge) {
        return hasNeighbour ? std::optional<QString>(edge == Edge::top ? "before" : "after") : std::nullopt;
    };
    // One notch; down is a negative distance.
    OverscrollStep::Outcome turn(double now, Place place, double dy, double dx = 0) {
        // The callback only counts, which shows whether step let a notch scroll. Time is handed in
        // as seconds, so these tests need no clock.
        return state.step([this] { scrolled++; }, neighbour, dx, dy, now, place);
    }
    // Notches every tenth of a second; when the neighbour opened.
    std::optional<double> turnUntilTrigger(double from, double until, Place place, double dy) {
        // Each time is worked out from i instead of being summed up, so rounding errors do not
        // pile up. It stops at the first trigger: later notches are not sent.
        for (int i = 0; from + i * 0.1 <= until; i++) {
            if (turn(from + i * 0.1, place, dy).trigger) return from + i * 0.1;
        }
        return {};
    }
    OverscrollStep::Outcome pull(double now, Place place, Gesture gesture) {
        // The comma counts the call and then hands back place, the position the content has after
        // this movement.
        return state.pull([&] { return scrolled++, place; }, neighbour, gesture, now);
    }
};

TEST_F(Overscroll, AHeldWheelOpensTheNeighbourAndThenRests) {
    // The push must last about 0.6 s. The tolerance of 0.11 lets the trigger fall one notch early
    // or late, and value_or(0) turns a missing trigger into a plain failure.
    EXPECT_NEAR(turnUntilTrigger(10, 12, atBottom, -60).value_or(0), 10.6, 0.11);
    scrolled = 0;
    EXPECT_FALSE(turn(10.7, atTop, -60).forward) << "the rest of the gesture must not move the new file";
    EXPECT_EQ(scrolled, 0);
    // 0.3 s after the notch at 10.7 the wheel counts as newly turned, so it scrolls again.
    EXPECT_TRUE(turn(11, atTop, -60).forward);
    EXPECT_NEAR(turnUntilTrigger(12, 14, atTop, 60).value_or(0), 12.6, 0.11);
}

TEST_F(Overscroll, NothingShortOrSidewaysOpensIt) {
    turn(10, atBottom, -60);
    // Time alone must not complete the push: two seconds pass here, far more than the 0.6 s that a
    // held wheel needs.
    for (double now = 10; now < 12; now += 0.01) ASSERT_FALSE(state.tick(now, atBottom).trigger) << "a single notch";
    EXPECT_FALSE(turnUntilTrigger(20, 22, {500, 1000}, -60)) << "in the middle of the file";
    EXPECT_FALSE(turnUntilTrigger(30, 32, atBottom, 60)) << "away from the end";
    for (double now = 40; now < 42; now += 0.1) ASSERT_FALSE(turn(now, atBottom, -60, 80).hint) << "mostly sideways";
    hasNeighbour = false;
    for (double now = 50; now < 52; now += 0.1) {
        const auto outcome = turn(now, atBottom, -60);
        // Without a neighbour the notch still has to be forwarded, as ordinary scrolling.
        ASSERT_TRUE(outcome.forward && !outcome.hint && !outcome.trigger) << "the last file";
    }
}

TEST_F(Overscroll, TheHintShrinksAsItGrewAndGoesOnFromThere) {
    turnUntilTrigger(10, 10.4, atBottom, -60);
    const auto hint = [&](double now) { return state.tick(now, atBottom).hint; };
    // Progress is the time since the first notch at 10, as a share of 0.6 s: 0.5 / 0.6 is about
    // 0.83.
    EXPECT_NEAR(hint(10.5)->progress, 0.5 / 0.6, 0.01);
    const double full = hint(10.66)->progress;     // the wheel has rested for 0.25 s: from here on it shrinks
    // 0.66 s have passed since the first notch, yet only 0.55 count, so growth had stopped before
    // this reading.
    EXPECT_NEAR(full, 0.55 / 0.6, 0.02);
    const auto later = hint(10.9);
    ASSERT_TRUE(later);
    EXPECT_LT(later->progress, full);
    EXPECT_LT(later->opacity, 1);
    EXPECT_EQ(later->neighbour, "after");
    // A new notch goes on from the shrunken value, neither from zero nor from the fullest one.
    EXPECT_NEAR(turn(10.9, atBottom, -60).hint->progress, later->progress, 0.01);
    EXPECT_NEAR(turn(10.95, atTop, 60).hint.value_or(OverscrollStep::Hint{}).progress, 0, 0.01) << "the other end begins anew";
    EXPECT_FALSE(hint(20));
}

TEST_F(Overscroll, FingersHoldTheContentPastItsEnd) {
    const Place beyond{1008, 1000};
    EXPECT_FALSE(pull(10, {1004, 1000}, {Gesture::began}).hint) << "a little is no push";
    pull(10.1, beyond, {Gesture::moved});
    // Held since 10.1, so 0.3 of 0.6 s is a half; no movement arrives in between, only a tick.
    EXPECT_NEAR(state.tick(10.4, beyond).hint->progress, 0.5, 0.01) << "also while the fingers rest";
    EXPECT_EQ(state.tick(10.71, beyond).trigger, Edge::bottom);
    // Once a gesture has opened the neighbour, its remaining movements are swallowed until another
    // one begins.
    EXPECT_FALSE(pull(10.8, atTop, {Gesture::moved}).forward);
    EXPECT_FALSE(pull(10.9, atTop, {Gesture::moved, true}).forward) << "nor what the fingers left in motion";
    EXPECT_TRUE(pull(11, atTop, {Gesture::began}).forward);
    pull(11.1, beyond, {Gesture::moved});
    pull(11.3, beyond, {Gesture::ended});
    // The fingers let go after 0.2 s, so the push is dropped and does not ripen later.
    EXPECT_FALSE(state.tick(12, atBottom).trigger);
}

struct InContainer : CanvasTest {};

TEST_F(InContainer, TheWheelLeadsToTheNextFile) {
    FakeClock clock;
    show(numbered(" ", 40), CanvasMode::single);
    QList<int> opened;
    container->neighbourFile = [](int direction) { return direction > 0 ? std::optional<QString>("next.cpp") : std::nullopt; };
    container->onOverscroll = [&](int direction) { opened << direction; };
    const auto turn = [&](double notches) {
        robot::scroll(window.get(), {300, 200}, {0, notches});
        // 80 ms between notches keeps them one gesture; twelve of them take 0.96 s, longer than a
        // push needs.
        clock.advance(std::chrono::milliseconds(80));
    };
    // At the top the direction is negative, for which neighbourFile has nothing, so no hint may
    // appear.
    for (int i = 0; i < 12; i++) turn(1);
    EXPECT_FALSE(container->overscrollHint);
    turn(-1);
    EXPECT_EQ(canvas->scrollOrigin.y(), 60);
    while (canvas->scrollOrigin.y() < container->farthestY()) turn(-1);
    turn(-1);
    ASSERT_TRUE(container->overscrollHint);
    EXPECT_EQ(container->overscrollHint->neighbour, "next.cpp");
    for (int i = 0; i < 12; i++) turn(-1);
    // One entry only: the notches left over after the trigger must not open a second file.
    EXPECT_EQ(opened, QList({1}));
    EXPECT_FALSE(container->overscrollHint);
}

TEST_F(InContainer, TheWheelWithCtrlZooms) {
    show(numbered(" ", 40), CanvasMode::single);
    robot::scroll(window.get(), {300, 200}, {0, -1}, Mod::Command);
    ASSERT_EQ(owner.told.size(), 1);
    EXPECT_TRUE(owner.told[0].startsWith("magnify -"));
    EXPECT_EQ(canvas->scrollOrigin.y(), 0);
}

TEST_F(InContainer, FingersPullTheContentPastItsEndAndItComesBack) {
    FakeClock clock;
    show(numbered(" ", 40), CanvasMode::sideBySide);
    const auto move = [&](double distance, Phase phase) {
        // Set before the event is sent, because the phase and the precise flag are given only
        // here; the Qt event below says ScrollUpdate every time.
        qorv::fakes().currentEvent =
            InputEvent{.type = InputEvent::Wheel, .wheel = {0, distance}, .precise = true, .phase = phase};
        QWheelEvent event({300, 200}, {300, 200}, {0, int(distance)}, {}, Qt::NoButton, {}, Qt::ScrollUpdate, false);
        QCoreApplication::sendEvent(container, &event);
    };
    move(30, Phase::Began);
    const double first = -canvas->scrollOrigin.y();
    EXPECT_GT(first, 10);
    EXPECT_LT(first, 30);
    EXPECT_EQ(canvas->viewport().leftY, canvas->viewport().rightY);
    EXPECT_LT(canvas->viewport().leftY, 0);
    move(30, Phase::Changed);
    // Another 30 adds less than the first 30 did, so resistance grows with the distance.
    EXPECT_LT(-canvas->scrollOrigin.y() - first, first) << "ever less";
    move(-200, Phase::Changed);
    EXPECT_GT(canvas->scrollOrigin.y(), 0);
    // Pulls far past the top again, so that the release has something to bring back.
    move(900, Phase::Changed);
    move(0, Phase::Ended);
    clock.advance(std::chrono::milliseconds(300));
    EXPECT_EQ(canvas->scrollOrigin.y(), 0);
}

}  // namespace
}  // namespace qorv
