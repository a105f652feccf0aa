/*
 * Checks which environment child processes get: the inherited variables after filtering, and a
 * search path completed by asking the user's login shell. Small scripts stand for the shell and
 * print the answer between two markers, well or badly, so that noise, hangs and missing parts can
 * be tried. startLoginPathProbe begins the question and processEnvironment picks up the result,
 * waiting for it if need be. findExecutable then looks a program up in such an environment.
 */
#include "platform/processes/environment.h"

#include "platform/desktop/edition.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "support/folder.h"

#include <gtest/gtest.h>

#include <thread>

#include <sys/stat.h>

using namespace qorv;
using namespace std::chrono_literals;

namespace {

void makeExecutable(const test::Folder& folder, const QString& name, const QByteArray& script) {
    folder.write(name, "#!/bin/sh\n" + script);
    chmod(folder.path(name).toUtf8(), 0755);
}

}  // namespace

TEST(Environment, ChildrenAreNotTiedToTheRepositoryOfAHook) {
    // Git sets GIT_DIR and GIT_INDEX_FILE for its hooks. If they were handed on, a git started in
    // another folder would still work on the hook's repository. The ssh command and the
    // configuration are the user's wishes and stay.
    Environment inherited = {{"GIT_DIR", "/elsewhere/.git"}, {"GIT_INDEX_FILE", "/elsewhere/index"}, {"GIT_CONFIG_COUNT", "0"},
                             {"GIT_SSH_COMMAND", "ssh -4"}, {"MallocSpaceEfficient", "1"}, {"HOME", "/home/me"}};
    EXPECT_EQ(filteredEnvironment(inherited),
              (Environment{{"GIT_CONFIG_COUNT", "0"}, {"GIT_SSH_COMMAND", "ssh -4"}, {"HOME", "/home/me"}}));

    // Git itself knows best which names those are.
    Environment local;
    const auto names = process::run({.program = "/usr/bin/git", .args = {"rev-parse", "--local-env-vars"}}).out.split('\n');
    for (const QByteArray& name : names) {
        if (!name.isEmpty()) local[QString::fromUtf8(name)] = "x";
    }
    // Fails if git could not be run, when the list would be empty. The two names expected below
    // are on git's list but carry configuration, so they are kept on purpose.
    EXPECT_GT(local.size(), 10u);
    EXPECT_EQ(filteredEnvironment(local), (Environment{{"GIT_CONFIG_COUNT", "x"}, {"GIT_CONFIG_PARAMETERS", "x"}}));
}

TEST(Environment, MergesSearchPaths) {
    struct Case { QStringList lists; QString merged; };
    // The first mention of a folder keeps its place and later ones are dropped. Empty entries go
    // as well, since in PATH they mean the current folder.
    for (const Case& one : {Case{{"/opt/tools/bin:/usr/bin", "/usr/bin:/bin"}, "/opt/tools/bin:/usr/bin:/bin"},
                            Case{{"/usr/bin::/bin:", ""}, "/usr/bin:/bin"},
                            Case{{"", ""}, ""}}) {
        EXPECT_EQ(mergePathLists(one.lists), one.merged);
    }
}

TEST(Environment, AsksTheLoginShell) {
    test::Folder folder;
    struct Case { const char* name; const char* script; std::optional<QString> path; };
    // The command to run arrives as the fourth argument, hence eval "$4". In the second case the
    // output holds two begin markers, and the text after the last one counts. Once the end marker
    // has come, a shell that hangs no longer matters; without it, or with nothing between the
    // markers, there is no answer.
    for (const Case& one : {
             Case{"runs the command", "echo Welcome; PATH=/a:/b eval \"$4\"", "/a:/b"},
             Case{"last marker wins", "echo __QORVEL_PATH_BEGIN__; eval \"$4\" | sed 's|^/.*|/c|'", "/c"},
             Case{"hangs after the answer", "echo __QORVEL_PATH_BEGIN__; echo /a; echo __QORVEL_PATH_END__; sleep 60", "/a"},
             Case{"hangs before it", "sleep 60", std::nullopt},
             Case{"has no end marker", "echo __QORVEL_PATH_BEGIN__; echo /a", std::nullopt},
             Case{"is empty", "echo __QORVEL_PATH_BEGIN__; echo; echo __QORVEL_PATH_END__", std::nullopt},
             Case{"knows that it is asked",
                  "echo __QORVEL_PATH_BEGIN__$QORVEL_RESOLVING_ENVIRONMENT; echo __QORVEL_PATH_END__", "1"},
         }) {
        SCOPED_TRACE(one.name);
        makeExecutable(folder, "shell", one.script);
        EXPECT_EQ(resolveLoginPath(folder.path("shell"), {{"PATH", "/usr/bin:/bin"}}, 500ms), one.path);
    }
    EXPECT_EQ(resolveLoginPath("/no/such/shell", {}, 500ms), std::nullopt);
}

TEST(Environment, ARealShellTellsWhatItsStartUpFileAdds) {
    test::Folder home;
    // The greeting must not end up in the answer, and read must not wait for somebody to type.
    home.write(".bash_profile", "echo Hello; export PATH=/from/profile:$PATH; read answer");
    Environment environment = {{"HOME", home.path()}, {"PATH", "/usr/bin:/bin"}};
    EXPECT_TRUE(resolveLoginPath("/bin/bash", environment, 5s).value_or("").startsWith("/from/profile:"));
}

TEST(Environment, FindsPrograms) {
    test::Folder folder;
    folder.write("first/tool/inner", "a folder is no program");
    folder.write("second/tool", "not executable");
    makeExecutable(folder, "third/tool", "");
    // Ahead of the right folder come one where tool is itself a folder, one where it is not
    // executable, an empty entry and a relative one. The search has to pass over them all.
    Environment environment = {{"PATH", folder.path("first") + ":" + folder.path("second") + "::third:" + folder.path("third")}};
    EXPECT_EQ(findExecutable("tool", environment), folder.path("third/tool"));
    EXPECT_EQ(findExecutable(folder.path("third/tool"), {}), folder.path("third/tool"));
    EXPECT_EQ(findExecutable(folder.path("second/tool"), environment), std::nullopt);
    EXPECT_EQ(findExecutable("no-such-tool", environment), std::nullopt);
}

// In one test, since it is asked once.
TEST(Environment, TheLoginShellIsNotAskedInASandboxAndElseAwaitedByWorkers) {
    setEdition(Edition::appStore);
    startLoginPathProbe();
    auto start = std::chrono::steady_clock::now();
    QString path = processEnvironment(5)["PATH"];
    setEdition(Edition::direct);
    // processEnvironment was allowed 5 seconds. Returning in under 4 shows that it did not wait
    // for an answer that nobody was fetching.
    EXPECT_LT(std::chrono::steady_clock::now() - start, 4s) << "in vain";
    // The added colons make the comparison end at a whole entry, so /usr/bin does not match
    // /usr/bin2.
    EXPECT_TRUE((path + ":").startsWith(mergePathLists({qEnvironmentVariable("PATH")}) + ":"));

    test::Folder home;
    // Which of the two is read depends on the user's shell.
    for (const char* name : {".profile", ".zprofile"}) home.write(name, "export PATH=/from/profile:$PATH");
    const QByteArray before = qgetenv("HOME");
    qputenv("HOME", home.path().toUtf8());
    startLoginPathProbe();
    // The wait happens on a thread of its own, as in a worker. Joining it before HOME is put back
    // also keeps the folder in place until the shell has read it.
    std::thread([&] { path = processEnvironment(60)["PATH"]; }).join();
    qputenv("HOME", before);
    EXPECT_TRUE(path.startsWith("/from/profile:")) << path.toStdString();
}

// It may hold a lock, which would keep every other shell waiting.
TEST(Environment, ALoginShellThatTakesTooLongMayTidyUp) {
    test::Folder folder;
    // The trap is set before the lock is made, so no moment leaves the lock without its tidying.
    // The short sleep matters because sh runs a trap only after the current command ends. The
    // renamed file proves that the shell was asked to end by TERM and given time to obey.
    makeExecutable(folder, "shell",
                   "trap 'mv \"$0.lock\" \"$0.done\"; exit' TERM; touch \"$0.lock\"; while :; do sleep 0.01; done");
    EXPECT_EQ(resolveLoginPath(folder.path("shell"), {{"PATH", "/usr/bin:/bin"}}, 2s), std::nullopt);
    EXPECT_TRUE(folder.has("shell.done"));
}
