// Who has written a file: Git, or a program whose version Git has taken in since.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>

namespace qorv::Git {

// `onDisk` is what the file holds since `written`, in nanoseconds since 1970. A host is asked for both.
bool isCheckedOut(const QByteArray& onDisk, qint64 written, const QString& path, const Location& repo);

}  // namespace qorv::Git
