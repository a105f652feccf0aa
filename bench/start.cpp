// From the start of the program to its first painted frame, beside a window of bare Qt. Each start is a process of its own:
// this program again, which ends as soon as it has painted.

#include "app/QorvelApp.h"
#include "platform/process.h"
#include "support/folder.h"

#include <QApplication>
#include <QLabel>

#include <benchmark/benchmark.h>

#include <unistd.h>

namespace qorv {
namespace {

struct EndAfterPainting : QObject {
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() == QEvent::Paint) QMetaObject::invokeMethod(this, [] { _exit(0); }, Qt::QueuedConnection);
        return false;
    }
};

int startBare(int argc, char** argv) {
    QApplication application(argc, argv);
    QLabel window("Qorvel");
    window.resize(1360, 840);
    window.show();
    return application.exec();
}

void start(benchmark::State& state, const char* what) {
    const test::Folder home;
    auto environment = processEnvironment();
    for (auto* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"}) environment[name] = home.path();
    if (!environment.contains("QT_QPA_PLATFORM")) environment["QT_QPA_PLATFORM"] = "offscreen";
    for (auto _ : state) process::run({.program = "/proc/self/exe", .args = {what}, .environment = environment});
}
BENCHMARK_CAPTURE(start, bareWindow, "bare")->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(start, application, "application")->UseRealTime()->Unit(benchmark::kMillisecond);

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
