// When Git has written a file, and not a program whose version Git has taken in since.

#pragma once

#include "platform/files/location.h"

namespace qorv::Git {

// In nanoseconds since 1970, as the file had it; others may have written it since. 0: nobody knows, or it has taken nothing from
// `last`, which the file held before. `written`: when the file was last changed. On a host only that is told, and only where the
// file still is what Git has written.
qint64 lastCheckout(qint64 written, const QByteArray& last, const QString& path, const Location& repo);

// Its changes are to be committed, as they were when the stash was made: `git stash --keep-index` has left them there.
bool isStagedSince(const QString& stash, const QString& path, const Location& repo);

}  // namespace qorv::Git
