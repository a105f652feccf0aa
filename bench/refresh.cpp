// What a refresh costs where 30,000 files have changed, beside `git status`: until the list is shown, and on the main thread: in
// all, and the longest time without a look at what the user does, which has to stay below 4 ms.

#include "git/Command.h"
#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "support/application.h"
#include "support/repository.h"
#include "ui/frame/ProjectPanel.h"
#include "view/probe.h"
#include "worked.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

constexpr int changedFiles = 30'000;

struct ManyChanges : test::Repository {
    ManyChanges() {
        const auto writeAll = [this](const QByteArray& text) {
            for (int i = 0; i < changedFiles; i++) write(QString("src/folder%1/file%2.txt").arg(i / 100).arg(i), text + QByteArray::number(i) + '\n');
        };
        writeAll("old ");
        commit("Begin");
        writeAll("new ");
    }
};

const test::Repository& repo() {
    static const ManyChanges made;
    return made;
}

void status(benchmark::State& state) {
    const QStringList arguments = {"status", "--porcelain=v2", "--branch", "-z", "--untracked-files=all"};
    const process::Spawn command = Git::localCommand(arguments, repo().path(), {});
    for (auto _ : state) benchmark::DoNotOptimize(process::run(command));
}
BENCHMARK(status)->Unit(benchmark::kMillisecond)->UseRealTime();

void refresh(benchmark::State& state, bool changes) {
    FakesScope fakes;
    test::application();
    const auto store = AppStore::make();
    const auto project = std::make_shared<Project>(repo().location());
    store->projects.modify([&](auto& all) { all.append(project); });
    store->selectedProjectID.set(project->id);
    view::Probe probe(View(ProjectPanel{.project = project}).provide(store.get()), {320, 800});
    QImage image(320, 800, QImage::Format_RGB32);
    const auto run = [&] {
        project->refresh();
        test::waitFor([&] { return !project->isRefreshing.peek(); });
        probe.settle();
        probe.host().render(&image, {}, {}, QWidget::DrawChildren);
    };
    run();
    test::waitFor([] { return backgroundCalls() == 0; });
    double worked = 0;
    LongestStretch stretch;
    for (int i = 0; auto _ : state) {
        if (changes) repo().write("src/one more.txt", QByteArray(size_t(++i % 50), '\n'));
        stretch.begin();
        const double begin = workedSeconds();
        run();
        stretch.look();
        worked += workedSeconds() - begin;
    }
    state.counters["main thread ms"] = benchmark::Counter(worked * 1000, benchmark::Counter::kAvgIterations);
    state.counters["longest ms"] = stretch.milliseconds();
}
BENCHMARK_CAPTURE(refresh, nothingNew, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(refresh, oneFileMore, true)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
