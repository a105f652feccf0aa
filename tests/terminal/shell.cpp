/*
 * Checks how the local shell is chosen and started, which environment it gets, and the command
 * that opens a folder on a remote host.
 */
#include "terminal/RemoteLogin.h"
#include "terminal/Shell.h"

#include <gtest/gtest.h>

using namespace qorv;

// An absent, blank or unparsable setting falls back to the login shell. A program named without
// arguments starts as a login shell, marked by the dash before its name; with arguments it does
// not.
TEST(Shell, IsWhatThePreferenceNames) {
    const Shell::Launch ordinary{Shell::loginShell()};
    struct {
        std::optional<QString> setting;
        Shell::Launch launch;
        QString first;
    } cases[] = {
        {{}, ordinary, {}},
        {"  ", ordinary, {}},
        {"/bin/sh 'unclosed", ordinary, {}},
        {"/bin/bash", {"/bin/bash"}, "-bash"},
        {"/bin/bash --norc 'a b'", {"/bin/bash", {"--norc", "a b"}, false}, "bash"},
        {"/nowhere/shell", {"/nowhere/shell"}, "-shell"},
    };
    for (auto& one : cases) {
        auto launch = Shell::launch(one.setting);
        EXPECT_EQ(launch, one.launch);
        // Left out for the login shell, whose name depends on the computer.
        if (!one.first.isEmpty()) EXPECT_EQ(Shell::firstArgument(launch), one.first);
    }
}

TEST(Shell, GivesProgramsATerminalsEnvironment) {
    qputenv("QORV_SECRET", "1");
    qputenv("TMUX", "/tmp/tmux");
    qputenv("TERM", "dumb");
    for (const char* name : {"LANG", "LC_ALL"}) qunsetenv(name);
    // This already names UTF-8, so no LANG is added; once it is removed below, one has to be.
    qputenv("LC_CTYPE", "C.UTF-8");
    auto environment = Shell::environment("/tmp");
    EXPECT_FALSE(environment.contains("QORV_SECRET") || environment.contains("TMUX") || environment.contains("LANG"));
    EXPECT_EQ(environment["TERM"], "xterm-256color");
    EXPECT_EQ(environment["PWD"], "/tmp");

    qunsetenv("LC_CTYPE");
    EXPECT_TRUE(Shell::environment("/tmp")["LANG"].endsWith(".UTF-8"));
}

// Its interpreter would take a double quote inside for the end of the line that bash is to read.
TEST(Shell, EntersFoldersOfWindowsHosts) {
    const auto folder = Location::fromProjectKey("ssh://me@server/C:/it's here");
    // The apostrophe in the path closes the quotes, stands escaped and opens them again: `'\''`.
    EXPECT_EQ(remoteLoginArguments(folder, {.gitBash = "C:\\Git\\bin\\bash.exe"}).last(),
              R"("C:\Git\bin\bash.exe" -c "cd -- 'C:/it'\''s here' 2>/dev/null; exec bash -l")");
}
