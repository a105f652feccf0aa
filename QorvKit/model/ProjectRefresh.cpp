// How a project follows the disk. Changes come in bursts: the first is told at once, then a short delay gathers what follows,
// and whatever comes while a refresh runs costs one more: at once when the user has done something, else after the delay.

#include "git/Files.h"
#include "git/Repositories.h"
#include "git/status/StaleIndex.h"
#include "model/Project.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

namespace qorv {

using namespace std::chrono_literals;

// To free thousands of files takes longer than a frame. A view holds the old ones until it is built anew.
template <class T>
static void freeElsewhere(T old, qsizetype files, const std::weak_ptr<void>& owner) {
    if (files < 1000) return;
    spawn(owner, [old = std::make_shared<T>(std::move(old))]() -> Task<> {
        co_await sleepFor(500ms);
        co_await background([&] { *old = T(); }, Lane::Quiet);
    });
}

void Project::refresh(double patience) {
    if (needsAccess.peek() || isDormant) return;
    if (isRefreshing.peek()) {
        refreshQueued = !url.isRemote() || seconds() - refreshBegan < patience;
        if (refreshQueued) return;
        refreshTask.cancel();
    }
    startWatching();
    isRefreshing.set(true);
    needsRefreshWhenVisible = false;
    scheduledRefresh.stop();                       // for what this one sees too
    refreshBegan = seconds();
    for (const auto& watching : {watch.get(), gitWatch.get()}) {
        if (watching) watching->tellNow();         // so that nothing of what it sees asks for another one later
    }
    refreshTask = spawn(weak_from_this(), [this] { return reload(); });
}

Task<> Project::upToDate() const {
    while (isRefreshing.peek()) co_await refreshTask.ended();
}

void Project::scheduleRefresh() {
    if (scheduledRefresh.running()) return;
    // A build, or a save at every letter, must not keep a core busy where a refresh takes long.
    const double rest = std::max(1.0, 5 * (lastRefresh - refreshBegan)), sinceLast = seconds() - lastRefresh;
    const auto delay = std::chrono::milliseconds(sinceLast < rest - 0.25 ? int(1000 * (rest - sinceLast)) : 250);
    scheduledRefresh = after(delay, weakly(shared_from_this(), [this] {
        if (isRefreshing.peek()) {
            changedMeanwhile = true;
        } else if (isVisibleProvider()) {
            refresh();
        } else {
            needsRefreshWhenVisible = true;
        }
    }));
}

Task<> Project::reload() {
    const bool hadFailed = errorMessage.peek().has_value();
    std::optional<QString> problem;
    try {
        co_await readStatus();
    } catch (const Error& error) {
        problem = error.text;
    }
    if (!problem) watchAgain(hadFailed);
    errorMessage.set(problem);
    hasLoaded.set(true);
    isRefreshing.set(false);
    lastRefresh = seconds();

    reloadStaleLog();
    if (comparison.peek() && !comparison.peek()->other) loadComparison();
    if (onRefreshed) onRefreshed(*this);
    const bool wasMissed = std::exchange(isSeenByRefresh, false) && problem;
    if (std::exchange(changedMeanwhile, false) || wasMissed) scheduleRefresh();
    if (std::exchange(refreshQueued, false)) refresh();
}

Task<> Project::readStatus() {
    if (watch && watch->lostRoot()) gitDirectory.reset();                // what is there now may be another repository
    if (!url.isRemote()) co_await findGitDirectory();                    // a host's status does without: one way less
    const double begun = seconds();
    auto [next, isCounted, made] = co_await background(
        [repo = url, directory = gitDirectory, split = usesStagingArea.peek(), known = lineCounts, shown = status.peek(),
         list = listingMaker(listedFilter.peek())] {
            RepoStatus status = Git::status(directory, split, repo);
            const bool isCounted = Git::putCounts(status, known, repo);
            if (status == shown) return std::tuple(shown, isCounted, PreparedListing());       // the same lists are quickly compared
            PreparedListing made = list(status);
            return std::tuple(std::move(status), isCounted, std::move(made));
        });
    if (seconds() - begun > 0.3) freshenIndex();
    co_await prefillMergeMessage(next.operation);
    if (!isCounted) countLines();
    if (std::exchange(heardOfFiles, false) && next == status.peek()) leaveOutIgnored();

    const RepoStatus& last = status.peek();
    if (next != last) {
        if (url.isRemote()) {                      // nobody watches its folder
            fileIndexStale = true;
            if (next.headOID != last.headOID || next.branch != last.branch) markLogStale();
        }
        show(std::move(next), std::move(made));
    }
    pruneInclusion();
}

void Project::show(RepoStatus next, PreparedListing made) {
    std::swap(prepared, made);
    status.modify([&](RepoStatus& shown) { std::swap(shown, next); });
    const qsizetype files = next.changes.size();
    freeElsewhere(std::pair(std::move(next), std::move(made)), files, weak_from_this());
}

// Until the rows are made, the list and all that is done in it keep to the filter before.
void Project::applyFilter() {
    constexpr qsizetype few = 1000;                // files that are listed within a frame
    filtering.cancel();
    if (listedFilter.peek() == filter.peek()) return;
    if (status.peek().changes.size() < few) return listedFilter.set(filter.peek());
    filtering.replace(weak_from_this(), [this, text = filter.peek()]() -> Task<> {
        PreparedListing made = co_await background([shown = status.peek(), list = listingMaker(text)] { return list(shown); });
        std::swap(prepared, made);
        listedFilter.set(text);
        const qsizetype files = made.listing.all.size();
        freeElsewhere(std::move(made), files, weak_from_this());
    });
}

Task<> Project::findGitDirectory() {
    if (gitDirectory) co_return;
    gitDirectory = co_await background([repo = url] { return Git::gitDirectory(repo); });
    co_await watchGitFolders();
}

// The list does not wait for it. One that was changed meanwhile has asked for a count of its own, which then has less to do.
void Project::countLines() {
    counting.queue(weak_from_this(), [this]() -> Task<> {
        const RepoStatus asked = status.peek();
        auto [counted, known, made] = co_await background([asked, before = lineCounts, repo = url, list = listingMaker(listedFilter.peek())] {
            RepoStatus status = asked;
            Git::KnownCounts known = Git::countLines(status, before, repo);
            if (status == asked) return std::tuple(asked, std::move(known), PreparedListing());
            PreparedListing made = list(status);
            return std::tuple(std::move(status), std::move(known), std::move(made));
        });
        std::swap(lineCounts, known);
        const qsizetype files = known.size();
        freeElsewhere(std::move(known), files, weak_from_this());
        const bool isCurrent = asked.changes.constData() == status.peek().changes.constData();
        if (isCurrent && counted != asked) show(std::move(counted), std::move(made));
    });
}

// Once for each index: many files take long, whatever it knows of them.
void Project::freshenIndex() {
    if (url.isRemote() || !gitDirectory || std::exchange(freshenedIndex, true)) return;
    freshening.replace(weak_from_this(), [this]() -> Task<> {
        const auto fresh = co_await background([repo = url, directory = *gitDirectory] { return Git::FreshIndex::make(directory, repo); });
        const auto alone = RepositoryWork::tryEnter({url});
        if (fresh && alone) co_await background([fresh] { return fresh->putInPlace(); });
    });
}

// The files that were written mean nothing to Git: perhaps a build has begun. The folder of the file that is shown stays watched.
void Project::leaveOutIgnored() {
    if (!watch || watch->leavesOut() || showsIgnored) return;
    findingIgnored.replace(weak_from_this(), [this]() -> Task<> {
        QStringList folders = co_await background([repo = url] { return quietly([&] { return Git::ignoredFolders(repo); }); });
        if (const auto& shown = browsedPath.peek()) {
            folders.removeIf([&](const QString& folder) { return shown->startsWith(folder + '/'); });
        }
        for (QString& folder : folders) folder = join(url.path(), folder);
        if (watch) watch->leaveOut(folders);
    });
}

// The message that Git proposes for a merge goes into an empty box, and goes away with the merge unless the user has changed it.
Task<> Project::prefillMergeMessage(std::optional<RepoOperation> operation) {
    if (operation != RepoOperation::merge) {
        if (prefilledMessage && commitMessage.peek() == *prefilledMessage) commitMessage.set({});
        prefilledMessage.reset();
        co_return;
    }
    const auto isWanted = [this] { return trim(commitMessage.peek()).isEmpty(); };
    if (status.peek().operation == RepoOperation::merge || !isWanted()) co_return;
    co_await findGitDirectory();
    if (!gitDirectory) co_return;
    const auto message = co_await background([directory = *gitDirectory] { return Git::mergeMessage(directory); });
    if (!message || !isWanted()) co_return;
    commitMessage.set(*message);
    prefilledMessage = message;
}

void Project::markLogStale() {
    // An empty log that is being looked at waits for its first commit.
    if (log.wasRead() || tab.peek() == ProjectTab::log) log.isStale = true;
}

void Project::startWatching() {
    if (isDormant) return;
    if (url.isRemote()) {
        startPolling();
        return;
    }
    if (watch || needsAccess.peek()) return;
    watch = std::make_unique<RepositoryWatch>(url.path(), teller());
    if (gitFolders) gitWatch = std::make_unique<RepositoryWatch>(*gitFolders, teller());
}

void Project::stopWatching() {
    watch.reset();
    gitWatch.reset();
    pollTimer = {};
}

// A folder that was gone, or on a disk that was, has come back. Another may have taken its place before anybody missed it.
void Project::watchAgain(bool wasAway) {
    const auto isOver = [&](const auto& old) { return old && (old->lostRoot() || (wasAway && !old->complete())); };
    if (!isOver(watch) && !isOver(gitWatch)) return;
    stopWatching();
    startWatching();
}

Task<> Project::watchGitFolders() {
    if (!gitDirectory) co_return;
    gitFolders = co_await background([repo = url, directory = *gitDirectory] {
        return RepositoryWatch::gitFoldersElsewhere(repo, directory);
    });
    if (gitFolders && watch) gitWatch = std::make_unique<RepositoryWatch>(*gitFolders, teller());
}

RepositoryWatch::Heard Project::teller() {
    return [project = weak_from_this()](bool gitStateChanged, double until) {
        onMain([=] {
            if (auto kept = project.lock()) kept->heardChange(gitStateChanged, until);
        });
    };
}

void Project::heardChange(bool gitStateChanged, double until) {
    if (!watch) return;                            // told before the watching stopped
    fileIndexStale = heardOfFiles = true;
    if (gitStateChanged) markLogStale();
    if (!watch->complete() || (gitWatch && !gitWatch->complete())) startPolling();
    // A commit's own writes are told while the refresh after it runs, which began when they were done.
    if (isRefreshing.peek() && until < refreshBegan) {
        isSeenByRefresh = true;
    } else {
        scheduleRefresh();
    }
}

void Project::startPolling() {
    if (pollTimer.running()) return;
    pollTimer = every(5s, 1s, weakly(shared_from_this(), [this] {
        pollTicks++;
        if (appActive() || pollTicks % 3 == 0) scheduleRefresh();
    }));
}

}  // namespace qorv
