#include "git/FileHistory.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Log.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace qorv::Git {

namespace {

// Callers narrow a history down by author; every other option may come from a hostile revision.
void checkExtra(const QStringList& extra) {
    for (const QString& argument : extra)
        if (!argument.startsWith("--author=") && argument != "--fixed-strings") checkRevisions({argument});
}

// "<record>\0\n<path>\0"; a commit may come without a path.
FileHistory parseHistory(QByteArrayView output) {
    FileHistory history;
    for (const QByteArrayView piece : logRecords(output)) {
        const auto parts = fields(piece, '\0');
        auto commit = parseCommit(parts[0]);
        if (!commit) continue;
        if (parts.size() > 1 && parts[1].size() > 1) history.paths[commit->hash] = pathFromBytes(parts[1].sliced(1));
        history.commits.append(std::move(*commit));
    }
    return history;
}

// While it follows a file, Git looks for its former name only in the commits that it shows. So the search is a run of its own,
// for all names that the file ever had.
QSet<QString> matchingHashes(const QString& text, const QStringList& extra, const QStringList& names, const Location& repo) {
    const QByteArray output =
        runLog(QStringList{"--format=%H", "-i", "--fixed-strings", "--grep=" + text} + extra + QStringList("--") + names, repo);
    QSet<QString> hashes;
    for (const QByteArrayView hash : records(output, '\n')) hashes.insert(QString::fromLatin1(hash));
    return hashes;
}

}  // namespace

FileHistory fileHistory(const QString& path, int skip, int limit, const QString& query, const QStringList& extra,
                        const Location& repo) {
    checkExtra(extra);
    const QString text = trimBlanks(query).toString();
    QStringList arguments = {"--format=%x1e%H%x1f%P%x1f%an%x1f%ae%x1f%at%x1f%D%x1f%s", "--decorate=full", "--follow",
                             "--name-only", "-z"};
    if (text.isEmpty()) arguments += {fill("--skip=%1", skip), fill("--max-count=%1", limit)};
    FileHistory history = parseHistory(runLog(arguments + extra + QStringList{"--", path}, repo));
    if (text.isEmpty()) return history;

    QStringList names = history.paths.values() + QStringList(path);
    names.removeDuplicates();
    const QSet<QString> matching = matchingHashes(text, extra, names, repo);
    history.commits.removeIf([&](const Commit& commit) { return !matching.contains(commit.hash); });
    history.commits = history.commits.mid(skip, limit);
    return history;
}

}  // namespace qorv::Git
