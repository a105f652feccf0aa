#include "model/LogReader.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/history/FileHistory.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

#include <algorithm>
#include <limits>

namespace qorv {

using namespace std::chrono_literals;
using Git::CommitStream;

namespace {

constexpr auto patience = 60ms;                    // then what was found so far is shown
constexpr auto turn = 5ms;                         // of each walk, while several look through the history

QStringList authorFilter(const std::optional<LogAuthor>& author) {
    return author ? QStringList{"--fixed-strings", "--author=" + author->authorPattern()} : QStringList();
}

QStringList messageFilter(const QString& text) {
    return text.isEmpty() ? QStringList() : QStringList{"-i", "--fixed-strings", "--grep=" + text};
}

}  // namespace

void LogRows::append(LogRows next) {
    if (next.from < commits.size()) {
        commits.resize(next.from);
        graph.resize(qMin<qsizetype>(next.from, graph.size()));
        places.removeIf([&](const auto& place) { return place.value() >= next.from; });
    }
    commits += std::move(next.commits);
    graph += std::move(next.graph);
    if (places.isEmpty()) places = std::move(next.places);
    else places.insert(next.places);
    lanes = qMax(lanes, next.lanes);
}

LogReader::LogReader(const LogQuery& query, const Location& repo, const std::optional<Commit>& onTop)
    : query(query), repo(repo), onTop(onTop) {}

// One of several branches may have been deleted since it was chosen.
QStringList LogReader::start() const { return query.range ? query.revisions() : QStringList("--ignore-missing") + query.refs; }

void LogReader::begin() {
    hasBegun = true;
    Git::checkRevisions(query.revisions());
    if (query.history) return query.history->lines ? followLines(*query.history) : followFile(*query.history);
    if (const QString text = query.searched(); !text.isEmpty()) return search(text);
    const auto kind = query.author ? CommitStream::Kind::sparse : CommitStream::Kind::dense;
    walks.push_back({CommitStream(authorFilter(query.author) + start() + QStringList("--"), kind, repo)});
}

// By message and by author, side by side: Git joins the two only by "and".
void LogReader::search(const QString& text) {
    const auto walk = [&](const QStringList& filter) {
        walks.push_back({CommitStream(filter + start() + QStringList("--"), CommitStream::Kind::sparse, repo)});
    };
    walk(messageFilter(text) + authorFilter(query.author));
    if (!query.author) walk({"-i", "--fixed-strings", "--author=" + text});          // a pattern would take "[fix]" for any "f"
    if (Git::isObjectName(text.toUtf8())) onTop = quietly([&] { return Git::commit(text, repo); });
}

// What narrows a history down needs all names of the file, and so all of its commits.
void LogReader::followFile(const HistoryFilter& history) {
    const QStringList revisions = history.rev == "HEAD" ? query.revisions() : QStringList(history.rev);
    const QString text = query.searched();
    if (text.isEmpty() && !query.author) {
        walks.push_back({CommitStream::ofFile(history.path, revisions, repo)});
        return;
    }
    const int all = std::numeric_limits<int>::max();
    auto [commits, names] = Git::fileHistory(history.path, 0, all, text, revisions + authorFilter(query.author), repo);
    walks.push_back({CommitStream::none(), std::move(commits)});
    fileNames = std::move(names);
}

void LogReader::followLines(const HistoryFilter& history) {
    constexpr int mostNames = 5000;
    Git::checkRevisions({history.rev});
    const QStringList lines = {"-s", fill("-L%1,%2:%3", history.lines->first, history.lines->last, history.path)};
    const QStringList filter = messageFilter(query.searched()) + authorFilter(query.author);
    CommitStream stream(lines + filter + QStringList{history.rev, "--"}, CommitStream::Kind::sparse, repo);
    auto [first, named] = inParallel([&] { return stream.next(1); }, [&] {
        return quietly([&] { return Git::fileHistory(history.path, 0, mostNames, {}, {history.rev}, repo); });
    });
    walks.push_back({std::move(stream), std::move(first)});
    fileNames = std::move(named.paths);
}

LogRows LogReader::read(int count) {
    if (!hasBegun) begin();
    return searches() ? readSearch(count) : readOn(count);
}

LogRows LogReader::readAll(int count) {
    LogRows all = read(count);
    while (!has(count)) all.append(read(count));
    return all;
}

LogRows LogReader::readOn(int count) {
    Walk& walk = walks.front();
    QList<Commit> page;
    while (page.isEmpty() && !has(count)) {
        const qsizetype wanted = count - given, ready = qMin(wanted, walk.found.size());
        page = walk.found.first(ready);
        walk.found.remove(0, ready);
        if (ready < wanted) page += walk.stream.next(int(wanted - ready), patience);
        if (onTop) page.removeIf([&](const Commit& commit) { return commit.hash == onTop->hash; });
        if (onTop && given == 0) page.prepend(*onTop);
    }
    return rowsOf(page);
}

// ---------------------------------------------------------------------------------------------------- Searching

static qint64 reached(const QList<Commit>& found) {
    return found.isEmpty() ? std::numeric_limits<qint64>::max() : found.last().committed;
}

// The walk that has come least far down the history: it may still find commits that belong above those of the others.
LogReader::Walk* LogReader::latest() {
    Walk* late = nullptr;
    for (Walk& walk : walks) {
        if (!walk.stream.isOver() && (!late || reached(walk.found) > reached(late->found))) late = &walk;
    }
    return late;
}

// Whether so many rows stay as they are, whatever is still found.
bool LogReader::isSettled(const QList<Commit>& rows, int count) {
    const Walk* late = latest();
    if (!late) return true;
    const qint64 open = reached(late->found);
    return std::ranges::count_if(rows, [&](const Commit& commit) { return commit.committed >= open; }) >= count;
}

LogRows LogReader::readSearch(int count) {
    const auto begin = std::chrono::steady_clock::now();
    QList<Commit> found = joined(count);
    // A page that has just become full is shown at once, others after a while.
    const auto isWorthShowing = [&] {
        return (hits.size() < count && found.size() == count) || std::chrono::steady_clock::now() - begin > patience;
    };
    for (bool isNew = false; !isSettled(found, count) && !(isNew && isWorthShowing());) {
        const Walk* late = latest();
        for (Walk& walk : walks) {
            if (walk.stream.isOver() || (&walk != late && walk.found.size() >= count)) continue;
            const QList<Commit> hits = walk.stream.next(count, turn);
            isNew = isNew || !hits.isEmpty();
            walk.found += hits;
        }
        found = joined(count);
    }
    const auto same = std::ranges::mismatch(std::as_const(hits), std::as_const(found), {}, &Commit::hash, &Commit::hash);
    given = int(same.in1 - hits.cbegin());
    hits = found;
    return rowsOf(found.sliced(given));
}

// The first hits of all walks together, the latest on top.
QList<Commit> LogReader::joined(int count) const {
    QList<Commit> all;
    QSet<QString> known;
    const auto add = [&](const Commit& commit) {
        if (known.contains(commit.hash)) return;
        known.insert(commit.hash);
        all.append(commit);
    };
    if (onTop) add(*onTop);
    std::vector<qsizetype> next(walks.size());
    while (all.size() < count) {
        std::optional<size_t> newest;
        const auto hit = [&](size_t walk) -> const Commit& { return walks[walk].found[next[walk]]; };
        for (size_t i = 0; i < walks.size(); i++) {
            if (next[i] < walks[i].found.size() && (!newest || hit(i).committed > hit(*newest).committed)) newest = i;
        }
        if (!newest) break;
        add(hit(*newest));
        next[*newest]++;
    }
    return all;
}

// ---------------------------------------------------------------------------------------------------- Rows

LogRows LogReader::rowsOf(const QList<Commit>& commits) {
    LogRows rows{.from = given, .commits = query.leavesOut() ? commits : childrenFirst(commits)};
    given += int(rows.commits.size());
    rows.places.reserve(rows.commits.size());
    for (qsizetype i = 0; i < rows.commits.size(); i++) rows.places.insert(rows.commits[i].hash, rows.from + int(i));
    if (query.leavesOut()) return rows;
    rows.graph.reserve(rows.commits.size());
    for (const Commit& commit : rows.commits) {
        rows.graph.append(layout.next(commit));
        rows.lanes = qMax(rows.lanes, rows.graph.last().width);
    }
    return rows;
}

bool LogReader::searches() const { return !query.history && !query.searched().isEmpty(); }

bool LogReader::isOver() const {
    if (!hasBegun || !std::ranges::all_of(walks, [](const Walk& walk) { return walk.stream.isOver(); })) return false;
    return searches() ? joined(given + 1).size() == given : walks.front().found.isEmpty();
}

bool LogReader::has(int count) { return (searches() ? isSettled(hits, count) : given >= count) || isOver(); }

std::optional<QString> LogReader::problem() const {
    return !walks.empty() && walks.front().stream.problem() ? std::optional(walks.front().stream.problem()->text) : std::nullopt;
}

QMap<QString, QString> LogReader::names() const { return fileNames.isEmpty() && !walks.empty() ? walks.front().stream.names() : fileNames; }

void LogReader::rest() {
    for (Walk& walk : walks) walk.stream.rest();
}

}  // namespace qorv
