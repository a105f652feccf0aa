// What it costs to run a child, beside the bare system call.

#include "platform/processes/process.h"

#include <benchmark/benchmark.h>

#include <spawn.h>
#include <sys/wait.h>

using namespace qorv;

namespace {

void bareSpawn(benchmark::State& state) {
    // This is what the child sees as its own name; the file to start is given apart from it. The
    // array is writable because the argument list takes pointers to non-const char.
    char name[] = "true";
    char* arguments[] = {name, nullptr};
    for (auto _ : state) {
        pid_t child;
        posix_spawn(&child, "/bin/true", nullptr, nullptr, arguments, environ);
        // Reaps the child, so that none is left behind as a zombie in the next round.
        waitpid(child, nullptr, 0);
    }
}
void run(benchmark::State& state) {
    // Fetched once, so its cost is not counted.
    Environment environment = processEnvironment();
    for (auto _ : state) process::run({.program = "/bin/true", .environment = environment});
}
// Ten megabytes through a pipe.
void read(benchmark::State& state) {
    for (auto _ : state) process::run({.program = "/usr/bin/head", .args = {"-c", "10000000", "/dev/zero"}});
    // Has to agree with the number given to head, or the reported rate is wrong.
    state.SetBytesProcessed(state.iterations() * 10'000'000);
}
}  // namespace

BENCHMARK(bareSpawn)->UseRealTime();
BENCHMARK(run)->UseRealTime();
BENCHMARK(read)->UseRealTime();

BENCHMARK_MAIN();
