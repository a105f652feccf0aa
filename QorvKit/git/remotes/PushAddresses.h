// A remote may have several addresses for pushes. Git counts a branch as pushed as soon as any of them has taken it.

#pragma once

#include "git/Git.h"
#include "git/remotes/PushTarget.h"

#include <QJsonObject>
#include <QMap>

#include <functional>

namespace qorv::Git {

QStringList pushAddresses(const QString& remote, const Location& repo);

// The commits or tags that a server has under full names such as "refs/heads/main". Unknown names are missing in the answer.
// Throws when the server doesn't answer.
QMap<QString, QString> refsAt(const QString& address, const QStringList& names, const Location& repo, const RunOptions& = {});

// A push that some addresses may have missed, until a later one has reached them all.
struct UnfinishedPush {
    QString branch;                                // the local one
    std::optional<QString> before;                 // the last commit that all addresses have; none: there is none
    QString commit;                                // that they were to have
};
void begin(const UnfinishedPush&, const PushTarget&, const Location& repo);      // the `before` of an earlier one stays
void finishPush(const PushTarget&, const Location& repo);
std::optional<UnfinishedPush> unfinishedPush(const PushTarget&, const Location& repo);

// Pushes that Git takes for finished, though some addresses may have missed them. Asks the servers.
QList<std::pair<PushTarget, UnfinishedPush>> pushesMissedInPart(const Location& repo);

// Takes over the unfinished pushes of earlier runs. `keep` is to store them: it gets all of them, on any thread, whenever one has
// changed. They hold names of remotes and no addresses, in which passwords may stand.
void setUnfinishedPushes(const QJsonObject&, std::function<void(const QJsonObject&)> keep);

}  // namespace qorv::Git
