// Frames of the log with 50,000 commits in a panel of a large window, which have to stay below 4 ms: scrolled, with the selection
// moved at its end, and when the next page arrives there.

#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "support/application.h"
#include "ui/log/LogPanel.h"
#include "view/probe.h"

#include <benchmark/benchmark.h>

#include <ctime>

namespace qorv {
namespace {

constexpr int commitCount = 50'000;
constexpr QSizeF panelSize(460, 1100);

QString hashOf(int i) { return QString::number(i).rightJustified(40, '0'); }

// Every tenth is a merge, and one in fifty has a branch and a tag.
Commit commitNumber(int i) {
    Commit commit{.hash = hashOf(i), .parents = {hashOf(i + 1)}};
    if (i % 10 == 0) commit.parents << hashOf(i + 7);
    commit.author = "Author " + QString::number(i % 40);
    commit.email = commit.author + "@example.org";
    commit.date = QDateTime::fromSecsSinceEpoch(1'700'000'000 - i * 600LL);
    commit.subject = "Change number " + QString::number(i) + " of the many that a large repository has";
    if (i % 50 == 0) commit.refs = {"refs/heads/topic-" + QString::number(i), "tag: refs/tags/v" + QString::number(i)};
    return commit;
}

struct Log {
    Log() {
        test::application();
        qorv::fakes().animation = false;
        store = AppStore::make();
        project = std::make_shared<Project>(Location::folder("/gone"));
        project->hasMoreCommits.set(false);
        project->commitFiles.set({{.path = "one"}});
        project->commits.modify([](auto& all) {
            for (int i = 0; i < commitCount; i++) all.append(commitNumber(i));
        });
        project->selectedCommitID.set(hashOf(0));
        probe = std::make_unique<view::Probe>(View(LogPanel{.project = project}).provide(store.get()), panelSize);
        test::waitFor([] { return backgroundCalls() == 0; });
        paint();
    }
    void paint() {
        probe->settle();
        probe->host().render(&image, {}, {}, QWidget::DrawChildren);
    }

    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    std::shared_ptr<Project> project;
    std::unique_ptr<view::Probe> probe;
    QImage image{panelSize.toSize(), QImage::Format_RGB32};
};

double workedSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// Also tells the slowest of all frames, since that is the one that is seen; without the time that other programs took.
void eachFrame(benchmark::State& state, Log& log, const std::function<void(int)>& act) {
    double slowest = 0;
    for (int i = 0; auto _ : state) {
        const double begin = workedSeconds();
        act(i++);
        log.paint();
        slowest = std::max(slowest, workedSeconds() - begin);
    }
    state.counters["slowest ms"] = slowest * 1000;
}

void scrollLog(benchmark::State& state) {
    Log log;
    const double notches = double(state.range(0)) * 44 / view::pointsOfNotch;
    eachFrame(state, log, [&](int) { log.probe->wheel({200, 300}, -notches); });
}
BENCHMARK(scrollLog)->ArgName("rows")->Arg(1)->Arg(20)->Unit(benchmark::kMillisecond)->Iterations(1000);

void selectAtTheEnd(benchmark::State& state) {
    Log log;
    eachFrame(state, log, [&](int i) { log.project->selectedCommitID.set(hashOf(commitCount - 1 - i % 10)); });
}
BENCHMARK(selectAtTheEnd)->Unit(benchmark::kMillisecond)->Iterations(200);

void appendPage(benchmark::State& state) {
    Log log;
    log.probe->wheel({200, 300}, -1e6);
    eachFrame(state, log, [&](int page) {
        QList<Commit> more;
        for (int i = 0; i < 200; i++) more.append(commitNumber(commitCount + page * 200 + i));
        log.project->commits.modify([&](auto& all) { all += more; });
    });
}
BENCHMARK(appendPage)->Unit(benchmark::kMillisecond)->Iterations(50);

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
