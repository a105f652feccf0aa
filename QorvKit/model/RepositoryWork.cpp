/*
 * Keeps one `RepositoryWork` for each project key in a map that lives as long as the program, so
 * callbacks may hold a bare `this`. Most states are begun by a function that returns a shared
 * pointer and end when its last copy goes, whether the work finished, failed or was cancelled.
 * `enter` combines them: it takes the gates, then waits for Git to be done with the files and for
 * texts to be written. Hooks that Git runs come in through the hook door and keep their tree still
 * in the same way.
 */
#include "model/RepositoryWork.h"

#include "git/HookDoor.h"
#include "platform/processes/helpers.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHConnection.h"

#include <QDateTime>

#include <algorithm>
#include <map>
#include <mutex>

namespace qorv {

namespace {

constexpr std::chrono::seconds longestSilence(3);          // of a disk

// By key, in an order that all share: two who want the same repositories never wait for each other.
using Places = std::map<QString, std::shared_ptr<RepositoryWork>>;

Places& places() {
    static Places all;
    return all;
}

// A repository that is named twice ends up once in the map, so nobody waits for a gate that he
// holds himself.
Places placesOf(const QList<Location>& repositories) {
    Places found;
    for (const Location& repository : repositories) found[repository.projectKey()] = RepositoryWork::of(repository);
    return found;
}

// Runs with the last copy, wherever that is: also when its task never began.
std::shared_ptr<void> atLast(std::function<void()> end) {
    // The pointer is null, but a `shared_ptr` with a deleter counts its owners all the same and
    // calls it at the end. It must therefore not be tested for null to see whether something is
    // held.
    return {nullptr, [end = std::move(end)](void*) { end(); }};
}

Task<std::shared_ptr<void>> keepStillForHook(Location tree, Git::Others others) {
    const auto work = RepositoryWork::of(tree);
    // Waits before it takes its own hold, or it would wait for itself.
    if (others == Git::Others::awaited) co_await work->movesAgain();
    co_return work->keepStill();
}

}  // namespace

std::shared_ptr<RepositoryWork> RepositoryWork::of(const Location& repository) {
    // Those of a push, say, or of a new worktree: the user goes on with the files meanwhile.
    static std::once_flag heedsHooks;
    std::call_once(heedsHooks, Git::openHookDoor, keepStillForHook);
    auto& work = places()[repository.projectKey()];
    if (!work) work = std::make_shared<RepositoryWork>();
    return work;
}

// ---------------------------------------------------------------------------------------------------- The activity

QString RepositoryWork::Activity::pleaseWait() const { return fill(say("Wait for “%1” to finish", "请等“%1”完成"), title); }

bool RepositoryWork::run(const QString& title, bool canStop, std::weak_ptr<void> owner, MakeTask body) {
    if (activity.peek()) return false;
    activity.set(Activity{title, canStop});
    if (backgroundFetch.running()) {
        backgroundFetch.cancel();
        fetchedAt.reset();                         // it is due again
    }
    // Belongs to the task from here on, so the activity is cleared even if the owner is gone
    // before the body begins.
    auto ended = atLast([this] { activity.set({}); });
    running = spawn(std::move(owner), [this, body = std::move(body), ended = std::move(ended)]() mutable -> Task<> {
        // Cancelling only asks the fetch to end. The body must not start beside it.
        co_await backgroundFetch.ended();
        co_await body();
    });
    return true;
}

void RepositoryWork::stop() {
    auto next = activity.peek();
    if (!next || !next->canStop) return;
    // While helpers are watched, only they are interrupted: the task goes on and the activity
    // isn't marked as stopping.
    if (const auto kept = helpers.lock()) return kept->interrupt();
    // The first call marks the activity and cancels the task. Only a second one during a push
    // finds the mark and sets the flag that ends it.
    if (next->sends && next->isStopping) *endOfSending = true;
    next->isStopping = true;
    activity.set(next);
    running.cancel();
}

std::shared_ptr<std::atomic<bool>> RepositoryWork::beginSending() {
    if (auto next = activity.peek()) {
        next->sends = true;
        activity.set(next);
    }
    // A new flag each time, so that the end of an earlier push doesn't reach this one.
    return endOfSending = std::make_shared<std::atomic<bool>>(false);
}

void RepositoryWork::changeActivity(std::optional<bool> canStop, std::optional<bool> changesFiles) {
    auto next = activity.peek();
    if (!next) return;
    next->canStop = canStop.value_or(next->canStop);
    next->changesFiles = changesFiles.value_or(next->changesFiles);
    activity.set(next);
}

std::shared_ptr<void> RepositoryWork::beginCommit() {
    // New flags for each commit, as those of the last one may still be set.
    stopOfCommit = std::make_shared<std::atomic<bool>>(false);
    endOfCommit = std::make_shared<std::atomic<bool>>(false);
    isCommitting.set(true);
    slowCommit = after(std::chrono::seconds(2), [this] { isCommitSlow.set(true); });
    return atLast([this] {
        slowCommit = {};
        isCommitSlow.set(false);
        isStoppingCommit.set(false);
        isCommitting.set(false);
    });
}

void RepositoryWork::stopCommit() {
    if (!isCommitting.peek()) return;
    // `exchange` gives the value from before: false on the first call, which only asks for a stop,
    // and true on the second, which also ends the commit.
    if (stopOfCommit->exchange(true)) *endOfCommit = true;
    isStoppingCommit.set(true);
}

// ---------------------------------------------------------------------------------------------------- Changing files

Task<RepositoryWork::Hold> RepositoryWork::enter(QList<Location> repositories) {
    Hold hold;
    const Places all = placesOf(repositories);
    // The gates come first and are held during the waits below, so nobody else can enter in
    // between. The map is sorted by key, which gives everybody the same order.
    for (const auto& [key, work] : all) hold.push_back(co_await work->gate.enter());
    for (const auto& [key, work] : all) co_await work->movesAgain();
    // At most three seconds for each repository. After that the work begins although a text may
    // still be on its way.
    for (const auto& [key, work] : all) co_await until([&] { return *work->textsOnTheirWay == 0; }, longestSilence);
    for (const Location& repository : repositories) SSHConnection::tryAgain(repository);
    co_return hold;
}

std::optional<RepositoryWork::Hold> RepositoryWork::tryEnter(const QList<Location>& repositories) {
    Hold hold;
    for (const auto& [key, work] : placesOf(repositories)) {
        auto one = work->isStill() ? std::nullopt : work->gate.tryEnter();
        // Leaving here drops `hold` and with it the gates entered so far, so a failed try keeps
        // nothing locked.
        if (!one) return {};
        hold.push_back(std::move(*one));
    }
    return hold;
}

std::shared_ptr<void> RepositoryWork::keepStill(Whose git) {
    // Our Git joining that of others is news too: `stilled` is then posted a second time, while
    // `moved` comes once, after the last hold. Others joining ours change nothing, and the
    // repository still counts as still for us.
    const bool isNews = !isStill() || (git == Whose::Ours && whoseGit == Whose::Others);
    if (isNews) whoseGit = git;
    stillHolds.set(stillHolds.peek() + 1);
    stillTimes++;
    // Posted after the count has gone up, so that listeners who ask `isStill` get true.
    if (isNews) stilled().post(*this);
    return atLast([this] {
        // Must be asked before the count goes down, since with the last hold gone it would be
        // false.
        if (isStillForUs()) endOfOurs = QDateTime::currentSecsSinceEpoch();
        stillHolds.set(stillHolds.peek() - 1);
        if (!isStill()) moved().post(*this);
    });
}

std::shared_ptr<void> RepositoryWork::awaitText() {
    textsOnTheirWay.set(textsOnTheirWay.peek() + 1);
    return atLast([this] { textsOnTheirWay.set(textsOnTheirWay.peek() - 1); });
}

QString RepositoryWork::whatKeepsStill() const {
    if (isCommitting.peek()) return say("Committing…", "正在提交…");
    // An activity that neither changes files nor sends, such as a fetch, isn't what keeps the
    // files still, so its title would mislead.
    if (const auto& running = activity.peek(); running && (running->changesFiles || running->sends)) return running->title;
    return say("Working with Git elsewhere…", "其他程序正在使用 Git…");
}

std::shared_ptr<process::Helpers> RepositoryWork::watchHelpers() {
    const auto watched = std::make_shared<process::Helpers>();
    helpers = watched;
    helperWatch = every(std::chrono::milliseconds(500), std::chrono::milliseconds(50), [this] {
        const auto kept = helpers.lock();
        // Only a weak pointer is kept here, so the watch stops by itself once the caller has let
        // go of the helpers.
        if (!kept) return helperWatch.stop();
        auto next = activity.peek();
        if (!next) return;
        next->helper = kept->running();
        // Can be stopped just while a hook or filter runs, because `stop` reaches nothing else
        // then.
        next->canStop = !next->helper.isEmpty();
        activity.set(next);
    });
    return watched;
}

Task<> RepositoryWork::movesAgain() const {
    return until([this] { return *stillHolds == 0; });
}

Signal<const RepositoryWork&>& RepositoryWork::stilled() {
    static Signal<const RepositoryWork&> signal;
    return signal;
}

Signal<const RepositoryWork&>& RepositoryWork::moved() {
    static Signal<const RepositoryWork&> signal;
    return signal;
}

std::shared_ptr<void> RepositoryWork::awaitUser() {
    questions++;
    return atLast([this] { questions--; });
}

bool RepositoryWork::isChanging() const {
    // An activity counts when it can't be stopped or sends commits. A plain fetch is neither, so
    // quitting may cut it off.
    return gate.busy() || isCommitting.peek() || (activity.peek() && (!activity.peek()->canStop || activity.peek()->sends));
}

void RepositoryWork::stopTalkingToServers() {
    for (const auto& [key, work] : places()) {
        work->backgroundFetch.cancel();
        const auto& activity = work->activity.peek();
        // Live helpers mean that Git is at work in the files, and such a task is left to finish.
        if (activity && activity->canStop && work->helpers.expired()) work->running.cancel();
    }
}

bool RepositoryWork::isAnyChanging() {
    return std::ranges::any_of(places(), [](const auto& place) { return place.second->isChanging(); });
}

}  // namespace qorv
