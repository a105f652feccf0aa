// What somebody waits for in the log of a fresh clone, beside the bare Git commands behind it; and its frames, which have to stay
// below 4 ms: scrolled, with the selection moved at its end, and when the next page arrives there.
//
//     bench-log --commits=1000000 --straight         XDG_CACHE_HOME tells where such a history is made and kept

#include "git/Command.h"
#include "git/history/Log.h"
#include "model/CommitLog.h"
#include "model/Project.h"
#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "support/application.h"
#include "support/history.h"
#include "ui/log/LogPanel.h"
#include "view/probe.h"
#include "worked.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

constexpr QSizeF panelSize(460, 1100);

// Set from the command line in main. They must have their final values before the first call of
// repo(), which makes its history from them once; later changes would have no effect on it.
int commits = 100'000;
bool isStraight = false;

const Location& repo() {
    static const Location made = test::freshHistory(commits, isStraight);
    return made;
}

// The log panel of one project, drawn into an image. The constructor settles, so a benchmark
// begins with no reading under way and one frame painted.
struct Log {
    Log() {
        test::application();
        qorv::fakes().animation = false;
        store = AppStore::make();
        project = std::make_shared<Project>(repo());
        probe = std::make_unique<view::Probe>(View(LogPanel{.project = project}).provide(store.get()), panelSize);
        settle();
    }
    CommitLog& log() const { return project->log; }
    // Returns as soon as enough rows are there, even if Git is still reading, or when reading has
    // ended with fewer. Without an argument only the end of reading counts.
    void wait(int rows = INT_MAX) const {
        test::waitFor([=, this] { return !log().isLoading.peek() || log().commits.peek().size() >= rows; });
    }
    // Also waits for background calls, which wait() does not, so that nothing from the preparation
    // runs into the measured part.
    void settle() {
        test::waitFor([this] { return !log().isLoading.peek() && backgroundCalls() == 0; });
        paint();
    }
    void paint() {
        probe->settle();
        probe->host().render(&image, {}, {}, QWidget::DrawChildren);
    }
    // Reads page by page until there are enough rows or no more history. It may stop short with a
    // small history, or go beyond `count` by part of a page.
    void readTo(int count) {
        while (log().hasMore.peek() && log().commits.peek().size() < count) {
            log().more();
            wait();
        }
    }

    // Destroyed in reverse: the probe goes before the project and the store that its view uses,
    // and the fakes go last.
    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    std::shared_ptr<Project> project;
    std::unique_ptr<view::Probe> probe;
    QImage image{panelSize.toSize(), QImage::Format_RGB32};
};

// ---------------------------------------------------------------------------------------------------- Beside Git

void git(benchmark::State& state, const QStringList& arguments) {
    // Built before the loop, so that only running the command is timed.
    const process::Spawn command = Git::localCommand(QStringList("log") + Git::recordFormat() + arguments, repo().path(), {});
    for (auto _ : state) benchmark::DoNotOptimize(process::run(command));
}

// Measures from the query until its first 200 rows are painted, which fits the --max-count=200 on
// Git's side. A query with fewer hits waits until the whole history has been searched.
void show(benchmark::State& state, const LogQuery& query) {
    Log log;
    for (auto _ : state) {
        log.log().clear();
        log.log().show(query);
        log.wait(200);
        log.paint();
    }
}

// Reads the first page and then as many as it takes for 10,200 rows, with nothing painted, so this
// is the cost of reading alone.
void scrollDown(benchmark::State& state) {
    Log log;
    for (auto _ : state) {
        log.log().clear();
        log.log().refresh();
        log.wait();
        log.readTo(10'200);
    }
}

void compare(const std::string& name, const QStringList& command, const auto& ours) {
    benchmark::RegisterBenchmark((name + "/git").c_str(), [=](auto& state) { git(state, command); })
        ->Unit(benchmark::kMillisecond)->UseRealTime();
    benchmark::RegisterBenchmark((name + "/ours").c_str(), ours)->Unit(benchmark::kMillisecond)->UseRealTime();
}

// ---------------------------------------------------------------------------------------------------- Frames

void eachFrame(benchmark::State& state, Log& log, const std::function<void(int)>& act) {
    // One frame is the act and the painting after it. What MainThread gathered is reported once,
    // after the loop.
    MainThread thread;
    for (int i = 0; auto _ : state) {
        thread.begin();
        act(i++);
        log.paint();
        thread.end();
    }
    thread.tell(state);
}

void scrollLog(benchmark::State& state) {
    Log log;
    // Half of the history is loaded beforehand. With the default of 100,000 commits that is 50,000
    // rows, more than the 20,000 that 1,000 rounds of 20 rows pass over, so the scrolling stays
    // within them.
    log.readTo(commits / 2);
    // A row counts as 44 points: 20 rows make 880, which are then divided into notches.
    const double notches = double(state.range(0)) * 44 / view::pointsOfNotch;
    eachFrame(state, log, [&](int) { log.probe->wheel({200, 300}, -notches); });
}
BENCHMARK(scrollLog)->ArgName("rows")->Arg(1)->Arg(20)->Unit(benchmark::kMillisecond)->Iterations(1000);

void selectAtTheEnd(benchmark::State& state) {
    Log log;
    log.readTo(commits / 2);
    const LogRows& all = log.log().commits.peek();
    // Walks up from the last row over ten rows and starts again: with 50,000 rows the indexes are
    // 49,999 down to 49,990. At least ten rows must be loaded.
    eachFrame(state, log, [&](int i) { log.log().selected.set(all[all.size() - 1 - i % 10].hash); });
}
BENCHMARK(selectAtTheEnd)->Unit(benchmark::kMillisecond)->Iterations(200);

void appendPage(benchmark::State& state) {
    Log log;
    log.readTo(commits / 2);
    // Far more than the list is long, so the view ends up at its last row, where the new pages
    // arrive.
    log.probe->wheel({200, 300}, -1e6);
    log.paint();
    // Reading the page and waiting for it belong to the measured round, along with the frame that
    // shows it.
    eachFrame(state, log, [&](int) {
        log.log().more();
        log.wait();
    });
}
BENCHMARK(appendPage)->Unit(benchmark::kMillisecond)->Iterations(100);

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    compare("first page", {"--max-count=200", "--"}, [](auto& state) { show(state, {}); });
    compare("10,000 rows more", {"--max-count=10200", "--"}, scrollDown);
    compare("200 hits", {"-i", "--fixed-strings", "--grep=number 99", "--max-count=200", "--"},
            [](auto& state) { show(state, {.text = "number 99"}); });
    compare("no hit", {"-i", "--fixed-strings", "--grep=nowhere", "--"}, [](auto& state) { show(state, {.text = "nowhere"}); });
    // Takes its own flags out of argv and lowers argc, so the loop below sees only what is left.
    // That loop has to come before the benchmarks run, as the first of them makes the history.
    benchmark::Initialize(&argc, argv);
    for (const QString argument : std::span(argv, argc).subspan(1)) {
        // Everything behind the first "=" is the number. Text that is not a number gives 0.
        if (argument.startsWith("--commits=")) commits = argument.section('=', 1).toInt();
        if (argument == "--straight") isStraight = true;
    }
    benchmark::RunSpecifiedBenchmarks();
}
