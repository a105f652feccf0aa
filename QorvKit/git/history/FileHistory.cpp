#include "git/history/FileHistory.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/history/CommitStream.h"
#include "git/history/Log.h"
#include "platform/text/text.h"

#include <limits>

namespace qorv::Git {

namespace {

// As `LogAuthor::logOptions` has them.
bool selectsAuthor(const QString& argument) {
    return argument.startsWith("--author=") || QStringList{"--use-mailmap", "-i", "--fixed-strings"}.contains(argument);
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

    CommitStream stream = CommitStream::ofFile(path, revisions, repo);
    FileHistory history{.commits = stream.next(filter.isEmpty() ? skip + limit : std::numeric_limits<int>::max()), .paths = stream.names()};
    if (stream.problem()) throw *stream.problem();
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
