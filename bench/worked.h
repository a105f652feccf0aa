#pragma once

#include <QAbstractEventDispatcher>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

namespace qorv {

// Of the calling thread, without the time that other programs took.
inline double workedSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// What the main thread does in the rounds of a benchmark: in all, and the longest time without a look at
// what the user does, which has to stay below 4 ms.
class MainThread {
   public:
    MainThread() {
        const auto* events = QAbstractEventDispatcher::instance();
        QObject::connect(events, &QAbstractEventDispatcher::aboutToBlock, &listener, [this] { look(); });
        QObject::connect(events, &QAbstractEventDispatcher::awake, &listener, [this] { look(); });
    }
    void begin() {                                 // what came before does not count
        began = woken = workedSeconds();
        isMeasured = true;
    }
    void end() {
        look();
        worked += woken - began;
        isMeasured = false;
    }
    double longestMilliseconds() const { return longest * 1000; }
    void tell(benchmark::State& state) const {
        state.counters["main thread ms"] = benchmark::Counter(worked * 1000, benchmark::Counter::kAvgIterations);
        state.counters["longest ms"] = longestMilliseconds();
    }

   private:
    void look() {
        const double now = workedSeconds();
        if (isMeasured) longest = std::max(longest, now - woken);
        woken = now;
    }

    QObject listener;
    double began = 0, woken = 0, worked = 0, longest = 0;
    bool isMeasured = false;
};

}  // namespace qorv
