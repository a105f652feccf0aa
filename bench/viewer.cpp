// The viewer of one window. How long a changed file of very many lines takes from the click until it is painted and all work has
// ended, beside `git diff` of the same file; and what the main thread does for the viewer, since people go on typing meanwhile.

#include "canvas/CodeScrollContainer.h"
#include "git/Command.h"
#include "model/Find.h"
#include "model/Project.h"
#include "model/Ticks.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/prefs.h"
#include "platform/tasks/tasks.h"
#include "platform/testing/fakes.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"
#include "store/Viewing.h"
#include "support/application.h"
#include "support/repository.h"
#include "ui/frame/RootView.h"
#include "view/probe.h"
#include "worked.h"

#include <benchmark/benchmark.h>

namespace qorv {
namespace {

// Some 70 bytes a line. Two versions differ in each seventh one, or in few.
QByteArray sourceOf(int lines, int version, int changeEvery) {
    QByteArray text;
    for (int i = 0; i < lines; i++) {
        text += "    const int value" + QByteArray::number(i) + " = compute(" + QByteArray::number(i % 97) + ", \"any text\");";
        text += i % changeEvery == 0 ? "  // of version " + QByteArray::number(version) + '\n' : "  // the same for ever\n";
    }
    return text;
}

// Two commits and then a working tree with a third version. The same lines differ between each two
// of them, so a comparison of commits is as large as one with the working tree.
struct ChangedFile : test::Repository {
    explicit ChangedFile(int lines, int changeEvery = 7) {
        commit("First", "file.cpp", sourceOf(lines, 1, changeEvery));
        commit("Second", "file.cpp", sourceOf(lines, 2, changeEvery));
        write("file.cpp", sourceOf(lines, 3, changeEvery));
    }
    DiffRequest request(const DiffRequest::Source& source) const {
        return {.root = location(), .path = "file.cpp", .kind = FileChange::Kind::modified, .source = source};
    }
};

// The number of lines also names the file in `changedFile`, so no two may be equal. That is why
// the hardly changed file has 54,000 lines and not 55,000.
constexpr int largest = 100'000, largestEdited = 55'000, hardlyChanged = 54'000, usual = 300;   // lines: 7.3 MB, 4 MB and 20 KB

// The first call makes all four repositories, whichever is asked for, so callers make it before
// their loop. A number that is none of the other three gives `edited`.
const ChangedFile& changedFile(int lines) {
    static const ChangedFile large(largest), edited(largestEdited), few(hardlyChanged, 3000), small(usual);
    return lines == largest ? large : lines == usual ? small : lines == hardlyChanged ? few : edited;
}

// The order of the members matters: the application comes before the widget, the folder before the
// preferences stored in it, and the settings before the viewer that is made from them.
struct Viewer {
    Viewer() {
        // The container counts as shown, with layout and events, but no window appears.
        container.setAttribute(Qt::WA_DontShowOnScreen);
        container.resize(1360, 840);
        container.QWidget::show();
        viewer->attach(container);
    }
    void wait() {
        // A file that has been loaded may still have work going on in the background, so both have
        // to be over.
        test::waitFor([this] { return !viewer->isLoading && backgroundCalls() == 0; });
    }
    void paint() { container.render(&image); }

    QApplication& application = test::application();
    const test::Folder folder;
    Preferences stored{folder.path("preferences.json")};
    Settings settings{stored};
    CodeScrollContainer container;
    const std::shared_ptr<ViewerModel> viewer = std::make_shared<ViewerModel>(settings);
    QImage image{1360, 840, QImage::Format_RGB32};
};

// ---------------------------------------------------------------------------------------------------- Beside Git

void git(benchmark::State& state, int lines, const QStringList& revisions) {
    // Built before the loop, and with it the repository, so the time is that of the process alone.
    const auto command =
        Git::localCommand(QStringList("diff") + revisions + QStringList{"--", "file.cpp"}, changedFile(lines).path(), {});
    for (auto _ : state) benchmark::DoNotOptimize(process::run(command));
}

void open(benchmark::State& state, int lines, const DiffRequest::Source& source) {
    const DiffRequest request = changedFile(lines).request(source);
    Viewer shown;
    // Opening and closing are watched apart, because just the opening is reported in full, while
    // the longest time counts for both.
    MainThread opening, closing;
    for (auto _ : state) {
        opening.begin();
        shown.viewer->display(request);
        shown.wait();
        shown.paint();
        opening.end();
        // The check and the closing are not part of the time that is compared with Git.
        state.PauseTiming();
        // The number of changes is known beforehand: 100,000 lines give 14,286 and the hardly
        // changed file gives 54,000 / 3000 = 18. A viewer that is fast because it shows less fails
        // here.
        if (shown.viewer->hunkCount != (lines == hardlyChanged ? lines / 3000 : (lines + 6) / 7))
            state.SkipWithError("not all changes are shown");
        closing.begin();
        shown.viewer->close();
        // Waits for the work that closing leaves behind, which would otherwise fall into the next
        // opening.
        shown.wait();
        closing.end();
        state.ResumeTiming();
    }
    opening.tell(state);
    state.counters["longest ms"] = std::max(opening.longestMilliseconds(), closing.longestMilliseconds());
}

// Here Git is done in 2 ms, so there is nothing to compare with.
BENCHMARK_CAPTURE(open, smallChange, usual, DiffRequest::Worktree{"HEAD"})->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(open, smallCommit, usual, DiffRequest::Commit{"HEAD", "HEAD~"})->Unit(benchmark::kMillisecond)->UseRealTime();

// Registers both sides under one name. The functions keep copies of the arguments, since they run
// after this one has returned.
void compare(const std::string& name, int lines, const QStringList& revisions, const DiffRequest::Source& source) {
    const auto add = [&](const char* whose, const auto& run) {
        benchmark::RegisterBenchmark((name + whose).c_str(), run)->Unit(benchmark::kMillisecond)->UseRealTime();
    };
    add("/git", [=](auto& state) { git(state, lines, revisions); });
    add("/ours", [=](auto& state) { open(state, lines, source); });
}

// The whole window over one project, with faked surroundings. `project` is set in the list of the
// constructor, but is still made at its place among the members, after the fakes, the application
// and the store.
struct WholeWindow {
    explicit WholeWindow(const ChangedFile& repo) : project(std::make_shared<Project>(repo.location())) {
        // The project has to be in the store before it is selected. `settle` then ends the loading
        // which that sets off, so a benchmark starts from a quiet window.
        store->projects.modify([&](auto& all) { all.append(project); });
        Viewing::select(*store, *project);
        settle();
    }
    void settle() {
        // Three things may still be going on: the viewer loads, the project refreshes, or
        // something runs in the background. Only then are the views brought up to date and
        // painted, as they show the results.
        test::waitFor(
            [&] { return !store->viewer->isLoading.peek() && !project->isRefreshing.peek() && backgroundCalls() == 0; });
        probe.settle();
        probe.host().render(&image, {}, {}, QWidget::DrawChildren);
    }

    FakesScope fakes;
    QApplication& application = test::application();
    const std::shared_ptr<AppStore> store = AppStore::make();
    const std::shared_ptr<Project> project;
    view::Probe probe{View(RootView()).provide(store.get()), {1360, 840}};
    QImage image{1360, 840, QImage::Format_RGB32};
};

// From file to file: all that hears of another document has its say, and the last one has to go.
void openInWindow(benchmark::State& state) {
    WholeWindow window(changedFile(largest));
    MainThread thread;
    for (bool isOther = false; auto _ : state) {
        // Starts with the smaller file and then alternates, so the file asked for is never the one
        // already shown.
        isOther = !isOther;
        thread.begin();
        window.store->viewer->display(changedFile(isOther ? largestEdited : largest).request(DiffRequest::Worktree{"HEAD"}));
        window.settle();
        thread.end();
    }
    // Either file is far above this, with 14,286 or 7,858 changes, so it does not matter which one
    // came last.
    if (window.store->viewer->hunkCount.peek() < 1000) state.SkipWithError("not shown");
    thread.tell(state);
}
BENCHMARK(openInWindow)->Unit(benchmark::kMillisecond)->UseRealTime();

// Leaves one change after the other out of the next commit.
void untick(benchmark::State& state) {
    WholeWindow window(changedFile(largest));
    window.store->viewer->display(changedFile(largest).request(DiffRequest::Worktree{"HEAD"}));
    window.settle();
    QApplication::processEvents();                 // nobody clicks in the moment in which it appears
    window.settle();
    MainThread thread;
    for (int hunk = 0; auto _ : state) {
        thread.begin();
        // Each iteration takes the next change. Toggling the same one again would put it back into
        // the commit. The fixed 200 iterations stay far below the 14,286 changes there are.
        window.store->viewer->toggleCommitHunk(hunk++);
        window.settle();
        thread.end();
    }
    if (window.project->ticks.choices().leftOut.isEmpty()) state.SkipWithError("nothing left out");
    thread.tell(state);
}
BENCHMARK(untick)->Unit(benchmark::kMillisecond)->Iterations(200);

// ---------------------------------------------------------------------------------------------------- On the main thread

struct OpenFile : Viewer {
    // Writes the text into the folder of the viewer and waits until it is loaded, so a benchmark
    // begins with an open file.
    explicit OpenFile(int lines) {
        QByteArray text;
        for (int i = 0; i < lines; i++)
            text += "line " + QByteArray::number(i) + " of a long text without any special thing in it\n";
        folder.write("file.txt", text);
        viewer->display({.root = folder.location(), .path = "file.txt", .source = DiffRequest::File()});
        wait();
    }
};

void save(benchmark::State& state) {
    OpenFile open(55'000);                         // 3 MB
    for (auto _ : state) {
        state.PauseTiming();
        open.container.canvas->placeCaret(100, 0);
        open.viewer->editor->edit({{100, 0}, {100, 0}, "x"}, EditorSession::Kind::typing, {});
        state.ResumeTiming();
        if (open.viewer->typed->save() != TextState::saved) state.SkipWithError("not saved");
    }
}
BENCHMARK(save)->Unit(benchmark::kMillisecond)->UseRealTime();

// A letter more or less in the find bar, until what it finds is painted.
void search(benchmark::State& state, Viewer& open, const QString& text) {
    open.container.scrollToRow(99'900, false, 0);  // most of what is found stands above
    MainThread thread;
    for (int letters = int(text.size()); auto _ : state) {
        thread.begin();
        // Goes between the whole text and one letter less: `any` is searched as `an`, `any`, `an`
        // and so on. A text of one letter would leave an empty query.
        letters = letters == text.size() ? letters - 1 : letters + 1;
        open.viewer->find->count.set(-1);           // until the worker has answered
        open.viewer->find->query.set(text.first(letters));
        open.viewer->find->update(true);
        // Ends when a count of zero or more has replaced the -1 set above; without that, the count
        // of the last query would end the wait at once.
        test::waitFor([&] { return open.viewer->find->count.peek() >= 0; });
        open.paint();
        thread.end();
    }
    // Checks the last query, which may be the shorter one.
    if (open.viewer->find->count.peek() == 0) state.SkipWithError("nothing found");
    thread.tell(state);
}
void searchFile(benchmark::State& state, const QString& text) {
    OpenFile open(100'000);
    search(state, open, text);
}
// The number of the last line stands in that line alone. One letter less, 9999, is also found in
// 9999, 19999 and so on.
BENCHMARK_CAPTURE(searchFile, foundOnce, "99999")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(searchFile, foundInEachLine, "any")->Unit(benchmark::kMillisecond)->UseRealTime();

// Takes the comparison with 100,000 lines, as `search` first scrolls to row 99,900.
void searchComparison(benchmark::State& state, const QString& text) {
    Viewer open;
    open.viewer->display(changedFile(largest).request(DiffRequest::Worktree{"HEAD"}));
    open.wait();
    search(state, open, text);
}
BENCHMARK_CAPTURE(searchComparison, foundOnce, "99999")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(searchComparison, foundInEachLine, "any")->Unit(benchmark::kMillisecond)->UseRealTime();

// Something that changes how a large comparison looks, until it is painted.
void change(benchmark::State& state, const std::function<void(Viewer&)>& act, int lines = largest) {
    // The comparison is loaded and painted once before the loop, so what is measured is the change
    // alone. `act` is called again and again on the same viewer and has to leave something to do
    // for its next call.
    Viewer open;
    open.viewer->display(changedFile(lines).request(DiffRequest::Worktree{"HEAD"}));
    open.wait();
    open.paint();
    MainThread thread;
    for (auto _ : state) {
        thread.begin();
        act(open);
        open.wait();
        open.paint();
        thread.end();
    }
    thread.tell(state);
}
// Each key, and the comparison that follows some time later.
void type(benchmark::State& state, bool isComparedAgain) {
    // Made before the viewer and moved by hand, so what waits for a time to pass after a key
    // starts when this benchmark says so.
    FakeClock clock;
    change(state, [&, line = 0](Viewer& open) mutable {
        line = (line + 100) % 20'000;
        open.container.canvas->placeCaret(line, 4);
        // The edit is made inside the function that `change` is given, and its result is handed
        // back as a list of one.
        open.viewer->editor->change(line, [&] {
            return QList{open.viewer->editor->edit({{line, 4}, {line, 4}, "x"}, EditorSession::Kind::typing, {})};
        });
        // Without this step the clock stands still, and `keys` measures the typing alone.
        if (isComparedAgain) clock.advance(std::chrono::milliseconds(150));
    }, largestEdited);
}
BENCHMARK_CAPTURE(type, keys, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type, keysAndComparisons, true)->Unit(benchmark::kMillisecond);

void toggleUnified(benchmark::State& state) {
    // Each call flips the view, so the result is the mean of both directions.
    change(state, [](Viewer& open) { open.viewer->toggleUnified(); });
}
BENCHMARK(toggleUnified)->Unit(benchmark::kMillisecond);
void toggleFolds(benchmark::State& state) {
    change(state, [](Viewer& open) { open.viewer->toggleFoldUnchanged(); });
}
BENCHMARK(toggleFolds)->Unit(benchmark::kMillisecond);
void toggleWrapping(benchmark::State& state) {
    change(state, [](Viewer& open) { open.viewer->toggleWrapLines(); });
}
BENCHMARK(toggleWrapping)->Unit(benchmark::kMillisecond);
void resizeWrapped(benchmark::State& state) {
    change(state, [isNarrow = false](Viewer& open) mutable {
        // Set in each call, but from the second on it has that value already.
        open.settings.viewer.wrapLines.set(true);
        // The container starts with a width of 1360, so the first call narrows it, and each later
        // one changes the width too.
        isNarrow = !isNarrow;
        open.container.resize(isNarrow ? 1200 : 1360, 840);
    });
}
BENCHMARK(resizeWrapped)->Unit(benchmark::kMillisecond);

// Lines that have to be measured, since a font decides how wide they are.
void wrapChinese(benchmark::State& state) {
    Viewer open;
    // Switched on before the file is opened, so the wrapping is part of the opening.
    open.settings.viewer.wrapLines.set(true);
    QByteArray text;
    // Lines repeat a sentence of 15 characters one to nine times, so some stay short and others
    // reach 135 characters and more.
    for (int i = 0; i < int(state.range(0)); i++)
        text += "第 " + QByteArray::number(i) + " 行：" + QByteArray("今天天气很好，我们去公园散步。").repeated(1 + i % 9) + '\n';
    open.folder.write("file.txt", text);
    MainThread thread;
    for (auto _ : state) {
        thread.begin();
        open.viewer->display({.root = open.folder.location(), .path = "file.txt", .source = DiffRequest::File()});
        open.wait();
        open.paint();
        // Closing counts as well, and makes the next iteration open the file anew.
        open.viewer->close();
        thread.end();
    }
    thread.tell(state);
}
// Ten times the lines, which shows how the cost grows with them.
BENCHMARK(wrapChinese)->Arg(5000)->Arg(50'000)->Unit(benchmark::kMillisecond);

// A page further down, painted.
void pageDown(benchmark::State& state, bool unified, bool folded, bool wrapped) {
    Viewer open;
    // All three settings are set before the file is displayed, so no switching between views falls
    // into the measured loop.
    open.settings.viewer.unified.set(unified);
    open.settings.viewer.foldUnchanged.set(folded);
    open.settings.viewer.wrapLines.set(wrapped);
    open.viewer->display(changedFile(largest).request(DiffRequest::Worktree{"HEAD"}));
    open.wait();
    open.paint();
    MainThread thread;
    for (auto _ : state) {
        thread.begin();
        // Moves 800 in a height of 840, so a strip of 40 stays in view.
        open.container.scrollBy({0, 800});
        open.paint();
        thread.end();
    }
    thread.tell(state);
}
// A fixed number of pages gives each variant the same way down, 500 times 800, however fast it is.
BENCHMARK_CAPTURE(pageDown, sideBySide, false, false, false)->Unit(benchmark::kMillisecond)->Iterations(500);
BENCHMARK_CAPTURE(pageDown, unified, true, false, false)->Unit(benchmark::kMillisecond)->Iterations(500);
BENCHMARK_CAPTURE(pageDown, foldedAndWrapped, false, true, true)->Unit(benchmark::kMillisecond)->Iterations(500);

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    // `git diff HEAD` and a worktree source with HEAD both compare the files with the last commit.
    compare("7 MB changed", largest, {"HEAD"}, DiffRequest::Worktree{"HEAD"});
    compare("4 MB changed", largestEdited, {"HEAD"}, DiffRequest::Worktree{"HEAD"});
    compare("4 MB hardly changed", hardlyChanged, {"HEAD"}, DiffRequest::Worktree{"HEAD"});
    // Git is given the older revision first, the source of the viewer the newer one. Both mean the
    // step from `HEAD~` to `HEAD`.
    compare("7 MB committed", largest, {"HEAD~", "HEAD"}, DiffRequest::Commit{"HEAD", "HEAD~"});
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
