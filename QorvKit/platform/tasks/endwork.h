// The end of the program's work, before the application object goes: workers measure texts, and Qt ends a program that does so
// without one.

#pragma once

#include <chrono>

namespace qorv {

// What can be stopped is, and nothing begins any more. False: something still runs after that time.
bool endWork(std::chrono::milliseconds most);

}  // namespace qorv
