// Finds files again that somebody has moved without the program, as with `mv` in a terminal.

#pragma once

#include "git/status/RepoStatus.h"

#include <QByteArray>
#include <QHash>

namespace qorv::WorkingTree {

struct KnownFile {
    QString path;
    QByteArray contents = {};                      // what it last held on the disk, if that is known
};

// The new paths by the old ones, for files that are no longer where they were. Git tells what was renamed since the commit
// `before`; other files are found by their contents, but not on a host.
QHash<QString, QString> movedByOthers(const QList<KnownFile>& files, const std::optional<QString>& before, const RepoStatus& now,
                                      const Location& repo);

}  // namespace qorv::WorkingTree
