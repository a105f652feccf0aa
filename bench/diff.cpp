// Showing a difference beside `git diff` of the same files, and typing into a long file.

#include "canvas/WrapLayout.h"
#include "editing/EditorSession.h"
#include "git/Git.h"
#include "git/comparing/DiffRequest.h"
#include "support/repository.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

QByteArray sourceFile(int lines, int changeEvery) {
    QByteArray bytes;
    for (int i = 0; i < lines; i++) {
        bytes += "    int value" + QByteArray::number(i) + " = compute(" + QByteArray::number(i % 97) + ");";
        bytes += changeEvery && i % changeEvery == 0 ? "  // changed\n" : "\n";
    }
    return bytes;
}

// 20,000 lines, 400 hunks.
struct ChangedFile {
    test::Repository repo;
    ChangedFile() {
        repo.commit("first", "file.cpp", sourceFile(20'000, 0));
        repo.write("file.cpp", sourceFile(20'000, 50));
    }
};

void loadDiff(benchmark::State& state) {
    const ChangedFile file;
    const DiffRequest request{.root = file.repo.location(),
                              .path = "file.cpp",
                              .kind = FileChange::Kind::modified,
                              .source = DiffRequest::Worktree{"HEAD"}};
    for (auto _ : state) benchmark::DoNotOptimize(request.load());
}
void loadDiffYardstick(benchmark::State& state) {
    const ChangedFile file;
    // The "--" keeps Git from taking the file name for a revision.
    for (auto _ : state)
        benchmark::DoNotOptimize(Git::runData({"diff", "--histogram", "HEAD", "--", "file.cpp"}, file.repo.location()));
}

// Each key: the edit, its colours, its hunk, and the rows of the wrapped text. Every second one breaks a line.
void typeIntoLongFile(benchmark::State& state) {
    const test::Repository repo;
    repo.commit("first", "file.cpp", sourceFile(50'000, 0));
    repo.write("file.cpp", sourceFile(50'000, 500));
    auto document = DiffRequest{.root = repo.location(), .path = "file.cpp", .source = DiffRequest::Worktree{"HEAD"}}.load();
    auto session = EditorSession::open(document, repo.location(), "file.cpp", false);

    WrapLayout layout;
    // The function returned refers to the buffer and the layout and copies neither, so it wraps
    // the text as it is when called, and both must outlive it. Its width of 200 has to match the
    // one given to wrapSide().
    auto wrap = [&](const TextBuffer& text) {
        return [&](int line) { return layout.wrapLine(text.lines.at(line), 200, 7, {}); };
    };
    layout.wrapSide(Side::left, document->left->lineCount(), 200, wrap(*document->left));
    layout.wrapSide(Side::right, document->right->lineCount(), 200, wrap(*document->right));
    TextPosition at{25'000, 4};
    bool breaks = false;
    for (auto _ : state) {
        // The range from at to at is empty, so the text is inserted and replaces nothing. breaks
        // starts as false: first an x, then a line break, and so on in turn.
        auto outcome = session->edit({at, at, breaks ? "\n" : "x"}, EditorSession::Kind::typing, {at, at});
        // The left side keeps its rows from the start, as the edits go to the right one. Its rows
        // have to be renewed before layout() works with them.
        layout.rewrapEdited(outcome.raw, wrap(*document->right));
        layout.layout(*document, CanvasMode::sideBySide, {});
        at = outcome.end;
        breaks = !breaks;
    }
}

}  // namespace

BENCHMARK(loadDiff)->Unit(benchmark::kMillisecond)->UseRealTime();
// Real time, because Git works in a process of its own, whose work the CPU time of this one would
// miss.
BENCHMARK(loadDiffYardstick)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(typeIntoLongFile)->Unit(benchmark::kMicrosecond);
BENCHMARK_MAIN();
