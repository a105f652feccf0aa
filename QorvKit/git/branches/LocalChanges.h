// Local changes that are in the way of an operation.

#pragma once

#include "platform/files/location.h"

#include <QString>
#include <QStringList>

namespace qorv::Git {

// At some conflicts Git leaves a file as it is, together with edits that were not committed: where the other side has deleted it,
// or when it is binary. Who aborts then, or picks a side, loses them. These throw, as Git does at all other conflicts.
void refuseEditsByMerging(const QString& other, const Location& repo);
void refuseEditsByPicking(const QStringList& commits, const Location& repo);         // or by reverting

// What Git says.
bool isBlockedByLocalChanges(const QString& message);
bool areUnknownFilesInTheWay(const QString& message);        // new or ignored ones, which no stash would take
// Those that Git names: of new and of edited files the new ones, since they have to go first. Empty for other messages.
QStringList overwrittenFiles(const QString& message);

}  // namespace qorv::Git
