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

// Versions of the same files.
struct EditedFiles {
    WorkingTree::IndexEntryMap base, staged, edited;
};
WorkingTree::IndexEntryMap versionsOnDisk(const QStringList& paths, const Location& repo);
QString stashOf(const EditedFiles& files, const Location& repo);         // in no list either

}  // namespace qorv::Git
