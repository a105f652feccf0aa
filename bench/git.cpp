// What our reading of a large repository costs beside the bare Git commands behind it. Run with
// --benchmark_repetitions to see how much the machine itself varies.

#include "git/Command.h"
#include "git/Files.h"
#include "git/history/Changes.h"
#include "git/history/CommitStream.h"
#include "git/history/Log.h"
#include "git/status/LineCounts.h"
#include "git/status/RepoStatus.h"
#include "support/history.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

// The history is made during the first call and kept in a static, so every later call returns the
// same place. Nothing is made while benchmarks are only being registered.
const Location& repo() {
    static const Location made = test::largeHistory();
    return made;
}

// The call of repo() before the loop keeps the making of the history out of the measured time. The
// commands of one question run one after another, so a round costs their sum.
void bare(benchmark::State& state, const QList<QStringList>& commands) {
    repo();
    for (auto _ : state)
        for (const QStringList& arguments : commands)
            benchmark::DoNotOptimize(process::run(Git::localCommand(arguments, repo().path(), {})));
}

template <class Question>
void ours(benchmark::State& state, const Question& question) {
    repo();
    for (auto _ : state) benchmark::DoNotOptimize(question());
}

const QStringList statusCommand = {"status", "--porcelain=v2", "--branch", "-z", "--untracked-files=all"};
const QStringList countCommand = {"diff", "--numstat", "-z", "-M", "HEAD", "--"};

// Both lambdas copy what they need, because they run only in RunSpecifiedBenchmarks, when the
// temporaries passed here are long gone. Real time is measured because Git works in a process of
// its own, which the CPU time of this thread would not show.
void add(const std::string& name, const QList<QStringList>& commands, const auto& question) {
    benchmark::RegisterBenchmark((name + "/git").c_str(), [=](auto& state) { bare(state, commands); })
        ->Unit(benchmark::kMillisecond)
        ->UseRealTime();
    benchmark::RegisterBenchmark((name + "/ours").c_str(), [=](auto& state) { ours(state, question); })
        ->Unit(benchmark::kMillisecond)
        ->UseRealTime();
}

}  // namespace

int main(int argc, char** argv) {
    add("status", {statusCommand}, [] { return Git::status({}, false, repo()); });
    // Counting needs a status to count for, which is read anew in each round. The time under
    // "/ours" is therefore that of a status and a count together.
    add("line counts", {countCommand}, [] {
        RepoStatus status = Git::status({}, false, repo());
        return Git::countLines(status, {}, repo());
    });
    // Status and first count are made before the loop. Each round hands the counts of that first
    // one back in, so only a count with known results is timed.
    benchmark::RegisterBenchmark("line counts that are known", [](auto& state) {
        RepoStatus status = Git::status({}, false, repo());
        const Git::KnownCounts known = Git::countLines(status, {}, repo());
        for (auto _ : state) benchmark::DoNotOptimize(Git::countLines(status, known, repo()));
    })->Unit(benchmark::kMillisecond)->UseRealTime();
    // Both sides stop at 400 commits: Git by --max-count, ours by the argument of next().
    add("log page",
        {QStringList("log") + Git::recordFormat() + QStringList{"--max-count=400", "--all", "--"}},
        [] { return Git::CommitStream({"--all", "--"}, Git::CommitStream::Kind::dense, repo()).next(400); });
    add("log with bodies",
        {QStringList("log") + Git::recordFormatWithBodies() + QStringList{"--max-count=20000", "--"}},
        [] { return Git::logWithBodies({}, 20'000, repo()); });
    add("file list",
        {{"ls-files", "-z", "--cached", "--others", "--exclude-standard"},
         {"diff", "--cached", "--name-only", "--diff-filter=D", "-M", "-z"}},
        [] { return Git::treePaths(repo()); });
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
