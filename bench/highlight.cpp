// Colouring source text on one core, and finding paths by a few typed letters. The yardsticks only read the same text: one
// splits it into lines, the other looks for the letters in their order.

#include "diff/EditableText.h"
#include "diff/Highlighter.h"
#include "model/Fuzzy.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

// The block comment runs over two lines, so what is known at the end of one line matters for the
// next. The empty line at the end keeps the copies apart when the text is repeated.
const QByteArray source = R"(// Reads the index of a pack.
#include <vector>

class Index : public Table<Entry> {
   public:
    static std::optional<Index> open(const Path& path, bool verify = false);

    /* The place of an object,
       or nothing. */
    uint64_t find(const Hash& hash) const {
        if (table.empty() || hash[0] > MAX_FAN) return 0x7fff'ffff;
        for (size_t i = first(hash); i < last(hash); ++i)
            if (table[i].hash == hash) return table[i].offset + 12;
        throw Missing("no object \"" + hash.text() + "\" in " + name);
    }
};

)";
const QByteArray markup = "  <item id=\"a12\" xml:lang='en'>Fish &amp; chips <!-- 12 --> <b>today</b></item>\n";
const QByteArray settings = "  - name: \"value\" # why\n    retries: 12\n    enabled: true\n";

// Only whole copies are made, so the result may be up to one copy short of 4 MiB: 100 bytes would
// be repeated 41,943 times, which gives 4,194,300 bytes. The text must not be empty, as its size
// is the divisor.
QByteArray fourMegabytes(const QByteArray& text) { return text.repeated((4 << 20) / text.size()); }

// The lines are decoded before the loop, so that only the colouring is timed, including the choice
// of the language by path. The rate counts the bytes of the undecoded text, which makes it
// comparable to the yardstick.
void colour(benchmark::State& state, const char* path, const QByteArray& text) {
    const QByteArray whole = fourMegabytes(text);
    const QStringList lines = EditableText::decodeLines(whole);
    for (auto _ : state) benchmark::DoNotOptimize(Highlighter::highlightLinesWithStates(lines, LanguageSpec::forPath(path)));
    state.SetBytesProcessed(int64_t(state.iterations()) * whole.size());
}

void colourYardstick(benchmark::State& state) {
    const QByteArray whole = fourMegabytes(source);
    for (auto _ : state) benchmark::DoNotOptimize(EditableText::decodeLines(whole));
    state.SetBytesProcessed(int64_t(state.iterations()) * whole.size());
}

const QStringList& paths() {
    static const QStringList made = [] {
        const QStringList folders = {"src", "include", "tests", "Documentation",
                                     "drivers", "network", "platform", "user-interface"};
        QStringList paths;
        // Counts through the folders like the digits of a number: i % 8 chooses the first, i / 8 %
        // 8 the second, and i / 64 the part. So 75 gives
        // Documentation/include/part1/RepositoryView75.cpp. The number in the name makes every
        // path unique.
        for (int i = 0; i < 100'000; ++i)
            paths += folders[i % 8] + '/' + folders[i / 8 % 8] + "/part" + QString::number(i / 64) + "/RepositoryView" +
                     QString::number(i) + ".cpp";
        return paths;
    }();
    return made;
}

void rank(benchmark::State& state, const char* query) {
    // Built once and shared by all queries, so preparing the candidates is not part of any time.
    static const Fuzzy::Candidates candidates(paths());
    for (auto _ : state) benchmark::DoNotOptimize(candidates.rank(query, 80));
}

void rankYardstick(benchmark::State& state) {
    for (auto _ : state) {
        int found = 0;
        for (const QString& path : paths()) {
            // Starting at -1 lets the first search begin at 0. Each letter is then looked for
            // behind the one before. A missing letter leaves `at` at -1, so the path is not
            // counted.
            qsizetype at = -1;
            for (const QChar c : QStringView(u"repview")) {
                at = path.indexOf(c, at + 1, Qt::CaseInsensitive);
                if (at < 0) break;
            }
            found += at >= 0;
        }
        benchmark::DoNotOptimize(found);
    }
}

}  // namespace

BENCHMARK_CAPTURE(colour, code, "a.cpp", source)->Unit(benchmark::kMillisecond);
// The same text as in the benchmark before, under the path of another language, so the two differ
// only in the rules that are applied.
BENCHMARK_CAPTURE(colour, sql, "a.sql", source)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(colour, markup, "a.xml", markup)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(colour, yaml, "a.yml", settings)->Unit(benchmark::kMillisecond);
BENCHMARK(colourYardstick)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(rank, oneLetter, "e")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(rank, word, "repview")->Unit(benchmark::kMillisecond)->UseRealTime();
// Its letters run through folders, part and name, as in src/tests/part12/RepositoryView784.cpp.
BENCHMARK_CAPTURE(rank, path, "srctestspart12view7")->Unit(benchmark::kMillisecond)->UseRealTime();
// No path contains a q, so this is the cost of turning down every candidate.
BENCHMARK_CAPTURE(rank, nothing, "qqq")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(rankYardstick)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_MAIN();
