#include "model/LogReader.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/history/FileHistory.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

#include <limits>

namespace qorv {

using namespace std::chrono_literals;
using Git::CommitStream;

namespace {

constexpr auto patience = 60ms;                    // then what was found so far is shown

QStringList authorFilter(const std::optional<LogAuthor>& author) {
    return author ? author->logOptions() : QStringList();
}

QStringList messageFilter(const QString& text) {
    return text.isEmpty() ? QStringList() : QStringList{"-i", "--fixed-strings", "--grep=" + text};
}

}  // namespace

LogReader::LogReader(const LogQuery& query, const Location& repo, const std::optional<Commit>& onTop)
    : query(query), repo(repo), onTop(onTop) {}

// One of several branches may have been deleted since it was chosen.
QStringList LogReader::start() const { return query.range ? query.revisions() : QStringList("--ignore-missing") + query.refs; }

void LogReader::begin() {
    hasBegun = true;
    Git::checkRevisions(query.revisions());
    if (query.history) return query.history->lines ? followLines(*query.history) : followFile(*query.history);
    const QString text = query.searched();
    if (Git::isObjectName(text.toUtf8())) onTop = quietly([&] { return Git::commit(text, repo); });
    const QStringList all = start() + QStringList("--");
    if (query.author)
        stream = CommitStream(messageFilter(text) + authorFilter(query.author) + all, CommitStream::Kind::sparse, repo);
    else if (!text.isEmpty())
        stream = CommitStream::matching(text, all, repo);
    else
        stream = CommitStream(all, CommitStream::Kind::dense, repo);
}

// What narrows a history down needs all names of the file, and so all of its commits.
QStringList LogReader::fileStart() const {
    return query.history->rev == "HEAD" ? query.revisions() : QStringList(query.history->rev);
}

void LogReader::followFile(const HistoryFilter& history) {
    const QStringList revisions = fileStart();
    const QString text = query.searched();
    if (text.isEmpty() && !query.author) {
        stream = CommitStream::ofFile(history.path, revisions, repo);
        followsFile = true;
        return;
    }
    const int all = std::numeric_limits<int>::max();
    Git::FileHistory whole = Git::fileHistory(history.path, 0, all, text, revisions + authorFilter(query.author), repo);
    found = std::move(whole.commits);
    fileNames = std::move(whole.paths);
}

void LogReader::followLines(const HistoryFilter& history) {
    constexpr int mostNames = 5000;
    Git::checkRevisions({history.rev});
    const QStringList lines = {"-s", fill("-L%1,%2:%3", history.lines->first.shown(), history.lines->last.shown(), history.path)};
    const QStringList filter = messageFilter(query.searched()) + authorFilter(query.author);
    stream = CommitStream(lines + filter + QStringList{history.rev, "--"}, CommitStream::Kind::sparse, repo);
    auto [first, named] = inParallel([&] { return stream.next(1); }, [&] {
        return quietly([&] { return Git::fileHistory(history.path, 0, mostNames, {}, {history.rev}, repo); });
    });
    found = std::move(first);
    fileNames = std::move(named.paths);
}

LogRows::Page LogReader::read(int count) {
    if (!hasBegun) begin();
    QList<Commit> page;
    while (page.isEmpty() && !has(count)) {
        const qsizetype wanted = count - given, ready = qMin(wanted, found.size());
        page = found.first(ready);
        found.remove(0, ready);
        if (ready < wanted) page += stream.next(int(wanted - ready), patience);
        if (onTop) page.removeIf([&](const Commit& commit) { return commit.hash == onTop->hash; });
        if (onTop && given == 0) page.prepend(*onTop);
    }
    return rowsOf(page);
}

LogRows LogReader::readAll(int count) {
    LogRows all;
    do all.append(read(count));
    while (!has(count));
    return all;
}

std::optional<LogRows> LogReader::readAcrossMoves() {
    if (!followsFile || !isOver() || problem()) return {};
    followsFile = false;
    const auto isOnTop = [&](const Commit& commit) { return onTop && commit.hash == onTop->hash; };
    Git::FileHistory known{.commits = std::exchange(followed, {}), .paths = stream.names()};
    known.commits.removeIf(isOnTop);
    Git::FileHistory whole = Git::acrossMoves(known, query.history->path, fileStart(), repo);
    whole.commits.removeIf(isOnTop);
    if (whole == known) return {};
    fileNames = std::move(whole.paths);
    if (onTop) whole.commits.prepend(*onTop);
    given = 0;
    LogRows all;
    all.append(rowsOf(whole.commits));
    return all;
}

LogRows::Page LogReader::rowsOf(const QList<Commit>& commits) {
    LogRows::Page rows;
    rows.reserve(commits.size());
    given += int(commits.size());
    if (followsFile) followed += commits;
    if (query.leavesOut()) {
        for (const Commit& commit : commits) rows.append({.commit = commit});
    } else {
        for (const Commit& commit : childrenFirst(commits)) rows.append(layout.next(commit));
    }
    return rows;
}

bool LogReader::isOver() const { return hasBegun && stream.isOver() && found.isEmpty(); }

bool LogReader::has(int count) const { return given >= count || isOver(); }

std::optional<QString> LogReader::problem() const {
    return stream.problem() ? std::optional(stream.problem()->text) : std::nullopt;
}

QMap<QString, QString> LogReader::names() const { return fileNames.isEmpty() ? stream.names() : fileNames; }

void LogReader::rest() { stream.rest(); }

}  // namespace qorv
