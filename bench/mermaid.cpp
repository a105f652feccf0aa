// How long diagrams take that are drawn anew after every key: an ordinary one less than 5 ms, one of 500
// nodes less than a second.

#include "mermaid/MermaidRender.h"
#include "platform/files/files.h"
#include "platform/text/text.h"

#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <QPainter>
#include <QThread>

#include <random>

namespace {

using namespace qorv;

// Reads at most 1 MiB (1 << 20 bytes) of a chart kept with the tests, so the name has to be that
// of a file in that folder, without its ending.
QString chart(const char* name) {
    return decode(files::read(QString(QORV_SOURCE_FOLDER "/tests/mermaid/charts/%1.mmd").arg(name), 1 << 20).bytes);
}

// The chart is read and decoded before the loop, so each round times just the way from text to
// diagram, at font size 14 as in the other benchmarks here.
void layOut(benchmark::State& state, const char* name) {
    const QString text = chart(name);
    for (auto _ : state) benchmark::DoNotOptimize(Mermaid::render(text, MermaidRender::measure(), 14));
}
BENCHMARK_CAPTURE(layOut, architecture, "layers")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(layOut, schema, "schema")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(layOut, sequence, "posting")->Unit(benchmark::kMillisecond);

// The generator starts from the fixed seed 1, so each run draws the same graph and times can be
// compared between runs. There are three edges for every two nodes: 50 nodes give 75 lines, 500
// give 750. Both ends are drawn freely, so an edge may repeat, may lead from a node to itself, and
// some nodes may not be named at all.
void layOutRandom(benchmark::State& state) {
    std::mt19937 random(1);
    const unsigned nodes = unsigned(state.range(0));
    QString text = "flowchart TD\n";
    for (unsigned i = 0; i < nodes * 3 / 2; i++) text += QString("n%1 --> n%2\n").arg(random() % nodes).arg(random() % nodes);
    for (auto _ : state) benchmark::DoNotOptimize(Mermaid::render(text, MermaidRender::measure(), 14));
}
BENCHMARK(layOutRandom)->Arg(50)->Arg(500)->Unit(benchmark::kMillisecond);

// Argument 0 makes a new figure from the diagram in each round and paints it; argument 1 paints
// the one figure that the turns before the loop have prepared. The layout is done once, outside
// both.
void paint(benchmark::State& state) {
    const MermaidDiagram diagram = Mermaid::render(chart("cloud"), MermaidRender::measure(), 14);
    QImage screen(1600, 1200, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&screen);
    const Figure figure = MermaidRender::figure(diagram);
    const FigureColours colours = {Qt::black, Qt::gray, Qt::white, Qt::blue, false};
    for (int turn = 0; turn < 100; turn++) {       // until it has its picture
        figure.paint(painter, colours);
        QThread::msleep(1);
        // The loop of events does not run by itself here, so what is queued for this thread has to
        // be delivered by hand between two paintings.
        QCoreApplication::processEvents();
    }
    for (auto _ : state) (state.range(0) == 0 ? MermaidRender::figure(diagram) : figure).paint(painter, colours);
}
BENCHMARK(paint)->ArgName("again")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** words) {
    // Qt picks its platform when the application is constructed, so this has to come first; it
    // lets the benchmark run without a display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(count, words);
    benchmark::Initialize(&count, words);
    benchmark::RunSpecifiedBenchmarks();
}
