// How spawned tasks run. A new thing to await is built from a `Pause`:
//
//     co_await Pause{OnCancel::Resume, [&](Waker wake) { timer = after(time, std::move(wake)); }};
//
// The running task is suspended until `wake` is called. Main thread, except where it says otherwise.

#pragma once

#include "platform/tasks/errand.h"
#include "platform/tasks/task.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace qorv {

class TaskRun;
using MakeTask = std::move_only_function<Task<>()>;

// Resumes a suspended task through the event loop. May be kept, copied and called by any thread; only the first call counts.
class Waker {
   public:
    void operator()() const;

   private:
    friend class TaskRun;
    Waker(std::shared_ptr<TaskRun> run, quint64 pause) : run(std::move(run)), pause(pause) {}
    std::shared_ptr<TaskRun> run;
    quint64 pause;
};

enum class OnCancel {
    Resume,  // a cancel ends the suspension at once
    Wait,    // `wake` is still waited for: somebody works with what is in the coroutine's frame
};

template <class F>
struct Pause {
    OnCancel onCancel;
    F begin;

    bool await_ready() const {
        throwIfCancelled();
        return false;
    }
    void await_suspend(std::coroutine_handle<> handle);
    void await_resume() const { throwIfCancelled(); }
};

// A spawned task while it lives: where it is suspended, and whether it may go on.
class TaskRun : public std::enable_shared_from_this<TaskRun> {
   public:
    using Owner = std::optional<std::weak_ptr<void>>;                    // none: it needs no owner
    using Ended = std::function<void(std::exception_ptr thrown)>;        // `thrown` is null after a good end
    static std::shared_ptr<TaskRun> start(MakeTask, Owner, Ended);
    static TaskRun& current();                     // the task whose code is running

    void cancel();                                 // any thread
    bool cancelled() const { return *stop; }
    bool ended() const { return over; }
    void wakeAtEnd(Waker waker) { waiters.push_back(std::move(waker)); }

    Waker pauseAt(std::coroutine_handle<>, OnCancel);
    // Parts of this task run side by side while it is suspended; they have its owner, and are cancelled with it.
    std::shared_ptr<TaskRun> startPart(MakeTask, Ended);
    // Workers stop when this becomes true. None while the task is shielded.
    std::shared_ptr<std::atomic<bool>> workerStop() const { return shields ? nullptr : stop; }

    // While one lives in a coroutine, its task is not cancelled, and its owner stays alive.
    class Shielded {
       public:
        Shielded() : run(current()), owner(run.owner ? run.owner->lock() : nullptr) { run.shields++; }
        ~Shielded() { run.shields--; }
        Shielded(const Shielded&) = delete;
        Shielded& operator=(const Shielded&) = delete;

       private:
        TaskRun& run;
        std::shared_ptr<void> owner;
    };

   private:
    friend class Waker;
    friend void throwIfCancelled(Heed);
    static Task<> body(MakeTask&);
    void resume(quint64 which);
    void end();
    void passOnCancel();

    const Errand errand = Errand::current();       // of who has started it
    MakeTask make;                                 // kept until the end: a lambda's coroutine uses its captures
    Task<> task;
    Owner owner;
    Ended tellEnd;
    std::vector<Waker> waiters;
    bool over = false;

    std::shared_ptr<std::atomic<bool>> stop = std::make_shared<std::atomic<bool>>(false);
    int shields = 0;
    bool orphaned = false;                         // the owner was gone at the last resume

    std::coroutine_handle<> suspended;
    quint64 pause = 0;                             // number of the suspension, so that each is resumed once
    OnCancel onCancel = OnCancel::Wait;
    std::vector<std::shared_ptr<TaskRun>> parts;
};

template <class F>
void Pause<F>::await_suspend(std::coroutine_handle<> handle) {
    begin(TaskRun::current().pauseAt(handle, onCancel));
}

}  // namespace qorv
