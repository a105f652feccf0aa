// A remote may have several addresses for pushes. Git counts a branch as pushed as soon as any of them has taken it.

#pragma once

#include "git/Git.h"
#include "git/remotes/PushTarget.h"

#include <QJsonObject>
#include <QMap>

#include <functional>

namespace qorv::Git {

QStringList pushAddresses(const QString& remote, const Location& repo);

// The objects that a server has under those of the full names that it knows. Throws when it says nothing.
QMap<QString, QString> refsAt(const QString& address, const QStringList& names, const Location& repo, const RunOptions& = {});

// A push that some addresses may have missed, until a later one has reached them all.
struct UnfinishedPush {
    QString branch;                                // the local one
    std::optional<QString> before;                 // the commit that all of them have; none: there is none
    QString commit;                                // that they were to have
};
void begin(const UnfinishedPush&, const PushTarget&, const Location& repo);      // an earlier one knows better what all have
void finishPush(const PushTarget&, const Location& repo);
std::optional<UnfinishedPush> unfinishedPush(const PushTarget&, const Location& repo);

// Those that Git takes for finished, though not all addresses are known to have the same. Asks the servers.
QList<std::pair<PushTarget, UnfinishedPush>> pushesMissedInPart(const Location& repo);

// All of them, for the next start. They name remotes, and none of their addresses. `keep` hears, on any thread, of each change.
void setUnfinishedPushes(const QJsonObject&, std::function<void(const QJsonObject&)> keep);

}  // namespace qorv::Git
