#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/FullHosts.h"
#include "remote/RemoteShell.h"
#include "remote/SSHConnection.h"
#include "remote/SSHSession.h"
#include "remote/WriteQueue.h"
#include "support/application.h"
#include "support/disks.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <future>
#include <set>
#include <thread>

#include <sys/mount.h>

namespace qorv {
namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;
using Kind = SSHError::Kind;

SSHError failureOf(const QString& command, const SSHTarget& target, const std::optional<QByteArray>& input = {}) {
    try {
        SSHSession::run(command, target, input);
    } catch (const SSHError& error) {
        return error;
    }
    ADD_FAILURE() << "it did not fail: " << command.toStdString();
    return SSHError(Kind::remote, target, "");
}

class Shells : public testing::TestWithParam<const char*> {};
INSTANTIATE_TEST_SUITE_P(, Shells, testing::ValuesIn(test::hostShells));

TEST_P(Shells, CarryBytesStatusAndErrorsUnharmed) {
    const test::Host host({.shell = GetParam()});
    QByteArray bytes = "\n@@QV 0 0 0\n@@QV-INPUT\n";
    for (int i = 0; i < 100'000; i++) bytes += char(i * 7 + i / 256);

    const SSHReply copied = SSHSession::run("cat; echo wrong >&2; exit 3", host.target(), bytes);
    EXPECT_EQ(copied.status, 3);
    EXPECT_TRUE(copied.output == bytes);
    EXPECT_EQ(copied.errorText(), "wrong");

    // A command can neither change the shell that runs it nor read what comes after it.
    SSHSession::run("cd /; PATH=/nowhere; cat; exit 1 # done", host.target());
    const SSHReply silent = SSHSession::run("cat", host.target(), QByteArray());
    EXPECT_EQ(silent.status, 0);
    EXPECT_EQ(silent.output, "");
}

// Hooks start such things.
TEST_P(Shells, KeepWhatIsPrintedTooLateFromTheNextAnswer) {
    const test::Host host({.shell = GetParam()});
    SSHSession::run("echo first; (sleep 0.3; echo late; echo late >&2) &", host.target());
    const SSHReply next = SSHSession::run("echo next; sleep 0.6", host.target());
    EXPECT_EQ(next.output, "next\n");
    EXPECT_EQ(next.error, "");
}

// When it would be killed for hanging, its number may have become that of another program.
TEST(SSHSession, KillsNobodyOnceTheLoginShellHasEnded) {
    if (!test::canMount()) GTEST_SKIP();
    for (const QString shell : {"dash", "bash --posix", "busybox sh"}) {
        SCOPED_TRACE(shell.toStdString());
        const test::Host host({.shell = "export SHELL=~/login PATH=~:$PATH; exec unshare --pid --fork --mount-proc " + shell});
        files::createFile(host.home() + "/login", "#!/bin/sh\necho $$ >~/number\n", 0755);
        files::createFile(host.home() + "/sleep", R"sh(#!/bin/sh
/bin/sleep 0.5; read number <~/number
until [ "$last" = "$number" ]; do
    echo $((number - 1)) >/proc/sys/kernel/ns_last_pid; /bin/sleep 60 & last=$!
done
: >~/taken
)sh", 0755);
        const QString look = "until [ -e ~/taken ]; do /bin/sleep 0.1; done; /bin/sleep 0.5; kill -0 $(cat ~/number)";
        EXPECT_EQ(SSHSession::run(look, host.target()).status, 0);
    }
}

TEST(SSHSession, OpensAtMostThreeShellsForManyRequests) {
    const test::Host host;
    const test::Repository repo;
    repo.commit("first");
    std::vector<std::future<SSHReply>> replies;
    for (int i = 0; i < 10; i++) {
        replies.push_back(std::async(std::launch::async, [&] {
            SSHSession::run("sleep 0.05", host.target());
            return SSHSession::git({{"status", "--branch", "--porcelain"}}, repo.path(), host.target());
        }));
    }
    for (auto& reply : replies) EXPECT_EQ(reply.get().output, "## main\n");

    std::set<QByteArray> shells;
    std::vector<std::future<QByteArray>> names;
    for (int i = 0; i < 10; i++) {
        names.push_back(
            std::async(std::launch::async, [&] { return SSHSession::run("echo $$; sleep 0.05", host.target()).output; }));
    }
    for (auto& name : names) shells.insert(name.get());
    EXPECT_LE(shells.size(), 3);
    EXPECT_GT(shells.size(), 1);
}

// As when the server behind several repositories of the host is away.
TEST(SSHSession, LeavesAShellToOthersWhileGitWaitsForServers) {
    const test::Host host;
    const test::Folder place;
    const QString wait = "alias.wait=!until [ -e " + place.path("end") + " ]; do sleep 0.1; done";
    std::vector<std::future<int>> fetches;
    for (int i = 0; i < 4; i++) {
        fetches.push_back(std::async(std::launch::async, [&] {
            return SSHSession::git({.arguments = {"-c", wait, "wait"}, .waitsForServer = true}, "/", host.target()).status;
        }));
    }
    std::this_thread::sleep_for(1s);
    auto other = std::async(std::launch::async, [&] { return SSHSession::run("true", host.target()).status; });
    EXPECT_EQ(other.wait_for(10s), std::future_status::ready);
    place.write("end", "");
    for (auto& fetch : fetches) EXPECT_EQ(fetch.get(), 0);
}

TEST(SSHSession, HandsArgumentsAndVariablesToGitAsTheyAre) {
    const test::Host host;
    const test::Repository repo;
    const Environment environment = {{"GIT_AUTHOR_NAME", "it's $HOME"}, {"GIT_COMMITTER_NAME", "b"}, {"NOT-A-NAME", "x"}};
    SSHReply reply = SSHSession::git({{"commit", "--allow-empty", "--quiet", "--file=-"}, environment}, repo.path(),
                                     host.target(), "中文 'a'");
    EXPECT_EQ(reply.status, 0) << reply.error.constData();
    reply = SSHSession::git({{"log", "--format=%an|%cn|%s"}}, repo.path(), host.target());
    EXPECT_EQ(reply.output, "it's $HOME|b|中文 'a'\n");
    EXPECT_NE(SSHSession::git({{"status"}}, repo.path("it's missing"), host.target()).status, 0);
}

// Where the script that announces a hook can't be started in its place, the whole command is announced.
TEST_P(Shells, AnnounceHooksOfAPush) {
    const test::Repository repo, server{{"--bare"}};
    repo.commit("first");
    files::createFile(repo.path(".git/hooks/pre-push"), "#!/bin/sh\n[ -e still ] && echo \"$0 $1\" && exit 3\n", 0755);
    std::optional<test::SmallDisk> disk;
    if (test::canMount()) {
        disk.emplace(1'000'000);
        EXPECT_EQ(mount(nullptr, disk->path().toUtf8(), nullptr, MS_REMOUNT | MS_NOEXEC, nullptr), 0);
    }
    for (const QString& folder : QStringList{"/tmp", disk ? disk->path() : "/tmp"}) {
        SCOPED_TRACE(folder.toStdString());
        const test::Host host({.shell = GetParam(), .temporaryFolder = folder});
        const auto keepStill = [&](const Location& tree) {
            EXPECT_EQ(tree, host.location(repo.path()));
            repo.write("still", "");
            return std::shared_ptr<void>(nullptr, [&](void*) { repo.remove("still"); });
        };
        const SSHSession::GitCommand push{.arguments = {"push", server.path(), "main"}, .keepStill = keepStill};
        const SSHReply pushed = SSHSession::git(push, repo.path(), host.target());
        EXPECT_EQ((pushed.output + pushed.error).split('\n').first(), ".git/hooks/pre-push " + server.path().toUtf8());
        EXPECT_FALSE(repo.has("still"));
        EXPECT_EQ(SSHSession::run("echo next", host.target()).output, "next\n");
    }
}

TEST(SSHSession, LetsAHookBeginWhenNobodyAnswersAnyMore) {
    const test::Repository repo, server{{"--bare"}};
    repo.commit("first");
    files::createFile(repo.path(".git/hooks/pre-push"), "#!/bin/sh\ncat >refs\n", 0755);
    const test::Folder temporary;
    const test::Host host({.temporaryFolder = temporary.path()});
    const auto cut = [&](const Location&) {
        host.cutConnections();
        return nullptr;
    };
    const SSHSession::GitCommand push{.arguments = {"push", server.path(), "main"}, .keepStill = cut};
    EXPECT_THROW(SSHSession::git(push, repo.path(), host.target()), SSHError);
    EXPECT_TRUE(test::waitFor([&] { return server.status({"rev-parse", "--verify", "main"}) == 0; })) << "the push goes on";
    EXPECT_TRUE(repo.read("refs").startsWith("refs/heads/main "));
    EXPECT_TRUE(test::waitFor([&] { return files::list(temporary.path())->empty(); })) << "something of it stays there";
}

// Some systems have no `base64`.
TEST(SSHSession, UnpacksItsInputByWhateverIsThere) {
    const QString bare = "export SHELL=/bin/false; mkdir -p ~/bin; cd ~/bin; ln -sf /bin/* /usr/bin/* .; "
                         "rm -f base64%1; export PATH=~/bin; exec sh";
    {
        const test::Host host({.shell = fill(bare, "")});
        EXPECT_EQ(SSHSession::run("cat", host.target(), "text").output, "text");
    }
    const test::Host host({.shell = fill(bare, " openssl")});
    EXPECT_TRUE(failureOf("cat", host.target(), "text").detail.contains("base64"));
    EXPECT_EQ(SSHSession::run("echo text", host.target()).output, "text\n");
}

TEST(SSHSession, TellsThatThereIsNoGit) {
    const test::Host host({.shell = "export SHELL=/bin/false; mkdir -p ~/bin; cd ~/bin; ln -sf /bin/* /usr/bin/*[!t] .; "
                                    "rm -f git; export PATH=~/bin; exec sh"});
    try {
        SSHSession::git({{"status"}}, "/", host.target());
        FAIL();
    } catch (const SSHError& error) {
        EXPECT_EQ(error.kind, Kind::remote);
        EXPECT_EQ(error.detail, "git is not installed there, or not on the PATH.");
    }
}

TEST(SSHSession, FailsOnceWhenTheConnectionIsCutAndThenConnectsAnew) {
    const test::Host host;
    SSHSession::run("true", host.target());
    auto running = std::async(std::launch::async, [&] { return failureOf("printf 12345; sleep 1", host.target()); });
    std::this_thread::sleep_for(200ms);
    host.cutConnections();
    EXPECT_EQ(running.get().kind, Kind::network);
    EXPECT_EQ(SSHSession::run("echo back", host.target()).output, "back\n");

    // Nobody was using this one, so nobody needs to hear of its end.
    host.cutConnections();
    std::this_thread::sleep_for(200ms);
    EXPECT_EQ(SSHSession::run("echo back", host.target()).output, "back\n");
}

TEST(SSHSession, TriesAWrongKeyOnlyOnceUntilTheUserAsks) {
    const test::Host host({.banner = "Authorized use only.\n"});
    host.refuseLogins();
    const SSHError refused = failureOf("true", host.target());
    EXPECT_EQ(refused.kind, Kind::authentication);
    EXPECT_TRUE(refused.detail.contains("Permission denied (publickey)")) << refused.text.toStdString();
    EXPECT_FALSE(refused.detail.contains("Authorized")) << refused.text.toStdString();

    host.acceptLogins();
    const auto start = Clock::now();
    EXPECT_EQ(failureOf("true", host.target()).kind, Kind::authentication);
    EXPECT_LT(Clock::now() - start, 1s);
    SSHConnection::connection(host.target()).clearFailure();
    EXPECT_EQ(SSHSession::run("true", host.target()).status, 0);
}

TEST(SSHSession, TriesAHostThatWasAwayAsSoonAsTheUserDoesSomething) {
    const test::Host host({.shell = "mkdir ~/first 2>/dev/null && kill -9 $PPID; exec sh"});
    EXPECT_EQ(failureOf("true", host.target()).kind, Kind::network);
    EXPECT_EQ(failureOf("true", host.target()).kind, Kind::network);         // not tried
    SSHConnection::tryAgain(host.location("/"));
    EXPECT_EQ(SSHSession::run("true", host.target()).status, 0);
}

TEST(SSHSession, MakesDoWithOneLoginWhereTheHostAllowsNoMore) {
    const test::Host host({.shell = "mkdir ~/only 2>/dev/null || exit 1; exec sh"});
    std::vector<std::future<int>> replies;
    for (int i = 0; i < 4; i++) {
        replies.push_back(std::async(std::launch::async, [&] { return SSHSession::run("sleep 0.3", host.target()).status; }));
    }
    for (auto& status : replies) EXPECT_EQ(status.get(), 0);
}

TEST(SSHSession, GivesUpOnAHostThatNeverAnswers) {
    const test::Server silent([](const QString& port) {
        return process::Spawn{.program = "/usr/bin/socat",
                              .args = {"TCP-LISTEN:" + port + ",bind=127.0.0.1,fork", "EXEC:sleep 60"}};
    });
    const auto start = Clock::now();
    try {
        RemoteShell({.host = "127.0.0.1", .port = silent.port()}, "exec /bin/sh", 200ms);
        FAIL();
    } catch (const SSHError& error) {
        EXPECT_EQ(error.kind, Kind::network);
        EXPECT_TRUE(error.detail.startsWith("The login did not finish.")) << error.text.toStdString();
    }
    EXPECT_LT(Clock::now() - start, 30s);
}

// Neither a host that never stops talking nor one that promises a reply of terabytes fills the memory.
TEST(SSHSession, EndsWhatIsNoReply) {
    const test::Host talker({.shell = "yes"});
    const SSHError error = failureOf("true", talker.target());
    EXPECT_TRUE(error.detail.startsWith("It sends text without end")) << error.text.toStdString();
}
TEST(SSHSession, RefusesReplyThatNoMemoryHolds) {
    const test::Host boaster({.shell = "echo @@QV-READY; echo @@QV 0 9999999999999 0; exec cat /dev/zero"});
    EXPECT_TRUE(failureOf("true", boaster.target()).detail.startsWith("Unexpected reply"));
}
// All shells of a host together have the room of one.
TEST(SSHSession, RefusesRepliesThatNoMemoryHoldsTogether) {
    const test::Host hoarder({.shell = "printf '@@QV-READY\\n@@QV 0 500000000 0 4096\\n'; exec sleep 60"});
    RemoteShell first(hoarder.target(), "exec /bin/sh", 30s), second(hoarder.target(), "exec /bin/sh", 30s);
    QString refusal;
    const auto whileItComes = [&] {
        try {
            second.exchange("true\n", {}, [] { return false; });
        } catch (const SSHError& error) {
            refusal = error.detail;
        }
        return false;
    };
    EXPECT_THROW(first.exchange("true\n", {}, whileItComes), GivenUp);
    EXPECT_TRUE(refusal.startsWith("Unexpected reply")) << refusal.toStdString();
}

TEST(SSHSession, SaysWhatTheHostSaid) {
    const test::Host host({.shell = "echo 'This account is not available.'; exit 1"});
    EXPECT_EQ(failureOf("true", host.target()).detail, "This account is not available.");
}

TEST(SSHSession, LeavesACommandThatHangsWhenItsCallerIsCalledOff) {
    const test::Host host;
    SSHSession::run("true", host.target());
    const auto stop = std::make_shared<std::atomic<bool>>(false);
    auto hanging = std::async(std::launch::async, [&] {
        const StopScope scope(stop);
        EXPECT_THROW(SSHSession::run("sleep 60", host.target()), Cancelled);
    });
    std::this_thread::sleep_for(100ms);
    const auto start = Clock::now();
    *stop = true;
    hanging.get();
    EXPECT_LT(Clock::now() - start, 30s);
    EXPECT_EQ(SSHSession::run("echo next", host.target()).output, "next\n");
}

TEST(SSHSession, LeavesACommandThatTakesTooLong) {
    const test::Host host;
    SSHSession::run("true", host.target());
    const auto start = Clock::now();
    try {
        SSHSession::run("sleep 60", host.target(), {}, 300ms);
        ADD_FAILURE() << "it has waited";
    } catch (const SSHError& error) {
        EXPECT_TRUE(error.wasSent);
        EXPECT_TRUE(error.text.endsWith("It took too long.")) << qPrintable(error.text);
    }
    EXPECT_LT(Clock::now() - start, 30s);
    EXPECT_EQ(SSHSession::run("echo next", host.target(), {}, 5s).output, "next\n");
}

TEST(SSHSession, WaitsForAWriteThatHangsOnlyUntilItIsCalledOff) {
    const test::Host host;
    auto& writes = WriteQueue::of(host.target());
    std::promise<void> end;
    const quint64 number = writes.add([&] { end.get_future().wait(); });
    auto writing = std::async(std::launch::async, [&] { writes.finish(number); });
    const auto stop = std::make_shared<std::atomic<bool>>(false);
    auto reading = std::async(std::launch::async, [&] {
        const StopScope scope(stop);
        std::this_thread::sleep_for(100ms);                    // the other one writes
        EXPECT_THROW(SSHSession::run("true", host.target()), Cancelled);
    });
    EXPECT_EQ(reading.wait_for(500ms), std::future_status::timeout);
    *stop = true;
    reading.get();
    end.set_value();
    writing.get();
}

// A second login takes long, and the first shell is free again before that.
TEST(SSHSession, TakesTheFirstShellThatIsFree) {
    const test::Host host({.shell = "mkdir ~/first 2>/dev/null || sleep 60; exec sh"});
    SSHSession::run("true", host.target());
    const auto start = Clock::now();
    auto busy = std::async(std::launch::async, [&] { return SSHSession::run("sleep 0.3", host.target()).status; });
    std::this_thread::sleep_for(100ms);
    EXPECT_EQ(SSHSession::run("true", host.target()).status, 0);
    EXPECT_EQ(busy.get(), 0);
    EXPECT_LT(Clock::now() - start, 30s);
}

TEST(SSHSession, RefusesAChangedHostKey) {
    const test::Host host;
    host.changeHostKey();
    const SSHError refused = failureOf("true", host.target());
    EXPECT_EQ(refused.kind, Kind::hostKey);
    EXPECT_TRUE(refused.text.contains("has changed")) << refused.text.toStdString();
    EXPECT_FALSE(refused.text.contains("(ssh ")) << "where logging in by hand is refused as well";
}

// What commands print goes there first, and so do their reasons.
TEST_P(Shells, TellThatTheDiskForTemporaryFilesIsFull) {
    if (!test::canMount()) GTEST_SKIP();
    const test::SmallDisk disk(200'000);
    const test::Host host({.shell = GetParam(), .temporaryFolder = disk.path()});
    const QString reason = "The disk is full: no room is left in " + disk.path() + '.';
    QStringList told;
    FullHosts::listen([&](const SSHError& error) { told.append(error.detail); });
    EXPECT_EQ(failureOf("wc -c", host.target(), QByteArray(1'000'000, 'x')).detail, reason);
    EXPECT_EQ(SSHSession::run("wc -c", host.target(), QByteArray(10, 'x')).output.trimmed(), "10");
    EXPECT_EQ(failureOf("head -c 1000000 /dev/zero", host.target()).detail, reason);
    SSHSession::run("true", host.target());        // lets go of what it has held
    disk.fill();
    EXPECT_EQ(failureOf("cat /etc/passwd", host.target()).detail, reason);
    EXPECT_EQ(failureOf("echo the reason >&2; exit 3", host.target()).detail, reason);
    EXPECT_EQ(SSHSession::run("true", host.target()).status, 0);
    try {
        SSHSession::runTogether({"true", "echo answer"}, host.target());
        ADD_FAILURE() << "there is no room for the answers";
    } catch (const SSHError& error) {
        EXPECT_EQ(error.detail, reason);
    }
    disk.remove("filler");
    EXPECT_EQ(SSHSession::run("exit 3", host.target()).status, 3);
    FullHosts::listen({});
    EXPECT_EQ(told, QStringList(reason));
}

TEST(SSHSession, FindsRepositoriesBelowAFolder) {
    const test::Host host;
    const test::Folder folder;
    for (const char* name :
         {"it's/.git/x", "it's/libs/core/.git", ".hidden/a/.git/x", ".git/x", "a/b/c/deep/.git/x", "\xFF/.git/x"}) {
        folder.write(pathFromBytes(name), "");
    }
    QStringList found;
    for (const Location& place : SSHSession::findRepositories(host.location(folder.path()), 3)) {
        EXPECT_EQ(place.sshTarget(), host.target());
        found.append(relativePath(place.path(), folder.path()));
    }
    EXPECT_EQ(found, (QStringList{pathFromBytes("\xFF"), "it's", "it's/libs/core"}));
    EXPECT_TRUE(SSHSession::findRepositories(host.location(folder.path("missing")), 3).isEmpty());
}

TEST(SSHSession, FindsWorktreesOnlyWithoutTheirRepository) {
    const test::Host host;
    const test::Folder folder;
    const std::pair<const char*, const char*> files[] = {
        {"all/app/.git/x", ""},
        {"all/app/lib/.git", "gitdir: ../.git/modules/lib\n"},
        {"all/linked/.git", "gitdir: /srv/app/.git/worktrees/linked\n"},
        {"all/linked/lib/.git", "gitdir: /srv/app/.git/worktrees/linked/modules/lib\n"},
        {"all/main/.git", "gitdir: /srv/bare.git/worktrees/main\n"},
        {"all/main/lib/.git", "gitdir: /srv/bare.git/worktrees/main/modules/lib\n"},
        {"all/modules/.git", "gitdir: /srv/modules/kept\n"},
        {"linked/one/.git", "gitdir: /srv/app/.git/worktrees/one\n"},
        {"linked/one/lib/.git", "gitdir: /srv/app/.git/worktrees/one/modules/lib\n"},
    };
    for (const auto& [name, text] : files) folder.write(name, text);
    const auto found = [&](const QString& name) {
        QStringList names;
        for (const Location& place : SSHSession::findRepositories(host.location(folder.path(name)), 3))
            names.append(relativePath(place.path(), folder.path(name)));
        return names;
    };
    EXPECT_EQ(found("all"), (QStringList{"app", "main", "modules"}));
    EXPECT_EQ(found("linked"), QStringList("one"));
}

}  // namespace
}  // namespace qorv
