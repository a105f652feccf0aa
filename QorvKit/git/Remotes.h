// The remotes of a repository.

#pragma once

#include <QMap>
#include <QString>

namespace qorv::Git {

QMap<QString, QString> parseRemoteList(const QString& output);     // `remote -v`: the fetch address by name

}  // namespace qorv::Git
