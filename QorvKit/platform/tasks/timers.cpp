/*
 * Reads the clocks and runs timers, either on Qt's timers and the system's clocks or, while a
 * FakeClock lives, on a time that moves only by `advance`. A Timer handle owns a Clockwork, and
 * destroying the handle stops it, which also takes its raw pointer out of `onFakeClock`.
 */
#include "platform/tasks/timers.h"

#include "platform/testing/fakes.h"

#include <QBasicTimer>
#include <QObject>
#include <QTimerEvent>

#include <algorithm>
#include <atomic>
#include <ctime>
#include <vector>

namespace qorv {

namespace {

double read(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
}

std::atomic<double> fakeSeconds = -1;              // what a FakeClock shows; without one -1
std::atomic<double> fakeSleep = 0;
std::atomic<double> ahead = 0;                     // after the last FakeClock, since time never goes back

}  // namespace

double seconds() {
    double fake = fakeSeconds;
    return fake < 0 ? read(CLOCK_MONOTONIC) + ahead : fake;
}

double awakeAndAsleep() {
    double fake = fakeSeconds;
    // `fakeSleep` counts only here, so a fake sleep makes no timer due.
    return fake < 0 ? read(CLOCK_BOOTTIME) + ahead : fake + fakeSleep;
}

struct Timer::Clockwork : QObject, std::enable_shared_from_this<Clockwork> {
    Clockwork(std::chrono::milliseconds interval, Qt::TimerType type, bool repeats, std::function<void()> fn)
        : interval(interval), type(type), repeats(repeats), fn(std::move(fn)) {}

    void start() {
        stop();
        if (fakeSeconds >= 0 && interval.count() > 0) {                  // those of no time only wait for the event loop
            due = seconds() + std::chrono::duration<double>(interval).count();
            onFakeClock.push_back(this);
        } else {
            timer.start(int(interval.count()), type, this);
        }
    }
    void stop() {
        timer.stop();
        due = 0;
        std::erase(onFakeClock, this);
    }
    bool running() const { return timer.isActive() || due > 0; }

    void fire() {
        auto kept = shared_from_this();            // `fn` may destroy the handle
        if (!repeats) stop();
        fn();
    }
    void timerEvent(QTimerEvent*) override { fire(); }

    const std::chrono::milliseconds interval;
    const Qt::TimerType type;
    const bool repeats;
    const std::function<void()> fn;
    QBasicTimer timer;

    double due = 0;                                // on the fake clock
    static inline std::vector<Clockwork*> onFakeClock;
};

Timer after(std::chrono::milliseconds delay, std::function<void()> fn) {
    return Timer(std::make_shared<Timer::Clockwork>(delay, Qt::PreciseTimer, false, std::move(fn)));
}

Timer every(std::chrono::milliseconds interval, std::chrono::milliseconds tolerance, std::function<void()> fn) {
    // Only whether there is a tolerance counts, not how long it is.
    auto type = tolerance.count() > 0 ? Qt::CoarseTimer : Qt::PreciseTimer;
    return Timer(std::make_shared<Timer::Clockwork>(interval, type, true, std::move(fn)));
}

Timer::Timer(std::shared_ptr<Clockwork> started) : clockwork(std::move(started)) { clockwork->start(); }

Timer::~Timer() { stop(); }

void Timer::stop() {
    if (clockwork) clockwork->stop();
}

bool Timer::running() const { return clockwork && clockwork->running(); }

FakeClock::FakeClock() { fakeSeconds = seconds(); }

FakeClock::~FakeClock() {
    // With 130 on the fake clock and 100 on the real one, `ahead` becomes 30 and `seconds` goes on
    // from 130. A larger earlier value is kept.
    ahead = std::max<double>(ahead, fakeSeconds - read(CLOCK_MONOTONIC));
    fakeSeconds = -1;
    fakeSleep = 0;
    // The list is emptied first because `start` erases from it. With the fake time gone, each
    // timer begins its full interval anew on Qt's timers.
    for (auto* timer : std::exchange(Timer::Clockwork::onFakeClock, {})) timer->start();
}

void FakeClock::advance(std::chrono::milliseconds time) {
    double end = seconds() + std::chrono::duration<double>(time).count();
    auto& timers = Timer::Clockwork::onFakeClock;
    for (;;) {
        // Looked up anew each round, as a call may start or stop timers. From 10.0 with 250 ms, a
        // repeating timer of 100 ms fires at 10.1 and 10.2; 10.3 lies past the end.
        auto next = std::ranges::min_element(timers, {}, &Timer::Clockwork::due);
        if (next == timers.end() || (*next)->due > end) break;
        auto* timer = *next;
        fakeSeconds = timer->due;
        // Before the call, so that `fn` can still stop it for good.
        if (timer->repeats) timer->start();
        timer->fire();
    }
    fakeSeconds = end;
}

void FakeClock::sleep(std::chrono::milliseconds time) {
    fakeSleep = fakeSleep + std::chrono::duration<double>(time).count();
}

}  // namespace qorv
