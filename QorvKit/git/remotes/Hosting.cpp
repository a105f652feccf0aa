/*
 * Splits a remote's address into host and "owner/name", and builds from these two the page for a
 * new pull request. The host comes back as it was written, so the callers here lower it before
 * they compare it.
 */
#include "git/remotes/Hosting.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

bool hasGitHubRemote(const QMap<QString, QString>& remotes) {
    return std::ranges::any_of(remotes, [](const QString& url) {
        const auto hosted = Git::parseHostingURL(url);
        return hosted && lower(hosted->host) == "github.com";
    });
}

namespace Git {

// "https://user@host:port/owner/name.git" or "user@host:owner/name.git".
std::optional<HostedRepository> parseHostingURL(const QString& url) {
    const QStringView text = trim(url);
    const qsizetype scheme = text.indexOf(u"://");
    const QStringView rest = scheme < 0 ? text : text.sliced(scheme + 3);
    // Without a scheme the host ends at the colon, as in "git@host:me/app.git". With one it ends
    // at the first slash, so that a port stays on the host's side and is cut off there.
    const qsizetype end = rest.indexOf(scheme < 0 ? u':' : u'/');
    if (end < 0) return {};

    QStringView host = rest.first(end);
    if (host.contains(u'/')) return {};  // a local path with a colon in it
    host = host.sliced(host.lastIndexOf(u'@') + 1);
    if (const qsizetype port = host.indexOf(u':'); port >= 0) host = host.first(port);

    QStringView path = rest.sliced(end + 1);
    while (path.startsWith(u'/')) path = path.sliced(1);
    while (path.endsWith(u'/')) path.chop(1);
    // Comes after the slashes at the end, or "me/app.git/" would keep its ".git".
    if (path.endsWith(u".git")) path.chop(4);
    if (host.isEmpty() || !path.contains(u'/')) return {};
    return HostedRepository{host.toString(), path.toString()};
}

std::optional<QUrl> pullRequestURL(const QString& remoteURL, const QString& branch) {
    const auto repository = parseHostingURL(remoteURL);
    if (!repository) return {};
    const QString host = lower(repository->host);
    const QString name = percentEncode(pathToBytes(branch), "-._~/");
    QString page;
    if (host == "github.com" || host.startsWith("github."))
        page = "/pull/new/" + name;
    else if (host.contains("gitlab"))
        page = "/-/merge_requests/new?merge_request%5Bsource_branch%5D=" + name;
    else if (host == "bitbucket.org")
        page = "/pull-requests/new?source=" + name;
    else
        return {};
    // Whatever scheme the remote has, the page is asked for over https and without the port, which
    // belonged to the remote's own protocol.
    const QUrl url("https://" + repository->host + '/' + repository->path + page, QUrl::StrictMode);
    return url.isValid() ? std::optional(url) : std::nullopt;
}

}  // namespace Git
}  // namespace qorv
