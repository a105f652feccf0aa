// Another program asks for the status all the time, and holds the index for some milliseconds each time.

#include "git/Git.h"
#include "git/branches/Switching.h"
#include "git/committing/Committing.h"
#include "git/rewriting/HeadMove.h"
#include "git/rewriting/Merging.h"
#include "git/rewriting/Replaying.h"
#include "git/stashes/Stash.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <thread>

namespace qorv {
namespace {

// Checks that the program's actions still succeed while something else takes .git/index.lock.
// Neighbour runs a thread that makes and removes the lock file in a loop; the first test runs its
// cases beside it, and compares the last commit and the changed files once the thread has ended.
// The two other tests hold the lock one time for a fixed span, to see that a commit through a
// script and commands on a host outlast it. What was reached is read when the lock is gone, so
// that the reading can't fail on it.
class Neighbour {
   public:
    // The path is copied into the lambda as bytes, so the thread doesn't touch `repo`.
    // std::jthread passes its own stop token, as the lambda takes one.
    explicit Neighbour(const test::Folder& repo)
        : thread([lock = (repo.path() + "/.git/index.lock").toUtf8()](const std::stop_token& stop) {
              for (int i = 0; !stop.stop_requested(); i++) {
                  // With O_EXCL this fails if the file exists, which is also how Git takes the
                  // lock. So the two shut each other out.
                  const int file = ::open(lock.constData(), O_CREAT | O_EXCL | O_WRONLY, 0600);
                  // With the lock, this is how long it is held, 1 to 4 ms; without it, the wait
                  // before the next try.
                  std::this_thread::sleep_for(std::chrono::milliseconds(1 + i % 4));
                  // The lock is Git's then, and must not be unlinked below.
                  if (file < 0) continue;
                  ::close(file);
                  ::unlink(lock.constData());
                  // Free for 1 to 7 ms. As 4 and 7 have no common divisor, the pairs of both times
                  // repeat only after 28 values of i: 0 gives 1 and 1, 4 gives 1 and 5.
                  std::this_thread::sleep_for(std::chrono::milliseconds(1 + i % 7));
              }
          }) {}

   private:
    // Its destructor asks for the stop and joins. The loop looks at the token only at its head, so
    // a lock it has made is removed before the destructor returns.
    std::jthread thread;
};

struct Case {
    const char* name;
    std::function<void(const Location&)> act;
    QString outcome;                               // the last commit, and what is changed then
};

// "side" has five commits more than "first", and "main" one; "mine" is edited.
void makeBranches(const test::SoundRepository& repo) {
    for (const char* name : {"a", "mine"}) repo.write(name, "1\n");
    repo.commit("first");
    repo.git({"switch", "--quiet", "-c", "side"});
    // Each commit brings a file of its own, so joining the branches gives no conflicts.
    for (const char* name : {"1", "2", "3", "4", "5"}) repo.commit(name, name, "x\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("last", "main", "x\n");
    repo.write("mine", "2\n");
}

TEST(Neighbours, DisturbNoAction) {
    const QString edited = " M mine";
    // Makes an action of a function that moves HEAD: what it returns goes to Git::undo, so both
    // ways meet the lock and the outcome is the starting point, "last".
    const auto thereAndBack = [](const auto& move) {
        return [move](const Location& repo) { Git::undo(move(repo), repo); };
    };
    // An outcome is the subject and the changes without anything between, as "5 M mine". The picks
    // go from "1" (side~4) to "5" (side), hence "5" is last.
    const Case cases[] = {
        {"switch", [](const Location& repo) { Git::switchBranch("side", repo); }, "5" + edited},
        {"merge, and undo",
         thereAndBack([](const Location& repo) { return Git::merge("side", true, repo).move; }), "last" + edited},
        {"rebase, and undo",
         thereAndBack([](const Location& repo) { return Git::rebase("side", true, repo); }), "last" + edited},
        {"hard reset, and undo",
         thereAndBack([](const Location& repo) { return Git::reset("side", ResetMode::hard, repo); }), "last" + edited},
        {"mixed reset, and undo",
         thereAndBack([](const Location& repo) { return Git::reset("HEAD^", ResetMode::mixed, repo); }), "last" + edited},
        {"cherry-pick",
         [](const Location& repo) { Git::cherryPick({"side~4", "side~3", "side~2", "side~1", "side"}, repo); }, "5" + edited},
        {"stash, and back",
         [](const Location& repo) { Git::applyStash(Git::stash("x", true, repo).value(), true, repo); }, "last" + edited},
        {"stage and commit",
         [](const Location& repo) {
             Git::runData({"add", "mine"}, repo);
             WorkingTree::commitStaged("mine", false, repo);
         }, "mine"},
    };
    for (const Case& action : cases) {
        // Whether the two meet is a matter of timing, so each action gets three tries, each in a
        // new repository.
        for (int round = 0; round < 3; round++) {
            SCOPED_TRACE(action.name);
            const test::SoundRepository repo;
            makeBranches(repo);
            {
                // Declared in a block of its own, so that the thread has ended before the checks
                // run Git, and before the folder goes.
                const Neighbour neighbour(repo);
                EXPECT_NO_THROW(action.act(repo.location()));
            }
            EXPECT_EQ(repo.git({"log", "-1", "--format=%s"}) + repo.changes(), action.outcome);
            // An action that puts the edits aside must also clear its stash away.
            EXPECT_EQ(repo.git({"stash", "list"}), "");
        }
    }
}

// `git` may be a script that starts the real one, and a hook a program that doesn't run beside a library it doesn't know.
TEST(Neighbours, AreWaitedForByNobodyButGit) {
    const test::SoundRepository repo;
    repo.commit("base", "file", "1");
    repo.write(".git/script", "#!/bin/sh\nexec " + Git::executablePath().toUtf8() + " \"$@\"\n");
    // Fails the commit if LD_PRELOAD is still set in the hook, so the library has to take itself
    // out of the environment of what Git starts.
    repo.write(".git/hooks/pre-commit", "#!/bin/sh\ntest -z \"$LD_PRELOAD\"\n");
    // Git skips a hook that isn't executable, and the check in it would be lost.
    for (const char* program : {".git/script", ".git/hooks/pre-commit"}) ::chmod(qPrintable(repo.path(program)), 0755);

    Environment environment = processEnvironment();
    environment["LD_PRELOAD"] = join(parentPath(parentPath(programPath())), "lib/qorvel/gitwaits.so");
    // Made here and not in the thread, so that it is there before the commit starts.
    repo.write(".git/index.lock", "");
    const std::jthread neighbour([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        repo.remove(".git/index.lock");
    });
    const process::Output output = process::run({.program = repo.path(".git/script"),
                                                 .args = {"commit", "--allow-empty", "-m", "x"},
                                                 .folder = repo.path(),
                                                 .environment = environment});
    EXPECT_EQ(output.exit, process::Exit()) << output.err.constData();
}

// The `git` of a host gives up at once, and says little: "stash failed", or nothing.
TEST(Neighbours, AreWaitedForOnHosts) {
    const test::Host host;
    const test::SoundRepository repo;
    makeBranches(repo);
    const Location there = host.location(repo.path());
    // The thread is joined when this returns, so the lock is gone before the next command makes
    // its own.
    const auto whileLocked = [&](const auto& act) {
        repo.write(".git/index.lock", "");
        const std::jthread neighbour([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
            repo.remove(".git/index.lock");
        });
        EXPECT_NO_THROW(act());
    };
    whileLocked([&] { Git::runData({"merge", "--no-edit", "side"}, there); });
    // These build on each other: the edit of "mine" is stashed, comes back, is committed, and then
    // the older contents are fetched from HEAD^ into the index and the folder.
    whileLocked([&] { Git::runData({"stash", "push"}, there); });
    whileLocked([&] { Git::runData({"stash", "apply"}, there); });
    whileLocked([&] { Git::runData({"commit", "--all", "--message", "mine"}, there); });
    whileLocked([&] { Git::runData({"checkout", "HEAD^", "--", "mine"}, there); });
    // Two subjects, the newest first, then the staged change that the checkout has left.
    EXPECT_EQ(repo.git({"log", "-2", "--format=%s"}) + repo.changes(), "mine\nMerge branch 'side'M  mine");
}

}  // namespace
}  // namespace qorv
