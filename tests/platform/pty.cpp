#include "platform/processes/pty.h"

#include "support/application.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>

#include <fstream>

#include <csignal>

#include <unistd.h>

using namespace qorv;
using namespace std::chrono_literals;
using process::Exit;
using process::Spawn;
using test::waitFor;

namespace {

class Terminal : public testing::Test {
   protected:
    void start(const QString& script, PtySize size = {}) { startShell({"-c", script}, size); }
    void startShell(const QStringList& arguments, PtySize size = {}) {
        Spawn shell{.program = "/bin/bash", .args = QStringList{"--norc"} + arguments, .environment = processEnvironment()};
        pty = std::make_unique<Pty>(shell, "bash", size);
        pty->onOutput = [this](QByteArray bytes) {
            total += bytes.size();
            seen = (seen + bytes).right(10'000);
        };
        pty->onExit = [this](Exit how) {
            exits++;
            exit = how;
        };
    }

    bool shows(const QByteArray& text) {
        return waitFor([&] { return seen.contains(text); });
    }
    bool ends() {
        return waitFor([&] { return exits > 0; }, 60s);
    }

    std::unique_ptr<Pty> pty;
    QByteArray seen;
    qint64 total = 0;
    int exits = 0;
    Exit exit;
};

long residentKilobytes() {
    std::ifstream file("/proc/self/statm");
    long all = 0, resident = 0;
    file >> all >> resident;
    return resident * sysconf(_SC_PAGESIZE) / 1024;
}

}  // namespace

TEST_F(Terminal, HasItsSizeAtOnceAndAfterAChange) {
    start("stty size; stty -a | grep -o ' iutf8'; read; stty size; exit 7", {.rows = 31, .columns = 97});
    EXPECT_TRUE(shows("31 97\r\n iutf8\r\n"));
    pty->resize({.rows = 20, .columns = 50});
    pty->send("\n");
    EXPECT_TRUE(ends());
    EXPECT_TRUE(seen.endsWith("20 50\r\n"));
    EXPECT_EQ(exit, (Exit{.status = 7}));
}

TEST_F(Terminal, ControlCEndsTheProgramInFront) {
    startShell({"-i"});
    pty->send("sleep 60\n");
    EXPECT_TRUE(waitFor([&] { return pty->foregroundProgram() == "sleep"; }));
    pty->send("\x03");
    pty->send("echo status $?\n");
    EXPECT_TRUE(shows("status 130"));
    EXPECT_EQ(pty->foregroundProgram(), "");
}

TEST_F(Terminal, NamesWhoIsInFrontWhenTheFirstOfAPipelineHasEnded) {
    startShell({"-i"});
    pty->send("true | sleep 60\n");
    EXPECT_TRUE(waitFor([&] { return pty->foregroundProgram() == "sleep"; }));
}

// A script has no groups of its own for what it runs.
TEST_F(Terminal, NamesWhatAScriptRuns) {
    start("read; sleep 60; read");
    EXPECT_EQ(pty->companionProgram(), "");
    pty->send("\n");
    EXPECT_TRUE(waitFor([&] { return pty->companionProgram() == "sleep"; }));
    EXPECT_EQ(pty->foregroundProgram(), "");
}

TEST_F(Terminal, MuchOutputArrivesWholeAndTakesNoMemory) {
    start("stty -opost; head -c 100000000 /dev/zero | tr '\\0' x; printf last");
    EXPECT_TRUE(shows("x"));
    long before = residentKilobytes();
    EXPECT_TRUE(ends());
    EXPECT_EQ(total, 100'000'004);
    EXPECT_TRUE(seen.endsWith("xlast"));
    bool keepsWhatIsFreed = __has_feature(address_sanitizer);
    EXPECT_TRUE(keepsWhatIsFreed || residentKilobytes() - before < 50'000);
}

TEST_F(Terminal, AFullInputKeepsItsOrder) {
    QByteArray lines;
    for (int number = 0; number < 50'000; number++) lines += QByteArray::number(number) + '\n';
    start("stty -echo; echo ready; head -n 50000 | md5sum; seq 0 49999 | md5sum");
    EXPECT_TRUE(shows("ready"));
    pty->send(lines.first(100'000));
    pty->send(lines.sliced(100'000));
    EXPECT_TRUE(ends());
    QList<QByteArray> sums = seen.split('\n');
    EXPECT_EQ(sums.value(1), sums.value(2));
}

TEST_F(Terminal, EndsThoughSomebodyKeepsItOpen) {
    start("trap '' HUP; sleep 30 & echo done");
    QElapsedTimer time;
    time.start();
    EXPECT_TRUE(ends());
    EXPECT_LT(time.elapsed(), 20'000);
    EXPECT_TRUE(seen.contains("done"));
    EXPECT_EQ(exits, 1);
}

TEST_F(Terminal, ClosingItHangsUp) {
    startShell({"-i"});
    pty->send("echo \"<$$>\"; sleep 60\n");
    int shell = 0;                                 // the typed line may be echoed before it has run
    EXPECT_TRUE(waitFor([&] { return (shell = seen.sliced(seen.lastIndexOf('<') + 1).split('>')[0].toInt()); }));
    EXPECT_TRUE(waitFor([&] { return pty->foregroundProgram() == "sleep"; }));
    ASSERT_EQ(kill(shell, 0), 0);
    pty = nullptr;
    EXPECT_TRUE(waitFor([&] { return kill(shell, 0) != 0; }));
    EXPECT_EQ(exits, 0);
}

TEST_F(Terminal, MayBeClosedFromItsOwnOutput) {
    start("yes");
    pty->onOutput = [this](QByteArray) { pty = nullptr; };
    EXPECT_TRUE(waitFor([&] { return !pty; }));
}
