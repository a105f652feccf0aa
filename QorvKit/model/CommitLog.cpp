/*
 * Keeps a list of commits in step with Git: background tasks read through a `LogReader`, and the
 * main thread publishes rows, flags and selection as observed values. `show`, `refresh` and `more`
 * all end in `read`, which either appends to the rows or reads them anew, then settles flags,
 * selection and callbacks. `places` mirrors `commits`, so both have to change together. Details,
 * branches and authors have task slots of their own and are checked against the current selection
 * where it may have moved on meanwhile.
 */
#include "model/CommitLog.h"

#include "git/branches/ContainingBranches.h"
#include "git/history/Changes.h"
#include "git/history/Log.h"
#include "platform/tasks/until.h"
#include "platform/text/shown.h"
#include "remote/BrokenLine.h"

#include <algorithm>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr auto rest = 120ms;                       // how long the selection has to rest before Git is asked about it

CommitPlaces placesOf(const LogRows& rows) {
    CommitPlaces places;
    for (const LogRows::Page& page : rows.pages()) places.append(page);
    return places;
}

}  // namespace

CommitLog::CommitLog(const Location& repo, int page, std::optional<int> most)
    : repo(repo), page(page), most(most.value_or(std::numeric_limits<int>::max())) {}

// Rows and places may be very many, so a worker frees them instead of holding up the main thread.
CommitLog::~CommitLog() { freeOnWorker(std::pair(commits.peek(), std::move(places))); }

// ---------------------------------------------------------------------------------------------------- Reading

void CommitLog::show(const LogQuery& next, int atLeast, std::function<void()> then) {
    typing.stop();
    // With another query `clear` drops rows and reader, so `read` appends to an empty list. With
    // the same query the rows stay until the new ones can replace them.
    if (next != query.peek()) {
        query.set(next);
        clear();
    }
    isStale = false;
    onTop.reset();
    // The clamp needs `page` to be no larger than `most`. With a page of 100, `atLeast` 0 asks for
    // 100 rows.
    read(std::make_shared<LogReader>(next, repo), {std::clamp(atLeast, page, most), std::move(then)});
}

void CommitLog::refresh() {
    typing.stop();
    isStale = false;
    if (onTop && selected.peek() != onTop->hash) onTop.reset();
    const int rows = std::clamp(int(commits.peek().size()), page, most);
    // A reading under way may aim further than what is shown: with 300 rows there and 400 wished
    // for, 400 are read. Its `then` moves along, as `read` overwrites `wish`.
    read(std::make_shared<LogReader>(query.peek(), repo, onTop), {std::max(rows, wish.rows), std::move(wish.then)});
}

void CommitLog::putOnTop(const Commit& commit, std::function<void()> then) {
    selected.set(commit.hash);
    onTop = commit;
    // Only the callback is replaced; `wish.rows` stays, so `refresh` still reads as far as the
    // interrupted reading was to go.
    wish.then = std::move(then);
    refresh();
}

void CommitLog::search(const QString& text) {
    LogQuery next = query.peek();
    if (text == next.text) return;
    next.text = text;
    query.set(next);
    clear();
    // Has to follow `clear`, which sets it to false. The list thus counts as loading during the
    // pause in typing, too.
    isLoading.set(true);
    typing = after(next.searched().isEmpty() ? 0ms : 250ms, [this] { show(query.peek()); });
}

void CommitLog::more() {
    const int shown = int(commits.peek().size());
    // A call during a reading isn't lost: `read` compares this number with the rows it ends up
    // with and calls `more` itself if none were added.
    if (isLoading.peek()) endSeen = shown;
    if (!hasMore.peek() || isLoading.peek()) return;
    // The further down, the faster one scrolls on, and fewer, longer pages cost less. A page of 500 commits fits into a frame.
    read(reader, {qMin(shown + std::clamp(shown / 4, page, qMax(page, 500)), most)});
}

void CommitLog::read(std::shared_ptr<LogReader> from, Wish next) {
    isLoading.set(true);
    wish = std::move(next);
    // A reader other than the current one starts at the first commit. Only then are there old rows
    // to keep, and only then are selection and `onRead` dealt with at the end.
    const bool fromTop = from != reader;
    const bool keepsOld = fromTop && !commits.peek().isEmpty();
    reading.replace([=, this, count = wish.rows]() -> Task<> {
        std::optional<QString> failure, cut;
        try {
            co_await (keepsOld ? readAnew(from, count) : readOn(from, count));
            failure = from->problem();
        } catch (const BrokenLine& broken) {
            cut = broken.text;
        } catch (const Error& error) {
            failure = error.text;
        }
        // The first cut is followed by another attempt at once. Only a second in a row is shown as
        // a problem, and then the host has to answer before the next attempt. A reading without a
        // cut resets this.
        const bool lasts = std::exchange(wasCut, cut.has_value());
        if (cut && lasts) {
            reader = from;
            problem.set(cut);
            hasMore.set(false);
            isLoading.set(false);
            co_await hostAnswers(repo);
        }
        // `wish` is still untouched here, so `refresh` takes over its number of rows and its
        // callback.
        if (cut) co_return refresh();
        reader = from;
        names = from->names();
        problem.set(failure);
        const bool goesOn = !failure && !from->isOver();
        // At most one of the two flags is set. If Git has more to tell, 1000 rows with a `most` of
        // 1000 give `isCapped`, fewer give `hasMore`. After a failure both are false.
        hasMore.set(goesOn && commits.peek().size() < most);
        isCapped.set(goesOn && !hasMore.peek());
        isLoading.set(false);
        idle = after(3min, [this] {                // nobody scrolls: the open `git log` would only take memory
            if (reader && !isLoading.peek()) reader->rest();
        });
        if (fromTop) keepSelection();
        if (fromTop && onRead) onRead();
        // Taken out first, because `more` may put a new wish in its place.
        const auto then = std::exchange(wish, {}).then;
        if (std::exchange(endSeen, {}) >= commits.peek().size()) more();
        if (then) then();
    });
}

Task<> CommitLog::readOn(std::shared_ptr<LogReader> from, int count) {
    // The rows may arrive in several parts, each shown as soon as it is there, until the reader
    // has `count` of them. An empty part changes nothing, but may still be the last.
    for (bool isWhole = false; !isWhole;) {
        auto [page, isLast] = co_await background([=, repo = repo] {
            return whollyAnswered(repo, [&] {
                LogRows::Page next = from->read(count);
                return std::pair(std::move(next), from->has(count));
            });
        });
        isWhole = isLast;
        if (page.isEmpty()) continue;
        // The places come first: whoever is told of the new rows can already look them up.
        places.append(page);
        commits.modify([&](LogRows& shown) { shown.append(page); });
    }
    // The history of a file gets a second pass once its log has been read to the end: if that
    // yields rows, they replace the whole list.
    if (!query.peek().history || !from->isOver()) co_return;
    auto [whole, itsPlaces] = co_await background([=, repo = repo] {
        std::optional<LogRows> all = whollyAnswered(repo, [&] { return from->readAcrossMoves(); });
        return std::pair(all, placesOf(all.value_or(LogRows())));
    });
    if (whole) replace(std::move(*whole), std::move(itsPlaces));
}

// Reads the log from the start. The shown rows stay until all is there, and for good if nothing has changed.
Task<> CommitLog::readAnew(std::shared_ptr<LogReader> from, int count) {
    // A selected commit that isn't among the rows now is no reason to read further below.
    const auto kept = selected.peek() && place(*selected.peek()) ? selected.peek() : std::nullopt;
    // The worker gets copies, and also compares and indexes the rows, which would take long on the
    // main thread for a long list. With a `count` of 300 and a page of 100, `mostRead` is 400.
    auto [next, itsPlaces] = co_await background([=, repo = repo, shown = commits.peek(),
                                                  mostRead = std::min(count + page, most)] {
        const LogRows all = whollyAnswered(repo, [&] {
            LogRows found = from->readAll(count);
            if (kept && !placesOf(found).of(*kept)) {      // new commits have pushed the selected one out
                const LogRows further = from->readAll(mostRead);
                for (const LogRows::Page& page : further.pages()) found.append(page);
            }
            return from->readAcrossMoves().value_or(std::move(found));
        });
        return std::pair(all == shown ? std::nullopt : std::optional(all), placesOf(all));
    });
    if (next) replace(std::move(*next), std::move(itsPlaces));
}

void CommitLog::replace(LogRows next, CommitPlaces itsPlaces) {
    // Swapped before the rows, so that observers of `commits` find places that match. Both
    // arguments then hold the old contents, which a worker frees.
    std::swap(places, itsPlaces);
    commits.modify([&](LogRows& shown) { std::swap(shown, next); });
    freeOnWorker(std::pair(std::move(next), std::move(itsPlaces)));
}

void CommitLog::stopReading() {
    reading.cancel();
    // Without a reader, whatever `read` gets next counts as a reading from the top. The callback
    // in `wish` is dropped uncalled.
    reader.reset();
    wish = {};
    onTop.reset();
}

void CommitLog::showRows(const LogRows& rows, bool isCut) {
    typing.stop();
    stopReading();
    if (rows != commits.peek()) replace(rows, placesOf(rows));
    // There is no reader to go on with after `stopReading`, so `more` must not try.
    hasMore.set(false);
    isCapped.set(isCut);
    problem.set({});
    isLoading.set(false);
    keepSelection();
}

// Query and selection stay: if the next reading brings the selected commit again, `keepSelection`
// leaves it selected.
void CommitLog::clear() {
    typing.stop();
    stopReading();
    endSeen.reset();
    if (!commits.peek().isEmpty()) replace({}, {});
    names.clear();
    hasMore.set(false);
    isCapped.set(false);
    problem.set({});
    isLoading.set(false);
}

void CommitLog::keepSelection() {
    // The branches that hold the selected commit may have changed, too.
    if (selected.peek() && place(*selected.peek())) return loadBranches();
    // The owner's choice goes first, then the topmost commit; an empty list leaves nothing
    // selected.
    std::optional<QString> next = choose ? choose() : std::nullopt;
    if (!next && !commits.peek().isEmpty()) next = commits.peek().first().hash;
    selected.set(next);
}

// ---------------------------------------------------------------------------------------------------- Rows

const GraphRow* CommitLog::row(int place) const {
    return place < commits->size() && !query.peek().leavesOut() ? &commits.peek().row(place) : nullptr;
}

int CommitLog::lanes() const { return commits->lanes(); }

std::optional<int> CommitLog::place(const QString& hash) const {
    // The value isn't used: `places` isn't observed, so reading `commits` ties the caller to
    // changes of the rows.
    commits.get();
    return places.of(hash);
}

QList<Commit> CommitLog::downTo(const QStringList& hashes) const {
    int count = 0;
    // A hash that isn't in the list counts as 0 rows. Places 4 and 9 give the first 10 commits.
    for (const QString& hash : hashes) count = std::max(count, place(hash).value_or(-1) + 1);
    return commits.peek().first(count);
}

QString CommitLog::pathAt(const QString& hash) const {
    return names.value(hash, query.peek().history ? query.peek().history->path : QString());
}

// ---------------------------------------------------------------------------------------------------- Authors

// The authors of the latest commits, the busiest first, but without counts: Git would take seconds to count the whole history.
static QList<LogAuthor> latestAuthors(const LogRows& rows) {
    constexpr int latest = 1000;
    QList<LogAuthor> all;
    for (const Commit& commit : rows.first(latest)) all.append({commit.author, commit.email, 1});
    all = joinedAuthors(all);
    for (LogAuthor& author : all) author.commits = 0;
    return all;
}

Task<> CommitLog::loadAuthors() {
    const QStringList revisions = query.peek().revisions();
    const QString tip = commits.peek().value(0).hash;
    const bool isSame = authorsOf && authorsOf->revisions == revisions;
    // New commits start another count, but the authors shown stay until it is done. While the
    // query leaves commits out, the first row needn't be the tip and proves nothing.
    const bool hasNewCommits = isSame && authorsOf->tip != tip && !query.peek().leavesOut();
    if (!isSame || hasNewCommits) {
        // Noted before the reading begins, so that a second call meanwhile only waits for it.
        authorsOf = {revisions, tip};
        if (!isSame) authors.set(latestAuthors(commits.peek()));
        isReadingAuthors.set(true);
        readingAuthors.replace([this, revisions]() -> Task<> {
            me.set(co_await untilAnswered(repo, [repo = repo] { return Git::identity(repo); }));
            authors.set(co_await untilAnswered(repo, [revisions, repo = repo] { return Git::authors(revisions, repo); }));
            isReadingAuthors.set(false);
        });
    }
    co_await until([this] { return !*isReadingAuthors; }, 400ms);
}

// ---------------------------------------------------------------------------------------------------- The selection

std::optional<Commit> CommitLog::selectedCommit() const {
    const auto found = *selected ? place(**selected) : std::nullopt;
    return found ? std::optional((*commits)[*found]) : std::nullopt;
}

QList<Commit> CommitLog::selectedCommits() const {
    QList<int> found;
    for (const QString& hash : *selectedAll) {
        if (const auto at = place(hash)) found.append(*at);
    }
    if (found.size() < 2) return {};
    // The set has no order; sorted places bring the commits into that of the list.
    std::ranges::sort(found);
    QList<Commit> all;
    for (const int at : found) all.append((*commits)[at]);
    return all;
}

// On a worker.
static CommitDetails detailsOf(const Commit& commit, const Location& repo) {
    const Git::CommitContents read = Git::contentsOf(commit, repo);
    return {.hash = commit.hash,
            .message = read.message.isEmpty() ? commit.subject : shownText(read.message),
            .files = read.files};
}

static CommitDetails detailsOf(const QList<Commit>& commits, const QString& selected, const Location& repo) {
    // Set even if no file turns up, since `loadBranches` recognises several commits by it.
    CommitDetails together{.hash = selected, .combined = QMap<QString, Git::CombinedFile>()};
    for (const Git::CombinedFile& file : Git::combinedChanges(commits, repo)) {
        together.combined->insert(file.change.path, file);
        together.files.append(file.change);
    }
    QStringList subjects;
    for (const Commit& commit : commits) subjects.append(commit.hash.first(7) + "  " + commit.subject);
    together.message = shownText(subjects.join('\n'));
    return together;
}

// A held arrow key runs through dozens of commits: of those only the one where it stops is read.
void CommitLog::loadDetails(std::function<void()> then) {
    readingDetails.cancel();
    readingBranches.cancel();
    const std::optional<Commit> commit = selectedCommit();
    if (!commit) {
        details.set({});
        if (then) then();
        return;
    }
    const double now = seconds();
    // Calls at 0, 30 and 60 ms: the first starts at once, the others wait 120 ms, and each cancels
    // the one before. Initially the last call lies infinitely far back, so nothing waits.
    const bool isMoving = now - std::exchange(detailsAskedAt, now) < std::chrono::duration<double>(rest).count();
    readingDetails.replace([=, this, several = selectedCommits(), then = std::move(then)]() -> Task<> {
        if (isMoving) co_await sleepFor(rest);
        const auto show = [&](CommitDetails next) {
            if (selected.peek() != commit->hash) return false;
            // The same commit keeps its known branches until they have been read again.
            if (details.peek() && details.peek()->hash == next.hash) next.branches = details.peek()->branches;
            details.set(std::move(next));
            if (then) then();
            return true;
        };
        const auto tell = [&](const QString& problem) {
            return show({.hash = commit->hash, .message = commit->subject, .problem = problem});
        };
        const auto read = [&, repo = repo] {       // a copy: the log may go while Git still reads
            return several.isEmpty() ? detailsOf(*commit, repo) : detailsOf(several, commit->hash, repo);
        };
        try {
            if (show(co_await untilAnswered(repo, read, tell))) loadBranches();
        } catch (const Error& error) {
            if (tell(error.text)) loadBranches();
        }
    });
}

// Loads the branches that hold the commit whose details are shown.
void CommitLog::loadBranches() {
    if (!details.peek() || details.peek()->combined) return readingBranches.cancel();
    readingBranches.replace([=, this, hash = details.peek()->hash]() -> Task<> {
        co_await sleepFor(rest);                   // costs Git seconds where there are thousands of branches
        const QStringList branches = co_await untilAnswered(repo, [=, repo = repo] { return Git::refsContaining(hash, repo); });
        details.modify([&](auto& shown) {
            // Other details may be shown by the time Git answers.
            if (shown && shown->hash == hash) shown->branches = branches;
        });
    });
}

}  // namespace qorv
