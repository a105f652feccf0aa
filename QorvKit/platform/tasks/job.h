// Starting tasks and calling them off.
//
//     spawn(shared_from_this(), [this]() -> Task<> {
//         isLoading.set(true);
//         const auto done = guard(shared_from_this(), [this] { isLoading.set(false); });
//         branch.set(co_await background([repo = url] { return Git::currentBranch(repo); }));
//     });
//
// `spawn` returns before anything of the body runs; that begins on the next turn of the main loop, in the order of the calls.
// So the handle is stored and the caller's own changes are complete before the task sees them. A task cancelled before that
// still begins and meets `Cancelled` at its first `co_await`, so its guards run.
//
// The owner is held while the task runs, and only weakly while it is suspended. When it is gone, the task unwinds silently;
// an engine function that it is waiting for is not told to stop, so closing a window does not kill a push.

#pragma once

#include "platform/tasks/mainthread.h"
#include "platform/tasks/taskrun.h"

#include <QString>

namespace qorv {

// A spawned task. Copyable; dropping it changes nothing.
class Job {
   public:
    Job() = default;                               // of a task that has ended
    explicit Job(std::shared_ptr<TaskRun> run) : run(std::move(run)) {}

    void cancel() const;                           // from any thread; never waits
    bool running() const { return run && !run->ended(); }
    Task<> ended() const;                          // whatever it ended with

   private:
    std::shared_ptr<TaskRun> run;
};

Job spawn(MakeTask);
Job spawn(std::weak_ptr<void> owner, MakeTask);

// Only `Cancelled` may leave a spawned task; an `Error` that does is a fault of the program. It is logged, or told to `hear`.
void onTaskFault(std::function<void(const QString&)> hear);

template <class T>
Task<T> runShielded(Task<T> task) {
    TaskRun::Shielded shield;
    co_return co_await std::move(task);
}

// Runs to its end whatever is cancelled, keeps the owner until then, and delivers its result also to a cancelled task.
// The next ordinary `co_await` throws.
template <class T>
Task<T> shielded(Task<T> task) {
    auto whole = runShielded(std::move(task));
    whole.heedOwnerOnly();
    return whole;
}

template <class F>
struct [[nodiscard]] ScopeGuard {
    F atEnd;
    explicit ScopeGuard(F atEnd) : atEnd(std::move(atEnd)) {}
    ~ScopeGuard() { atEnd(); }
    ScopeGuard(const ScopeGuard&) = delete;
    ScopeGuard& operator=(const ScopeGuard&) = delete;
};

// Runs `fn` at the end of the scope if the owner still lives. Locals of an unwinding task must not touch it in any other way.
template <class O, class F>
auto guard(const std::shared_ptr<O>& owner, F fn) {
    return ScopeGuard(weakly(owner, std::move(fn)));
}

}  // namespace qorv
