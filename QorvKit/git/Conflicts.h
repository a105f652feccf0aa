// Settling conflicts of whole files.

#pragma once

#include "platform/files/location.h"

#include <QByteArrayView>
#include <QString>
#include <QStringList>

namespace qorv {

enum class ConflictSide { ours, theirs };          // HEAD's version and the one that comes in; a rebase swaps what users call theirs

namespace Git {

// Throws away what the file holds; a side without the file deletes it. Refuses when it is no longer in conflict.
void takeSide(ConflictSide side, const QString& path, const Location& repo);
void markResolved(const QStringList& paths, const Location& repo);
bool hasConflictMarkers(QByteArrayView bytes);

}  // namespace Git
}  // namespace qorv
