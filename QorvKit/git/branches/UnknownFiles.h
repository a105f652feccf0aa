// New and ignored files in places that tracked ones need. Git overwrites them without a word, and its stash forgets some.

#pragma once

#include "platform/files/location.h"

#include <QStringList>

#include <optional>

namespace qorv::Git {

struct UnknownFiles {
    QStringList sameKind;                          // there is a file of that very name
    QStringList otherKind;                         // there is a folder, or a file in place of the folder around it
};
QStringList unknownAmong(const QStringList& files, const Location& repo, const QStringList& options = {});     // of `ls-files`
UnknownFiles unknownFilesInPlaceOf(const std::optional<QString>& revision, const Location& repo);     // none: of the index

// A file replaced by a folder of the same name, or the reverse, is lost in a stash as long as the new files are not added.
// Throws when there are any.
void refuseWhatAStashForgets(const Location& repo);

// `git rebase --autostash` fails at files that are no longer tracked but still in the last commit: the rebase has begun by then,
// and can't be aborted. Throws when there are any.
void refuseWhatStopsAnAutostash(const Location& repo);

void refuseToOverwrite(const QStringList& files, const Location& repo);  // throws when there are new or ignored ones among them
void removeUnknown(const QStringList& files, const Location& repo);      // deletes new and ignored files among these

// Git spares new files, but not ignored ones. These throw when one lies where the step is about to write.
void refuseLossByMoving(const QString& to, const Location& repo);        // for a reset, or the beginning of a rebase
void refuseLossByMerging(const QString& other, const Location& repo);
void refuseLossByReplaying(const QString& after, const QString& onto, const Location& repo);
void refuseLossByPicking(const QStringList& commits, const Location& repo);
void refuseLossByReverting(const QStringList& commits, const Location& repo);
void refuseLossByGoingBack(const QString& to, const Location& repo);     // from the middle of a merge or rebase
void refuseLossByApplying(const QString& stash, const Location& repo);   // what it has of tracked files

}  // namespace qorv::Git
