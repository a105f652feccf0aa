// A terminal under a flood of output: the emulator alone, a frame, and a program that prints 200 MB.

#include "platform/processes/pty.h"
#include "platform/tasks/timers.h"
#include "support/application.h"
#include "terminal/ScreenPainter.h"
#include "terminal/Shell.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

// Feeds generated bytes to an `Emulator` and times it alone, with a `ScreenPainter` behind it,
// while its width changes, and at the end of a real pipeline. `corpus` makes the bytes before the
// measured loop starts, and the benchmarks choose its kind by number. In `flood` the callbacks of
// the pty drive everything: output is fed and now and then painted, and the exit ends the wait.
constexpr int rows = 50, columns = 160;

// `feeding` runs from Text to RgbColours by number, so a kind added behind the last one needs a
// new end of that range.
enum Corpus { Text, Colours, LongLines, Chinese, RgbColours };

QByteArray corpus(Corpus kind) {
    QByteArray bytes;
    // Stops after a whole entry, thus slightly above the limit: LongLines gives 800 lines of
    // 10,002 bytes, 8,001,600 in all.
    for (int i = 0; bytes.size() < 8'000'000; i++) {
        const QByteArray number = QByteArray::number(i);
        switch (kind) {
            case Text:
                bytes += number + ": the quick brown fox jumps over the lazy dog, " + QByteArray(i % 70, 'x') + "\r\n";
                break;
            // A colour sequence for each single letter, and a line break after 160 of them, which
            // is one full row.
            case Colours: bytes += "\x1b[38;5;" + QByteArray::number(i % 256) + "mx" + (i % 160 == 159 ? "\r\n" : ""); break;
            case LongLines: bytes += QByteArray(10'000, char('a' + i % 26)) + "\r\n"; break;
            case Chinese: bytes += "中文字符与 é à ü 一起出现在这一行里 " + number + "\r\n"; break;
            case RgbColours:
                // Text and background change with each letter: i = 300 gives 44, 1, 7 on 1, 2, 49.
                // As 251 and 256 share no divisor, no pair of colours comes twice in the corpus.
                // There are no line breaks, so the terminal has to wrap.
                bytes += "\x1b[38;2;" + QByteArray::number(i % 256) + ";" + QByteArray::number(i / 256 % 256) + ";7;48;2;1;2;" +
                         QByteArray::number(i % 251) + "mx";
                break;
        }
    }
    return bytes;
}

void feeding(benchmark::State& state) {
    const QByteArray bytes = corpus(Corpus(state.range(0)));
    Emulator terminal(rows, columns);
    for (auto _ : state) terminal.feed(bytes);
    state.SetBytesProcessed(qint64(state.iterations()) * bytes.size());
}
BENCHMARK(feeding)->DenseRange(Text, RgbColours)->Unit(benchmark::kMillisecond);

// Every row is new in each frame.
void painting(benchmark::State& state) {
    test::application();
    Emulator terminal(rows, columns);
    ScreenPainter painter;
    painter.setFont(font(12, Weight::Regular, Design::Mono), double(state.range(1)));
    const QByteArray bytes = corpus(Corpus(state.range(0))).first(20'000);
    for (auto _ : state) {
        state.PauseTiming();
        // Fed while the clock is stopped, so the painting alone is measured.
        terminal.feed(bytes);
        state.ResumeTiming();
        painter.paint(terminal, {});
    }
}
BENCHMARK(painting)->ArgsProduct({{Text, Colours, Chinese}, {1, 2}})->Unit(benchmark::kMillisecond);

void wrappingAnew(benchmark::State& state) {
    Emulator terminal(rows, columns);
    terminal.feed(corpus(Text).first(1'000'000));
    for (auto _ : state) {
        // Lines of this text have up to 121 characters, which fit into 160 columns but not into
        // 97, so there is work both ways. One iteration is both.
        terminal.resize(rows, 97);
        terminal.resize(rows, columns);
    }
}
BENCHMARK(wrappingAnew)->Unit(benchmark::kMillisecond);

void flood(benchmark::State& state) {
    test::application();
    for (auto _ : state) {
        Emulator terminal(rows, columns);
        ScreenPainter painter;
        painter.setFont(font(12, Weight::Regular, Design::Mono), 1);
        bool over = false;
        double painted = 0;
        // Ends by itself: `head` stops after its 200 MB, and `yes` then fails to write into the
        // closed pipe.
        Pty pty({.program = "/bin/sh",
                 .args = {"-c", "yes 'a line of text as programs print them all day long' | head -c 200000000"},
                 .environment = Shell::environment("/")},
                "sh", {rows, columns});
        pty.onOutput = [&](QByteArray bytes) {
            terminal.feed(bytes);
            // At most one frame in 16 ms, some 60 a second. What comes in between is fed but not
            // painted until a later call.
            if (seconds() - painted < 0.016) return;
            painter.paint(terminal, {});
            painted = seconds();
        };
        pty.onExit = [&](process::Exit) { over = true; };
        // The callbacks refer to locals of this iteration, so it must not end before the program
        // does.
        test::waitFor([&] { return over; }, std::chrono::minutes(1));
    }
}
BENCHMARK(flood)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
}  // namespace qorv

BENCHMARK_MAIN();
