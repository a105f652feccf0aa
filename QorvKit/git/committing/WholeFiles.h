// The changes of files that are left out of the next commit whole, as lines that begin with "+" or "-".

#pragma once

#include "git/status/RepoStatus.h"
#include "platform/files/location.h"

#include <QByteArray>
#include <QHash>

namespace qorv::WorkingTree {

// Of files that Git knows, all in one run; empty on failure. In the middle of a merge, only what has changed since Git has staged
// its part.
QByteArray patchOf(const QList<FileChange>& changes, const RepoStatus& now, const Location& repo);
// Of a file that Git does not know, in the same form. Empty where that would take long.
QByteArray patchOfNew(const QString& path, const Location& repo);

// The lines of each file, by its path, as long as the patch lives. Of one that was only moved, the line that says so. Git writes
// names with control characters in quotes: nothing is known of those.
QHash<QString, QList<QByteArrayView>> changedLinesIn(const QByteArray& patch);

}  // namespace qorv::WorkingTree
