// How long a Markdown text takes that is parsed anew after every key, beside `cmark`, which also writes its page.

#include "markdown/MarkdownHtml.h"
#include "platform/files/files.h"
#include "platform/processes/process.h"
#include "platform/text/text.h"

#include <benchmark/benchmark.h>

#include <QDirIterator>

namespace {

using namespace qorv;

// Up to 1 MB of what is installed, or our own page again and again.
const QString& text() {
    static const QString joined = [] {
        constexpr qsizetype size = 1'000'000;
        QByteArray all;
        for (QDirIterator files("/usr/share/doc", {"*.md"}, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext() && all.size() < size;)
            all += files::read(files.next(), size).bytes + "\n\n";
        while (all.size() < size) all += files::read(QORV_SOURCE_FOLDER "/CONTRIBUTING.md", size).bytes + "\n\n";
        return decode(all.first(size));
    }();
    return joined;
}

void parse(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(MarkdownDocument(text()));
}
BENCHMARK(parse)->Unit(benchmark::kMillisecond);

void writePage(benchmark::State& state) {
    const MarkdownDocument document(text());
    for (auto _ : state) benchmark::DoNotOptimize(markdownHtml(text(), document));
}
BENCHMARK(writePage)->Unit(benchmark::kMillisecond);

void cmark(benchmark::State& state) {
    const auto program = findExecutable("cmark", processEnvironment());
    if (!program) return state.SkipWithError("cmark is not installed");
    const QByteArray input = text().toUtf8();
    for (auto _ : state) process::run({.program = *program, .environment = processEnvironment(), .input = input});
}
BENCHMARK(cmark)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
