/*
 * Starts each part as a run of its own, suspends until the last one has ended, and only then
 * rethrows the first failure.
 */
#include "platform/tasks/together.h"

namespace qorv {

Task<> runParts(std::vector<MakeTask> parts) {
    if (parts.empty()) co_return;
    std::vector<std::shared_ptr<TaskRun>> runs;
    std::exception_ptr first;
    size_t running = parts.size();
    // Waits even when cancelled, because the parts' end calls use this frame's locals.
    co_await Pause{OnCancel::Wait, [&](Waker wake) {
        auto oneEnded = [&, wake](std::exception_ptr thrown) {
            if (thrown && !first) {
                first = thrown;
                for (auto& run : runs) run->cancel();
            }
            if (--running == 0) wake();
        };
        for (auto& part : parts) runs.push_back(TaskRun::current().startPart(std::move(part), oneEnded));
    }};
    if (first) std::rethrow_exception(first);
}

}  // namespace qorv
