// The end of the program's work, before the application object goes: workers measure texts, and Qt ends a program that does so
// without one.

#pragma once

#include <chrono>

namespace qorv {

bool endWork(std::chrono::milliseconds most);      // nothing begins any more; false: something still runs after that time

}  // namespace qorv
