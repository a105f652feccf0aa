// Engine functions on worker threads, called from tasks.

#pragma once

#include "platform/tasks/taskrun.h"

namespace qorv {

enum class Lane {
    Work,   // grows to 64 threads: one SSH exchange or Git run may hold a thread for minutes
    Quiet,  // two threads at low priority, for icon searches and font lists
};

void runOnWorker(Lane, std::shared_ptr<std::atomic<bool>> stop, std::move_only_function<void()> work);

// How many calls of `background` are not yet answered.
int backgroundCalls();

struct BackgroundCall {
    BackgroundCall();
    ~BackgroundCall();
};

// Runs `fn` on a worker and gives what it returns or throws. There, `stopRequested()` tells of a cancel of this task; a
// cancelled task goes on when `fn` has returned. `fn` is destroyed on the main thread. Never called from a worker: engines
// call each other directly.
template <class F>
auto background(F fn, Lane lane = Lane::Work) -> Task<std::invoke_result_t<F&>> {
    using Result = std::invoke_result_t<F&>;
    Outcome<Result> outcome;
    BackgroundCall counted;
    co_await Pause{OnCancel::Wait, [&](Waker wake) {
        runOnWorker(lane, TaskRun::current().workerStop(), [&fn, &outcome, wake = std::move(wake)] {
            outcome.runAndKeep(fn);
            wake();
        });
    }};
    co_return static_cast<Result>(outcome.take());
}

void freeSharedOnWorker(std::shared_ptr<void>);
// To free thousands of files or commits takes longer than a frame, and views hold the old ones until they are built anew.
// So a worker does it, a little later. From any thread.
template <class T>
void freeOnWorker(T old) {
    freeSharedOnWorker(std::make_shared<T>(std::move(old)));
}
// An object that is freed so when its last owner lets go of it.
template <class T>
std::shared_ptr<T> freedOnWorker(std::shared_ptr<T> large) {
    T* const all = large.get();
    return {all, [large = std::move(large)](T*) mutable { freeOnWorker(std::move(large)); }};
}

// The last line of a main(), in place of `return`. Workers may be busy, and what they read would be destroyed below them.
[[noreturn]] void endProgram(int status);

}  // namespace qorv
