// Going to the network: from which remotes, and by whose programs.

#include "git/remotes/Fetching.h"

#include "git/Git.h"
#include "git/history/Changes.h"
#include "git/remotes/NetworkPrograms.h"
#include "git/status/RepoStatus.h"
#include "platform/files/files.h"
#include "platform/processes/running.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "refusal.h"
#include "remote/SSHSession.h"
#include "support/application.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <csignal>
#include <future>

#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

struct Fetching : testing::Test {
    const test::Repository mine, shared{{"--bare"}};
    const QString script = "touch " + mine.path("ran") + "; false";

    Fetching() {
        mine.commit("base", "a", "1\n");
        mine.git({"remote", "add", "origin", shared.path()});
        mine.git({"push", "--quiet", "origin", "main"});
        Git::setGoneToNetwork({}, {});
    }
};

TEST_F(Fetching, AsksEachRemoteByItselfAndLeavesFetchHeadAlone) {
    const test::Host host;
    mine.git({"remote", "add", "old", "/nowhere"});
    mine.git({"remote", "add", "left", "/nowhere"});
    mine.git({"config", "remote.left.skipFetchAll", "true"});
    mine.write(".git/FETCH_HEAD", "theirs");
    for (const Location& location : {mine.location(), host.location(mine.path())}) {
        mine.git({"update-ref", "-d", "refs/remotes/origin/main"});
        const auto away = Git::fetchAll(location);
        ASSERT_EQ(away.size(), 1);
        EXPECT_EQ(away.first().name, "old");
        EXPECT_EQ(mine.git({"rev-parse", "origin/main"}), mine.head());
        mine.git({"update-ref", "-d", "refs/remotes/origin/main"});
        Git::fetchQuietly(location);
        EXPECT_EQ(mine.git({"rev-parse", "origin/main"}), mine.head());
        EXPECT_EQ(mine.read(".git/FETCH_HEAD"), "theirs");
    }
    mine.git({"remote", "remove", "origin"});
    EXPECT_TRUE(refusal([&] { Git::fetchAll(mine.location()); }).contains("/nowhere"));
}

// Its server says nothing, or a hook has put a file aside. What else runs on that host goes on.
TEST_F(Fetching, EndsWhenItIsStopped) {
    const test::Host host;
    const QString hook = mine.path(".git/hooks/reference-transaction");
    const QByteArray hangs = "echo $$ >" + mine.path("begun").toUtf8() + "; exec sleep 60 #";
    const QByteArray putsAside = "#!/bin/sh\n[ $1 = prepared ] || exit 0\nmv a aside\n"
                                 "trap 'kill $!; sleep 0.3; mv aside a; exit 1' INT\nsleep 60 & echo $! >begun; wait\n";
    for (const Location& location : {mine.location(), host.location(mine.path())}) {
        for (const bool isInHook : {false, true}) {
            SCOPED_TRACE(location.path().toStdString() + (isInHook ? ", in a hook" : ""));
            mine.git({"update-ref", "-d", "refs/remotes/origin/main"});
            mine.git({"config", "remote.origin.uploadpack", isInHook ? "git-upload-pack" : hangs});
            if (isInHook) mine.write(".git/hooks/reference-transaction", putsAside);
            if (isInHook) chmod(hook.toUtf8(), 0755);
            const auto stop = std::make_shared<std::atomic<bool>>(false);
            auto fetch = std::async(std::launch::async, [&] {
                const StopScope scope(stop);
                EXPECT_THROW(Git::fetchAll(location), Cancelled);
            });
            auto other = std::async(std::launch::async, [&] { return SSHSession::run("sleep 1; echo on", host.target()); });
            ASSERT_TRUE(test::waitFor([&] { return mine.has("begun") && !mine.read("begun").isEmpty(); }));
            *stop = true;
            fetch.get();
            const auto hasEnded = [pid = mine.read("begun").trimmed().toInt()] { return !process::running(pid); };
            EXPECT_TRUE(test::waitFor(hasEnded, std::chrono::seconds(5)));
            EXPECT_EQ(other.get().output, "on\n");
            EXPECT_EQ(mine.read("a"), "1\n");
            mine.remove("begun");
            if (isInHook) files::removeItem(hook);
        }
    }
}

TEST_F(Fetching, TakesWhatItCanWhereNamesClash) {
    const QString first = mine.head();
    mine.git({"tag", "latest"});
    mine.git({"push", "--quiet", "origin", "latest", "main:topic"});
    const QString second = mine.commit("second", "a", "2\n");
    mine.git({"push", "--quiet", "--force", shared.path(), "main", "main:refs/tags/latest", ":topic"});
    mine.git({"push", "--quiet", shared.path(), "main:refs/heads/topic/one"});
    mine.git({"config", "remote.origin.tagOpt", "--tags"});
    Git::fetchFrom("origin", mine.location());
    EXPECT_EQ(mine.git({"rev-parse", "origin/main", "origin/topic/one", "latest"}), second + '\n' + second + '\n' + first);
    EXPECT_TRUE(Git::fetchAll(mine.location()).isEmpty());
}

// "How to clone all branches" says `--mirror`, which writes onto the user's own.
TEST_F(Fetching, ForgetsNothingButWhatShowsARemote) {
    mine.git({"push", "--quiet", "origin", "main:gone"});
    shared.git({"branch", "--quiet", "--delete", "--force", "gone"});
    mine.git({"branch", "work"});
    mine.git({"tag", "own"});
    mine.git({"notes", "add", "--message=own"});
    const QString notes = mine.git({"rev-parse", "refs/notes/commits"});
    mine.git({"config", "fetch.prune", "true"});
    mine.git({"config", "fetch.pruneTags", "true"});
    const auto isWhole = [&] {
        return mine.status({"rev-parse", "--quiet", "--verify", "refs/heads/work"}) == 0 &&
               mine.status({"rev-parse", "--quiet", "--verify", "own"}) == 0 &&
               mine.git({"rev-parse", "refs/notes/commits"}) == notes;
    };
    for (const char* rule : {"+refs/heads/*:refs/heads/*", "+refs/tags/*:refs/tags/*", "+refs/notes/*:refs/notes/*"}) {
        mine.git({"config", "--add", "remote.origin.fetch", rule});
        mine.git({"update-ref", "refs/remotes/origin/gone", "HEAD"});
        Git::fetchQuietly(mine.location());
        EXPECT_TRUE(isWhole()) << rule;
        EXPECT_EQ(mine.git({"branch", "--remotes"}), "  origin/main") << rule;
        mine.git({"switch", "--quiet", "--detach"});
        Git::fetchAll(mine.location());
        Git::fetchFrom("origin", mine.location());
        EXPECT_TRUE(isWhole()) << rule;
        mine.git({"switch", "--quiet", "main"});
        mine.git({"config", "--unset-all", "remote.origin.fetch", "notes|tags|heads/\\*$"});
    }
    // Where the server has a branch too, nobody's commits are replaced by those there.
    const QString own = mine.commit("own", "a", "mine\n");
    mine.git({"switch", "--quiet", "work"});
    mine.git({"config", "--replace-all", "remote.origin.fetch", "+refs/*:refs/*"});
    Git::fetchQuietly(mine.location());
    EXPECT_EQ(mine.git({"rev-parse", "main"}), own);
}

// An unpacked folder names them; but so do people, for one repository of theirs.
TEST_F(Fetching, GoesByItselfOnlyWhereTheUserHasGone) {
    const test::Host host;
    const std::pair<const char*, QString> settings[] = {
        {"core.sshCommand", script},         {"core.gitProxy", script},           {"core.alternateRefsCommand", script},
        {"credential.helper", "!" + script}, {"credential.http://x.helper", "!"}, {"remote.origin.uploadpack", script},
        {"remote.origin.vcs", "ext"},        {"protocol.ext.allow", "always"},    {"remote.other.url", "ext::" + script},
        {"url.ext:.insteadOf", "x"},         {"http.cookieFile", "/a/profile"},   {"include.path", mine.path("more")},
        {"http.https://x.proxy", "y"},       {"http.sslVerify", "false"},
    };
    mine.write("more", "[core]\n\tsshCommand = x\n");
    for (const Location& location : {mine.location(), host.location(mine.path())}) {
        EXPECT_TRUE(Git::mayFetchByItself(location));
        for (const auto& [name, value] : settings) {
            mine.git({"config", name, value});
            EXPECT_FALSE(Git::mayFetchByItself(location)) << name;
            mine.git({"config", "--unset", name});
        }
        mine.git({"config", "url.git@host:.insteadOf", "short:"});
        EXPECT_TRUE(Git::mayFetchByItself(location));

        mine.git({"config", "core.sshCommand", "ssh -i second"});
        Git::fetchAll(location);
        EXPECT_TRUE(Git::mayFetchByItself(location));
        mine.git({"config", "core.sshCommand", script});
        EXPECT_FALSE(Git::mayFetchByItself(location));
        Git::fetchQuietly(location);
        EXPECT_FALSE(mine.has("ran"));
        mine.git({"config", "--unset", "core.sshCommand"});
    }
    const test::Repository inside;                 // a fetch goes into submodules, too
    inside.commit("base");
    mine.git({"-c", "protocol.file.allow=always", "submodule", "--quiet", "add", inside.path(), "it's inside"});
    for (const Location& location : {mine.location(), host.location(mine.path())}) {
        mine.status({"-C", "it's inside", "config", "--unset", "core.sshCommand"});
        EXPECT_TRUE(Git::mayFetchByItself(location));
        mine.git({"-C", "it's inside", "config", "core.sshCommand", script});
        EXPECT_FALSE(Git::mayFetchByItself(location));
    }
}

// Their commits are there when a pull wants them. What lies hidden in an unpacked folder stays alone.
TEST_F(Fetching, GoesByItselfIntoSubmodulesThatAreCheckedOut) {
    const test::Repository inside;
    inside.commit("base");
    mine.git({"submodule", "--quiet", "add", inside.path(), "seen"});
    mine.git({"submodule", "--quiet", "add", inside.path(), "hidden"});
    mine.commit("with submodules");
    mine.git({"push", "--quiet", "origin", "main"});
    const test::Repository theirs;
    const test::Host host;
    for (const Location& location : {mine.location(), host.location(mine.path())}) {
        const QString next = inside.commit("next");
        theirs.git({"pull", "--quiet", shared.path(), "main"});
        for (const char* path : {"seen", "hidden"}) theirs.git({"update-index", "--cacheinfo", "160000," + next + ',' + path});
        theirs.git({"commit", "--quiet", "--message=moved"});
        theirs.git({"push", "--quiet", shared.path(), "HEAD:main"});
        mine.remove("hidden");
        files::makeFolders(mine.path("hidden"));   // empty, as a clone leaves it
        mine.git({"config", "--file=.git/modules/hidden/config", "remote.origin.uploadpack", script});
        Git::fetchQuietly(location);
        EXPECT_FALSE(mine.has("ran"));
        EXPECT_EQ(mine.git({"-C", mine.path("seen"), "rev-parse", "origin/main"}), next);
    }
}

// `ssh` on a host has nobody to ask for a password, and would try empty ones. What people put before it knows theirs.
TEST_F(Fetching, SendsNoEmptyPasswordsFromAHost) {
    const test::Host host;
    const test::Folder tools;
    tools.write("ssh", "#!/bin/sh\necho \"$@\" >>" + tools.path("said").toUtf8() + "\nexit 255\n");
    tools.write("pass", "#!/bin/sh\nexec \"$@\"\n");
    for (const char* name : {"ssh", "pass"}) chmod(tools.path(name).toUtf8().constData(), 0700);
    mine.git({"remote", "set-url", "origin", "ssh://box:2222/app"});
    const auto said = [&](const QString& command) {
        tools.write("said", "");
        mine.git({"config", "core.sshCommand", command});
        refusal([&] { Git::fetchAll(host.location(mine.path())); });
        return QString(tools.read("said")).section('\n', -2, -2);
    };
    const QString ssh = tools.path("ssh");
    EXPECT_THAT(said(ssh + " -i 'my key'").toStdString(),
                testing::MatchesRegex("-i my key -o BatchMode=yes .*-p 2222 box git-.*"));
    EXPECT_THAT(said(tools.path("pass") + ' ' + ssh).toStdString(), testing::Not(testing::HasSubstr("BatchMode")));
}

// One that leads back to its own repository would be asked without end.
TEST_F(Fetching, FollowsNoLinksInPlaceOfSubmodules) {
    for (const char* name : {"one", "two"}) {
        mine.git({"update-index", "--add", "--cacheinfo", "160000," + mine.head() + ',' + name});
        ASSERT_EQ(symlink(".", mine.path(name).toUtf8().constData()), 0);
    }
    const test::Host host;
    for (const Location& location : {mine.location(), host.location(mine.path())})
        EXPECT_EQ(Git::checkedOutSubmodules(location), QStringList());
}

// Whatever reads a clone without contents fetches them.
TEST_F(Fetching, ReadsWithoutTheNetworkWhereTheUserHasNotGone) {
    shared.git({"config", "uploadpack.allowFilter", "true"});
    const QString first = mine.head();
    mine.commit("next", "a", "2\n");
    mine.git({"push", "--quiet", "origin", "main"});
    const test::Folder place;
    const test::Host host;
    const auto clone = [&](const QString& name) {
        mine.git({"clone", "--quiet", "--filter=blob:none", "file://" + shared.path(), place.path(name)});
        return place.path(name);
    };
    const QString ours = clone("ours"), theirs = clone("theirs"), there = clone("there");
    const auto old = [&](const Location& repo) { return Git::runData({"cat-file", "-p", first + ":a"}, repo); };
    EXPECT_EQ(old(Location::folder(ours)), "1\n");

    for (const QString& path : {theirs, there}) {
        mine.git({"-C", path, "config", "remote.origin.uploadpack", "touch " + mine.path("ran") + "; git-upload-pack"});
        const Location repo = path == there ? host.location(path) : Location::folder(path);
        Git::status({}, false, repo);
        EXPECT_THROW(old(repo), Git::Failure);
        EXPECT_FALSE(mine.has("ran"));
        Git::fetchAll(repo);
        Git::status({}, false, repo);
        EXPECT_EQ(old(repo), "1\n");
        EXPECT_TRUE(mine.has("ran"));
        mine.remove("ran");
    }
}

// A status looks into submodules, and one without trees fetches them first.
TEST_F(Fetching, FetchesNothingMissingInSubmodules) {
    const test::Repository inside;
    inside.commit("base", "a", "1\n");
    inside.git({"config", "uploadpack.allowFilter", "true"});
    mine.git({"-c", "protocol.file.allow=always", "submodule", "--quiet", "add", inside.path(), "inside"});
    mine.commit("with a submodule");
    mine.git({"-C", mine.path(), "config", "remote.origin.promisor", "true"});
    mine.remove("inside");
    mine.git({"clone", "--quiet", "--no-checkout", "--filter=tree:0", "file://" + inside.path(), mine.path("inside")});
    const QString telling = "touch " + mine.path("ran") + "; git-upload-pack";
    mine.git({"-C", mine.path("inside"), "config", "remote.origin.uploadpack", telling});
    const test::Host host;
    for (const Location& location : {mine.location(), host.location(mine.path())}) {
        for (int i = 0; i < 2; i++) quietly([&] { Git::status({}, false, location); });
        EXPECT_FALSE(mine.has("ran"));
    }
}

}  // namespace
}  // namespace qorv
