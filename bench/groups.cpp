// Frames of the list of a group: a hundred repositories with fifty changed files each. None may take longer than 4 ms.

#include "model/RowIds.h"
#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "store/groups/GroupChanges.h"
#include "support/application.h"
#include "ui/changes/GroupPanel.h"
#include "view/probe.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

constexpr QSizeF size(300, 1000);

RepoStatus statusOf(int repository, int edited) {
    RepoStatus status{.branch = "main"};
    for (int file = 0; file < 50; file++)
        status.changes.append({.path = QString("src/part%1/file%2.cpp").arg(file / 10).arg(file),
                               .kind = file % 10 ? FileChange::Kind::modified : FileChange::Kind::untracked,
                               .additions = edited,
                               .deletions = repository,
                               .worktreeState = u'M'});
    return status;
}

struct Scene {
    Scene() {
        test::application();
        qorv::fakes().animation = false;
        store = AppStore::make();
        for (int i = 0; i < 100; i++) {
            auto project = std::make_shared<Project>(Location::folder("/code/project-" + QString::number(i)));
            project->status.set(statusOf(i, 1));
            project->hasLoaded.set(true);
            store->projects.modify([&](auto& all) { all.append(project); });
        }
        store->projectGroups.set({"/code"});
        store->selectedProjectID.set(store->projects->first()->id);
        store->selectedGroup.set("/code");
        probe = std::make_unique<view::Probe>(GroupPanel{.folder = "/code"}.provide(store.get()), size);
        frame();
    }
    void frame() {
        probe->settle();
        probe->host().render(&image, {}, {}, QWidget::DrawChildren);
    }

    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    std::unique_ptr<view::Probe> probe;
    QImage image{size.toSize(), QImage::Format_RGB32};
};

void scroll(benchmark::State& state) {
    Scene scene;
    for (int i = 0; auto _ : state) {
        scene.probe->wheel({130, 400}, i++ / 1000 % 2 ? 3 : -3);
        scene.frame();
    }
}
BENCHMARK(scroll)->Unit(benchmark::kMillisecond);

void fold(benchmark::State& state) {
    Scene scene;
    const QString id = RowIds::repository(scene.store->projects->at(1)->id);
    for (bool folded = false; auto _ : state) {
        folded = !folded;
        scene.store->groupFolded.set(folded ? QSet<QString>{id} : QSet<QString>());
        scene.frame();
    }
}
BENCHMARK(fold)->Unit(benchmark::kMillisecond);

void filter(benchmark::State& state) {
    Scene scene;
    for (int i = 0; auto _ : state) {
        scene.store->groupFilter.set(i++ % 2 ? "file" : "file4");
        scene.frame();
    }
}
BENCHMARK(filter)->Unit(benchmark::kMillisecond);

void refreshOne(benchmark::State& state) {
    Scene scene;
    for (int i = 0; auto _ : state) {
        scene.store->projects->at(50)->status.set(statusOf(50, i++));
        scene.frame();
    }
}
BENCHMARK(refreshOne)->Unit(benchmark::kMillisecond);

void tickOne(benchmark::State& state) {
    Scene scene;
    Project& project = *scene.store->projects->at(1);
    for (bool on = true; auto _ : state) {
        on = !on;
        project.setIncluded(on, {project.allChanges().at(1)});
        scene.frame();
    }
}
BENCHMARK(tickOne)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
