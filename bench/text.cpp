// A typeset line from the first time it is seen to the copy of its picture, beside QPainter::drawText.

#include "platform/drawing/fonts.h"

#include "support/application.h"

#include <benchmark/benchmark.h>

using namespace qorv;

namespace {

// Times the way of a text to its pixels in steps: measuring its width, shortening it and drawing
// it. Benchmarks of new lines take a text from `unseen`, so nothing kept from an earlier one can
// help them; the others use `subject` again and again. Pictures and painters are made before the
// loops and are not measured.
const QString subject = "Fix the width of long lines in side-by-side";
const QColor ink(40, 40, 60);

// The number runs on through all benchmarks, so no text comes twice. The first is `Fix the width
// of long lines in1`.
QString unseen() {
    static int number = 0;
    return subject.left(30) + QString::number(++number);
}

// At a ratio of 2 the picture has 1200 by 80 pixels, while painters go on using coordinates within
// 600 by 40.
QImage page(double ratio) {
    QImage image(QSize(600, 40) * ratio, QImage::Format_RGB32);
    image.setDevicePixelRatio(ratio);
    image.fill(Qt::white);
    return image;
}

void shapeNewLine(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(widthOf(unseen(), font(12.5)));
}

void findKnownLine(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(widthOf(subject, font(12.5)));
}

void cutNewLine(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(cut(unseen(), font(12.5), 120, Cut::Tail));
}

void drawFirstTime(benchmark::State& state) {
    QImage image = page(double(state.range(0)));
    QPainter painter(&image);
    // The line is built within the loop, so its making counts as well; `drawAgain` builds it
    // beforehand.
    for (auto _ : state) TextLine(unseen(), font(12.5)).draw(painter, {10, 25}, ink);
}

void drawAgain(benchmark::State& state) {
    QImage image = page(double(state.range(0)));
    QPainter painter(&image);
    const TextLine line(subject, font(12.5));
    for (auto _ : state) line.draw(painter, {10, 25}, ink);
}

void yardstickDrawText(benchmark::State& state) {
    QImage image = page(double(state.range(0)));
    QPainter painter(&image);
    painter.setFont(widgetFont(font(12.5)));
    painter.setPen(ink);
    for (auto _ : state) painter.drawText(QPointF(10, 25), subject);
}

BENCHMARK(shapeNewLine)->Unit(benchmark::kMicrosecond);
BENCHMARK(findKnownLine)->Unit(benchmark::kMicrosecond);
BENCHMARK(cutNewLine)->Unit(benchmark::kMicrosecond);
BENCHMARK(drawFirstTime)->ArgName("ratio")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);
BENCHMARK(drawAgain)->ArgName("ratio")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);
BENCHMARK(yardstickDrawText)->ArgName("ratio")->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);

}  // namespace

int main(int argc, char** argv) {
    // Qt reads this when the application is made, so it has to be set before. No display is needed
    // then.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    test::application();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
