// A thread that waits on descriptors and calls their listeners. What it calls must neither throw nor block others.

#pragma once

#include "platform/processes/descriptor.h"

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include <sys/epoll.h>

namespace qorv {

// Never to be destroyed: it serves until the very end of the process.
class EventThread {
   public:
    EventThread();
    ~EventThread() = delete;

    void post(std::function<void()>);              // from any thread; calls of one thread keep their order
    void after(std::chrono::milliseconds, std::function<void()>);

    // On the thread itself only. A descriptor is forgotten before it is closed.
    void listen(int descriptor, unsigned events, std::function<void(unsigned events)> ready);
    void change(int descriptor, unsigned events);
    void forget(int descriptor);

   private:
    using Clock = std::chrono::steady_clock;

    void run();
    void runPosted();
    void runTimers();
    int untilNextTimer() const;
    void control(int operation, int descriptor, unsigned events);

    Descriptor epoll, wake;
    std::map<int, std::shared_ptr<std::function<void(unsigned)>>> listeners;
    std::multimap<Clock::time_point, std::function<void()>> timers;

    std::mutex mutex;
    std::vector<std::function<void()>> posted;
};

EventThread& ioThread();                           // for ends of children, their error output, and terminals

}  // namespace qorv
