/*
 * Asks the condition through a Reader and suspends until a value it read has changed, then asks
 * again with a new one.
 */
#include "platform/tasks/until.h"

#include "platform/tasks/answer.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/timers.h"

namespace qorv {

Task<> until(std::function<bool()> holds) {
    for (;;) {
        const Answer<> changed;
        Reader reader([changed] { changed.give(); });
        if (reader.track(holds)) co_return;
        co_await changed;
    }
}

Task<bool> until(std::function<bool()> holds, std::chrono::milliseconds patience) {
    Observed<bool> isOver = false;
    const Timer end = after(patience, [&] { isOver.set(true); });
    bool held = false;
    // `holds` is asked first, so a condition that is true when time runs out still counts.
    co_await until([&] { return (held = holds()) || *isOver; });
    co_return held;
}

}  // namespace qorv
