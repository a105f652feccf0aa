#include "platform/tasks/taskslot.h"

namespace qorv {

// A worker may take long to end what was called off. Until then it must not pass for work that somebody can join or wait for.
void TaskSlot::cancel() {
    const Jobs off = std::exchange(*jobs, {});
    off.now.cancel();
    off.next.cancel();
}

Job TaskSlot::replace(MakeTask make) { return replace(life, std::move(make)); }
Job TaskSlot::queue(MakeTask make) { return queue(life, std::move(make)); }

Job TaskSlot::replace(std::weak_ptr<void> owner, MakeTask make) {
    cancel();
    return jobs->now = spawn(std::move(owner), std::move(make));
}

Job TaskSlot::queue(std::weak_ptr<void> owner, MakeTask make) {
    if (jobs->next.running()) return jobs->next;
    if (!jobs->now.running()) return jobs->now = spawn(std::move(owner), std::move(make));
    return jobs->next = spawn(std::move(owner), [jobs = jobs, make = std::move(make)]() mutable -> Task<> {
        co_await jobs->now.ended();
        jobs->now = std::exchange(jobs->next, {});
        co_await make();
    });
}

}  // namespace qorv
