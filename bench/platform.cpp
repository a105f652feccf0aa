// What the ways to a worker and to a child process cost beside the bare calls of the system that they cannot do without.

#include "platform/process.h"
#include "platform/tasks.h"
#include "support/application.h"

#include <benchmark/benchmark.h>

#include <condition_variable>
#include <mutex>
#include <thread>

#include <spawn.h>
#include <sys/wait.h>

namespace qorv {
namespace {

// ---- There and back: a call on another thread, and its result here.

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
    turn = Over;
    changed.notify_one();
    lock.unlock();
    other.join();
}
BENCHMARK(roundTripOfThreads)->UseRealTime();

void roundTripOfATask(benchmark::State& state) {
    test::application();
    Job job = spawn([&]() -> Task<> {
        for (auto _ : state) co_await background([] {});
    });
    test::waitFor([&] { return !job.running(); }, std::chrono::minutes(1));
}
BENCHMARK(roundTripOfATask)->UseRealTime();

// ---- A child process, started and reaped.

void bareSpawn(benchmark::State& state) {
    char name[] = "/bin/true";
    char* arguments[] = {name, nullptr};
    for (auto _ : state) {
        pid_t child;
        if (posix_spawn(&child, name, nullptr, nullptr, arguments, environ) != 0) return state.SkipWithError("cannot spawn");
        waitpid(child, nullptr, 0);
    }
}
BENCHMARK(bareSpawn)->UseRealTime();

void processRun(benchmark::State& state) {
    const process::Spawn command{.program = "/bin/true", .environment = processEnvironment()};
    for (auto _ : state) benchmark::DoNotOptimize(process::run(command));
}
BENCHMARK(processRun)->UseRealTime();

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
