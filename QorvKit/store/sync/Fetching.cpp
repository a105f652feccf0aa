#include "store/sync/Fetching.h"

#include "git/branches/History.h"
#include "git/history/Log.h"
#include "git/remotes/Fetching.h"
#include "git/remotes/Remotes.h"
#include "git/remotes/Upstream.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/timers.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/branches/RemotesEditor.h"
#include "store/sync/Activity.h"
#include "store/sync/Advice.h"

namespace qorv::Fetching {

namespace {

struct Fetched {
    std::optional<int> toPull = {};                // commits that the checked-out branch lacks; none when it follows nothing
    bool fromNowhere = false;                      // there are no remotes
    QStringList missing = {};                      // remotes from which nothing came
    std::optional<Error> problem = {};             // with the one that the branch follows
};

Fetched fetchAndCount(const Location& repo) {
    Fetched fetched;
    const auto away = Git::fetchAll(repo);
    const auto branch = away.isEmpty() ? std::nullopt : Git::currentBranch(repo);
    const auto followed = branch ? Git::upstream(*branch, repo) : std::nullopt;
    for (const auto& remote : away) {
        fetched.missing.append(remote.name);
        if (followed && followed->remote == remote.name) fetched.problem = remote.problem;
    }
    const auto counts = quietly([&] { return Git::aheadBehind("HEAD", "@{upstream}", repo); });
    if (counts) fetched.toPull = counts->second;
    fetched.fromNowhere = Git::remotes(repo).isEmpty();        // a branch may follow another one of this repository
    return fetched;
}

}  // namespace

void fetch(AppStore& store, Project& project) {
    const QString title = say("Fetching…", "正在获取…");
    Activity::run(store, project, title, Activity::Stop::offered, [&store](std::shared_ptr<Project> kept) -> Task<> {
        const double begun = awakeAndAsleep();
        const auto fetched = co_await Activity::attempt([repo = kept->url] { return fetchAndCount(repo); });
        if (!fetched)
            co_return store.showError(say("Fetch failed", "获取失败"), *fetched.problem, advice(*fetched.problem));
        if (fetched->fromNowhere)
            co_return RemotesEditor::offer(store, say("This repository has no remote to fetch from", "这个仓库没有可获取的远程"));
        kept->work->fetchedAt = begun;
        const QString names = fetched->missing.join(say(", ", "、"));
        if (fetched->problem)        // whatever the others had, the branch may lack commits
            co_return store.showError(fill(say("Nothing could be fetched from %1", "无法从 %1 获取"), names), *fetched->problem,
                                      advice(*fetched->problem));
        const QString missing = names.isEmpty() ? QString() : fill(say(" · nothing came from %1", " · 未能从 %1 获取"), names);
        const QString news = !fetched->toPull       ? say("Fetched", "已获取")
                             : *fetched->toPull > 0 ? fill(say("Fetched · ↓%1 to pull", "已获取 · 有 %1 个提交可拉取"), *fetched->toPull)
                                                    : say("Fetched · up to date", "已获取 · 已是最新");
        store.showToast(news + missing);
    });
}

}  // namespace qorv::Fetching
