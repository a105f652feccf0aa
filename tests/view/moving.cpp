// Animated changes, with a clock that the test moves.

#include "support.h"

namespace qorv::view {
namespace {

using Moving = ViewTest;
using namespace std::chrono_literals;

// Holds only pointers, so the observed values must outlive the probe that shows it. With no
// spacing the neighbour starts where the panel ends, or 20 further on while the note is there.
struct Panel : Component {
    Observed<double>* width;
    Observed<bool>* note;
    View body() {
        return HStack({.spacing = 0}, {
            Fill(Qt::blue).frame({*width, 20}).label("panel"),
            *note ? Fill(Qt::red).frame({20, 20}).transition(Transition::Fade) : nothing,
            Gap(10, 10).label("neighbour"),
        }).expand(Align::TopLeft).background(Qt::white);
    }
};

class MovingPanel : public Moving {
   protected:
    MovingPanel() {
        // A hidden host goes straight to the end of an animation, as the last test shows, so it
        // must be shown before anything can be seen moving.
        probe.host().show();
        probe.settle();
    }
    // Moving the clock is not enough: the views are settled afterwards so that they stand where
    // the new time puts them.
    void pass(std::chrono::milliseconds time) {
        clock.advance(time);
        probe.settle();
    }
    // Members are made in this order: the clock and the values have to be there before the probe,
    // which is given their addresses, and they go after it.
    FakeClock clock;
    Observed<double> width = 100;
    Observed<bool> note = false;
    Probe probe{Panel{.width = &width, .note = &note}, {300, 40}};
};

TEST_F(MovingPanel, GoesFromWhereItIsAndTakesNeighboursAlong) {
    bool done = false;
    animate({.spring = false, .seconds = 0.1}, [&] { width.set(200); }, [&] { done = true; });
    probe.settle();
    // No time has passed yet, so the new width must not show.
    EXPECT_EQ(probe.find("panel").frame().width(), 100);
    pass(48ms);
    double halfway = probe.find("panel").frame().width();
    // An even pace would give 148 after 48 of 100 ms, so this also asks for a curve that is ahead
    // of it by then.
    EXPECT_GT(halfway, 150);
    EXPECT_LT(halfway, 200);
    EXPECT_EQ(probe.find("neighbour").frame().left(), halfway);
    // Lets the event loop run first, so that a call that came too early would be noticed.
    QCoreApplication::processEvents();
    EXPECT_FALSE(done);
    // Makes 108 ms in all, past the end at 100.
    pass(60ms);
    EXPECT_EQ(probe.find("panel").frame().width(), 200);
    QCoreApplication::processEvents();
    EXPECT_TRUE(done);

    width.set(50);                                 // not animated: there at once
    probe.settle();
    EXPECT_EQ(probe.find("panel").frame().width(), 50);
}

TEST_F(MovingPanel, TurnsBackWithoutAJerk) {
    animate({.response = 0.4, .damping = 0.8}, [&] { width.set(200); });
    probe.settle();
    pass(80ms);
    double before = probe.find("panel").frame().width();
    animate({.response = 0.4, .damping = 0.8}, [&] { width.set(100); });
    probe.settle();
    // The second animation has to start from the width on show, not from 200 or 100.
    EXPECT_NEAR(probe.find("panel").frame().width(), before, 0.001);
    pass(8ms);
    EXPECT_GT(probe.find("panel").frame().width(), before);        // still carried on by its speed
    pass(3s);
    // Compared exactly: the spring must come to rest on its target and not just near it.
    EXPECT_EQ(probe.find("panel").frame().width(), 100);
}

TEST_F(MovingPanel, FadesInAndOut) {
    // Looks into the note, which lies from 100 to 120. White has 255 green and gives 0, full red
    // has none and gives 255.
    auto red = [&] { return 255 - probe.picture().pixelColor(110, 10).green(); };
    animate({.spring = false, .seconds = 0.1}, [&] { note.set(true); });
    probe.settle();
    EXPECT_EQ(red(), 0);
    pass(24ms);
    EXPECT_GT(red(), 50);
    EXPECT_LT(red(), 250);
    pass(100ms);
    EXPECT_EQ(red(), 255);
    animate({.spring = false, .seconds = 0.1}, [&] { note.set(false); });
    probe.settle();
    // The neighbour is back from 120 at once, while the note is still painted in full over that
    // place.
    EXPECT_EQ(probe.find("neighbour").frame().left(), 100);        // the layout does not wait for it
    EXPECT_EQ(red(), 255);
    pass(24ms);
    EXPECT_GT(red(), 50);
    EXPECT_LT(red(), 250);
    pass(100ms);
    EXPECT_EQ(red(), 0);
}

TEST_F(MovingPanel, IsDoneWhenNobodyLooks) {
    bool done = false;
    animate({}, [&] { width.set(200); }, [&] { done = true; });
    probe.settle();
    // The clock is not moved in this test, so only the hiding can bring the animation to its end.
    probe.host().hide();
    probe.settle();
    EXPECT_EQ(probe.find("panel").frame().width(), 200);
    QCoreApplication::processEvents();
    EXPECT_TRUE(done);
}

}  // namespace
}  // namespace qorv::view
