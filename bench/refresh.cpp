// What a refresh costs where 30,000 files have changed, and one in a tree of 200,000 files, beside
// `git status`: until the list is shown, and on the main thread: in all, and the longest time without
// a look at what the user does, which has to stay below 4 ms.

#include "git/Command.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/testing/fakes.h"
#include "settings/ChangesSettings.h"
#include "store/AppStore.h"
#include "support/application.h"
#include "support/repository.h"
#include "ui/frame/ProjectPanel.h"
#include "ui/sidebar/FileTreePanel.h"
#include "view/probe.h"
#include "worked.h"

#include <benchmark/benchmark.h>

#include <fstream>

namespace qorv {
namespace {

using namespace view;

struct Files : test::Repository {
    void write(int count, const char* text) const {
        for (int i = 0; i < count; i++) {
            const QString folder = path(QString("src/folder%1").arg(i / 100));
            if (i % 100 == 0) files::makeFolders(folder);
            std::ofstream(pathToBytes(join(folder, QString("file%1.txt").arg(i))).toStdString()) << text << i << '\n';
        }
    }
};

struct ManyChanges : Files {
    ManyChanges() {
        write(30'000, "old ");
        commit("Begin");
        write(30'000, "new ");
    }
};

struct ManyFiles : Files {
    ManyFiles() {
        write(200'000, "old ");
        commit("Begin");
    }
};

template <class Made>
const test::Repository& the() {
    static const Made made;
    return made;
}

// Each round a file that was not there before, while `grows`.
struct Growth {
    const test::Repository& repo;
    bool grows;
    int count = 0;

    void next() {
        if (grows) repo.write(QString("src/one more/%1.txt").arg(++count), "new\n");
    }
    ~Growth() {
        if (grows) repo.remove("src/one more");
    }
};

void status(benchmark::State& state, const test::Repository& repo, bool grows) {
    const QStringList arguments = {"status", "--porcelain=v2", "--branch", "-z", "--untracked-files=all"};
    const process::Spawn command = Git::localCommand(arguments, repo.path(), {});
    Growth growth{repo, grows};
    for (auto _ : state) {
        growth.next();
        benchmark::DoNotOptimize(process::run(command));
    }
}

enum class Shown { changes, halves, files };       // the list, with the staging area, or with the tree of all files beside it

// The time ends when the list shows what is new; that of the main thread also counts what follows, as the line counts do.
void refresh(benchmark::State& state, const test::Repository& repo, bool grows, Shown shown) {
    FakesScope fakes;
    test::application();
    const auto store = AppStore::make();
    store->settings.changes.useStagingArea.set(shown == Shown::halves);
    store->sidebarVisible.set(shown == Shown::files);
    const auto project = std::make_shared<Project>(repo.location());
    project->files.expanded.set({"src", "src/folder1", "src/folder2"});
    store->attach(project);
    store->selectedProjectID.set(project->id);
    const View list = View(ProjectPanel{.project = project}).expand();
    const View tree = shown == Shown::files ? View(FileTreePanel{.project = project}).expand() : nothing;
    view::Probe probe(HStack({.spacing = 0}, {tree, list}).provide(store.get()), {640, 800});
    QImage image(640, 800, QImage::Format_RGB32);
    const auto show = [&] {
        probe.settle();
        probe.host().render(&image, {}, {}, QWidget::DrawChildren);
    };
    const auto rest = [&] {
        int idleTurns = 0;                         // one task sets off the next a turn later
        test::waitFor([&] { return (idleTurns = backgroundCalls() == 0 ? idleTurns + 1 : 0) > 10; });
        show();
    };
    const auto run = [&] {
        project->following.refresh();
        test::waitFor([&] { return !project->isRefreshing.peek(); });
        show();
    };
    run();
    rest();
    MainThread thread;
    Growth growth{repo, grows};
    for (auto _ : state) {
        growth.next();
        thread.begin();
        run();
        state.PauseTiming();
        rest();
        thread.end();
        state.ResumeTiming();
    }
    thread.tell(state);
}

template <class Made>
void add(const std::string& name, bool grows, Shown shown = Shown::changes) {
    const auto begin = [](const std::string& name, auto run) {
        benchmark::RegisterBenchmark(name.c_str(), run)->Unit(benchmark::kMillisecond)->UseRealTime();
    };
    begin(name + "/git", [=](benchmark::State& state) { status(state, the<Made>(), grows); });
    begin(name + "/ours", [=](benchmark::State& state) { refresh(state, the<Made>(), grows, shown); });
}

}  // namespace
}  // namespace qorv

int main(int argc, char** argv) {
    using namespace qorv;
    add<ManyChanges>("refresh, 30000 changed files", false);
    add<ManyChanges>("refresh, one new file among 30000 changed", true);
    add<ManyChanges>("refresh, the same with the staging area", true, Shown::halves);
    add<ManyFiles>("refresh, one new file among 200000", true);
    add<ManyFiles>("refresh, the same with the file tree", true, Shown::files);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
