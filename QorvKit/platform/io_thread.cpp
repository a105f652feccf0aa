/*
 * Runs a single epoll loop on a detached thread, which calls listeners, due timers and posted
 * functions one after the other. Other threads reach it through `post`, which queues a function
 * under the mutex and wakes the loop through an eventfd. `after` takes the same way and sets its
 * timer once it is on the thread. Listeners and timers have no lock, so they may be touched only
 * there.
 */
#include "platform/io_thread.h"

#include "platform/descriptor.h"

#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include <cerrno>

#include <sys/eventfd.h>

namespace qorv::ioThread {

namespace {

using Clock = std::chrono::steady_clock;
using Ready = std::function<void(unsigned)>;

class Loop {
   public:
    // Never destroyed: it serves until the very end of the process.
    static Loop& instance() {
        static Loop& loop = *new Loop;
        return loop;
    }

    void post(std::function<void()> call) {
        {
            std::lock_guard lock(mutex);
            posted.push_back(std::move(call));
        }
        // Written after the queueing, so that the woken loop finds the call.
        eventfd_write(wake.get(), 1);
    }
    void at(Clock::time_point when, std::function<void()> call) { timers.emplace(when, std::move(call)); }

    void listen(int descriptor, unsigned events, Ready ready) {
        listeners[descriptor] = std::make_shared<Ready>(std::move(ready));
        control(EPOLL_CTL_ADD, descriptor, events);
    }
    void change(int descriptor, unsigned events) { control(EPOLL_CTL_MOD, descriptor, events); }
    void forget(int descriptor) {
        // Forgetting an unknown descriptor, or one twice, does nothing.
        if (listeners.erase(descriptor)) control(EPOLL_CTL_DEL, descriptor, 0);
    }

   private:
    Loop() {
        // Registered before the thread starts, while nobody else can touch the listeners.
        listen(wake.get(), EPOLLIN, [this](unsigned) { runPosted(); });
        std::thread([this] { run(); }).detach();
    }

    void control(int operation, int descriptor, unsigned events) {
        epoll_event event{};
        event.events = events;
        event.data.fd = descriptor;
        epoll_ctl(epoll.get(), operation, descriptor, &event);
    }

    void run() {
        for (;;) {
            // One event at a time: what it sets off may forget any other descriptor, and another one may take its number.
            epoll_event event{};
            int count = epoll_wait(epoll.get(), &event, 1, untilNextTimer());
            if (count == 1) {
                auto found = listeners.find(event.data.fd);
                if (found != listeners.end()) {
                    // This copy keeps the function alive while it runs, even if it forgets its own
                    // descriptor.
                    auto ready = found->second;
                    (*ready)(event.events);
                }
            }
            runTimers();
        }
    }

    // With no timer the wait is endless (-1). Rounding up turns 0.4 ms into 1; rounding down would
    // give 0 and spin until the time came. The wait is cut at an hour, after which the loop simply
    // computes it again.
    int untilNextTimer() const {
        if (timers.empty()) return -1;
        auto left = std::chrono::ceil<std::chrono::milliseconds>(timers.begin()->first - Clock::now());
        return static_cast<int>(std::clamp<long long>(left.count(), 0, 3'600'000));
    }

    void runTimers() {
        while (!timers.empty() && timers.begin()->first <= Clock::now()) {
            // Taken out before the call, which may add timers of its own.
            auto call = std::move(timers.begin()->second);
            timers.erase(timers.begin());
            call();
        }
    }

    void runPosted() {
        eventfd_t ignored;
        // Emptied before the swap: a call posted later raises it again and gets another round.
        eventfd_read(wake.get(), &ignored);
        std::vector<std::function<void()>> calls;
        {
            std::lock_guard lock(mutex);
            calls.swap(posted);
        }
        // Runs without the lock, so a call may itself post; that one waits for the next round.
        for (auto& call : calls) call();
    }

    Descriptor epoll{epoll_create1(EPOLL_CLOEXEC)};
    Descriptor wake{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
    std::map<int, std::shared_ptr<Ready>> listeners;
    std::multimap<Clock::time_point, std::function<void()>> timers;

    std::mutex mutex;
    std::vector<std::function<void()>> posted;
};

}  // namespace

void post(std::function<void()> call) { Loop::instance().post(std::move(call)); }

void after(std::chrono::milliseconds delay, std::function<void()> call) {
    // The time is fixed here, so waiting in the queue counts towards the delay.
    auto when = Clock::now() + delay;
    post([when, call = std::move(call)]() mutable { Loop::instance().at(when, std::move(call)); });
}

void listen(int descriptor, unsigned events, Ready ready) {
    Loop::instance().listen(descriptor, events, std::move(ready));
}
void change(int descriptor, unsigned events) { Loop::instance().change(descriptor, events); }
void forget(int descriptor) { Loop::instance().forget(descriptor); }

}  // namespace qorv::ioThread
