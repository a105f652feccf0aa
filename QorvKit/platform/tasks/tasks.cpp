/*
 * Suspends the running task until a timer fires; a cancel ends the sleep early.
 */
#include "platform/tasks/tasks.h"

#include "platform/tasks/timers.h"

namespace qorv {

Task<> sleepFor(std::chrono::milliseconds time) {
    Timer timer;
    co_await Pause{OnCancel::Resume, [&](Waker wake) { timer = after(time, std::move(wake)); }};
}

}  // namespace qorv
