/*
 * Keeps the stop of the calling thread in thread-local variables, so a check deep in the work
 * needs no argument. A StopScope takes over the outer flags, shield count and number and puts them
 * back at its end, so scopes must end in the reverse order of their making.
 */
#include "platform/tasks/stop.h"

#include <utility>

namespace qorv {

namespace {
using Flag = std::shared_ptr<std::atomic<bool>>;
thread_local Flag current, whole;                  // the second one while a part runs
thread_local int shields = 0;
thread_local int scope = 0, lastScope = 0;           // their numbers
std::atomic<bool> allStop = false;

bool isSet(const Flag& flag) { return flag && flag->load(std::memory_order_relaxed); }
}  // namespace

bool stopRequested() {
    // Without a flag, a thread is not reached even by stopAll.
    const bool canStop = shields == 0 && (current || whole);
    return canStop && (allStop.load(std::memory_order_relaxed) || isSet(current) || isSet(whole));
}

void stopAll() { allStop = true; }

void checkStop() {
    if (stopRequested()) throw Cancelled{};
}

std::shared_ptr<std::atomic<bool>> currentStop() { return shields == 0 ? current : nullptr; }

Shield::Shield() { shields++; }
Shield::~Shield() { shields--; }
bool Shield::isUp() { return shields > 0; }

StopScope::StopScope(std::shared_ptr<std::atomic<bool>> flag)
    : outerFlag(std::move(current)), outerWhole(std::exchange(whole, nullptr)), outerShields(shields), outerNumber(scope) {
    current = std::move(flag);
    shields = 0;
    // Numbers are not used again: 1 outside, 2 within, then 1 again, and 3 for the next.
    scope = ++lastScope;
}

StopScope::~StopScope() {
    current = std::move(outerFlag);
    whole = std::move(outerWhole);
    shields = outerShields;
    scope = outerNumber;
}

int StopScope::number() { return scope; }

StopPart::StopPart(std::shared_ptr<std::atomic<bool>> flag) { whole = std::exchange(current, std::move(flag)); }
StopPart::~StopPart() { current = std::move(whole); }

}  // namespace qorv
