// The commits that changed one file, also under its former names.

#pragma once

#include "git/history/Commit.h"
#include "platform/files/location.h"

#include <QMap>

namespace qorv::Git {

struct FileHistory {
    QList<Commit> commits;                         // newest first
    QMap<QString, QString> paths;                  // by hash: the file's name in that commit, also of commits on other pages
    bool operator==(const FileHistory&) const = default;
};

// One page. A search text finds commits by message. `extra`: revisions and what selects an author.
FileHistory fileHistory(const QString& path, int skip, int limit, const QString& query, const QStringList& extra,
                        const Location& repo);

// Git follows a file by one name at a time, for all branches at once: it misses what others did to the file under its old name
// while it was moved. With a history that was followed to its end this finds those commits too. Takes as long again.
FileHistory acrossMoves(const FileHistory& followed, const QString& path, const QStringList& revisions, const Location& repo);

}  // namespace qorv::Git
