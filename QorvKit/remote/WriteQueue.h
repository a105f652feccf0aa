// Writes to files of one machine, in the order in which they were added. Who waits for a write lends it the thread, so no crowd
// of waiting workers can keep a write from running.

#pragma once

#include "platform/files/location.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

namespace qorv {

class WriteQueue {
   public:
    static WriteQueue& of(const std::optional<SSHTarget>& machine);      // none: this computer

    quint64 add(std::function<void()> write);      // returns at once, with the number of the write, which must not throw
    void finish(quint64 number);                   // that write and all before it; blocks
    void finishAll();                              // those added so far; at once inside a write; can be called off

   private:
    WriteQueue() = default;
    void finishUnlessStopped(quint64 number);

    std::mutex lock;
    std::condition_variable changed;
    std::deque<std::function<void()>> waiting;
    quint64 added = 0, finished = 0;
    bool writing = false;
};

}  // namespace qorv
