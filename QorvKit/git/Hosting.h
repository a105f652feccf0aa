// The hosting site behind a remote's address.

#pragma once

#include <QMap>
#include <QString>

#include <optional>

namespace qorv {

bool hasGitHubRemote(const QMap<QString, QString>& remotes);                 // remote names with their addresses

namespace Git {

struct HostedRepository {
    QString host;                                  // as written
    QString path;                                  // "owner/name", without ".git"
    bool operator==(const HostedRepository&) const = default;
};
std::optional<HostedRepository> parseHostingURL(const QString& url);         // nothing for a local path

}  // namespace Git
}  // namespace qorv
