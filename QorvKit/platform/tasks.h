// The main thread runs coroutines on the event loop; engine functions run blocking on worker threads.
//
//     auto log = co_await background([=] { return Git::log(repo); });

#pragma once

#include "platform/answer.h"
#include "platform/background.h"
#include "platform/gate.h"
#include "platform/job.h"
#include "platform/taskslot.h"
#include "platform/together.h"

#include <chrono>

namespace qorv {

Task<> sleepFor(std::chrono::milliseconds);        // monotonic
Task<> nextTurn();                                 // lets waiting events, timers and painting go first

}  // namespace qorv
