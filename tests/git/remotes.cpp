// The remotes of a repository, and bringing one back that was removed.

#include "git/remotes/Remotes.h"

#include "git/remotes/RemoteEdits.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

TEST(Remotes, AreListedWithTheirAddresses) {
    const test::SoundRepository repo;
    const Location here = repo.location();
    EXPECT_TRUE(Git::remotes(here).isEmpty());
    Git::addRemote("Team.a", "-odd", here);
    Git::addRemote("origin", "one", here);
    repo.git({"config", "--add", "remote.origin.url", "two"});
    repo.git({"config", "remote.origin.pushURL", "one"});
    repo.git({"config", "--add", "remote.origin.pushURL", "mirror"});
    repo.git({"config", "remote.Team.a.pushURL", "-odd"});
    repo.git({"config", "remote.push.pushurl", "only"});
    EXPECT_THAT(Git::remotes(here), testing::ElementsAre(Git::GitRemote{"origin", "one", {"one", "mirror"}, {"two"}},
                                                         Git::GitRemote{"Team.a", "-odd"}, Git::GitRemote{"push", "", {"only"}}));
    Git::setRemoteURL("origin", "https://x.org/a+b.git", here);
    Git::setRemoteURL("origin", "three", here);
    EXPECT_EQ(Git::remotes(here)[0], (Git::GitRemote{"origin", "three", {"one", "mirror"}, {"two"}}));
    Git::setRemoteURL("push", "new", here);
    Git::setRemoteURL("Team.a", "new", here);
    Git::renameRemote("Team.a", "b", here);
    EXPECT_EQ(Git::remotes(here)[1], (Git::GitRemote{"b", "new", {"-odd"}}));
    EXPECT_EQ(Git::remotes(here)[2], (Git::GitRemote{"push", "new", {"only"}}));
}

TEST(Remotes, ComeBackWhole) {
    const test::Host host;
    const test::Repository server;
    server.commit("base", "file", "x");
    server.git({"branch", "feature.x"});
    const test::SoundRepository repo;
    for (const char* name : {"team", "team/a"}) {
        // Later versions of Git add no remote whose name begins with that of another.
        repo.git({"config", QString("remote.%1.url").arg(name), server.path()});
        repo.git({"config", QString("remote.%1.fetch").arg(name), QString("+refs/heads/*:refs/remotes/%1/*").arg(name)});
        repo.git({"fetch", "--quiet", name});
        repo.git({"remote", "set-head", name, "main"});
    }
    repo.git({"checkout", "--quiet", "-b", "feature.x", "team/feature.x"});
    repo.git({"config", "branch.main.remote", "team/a"});
    repo.git({"config", "branch.main.merge", "refs/heads/main"});
    repo.git({"config", "branch.main.pushRemote", "team"});
    repo.git({"config", "remote.pushDefault", "team"});
    repo.git({"config", "--add", "remote.team.fetch", "+refs/notes/*:refs/notes/*"});
    repo.write(".git/config", repo.read(".git/config") + "[remote \"team\"]\n\tprune\n");

    const auto state = [&] {
        QStringList settings = repo.git({"config", "--local", "--list"}).replace("prune=true", "prune").split('\n');
        settings.sort();
        return settings.join('\n') + '\n' + repo.git({"for-each-ref", "--format=%(refname) %(objectname) %(symref) %(upstream)"});
    };
    const QString before = state();
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        const Git::RemovedRemote removed = Git::removeRemote("team", location);
        EXPECT_NE(state(), before);
        Git::restoreRemote(removed, location);
        EXPECT_EQ(state(), before);
        EXPECT_EQ(refusal([&] { Git::restoreRemote(removed, location); }), "There is a remote named “team” again");
    }
}

TEST(Remotes, HaveNamesThatGitTakes) {
    const QString spaces = "A remote's name has no spaces";
    const std::pair<QString, QString> cases[] = {
        {"", "Name the remote"}, {" a", spaces}, {"a\u00a0b", spaces}, {"taken", "There is a remote named “taken” already"},
        {"Taken", ""}, {"a/b", ""}, {"a@b.c", ""},
    };
    for (const auto& [name, problem] : cases) EXPECT_EQ(Git::validateRemoteName(name, {"taken"}).value_or(""), problem);
    for (const char* name :
         {"/a", "a/", "a//b", ".a", "a/.b", "a.lock", "a.lock/b", "-a", "a.", "a..b", "a@{b", "a:b", "a\\b", "a*"})
        EXPECT_EQ(Git::validateRemoteName(name, {}), QString("Git does not accept “%1” as a name").arg(name));
    EXPECT_EQ(Git::validateRemoteURL("a\r\n"), "An address must be a single line");
    EXPECT_FALSE(Git::validateRemoteURL(" "));
}

}  // namespace
}  // namespace qorv
