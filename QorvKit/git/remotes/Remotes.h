// The remotes of a repository.

#pragma once

#include "platform/files/location.h"

#include <QList>
#include <QMap>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::Git {

struct GitRemote {
    QString name, url;                             // the address to fetch from; empty when it has none
    QStringList pushURLs = {};                     // only when pushes go elsewhere than to all the other addresses
    QStringList others = {};                       // further addresses, to which is pushed as well
    QStringList pushPlaces() const { return pushURLs.isEmpty() ? QStringList(url) + others : pushURLs; }
    bool operator==(const GitRemote&) const = default;
};
QList<GitRemote> remotes(const Location& repo);    // "origin" first
QString shownAddresses(const QStringList& urls);   // "https://a.org/x + https://b.org/x", without passwords

// What is wrong with a text that is to become one; none: it will do.
std::optional<QString> validateRemoteName(const QString& name, const QStringList& existing);
std::optional<QString> validateRemoteURL(const QString& url);

QMap<QString, QString> parseRemoteList(const QString& output);     // `remote -v`: the fetch address by name
QStringList remoteNames(const Location& repo);                     // empty on failure
std::optional<QString> defaultRemote(const QStringList& names);    // the only one, else "origin"

}  // namespace qorv::Git
