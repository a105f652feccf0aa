// One kind of work of one owner, such as "load the log": a new request takes the place of the running one, or comes after it.
// What was only started does not begin once the slot is gone, since its owner has mostly gone with it.

#pragma once

#include "platform/tasks/job.h"

namespace qorv {

class TaskSlot {
   public:
    TaskSlot() = default;
    ~TaskSlot() { cancel(); }
    TaskSlot(const TaskSlot&) = delete;
    TaskSlot& operator=(const TaskSlot&) = delete;

    // Cancels what runs and what waits, and starts this one without waiting for their end.
    Job replace(MakeTask);
    Job replace(std::weak_ptr<void> owner, MakeTask);
    // After the running one. At most one waits; a call that finds one waiting joins it and drops its own task.
    Job queue(MakeTask);
    Job queue(std::weak_ptr<void> owner, MakeTask);

    void cancel();
    bool running() const { return jobs->now.running() || jobs->next.running(); }

   private:
    struct Jobs {
        Job now, next;
    };
    std::shared_ptr<Jobs> jobs = std::make_shared<Jobs>();
    std::shared_ptr<void> life = std::make_shared<char>();     // owns the tasks that nobody else does
};

}  // namespace qorv
