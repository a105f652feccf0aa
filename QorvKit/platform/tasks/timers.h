// Clocks and timers. Wall time is only shown or stored, never compared.

#pragma once

#include "platform/tasks/mainthread.h"

#include <chrono>

namespace qorv {

double seconds();                                  // one monotonic clock for everything that compares two moments; any thread
double awakeAndAsleep();                           // counts the computer's sleep as time passed: "fetched 10 minutes ago"

// Owns a running timer; destroying it stops it, also from within its own call. Timers run on while a menu, a drag or a modal
// panel is open. Main thread.
class [[nodiscard]] Timer {
   public:
    Timer() = default;
    Timer(Timer&&) = default;
    Timer& operator=(Timer other) noexcept {
        std::swap(clockwork, other.clockwork);
        return *this;
    }
    ~Timer();

    void stop();
    bool running() const;

   private:
    friend Timer after(std::chrono::milliseconds, std::function<void()>);
    friend Timer every(std::chrono::milliseconds, std::chrono::milliseconds, std::function<void()>);
    friend class FakeClock;
    struct Clockwork;
    explicit Timer(std::shared_ptr<Clockwork>);
    std::shared_ptr<Clockwork> clockwork;
};
Timer after(std::chrono::milliseconds delay, std::function<void()> fn);
// Frame tickers are precise, with a tolerance of 0, and exist only while something moves.
Timer every(std::chrono::milliseconds interval, std::chrono::milliseconds tolerance, std::function<void()> fn);

}  // namespace qorv
