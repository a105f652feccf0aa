// What a large repository costs the lists of the window. The index of its files is made on a worker; rows are made on the main
// thread, where a frame has 16 ms.

#include "model/ChangeTree.h"
#include "model/FileTreeIndex.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

// As Git lists them, some ten files a folder.
QStringList manyPaths(int count, const QString& word) {
    QStringList paths;
    for (int i = 0; i < count; i++) {
        // One digit of the index names each level, so ten paths in a row share a folder. With a
        // count of 10,000 the outermost digit stays 0, which leaves 1,000 folders of ten files.
        const auto part = [&](int size) { return word + QString::number(i / size % 10); };
        // 7919 has no factor in common with 10,000 or 100,000, so the file numbers are shuffled
        // but each comes once. With 100,000 paths and the word "file", i = 12,345 gives
        // src/file1/file2/file3/file4/file60055.cpp. The product has to fit an int, which holds
        // for counts up to about 271,000.
        paths += "src/" + part(10'000) + '/' + part(1'000) + '/' + part(100) + '/' + part(10) + '/' + word +
                 QString::number(i * 7919 % count) + ".cpp";
    }
    return paths;
}

// Sets nothing but the path; the other fields of a change keep their defaults.
QList<FileChange> manyChanges(int count, const QString& word) {
    QList<FileChange> changes;
    for (const QString& path : manyPaths(count, word)) changes.append({.path = path});
    return changes;
}

// The index is a temporary, so a round counts its destruction as well as its making.
void makeIndex(benchmark::State& state) {
    const QStringList paths = manyPaths(100'000, "file");
    for (auto _ : state) FileTreeIndex(paths, {});
}
BENCHMARK(makeIndex)->Unit(benchmark::kMillisecond);

void showTree(benchmark::State& state) {
    const QStringList paths = manyPaths(100'000, "file");
    const QList<FileChange> changes = manyChanges(10'000, "file");
    QSet<QString> expanded;
    // Opens every folder above the first 10,000 paths, a tenth of the repository. A path adds what
    // stands before each of its slashes, and the set drops repeats: 1 + 1 + 10 + 100 + 1,000 =
    // 1,112 folders.
    for (const QString& path : paths.first(10'000)) {
        for (qsizetype slash = path.indexOf('/'); slash >= 0; slash = path.indexOf('/', slash + 1))
            expanded.insert(path.first(slash));
    }
    // Made once before the loop, so that the rounds measure the rows and not the index.
    FileTreeIndex index(paths, {});
    for (auto _ : state) benchmark::DoNotOptimize(index.rows(expanded, changes));
}
BENCHMARK(showTree)->Unit(benchmark::kMillisecond);

void showChanges(benchmark::State& state, bool flat, const QString& word) {
    const QList<FileChange> changes = manyChanges(10'000, word);
    for (auto _ : state) benchmark::DoNotOptimize(ChangeTree::rows(changes, flat, {}, "", true));
}
BENCHMARK_CAPTURE(showChanges, tree, false, "file")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(showChanges, flat, true, "file")->Unit(benchmark::kMillisecond);
// The same number of paths and folders as above, with names outside ASCII, so a difference in time
// comes from the handling of the text.
BENCHMARK_CAPTURE(showChanges, treeInChinese, false, "文件")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(showChanges, flatInChinese, true, "文件")->Unit(benchmark::kMillisecond);

// Takes the ids of all rows that the tree yields, the largest selection possible for these
// changes, and times the way back from ids to changes.
void takeSelected(benchmark::State& state) {
    const QList<FileChange> changes = manyChanges(10'000, "file");
    QSet<QString> ids;
    for (const ChangeRow& row : ChangeTree::rows(changes, false, {}, "", true)) ids.insert(row.id);
    for (auto _ : state) benchmark::DoNotOptimize(ChangeTree::changesForRows(ids, changes));
}
BENCHMARK(takeSelected)->Unit(benchmark::kMillisecond);

// The callback gives a constant answer, so what is timed is the work of inclusions itself and not
// that of finding out about a file.
void findTicks(benchmark::State& state) {
    const QList<FileChange> changes = manyChanges(10'000, "file");
    for (auto _ : state)
        benchmark::DoNotOptimize(ChangeTree::inclusions(changes, [](const FileChange&) { return Inclusion::on; }));
}
BENCHMARK(findTicks)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
