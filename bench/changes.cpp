// The panel of a project with 10,000 changed files: what a person does in it must end within a frame.

#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "support/application.h"
#include "ui/frame/ProjectPanel.h"
#include "view/probe.h"
#include "worked.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

constexpr int files = 10'000;
constexpr QSizeF size(320, 800);

std::shared_ptr<Project> projectOf(const QString& name) {
    auto project = std::make_shared<Project>(Location::folder("/no/" + name));
    RepoStatus status{.branch = "main"};
    for (int i = 0; i < files; i++) {
        status.changes.append({.path = QString("src/%1%2/part%3/file%4.cpp").arg(name).arg(i % 40).arg(i % 1000 / 40).arg(i),
                               .kind = FileChange::Kind(i % 7 % 5),
                               .additions = i % 90,
                               .deletions = i % 13});
    }
    sortByPath(status.changes);                    // as Git's answer is
    project->status.set(status);
    project->hasLoaded.set(true);
    return project;
}

struct Panel {
    struct Shown : Component {
        Panel* panel;
        View body() { return ProjectPanel{.project = *panel->project}.provide(panel->store.get()); }
    };

    Panel() : store((test::application(), AppStore::make())), project(projectOf("one")), probe(Shown{.panel = this}, size) {}

    void paint() { probe.host().render(&image, {}, {}, QWidget::DrawChildren); }

    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    Observed<std::shared_ptr<Project>> project;
    QImage image{size.toSize(), QImage::Format_RGB32};
    view::Probe probe;
};

void scroll(benchmark::State& state) {
    Panel panel;
    const int rows = int(state.range(0));
    for (int way = -1, i = 0; auto _ : state) {
        if (++i * rows % 9'000 < rows) way = -way;
        panel.probe.wheel({100, 400}, way * rows * 24 / view::pointsOfNotch);
        panel.paint();
    }
}
BENCHMARK(scroll)->ArgName("rows")->Arg(2)->Arg(33)->Unit(benchmark::kMillisecond);

void moveSelection(benchmark::State& state) {
    Panel panel;
    const auto& changes = panel.project.peek()->status.peek().changes;
    for (int i = 0; auto _ : state) {
        panel.project.peek()->selectedChangeID.set("f:" + changes[i++ * 40 % files].path);
        panel.probe.settle();
        panel.paint();
    }
}
BENCHMARK(moveSelection)->Unit(benchmark::kMillisecond);

void tick(benchmark::State& state) {
    Panel panel;
    auto& project = *panel.project.peek();
    const QList<FileChange> one{project.status.peek().changes.first()};
    for (bool on = false; auto _ : state) {
        project.setIncluded(std::exchange(on, !on), one);
        panel.probe.settle();
        panel.paint();
    }
}
BENCHMARK(tick)->Unit(benchmark::kMillisecond);

void switchProject(benchmark::State& state) {
    Panel panel;
    auto other = projectOf("two");
    for (auto _ : state) {
        auto shown = panel.project.peek();
        panel.project.set(std::exchange(other, shown));
        panel.probe.settle();
        panel.paint();
    }
}
BENCHMARK(switchProject)->Unit(benchmark::kMillisecond);

// The rows are made on a worker: beside the time until they are there, that of the main thread counts.
void typeFilter(benchmark::State& state) {
    Panel panel;
    auto& project = *panel.project.peek();
    double worked = 0;
    for (int i = 0; auto _ : state) {
        const double begin = workedSeconds();
        project.filter.set(QString::number(i++ % 10));
        panel.probe.settle();
        panel.paint();
        test::waitFor([&] { return project.listedFilter.peek() == project.filter.peek(); });
        panel.probe.settle();
        panel.paint();
        worked += workedSeconds() - begin;
    }
    state.counters["main thread ms"] = benchmark::Counter(worked * 1000, benchmark::Counter::kAvgIterations);
}
BENCHMARK(typeFilter)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
