// What the main thread does for the viewer beside painting: saving what was typed and searching. People go on typing meanwhile.

#include "canvas/CodeScrollContainer.h"
#include "model/ViewerModel.h"
#include "platform/files/prefs.h"
#include "platform/tasks/tasks.h"
#include "settings/Settings.h"
#include "support/application.h"
#include "support/folder.h"
#include "worked.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

struct OpenFile {
    explicit OpenFile(int lines) {
        QByteArray text;
        for (int i = 0; i < lines; i++) text += "line " + QByteArray::number(i) + " of a long text without any special thing in it\n";
        folder.write("file.txt", text);
        container.setAttribute(Qt::WA_DontShowOnScreen);
        container.resize(1360, 840);
        container.QWidget::show();
        viewer->attach(container);
        viewer->display({.root = folder.location(), .path = "file.txt", .source = DiffRequest::File()});
        test::waitFor([this] { return *viewer->document && !viewer->isLoading && backgroundCalls() == 0; });
    }

    QApplication& application = test::application();
    const test::Folder folder;
    Preferences stored{folder.path("preferences.json")};
    Settings settings{stored};
    CodeScrollContainer container;
    const std::shared_ptr<ViewerModel> viewer = std::make_shared<ViewerModel>(settings);
};

void save(benchmark::State& state) {
    OpenFile open(55'000);                         // 3 MB
    for (auto _ : state) {
        state.PauseTiming();
        open.container.canvas->placeCaret(100, 0);
        open.viewer->editor->edit({{100, 0}, {100, 0}, "x"}, EditorSession::Kind::typing, {});
        state.ResumeTiming();
        if (!open.viewer->saveEdits()) state.SkipWithError("not saved");
    }
}
BENCHMARK(save)->Unit(benchmark::kMillisecond)->UseRealTime();

// A letter more or less in the find bar, until what it finds is painted.
void search(benchmark::State& state, const QString& text) {
    OpenFile open(100'000);
    open.container.scrollToRow(99'900, false, 0);  // most of what is found stands above
    QImage image(open.container.size(), QImage::Format_RGB32);
    double worked = 0;
    for (int letters = int(text.size()); auto _ : state) {
        const double begin = workedSeconds();
        letters = letters == text.size() ? letters - 1 : letters + 1;
        open.viewer->findCount.set(-1);            // until the worker has answered
        open.viewer->findQuery.set(text.first(letters));
        open.viewer->updateSearch(true);
        test::waitFor([&] { return open.viewer->findCount.peek() >= 0; });
        open.container.render(&image);
        worked += workedSeconds() - begin;
    }
    if (open.viewer->findCount.peek() == 0) state.SkipWithError("nothing found");
    state.counters["main thread ms"] = benchmark::Counter(worked * 1000, benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(search, foundOnce, "99999")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(search, foundInEachLine, "any")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
