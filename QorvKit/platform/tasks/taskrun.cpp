/*
 * Drives spawned tasks: a run is suspended with a numbered pause, a Waker brings it back through
 * the event loop, and `resume` goes on with the coroutine until it suspends again or ends.
 * `running` is set only during that step, which is how code in the coroutine finds its run. The
 * set `alive` holds a run until `end`, so callers may drop theirs.
 */
#include "platform/tasks/taskrun.h"

#include "platform/tasks/mainthread.h"

#include <QScopedValueRollback>

#include <unordered_set>

namespace qorv {

namespace {
TaskRun* running = nullptr;
auto& alive = *new std::unordered_set<std::shared_ptr<TaskRun>>;         // never destroyed: workers may outlive main()
}  // namespace

void throwIfCancelled(Heed heed) {
    auto& run = TaskRun::current();
    bool cancelled = heed == Heed::Cancel && run.shields == 0 && run.cancelled();
    if (cancelled || run.orphaned) throw Cancelled{};
}

void Waker::operator()() const {
    onMain([run = run, pause = pause] { run->resume(pause); });
}

TaskRun& TaskRun::current() {
    Q_ASSERT_X(running && isMainThread(), "TaskRun", "awaited outside a task");
    return *running;
}

std::shared_ptr<TaskRun> TaskRun::start(MakeTask make, Owner owner, Ended ended) {
    Q_ASSERT(isMainThread());
    auto run = std::make_shared<TaskRun>();
    alive.insert(run);
    run->make = std::move(make);
    run->owner = std::move(owner);
    run->tellEnd = std::move(ended);
    run->task = body(run->make);
    run->pauseAt(run->task.handle, OnCancel::Wait)();
    return run;
}

std::shared_ptr<TaskRun> TaskRun::startPart(MakeTask make, Ended ended) {
    return parts.emplace_back(start(std::move(make), owner, std::move(ended)));
}

// A task that was cancelled before it began still begins, so that its guards run.
Task<> TaskRun::body(MakeTask& make) {
    throwIfCancelled(Heed::OwnerOnly);
    auto task = make();
    task.heedOwnerOnly();
    co_await std::move(task);
}

Waker TaskRun::pauseAt(std::coroutine_handle<> handle, OnCancel what) {
    suspended = handle;
    onCancel = what;
    return Waker(shared_from_this(), pause);
}

void TaskRun::resume(quint64 which) {
    // The Waker of pause 4 resumes and makes it 5; called again, it still brings 4 and is dropped.
    if (which != pause) return;
    pause++;
    onCancel = OnCancel::Wait;
    parts.clear();
    auto keptOwner = owner ? owner->lock() : nullptr;                    // let go last, when none of its code is running
    orphaned = owner && !keptOwner;
    QScopedValueRollback<TaskRun*> now(running, this);
    const ErrandScope whose(errand);
    suspended.resume();
    if (task.handle.done()) end();
}

void TaskRun::end() {
    auto thrown = task.handle.promise().outcome.failure();
    // The frame goes before `make`, since its locals may use the lambda's captures. The failure
    // was taken out before, as it lives in the frame.
    task = {};
    make = nullptr;
    over = true;
    std::exchange(tellEnd, {})(thrown);
    for (auto& wake : std::exchange(waiters, {})) wake();
    alive.erase(shared_from_this());
}

void TaskRun::cancel() {
    if (stop->exchange(true)) return;
    if (isMainThread()) {
        passOnCancel();
    } else {
        onMain([run = shared_from_this()] { run->passOnCancel(); });
    }
}

void TaskRun::passOnCancel() {
    // `stop` stays set, so the next check without a shield throws.
    if (shields > 0) return;
    for (auto& part : parts) part->cancel();
    // What was awaited may still call its own Waker later; that one is then out of date and
    // ignored.
    if (onCancel == OnCancel::Resume) Waker(shared_from_this(), pause)();
}

}  // namespace qorv
