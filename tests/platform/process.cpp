#include "platform/processes/process.h"

#include "platform/processes/running.h"
#include "platform/tasks/stop.h"
#include "support/application.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include <atomic>
#include <fstream>
#include <thread>

#include <csignal>

#include <dirent.h>
#include <poll.h>
#include <sys/wait.h>

using namespace qorv;
using namespace std::chrono_literals;
using process::Exit;
using process::Spawn;

namespace {

Spawn shell(const QString& script) {
    return {.program = "/bin/sh", .args = {"-c", script}, .environment = processEnvironment()};
}

double seconds(const std::function<void()>& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

bool becomesTrue(const std::function<bool()>& condition) {
    for (int tries = 0; tries < 500; tries++) {
        if (condition()) return true;
        std::this_thread::sleep_for(10ms);
    }
    return false;
}

int openDescriptors() {
    int count = 0;
    DIR* folder = opendir("/proc/self/fd");
    while (readdir(folder)) count++;
    closedir(folder);
    return count;
}

// Runs `work` on a worker that is told to stop as soon as the child has written a number into `file`.
int cancelOnceStarted(const std::string& file, const std::function<void()>& work) {
    auto stop = std::make_shared<std::atomic<bool>>(false);
    bool cancelled = false;
    std::thread worker([&] {
        StopScope scope(stop);
        try {
            work();
        } catch (const Cancelled&) {
            cancelled = true;
        }
    });
    int number = 0;
    becomesTrue([&] { return bool(std::ifstream(file) >> number); });
    stop->store(true);
    worker.join();
    EXPECT_TRUE(cancelled);
    return number;
}

}  // namespace

TEST(Process, GivesOutputErrorsAndStatus) {
    auto result = process::run(shell("cat; echo wrong >&2; exit 3"));
    EXPECT_EQ(result.exit, (Exit{.status = 3}));
    EXPECT_EQ(result.err, "wrong\n");
    EXPECT_EQ(process::run(shell("kill -1 $$")).exit, (Exit{.signal = SIGHUP}));
}

TEST(Process, HandsOverArgumentsFolderAndVariablesAsTheyAre) {
    QTemporaryDir folder;
    auto result =
        process::run({.program = "/bin/sh",
                      .args = {"-c", "printf '%s|' \"$@\" \"$NAME\" \"$(pwd)\" \"$(env | wc -l)\"", "sh", "it's *", "", "-n"},
                      .folder = folder.path(),
                      .environment = {{"NAME", "a=b"}}});
    EXPECT_EQ(result.out, "it's *||-n|a=b|" + folder.path().toUtf8() + "|2|");      // PWD is the shell's own
}

TEST(Process, IsTracedWithoutPasswords) {
    const auto told = [](const char* wanted) {
        qputenv("QORV_TRACE", wanted);
        testing::internal::CaptureStderr();
        process::run({.program = "/bin/sh",
                      .args = {"-c", "exit 3", "https://ann:secret@host/x"},
                      .folder = "/tmp",
                      .environment = processEnvironment()});
        qunsetenv("QORV_TRACE");
        return testing::internal::GetCapturedStderr();
    };
    EXPECT_EQ(told("0"), "");
    EXPECT_THAT(told("1"), testing::EndsWith("exit 3    /tmp$ /bin/sh -c 'exit 3' https://ann:•••@host/x\n"));
}

TEST(Process, SaysWhatIsMissing) {
    auto failure = [](const Spawn& spawn) {
        try {
            process::run(spawn);
        } catch (const process::LaunchError& error) {
            return error;
        }
        return process::LaunchError{};
    };
    auto noFolder = failure({.program = "/bin/true", .folder = "/no/such/folder"});
    EXPECT_TRUE(noFolder.text.contains("/no/such/folder"));
    auto noProgram = failure({.program = "/bin/no-such-program", .folder = "/tmp"});
    EXPECT_TRUE(noProgram.text.contains("/bin/no-such-program"));
    EXPECT_EQ(failure({.program = "/bin/echo", .args = {QString(200'000, 'x')}}).code, E2BIG);
    EXPECT_EQ(failure({.program = "/bin/echo", .args = {"a" + QString(QChar(0)) + "b"}}).code, EINVAL);
}

TEST(Process, RunsToItsEndWithFilesInPlaceOfPipes) {
    const QByteArray much(5'000'000, 'x');
    EXPECT_EQ(process::runToItsEnd({.program = "/bin/cat", .input = much}).out, much);
    const auto result = process::runToItsEnd(shell("echo a; echo b >>/dev/stdout; echo wrong >&2; sleep 5 & exit 3"));
    EXPECT_EQ(result.exit, (Exit{.status = 3}));
    EXPECT_EQ(result.out, "a\nb\n");
    EXPECT_EQ(result.err, "wrong\n");

    QTemporaryDir folder;
    const int number = cancelOnceStarted((folder.path() + "/number").toStdString(), [&] {
        process::runToItsEnd(shell("echo $$ >'" + folder.path() + "/number'; sleep 30; :"));
    });
    EXPECT_FALSE(process::running(number));

    // The first of the group ends at once; another still tidies up.
    const QString tidied = folder.path() + "/tidied";
    cancelOnceStarted((folder.path() + "/other").toStdString(), [&] {
        process::runToItsEnd(shell("(trap 'sleep 0.3; >" + tidied + "; exit' TERM; echo 1 >'" + folder.path() +
                                   "/other'; while :; do sleep 0.02; done) & exec sleep 30"));
    });
    EXPECT_TRUE(QFile::exists(tidied));
}

TEST(Process, CarriesMuchBothWaysAtOnce) {
    QByteArray much(5'000'000, 'x');
    Spawn cat{.program = "/bin/cat", .input = much};
    EXPECT_EQ(process::run(cat).out, much);
    EXPECT_EQ(process::run({.program = "/bin/true", .input = much}).exit, Exit{});
    cat.keep = 1000;
    auto cut = process::run(cat);
    EXPECT_EQ(cut.out, much.first(1000));
    EXPECT_TRUE(cut.cut);
    EXPECT_EQ(cut.exit, Exit{});
}

TEST(Process, DoesNotWaitForWhatAHookLeavesBehind) {
    process::Output result;
    EXPECT_LT(seconds([&] { result = process::run(shell("sleep 5 & echo $!")); }), 2);
    EXPECT_EQ(result.exit, Exit{});
    int left = result.out.trimmed().toInt();
    EXPECT_TRUE(process::running(left));
    kill(left, SIGKILL);
}

TEST(Process, KeepsWhatWasPrintedUntilTheLimit) {
    Spawn slow = shell("trap '' TERM; echo early; sleep 30; echo late");
    slow.limit = 300ms;
    process::Output result;
    EXPECT_LT(seconds([&] { result = process::run(slow); }), 3);
    EXPECT_TRUE(result.timedOut);
    EXPECT_EQ(result.out, "early\n");
    EXPECT_EQ(result.exit.signal, SIGKILL);
}

TEST(Process, EndsWhatSaysNothingAnyMore) {
    Spawn silent = shell("for i in 1 2 3 4 5; do echo $i >&2; sleep 0.2; done; sleep 30");
    silent.silence = 600ms;
    process::Output result;
    EXPECT_LT(seconds([&] { result = process::run(silent); }), 5);
    EXPECT_TRUE(result.timedOut);
    EXPECT_EQ(result.err, "1\n2\n3\n4\n5\n");
}

TEST(Process, CancellingEndsTheWholeGroup) {
    QTemporaryDir folder;
    std::string file = folder.filePath("pid").toStdString();
    QString write = "echo $$ > " + folder.filePath("pid");
    int group = 0;
    EXPECT_LT(seconds([&] { group = cancelOnceStarted(file, [&] { process::run(shell(write + "; sleep 60 | cat")); }); }), 2);
    EXPECT_TRUE(becomesTrue([&] { return !process::groupRuns(group); }));

    // One that does not listen is killed, and so is a deaf one whose parent has gone.
    remove(file.c_str());
    QString deaf = "(trap '' TERM; sleep 61; sleep 62) & " + write + "; wait";
    EXPECT_LT(seconds([&] { group = cancelOnceStarted(file, [&] { process::run(shell(deaf)); }); }), 5);
    EXPECT_TRUE(becomesTrue([&] { return !process::groupRuns(group); }));
}

TEST(Process, AreStoppedAloneOrWithTheWhole) {
    const auto whole = std::make_shared<std::atomic<bool>>(false), part = std::make_shared<std::atomic<bool>>(true);
    const StopScope scope(whole);
    const auto runPart = [&] {
        const StopPart alone(part);
        process::run({.program = "/bin/true"});
    };
    EXPECT_THROW(runPart(), Cancelled);
    EXPECT_FALSE(stopRequested());
    *part = false;
    EXPECT_NO_THROW(runPart());
    *whole = true;
    EXPECT_THROW(runPart(), Cancelled);
}

TEST(Process, AShieldedRunIsNotCancelled) {
    auto stop = std::make_shared<std::atomic<bool>>(true);
    StopScope scope(stop);
    EXPECT_THROW(process::run(shell("echo never")), Cancelled);
    Shield shield;
    EXPECT_EQ(process::run(shell("sleep 0.2; echo done")).out, "done\n");
}

TEST(Process, StreamsUntilTheCallerHasEnough) {
    QByteArray seen;
    process::Output result;
    EXPECT_LT(seconds([&] {
        result = process::stream(shell("yes"), [&](QByteArrayView piece) {
            seen.append(piece);
            return seen.size() < 100'000;
        });
    }), 2);
    EXPECT_EQ(result.exit, Exit{});
    EXPECT_GE(seen.size(), 100'000);
    EXPECT_THROW(process::stream(shell("yes"), [](QByteArrayView) -> bool { throw Error{"full"}; }), Error);
}

TEST(Process, ManySideBySideLeaveNothingBehind) {
    process::run(shell("true"));
    int before = openDescriptors();
    std::atomic<int> good = 0;
    std::vector<std::thread> threads;
    for (int number = 0; number < 300; number++) {
        threads.emplace_back([&] { good += process::run({.program = "/bin/true", .input = "x"}).exit == Exit{}; });
    }
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(good, 300);
    EXPECT_EQ(openDescriptors(), before);
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1);
    EXPECT_EQ(errno, ECHILD);
}

TEST(Process, ALaunchedOneTellsHowItEnded) {
    std::optional<Exit> exit;
    QByteArray errors;
    process::launch(shell("seq 10000 >&2; exit 5"), [&](Exit how, const QByteArray& tail) {
        exit = how;
        errors = tail;
    });
    EXPECT_TRUE(test::waitFor([&] { return exit.has_value(); }));
    EXPECT_EQ(exit, (Exit{.status = 5}));
    EXPECT_EQ(errors.size(), 8192);
    EXPECT_TRUE(errors.endsWith("\n10000\n"));
}

TEST(Running, ProcessesAreToldWhileOthersComeAndGo) {
    process::Child busy(shell("while :; do /bin/true; done"));
    for (int turn = 0; turn < 100; turn++) {
        const auto all = process::allRunning();
        const auto ours = std::ranges::find(all, getpid(), &process::Running::id);
        ASSERT_TRUE(ours != all.end() && *ours == process::running(getpid()));
        EXPECT_EQ(ours->parent, getppid());
    }
}

TEST(Running, ACompanionKnowsItsProgramUntilThatHasEnded) {
    struct Beside : process::Companion {
        void started(pid_t number) override { id = number; }
        pid_t id = 0;
    };
    auto beside = std::make_shared<Beside>();
    const std::weak_ptr<Beside> kept = beside;
    process::Child child({.program = "/bin/cat", .args = {"-", "", "a b"}, .companion = beside});
    const QByteArrayList words{"/bin/cat", "-", "", "a b"};    // the system tells them a moment after the start
    EXPECT_TRUE(test::waitFor([&] { return process::commandLine(beside->id) == words; }));
    EXPECT_EQ(process::running(beside->id)->session, beside->id);
    beside.reset();
    EXPECT_FALSE(kept.expired());
    child.terminate();
    child.wait();
    EXPECT_TRUE(kept.expired());
}

TEST(Child, TalksAndEnds) {
    process::Child child(shell("echo careful >&2; while read line; do echo \"<$line>\"; done; exit 4"));
    EXPECT_TRUE(child.write("one\n"));
    EXPECT_EQ(child.readSome(), "<one>\n");
    EXPECT_EQ(child.readSome(20ms), std::nullopt);
    EXPECT_TRUE(child.running());
    child.closeInput();
    EXPECT_EQ(child.readSome(), "");
    EXPECT_EQ(child.wait(), (Exit{.status = 4}));
    EXPECT_EQ(child.errTail(), "careful\n");
    EXPECT_FALSE(child.write("two\n"));
}

TEST(Child, AnEndedOneHoldsNobody) {
    process::Child child(shell("sleep 5 & exit 0"));
    EXPECT_LT(seconds([&] {
        EXPECT_EQ(child.readSome(), "");
        EXPECT_FALSE(child.write(QByteArray(1'000'000, 'x')));
    }), 2);
}

TEST(Child, GoesWithItsOwner) {
    int pid = 0;
    {
        process::Child child(shell("echo $$; sleep 60"));
        pid = child.readSome()->trimmed().toInt();
        EXPECT_TRUE(process::running(pid));
    }
    EXPECT_TRUE(becomesTrue([&] { return !process::groupRuns(pid); }));
}
