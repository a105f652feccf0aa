// The remotes of a repository.

#pragma once

#include "platform/location.h"

#include <QMap>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::Git {

QMap<QString, QString> parseRemoteList(const QString& output);     // `remote -v`: the fetch address by name
QStringList remoteNames(const Location& repo);                     // empty on failure
std::optional<QString> defaultRemote(const QStringList& names);    // the only one, else "origin"

}  // namespace qorv::Git
