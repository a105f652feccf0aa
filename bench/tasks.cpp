// What it costs a task to have something done by a worker, beside two threads that only take turns.

#include "platform/tasks/tasks.h"
#include "support/application.h"

#include <benchmark/benchmark.h>

#include <condition_variable>
#include <mutex>
#include <thread>

namespace qorv {
namespace {

// Measures a round trip to another thread and back in two ways: a turn handed over under one
// mutex, and a task that awaits an empty function in the background. Both use the wall clock,
// since much of a round trip is waiting.
void roundTripOfThreads(benchmark::State& state) {
    std::mutex mutex;
    std::condition_variable changed;
    enum { Here, There, Over } turn = Here;
    std::thread other([&] {
        std::unique_lock lock(mutex);
        while (turn != Over) {
            changed.wait(lock, [&] { return turn != Here; });
            if (turn == There) turn = Here;
            changed.notify_one();
        }
    });
    std::unique_lock lock(mutex);
    for (auto _ : state) {
        turn = There;
        changed.notify_one();
        changed.wait(lock, [&] { return turn == Here; });
    }
    // Set while the lock is held, so the other thread cannot miss it. The lock has to go before
    // `join`, or the other could not wake up and end.
    turn = Over;
    changed.notify_one();
    lock.unlock();
    other.join();
}
BENCHMARK(roundTripOfThreads)->UseRealTime();

void roundTripOfATask(benchmark::State& state) {
    test::application();
    // The benchmark loop runs inside the task, which holds a reference to `state`; the wait below
    // keeps this function from returning first.
    Job job = spawn([&]() -> Task<> {
        for (auto _ : state) co_await background([] {});
    });
    test::waitFor([&] { return !job.running(); }, std::chrono::minutes(1));
}
BENCHMARK(roundTripOfATask)->UseRealTime();

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
