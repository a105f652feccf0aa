// Settling conflicts of whole files.

#pragma once

#include "git/conflicts/ConflictBlock.h"
#include "platform/files/location.h"

#include <QByteArrayView>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

enum class ConflictSide { ours, theirs };          // HEAD's version and the one that comes in; a rebase swaps what users call theirs

namespace Git {

// What each version in conflict is, as "mode,object". None: it does not have the file.
struct ConflictSides {
    std::optional<QString> base = {}, ours = {}, theirs = {};
    bool operator==(const ConflictSides&) const = default;
};
ConflictSides conflictSides(const QString& path, const Location& repo);

// Throws away what the file holds; a side without the file deletes it. Refuses when it is no longer in conflict.
void takeSide(ConflictSide side, const QString& path, const Location& repo);
void markResolved(const QStringList& paths, const Location& repo);

// One file in conflict, for whoever has to decide it.
struct Conflict {
    std::optional<QString> problem = {};           // in words, where Git has written no markers into the file
    ConflictTexts texts = {};
};
Conflict conflict(const QString& path, const Location& repo);            // never fails
bool hasConflictMarkers(QByteArrayView bytes, int markerLength = 7);

}  // namespace Git
}  // namespace qorv
