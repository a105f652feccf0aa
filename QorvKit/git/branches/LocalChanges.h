// What Git says when local changes are in the way of an operation.

#pragma once

#include <QString>
#include <QStringList>

namespace qorv::Git {

bool isBlockedByLocalChanges(const QString& message);
QStringList overwrittenFiles(const QString& message);        // those that Git names; empty for other messages

}  // namespace qorv::Git
