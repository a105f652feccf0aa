/*
 * Exercises one-shot and repeating timers and callbacks queued for the main thread. Real timers
 * are awaited with waitFor, which gives up after a while, and the others run on a FakeClock that
 * the test moves by hand. The callbacks write to locals by reference, so a timer's handle is
 * declared after the locals it uses and goes before them.
 */
#include "platform/tasks/timers.h"

#include "platform/testing/fakes.h"
#include "support/application.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using test::waitFor;

TEST(Timer, RunsUntilItsHandleGoesAlsoFromWithin) {
    test::application();
    int once = 0, often = 0;
    Timer single = after(1ms, [&] { once++; });
    Timer ticker;
    // The handle exists before the timer does, so that the third call can clear it from within its
    // own callback.
    ticker = every(1ms, 0ms, [&] {
        if (++often == 3) ticker = {};
    });
    {
        Timer dropped = after(0ms, [] { ADD_FAILURE() << "its handle is gone"; });
    }
    ASSERT_TRUE(waitFor([&] { return often == 3; }));
    EXPECT_FALSE(waitFor([&] { return often > 3 || once > 1; }, 10ms));
    EXPECT_EQ(once, 1);
    EXPECT_FALSE(single.running());
}

TEST(FakeClock, TimersComeDueInOrder) {
    FakeClock clock;
    double start = seconds(), asleep = awakeAndAsleep();
    QList<int> calls;
    Timer minute = every(60s, 1s, [&] { calls << int(seconds() - start + 0.5); });
    Timer soon = after(90s, [&] { calls << 90; });
    // Time asleep doesn't count for timers: after these ten minutes nothing is due, and the three
    // minutes below bring 60, 90, 120 and 180. The other clock counts both, 13 minutes.
    clock.sleep(10min);
    EXPECT_TRUE(calls.isEmpty());
    clock.advance(3min);
    EXPECT_EQ(calls, (QList<int>{60, 90, 120, 180}));
    EXPECT_NEAR(awakeAndAsleep() - asleep, 13 * 60, 1e-6);         // large times are rounded
}

TEST(OnMain, KeepsTheOrderAndMissesOwnersThatAreGone) {
    test::application();
    auto owner = std::make_shared<int>(), gone = std::make_shared<int>();
    QList<int> calls;
    onMain(weakly(owner, [&] { calls << 1; }));
    onMain(weakly(gone, [&] { calls << 2; }));
    onMain(weakly(owner, [&] { calls << 3; }));
    // The second callback is already queued here, so its owner has to be looked for when it runs,
    // not when it is queued.
    gone.reset();
    EXPECT_TRUE(calls.isEmpty());
    ASSERT_TRUE(waitFor([&] { return calls.size() == 2; }));
    EXPECT_EQ(calls, (QList<int>{1, 3}));
}

}  // namespace
}  // namespace qorv
