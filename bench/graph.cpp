// The commit graph of a long history beside the bare `git log`; its frames, and the list of 20,000
// branches and tags, which have to stay below 4 ms.

#include "git/Command.h"
#include "git/history/Log.h"
#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphPopup.h"
#include "store/graph/LinkedSearch.h"
#include "support/application.h"
#include "support/history.h"
#include "ui/graph/GraphLayer.h"
#include "view/probe.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

constexpr QSizeF windowSize(1400, 900);

// Made on the first call and then shared, so whichever benchmark runs first pays for it, before
// its own loop begins.
const Location& repo() {
    static const Location made = test::freshHistory();
    return made;
}

// A store with one selected project and the open graph, drawn into an image instead of a window.
// The constructor returns only when the first page is read, no background call is left and one
// frame is painted, so a benchmark starts from a quiet state.
struct Graph {
    Graph() {
        test::application();
        qorv::fakes().animation = false;
        store = AppStore::make();
        auto project = std::make_shared<Project>(repo());
        store->projects.modify([&](auto& all) { all.append(project); });
        store->selectedProjectID.set(project->id);
        // The popup opens before there is a probe, which is why open() has to check for one before
        // it paints.
        open();
        probe = std::make_unique<view::Probe>(View(GraphLayer{}).provide(store.get()), windowSize);
        test::waitFor([] { return backgroundCalls() == 0; });
        paint();
    }
    // Valid only once GraphPopup::show has been called, since it dereferences the graph model of
    // the store.
    CommitLog& log() const { return *store->gitGraph->log.peek(); }
    void open() {
        GraphPopup::show(*store, *store->selectedProject(), {});
        if (probe) paint();                        // the card without commits, while Git begins to read
        test::waitFor([this] { return !log().isLoading.peek(); });
    }
    // Settling comes first, so that the frame includes what changed since the last one. Its cost
    // is part of every measured frame.
    void paint() {
        probe->settle();
        probe->host().render(&image, {}, {}, QWidget::DrawChildren);
    }

    // The order matters. The fakes exist before the constructor body changes them, and as members
    // are destroyed in reverse, the probe goes before the store, to which it was given a bare
    // pointer.
    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    std::unique_ptr<view::Probe> probe;
    QImage image{windowSize.toSize(), QImage::Format_RGB32};
};

// The command is put together once, before the loop, so only running it is timed.
void firstPageByGit(benchmark::State& state) {
    const QStringList page = QStringList("log") + Git::recordFormat() + QStringList{"--max-count=400", "--all", "--"};
    const process::Spawn command = Git::localCommand(page, repo().path(), {});
    for (auto _ : state) benchmark::DoNotOptimize(process::run(command));
}
BENCHMARK(firstPageByGit)->Name("first page of the graph/git")->Unit(benchmark::kMillisecond)->UseRealTime();

// Closing the popup, waiting for background calls and painting the empty window happen while the
// timer is paused, so nothing left over from one round falls into the next. The timed part is
// open(), with its frame of the empty card, and the frame that shows the commits.
void firstPage(benchmark::State& state) {
    Graph graph;
    for (auto _ : state) {
        state.PauseTiming();
        graph.store->closePopup(false);
        test::waitFor([] { return backgroundCalls() == 0; });
        graph.paint();
        state.ResumeTiming();
        graph.open();
        graph.paint();
    }
}
BENCHMARK(firstPage)->Name("first page of the graph/ours")->Unit(benchmark::kMillisecond)->UseRealTime();

void scrollGraph(benchmark::State& state) {
    Graph graph;
    for (int i = 0; auto _ : state) {
        // The sign turns every ten rounds: i from 1 to 9 gives -20, 10 to 19 gives +20, 20 to 29
        // gives -20 again. The graph thus swings around one stretch and does not run into an end.
        // A step is 20 * 26 = 520 points, divided into notches.
        graph.probe->wheel({700, 500}, (++i / 10 % 2 ? 20 : -20) * 26 / view::pointsOfNotch);
        graph.paint();
    }
}
BENCHMARK(scrollGraph)->Unit(benchmark::kMillisecond);

// On a worker, while somebody types.
void findMatches(benchmark::State& state) {
    // The commits with their bodies are read before the loop, at most mostSearched of them, so
    // that only the search is timed.
    const QList<Commit> commits = Git::logWithBodies({"--all"}, mostSearched, repo());
    for (auto _ : state) benchmark::DoNotOptimize(linkedRows(commits, "number 99", {}));
}
BENCHMARK(findMatches)->Unit(benchmark::kMillisecond);

// Odd numbers become tags and even ones local branches, 10,000 of each. As only even numbers reach
// i % 40, there are 20 teams with 500 branches each: 82 gives refs/heads/team2/topic-82, and 83
// gives refs/tags/v83.
QList<GitRef> manyRefs() {
    QList<GitRef> refs;
    for (int i = 0; i < 20'000; i++) {
        const QString name = i % 2 ? QString("refs/tags/v%1").arg(i) : QString("refs/heads/team%1/topic-%2").arg(i % 40).arg(i);
        refs.append({.name = name, .shortName = shortRefName(name), .kind = i % 2 ? GitRef::Kind::tag : GitRef::Kind::local});
    }
    return refs;
}

void listBranches(benchmark::State& state, BranchListState list) {
    // Sorting happens once, outside the measured loop. Each round only makes the rows.
    const SortedRefs refs(manyRefs());
    for (auto _ : state) benchmark::DoNotOptimize(branchRows(refs, {}, list));
}
BENCHMARK_CAPTURE(listBranches, closed, BranchListState())->Unit(benchmark::kMillisecond);
// An explicitly empty set leaves no section closed, whereas the benchmark above keeps the default
// of BranchListState.
BENCHMARK_CAPTURE(listBranches, withAllTags, BranchListState{.closedSections = {}})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(listBranches, filtered, BranchListState{.filter = "12"})->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
