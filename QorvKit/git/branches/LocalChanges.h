// What Git says when local changes are in the way of an operation.

#pragma once

#include <QString>
#include <QStringList>

namespace qorv::Git {

bool isBlockedByLocalChanges(const QString& message);
bool areUnknownFilesInTheWay(const QString& message);        // new or ignored ones, which no stash would take
QStringList overwrittenFiles(const QString& message);        // those that Git names; empty for other messages

}  // namespace qorv::Git
