/*
 * Runs one detached thread that waits with epoll and calls listeners, posted calls and due timers
 * one after another. Listeners and timers have no lock, since only that thread touches them once
 * it runs. Other threads come in through `post`, which guards its list with the mutex and wakes
 * the thread through an eventfd; new timers take the same way.
 */
#include "platform/processes/eventthread.h"

#include <thread>

#include <sys/eventfd.h>

namespace qorv {

EventThread::EventThread() : epoll(epoll_create1(EPOLL_CLOEXEC)), wake(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    listen(wake.get(), EPOLLIN, [this](unsigned) { runPosted(); });
    std::thread([this] { run(); }).detach();
}

void EventThread::post(std::function<void()> call) {
    bool isFirst;                                  // the others are taken along
    {
        std::lock_guard lock(mutex);
        isFirst = posted.empty();
        posted.push_back(std::move(call));
    }
    if (isFirst) eventfd_write(wake.get(), 1);
}

void EventThread::after(std::chrono::milliseconds delay, std::function<void()> call) {
    // Reckoned here and not on the thread, so time spent in the queue counts towards the delay.
    auto when = Clock::now() + delay;
    post([this, when, call = std::move(call)]() mutable { timers.emplace(when, std::move(call)); });
}

void EventThread::listen(int descriptor, unsigned events, std::function<void(unsigned)> ready) {
    listeners[descriptor] = std::make_shared<std::function<void(unsigned)>>(std::move(ready));
    control(EPOLL_CTL_ADD, descriptor, events);
}

void EventThread::change(int descriptor, unsigned events) { control(EPOLL_CTL_MOD, descriptor, events); }

void EventThread::forget(int descriptor) {
    if (listeners.erase(descriptor)) control(EPOLL_CTL_DEL, descriptor, 0);
}

void EventThread::control(int operation, int descriptor, unsigned events) {
    epoll_event event{};
    event.events = events;
    event.data.fd = descriptor;
    epoll_ctl(epoll.get(), operation, descriptor, &event);
}

void EventThread::run() {
    for (;;) {
        // One event at a time: what it sets off may forget any other descriptor, and another one may take its number.
        epoll_event event{};
        if (epoll_wait(epoll.get(), &event, 1, untilNextTimer()) == 1) {
            auto found = listeners.find(event.data.fd);
            if (found != listeners.end()) {
                auto ready = found->second;        // it may forget itself
                (*ready)(event.events);
            }
        }
        runTimers();
    }
}

void EventThread::runPosted() {
    eventfd_t ignored;
    // Reset before the list is taken. The other way round, a call posted in between would have its
    // wake-up swallowed, and later ones would not wake the thread either, as the list is no longer
    // empty.
    eventfd_read(wake.get(), &ignored);
    std::vector<std::function<void()>> calls;
    {
        std::lock_guard lock(mutex);
        calls.swap(posted);
    }
    for (auto& call : calls) call();
}

void EventThread::runTimers() {
    while (!timers.empty() && timers.begin()->first <= Clock::now()) {
        auto call = std::move(timers.begin()->second);
        timers.erase(timers.begin());
        call();
    }
}

int EventThread::untilNextTimer() const {
    if (timers.empty()) return -1;
    // Rounded up: with 0.4 ms left it waits 1 ms, as 0 would spin until the timer is due. The cap
    // of an hour only brings an early look.
    auto left = std::chrono::ceil<std::chrono::milliseconds>(timers.begin()->first - Clock::now());
    return static_cast<int>(std::clamp<long long>(left.count(), 0, 3'600'000));
}

EventThread& ioThread() {
    static EventThread& thread = *new EventThread;
    return thread;
}

}  // namespace qorv
