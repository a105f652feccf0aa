// The hosting site behind a remote's address.

#pragma once

#include <QMap>
#include <QString>
#include <QUrl>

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
// The page that opens a new pull request for a branch of the remote; nothing for sites that we do not know.
std::optional<QUrl> pullRequestURL(const QString& remoteURL, const QString& branch);

}  // namespace Git
}  // namespace qorv
