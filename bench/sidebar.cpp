// Frames of the sidebar: the tree of a repository of 10,000 files, all folders open, below forty projects. None may take longer
// than 4 ms.

#include "model/FileTreeIndex.h"
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "platform/files/paths.h"
#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "support/application.h"
#include "ui/sidebar/Sidebar.h"
#include "view/probe.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

constexpr QSizeF size(260, 1000);

struct Scene {
    // Fills the store by hand instead of reading repositories, so the folders need not exist and
    // no Git has to run. The first frame is drawn here as well, so that no benchmark counts the
    // building of the view.
    Scene() {
        test::application();
        qorv::fakes().animation = false;
        store = AppStore::make();
        for (int i = 0; i < 40; i++) {
            auto project = std::make_shared<Project>(Location::folder("/code/project-" + QString::number(i)));
            // Varies the rows: project 5 is 2 commits ahead and has 5 changes, while project 0 has
            // neither.
            RepoStatus status{.branch = "main", .ahead = i % 3};
            for (int change = 0; change < i % 7; change++) status.changes.append({.path = "src/" + QString::number(change)});
            project->following.show(status);
            store->projects.modify([&](auto& all) { all.append(project); });
        }
        QStringList paths;
        // Ten parts of 20 groups of 50 files: file 1234 lies in src/part1/group4, as 1234 / 50 is
        // 24 and 24 % 20 is 4.
        for (int i = 0; i < 10'000; i++) paths += QString("src/part%1/group%2/file%3.cpp").arg(i / 1000).arg(i / 50 % 20).arg(i);
        Project& first = *store->projects->first();
        first.files.index = std::make_shared<FileTreeIndex>(paths, QStringList());
        for (const auto& path : paths) {
            for (const auto& folder : ancestorPaths(path)) folders.insert(folder);
        }
        first.files.expanded.set(folders);
        store->selectedProjectID.set(first.id);
        probe = std::make_unique<view::Probe>(Sidebar{}.provide(store.get()), size);
        frame();
    }
    // Settles the view before it is drawn, so that a frame counts both what a change sets off and
    // the painting.
    void frame() {
        probe->settle();
        probe->host().render(&image, {}, {}, QWidget::DrawChildren);
    }
    Project& project() const { return *store->selectedProject(); }

    // The fakes come first and the probe after the store, because destruction runs backwards: the
    // view holds a bare pointer to the store and has to go before it.
    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    QSet<QString> folders;
    std::unique_ptr<view::Probe> probe;
    QImage image{size.toSize(), QImage::Format_RGB32};
};

void scrollTree(benchmark::State& state) {
    Scene scene;
    for (int i = 0; auto _ : state) {
        // The point lies in the lower part of the sidebar, where the tree is. The direction turns
        // after every 1,000 frames, so the scrolling does not run to one end and stay there.
        scene.probe->wheel({130, 800}, i++ / 1000 % 2 ? 3 : -3);
        scene.frame();
    }
}
BENCHMARK(scrollTree)->Unit(benchmark::kMillisecond);

void walkThroughTree(benchmark::State& state) {
    Scene scene;
    // Taken once, as selecting a row leaves the folders open. After the last row the walk begins
    // again at the first.
    const auto rows = scene.project().files.rows();
    for (int i = 0; auto _ : state) {
        scene.project().files.selectedID.set(rows[i++ % rows.size()].id);
        scene.frame();
    }
}
BENCHMARK(walkThroughTree)->Unit(benchmark::kMillisecond);

void openWholeTree(benchmark::State& state) {
    Scene scene;
    for (auto _ : state) {
        state.PauseTiming();
        scene.project().files.expanded.set({});
        // The closed tree has to be drawn as well, still outside the time, so that the timed frame
        // really goes from closed to open.
        scene.frame();
        state.ResumeTiming();
        scene.project().files.expanded.set(scene.folders);
        scene.frame();
    }
}
BENCHMARK(openWholeTree)->Unit(benchmark::kMillisecond);

void showMatches(benchmark::State& state) {
    Scene scene;
    // Ranked once before the loop, so the rounds time the showing of matches and not the search.
    const auto matches = Fuzzy::Candidates(scene.project().files.index->paths).rank("part3", 200);
    scene.project().files.filter.set("part3");
    for (int i = 0; auto _ : state) {
        // Leaves out the first match in every other round, so that each frame gets a list that
        // differs from the last.
        scene.project().files.matches.set(matches.sliced(i++ % 2));
        scene.frame();
    }
}
BENCHMARK(showMatches)->Unit(benchmark::kMillisecond);

void selectProject(benchmark::State& state) {
    Scene scene;
    for (int i = 0; auto _ : state) {
        // Goes round the first four projects. Scene gives a file index to the first alone, so one
        // round in four brings back the large tree.
        scene.store->selectedProjectID.set(scene.store->projects->at(i++ % 4)->id);
        scene.frame();
    }
}
BENCHMARK(selectProject)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
