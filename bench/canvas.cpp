// Frames of the code canvas: the typical one and the worst. A window of 1360 × 840 has to stay below 4 ms while it scrolls,
// and below 8 ms from a key press to the repainted frame.

#include "canvas/CodeScrollContainer.h"
#include "diff/InlineDiff.h"
#include "platform/tasks/timers.h"
#include "platform/testing/fakes.h"
#include "support/application.h"

#include <QImage>
#include <QKeyEvent>

#include <benchmark/benchmark.h>

#include <algorithm>

namespace qorv {
namespace {

// Every tenth line differs, now and then some are new or gone.
std::shared_ptr<DiffDocument> changedSource(int lines) {
    const LanguageSpec& language = LanguageSpec::forPath("a.cpp");
    QStringList before, after;
    QList<Hunk> hunks;
    for (int i = 0; i < lines; i++) {
        const QString text = u"%1const auto value%2 = lookUp(table, \"key %3\", %4);  // the %5th of them"_qs
                                 .arg(QString(i % 5 * 4, u' ')).arg(i).arg(i * 7).arg(i % 100).arg(i);
        // The sizes before anything is appended, so each hunk starts at its own first line,
        // counted from zero.
        const int left = int(before.size()), right = int(after.size());
        // The three kinds of change can't meet: indexes of the form 35k + 1 end in 1 or 6, those
        // of 35k + 8 in 8 or 3, and this branch takes those ending in 0.
        if (i % 10 == 0) {
            before << text;
            after << QString(text).replace("lookUp", "find");
            Hunk hunk{left, 1, right, 1};
            std::tie(hunk.leftInline, hunk.rightInline) =
                std::pair(QList<QList<Range>>{{{27, 33}}}, QList<QList<Range>>{{{27, 31}}});
            hunks << hunk;
        } else if (i % 35 == 1) {
            // The six lines stand on the right alone, so the left count is 0 and the left start
            // tells where they would go in. With i = 1 the hunk is {1, 0, 1, 6}; the right side
            // then stays six lines ahead until i = 8 puts four on the left.
            for (int k = 0; k < 6; k++) after << text;
            hunks << Hunk{left, 0, right, 6};
        } else if (i % 35 == 8) {
            for (int k = 0; k < 4; k++) before << text;
            hunks << Hunk{left, 4, right, 0};
        } else {
            before << text;
            after << text;
        }
    }
    const auto buffer = [&](const QStringList& text) {
        auto made = std::make_shared<TextBuffer>(text);
        made->spans = Highlighter::highlightLines(text, language);
        return made;
    };
    return std::make_shared<DiffDocument>(buffer(before), buffer(after), hunks, language);
}

// Prints what people notice: not the mean, but the usual frame and the worst.
void tell(benchmark::State& state, std::vector<double> times) {
    std::ranges::sort(times);
    // The upper of the two middle values when their number is even: index 500 of 1000 frames.
    // There has to be at least one time.
    state.counters["median ms"] = times[times.size() / 2];
    state.counters["worst ms"] = times.back();
}

struct Frames {
    // The pixels grow with the ratio while the widget stays 1360 × 840: a ratio of 2 paints into
    // 2720 × 1680, and setDevicePixelRatio() below maps one to the other.
    Frames(CanvasMode mode, int ratio, int lines = 20'000) : image(QSize(1360, 840) * ratio, QImage::Format_RGB32) {
        // Qt wants the application before the first widget, so the container is made after it and
        // not in the initializer list.
        test::application();
        container = std::make_unique<CodeScrollContainer>();
        container->resize(1360, 840);
        container->setAttribute(Qt::WA_DontShowOnScreen);
        // The container's own show(), which takes a document, hides the one of QWidget, so that
        // has to be named in full.
        container->QWidget::show();
        image.setDevicePixelRatio(ratio);
        document = changedSource(lines);
        container->show(document, mode, false);
        container->canvas->setShowsRevertButtons(true);
        // An untimed frame, so that what the first paint sets up isn't counted.
        paint();
    }
    void paint() { container->canvas->render(&image, {}, {}, QWidget::DrawChildren); }

    void measure(benchmark::State& state, double step) {
        std::vector<double> times;
        for (auto _ : state) {
            // Back to the top, before the clock starts, when a whole step would no longer fit.
            if (container->canvas->scrollOrigin.y() + step > container->farthestY()) container->scrollToY(0, false);
            const double start = seconds();
            container->scrollBy({0, step});
            paint();
            times.push_back((seconds() - start) * 1000);
        }
        tell(state, std::move(times));
    }

    QImage image;
    // The same object the container shows, which lets type() open its session on it.
    std::shared_ptr<DiffDocument> document;
    std::unique_ptr<CodeScrollContainer> container;
};

constexpr double notch = 60, page = 800;

void scroll(benchmark::State& state) { Frames(CanvasMode(state.range(0)), int(state.range(1))).measure(state, notch); }
BENCHMARK(scroll)->ArgNames({"mode", "ratio"})->ArgsProduct({{0, 1, 2}, {1, 2}})->Unit(benchmark::kMillisecond)->Iterations(1000);

// A drag of the ruler: no line has been seen before.
void jump(benchmark::State& state) { Frames(CanvasMode::sideBySide, int(state.range(0))).measure(state, page); }
BENCHMARK(jump)->ArgName("ratio")->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond)->Iterations(400);

void scrollWrapped(benchmark::State& state) {
    Frames frames(CanvasMode::sideBySide, 1);
    frames.container->canvas->setSplitFraction(0.3);
    frames.container->canvas->setWrapsLines(true);
    frames.container->canvas->setFoldsUnchanged(true);
    frames.measure(state, notch);
}
BENCHMARK(scrollWrapped)->Unit(benchmark::kMillisecond)->Iterations(1000);

void type(benchmark::State& state) {
    Frames frames(CanvasMode(state.range(0)), 1, 50'000);
    frames.document->editing = EditInfo{.format = {}};
    CodeCanvasView& canvas = *frames.container->canvas;
    const auto session = EditorSession::open(frames.document, Location::folder("/"), "a.cpp", false);
    canvas.setEditor(session);
    canvas.setWrapsLines(state.range(1));
    canvas.placeCaret(25'000, 0);
    std::vector<double> times;
    // Counting from 1 makes the 20th key, the 40th and so on a Return: 15 of the 300.
    for (int keys = 1; auto _ : state) {
        const bool breaks = keys++ % 20 == 0;      // now and then Return
        QKeyEvent press(QEvent::KeyPress, breaks ? Qt::Key_Return : Qt::Key_X, {}, breaks ? "\r" : "x");
        const double start = seconds();
        // sendEvent() returns when the canvas has handled the key, so the time covers that work as
        // well as the paint.
        QCoreApplication::sendEvent(&canvas, &press);
        frames.paint();
        times.push_back((seconds() - start) * 1000);
    }
    tell(state, std::move(times));
}
BENCHMARK(type)->ArgNames({"mode", "wraps"})->ArgsProduct({{0, 1}, {0, 1}})->Unit(benchmark::kMillisecond)->Iterations(300);

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
