// Task<T>: a coroutine of the main thread. It begins when it is awaited or spawned, and ends with a T or an exception.
//
//     Task<int> countBranches(Location repo) {
//         const auto refs = co_await background([=] { return Git::refs(repo); });
//         co_return int(refs.size());
//     }
//
// Whenever the spawned task that all of this belongs to has been cancelled, `co_await` throws `Cancelled` and the result is
// dropped, even a good one: nothing more is applied.
//
// Rules of the language that bite: parameters by value; no `co_await` inside `catch`: note the failure, leave the block, then
// clean up; a coroutine lambda with captures dies with its captures at the first suspension, unless it was given to `spawn`,
// `TaskSlot` or `Shared`, which keep it.

#pragma once

#include "platform/tasks/error.h"
#include "platform/tasks/outcome.h"

#include <QtGlobal>

#include <coroutine>
#include <utility>

namespace qorv {

template <class T>
struct TaskPromise;

// Throws `Cancelled` when the running task has been cancelled, or has lost its owner. Work under a shield heeds only that loss.
enum class Heed { Cancel, OwnerOnly };
void throwIfCancelled(Heed = Heed::Cancel);

template <class T = void>
class [[nodiscard]] Task {
   public:
    using promise_type = TaskPromise<T>;

    Task() = default;
    explicit Task(std::coroutine_handle<promise_type> handle) : handle(handle) {}
    Task(Task&& other) noexcept : handle(std::exchange(other.handle, {})) {}
    Task& operator=(Task&& other) noexcept {
        std::swap(handle, other.handle);
        return *this;
    }
    ~Task() {
        if (handle) handle.destroy();
    }

    auto operator co_await() && {                  // one task, one await; what many wait for is a `Shared`
        struct Awaiter {
            std::coroutine_handle<promise_type> handle;
            bool await_ready() const {
                Q_ASSERT(handle);
                throwIfCancelled(handle.promise().heed);
                return false;
            }
            std::coroutine_handle<> await_suspend(std::coroutine_handle<> parent) const {
                handle.promise().parent = parent;
                return handle;
            }
            T await_resume() const {
                throwIfCancelled(handle.promise().heed);
                return static_cast<T>(handle.promise().outcome.take());
            }
        };
        return Awaiter{handle};
    }

    void heedOwnerOnly() { handle.promise().heed = Heed::OwnerOnly; }    // at its beginning and its end

   private:
    friend class TaskRun;
    std::coroutine_handle<promise_type> handle;
};

struct TaskPromiseBase {
    std::coroutine_handle<> parent = std::noop_coroutine();
    Heed heed = Heed::Cancel;

    struct End {
        bool await_ready() const noexcept { return false; }
        template <class P>
        std::coroutine_handle<> await_suspend(std::coroutine_handle<P> handle) const noexcept { return handle.promise().parent; }
        void await_resume() const noexcept {}
    };
    std::suspend_always initial_suspend() const noexcept { return {}; }
    End final_suspend() const noexcept { return {}; }
};

template <class T>
struct TaskPromise : TaskPromiseBase {
    Outcome<T> outcome;
    Task<T> get_return_object() { return Task<T>(std::coroutine_handle<TaskPromise>::from_promise(*this)); }
    void return_value(T value) { outcome.set(std::move(value)); }
    void unhandled_exception() { outcome.fail(std::current_exception()); }
};

template <>
struct TaskPromise<void> : TaskPromiseBase {
    Outcome<void> outcome;
    Task<void> get_return_object() { return Task<void>(std::coroutine_handle<TaskPromise>::from_promise(*this)); }
    void return_void() { outcome.set(); }
    void unhandled_exception() { outcome.fail(std::current_exception()); }
};

}  // namespace qorv
