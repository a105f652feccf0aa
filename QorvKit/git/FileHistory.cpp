#include "git/FileHistory.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Log.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

bool selectsAuthor(const QString& argument) { return argument.startsWith("--author=") || argument == "--fixed-strings"; }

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

QSet<QString> matchingHashes(const QStringList& filter, const QStringList& revisions, const QStringList& names,
                             const Location& repo) {
    const QByteArray output = runLog(QStringList("--format=%H") + filter + revisions + QStringList("--") + names, repo);
    QSet<QString> hashes;
    for (const QByteArrayView hash : records(output, '\n')) hashes.insert(QString::fromLatin1(hash));
    return hashes;
}

}  // namespace

// While it follows a file, Git looks for its former name only in the commits that it shows. So it has to show all of them, from
// the latest on, and what narrows the history down is a run of its own, for all names that the file ever had.
FileHistory fileHistory(const QString& path, int skip, int limit, const QString& query, const QStringList& extra,
                        const Location& repo) {
    QStringList filter, revisions;
    for (const QString& argument : extra) (selectsAuthor(argument) ? filter : revisions).append(argument);
    checkRevisions(revisions);
    const QString text = trimBlanks(query).toString();
    if (!text.isEmpty()) filter += {"-i", "--fixed-strings", "--grep=" + text};

    QStringList arguments = recordFormatWithNames() + QStringList{"--follow", "--name-only"};
    if (filter.isEmpty()) arguments.append(fill("--max-count=%1", skip + limit));
    FileHistory history = parseHistory(runLog(arguments + revisions + QStringList{"--", path}, repo));
    if (!filter.isEmpty()) {
        QStringList names = history.paths.values() + QStringList(path);
        names.removeDuplicates();
        const QSet<QString> matching = matchingHashes(filter, revisions, names, repo);
        history.commits.removeIf([&](const Commit& commit) { return !matching.contains(commit.hash); });
    }
    history.commits = history.commits.mid(skip, limit);
    return history;
}

}  // namespace qorv::Git
