/*
 * Runs queued writes one at a time, first in, first out, on the threads that wait for them. A
 * waiting thread runs whatever stands in front until `finished` reaches its number, or sleeps
 * while another thread is writing. The lock guards deque and counters but is let go during a
 * write, so adding goes on meanwhile.
 */
#include "remote/WriteQueue.h"

#include "platform/tasks/stop.h"

#include <map>

namespace qorv {

namespace {
thread_local bool insideWrite = false;
}

WriteQueue& WriteQueue::of(const std::optional<SSHTarget>& machine) {
    static auto& lock = *new std::mutex;           // never destroyed: a write may be under way when the program ends
    static auto& queues = *new std::map<QString, WriteQueue*>;
    std::lock_guard guard(lock);
    WriteQueue*& found = queues[machine ? machine->address() : QString()];
    if (!found) found = new WriteQueue;
    return *found;
}

quint64 WriteQueue::add(std::function<void()> write) {
    std::lock_guard guard(lock);
    waiting.push_back(std::move(write));
    return ++added;
}

void WriteQueue::finish(quint64 number) {
    const Shield shield;
    finishUnlessStopped(number);
}

void WriteQueue::finishUnlessStopped(quint64 number) {
    std::unique_lock guard(lock);
    while (finished < number) {
        if (writing) {
            // Wakes at least every 200 ms to look for a stop, even if the write under way takes
            // long.
            changed.wait_for(guard, std::chrono::milliseconds(200));
            checkStop();
            continue;
        }
        const auto write = std::move(waiting.front());
        waiting.pop_front();
        writing = true;
        guard.unlock();
        {
            const Shield shield;                   // it may be somebody else's write
            insideWrite = true;
            write();
            insideWrite = false;
        }
        guard.lock();
        writing = false;
        finished++;
        changed.notify_all();
    }
}

void WriteQueue::finishAll() {
    // The running write is not counted as finished yet, so waiting here would wait for itself.
    if (insideWrite) return;
    std::unique_lock guard(lock);
    const quint64 last = added;
    guard.unlock();
    finishUnlessStopped(last);
}

}  // namespace qorv
