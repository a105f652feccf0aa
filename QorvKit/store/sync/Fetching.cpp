#include "store/sync/Fetching.h"

#include "git/history/Log.h"
#include "git/remotes/Fetching.h"
#include "git/remotes/Remotes.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/timers.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/branches/RemotesEditor.h"
#include "store/sync/Activity.h"

namespace qorv::Fetching {

namespace {

struct Fetched {
    int toPull = 0;                                // commits that the checked-out branch lacks; none when it follows nothing
    bool fromNowhere = false;                      // there are no remotes
    QStringList away = {};                         // remotes that could not be reached
};

Fetched fetchAndCount(const Location& repo) {
    QStringList away;
    for (const auto& remote : Git::fetchAll(repo)) away.append(remote.name);
    const auto counts = quietly([&] { return Git::aheadBehind("HEAD", "@{upstream}", repo); });
    return {.toPull = counts ? counts->second : 0, .fromNowhere = !counts && Git::remotes(repo).isEmpty(), .away = away};
}

}  // namespace

void fetch(AppStore& store, Project& project) {
    Activity::run(store, project, say("Fetching…", "正在获取…"), Activity::Stop::offered, [&store](std::shared_ptr<Project> kept) -> Task<> {
        const double begun = awakeAndAsleep();
        const auto fetched = co_await Activity::attempt([repo = kept->url] { return fetchAndCount(repo); });
        if (!fetched) co_return store.showError(say("Fetch failed", "获取失败"), *fetched.problem, Activity::advice(*fetched.problem));
        if (fetched->fromNowhere)
            co_return RemotesEditor::offer(store, say("This repository has no remote to fetch from", "这个仓库没有可获取的远程"));
        kept->work->fetchedAt = begun;
        const QString away = fetched->away.isEmpty() ? QString() : fill(say(" · %1 could not be reached", " · 无法连接 %1"), fetched->away.join(say(", ", "、")));
        store.showToast((fetched->toPull > 0 ? fill(say("Fetched · ↓%1 to pull", "已获取 · 有 %1 个提交可拉取"), fetched->toPull)
                                             : say("Fetched · up to date", "已获取 · 已是最新")) + away);
    });
}

}  // namespace qorv::Fetching
