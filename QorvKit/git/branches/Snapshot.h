// The files that a hard reset would throw away.

#pragma once

#include "platform/files/location.h"

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::Git {

// A stash, though in no list, of all local changes and of the files, unknown to Git, whose places the revision needs. None:
// nothing would be lost.
std::optional<QString> snapshotBeforeReset(const QString& revision, const Location& repo);

// The same of some tracked files alone.
QString stashOfFiles(const QStringList& paths, const Location& repo);

}  // namespace qorv::Git
