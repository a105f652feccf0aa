#include "platform/tasks/tasks.h"

#include "platform/tasks/timers.h"

namespace qorv {

Task<> sleepFor(std::chrono::milliseconds time) {
    Timer timer;
    co_await Pause{OnCancel::Resume, [&](Waker wake) { timer = after(time, std::move(wake)); }};
}

// A posted event would run before what is already waiting; a timer of no time comes after it.
Task<> nextTurn() { return sleepFor(std::chrono::milliseconds(0)); }

}  // namespace qorv
