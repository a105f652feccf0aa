// The branches and tags of a repository, and questions that are answered with branches.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QDateTime>
#include <QHash>
#include <QList>
#include <QMap>
#include <QSet>
#include <QStringList>

#include <optional>

namespace qorv {

struct GitRef {
    enum class Kind { local, remote, tag };

    QString name;                                  // "refs/remotes/origin/main"
    QString shortName;                             // "origin/main"; the commands for branches and tags take this one
    Kind kind = Kind::local;
    QString target;                                // the commit; for an annotated tag the one under it
    std::optional<QString> upstream = {};          // "origin/main"
    bool upstreamGone = false;                     // it was deleted on the remote
    bool isHead = false;                           // checked out here
    QDateTime date = {};                           // of the commit, or when an annotated tag was made

    bool operator==(const GitRef&) const = default;
};

QString shortRefName(const QString& fullName);     // without "refs/heads/", "refs/remotes/" or "refs/tags/"

namespace Git {

QList<GitRef> refs(const Location& repo);          // the latest first; throws `Failure`
QList<GitRef> parseRefs(QByteArrayView output);
// Those that are there, in their order; throws `Failure`.
QStringList existing(const QStringList& fullNames, const Location& repo);

struct UpstreamDistance {
    int ahead = 0, behind = 0;
    bool operator==(const UpstreamDistance&) const = default;
};
// By full name, without the branches that are level. Git counts commits for this, seconds for a few old branches of a long
// history: ask only for those that are shown.
QHash<QString, UpstreamDistance> upstreamDistances(const QStringList& branches, const Location& repo);

// `recentCheckouts` and `unpushedCommits` answer with nothing when Git fails.
QStringList recentCheckouts(int limit, const Location& repo);                // branches and commits, latest first, each once
QSet<QString> unpushedCommits(const QMap<QString, QString>& remotes, const Location& repo);   // hashes, at most 10,000

}  // namespace Git
}  // namespace qorv
