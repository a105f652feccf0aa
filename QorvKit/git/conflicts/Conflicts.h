// Settling conflicts of whole files.

#pragma once

#include "git/conflicts/ConflictBlock.h"
#include "platform/files/location.h"

#include <QByteArrayView>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

enum class ConflictSide { ours, theirs };       // HEAD's version and the one that comes in; a rebase swaps what users call theirs

namespace Git {

// What each version in conflict is, as "mode,object". None: it does not have the file.
struct ConflictSides {
    std::optional<QString> base = {}, ours = {}, theirs = {};
    bool operator==(const ConflictSides&) const = default;
};
ConflictSides conflictSides(const QString& path, const Location& repo);

// Throws away what the files hold; a side without a file deletes it. Refuses when none is in conflict any more.
void takeSide(ConflictSide side, const QStringList& paths, const Location& repo);
void markResolved(const QStringList& paths, const Location& repo);

// One file in conflict, as the user has to decide it.
struct Conflict {
    std::optional<QString> problem = {};           // in words, where Git has written no markers into the file
    ConflictTexts texts = {};
};
Conflict conflict(const QString& path, const Location& repo);            // never fails
QString conflictsText(int count);                  // "2 conflicts"
bool hasConflictMarkers(QByteArrayView bytes, int markerLength = 7);
int countWithMarkers(const QStringList& paths, const Location& repo);    // in one go, for the usual length; 0 when Git fails

}  // namespace Git
}  // namespace qorv
