/*
 * Makes one-shot and repeating timers out of QBasicTimer, and reads two system clocks as seconds.
 * `after` and `every` build a Clockwork and hand it to a Timer, which starts it at once and stops
 * it when destroyed. Qt delivers the tick to the Clockwork as an event, so the callback runs from
 * the event loop of the thread that started it.
 */
#include "platform/timers.h"

#include <QBasicTimer>
#include <QObject>
#include <QTimerEvent>

#include <ctime>

namespace qorv {

namespace {

double read(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
}

}  // namespace

double seconds() { return read(CLOCK_MONOTONIC); }
// Unlike CLOCK_MONOTONIC, this clock goes on while the machine is suspended.
double awakeAndAsleep() { return read(CLOCK_BOOTTIME); }

struct Timer::Clockwork : QObject, std::enable_shared_from_this<Clockwork> {
    Clockwork(std::chrono::milliseconds interval, Qt::TimerType type, bool repeats, std::function<void()> fn)
        : interval(interval), type(type), repeats(repeats), fn(std::move(fn)) {}

    void start() { timer.start(int(interval.count()), type, this); }
    void timerEvent(QTimerEvent*) override {
        auto kept = shared_from_this();            // `fn` may destroy the handle
        // Stopped before `fn`, so that a restart from inside it lasts.
        if (!repeats) timer.stop();
        fn();
    }

    const std::chrono::milliseconds interval;
    const Qt::TimerType type;
    const bool repeats;
    const std::function<void()> fn;
    QBasicTimer timer;
};

Timer after(std::chrono::milliseconds delay, std::function<void()> fn) {
    return Timer(std::make_shared<Timer::Clockwork>(delay, Qt::PreciseTimer, false, std::move(fn)));
}

Timer every(std::chrono::milliseconds interval, std::chrono::milliseconds tolerance, std::function<void()> fn) {
    // Only whether the tolerance is above zero counts: 1 ms and 500 ms both give the coarse timer.
    auto type = tolerance.count() > 0 ? Qt::CoarseTimer : Qt::PreciseTimer;
    return Timer(std::make_shared<Timer::Clockwork>(interval, type, true, std::move(fn)));
}

Timer::Timer(std::shared_ptr<Clockwork> started) : clockwork(std::move(started)) { clockwork->start(); }

Timer::~Timer() { stop(); }

void Timer::restart() {
    // QBasicTimer ends a run in progress first, so the full interval begins again; a one-shot that
    // has fired runs once more.
    if (clockwork) clockwork->start();
}

void Timer::stop() {
    if (clockwork) clockwork->timer.stop();
}

bool Timer::running() const { return clockwork && clockwork->timer.isActive(); }

}  // namespace qorv
