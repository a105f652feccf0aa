#include "model/Following.h"

#include "git/Files.h"
#include "git/Repositories.h"
#include "git/history/LastCommit.h"
#include "git/status/FilesAside.h"
#include "git/status/StaleIndex.h"
#include "model/ChangeList.h"
#include "model/ChosenInside.h"
#include "model/CommitLog.h"
#include "model/GitElsewhere.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/Ticks.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/parallel.h"
#include "platform/text/text.h"
#include "platform/windows/window.h"

namespace qorv {

Following::Following(Project& project) : project(project) {}
Following::~Following() = default;

using namespace std::chrono_literals;

void Following::refresh(double patience) {
    // When the repository moves again, a refresh begins.
    if (project.needsAccess.peek() || project.isDormant || project.work->isStill()) return;
    if (project.isRefreshing.peek()) {
        if (!hasBegunToRead) return;               // it has not read anything yet, so it will see every change so far
        refreshQueued = !project.url.isRemote() || seconds() - refreshBegan < patience;
        if (refreshQueued) return;
        refreshTask.cancel();
    }
    startWatching();
    project.isRefreshing.set(true);
    hasBegunToRead = false;
    timesStillBefore = project.work->timesStill();
    project.needsRefreshWhenVisible = false;
    scheduledRefresh.stop();                       // the refresh that begins now sees those changes, too
    effortBefore = lastRefresh - refreshBegan;
    refreshBegan = seconds();
    for (const auto& watching : {watch.get(), gitWatch.get()}) {
        // Changes that are still being gathered are told now: told later, they would ask for another refresh.
        if (watching) watching->tellNow();
    }
    refreshTask = spawn(project.weak_from_this(), [this] { return reload(); });
}

Task<> Following::upToDate() const {
    while (project.work->isStill() || project.isRefreshing.peek()) {
        co_await project.work->movesAgain();
        co_await refreshTask.ended();
    }
    co_await project.changes.settled();
}

void Following::endWork(double begun) {
    if (!project.isRefreshing.peek() && begun <= lastRefresh) lastRefresh = seconds();
}

void Following::scheduleRefresh() {
    if (scheduledRefresh.running()) return;
    // In a large repository a refresh takes long, and a build or frequent saves must not keep a core busy: so the pause grows
    // with the last two refreshes. A single one that took long has waited, for a cold disk or a line that was dead for a moment,
    // and says nothing about the next.
    const double effort = std::min(lastRefresh - refreshBegan, effortBefore);
    const double rest = std::clamp(5 * effort, 1.0, 30.0), sinceLast = seconds() - lastRefresh;
    const auto delay = std::chrono::milliseconds(sinceLast < rest - 0.25 ? int(1000 * (rest - sinceLast)) : 250);
    scheduledRefresh = after(delay, weakly(project.shared_from_this(), [this] {
        if (project.isRefreshing.peek()) {
            changedMeanwhile = true;
        } else if (project.isVisibleProvider()) {
            refresh();
        } else {
            project.needsRefreshWhenVisible = true;
        }
    }));
}

Task<> Following::reload() {
    hasBegunToRead = true;
    const bool hadFailed = project.errorMessage.peek().has_value();
    std::optional<QString> problem;
    try {
        RepoStatus next = co_await readStatus();
        if (co_await lacksWhatIsAside(next)) changedMeanwhile = true;
        else if (project.work->timesStill() == timesStillBefore) co_await takeIn(std::move(next));
    } catch (const Error& error) {
        problem = error.text;
    }
    // Git has worked there meanwhile, so the files that were read may be different now.
    if (project.work->timesStill() != timesStillBefore) {
        refreshQueued = changedMeanwhile = false;
        project.isRefreshing.set(false);
        co_return refresh();
    }
    if (!problem) watchAgain(hadFailed);
    project.errorMessage.set(problem);
    project.hasLoaded.set(true);
    if (project.url.isRemote()) project.loadIcon(false);
    project.isRefreshing.set(false);
    startWatching();

    project.reloadStaleLog();
    if (project.comparison.peek() && !project.comparison.peek()->other) {
        // Queued behind the last comparison: if refreshes replaced it, a long one would never end.
        project.compareTask.queue(project.weak_from_this(), [this]() -> Task<> {
            project.loadComparison();
            co_return;
        });
    }
    if (project.onRefreshed) project.onRefreshed(project);
    lastRefresh = seconds();
    const bool wasMissed = std::exchange(isSeenByRefresh, false) && problem;
    if (std::exchange(changedMeanwhile, false) || wasMissed) scheduleRefresh();
    if (std::exchange(refreshQueued, false)) refresh();
}

Task<RepoStatus> Following::readStatus() {
    co_await ChosenInside::ask(project.url);
    if (watch && watch->lostRoot()) project.gitDirectory.reset();        // there may be another repository in that place now
    if (!project.url.isRemote()) co_await findGitDirectory();  // the status of a host needs no folder, which saves a question
    const double begun = seconds();
    const bool split = project.changes.asked.peek().usesStagingArea;
    RepoStatus next = co_await background([=, repo = project.url, directory = project.gitDirectory,
                                           last = project.status.peek(), counts = lineCounts] {
        RepoStatus next = Git::status(directory, split, repo, last);
        // Here nobody else has the list yet. Later, changing it would copy it.
        if (!next.changes.isSharedWith(last.changes)) Git::putCounts(next, counts);
        return next;
    });
    if (seconds() - begun > 0.3) freshenIndex();
    co_return next;
}

// Git in a terminal may have put changes aside a moment ago, for a rebase or a hook, and `GitElsewhere` does not know yet.
Task<bool> Following::lacksWhatIsAside(const RepoStatus& next) const {
    if (next.changes.size() >= project.status.peek().changes.size()) co_return false;
    co_return co_await background([repo = project.url] { return Git::filesAside(repo) == Git::FilesAside::Yes; });
}

Task<> Following::takeIn(RepoStatus next) {
    co_await followPurpose(next);

    const auto head = [this] { return std::pair(project.status.peek().headOID, project.status.peek().branch); };
    const auto lastHead = head();
    const bool isNew = co_await handOver(std::move(next));
    countLines();
    learnWhyStopped();
    if (std::exchange(heardOfFiles, false) && (!isNew || (watch && watch->isDoubtful()))) learnIgnored();
    if (isNew && project.url.isRemote()) project.files.isStale = true;   // its folder can't be watched
    // On the first refresh the log may have been read already, and somebody may have committed in between, before the folder was
    // watched.
    const bool isMissing = project.hasLoaded.peek() ||
                           (project.log.wasRead() && !project.log.place(project.status.peek().headOID.value_or(QString())));
    if (head() != lastHead && isMissing) markLogStale();
}

void Following::show(const RepoStatus& next, const std::optional<CommitChoices>& chosen) {
    project.changes.ask([&](ChangesAsked& asked) {
        asked.status = next;
        if (chosen) asked.choices = *chosen;
        asked.counts = lineCounts;
        // This status already tells what was staged.
        if (project.ticks.onTheirWay == 0 && !refreshQueued) asked.staging = {};
    });
}

Task<bool> Following::handOver(RepoStatus next) {
    const RepoStatus last = project.status.peek();
    const auto isLast = [&last](const RepoStatus& status) { return status.changes.isSharedWith(last.changes) && status == last; };
    // The list gets the status and the choices together. Otherwise a renamed file could be committed before it is known that it
    // was to stay out.
    const CommitChoices chosen = co_await project.ticks.choicesFor(next);
    const bool isChosen = chosen.isSharedWith(project.ticks.choices());
    if (isLast(next) && project.changes.asked.peek().staging.isEmpty() && isChosen) co_return false;
    show(next, chosen);
    co_await project.changes.settled();
    co_return !isLast(project.status.peek());
}

Task<> Following::findGitDirectory() {
    if (project.gitDirectory) co_return;
    project.gitDirectory = co_await background([repo = project.url] { return Git::gitDirectory(repo); });
    co_await watchGitFolders();
}

// The list is shown before the lines are counted. Files that have not changed aren't counted again.
void Following::countLines() {
    counting.queue(project.weak_from_this(), [this, begun = seconds()]() -> Task<> {
        const int timesStill = project.work->isStill() ? -1 : project.work->timesStill();
        auto [known, isNew] = co_await background([shown = project.status.peek(), before = lineCounts, repo = project.url] {
            RepoStatus status = shown;
            Git::KnownCounts known = Git::countLines(status, before, repo);
            return std::pair(std::move(known), status != shown);
        });
        std::swap(lineCounts, known);
        freeOnWorker(std::move(known));
        // If Git has worked there meanwhile, the counts may be wrong. They are made again after the next refresh.
        if (isNew && timesStill == project.work->timesStill())
            project.changes.ask([this](ChangesAsked& asked) { asked.counts = lineCounts; });
        endWork(begun);
    });
}

// Takes several questions to a host, for which the list does not wait.
void Following::learnWhyStopped() {
    const auto& operation = project.status.peek().operation;
    if (!operation || *operation == RepoOperation::merge) {
        learningWhy.cancel();
        return project.stop.set({});
    }
    learningWhy.queue(project.weak_from_this(), [this]() -> Task<> {
        project.stop.set(co_await background([repo = project.url] { return quietly([&] { return Git::rebaseStop(repo); }); }));
    });
}

// Once for each index: many files take long, whatever it knows of them.
void Following::freshenIndex() {
    if (project.url.isRemote() || !project.gitDirectory || std::exchange(freshenedIndex, true)) return;
    freshening.replace(project.weak_from_this(), [this]() -> Task<> {
        const auto fresh = co_await background([repo = project.url, directory = *project.gitDirectory] {
            return Git::FreshIndex::make(directory, repo);
        });
        const auto alone = RepositoryWork::tryEnter({project.url});
        if (fresh && alone) co_await background([fresh] { return fresh->putInPlace(); });
    });
}

static RepositoryWatch::Ignored ignoredBelow(const Location& repo) {
    RepositoryWatch::Ignored ignored;
    for (const QString& path : quietly([&] { return Git::ignoredPaths(repo); })) {
        if (path.endsWith('/')) ignored.folders.insert(join(repo.path(), path.chopped(1)));
        else ignored.files.insert(join(repo.path(), path));
    }
    return ignored;
}

// Asks Git what it ignores, and then watches the rest: `node_modules` alone would take thousands of watches. Later asks again
// about new folders, and after changes that the status doesn't show: those may come from a build that goes on.
void Following::learnIgnored() {
    constexpr double pause = 10;                   // seconds between two questions: a text that is saved often looks like a build
    const bool isNeeded = !watch || watch->isDoubtful();
    if (!isNeeded && seconds() - askedForIgnored < pause) return;
    askedForIgnored = seconds();
    findingIgnored.queue(project.weak_from_this(), [this]() -> Task<> {
        auto ignored = co_await background([repo = project.url] { return ignoredBelow(repo); });
        if (project.files.showsIgnored) ignored.files.clear();           // the tree shows ignored files, so their changes count
        if (!watch || !watch->leaveOut(ignored)) watch = std::make_unique<RepositoryWatch>(project.url.path(), ignored, teller());
        if (gitFolders && !gitWatch) gitWatch = std::make_unique<RepositoryWatch>(*gitFolders, teller());
        followIgnored();
    });
}

// Watches those ignored files and folders that the tree or the viewer shows.
void Following::followIgnored() {
    if (!watch) return;
    QStringList paths;
    if (const auto& file = project.browsedPath.peek()) paths.append(join(project.url.path(), *file));
    if (project.files.showsIgnored) {
        watch->hearOfIgnoredFiles();               // so far they were not watched, since nobody saw them
        for (const QString& open : project.files.expanded.peek()) paths.append(join(project.url.path(), open) + '/');
    }
    watch->follow(paths);
}

// While a merge is in progress, the message box is for its message, once nobody writes in it. If the last commit is being
// amended, the box stays with that for as long as it is the last one.
Task<> Following::followPurpose(const RepoStatus& now) {
    const bool isMerging = now.operation == RepoOperation::merge, hasNews = std::exchange(heardOfGit, false);
    const auto purpose = project.messageBox.purpose.peek();
    if (purpose && (purpose->isMerge ? !isMerging : now.operation.has_value())) project.messageBox.end();
    if (isMerging && !project.messageBox.purpose.peek()) {
        co_await findGitDirectory();
        if (!project.gitDirectory) co_return;
        const auto message = co_await background([directory = *project.gitDirectory] { return Git::mergeMessage(directory); });
        const bool isFree = !project.messageBox.purpose.peek() && !project.messageBox.hasWriter();
        if (message && isFree) project.messageBox.begin({.isMerge = true, .message = *message});
    }
    const RepoStatus& last = project.status.peek();
    const bool mayBePushed = hasNews || now.ahead != last.ahead || now.upstream != last.upstream;
    if (!project.messageBox.amends() || (now.headOID == purpose->hash && !mayBePushed)) co_return;
    const auto commit = co_await background([repo = project.url] { return Git::lastCommit(repo); });
    if (project.messageBox.purpose.peek() != purpose) co_return;
    // A commit with the same message is the same work, though it was rebased or amended elsewhere.
    if (commit.hash != purpose->hash && commit.message != purpose->message) {
        // What somebody is writing stays, now for the next commit.
        const bool isWritten = project.messageBox.hasWriter() && project.commitMessage.peek() != purpose->message;
        co_return isWritten ? project.messageBox.committed({}) : project.messageBox.end();
    }
    project.messageBox.purpose.set(
        MessageBox::Purpose{.message = commit.message, .hash = commit.hash, .pushedTo = commit.pushedTo});
}

void Following::markLogStale() {
    // A log that is open but empty waits for its first commit.
    if (project.log.wasRead() || project.tab.peek() == ProjectTab::log) project.log.isStale = true;
}

void Following::startWatching() {
    if (project.isDormant || ChosenInside::isAwaited(project.url)) return;
    if (project.url.isRemote()) {
        startPolling();
        return;
    }
    if (!gitElsewhere && project.gitDirectory)
        gitElsewhere = std::make_unique<GitElsewhere>(project.url, *project.gitDirectory);
    // Not before the first status, which would have to wait.
    if (!watch && !project.needsAccess.peek() && project.hasLoaded.peek()) learnIgnored();
}

void Following::stopWatching() {
    findingIgnored.cancel();
    watch.reset();
    gitWatch.reset();
    gitElsewhere.reset();
    pollTimer = {};
}

// Watches anew when the folder is back after it was missing. There may be another one in its place, even if nobody has noticed
// that it was missing.
void Following::watchAgain(bool wasAway) {
    const auto isOver = [&](const auto& old) { return old && (old->lostRoot() || (wasAway && !old->complete())); };
    if (!isOver(watch) && !isOver(gitWatch)) return;
    stopWatching();
    startWatching();
}

Task<> Following::watchGitFolders() {
    if (!project.gitDirectory) co_return;
    gitFolders = co_await background([repo = project.url, directory = *project.gitDirectory] {
        return RepositoryWatch::gitFoldersElsewhere(repo, directory);
    });
    if (gitFolders && watch) gitWatch = std::make_unique<RepositoryWatch>(*gitFolders, teller());
}

RepositoryWatch::Heard Following::teller() {
    return [project = project.weak_from_this()](bool gitStateChanged, double until) {
        onMain([=] {
            if (auto kept = project.lock()) kept->following.heardChange(gitStateChanged, until);
        });
    };
}

Signal<const Location&>& Following::heard() {
    static Signal<const Location&> signal;
    return signal;
}

void Following::heardChange(bool gitStateChanged, double until) {
    if (!watch) return;                            // this change was told before the watching stopped
    heard().post(project.url);
    project.files.isStale = heardOfFiles = true;
    if (gitStateChanged) markLogStale();
    heardOfGit |= gitStateChanged;
    if (!watch->complete() || (gitWatch && !gitWatch->complete())) startPolling();
    // What a commit has written is told a moment later, when the refresh after it runs already. That refresh sees it.
    if (project.isRefreshing.peek() && until < refreshBegan) {
        isSeenByRefresh = true;
    } else {
        scheduleRefresh();
    }
}

// Without enough watches, repositories are read every few seconds. Those that nobody looks at take turns: one every five seconds.
bool Following::isItsTurn(const std::shared_ptr<Project>& project) {
    static QList<std::weak_ptr<Project>> waiting;
    static double last = 0;
    waiting.removeIf([](const auto& other) {
        const auto kept = other.lock();
        return !kept || !kept->following.pollTimer.running();          // heard of by a watch again, so it takes no turn
    });
    const auto place = std::ranges::find_if(waiting, [&](const auto& other) { return other.lock() == project; });
    if (place == waiting.end()) return waiting.append(project), false;
    if (place != waiting.begin() || seconds() - last < 4.5) return false;
    last = seconds();
    waiting.append(waiting.takeFirst());
    return true;
}

void Following::startPolling() {
    if (pollTimer.running()) return;
    pollTimer = every(5s, 1s, weakly(project.shared_from_this(), [this] {
        pollTicks++;
        if (!appActive() && pollTicks % 3 != 0) return;
        if (project.url.isRemote() || project.isLookedAt() || isItsTurn(project.shared_from_this())) scheduleRefresh();
    }));
}

}  // namespace qorv
