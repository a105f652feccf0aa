// To free thousands of files or commits takes longer than a frame, and a view holds the old ones until it is built anew. So a
// worker does it, a little later.

#pragma once

#include "platform/tasks/tasks.h"

namespace qorv {

template <class T>
void freeElsewhere(T old, qsizetype count) {
    if (count < 1000) return;
    spawn([old = std::make_shared<T>(std::move(old))]() -> Task<> {
        co_await sleepFor(std::chrono::milliseconds(500));
        co_await background([&] { *old = T(); }, Lane::Quiet);
    });
}

}  // namespace qorv
