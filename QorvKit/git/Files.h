// The files that a repository holds: their paths, and their bytes at a revision.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::Git {

QStringList treePaths(const Location& repo);       // tracked, untracked, and those whose deletion is staged
QStringList ignoredPaths(const Location& repo);    // a folder that is ignored as a whole ends in "/"

// The stored bytes, without conversion. The revision ":0" is the index.
QByteArray blob(const QString& revision, const QString& path, const Location& repo);
std::optional<QByteArray> blobOrNone(const QString& revision, const QString& path, const Location& repo);   // none: no such file
// Its size, to be known before it is fetched. None: there is no blob, but nothing, a folder or a submodule.
std::optional<qint64> blobSize(const QString& revision, const QString& path, const Location& repo);

}  // namespace qorv::Git
