#include "store/sync/Fetching.h"

#include "git/history/Log.h"
#include "git/remotes/Syncing.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/timers.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/sync/Activity.h"

namespace qorv::Fetching {

namespace {

// How many commits the checked-out branch lacks. None when it follows nothing.
int fetchAndCount(const Location& repo) {
    Git::fetchAll(repo);
    const auto counts = quietly([&] { return Git::aheadBehind("HEAD", "@{upstream}", repo); });
    return counts ? counts->second : 0;
}

}  // namespace

void fetch(AppStore& store, Project& project) {
    Activity::run(store, project, say("Fetching…", "正在获取…"), Activity::Stop::offered, [&store, kept = project.shared_from_this()]() -> Task<> {
        const double begun = awakeAndAsleep();
        const auto toPull = co_await Activity::attempt([repo = kept->url] { return fetchAndCount(repo); });
        if (!toPull) co_return store.showError(say("Fetch failed", "获取失败"), *toPull.problem, Activity::advice(*toPull.problem));
        kept->work->fetchedAt = begun;
        store.showToast(*toPull > 0 ? fill(say("Fetched · ↓%1 to pull", "已获取 · 有 %1 个提交可拉取"), *toPull)
                                    : say("Fetched · up to date", "已获取 · 已是最新"));
    });
}

}  // namespace qorv::Fetching
