// What runs over whole files and long lists: a megabyte of text, and 100,000 paths.

#include "platform/files.h"
#include "platform/hash.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <benchmark/benchmark.h>

#include <QStringMatcher>

namespace {

using namespace qorv;

QByteArray megabyteOf(const char* line) {
    QByteArray bytes;
    while (bytes.size() < 1 << 20) bytes += line;
    return bytes;
}
const char* const code = "    for (const auto& entry : entries) total += entry.size();\n";
const char* const chinese = "    打开的文件太多，磁盘已满。Größe café — done\n";

QStringList paths() {
    QStringList result;
    for (int i = 0; i < 100'000; i++) {
        result += QString("Sources/Area%1/component-%2/File%3.swift").arg(i * 7919 % 83).arg(i * 104'729 % 997).arg(i);
    }
    return result;
}

template <class Function>
void over(benchmark::State& state, qint64 bytes, Function function) {
    for (auto _ : state) benchmark::DoNotOptimize(function());
    state.SetBytesProcessed(state.iterations() * bytes);
}

void decodeCode(benchmark::State& state) {
    const QByteArray bytes = megabyteOf(code);
    over(state, bytes.size(), [&] { return decode(bytes); });
}
void decodeCodeYardstick(benchmark::State& state) {
    const QByteArray bytes = megabyteOf(code);
    over(state, bytes.size(), [&] { return QString::fromUtf8(bytes); });
}
void decodeChinese(benchmark::State& state) {
    const QByteArray bytes = megabyteOf(chinese);
    over(state, bytes.size(), [&] { return decode(bytes); });
}
void decodeChineseYardstick(benchmark::State& state) {
    const QByteArray bytes = megabyteOf(chinese);
    over(state, bytes.size(), [&] { return QString::fromUtf8(bytes); });
}
void cutLines(benchmark::State& state) {
    const QString text = decode(megabyteOf(code));
    over(state, text.size(), [&] { return lines(text, Breaks::Text); });
}
void cutAtLineFeeds(benchmark::State& state) {
    const QString text = decode(megabyteOf(code));
    over(state, text.size(), [&] { return lines(text, Breaks::Lf); });
}
void foldText(benchmark::State& state, const char* line) {
    const QString text = decode(megabyteOf(line));
    over(state, text.size(), [&] { return foldForSearch(text); });
}
void countInText(benchmark::State& state, const char* line) {
    const QString text = decode(megabyteOf(line));
    over(state, text.size(), [&] { return countCharacters(text); });
}
void hash(benchmark::State& state, QString (*function)(QByteArrayView)) {
    const QByteArray bytes = megabyteOf(code);
    over(state, bytes.size(), [&] { return function(bytes); });
}

void foldPaths(benchmark::State& state) {
    const QStringList list = paths();
    for (auto _ : state) {
        for (const QString& path : list) benchmark::DoNotOptimize(foldForSearch(path));
    }
}
void sortPaths(benchmark::State& state) {
    const QStringList list = paths();
    for (auto _ : state) {
        QStringList sorted = list;
        std::stable_sort(sorted.begin(), sorted.end(), [](const QString& a, const QString& b) { return compareNames(a, b) < 0; });
        benchmark::DoNotOptimize(sorted);
    }
}
void sortPathsYardstick(benchmark::State& state) {
    const QStringList list = paths();
    for (auto _ : state) {
        QStringList sorted = list;
        std::stable_sort(sorted.begin(), sorted.end());
        benchmark::DoNotOptimize(sorted);
    }
}
void convertPaths(benchmark::State& state) {
    const QStringList list = paths();
    for (auto _ : state) {
        for (const QString& path : list) benchmark::DoNotOptimize(pathFromBytes(pathToBytes(path)));
    }
}

BENCHMARK(decodeCode)->Unit(benchmark::kMicrosecond);
BENCHMARK(decodeCodeYardstick)->Unit(benchmark::kMicrosecond);
BENCHMARK(decodeChinese)->Unit(benchmark::kMicrosecond);
BENCHMARK(decodeChineseYardstick)->Unit(benchmark::kMicrosecond);
BENCHMARK(cutLines)->Unit(benchmark::kMicrosecond);
BENCHMARK(cutAtLineFeeds)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(foldText, code, code)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(foldText, chinese, chinese)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(countInText, code, code)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(countInText, chinese, chinese)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(hash, sha256, sha256)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(hash, posixChecksum, posixChecksum)->Unit(benchmark::kMicrosecond);
BENCHMARK(foldPaths)->Unit(benchmark::kMillisecond);
BENCHMARK(convertPaths)->Unit(benchmark::kMillisecond);
BENCHMARK(sortPaths)->Unit(benchmark::kMillisecond);
BENCHMARK(sortPathsYardstick)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
