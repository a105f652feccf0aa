// Hooks and filters that take for ever can be stopped while Git changes files: it ends in order, and nothing is half-done.

#include "git/Git.h"
#include "git/branches/Switching.h"
#include "platform/processes/helpers.h"
#include "platform/processes/interrupt.h"
#include "platform/processes/running.h"
#include "platform/tasks/stop.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;

// Each test starts a Git command whose hook or filter sleeps for a minute and stops it from a
// second thread. That thread has to start first, because the command blocks the test's own thread
// until it ends. It waits for a sign that the helper is at work, a name in the shared Helpers or a
// marker file in the repository, and only then interrupts. Afterwards the tests look at the
// branch, the files and the processes that are left.
struct StuckHelpers : testing::Test {
    // Polls for about ten seconds at most (1000 waits of 10 ms), so a hook that never starts fails
    // the test and doesn't hang it.
    bool comes(const QString& file) const {
        for (int waits = 0; waits < 1000 && !repo.has(file); waits++) std::this_thread::sleep_for(10ms);
        return repo.has(file);
    }
    const test::Repository repo;

    // As soon as the helper is seen; more than once for those that don't listen. Each command needs `helpers` of its own, since
    // these go on naming the last one that they have seen.
    static std::jthread stop(const QString& name, int times, std::shared_ptr<process::Helpers> helpers) {
        // Captures by value, so the thread has its own share of the helpers and its own copy of
        // the name after this function has returned. The caller must keep the jthread, whose
        // destructor waits for the thread.
        return std::jthread([=] {
            for (int waits = 0; waits < 1000 && helpers->running() != name; waits++) std::this_thread::sleep_for(10ms);
            // Reports a helper that was never seen; the interrupts below are sent all the same.
            EXPECT_EQ(helpers->running(), name);
            for (int time = 0; time < times; time++) {
                helpers->interrupt();
                std::this_thread::sleep_for(200ms);
            }
        });
    }
};

TEST_F(StuckHelpers, LeaveTheBranchCheckedOutWhenTheyAreHooks) {
    repo.commit("first", "a", "1\n");
    for (const bool listens : {true, false}) {
        // A signal that the shell ignores stays ignored in the sleeps it starts, so INT alone ends
        // neither of them. That round sends two interrupts.
        repo.write(".git/hooks/post-checkout",
                   listens ? "#!/bin/sh\nsleep 60\n" : "#!/bin/sh\ntrap '' INT\nsleep 60\nsleep 60\n");
        // Git passes over a hook that isn't executable, and then there would be nothing to stop.
        chmod(repo.path(".git/hooks/post-checkout").toUtf8(), 0755);
        const auto helpers = std::make_shared<process::Helpers>();
        const auto stopping = stop("post-checkout", listens ? 1 : 2, helpers);
        const process::HelperScope scope(helpers);
        // The first round leaves its branch behind, so the second needs another name.
        const QString branch = listens ? "one" : "two";
        const auto shortfall = Git::switchToNewBranch(branch, {}, repo.location());
        // Git runs post-checkout when the switch is already done. The stop is therefore told as a
        // shortfall of a switch that has happened, and no exception is thrown.
        EXPECT_TRUE(shortfall && shortfall->kind == Git::Shortfall::Kind::hookStopped) << "it has not failed by itself";
        EXPECT_EQ(repo.git({"branch", "--show-current"}), branch);
    }
}

TEST_F(StuckHelpers, AreSeenAndStoppedOnAHostToo) {
    repo.commit("first", "a", "1\n");
    repo.write(".git/hooks/post-checkout", "#!/bin/sh\nsleep 60\n");
    chmod(repo.path(".git/hooks/post-checkout").toUtf8(), 0755);
    for (const char* shell : {test::hostShells[0], test::hostShells[2]}) {
        SCOPED_TRACE(shell);
        const test::Host host({.shell = shell});
        const auto helpers = std::make_shared<process::Helpers>();
        const auto stopping = stop("post-checkout", 1, helpers);
        const process::HelperScope scope(helpers);
        // Port 2222 would give "b2222", and no port "b0". Hosts on different ports thus get
        // different branches in the one repository.
        const QString branch = "b" + QString::number(host.target().port.value_or(0));
        const auto shortfall = Git::switchToNewBranch(branch, {}, host.location(repo.path()));
        EXPECT_TRUE(shortfall && shortfall->kind == Git::Shortfall::Kind::hookStopped);
        EXPECT_EQ(repo.git({"branch", "--show-current"}), branch);
    }
}

// Whatever command they belong to, and wherever. What they start at the very moment of the stop was not yet seen by it.
TEST_F(StuckHelpers, BringBackWhatTheyHavePutAsideAndLeaveNobodyBehind) {
    const test::Repository server{{"--bare"}};
    repo.commit("first", "a", "1\n");
    repo.git({"remote", "add", "origin", server.path()});
    repo.git({"push", "--quiet", "origin", "main", "main:next"});
    // The hook moves a away and waits. On INT it ends its sleep, puts a back, and starts one more
    // sleep whose process number it leaves in .git/escaped. It sleeps in the background because a
    // shell runs a trap during wait, but not before a command in the foreground has ended. The
    // first line leaves alone the calls of reference-transaction that come when all is decided.
    const char hook[] = R"sh(#!/bin/sh
case $1 in committed | aborted) exit ;; esac
mv a aside
trap 'kill $!; sleep 0.2; mv aside a; sleep 60 & echo $! >.git/escaped; exit 1' INT
sleep 60 & : >.git/begun
wait
)sh";
    struct Command {
        QStringList arguments;
        QString hook;
        // These choose the way to stop: isWhole interrupts the helper and leaves the stop flag
        // alone, while isSent adds an InterruptScope to the flag.
        bool isSent = false, isWhole = false;
    };
    const Command commands[] = {{{"fetch", "--quiet", "origin", "next:other"}, "reference-transaction"},
                                {{"push", "--quiet", "origin", "main:more"}, "pre-push", true},
                                {{"checkout", "--quiet", "-B", "topic"}, "post-checkout", false, true}};
    const test::Host host;
    for (const bool isThere : {false, true}) {
        for (const auto& [arguments, name, isSent, isWhole] : commands) {
            if (isThere && !isSent && !isWhole) continue;      // a fetch there goes on without us
            SCOPED_TRACE((isThere ? "on a host: " : "here: ") + arguments.first().toStdString());
            const QString place = ".git/hooks/" + name;
            repo.write(place, hook);
            chmod(repo.path(place).toUtf8(), 0755);
            const auto stop = std::make_shared<std::atomic<bool>>(false);
            const auto watched = std::make_shared<process::Helpers>();
            // Captures the locals by reference, so it has to end before they do.
            std::jthread stopping([&] {
                EXPECT_TRUE(comes(".git/begun"));
                isWhole ? watched->interrupt() : void(*stop = true);
            });
            try {
                const StopScope scope(stop);
                const process::InterruptScope gently(isSent ? std::make_shared<std::atomic<bool>>(false) : nullptr);
                const process::HelperScope helpers(isWhole ? watched : nullptr);
                Git::run(arguments, isThere ? host.location(repo.path()) : repo.location());
                ADD_FAILURE() << "nothing has failed";
            } catch (const Cancelled&) {
            } catch (const Error&) {
            }
            // Without this, the clean-up below could remove .git/begun while the thread still
            // waits for it.
            stopping.join();
            // Holds only if the trap had time to finish, as it sleeps 0.2 seconds before it moves
            // the file back.
            EXPECT_EQ(repo.read("a"), "1\n");
            EXPECT_TRUE(comes(".git/escaped"));
            const pid_t escaped = repo.read(".git/escaped").trimmed().toInt();
            // An empty or garbled number would be read as 0.
            EXPECT_GT(escaped, 0);
            EXPECT_TRUE(process::commandLine(escaped).first().isEmpty());
            // A hook left here would also run for the next command, and an old marker would set
            // off the next stop too early.
            for (const QString& file : QStringList{place, ".git/begun", ".git/escaped"}) repo.remove(file);
        }
    }
}

TEST_F(StuckHelpers, LeaveEverythingAsItWasWhenTheyAreFilters) {
    repo.commit("first", "a", "1\n");
    repo.git({"switch", "-qc", "pictures"});
    repo.commit("attributes", ".gitattributes", "*.bin filter=far\n");
    repo.write("a", "2\n");
    repo.commit("picture", "p.bin", "x\n");
    repo.git({"switch", "-q", "main"});
    repo.write("z", "own\n");
    repo.git({"config", "filter.far.smudge", "sleep 60"});
    // Without this, Git takes the file unfiltered when a filter fails, and the switch would
    // succeed.
    repo.git({"config", "filter.far.required", "true"});
    const auto helpers = std::make_shared<process::Helpers>();
    const auto stopping = stop("sleep", 1, helpers);
    const process::HelperScope scope(helpers);
    // Filters run while files are being written, before HEAD moves, so here the whole switch
    // fails, unlike with post-checkout.
    EXPECT_THROW(Git::switchBranch("pictures", repo.location()), Git::Failure);
    EXPECT_EQ(repo.git({"branch", "--show-current"}), "main");
    // Only the user's own untracked file is left; neither p.bin nor .gitattributes has stayed
    // behind.
    EXPECT_EQ(repo.git({"status", "--porcelain"}), "?? z");
}

}  // namespace
}  // namespace qorv
