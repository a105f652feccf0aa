// The panel of a project with 10,000 and 30,000 changed files: what a person does in it must end within a frame. What
// a worker makes meanwhile may come with a later one.

#include "model/ChangeList.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "platform/testing/fakes.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "store/ChangeTargets.h"
#include "support/application.h"
#include "ui/frame/ProjectPanel.h"
#include "view/probe.h"
#include "worked.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

constexpr QSizeF size(320, 800);

std::shared_ptr<Project> projectOf(const QString& name, int files) {
    auto project = std::make_shared<Project>(Location::folder("/no/" + name));
    RepoStatus status{.branch = "main"};
    for (int i = 0; i < files; i++) {
        // As 1000 is a multiple of 40, the two numbers together tell 1000 folders apart, 40 with
        // 25 parts each, and 10,000 files put ten into each part. File 1234 of "one" is
        // src/one34/part5/file1234.cpp.
        status.changes.append({.path = QString("src/%1%2/part%3/file%4.cpp").arg(name).arg(i % 40).arg(i % 1000 / 40).arg(i),
                               .kind = FileChange::Kind(i % 7 % 5),
                               .additions = i % 90,
                               .deletions = i % 13});
    }
    sortByPath(status.changes);                    // as Git's answer is
    // Copied after the sort, so both lists have the same order. Each change is in one half, every
    // third in the staged one: 3334 of 10,000.
    status.halves = status.changes;
    for (qsizetype i = 0; i < status.halves.size(); i++)
        status.halves[i].stage = i % 3 ? FileChange::Stage::unstaged : FileChange::Stage::staged;
    status.isSplit = true;
    project->following.show(status);
    test::waitFor([&] { return !project->changes.isBehind(); });
    project->hasLoaded.set(true);
    return project;
}

struct Panel {
    struct Shown : Component {
        Panel* panel;
        View body() { return ProjectPanel{.project = *panel->project}.provide(panel->store.get()); }
    };

    // Members are built in the order of their declaration: the fakes, the application and then the
    // store, as the comma has it, the project, and last the probe that shows them. Shown keeps a
    // pointer to this panel, so a Panel must stay where it was made.
    explicit Panel(int files = 10'000)
        : store((test::application(), AppStore::make())), project(projectOf("one", files)), probe(Shown{.panel = this}, size) {}

    void paint() { probe.host().render(&image, {}, {}, QWidget::DrawChildren); }

    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    Observed<std::shared_ptr<Project>> project;
    QImage image{size.toSize(), QImage::Format_RGB32};
    // Declared after the store and the project, so it is destroyed before them.
    view::Probe probe;
    QHash<QString, ChangeRow> rows;                // that were ticked
};

void scroll(benchmark::State& state) {
    Panel panel;
    const int rows = int(state.range(0));
    for (int way = -1, i = 0; auto _ : state) {
        // Turns round when the rows scrolled pass a multiple of 9,000, as the remainder is then
        // smaller than one step. With 2 rows that is first at i = 4500, with 33 at i = 273, where
        // 9009 leaves 9.
        if (++i * rows % 9'000 < rows) way = -way;
        panel.probe.wheel({100, 400}, way * rows * 24 / view::pointsOfNotch);
        panel.paint();
    }
}
BENCHMARK(scroll)->ArgName("rows")->Arg(2)->Arg(33)->Unit(benchmark::kMillisecond);

void moveSelection(benchmark::State& state) {
    Panel panel;
    // Refers into the status, which must not be replaced while the loop runs.
    const auto& changes = panel.project.peek()->status.peek().changes;
    for (int i = 0; auto _ : state) {
        // Steps of 40 through the sorted paths reach 250 different files out of 10,000 before the
        // first comes again.
        panel.project.peek()->selectedChangeID.set("f:" + changes[i++ * 40 % changes.size()].path);
        panel.probe.settle();
        panel.paint();
    }
}
BENCHMARK(moveSelection)->Unit(benchmark::kMillisecond);

// Takes turns with two actions, each followed until the list shows what it has done.
void take(benchmark::State& state, const std::function<void(Panel&, bool)>& action) {
    Panel panel(int(state.range(0)));
    const auto show = [&] {
        panel.probe.settle();
        panel.paint();
    };
    // isFirst turns before the action gets it, so the calls get true, false, true and so on.
    auto run = [&, isFirst = false]() mutable {
        action(panel, isFirst = !isFirst);
        show();
        const Project& project = *panel.project.peek();
        // The first three checks fail whatever they find, so that work the action has merely
        // scheduled can start before the lack of work counts as the end.
        test::waitFor([&, turns = 0]() mutable {
            return ++turns > 3 && !project.changes.isBehind() && !project.compared.isBehind() && backgroundCalls() == 0;
        });
        show();
    };
    // Both turns once, unmeasured: this leaves out what is done just the first time, such as the
    // search in toggle(), and the loop begins with the first turn again.
    run();
    run();
    MainThread thread;
    for (auto _ : state) {
        thread.begin();
        run();
        thread.end();
    }
    thread.tell(state);
}

void add(const char* name, const std::function<void(Panel&, bool)>& action) {
    // The benchmark runs after this call has returned, so it keeps its own copy of the action.
    benchmark::RegisterBenchmark(name, [action](benchmark::State& state) { take(state, action); })
        ->ArgName("files")->Arg(10'000)->Arg(30'000)->Unit(benchmark::kMillisecond)->UseRealTime();
}

void switchProject(benchmark::State& state) {
    Panel panel;
    auto other = projectOf("two", 10'000);
    for (auto _ : state) {
        auto shown = panel.project.peek();
        // exchange() hands out the waiting project and puts the shown one in its place, so the two
        // swap and neither is built again.
        panel.project.set(std::exchange(other, shown));
        panel.probe.settle();
        panel.paint();
    }
}
BENCHMARK(switchProject)->Unit(benchmark::kMillisecond);

void toggle(const QString& row, Panel& panel) {
    Project& project = *panel.project.peek();
    const auto& rows = project.changes.shown.peek().rows;
    // The search goes through the rows one by one, so it is done once for a panel and the copy
    // serves later calls. The row has to be in the list at that first call.
    if (!panel.rows.contains(row)) panel.rows.insert(row, *std::ranges::find(rows, row, &ChangeRow::id));
    toggleIncluded(*panel.store, *panel.rows.constFind(row), project);
}

void fold(const QString& row, bool isFolded, Panel& panel) {
    panel.project.peek()->changes.close(isFolded ? QSet<QString>{row} : QSet<QString>());
}

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    add("tick a file", [](Panel& panel, bool) { toggle("f:" + panel.project.peek()->status.peek().changes[5].path, panel); });
    add("tick all", [](Panel& panel, bool) { toggle("g:changes", panel); });
    add("tick a file, others unticked", [](Panel& panel, bool) {
        // With no ticks stored, the group is toggled first, within the same action. Later turns
        // toggle just the file, unless the ticks have become empty again.
        if (panel.project.peek()->ticks.choices().ticks.isEmpty()) toggle("g:changes", panel);
        toggle("f:" + panel.project.peek()->status.peek().changes[5].path, panel);
    });
    // The files with i % 40 == 0 lie in this folder: 250 of 10,000.
    add("fold a folder", [](Panel& panel, bool isFirst) { fold("d:changes:src/one0", isFirst, panel); });
    add("fold all", [](Panel& panel, bool isFirst) { fold("g:changes", isFirst, panel); });
    add("type a letter of the filter",
        [](Panel& panel, bool isFirst) { panel.project.peek()->changes.filter(isFirst ? "1" : "12"); });
    add("switch the staging area", [](Panel& panel, bool isFirst) {
        panel.project.peek()->changes.ask([&](auto& asked) { asked.usesStagingArea = isFirst; });
    });
    add("switch flat lists", [](Panel& panel, bool isFirst) { panel.store->settings.changes.flatList.set(isFirst); });
    add("compare revisions", [](Panel& panel, bool isFirst) {
        Project& project = *panel.project.peek();
        if (!project.comparison.peek()) project.comparison.set(Comparison{.target = "side", .title = "side", .base = "1234567"});
        // Without its first five entries the second list differs from the first, so each turn
        // brings a change to show.
        project.showCompared(isFirst ? project.allChanges() : project.allChanges().mid(5));
    });
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
