#include "store/sync/BackgroundFetch.h"

#include "git/remotes/Syncing.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/sync/Activity.h"

namespace qorv {

using namespace std::chrono_literals;

static int running = 0;                            // of all windows

// A linked worktree shares the remote branches of its repository.
static bool canBeFetched(const Project& project) {
    return !project.isDerived.peek() && !project.worktreeOf.peek() && !project.needsAccess.peek() && project.hasLoaded.peek() &&
           !project.errorMessage.peek();
}

BackgroundFetch::BackgroundFetch(AppStore& store) : store(store) {}

void BackgroundFetch::setOn(bool isOn) {
    if (isOn == minutely.running()) return;
    if (!isOn) {
        soon.stop();
        return minutely.stop();
    }
    soon = after(5s, [this] { pass(); });
    minutely = every(60s, 10s, [this] { pass(); });
}

void BackgroundFetch::pass() {
    const int minutes = preference.track([this] { return store.settings.tools.autoFetchMinutes.get(); });
    if (minutes <= 0 || !minutely.running()) return;
    auto projects = store.projects.peek();
    std::ranges::stable_partition(projects, [this](const auto& project) { return project.get() == store.selectedProject(); });
    for (const auto& project : projects) {
        if (running >= 2) return;                  // the end of one of them begins the next pass
        const auto& work = *project->work;
        const bool isDue = !work.fetchedAt || awakeAndAsleep() - *work.fetchedAt >= minutes * 60;
        if (isDue && canBeFetched(*project) && !work.activity.peek() && !work.backgroundFetch.running()) fetch(project);
    }
}

void BackgroundFetch::fetch(const std::shared_ptr<Project>& project) {
    running++;
    project->work->fetchedAt = awakeAndAsleep();   // whatever comes of it: a server that is away is not asked every minute
    project->work->backgroundFetch = spawn([repo = project->url, window = std::weak_ptr(self)]() -> Task<> {
        const ScopeGuard ended([window] {
            running--;
            if (const auto kept = window.lock()) (*kept)->soon = after(0ms, [fetching = *kept] { fetching->pass(); });
        });
        co_await Activity::attempt([repo] { Git::fetchQuietly(repo); });
    });
}

}  // namespace qorv
