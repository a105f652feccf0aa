// What refs, blame and the commit graph of a large repository cost beside the bare Git commands behind them.

#include "git/Command.h"
#include "git/branches/GitRef.h"
#include "git/history/CommitStream.h"
#include "git/history/LineAnnotations.h"
#include "git/history/Log.h"
#include "support/graph.h"
#include "support/history.h"
#include "support/repository.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

constexpr int lineCount = 100'000;

const Location& large() {
    static const Location made = test::largeHistory();
    return made;
}

// One long file, every line of which was changed by one of a hundred commits.
struct LongFile : test::Repository {
    LongFile() {
        for (int version = 0; version < 100; version++) {
            QByteArray text;
            // Version 0 changes the lines whose number ends in 00, and each later version adds
            // those ending in its own number: version 7 turns "307" into "307 changed" and keeps
            // all earlier changes. In the end each commit is the last to have touched 1,000 lines,
            // spread evenly, so blame finds a different commit on each neighbouring line.
            for (int line = 0; line < lineCount; line++)
                text += QByteArray::number(line) + (line % 100 <= version ? " changed\n" : "\n");
            commit("version", "file", text);
        }
    }
};

const Location& longFile() {
    // The repository is static like the place taken from it, so it lives as long as the reference
    // handed out is in use.
    static const LongFile repo;
    static const Location place = repo.location();
    return place;
}

// Read once, at most 100,000 commits, and kept for the benchmarks that work on commits already in
// memory.
const QList<Commit>& commits() {
    static const QList<Commit> all = Git::CommitStream({"--all", "--"}, Git::CommitStream::Kind::dense, large()).next(100'000);
    return all;
}

// `work` is copied into the benchmark, which runs after this function has returned. It must return
// a value, which DoNotOptimize keeps alive.
void measure(const std::string& name, const auto& work) {
    const auto run = [=](benchmark::State& state) {
        work();  // makes what it needs, and fills the caches of the disk
        for (auto _ : state) benchmark::DoNotOptimize(work());
    };
    benchmark::RegisterBenchmark(name.c_str(), run)->Unit(benchmark::kMillisecond)->UseRealTime();
}

// Takes the function and not its result, so a repository is made only when a benchmark that needs
// it runs, not while they are registered.
void compare(const std::string& name, const Location& (*repo)(), const QStringList& command, const auto& ours) {
    measure(name + "/git", [=] { return process::run(Git::localCommand(command, repo().path(), {})); });
    measure(name + "/ours", ours);
}

}  // namespace

int main(int argc, char** argv) {
    // %(*objectname) gives the object an annotated tag points to, and is empty for other refs.
    const QString refFormat = "--format=%(refname)%(objectname)%(*objectname)%(upstream)%(committerdate:unix)";
    compare("refs", large, {"for-each-ref", "--sort=-committerdate", refFormat, "refs/heads", "refs/remotes", "refs/tags"},
            [] { return Git::refs(large()); });
    compare("blame", longFile, {"blame", "--porcelain", "--", "file"},
            [] { return LineAnnotations(Git::blame("file", {}, longFile()), lineCount); });
    const QStringList wholeLog = QStringList("log") + Git::recordFormat() + QStringList{"--all", "--"};
    // The first, untimed call of the work has filled commits(). Our time is therefore that of
    // building the graph alone, whereas Git's is that of reading and printing the whole log.
    compare("graph of 100,000 commits", large, wholeLog, [] { return test::graphOf(commits()); });
    measure("search in the graph", [] { return GraphRow::filtered(commits(), 1200, "number 99", {}).commits.size(); });
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
