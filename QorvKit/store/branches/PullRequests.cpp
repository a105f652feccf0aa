/*
 * Finds the web page for proposing a branch and opens it. A remote branch already says where it
 * is, so its page follows from the remote's address. A local one first needs its push plan, read
 * in the background, to learn its place on a remote.
 */
#include "store/branches/PullRequests.h"

#include "git/remotes/Hosting.h"
#include "git/remotes/PushPlan.h"
#include "git/remotes/Upstream.h"
#include "platform/desktop/desktop.h"
#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/sync/Activity.h"

#include <algorithm>

namespace qorv::PullRequests {

namespace {

// "origin/HEAD" is a pointer to the default branch and not a branch to propose. A remote missing
// from the map gives an empty address.
std::optional<QUrl> pageOf(const Git::RemoteBranch& place, const QMap<QString, QString>& remotes) {
    return place.branch == "HEAD" ? std::nullopt : Git::pullRequestURL(remotes.value(place.remote), place.branch);
}

// If no browser can be opened, the address goes to the pasteboard, so the user can still get to
// the page.
void show(AppStore& store, const std::optional<QUrl>& page, const QString& remote) {
    if (!page)
        return store.showToast(
            fill(say("Qorvel doesn't know the page for pull requests on %1", "Qorvel 不知道 %1 上拉取请求的页面"), remote));
    const QString address = page->toString(QUrl::FullyEncoded);
    if (!openAddress(address)) store.copyToPasteboard(address);
}

}  // namespace

// A quick test on the addresses alone, without running Git. For a local branch one fitting remote
// is enough, so open() may still find that the branch is pushed to another or not at all.
bool canOpen(const GitRef& ref, const QMap<QString, QString>& remotes) {
    if (ref.kind == GitRef::Kind::tag) return false;
    if (ref.kind == GitRef::Kind::local)
        return std::ranges::any_of(remotes,
                                   [&](const QString& url) { return Git::pullRequestURL(url, ref.shortName).has_value(); });
    const auto place = Git::splitRemoteBranch(ref.shortName, remotes.keys());
    return place && pageOf(*place, remotes);
}

void open(AppStore& store, Project& project, const GitRef& ref, const QMap<QString, QString>& remotes) {
    if (ref.kind != GitRef::Kind::local) {
        const auto place = Git::splitRemoteBranch(ref.shortName, remotes.keys());
        // A name that belongs to no known remote is passed over in silence; canOpen() is false for
        // it too.
        return place ? show(store, pageOf(*place, remotes), place->remote) : void();
    }
    spawn(store.weak_from_this(), [=, &store, kept = project.shared_from_this()]() -> Task<> {
        const auto plan =
            co_await Activity::attempt([branch = ref.shortName, repo = kept->url] { return Git::pushPlan(branch, {}, repo); });
        if (!plan) co_return store.showError(say("Could not open the page", "无法打开页面"), *plan.problem);
        // The plan knows a target, but the branch has not been seen there, so the page would have
        // nothing to compare.
        if (!plan->seen)
            co_return store.showToast(
                fill(say("Push %1 first · then it can be proposed", "请先推送 %1 · 然后才能创建拉取请求"), ref.shortName));
        // Uses the target's branch name, which may differ from the local one: "fix" pushed as
        // "menu-fix" needs the page of "menu-fix".
        show(store, pageOf({plan->target->remote, plan->target->branch()}, remotes), plan->target->remote);
    });
}

}  // namespace qorv::PullRequests
