// Local changes that were put aside.

#pragma once

#include "git/stashes/StashEntry.h"
#include "git/status/FileChange.h"
#include "platform/files/location.h"

#include <QByteArray>

namespace qorv::Git {

QList<StashEntry> stashes(const Location& repo);             // newest first

// None: there was nothing to put aside. New files go along only when asked; ignored ones always stay.
std::optional<StashEntry> stash(const QString& message, bool includeUntracked, const Location& repo);

// What was staged is staged again where that is possible. A conflict throws, and the stash keeps the entry.
void applyStash(const StashEntry& entry, bool pop, const Location& repo);
void bringBack(const QString& stash, const Location& repo);  // the same for the hash of a stash, in the list or not
void dropStash(const StashEntry& entry, const Location& repo);
void storeStash(const StashEntry& entry, const Location& repo);                      // puts a dropped one back
StashEntry listStash(const QString& hash, const QString& message, const Location& repo);       // of a stash in no list yet
QString alsoInStash(const StashEntry&);                      // to be told where something else has failed half-way

// The latest entry, read from the disk alone, if it has edits that were to come back by themselves (OwnEdits.h).
std::optional<StashEntry> leftAside(const Location& gitDirectory);

// One of the latest stashes has taken away the changes with which a file held `was`: it is as the index has it now, perhaps
// absent. What the file was before these changes; none: they have not gone that way.
std::optional<QByteArray> beforeStash(const QString& path, const QByteArray& was, const std::optional<QByteArray>& now,
                                      const Location& repo);

// The hashes of those that were made here after that second and in the last half minute, the latest first: scripts make them for
// a moment. Asks no Git. Only on this machine.
QStringList youngStashes(qint64 after, const Location& repo);
// The same from the log of the stashes, by the clock of the machine that has it. `log`: that of the working tree, where a
// repository has several.
QStringList youngStashes(const QByteArray& list, const std::optional<QByteArray>& log, qint64 after, qint64 now);
// A file as such a stash has found it, and as it is without its changes; both as Git writes them to the disk.
struct StashedFile {
    std::optional<QByteArray> before, stashed;
};
StashedFile fileInStash(const QString& stash, const QString& path, const Location& repo);

QList<FileChange> stashChanges(const StashEntry& entry, const Location& repo);       // against the commit it was made on

}  // namespace qorv::Git
