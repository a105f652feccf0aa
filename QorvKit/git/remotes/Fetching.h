// Fetches from each remote by itself, so that one that doesn't answer keeps no other from being fetched. FETCH_HEAD stays as it
// is: a `git pull` in a terminal reads there what to merge.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/error.h"

#include <QList>
#include <QString>

namespace qorv::Git {

struct AwayRemote {
    QString name;
    Error problem;
};
// When the user asks: from all remotes that `git fetch --all` takes. Forgets branches that are gone there. Throws when no remote
// has answered.
QList<AwayRemote> fetchAll(const Location& repo);

// In the background: asks for no password, and runs no program that the repository names until the user has gone to its network
// himself. Changes only `refs/remotes/`, and fails silently.
void fetchQuietly(const Location& repo);

// When the user asks: from one remote. Forgets only branches that are in the way of others.
void fetchFrom(const QString& remote, const Location& repo);
// The same with one more ref, such as "refs/heads/topic". False: the remote no longer has it.
bool fetchWith(const QString& ref, const QString& remote, const Location& repo);

}  // namespace qorv::Git
