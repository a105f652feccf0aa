// From the start of the program to its first painted frame, beside a window of bare Qt. Each start is a process of its own:
// this program again, which ends as soon as it has painted and told when that was.

#include "app/QorvelApp.h"
#include "platform/processes/process.h"
#include "support/folder.h"

#include <QApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>

#include <benchmark/benchmark.h>

#include <cstdio>
#include <ctime>
#include <unistd.h>

namespace qorv {
namespace {

double seconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

struct EndAfterPainting : QObject {
    bool eventFilter(QObject*, QEvent* event) override {
        // Directly after it, before anything else that waits.
        if (event->type() == QEvent::Paint) QCoreApplication::postEvent(this, new QEvent(QEvent::User), Qt::HighEventPriority);
        return false;
    }
    bool event(QEvent*) override {
        printf("%f %f", seconds(CLOCK_MONOTONIC), seconds(CLOCK_PROCESS_CPUTIME_ID));
        fflush(stdout);
        _exit(0);
    }
};

int startBare(int argc, char** argv) {
    QApplication application(argc, argv);
    QLabel window("Qorvel");
    window.resize(1360, 840);
    window.show();
    return application.exec();
}

// Also tells the processor time, since other programs do not change that.
void start(benchmark::State& state, const char* what, int repositories = 0) {
    const test::Folder home;
    QJsonArray projects;
    for (int i = 0; i < repositories; i++) {
        const auto name = "project-" + QString::number(i);
        home.write(name + "/.git/HEAD", "ref: refs/heads/main\n");
        projects.append(home.path(name));
    }
    home.write("qorvel/preferences.json", QJsonDocument(QJsonObject{{"projects", projects}}).toJson());

    auto environment = processEnvironment();
    for (auto* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        environment[name] = home.path();
    if (!environment.contains("QT_QPA_PLATFORM")) environment["QT_QPA_PLATFORM"] = "offscreen";
    double worked = 0;
    for (auto _ : state) {
        const double begin = seconds(CLOCK_MONOTONIC);
        const auto told = process::run({.program = "/proc/self/exe", .args = {what}, .environment = environment}).out.split(' ');
        if (told.size() != 2) return state.SkipWithError("did not paint");
        state.SetIterationTime(told[0].toDouble() - begin);
        worked += told[1].toDouble();
    }
    state.counters["worked ms"] = benchmark::Counter(worked * 1000, benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(start, bareWindow, "bare")->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(start, application, "application")->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(start, withRepositories, "application", 200)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    if (argc == 2 && argv[1][0] != '-') {
        qAddPreRoutine([] { qApp->installEventFilter(new EndAfterPainting); });
        int count = 1;
        return argv[1] == std::string("bare") ? startBare(count, argv) : QorvelApp::run(count, argv);
    }
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
