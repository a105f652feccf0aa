// The commit log of a project, page by page, with all that narrows it down.

#include "git/FileHistory.h"
#include "git/Git.h"
#include "git/GitRef.h"
#include "git/Hosting.h"
#include "git/Log.h"
#include "git/Remotes.h"
#include "model/Project.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

using Git::FileHistory;

constexpr int pageSize = 200;
constexpr int mostPaths = 5000;

// What a load was asked for. The fields of the project may change meanwhile.
struct LogRequest {
    Location repo;
    QString query;
    QStringList revisions;
    std::optional<LogAuthor> author;
    std::optional<HistoryFilter> history;
    bool needsPaths;                               // of the history's file, which may have had other names
    int skip;
    int count;
};

QList<Commit> lineHistory(const LogRequest& request) {
    const HistoryFilter& history = *request.history;
    Git::checkRevisions({history.rev});
    QStringList arguments = Git::recordFormat();
    arguments << fill("--skip=%1", request.skip) << fill("--max-count=%1", request.count) << "-s"
              << fill("-L%1,%2:%3", history.lines->first, history.lines->last, history.path);
    const QString text = trimBlanks(request.query).toString();
    if (!text.isEmpty()) arguments << "-i" << "--grep=" + text;
    if (request.author) arguments << "--author=" + request.author->authorPattern();
    if (!text.isEmpty() || request.author) arguments << "--fixed-strings";
    return Git::parseLog(Git::runLog(arguments << history.rev << "--", request.repo));
}

FileHistory loadPage(const LogRequest& request) {
    const auto& [repo, query, revisions, author, filter, needsPaths, skip, count] = request;
    if (!filter) return {Git::filteredLog(skip, count, query, revisions, author, repo), {}};
    const auto& [path, lines, revision] = *filter;
    if (lines) {
        const auto [page, named] = inParallel([&] { return quietly([&] { return lineHistory(request); }); }, [&] {
            if (!needsPaths) return FileHistory();
            return quietly([&] { return Git::fileHistory(path, 0, mostPaths, {}, {revision}, repo); });
        });
        return {page, named.paths};
    }
    QStringList extra = revision == "HEAD" ? revisions : QStringList(revision);
    if (author) extra += {"--fixed-strings", "--author=" + author->authorPattern()};
    return Git::fileHistory(path, skip, count, query, extra, repo);
}

}  // namespace

void Project::loadLog(bool reset, int minimum, std::function<void()> then) {
    if (isLoadingLog.peek() && !reset) return;
    isLoadingLog.set(true);
    if (reset) {
        logSearch.stop();
        logStale = false;
    }
    LogRequest request{.repo = url,
                       .query = logQuery.peek(),
                       .revisions = logRevisions(),
                       .author = logAuthor.peek(),
                       .history = history.peek(),
                       .needsPaths = reset || historyPaths.isEmpty(),
                       .skip = reset ? 0 : logDepth,
                       .count = qMax(pageSize, minimum)};
    logTask.replace(weak_from_this(), [this, reset, request = std::move(request), then = std::move(then)]() -> Task<> {
        FileHistory page = co_await background([&request] { return quietly([&] { return loadPage(request); }); });
        logDepth = request.skip + request.count;
        hasMoreCommits.set(page.commits.size() >= request.count);
        if (reset) {
            historyPaths = std::move(page.paths);
            logPlaces.clear();
            graph = {};
            commits.set(std::move(page.commits));
        } else {
            appendLogPage(std::move(page));
        }
        isLoadingLog.set(false);
        if (reset) {
            loadUnpushed();
            if (!selectedCommit()) {
                const QList<Commit>& loaded = commits.peek();
                selectedCommitID.set(loaded.isEmpty() ? std::nullopt : std::optional(loaded.first().hash));
            }
        }
        if (then) then();
    });
}

// As far as it was loaded: who has scrolled down stays there.
void Project::reloadStaleLog() {
    if (logStale && tab.peek() == ProjectTab::log) loadLog(true, int(commits.peek().size()));
}

// New commits may have pushed some of the last page into this one.
void Project::appendLogPage(FileHistory page) {
    for (auto path = page.paths.cbegin(); path != page.paths.cend(); ++path) {
        if (!historyPaths.contains(path.key())) historyPaths[path.key()] = path.value();
    }
    page.commits.removeIf([this](const Commit& commit) { return logPlace(commit.hash).has_value(); });
    if (!page.commits.isEmpty()) commits.modify([&](QList<Commit>& all) { all += page.commits; });
}

// What is on its way no longer fits the text, and neither would a next page.
void Project::searchLog(const QString& text) {
    if (text == logQuery.peek()) return;
    logQuery.set(text);
    logTask.cancel();
    isLoadingLog.set(true);
    logSearch = after(std::chrono::milliseconds(250), weakly(shared_from_this(), [this] { loadLog(true); }));
}

// Counted on from where it ended, or anew when the list has become another one.
std::optional<int> Project::logPlace(const QString& hash) const {
    const QList<Commit>& all = *commits;
    const auto fits = [&](qsizetype place) { return logPlaces.value(all[place].hash, -1) == place; };
    const qsizetype counted = logPlaces.size();
    if (counted > all.size() || (counted > 0 && !(fits(0) && fits(counted - 1)))) logPlaces.clear();
    for (qsizetype place = logPlaces.size(); place < all.size(); place++) logPlaces.insert(all[place].hash, int(place));
    const auto found = logPlaces.find(hash);
    return found == logPlaces.end() ? std::nullopt : std::optional(*found);
}

void Project::loadUnpushed() {
    unpushedTask.replace(weak_from_this(), [this]() -> Task<> {
        auto [hashes, isHosted] = co_await background([repo = url] {
            const auto remotes = Git::parseRemoteList(quietly([&] { return Git::run({"remote", "-v"}, repo); }));
            return std::pair(Git::unpushedCommits(remotes, repo), hasGitHubRemote(remotes));
        });
        unpushed.set(std::move(hashes));
        onGitHub.set(isHosted);
    });
}

void Project::loadLogAuthors() {
    const QStringList revisions = logRevisions();
    const QString wanted = revisions.join(' ') + '@' + status.peek().headOID.value_or("-");
    if (logAuthorsKey == wanted) return;
    logAuthorsKey = wanted;
    authorsTask.replace(weak_from_this(), [this, revisions]() -> Task<> {
        auto [authors, identity] = co_await together(background([=, repo = url] { return Git::authors(revisions, repo); }),
                                                     background([repo = url] { return Git::identity(repo); }));
        logAuthors.set(std::move(authors));
        me.set(std::move(identity));
    });
}

void Project::setLogAuthor(const std::optional<LogAuthor>& author) {
    if (author == logAuthor.peek()) return;
    logAuthor.set(author);
    loadLog(true);
}

void Project::toggleLogRef(const QString& fullName) {
    QStringList refs = logRefs.peek();
    if (!refs.removeOne(fullName)) refs.append(fullName);
    showRefs(refs, false);
}

void Project::showCurrentBranch() { showRefs({}, false); }

void Project::showAllBranches() { showRefs({}, true); }

void Project::showRefs(const QStringList& refs, bool all) {
    logRefs.set(refs);
    logAllBranches.set(all);
    logRange.set({});
    loadLog(true);
}

void Project::clearPushRange() {
    if (logRange.peek() && logRange.peek()->heading) logRange.set({});
}

QStringList Project::logRevisions() const {
    if (*logRange) return {logRange->include, '^' + logRange->exclude};
    return logAllBranches ? QStringList("--all") : *logRefs;
}

std::optional<QString> Project::logRefsTitle() const {
    if (logRefs->isEmpty()) return {};
    QStringList names;
    for (QString name : logRefs->first(qMin(2, int(logRefs->size())))) {
        for (const QString start : {"refs/heads/", "refs/remotes/", "refs/tags/"}) {
            if (!name.startsWith(start)) continue;
            name.remove(0, start.size());
            break;
        }
        names.append(name);
    }
    const qsizetype others = logRefs->size() - names.size();
    return names.join(", ") + (others > 0 ? fill(" +%1", others) : QString());
}

std::optional<LogGraph> Project::logGraph() const {
    if (*history || *logAuthor || !trimBlanks(*logQuery).isEmpty() || commits->isEmpty()) return {};
    const QList<GraphRow>& rows = graph.log.rows;
    const bool goesOn = rows.size() <= commits->size() && (rows.isEmpty() || rows.first().commit.hash == commits->first().hash);
    if (!goesOn) graph = {};
    for (qsizetype i = rows.size(); i < commits->size(); i++) graph.log.append(graph.layout.next(commits->at(i)));
    return graph.log;
}

std::optional<Commit> Project::selectedCommit() const {
    const auto place = *selectedCommitID ? logPlace(**selectedCommitID) : std::nullopt;
    return place ? std::optional(commits->at(*place)) : std::nullopt;
}

QList<Commit> Project::selectedCommits() const {
    QList<int> places;
    for (const QString& hash : *selectedCommitIDs) {
        if (const auto place = logPlace(hash)) places.append(*place);
    }
    if (places.size() < 2) return {};
    std::ranges::sort(places);
    QList<Commit> selected;
    for (const int place : places) selected.append(commits->at(place));
    return selected;
}

}  // namespace qorv
