#include "store/sync/BackgroundFetch.h"

#include "git/remotes/Fetching.h"
#include "git/remotes/NetworkPrograms.h"
#include "platform/files/prefs.h"
#include "settings/ToolSettings.h"
#include "store/AppStore.h"
#include "store/sync/Activity.h"

#include <mutex>

namespace qorv {

using namespace std::chrono_literals;

namespace {

// Two at a time in all windows together. A server that accepts and says nothing keeps its place only for a
// while, since others wait for it; but not without end.
constexpr int mostRunning = 8, mostPlaces = 2;
constexpr auto longestPlace = 10s;
int running = 0, places = 0;
QSet<QString> hosts;                               // at work: each does one at a time, since it has few shells

QString hostOf(const Project& project) {
    const auto target = project.url.sshTarget();
    return target ? target->address() : QString();
}

class Place {
   public:
    Place(const QString& host, Action next) : host(host), next(std::move(next)) {
        running++;
        places++;
        if (!host.isEmpty()) hosts.insert(host);
    }
    ~Place() {
        running--;
        hosts.remove(host);
        giveBack();
    }
    Place(const Place&) = delete;
    Place& operator=(const Place&) = delete;

    void giveBack() {
        if (std::exchange(isHeld, false)) places--;
        next();
    }

   private:
    const QString host;
    Action next;
    bool isHeld = true;
};

}  // namespace

// Where the user has gone to the network himself, by the programs that a repository names: it is known at the next start, too.
static void keepGoneToNetwork() {
    static const QString preference = "goneToNetwork";
    Git::GoneToNetwork gone;
    const QJsonObject kept = preferences().dictionary(preference).value_or(QJsonObject());
    for (auto one = kept.begin(); one != kept.end(); ++one) gone[one.key()] = one.value().toString();
    Git::setGoneToNetwork(gone, [](const Git::GoneToNetwork& latest) {
        onMain([latest] {
            QJsonObject all;
            for (const auto& [key, settings] : latest.asKeyValueRange()) all[key] = settings;
            preferences().set(preference, all);
        });
    });
}

// A linked worktree shares the remote branches of its repository.
static bool canBeFetched(const Project& project) {
    return !project.isDerived.peek() && !project.worktreeOf.peek() && !project.needsAccess.peek() && project.hasLoaded.peek() &&
           !project.errorMessage.peek();
}

BackgroundFetch::BackgroundFetch(AppStore& store) : store(store) {
    static std::once_flag once;
    std::call_once(once, keepGoneToNetwork);
}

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
        if (places >= mostPlaces || running >= mostRunning) return;          // the end of one of them begins the next pass
        const auto& work = *project->work;
        const bool isDue = !work.fetchedAt || awakeAndAsleep() - *work.fetchedAt >= minutes * 60;
        if (hosts.contains(hostOf(*project))) continue;
        if (isDue && canBeFetched(*project) && !work.activity.peek() && !work.backgroundFetch.running()) fetch(project);
    }
}

void BackgroundFetch::fetch(const std::shared_ptr<Project>& project) {
    project->work->fetchedAt = awakeAndAsleep();   // whatever comes of it: a server that is away is not asked every minute
    auto place = std::make_shared<Place>(hostOf(*project), alive([this] { soon = after(0ms, [this] { pass(); }); }));
    auto late = std::make_shared<Timer>(after(longestPlace, weakly(place, [held = place.get()] { held->giveBack(); })));
    project->work->backgroundFetch = spawn([repo = project->url, place = std::move(place), late = std::move(late)]() -> Task<> {
        co_await Activity::attempt([repo] { Git::fetchQuietly(repo); });
    });
}

}  // namespace qorv
