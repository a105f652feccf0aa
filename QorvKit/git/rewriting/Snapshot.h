// The files that a hard reset would throw away.

#pragma once

#include "git/committing/IndexEntries.h"
#include "platform/files/location.h"

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::Git {

// A stash, though in no list, of all local changes and of the files, unknown to Git, whose places the revision needs. None:
// nothing would be lost.
std::optional<QString> snapshotBeforeReset(const QString& revision, const Location& repo);

extern const Environment ourselves;                // the author of such commits: the user may have no name yet

// Versions of the same files.
struct EditedFiles {
    WorkingTree::IndexEntryMap base, staged, edited;
    bool operator==(const EditedFiles&) const = default;
};
EditedFiles some(const EditedFiles& files, const QStringList& paths);
EditedFiles editsIn(const QString& stash, const Location& repo);         // with the new files that it has
WorkingTree::IndexEntryMap versionsOnDisk(const QStringList& paths, const Location& repo);
QString stashOf(const EditedFiles& files, const Location& repo);         // in no list either

}  // namespace qorv::Git
