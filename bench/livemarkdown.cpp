// The live Markdown view with a document of 5,000 lines: from a key to the painted frame it has 8 ms (16 at worst), for a frame
// while it scrolls 4, and 100 to open.

#include "markdown/editor/MarkdownView.h"
#include "platform/tasks/timers.h"
#include "support/application.h"

#include <QImage>
#include <QKeyEvent>

#include <benchmark/benchmark.h>

#include <algorithm>

namespace qorv {
namespace {

QStringList document() {
    const QString words = "Some **words** of a [paragraph](https://a.org), with `code` and *more* of it, 中文也有，so that every row has something to do. ";
    QStringList lines;
    for (int section = 0; section < 250; ++section) {
        lines << QString("## Section %1").arg(section) << "";
        for (int i = 0; i < 6; ++i) lines << words.repeated(1 + (section + i) % 7) << "";
        lines << "- an item" << "  - a nested one with `code`" << "" << "```cpp" << "int value = 1;  // a comment" << "```";
        if (section % 12 == 0) lines << "" << "| a | b |" << "|---|---|" << "| some text | **more** |" << "| and | `code` |";
        if (section % 5 == 0) lines << "" << "$$" << "x^2" << "$$";
        if (section % 25 == 0) lines << "" << "```mermaid" << "flowchart LR" << QString("A%1 --> B --> C").arg(section) << "B --> D" << "```";
        lines << "";
    }
    return lines;
}

struct Frames {
    explicit Frames(int ratio) : image(QSize(1360, 840) * ratio, QImage::Format_RGB32) {
        image.setDevicePixelRatio(ratio);
        pane.resize(1360, 840);
        pane.setAttribute(Qt::WA_DontShowOnScreen);
        pane.show();
        const auto shown = std::make_shared<DiffDocument>(TextBuffer::empty(), std::make_shared<TextBuffer>(document()), QList<Hunk>(), LanguageSpec::text());
        shown->isPlainFile = true;
        shown->editing = EditInfo{};
        session = EditorSession::open(shown, Location::folder("/"), "a.md", false);
        const double start = seconds();
        pane.text->show(shown->right, session, false);
        opening = (seconds() - start) * 1000;
        paint();
    }
    void paint() { pane.text->render(&image, {}, {}, QWidget::DrawChildren); }

    QApplication& application = test::application();           // before any widget
    QImage image;
    MarkdownView pane;
    std::shared_ptr<EditorSession> session;
    double opening = 0;
};

void tell(benchmark::State& state, std::vector<double> times) {
    std::ranges::sort(times);
    state.counters["median ms"] = times[times.size() / 2];
    state.counters["worst ms"] = times.back();
}

void open(benchmark::State& state) {
    std::vector<double> times;
    for (auto _ : state) times.push_back(Frames(1).opening);
    tell(state, std::move(times));
}
BENCHMARK(open)->Unit(benchmark::kMillisecond)->Iterations(10);

void scroll(benchmark::State& state) {
    Frames frames(int(state.range(0)));
    std::vector<double> times;
    for (auto _ : state) {
        const double start = seconds();
        frames.pane.scrollBy({0, 60});
        frames.paint();
        times.push_back((seconds() - start) * 1000);
    }
    tell(state, std::move(times));
}
BENCHMARK(scroll)->ArgName("ratio")->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond)->Iterations(1000);

void type(benchmark::State& state) {
    Frames frames(1);
    MarkdownTextView& view = *frames.pane.text;
    view.goToLine(2502, 0.3);
    frames.paint();
    std::vector<double> times;
    for (int keys = 1; auto _ : state) {
        const bool breaks = keys++ % 20 == 0;      // now and then Return
        QKeyEvent press(QEvent::KeyPress, breaks ? Qt::Key_Return : Qt::Key_X, {}, breaks ? "\r" : "x");
        const double start = seconds();
        QCoreApplication::sendEvent(&view, &press);
        frames.paint();
        times.push_back((seconds() - start) * 1000);
    }
    tell(state, std::move(times));
}
BENCHMARK(type)->Unit(benchmark::kMillisecond)->Iterations(400);

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
