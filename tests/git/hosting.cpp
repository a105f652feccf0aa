// Web pages and remotes behind what Git prints.

#include "git/remotes/Hosting.h"
#include "git/remotes/Remotes.h"
#include "sound_repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

// A table of remote addresses, each with the page expected for one branch. The scp-like form, a
// port, a user name, a trailing slash and ".git" must leave no trace in the page, and the host
// comes out in small letters. Own hosts count as GitHub or GitLab too, yet "bitbucket.example.org"
// and a local path that merely contains "github.com" lead to no page.
TEST(PullRequest, OpensOnThePageOfTheSite) {
    const QString branch = "feature/a&b #1é";
    // "&" and "#" would end the value early if they stood bare in a query. "é" turns into its two
    // UTF-8 bytes, C3 and A9, while the slash stays.
    const QString encoded = "feature/a%26b%20%231%C3%A9";
    const std::pair<QString, QString> cases[] = {
        {"git@github.com:owner/repo.git", "https://github.com/owner/repo/pull/new/" + encoded},
        {"ssh://git@GitHub.example.org:2222/owner/repo", "https://github.example.org/owner/repo/pull/new/" + encoded},
        {"https://me@code.gitlab.example/group/sub/repo.git/",
         "https://code.gitlab.example/group/sub/repo/-/merge_requests/new?merge_request%5Bsource_branch%5D=" + encoded},
        {"https://bitbucket.org/owner/repo", "https://bitbucket.org/owner/repo/pull-requests/new?source=" + encoded},
        {"https://bitbucket.example.org/owner/repo", ""},
        {"/srv/github.com/repo.git", ""},
    };
    for (const auto& [remote, page] : cases)
        EXPECT_EQ(Git::pullRequestURL(remote, branch).value_or(QUrl()).toString(QUrl::FullyEncoded), page) << qPrintable(remote);
}

TEST(Remotes, AreListedWithTheirFetchAddress) {
    const test::SoundRepository repo;
    EXPECT_TRUE(Git::remoteNames(repo.location()).isEmpty());
    // The address itself holds " (fetch) ", so cutting at the first such mark would leave only
    // "/srv/with".
    repo.git({"remote", "add", "origin", "/srv/with (fetch) blank"});
    // Git now lists "origin" twice, and the push line must not replace the fetch address.
    repo.git({"remote", "set-url", "--push", "origin", "elsewhere"});
    // For a partial clone, Git can write the filter behind "(fetch)", so that mark need not end
    // the line.
    repo.git({"config", "remote.origin.promisor", "true"});
    repo.git({"config", "remote.origin.partialCloneFilter", "blob:none"});
    repo.git({"remote", "add", "team.a", "host:path"});
    const auto addresses = Git::parseRemoteList(repo.git({"remote", "-v"}));
    EXPECT_EQ(addresses, (QMap<QString, QString>{{"origin", "/srv/with (fetch) blank"}, {"team.a", "host:path"}}))
        << qPrintable(repo.git({"remote", "-v"}));
    EXPECT_EQ(Git::remoteNames(repo.location()), QStringList({"origin", "team.a"}));
}

TEST(Remotes, HaveADefault) {
    EXPECT_EQ(Git::defaultRemote({"team"}), "team");
    EXPECT_EQ(Git::defaultRemote({"team", "origin"}), "origin");
    // Several remotes without an "origin" give no reason to prefer one, so there is no default.
    EXPECT_EQ(Git::defaultRemote({"team", "other"}), std::nullopt);
    EXPECT_EQ(Git::defaultRemote({}), std::nullopt);
}

}  // namespace
}  // namespace qorv
