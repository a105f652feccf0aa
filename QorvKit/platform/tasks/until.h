// Waiting for observed values.

#pragma once

#include "platform/tasks/task.h"

#include <chrono>
#include <functional>

namespace qorv {

// Until `holds` says so. It reads observed values, and is asked again when one of them has changed.
//
//     co_await until([&] { return !*viewer->isLoading; });
Task<> until(std::function<bool()> holds);
Task<bool> until(std::function<bool()> holds, std::chrono::milliseconds patience);         // false: it did not in that time

}  // namespace qorv
