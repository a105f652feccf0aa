// Fetching from remotes, each by itself: one that is away keeps nobody from the others. FETCH_HEAD stays as it is, since
// a `git pull` in some terminal takes from it what to merge.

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
// For the user, from all remotes that `git fetch --all` takes; forgets branches that are gone there. Throws when none was there.
QList<AwayRemote> fetchAll(const Location& repo);

// The same without him: it asks for no password, and runs nothing that the repository names, as long as he has not gone to the
// network there himself. Only `refs/remotes/` changes. Whatever fails, fails silently.
void fetchQuietly(const Location& repo);

// For the user, from one remote; forgets branches only where they are in the way.
void fetchFrom(const QString& remote, const Location& repo);
// The same with one more ref, "refs/heads/topic"; false: the remote no longer has that one.
bool fetchWith(const QString& ref, const QString& remote, const Location& repo);

}  // namespace qorv::Git
