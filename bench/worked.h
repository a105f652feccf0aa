#pragma once

#include <QAbstractEventDispatcher>

#include <algorithm>
#include <ctime>
#include <utility>

namespace qorv {

// Of the calling thread, without the time that other programs took.
inline double workedSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// The longest time that the main thread has worked without a look at what the user does, which has to stay below 4 ms.
class LongestStretch {
   public:
    LongestStretch() {
        const auto* events = QAbstractEventDispatcher::instance();
        QObject::connect(events, &QAbstractEventDispatcher::aboutToBlock, &listener, [this] { look(); });
        QObject::connect(events, &QAbstractEventDispatcher::awake, &listener, [this] { look(); });
    }
    void begin() { woken = workedSeconds(); }      // what came before does not count
    void look() { longest = std::max(longest, workedSeconds() - std::exchange(woken, workedSeconds())); }
    double milliseconds() const { return longest * 1000; }

   private:
    QObject listener;
    double woken = workedSeconds(), longest = 0;
};

}  // namespace qorv
