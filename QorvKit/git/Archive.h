// A revision's files, packed into one file.

#pragma once

#include "platform/files/location.h"

#include <QString>

namespace qorv::Git {

// Writes on this computer, wherever the repository lies. When it fails, a file of that name is still what it was.
void archive(const QString& revision, const QString& outputFile, const Location& repo);

QString archiveFormat(const QString& fileName);    // "tar.gz", "tar", else "zip"
QString archivePrefix(const QString& fileName);    // the folder in the archive: the name without its ending

}  // namespace qorv::Git
