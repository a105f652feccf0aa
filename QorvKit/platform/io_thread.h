// One thread that waits on descriptors for the whole process: ends of children, their error output, terminals.
//
// Everything given to it runs there, one after the other, and must neither block nor throw.

#pragma once

#include <chrono>
#include <functional>

#include <sys/epoll.h>

namespace qorv::ioThread {

void post(std::function<void()>);                  // from any thread; calls of one thread keep their order
void after(std::chrono::milliseconds, std::function<void()>);

// On the thread itself only. A descriptor is forgotten before it is closed.
void listen(int descriptor, unsigned events, std::function<void(unsigned events)> ready);
void change(int descriptor, unsigned events);
void forget(int descriptor);

}  // namespace qorv::ioThread
