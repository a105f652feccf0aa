#include "platform/tasks/stop.h"

namespace qorv {

namespace {
thread_local std::shared_ptr<std::atomic<bool>> current;
thread_local int shields = 0;
}  // namespace

bool stopRequested() { return shields == 0 && current && current->load(std::memory_order_relaxed); }

void checkStop() {
    if (stopRequested()) throw Cancelled{};
}

std::shared_ptr<std::atomic<bool>> currentStop() { return shields == 0 ? current : nullptr; }

Shield::Shield() { shields++; }
Shield::~Shield() { shields--; }
bool Shield::isUp() { return shields > 0; }

StopScope::StopScope(std::shared_ptr<std::atomic<bool>> flag) : outerFlag(std::move(current)), outerShields(shields) {
    current = std::move(flag);
    shields = 0;
}

StopScope::~StopScope() {
    current = std::move(outerFlag);
    shields = outerShields;
}

}  // namespace qorv
