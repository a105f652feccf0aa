// The list of a group: a hundred repositories with fifty changed files each. No stretch of the main
// thread may take longer than 4 ms.

#include "model/Following.h"
#include "model/RowIds.h"
#include "model/Ticks.h"
#include "platform/testing/fakes.h"
#include "store/AppStore.h"
#include "store/groups/GroupList.h"
#include "store/groups/ShownGroup.h"
#include "support/application.h"
#include "ui/changes/GroupPanel.h"
#include "view/probe.h"
#include "worked.h"

#include <benchmark/benchmark.h>

namespace {

using namespace qorv;

constexpr QSizeF size(300, 1000);

// Files fall into five folders of ten, and every tenth is untracked: file 23 is
// src/part2/file23.cpp and modified, file 20 is untracked. `edited` ends up in the additions of
// each file, so another value makes a status that differs from the last one.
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

// A hundred projects below /code with the panel of their group. Their statuses are handed over
// directly instead of being read by Git, and each project is complete before it joins the store.
struct Scene {
    Scene() {
        test::application();
        qorv::fakes().animation = false;
        store = AppStore::make();
        for (int i = 0; i < 100; i++) {
            auto project = std::make_shared<Project>(Location::folder("/code/project-" + QString::number(i)));
            project->following.show(statusOf(i, 1));
            project->hasLoaded.set(true);
            store->projects.modify([&](auto& all) { all.append(project); });
        }
        store->projectGroups.set({"/code"});
        store->selectedProjectID.set(store->projects->first()->id);
        // The folder is the one that holds all the projects made above, and the same one is given
        // to the panel.
        store->group.folder.set("/code");
        probe = std::make_unique<view::Probe>(GroupPanel{.folder = "/code"}.provide(store.get()), size);
        follow();
    }
    void frame() {
        probe->settle();
        probe->host().render(&image, {}, {}, QWidget::DrawChildren);
    }

    // Until the list shows what was done.
    void follow() {
        // The first frame passes on what was just changed. The condition then has to be asked at
        // least four times before it can hold, because ++turns > 3 fails for the first three. This
        // gives the list time to notice that it is behind. The last frame draws the result.
        frame();
        test::waitFor(
            [&, turns = 0]() mutable { return ++turns > 3 && !store->group.list->isBehind() && backgroundCalls() == 0; });
        frame();
    }

    // Members are destroyed in reverse, so the probe is gone before the store it points to, and
    // the fakes are undone last.
    FakesScope fakes;
    std::shared_ptr<AppStore> store;
    std::unique_ptr<view::Probe> probe;
    QImage image{size.toSize(), QImage::Format_RGB32};
};

void scroll(benchmark::State& state) {
    Scene scene;
    for (int i = 0; auto _ : state) {
        // The direction turns after 1,000 rounds: rounds 0 to 999 scroll by -3, rounds 1,000 to
        // 1,999 by 3.
        scene.probe->wheel({130, 400}, i++ / 1000 % 2 ? 3 : -3);
        scene.frame();
    }
}
BENCHMARK(scroll)->Unit(benchmark::kMillisecond);

// Measures the action together with everything follow() waits for, not just the call itself. The
// round number is passed on so that an action can alternate, since repeating the same value would
// leave nothing to update.
void take(benchmark::State& state, const std::function<void(Scene&, int round)>& action) {
    Scene scene;
    scene.follow();
    MainThread thread;
    for (int round = 0; auto _ : state) {
        thread.begin();
        action(scene, round++);
        scene.follow();
        thread.end();
    }
    thread.tell(state);
}

void add(const char* name, const std::function<void(Scene&, int round)>& action) {
    // The action is captured by copy, because it runs only after add() has returned.
    benchmark::RegisterBenchmark(name, [action](benchmark::State& state) { take(state, action); })
        ->Unit(benchmark::kMillisecond)->UseRealTime();
}

}  // namespace

int main(int argc, char** argv) {
    // Even rounds fold the second repository, odd ones unfold it.
    add("fold a repository", [](Scene& scene, int round) {
        const QString id = RowIds::repository(scene.store->projects->at(1)->id);
        scene.store->group.folded.set(round % 2 ? QSet<QString>() : QSet<QString>{id});
    });
    add("type a letter of the filter",
        [](Scene& scene, int round) { scene.store->group.filter.set(round % 2 ? "file" : "file4"); });
    // The round number becomes the additions of all fifty files. The scene starts with 1 and round
    // 0 sets 0, so from the first round on each status differs from the one before.
    add("refresh one", [](Scene& scene, int round) { scene.store->projects->at(50)->following.show(statusOf(50, round)); });
    // Even rounds take the second change of the second project out, odd ones put it back.
    add("tick a file", [](Scene& scene, int round) {
        Project& project = *scene.store->projects->at(1);
        project.ticks.setIncluded(round % 2, {project.allChanges().at(1)});
    });
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
