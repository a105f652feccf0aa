// Commits made anew somewhere else: picked, reverted, rebased, or all but one.
//
// A conflict throws and leaves the operation in progress, for the user to continue, skip or abort.

#pragma once

#include "git/history/Commit.h"
#include "git/rewriting/HeadMove.h"

namespace qorv::Git {

// Those of the commits that can be picked, oldest first: HEAD has neither them nor their changes.
QStringList commitsToPick(const QStringList& commits, const Location& repo);
QStringList commitsToRevert(const QStringList& commits, const Location& repo);       // those that HEAD has, in the same order

HeadMove cherryPick(const QStringList& commits, const Location& repo);               // oldest first
HeadMove revert(const QStringList& commits, const Location& repo);                   // newest first
HeadMove rebase(const QString& onto, bool autostash, const Location& repo);
bool isOnTopOf(const QString& onto, const Location& repo);   // a rebase would change nothing

std::optional<QString> dropProblem(const Commit& commit, const Location& repo);      // why it cannot be dropped
HeadMove dropCommit(const QString& hash, bool autostash, const Location& repo);      // asks nothing

}  // namespace qorv::Git
