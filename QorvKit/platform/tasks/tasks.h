// The main thread runs coroutines on the event loop; engine functions run blocking on worker threads.
//
//     const auto branch = co_await background([=] { return Git::currentBranch(repo); });

#pragma once

#include "platform/tasks/answer.h"
#include "platform/tasks/background.h"
#include "platform/tasks/gate.h"
#include "platform/tasks/job.h"
#include "platform/tasks/taskslot.h"
#include "platform/tasks/together.h"

#include <chrono>

namespace qorv {

Task<> sleepFor(std::chrono::milliseconds);        // monotonic

}  // namespace qorv
