// Local changes that are in the way of an operation.

#pragma once

#include "platform/files/location.h"

#include <QString>
#include <QStringList>

#include <functional>

namespace qorv::Git {

// If the other side has deleted a file, or it is binary, Git lets a conflict begin although the file has local changes. When the
// user then aborts or picks a side, they are lost. These throw in such a case, as Git does at all other conflicts.
void refuseEditsByMerging(const QString& other, const Location& repo);
void refuseEditsByPicking(const QStringList& commits, const Location& repo);         // or by reverting

// Takes a step that Git may refuse. Where files were in its way that have no edits (committing/UneditedFiles.h), takes it again.
void passUneditedFiles(const std::function<void()>& step, const Location& repo);

// What Git says.
bool isBlockedByLocalChanges(const QString& message);
bool areUnknownFilesInTheWay(const QString& message);        // new or ignored ones, which no stash would take
// The files that Git names in its refusal. If it names new and edited files, only the new ones, since they have to go first.
// Empty for other messages.
QStringList overwrittenFiles(const QString& message);

}  // namespace qorv::Git
