// Local changes in the way of an operation.

#pragma once

#include "platform/files/location.h"

#include <QString>
#include <QStringList>

namespace qorv::Git {

// The user may have told Git to put them aside without asking, and back at the end.
bool wantsAutostash(const QString& command, const Location& repo);       // "merge" or "rebase"

bool isBlockedByLocalChanges(const QString& message);
bool areUnknownFilesInTheWay(const QString& message);        // new or ignored ones, which no stash would take
QStringList overwrittenFiles(const QString& message);        // those that Git names; empty for other messages

}  // namespace qorv::Git
