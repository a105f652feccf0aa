#include "git/branches/GitRef.h"

#include "git/Git.h"
#include "git/branches/ContainingBranches.h"
#include "git/history/RefLabel.h"
#include "git/remotes/Hosting.h"
#include "platform/files/paths.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;

GitRef find(const QList<GitRef>& refs, const QString& name) {
    for (const GitRef& ref : refs)
        if (ref.name == name) return ref;
    ADD_FAILURE() << "no " << name.toStdString();
    return {};
}

QStringList names(const QList<GitRef>& refs) {
    QStringList all;
    for (const GitRef& ref : refs) all.append(ref.name);
    return all;
}

TEST(Refs, TellTargetsAndUpstreams) {
    for (const QString format : {"sha1", "sha256"}) {
        const Repository repo({"--object-format=" + format});
        const QString first = repo.commit("first");
        repo.git({"tag", "-a", "-m", "text", "v1"});
        repo.git({"remote", "add", "origin", "https://example.org/a/b"});
        repo.git({"update-ref", "refs/remotes/origin/main", first});
        repo.git({"update-ref", "refs/remotes/origin/gone", first});
        repo.git({"symbolic-ref", "refs/remotes/origin/HEAD", "refs/remotes/origin/main"});
        repo.git({"branch", "topic", "--track", "origin/gone"});
        repo.git({"branch", "--set-upstream-to=origin/main"});
        repo.git({"update-ref", "-d", "refs/remotes/origin/gone"});
        const QString second = repo.commit("second");
        repo.git({"update-ref", "refs/notes/odd", second});

        const QList<GitRef> refs = Git::refs(repo.location());
        EXPECT_THAT(names(refs),
                    testing::ElementsAre("refs/heads/main", "refs/heads/topic", "refs/remotes/origin/main", "refs/tags/v1"));
        const QDateTime later = QDateTime::fromSecsSinceEpoch(1'700'000'120, Qt::UTC);
        EXPECT_EQ(refs[0],
                  (GitRef{"refs/heads/main", "main", GitRef::Kind::local, second, "origin/main", false, true, later}));
        EXPECT_EQ(Git::upstreamDistances({"refs/heads/main", "refs/heads/topic"}, repo.location()),
                  (QHash<QString, Git::UpstreamDistance>{{"refs/heads/main", {.ahead = 1}}}));
        EXPECT_TRUE(refs[1].upstreamGone);
        EXPECT_EQ(refs[1].upstream, "origin/gone");
        EXPECT_EQ(refs[2].shortName, "origin/main");
        EXPECT_EQ(refs[2].upstream, std::nullopt);
        EXPECT_EQ(refs[3].target, first);
        EXPECT_EQ(refs[3].kind, GitRef::Kind::tag);
        EXPECT_GE(refs[3].date.toSecsSinceEpoch(), 1'700'000'000);         // its own: the commit's is not asked for
        EXPECT_EQ(Git::unpushedCommits({{"origin", "x"}}, repo.location()), QSet<QString>{second});
        EXPECT_TRUE(Git::unpushedCommits({}, repo.location()).isEmpty());
        EXPECT_THAT(Git::refsContaining(first, repo.location()), testing::ElementsAre("main", "topic", "origin/main"));
    }
    EXPECT_THROW(Git::refs(Location::folder("/")), Git::Failure);
}

// On the left and right of it, older and younger, through merges, and with clocks that were wrong.
TEST(Refs, TellWhichBranchesHoldACommit) {
    const Repository repo;
    int day = 100;
    const auto commit = [&](const char* branch) {
        const QByteArray time = QByteArray::number(1'700'000'000 + 86400 * day++);
        const QByteArray data = "commit refs/heads/" + QByteArray(branch) + "\ncommitter A <a@b> " + time + " +0000\ndata 1\nx\n";
        const bool exists = repo.status({"rev-parse", "--verify", "-q", branch}) == 0;
        repo.git({"fast-import", "--quiet", "--force"}, exists ? data + "from refs/heads/" + branch + "^0\n" : data);
        return repo.git({"rev-parse", branch});
    };
    const QString first = commit("main");
    repo.git({"branch", "old"});
    const QString asked = commit("main");
    repo.git({"branch", "same"});
    repo.git({"branch", "topic"});
    commit("topic");
    commit("main");
    const QString aside = commit("aside");
    const auto holding = [&](const QString& hash) { return Git::refsContaining(hash, repo.location()).join(' '); };
    EXPECT_EQ(holding(first), "main old same topic");
    EXPECT_EQ(holding(asked), "main same topic");
    EXPECT_EQ(holding(aside), "aside");
    repo.git({"branch", "-D", "aside"});
    EXPECT_EQ(holding(aside), "");

    day = 500;
    const QString late = commit("wrong");
    day = 10;
    commit("wrong");
    EXPECT_EQ(holding(late), "wrong");
    repo.git({"branch", "right", late});           // beside one whose clock is right
    EXPECT_EQ(holding(late), "right wrong");
    EXPECT_EQ(holding("nothing"), "");
}

TEST(Refs, KeepOddNames) {
    const Repository repo;
    repo.commit("first");
    const QString latin1 = pathFromBytes("caf\xe9"), wide = QString::fromUtf8("\u3000x,\u2028y");
    for (const QString& name : {latin1, wide, QString("v1"), QString("origin/main")}) repo.git({"branch", name});
    repo.git({"tag", "v1"});
    repo.git({"update-ref", "refs/remotes/origin/main", "HEAD"});

    const QList<GitRef> refs = Git::refs(repo.location());
    for (const QString& name : {latin1, wide, QString("v1"), QString("origin/main")})
        EXPECT_EQ(find(refs, "refs/heads/" + name).shortName, name);
    EXPECT_EQ(find(refs, "refs/tags/v1").shortName, "v1");
    EXPECT_EQ(find(refs, "refs/remotes/origin/main").shortName, "origin/main");
    EXPECT_TRUE(Git::refsContaining("HEAD", repo.location()).contains(latin1));

    for (const QString& name : {latin1, wide}) repo.git({"checkout", "--quiet", name});
    EXPECT_THAT(Git::recentCheckouts(200, repo.location()), testing::ElementsAre(wide, latin1));
}

TEST(RecentCheckouts, ComeLatestFirstAndOnce) {
    const Repository repo;
    EXPECT_TRUE(Git::recentCheckouts(200, repo.location()).isEmpty());
    const QString first = repo.commit("checkout: moving from here to nowhere", "HEAD", "a file of this name");
    repo.git({"branch", "topic"});
    for (const QString& name : {QString("topic"), first, QString("main"), QString("topic")})
        repo.git({"checkout", "--quiet", name, "--"});
    EXPECT_THAT(Git::recentCheckouts(200, repo.location()), testing::ElementsAre("topic", "main", first));
    EXPECT_THAT(Git::recentCheckouts(2, repo.location()), testing::ElementsAre("topic", "main"));
}

// Written as "kind name remotes".
TEST(RefLabels, JoinRemoteBranchesWithTheirLocalOne) {
    const std::pair<QStringList, QStringList> cases[] = {
        {{}, {}},
        {{"HEAD -> refs/heads/main", "refs/remotes/origin/main", "refs/remotes/origin/HEAD", "tag: refs/tags/v1",
          "refs/heads/dev"},
         {"head main origin", "local dev", "tag v1"}},
        {{"refs/remotes/a/x/y", "refs/remotes/b/x/y", "refs/heads/x/y"}, {"local x/y a b"}},
        {{"refs/remotes/a/v1", "tag: refs/tags/v1", "HEAD", "refs/stash"},
         {"head HEAD", "other refs/stash", "tag v1", "remote a/v1"}},
        {{"refs/tags/v1", "refs/remotes/solo"}, {"other v1", "remote solo"}},
    };
    const QStringList kinds = {"head", "local", "remote", "tag", "other"};
    for (const auto& [decorations, expected] : cases) {
        QStringList found;
        for (const RefLabel& label : RefLabel::labels(decorations))
            found.append((QStringList{kinds[int(label.kind)], label.name} + label.remotes).join(' '));
        EXPECT_EQ(found, expected);
    }
    EXPECT_EQ(RefLabel::labels({"HEAD -> refs/heads/main"})[0].ref, "refs/heads/main");
}

TEST(Hosting, FindsTheSiteBehindAnAddress) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {" https://me:secret@GitHub.com:443/owner/name.git/\n", "GitHub.com", "owner/name"},
        {"git@github.com:owner/name.git", "github.com", "owner/name"},
        {"ssh://git@host/group/sub/name", "host", "group/sub/name"},
        {"/srv/a:b/c", "", ""},
        {"../name", "", ""},
        {"https://host", "", ""},
        {"host:name", "", ""},
    };
    for (const auto& [url, host, path] : cases)
        EXPECT_EQ(Git::parseHostingURL(url).value_or(Git::HostedRepository()), (Git::HostedRepository{host, path})) << url;
    EXPECT_TRUE(hasGitHubRemote({{"a", "/srv/a"}, {"b", "git@GitHub.com:owner/name"}}));
    EXPECT_FALSE(hasGitHubRemote({{"a", "https://github.com.example.org/owner/name"}}));
    EXPECT_FALSE(hasGitHubRemote({}));
}

}  // namespace
}  // namespace qorv
