#include "git/history/FileHistory.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/history/CommitStream.h"
#include "git/history/Log.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <limits>

namespace qorv::Git {

namespace {

// Whether it is one of the options by which `LogAuthor::logOptions` selects an author.
bool selectsAuthor(const QString& argument) {
    return argument.startsWith("--author=") || QStringList{"--use-mailmap", "-i", "--fixed-strings"}.contains(argument);
}

QSet<QString> hashesIn(QByteArrayView output) {
    QSet<QString> hashes;
    for (const QByteArrayView hash : records(output, '\n')) hashes.insert(QString::fromLatin1(hash));
    return hashes;
}

QStringList startOf(const QStringList& revisions) {
    return QStringList("--ignore-missing") + (revisions.isEmpty() ? QStringList("HEAD") : revisions);
}

// A commit that gave the file another name.
struct Move {
    QString commit, from, to;
};

QList<Move> movesIn(const FileHistory& followed, const QString& path) {
    QList<Move> moves;
    QString name = path, later;
    for (const Commit& commit : followed.commits) {
        const QString older = followed.paths.value(commit.hash, name);
        if (older != name && !later.isEmpty()) moves.append({.commit = later, .from = older, .to = name});
        name = older;
        later = commit.hash;
    }
    return moves;
}

// All commits that touched a file of one of the names, and which of the names, the latest first.
struct Touched {
    QList<Commit> commits;
    QMap<QString, QStringList> names;              // by hash
};

Touched touched(const QStringList& names, const QStringList& revisions, const Location& repo) {
    const QStringList options = {"--name-only", "--no-renames", "--full-history", "--no-merges"};
    const QByteArray output = runLog(recordFormatWithNames() + options + startOf(revisions) + QStringList("--") + names, repo);
    Touched all;
    for (const QByteArrayView record : logRecords(output)) {
        const auto parts = fields(record, '\0');
        const std::optional<Commit> commit = parseCommit(parts[0]);
        if (!commit) continue;
        QSet<QString> here;
        for (size_t i = 1; i < parts.size(); i++)
            here.insert(pathFromBytes(i == 1 && !parts[i].isEmpty() ? parts[i].sliced(1) : parts[i]));
        QStringList& listed = all.names[commit->hash];
        for (const QString& name : names) {
            if (here.contains(name)) listed.append(name);
        }
        all.commits.append(*commit);
    }
    return all;
}

// The commits of other files with one of the names: another file may have had the new name before the move, and often one takes
// the old name after it. They don't belong to this history.
QSet<QString> ofOtherFiles(const Touched& all, const QList<Move>& moves, const FileHistory& followed,
                           const QStringList& revisions, const Location& repo) {
    QSet<QString> inQuestion;                      // names
    for (const Commit& commit : all.commits) {
        if (followed.paths.contains(commit.hash)) continue;
        for (const QString& name : all.names[commit.hash]) inQuestion.insert(name);
    }
    QStringList starts = startOf(revisions);
    starts.removeIf([](const QString& revision) { return revision.startsWith('^'); });
    const QStringList log = {literalPathspecs, "log", "--format=%H", "--full-history", "--no-merges"};
    QList<QStringList> questions;
    for (const Move& move : moves) {
        if (inQuestion.contains(move.from))
            questions << log + QStringList("--ancestry-path") + starts + QStringList{'^' + move.commit, "--", move.from};
        if (inQuestion.contains(move.to)) questions << log + QStringList{move.commit + "^@", "--", move.to};
    }
    QSet<QString> others;
    for (const process::Output& output : runTogether(questions, repo)) others.unite(hashesIn(output.out));
    return others;
}

}  // namespace

FileHistory acrossMoves(const FileHistory& followed, const QString& path, const QStringList& revisions, const Location& repo) {
    const QList<Move> moves = movesIn(followed, path);
    if (moves.isEmpty()) return followed;
    QStringList names = {path};
    for (const Move& move : moves) names.append(move.from);
    names.removeDuplicates();

    const Touched all = touched(names, revisions, repo);
    const QSet<QString> others = ofOtherFiles(all, moves, followed, revisions, repo);
    FileHistory whole{.paths = followed.paths};
    for (const Commit& commit : all.commits) {
        const bool isKnown = followed.paths.contains(commit.hash);
        if (!isKnown && others.contains(commit.hash)) continue;
        if (!isKnown) whole.paths.insert(commit.hash, all.names[commit.hash].value(0, path));
        whole.commits.append(commit);
    }
    return whole;
}

// When Git follows a file (`--follow`), it notices a new name only in commits that it prints. So that run has to print all of
// them, and a search or an author needs another run, over all names that the file ever had.
FileHistory fileHistory(const QString& path, int skip, int limit, const QString& query, const QStringList& extra,
                        const Location& repo) {
    QStringList filter, revisions;
    for (const QString& argument : extra) (selectsAuthor(argument) ? filter : revisions).append(argument);
    checkRevisions(revisions);
    const QString text = trimBlanks(query).toString();
    if (!text.isEmpty()) filter += {"-i", "--fixed-strings", "--grep=" + text};

    CommitStream stream = CommitStream::ofFile(path, revisions, repo);
    FileHistory history{.commits = stream.next(filter.isEmpty() ? skip + limit : std::numeric_limits<int>::max()),
                        .paths = stream.names()};
    if (stream.problem()) throw *stream.problem();
    if (stream.isOver()) history = acrossMoves(history, path, revisions, repo);
    if (!filter.isEmpty()) {
        QStringList names = history.paths.values() + QStringList(path);
        names.removeDuplicates();
        const QStringList matching =
            QStringList{"--format=%H", "--full-history"} + filter + revisions + QStringList("--") + names;
        const QSet<QString> hashes = hashesIn(runLog(matching, repo));
        history.commits.removeIf([&](const Commit& commit) { return !hashes.contains(commit.hash); });
    }
    history.commits = history.commits.mid(skip, limit);
    return history;
}

}  // namespace qorv::Git
