// The event loop for tests that need one.

#pragma once

#include <QApplication>

#include <chrono>
#include <functional>

namespace qorv::test {

// One for the whole test program, made on first use.
QApplication& application();

// Handles events until `done` says so; false when that takes too long, which is late enough for a busy machine.
bool waitFor(const std::function<bool()>& done, std::chrono::milliseconds limit = std::chrono::seconds(60));

// An error that leaves a spawned task fails the test that is running. Every test program begins like this.
void failOnTaskFaults();

}  // namespace qorv::test
