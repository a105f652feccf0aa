// Resets, merges, rebases, picked and dropped commits, and taking each of them back.

#include "git/rewriting/HeadMove.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/Switching.h"
#include "git/rewriting/Merging.h"
#include "git/rewriting/Replaying.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoOperation.h"
#include "platform/files/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "refusal.h"
#include "remote/SSHConnection.h"
#include "remote/SSHSession.h"
#include "sound_repository.h"
#include "support/application.h"
#include "support/disks.h"
#include "support/sshd.h"

#include <QFile>

#include <chrono>
#include <filesystem>
#include <functional>

#include <csignal>

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace qorv {
namespace {

// Compared word for word with what an undo says, so a change to the wording of the refusal has to
// be made here as well. Tests that merely ask what kind of refusal it was use functions such as
// Git::areUnknownFilesInTheWay instead.
const QString hasMoved = "HEAD has moved since, so it was left alone.";
const QString wasPushed = "The new commits have been pushed since, so it was left alone.";

// Each test gets an object of its own, and with it a new repository without commits. Most tests
// build a history with plain Git commands through "repo", run one of the program's own steps on
// "here", and compare what Git then tells with what it told before. What is set with repo.git thus
// stays independent of the code under test.
class HeadMoves : public testing::Test {
   protected:
    // The newest commit comes first and spaces replace the line ends, so a base with one commit
    // "first" on top reads "first base". Subjects that contain spaces run into each other, which
    // is harmless as long as a whole line is compared.
    QString subjects() const { return repo.git({"log", "--format=%s"}).replace('\n', ' '); }
    // The undo is really attempted. Where nothing stands against it, it is carried out, so a test
    // has to expect that the repository is another one afterwards.
    QString refusalToUndo(const HeadMove& move) const {
        return refusal([&] { Git::undo(move, here); });
    }

    // Has to stand before "here": members are initialised in the order of their declaration, and
    // the location is asked of the repository.
    const test::SoundRepository repo;
    const Location here = repo.location();
};

// Git has more to say after the moment at which the program is killed.
TEST_F(HeadMoves, MergeOutlivesTheProgram) {
    for (const char* name : {"a", "b", "mine"}) repo.write(name, "1\n2\n3\n4\n5\n");
    repo.write(".gitattributes", "a merge=slow\n");
    repo.commit("first");
    // The driver first creates "merging", by which the test knows that Git is in the middle of the
    // merge, and then sleeps long enough to be overtaken by the kill. Just "a" has the attribute,
    // so "b" is merged in the usual way. merge-file leaves its result in %A, where Git expects it.
    repo.git({"config", "merge.slow.driver", "touch merging; sleep 0.3; git merge-file %A %O %B"});
    repo.git({"switch", "--quiet", "-c", "side"});
    for (const char* name : {"a", "b"}) repo.write(name, "theirs\n2\n3\n4\n5\n");
    repo.commit("theirs");
    repo.git({"switch", "--quiet", "main"});
    for (const char* name : {"a", "b"}) repo.write(name, "1\n2\n3\n4\nours\n");
    repo.commit("ours");
    // An uncommitted edit in a file that neither side has changed. The merge is told to put such
    // edits aside, so at the moment of the kill this one is not in its place, and somebody other
    // than the program has to bring it back.
    repo.write("mine", "not committed\n");

    // The merge runs in a child process, so that it can be killed without taking the test along.
    const pid_t program = fork();
    if (program == 0) {
        Git::merge("side", true, here);
        // Ends the child at once. An ordinary exit or return would run exit handlers or
        // destructors in the child too, and the repository belongs to the parent, which still
        // needs it.
        _exit(0);
    }
    while (!repo.has("merging")) usleep(10'000);
    // SIGKILL can't be caught, so the program gets no chance to tidy up or to pass the signal on.
    // What happens from here on is done by the Git process that it has left behind.
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
    const auto isBack = [&] {                      // missing for a moment while Git replaces it
        QFile mine(repo.path("mine"));
        return mine.open(QIODevice::ReadOnly) && mine.readAll() == "not committed\n";
    };
    // Waits at most 300 times 10 ms, thus about three seconds, and goes on as soon as the edit is
    // back. If it never comes back, the loop still ends and the last expectation fails.
    for (int i = 0; i < 300 && !isBack(); i++) usleep(10'000);
    EXPECT_EQ(subjects(), "Merge branch 'side' ours theirs first");
    EXPECT_EQ(repo.read("b"), "theirs\n2\n3\n4\nours\n");
    EXPECT_EQ(repo.read("mine"), "not committed\n");
}

TEST_F(HeadMoves, HardResetGivesBackEverythingItOverwrites) {
    repo.write(".gitignore", "ignored*\n");
    repo.write("edited", "1\n");
    repo.write("deleted", "1\n");
    const QString first = repo.commit("first");
    // Besides an edit and a new file, the second commit turns kinds around: "becomes folder" is a
    // folder in it and a file on the disk, "becomes file" is a file in it and a folder on the
    // disk. A reset has to clear the one away before it can write the other.
    for (const char* name : {"edited", "new", "becomes folder/x", "becomes file"}) repo.write(name, "theirs\n");
    repo.write("ignored", "theirs\n");
    // Git refuses to add a file that .gitignore names unless it is forced to.
    repo.git({"add", "--force", "ignored"});
    const QString second = repo.commit("second");
    repo.git({"reset", "--quiet", "--hard", first});

    // What lies on the disk before each reset, and has to lie there again after the undo. "other"
    // and "ignored too" are in neither commit, so the reset has no reason to touch them.
    const std::pair<const char*, const char*> mine[] = {{"edited", "on disk\n"},      {"new", "mine\n"},
                                                        {"ignored", "mine\n"},        {"becomes folder", "mine\n"},
                                                        {"becomes file/a", "mine\n"}, {"other", "mine\n"},
                                                        {"ignored too", "mine\n"},    {"added", "mine\n"}};
    // Gives "edited" three versions: "1" in the commit, "staged" in the index and, from the loop
    // below, "on disk" in the folder. An undo that saved just the file would lose the one in the
    // middle.
    repo.write("edited", "staged\n");
    repo.write("added", "mine\n");
    repo.git({"add", "edited", "added"});
    repo.remove("deleted");
    for (const auto& [name, bytes] : mine) repo.write(name, bytes);
    const QString before = repo.changes();

    const test::Host host;
    // The same repository twice: once by its path, once through a server for SSH. The second round
    // starts from what the first undo has left, so a first undo that is incomplete shows up there
    // as well.
    for (const Location& location : {here, host.location(repo.path())}) {
        const HeadMove move = Git::reset(second, ResetMode::hard, location);
        // "added" is gone, as it was staged and the commit does not have it, and "deleted" is
        // there again, as the commit has it. "ignored too" still exists, but an ignored file is
        // not listed.
        EXPECT_EQ(repo.changes(), "?? other");
        EXPECT_EQ(repo.read("ignored"), "theirs\n");
        EXPECT_EQ(repo.read("becomes folder/x"), "theirs\n");

        Git::undo(move, location);
        EXPECT_EQ(repo.head(), first);
        EXPECT_EQ(repo.changes(), before);
        EXPECT_EQ(repo.git({"show", ":edited"}), "staged");
        for (const auto& [name, bytes] : mine) EXPECT_EQ(repo.read(name), bytes) << name;
    }
    // Neither round may leave a stash behind, where the user would find an entry that he has not
    // made.
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

TEST_F(HeadMoves, SpareIgnoredFiles) {
    repo.write(".gitignore", "secret\n");
    repo.commit("first");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.write("secret", "theirs\n");
    repo.git({"add", "--force", "secret"});
    const QString theirs = repo.commit("theirs");
    repo.git({"switch", "--quiet", "main"});
    // From here, "main" is made so that each step below has a reason to write "secret": one commit
    // tracks it, another follows, and the last one no longer has it. Reverting the last brings it
    // back, and dropping the one before replays the last on a commit that contains the file.
    repo.commit("ours", "file", "1\n");
    repo.write("secret", "tracked\n");
    repo.git({"add", "--force", "secret"});
    repo.commit("tracks it");
    const QString between = repo.commit("between", "file", "2\n");
    // With --cached the file leaves the index but stays on the disk, where .gitignore covers it
    // from now on. By itself, Git takes ignored files for something that may be overwritten.
    repo.git({"rm", "--quiet", "--cached", "secret"});
    const QString untracked = repo.commit("no longer");
    repo.write("secret", "mine\n");

    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        const std::pair<const char*, std::function<void()>> steps[] = {
            {"switch", [&] { Git::switchBranch("side", location); }},
            {"merge", [&] { Git::merge("side", false, location); }},
            {"rebase", [&] { Git::rebase("side", false, location); }},
            {"cherry-pick", [&] { Git::cherryPick({theirs}, location); }},
            {"revert", [&] { Git::revert({untracked}, location); }},
            {"drop", [&] { Git::dropCommit(between, false, location); }},
            {"reset", [&] { Git::reset("side", ResetMode::keep, location); }},
        };
        for (const auto& [name, step] : steps) {
            const QString refused = refusal(step);
            // The refusal has to be recognised as one about files in the way, and the name has to
            // be readable from its text. HEAD must not have moved either, or the next step in the
            // table would start from another commit.
            EXPECT_TRUE(Git::areUnknownFilesInTheWay(refused)) << name << qPrintable(refused);
            EXPECT_EQ(Git::overwrittenFiles(refused), QStringList("secret")) << name;
            EXPECT_EQ(repo.read("secret"), "mine\n") << name;
            EXPECT_EQ(repo.head(), untracked) << name;
        }
    }
    // Who merely still has it from before takes nothing away.
    const QString late = repo.git({"commit-tree", between + "^{tree}", "-p", between, "-m", "late"});
    // The merge base is "between", which has "secret" just as "late" has it. One side has deleted
    // the file since and the other has not changed it, so the result is without it and there is
    // nothing to write. A check that merely looked for the name in the other commit would refuse
    // here.
    EXPECT_EQ(Git::merge(late, false, here).outcome, Git::MergeOutcome::merged);
    EXPECT_EQ(repo.read("secret"), "mine\n");
}

// Git writes them anew for the conflict between their deletion and an edit.
TEST_F(HeadMoves, SpareFilesThatAreIgnoredSinceAnEdit) {
    const QByteArray lines = "1\n2\n3\n4\n5\n";
    for (const char* name : {"settings", "renamed"}) repo.write(name, lines);
    const QString base = repo.commit("first");
    // The edit is one line on top of five that stay, so Git still takes "renamed" and "example"
    // for the same file when it looks for renames.
    for (const char* name : {"settings", "renamed"}) repo.write(name, "edited\n" + lines);
    const QString edited = repo.commit("edits");
    repo.git({"branch", "side"});
    repo.git({"reset", "--quiet", "--hard", base});
    // Makes a stash that edits "settings", while the file is deleted in the commit below. Applying
    // it then runs into the same clash between a deletion and an edit as the merge does.
    repo.write("settings", "stashed\n" + lines);
    const StashEntry stash = Git::stash("", false, here).value();
    repo.git({"mv", "renamed", "example"});
    repo.git({"rm", "--quiet", "settings"});
    repo.write(".gitignore", "settings\nrenamed\n");
    const QString ours = repo.commit("ignores them");
    repo.write("renamed", "mine\n");

    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        // The user's file lies either at the very path or inside a folder of that name. In the
        // second case the refusal must name "settings/new", which is what would be lost, and not
        // the path that Git wants to write.
        for (const char* mine : {"settings", "settings/new"}) {
            repo.write(mine, "mine\n");
            const std::pair<const char*, std::function<void()>> steps[] = {
                {"merge", [&] { Git::merge("side", false, location); }},
                {"cherry-pick", [&] { Git::cherryPick({edited}, location); }},
                {"revert", [&] { Git::revert({edited}, location); }},
                {"stash", [&] { Git::applyStash(stash, true, location); }},
            };
            for (const auto& [name, step] : steps) {
                EXPECT_EQ(Git::overwrittenFiles(refusal(step)), QStringList(mine)) << name;
                EXPECT_EQ(repo.read(mine), "mine\n") << name;
                // Two checks in one: HEAD is still "ours" and the list of changes is empty, since
                // anything added to the hash would make the strings differ.
                EXPECT_EQ(repo.head() + repo.changes(), ours) << name;
            }
            repo.remove("settings");
        }
    }
    // The edits of a renamed file arrive under its new name.
    EXPECT_TRUE(refusal([&] { Git::merge("side", false, here); }).contains("CONFLICT"));
    // This time "settings" is out of the way, and the conflict about it is allowed to arise.
    // "renamed" has to stay as it is: Git carries the edit over to "example", so the old name is
    // not written and was no reason to refuse.
    EXPECT_EQ(repo.read("renamed"), "mine\n");
    EXPECT_EQ(repo.read("example"), "edited\n" + lines);
}

// The other commit has "build/x", for which the ignored file "build" would have to become a
// folder. The refusal names the file that would go, not the one that would come.
TEST_F(HeadMoves, SpareAnIgnoredFileWhereAFolderComes) {
    repo.write(".gitignore", "build\n");
    const QString first = repo.commit("first");
    repo.write("build/x", "theirs\n");
    repo.git({"add", "--force", "build/x"});
    const QString theirs = repo.commit("theirs");
    repo.git({"reset", "--quiet", "--hard", first});
    repo.write("build", "mine\n");
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        for (const auto& step : {std::function([&] { Git::merge(theirs, false, location); }),
                                 {[&] { Git::cherryPick({theirs}, location); }}})
            EXPECT_EQ(Git::overwrittenFiles(refusal(step)), QStringList("build"));
        EXPECT_EQ(repo.read("build"), "mine\n");
    }
}

// Git would write over ignored ones, and name another in words of their own.
TEST_F(HeadMoves, GoBackOnlyWhereNoNewFilesLie) {
    // The other side deletes "settings" and "notes", and both sides change "file". Each step
    // therefore stops at the conflict in "file" with the two others already gone, and going back
    // would have to write them again.
    for (const char* name : {"file", "settings", "notes"}) repo.write(name, "1\n");
    const QString base = repo.commit("first");
    for (const char* name : {"settings", "notes"}) repo.remove(name);
    const QString theirs = repo.commit("theirs", "file", "theirs\n");
    repo.git({"branch", "side"});
    repo.git({"reset", "--quiet", "--hard", base});
    // Of the two, one is ignored and the other merely unknown to Git. The exclude file is not part
    // of a commit, so it holds on both branches and in the middle of each operation.
    repo.write(".git/info/exclude", "settings\n");
    const QString ours = repo.commit("ours", "file", "ours\n");

    const std::pair<RepoOperation, std::function<void()>> begin[] = {
        {RepoOperation::merge, [&] { Git::merge("side", false, here); }},
        {RepoOperation::cherryPick, [&] { Git::cherryPick({theirs}, here); }},
        {RepoOperation::rebase, [&] { Git::rebase("side", false, here); }},
    };
    for (const auto& [operation, step] : begin) {
        SCOPED_TRACE(qPrintable(gitCommand(operation)));
        refusal(step);
        // New files at the very names that an abort would bring back.
        for (const char* name : {"settings", "notes"}) repo.write(name, "mine\n");
        const QString stopped = repo.state();
        const QStringList both = {"notes", "settings"};
        EXPECT_EQ(Git::overwrittenFiles(refusal([&] { Git::abortOperation(operation, here); })), both);
        // Just the cherry-pick is asked to skip as well. Leaving out its one commit means going
        // back to where it began, so the same two files are in the way as for an abort.
        if (operation == RepoOperation::cherryPick)
            EXPECT_EQ(Git::overwrittenFiles(refusal([&] { Git::skip(operation, here); })), both);
        // A refused abort must leave the conflict as it was, with the operation still going on.
        // Once the files are removed, the same abort has to succeed, which the lines below try.
        EXPECT_EQ(repo.state(), stopped);
        EXPECT_EQ(repo.read("settings"), "mine\n");
        for (const char* name : {"settings", "notes"}) repo.remove(name);
        Git::abortOperation(operation, here);
        EXPECT_EQ(repo.head() + repo.changes(), ours);
    }
}

TEST_F(HeadMoves, ForgetNoChangesThatGitHasPutAside) {
    repo.write("mine", "1\n");
    repo.commit("first");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "new", "1\n");
    repo.git({"switch", "--quiet", "main"});
    // With this backend Git rebases by applying patches. The edit of "mine" has been put aside by
    // the time the unknown file "new" stops the rebase, and it has to be in its place again, not
    // in the list of stashes.
    repo.git({"config", "rebase.backend", "apply"});
    repo.write("mine", "edited\n");
    repo.write("new", "in the way\n");
    const QString before = repo.state();
    EXPECT_NE(refusal([&] { Git::rebase("side", true, here); }), "");
    EXPECT_EQ(repo.state(), before);
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

// Git's own words for a reset are others, and name the first.
TEST_F(HeadMoves, NameTheNewFilesInTheWayOfAReset) {
    // "a" and "b" come in two files with one commit, and both lie there unknown to Git. The list
    // has to hold both, though Git stops at the first it meets.
    const QString base = repo.commit("base", "file", "1\n");
    repo.write("a", "theirs\n");
    const QString later = repo.commit("later", "b", "theirs\n");
    repo.git({"reset", "--quiet", "--hard", base});
    for (const char* name : {"a", "b"}) repo.write(name, "mine\n");
    const QString refused = refusal([&] { Git::reset(later, ResetMode::keep, here); });
    EXPECT_TRUE(Git::areUnknownFilesInTheWay(refused)) << qPrintable(refused);
    EXPECT_EQ(Git::overwrittenFiles(refused), QStringList({"a", "b"}));
}

// As when the contents of large files lie on a server that does not answer.
TEST_F(HeadMoves, LeaveNothingHalfDoneWhenAFilterFails) {
    for (const char* name : {"a", "gone", "mine"}) repo.write(name, "1\n");
    const QString first = repo.commit("first");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.write(".gitattributes", "*.big filter=large\n");
    // Git writes files in the order of their names, so "z.big" is last. When its filter fails, "a"
    // and "new/file" have been written and "gone" is deleted, which is the half-done state that
    // must be taken back.
    for (const char* name : {"a", "new/file", "z.big"}) repo.write(name, "2\n");
    repo.remove("gone");
    repo.commit("large");
    repo.git({"switch", "--quiet", "main"});
    // "false" is the command that does nothing but fail. It is set after the commit on "side" was
    // made and left, as that branch could not be checked out with it.
    repo.git({"config", "filter.large.smudge", "false"});
    // Without "required", Git would pass over the failure and write the file unfiltered, and the
    // steps would succeed.
    repo.git({"config", "filter.large.required", "true"});
    repo.write("mine", "edited\n");
    repo.write("unknown", "mine\n");
    const QString before = repo.changes();

    const std::pair<const char*, std::function<void()>> steps[] = {
        {"switch", [&] { Git::switchBranch("side", here); }},
        {"merge", [&] { Git::merge("side", false, here); }},
        {"merge with changes aside", [&] { Git::merge("side", true, here); }},
        {"rebase", [&] { Git::rebase("side", true, here); }},
        {"rebase with patches", [&] { repo.git({"config", "rebase.backend", "apply"}), Git::rebase("side", true, here); }},
    };
    // The steps share one repository, and each relies on the one before having left nothing. The
    // last sets another backend for the rebase and leaves it set, so it has to stay at the end.
    for (const auto& [name, step] : steps) {
        EXPECT_TRUE(refusal(step).contains("filter")) << name;
        EXPECT_EQ(repo.changes(), before) << name;
        EXPECT_EQ(repo.read("mine"), "edited\n") << name;
        EXPECT_EQ(repo.read("unknown"), "mine\n") << name;
        EXPECT_EQ(repo.head(), first) << name;
        EXPECT_EQ(repo.git({"stash", "list"}), "") << name;
    }

    // A hard reset has edits in its way as well.
    repo.write("a", "staged\n");
    // Prepares one file with different contents in the commit, in the index and on the disk,
    // together with an unknown file and a deletion. A hard reset throws all of these away, so
    // after its failure they have to be restored, and the message must not speak of a stash that
    // the user never made.
    repo.git({"add", "a"});
    for (const char* name : {"a", "new/file"}) repo.write(name, "mine\n");
    repo.remove("gone");
    const QString state = repo.state();
    const QString said = refusal([&] { Git::reset("side", ResetMode::hard, here); });
    EXPECT_TRUE(said.contains("filter") && !said.contains("stash")) << qPrintable(said);
    EXPECT_EQ(repo.state(), state);
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

// Git takes the file away before it asks the filter.
TEST_F(HeadMoves, TellWhichFilesAFilterKeepsFromComingBack) {
    repo.write(".gitattributes", "*.secret filter=locked\n");
    for (const char* version : {"1\n", "2\n"}) {
        for (const char* name : {"a", "key.secret"}) repo.write(name, version);
        repo.commit(version);
        // After the first version the branch "side" begins, so the second version is committed
        // there and "main" stays with the first. The second pass does not create a branch.
        if (*version == '1') repo.git({"switch", "--quiet", "-c", "side"});
    }
    repo.git({"switch", "--quiet", "main"});
    repo.git({"config", "filter.locked.clean", "cat"});
    repo.git({"config", "filter.locked.smudge", "false"});
    repo.git({"config", "filter.locked.required", "true"});
    for (const auto& step : {std::function([&] { Git::switchBranch("side", here); }),
                             std::function([&] { Git::merge("side", false, here); })}) {
        // Each step leaves "key.secret" deleted. The override holds for this one command, in which
        // the filter works, so the next step starts with complete files while the setting in the
        // repository still fails.
        repo.git({"-c", "filter.locked.smudge=cat", "checkout", "--quiet", "--", "."});
        const QString said = refusal(step);
        // "a" could be brought back, as no filter applies to it. "key.secret" needs the filter
        // that has just failed, so the best left to do is to name it, and the status shows it as
        // the sole change.
        EXPECT_TRUE(said.endsWith("Not brought back, and listed as deleted: key.secret")) << qPrintable(said);
        EXPECT_EQ(repo.changes(), " D key.secret");
    }
}

TEST_F(HeadMoves, LeaveNothingHalfDoneOnAFullDisk) {
    if (!test::canMount()) GTEST_SKIP();
    const test::SmallDisk disk(4'000'000);
    for (const char* name : {"a", "b"}) repo.write(name, QByteArray(20'000, 'x'));
    const QString first = repo.commit("first");
    repo.git({"switch", "--quiet", "-c", "side"});
    for (const char* name : {"a", "b"}) repo.write(name, QByteArray(20'000, 'y'));
    repo.commit("large", "large", QByteArray(1'000'000, 'z'));
    repo.git({"clone", "--quiet", "--branch=side", repo.path(), disk.path("repo")});
    const Location small = disk.location().child("repo");
    Git::run({"switch", "--quiet", "--create", "main", first}, small);
    disk.fill();
    // Frees 400,000 bytes of the full disk. That is enough for "a" and "b" with 20,000 each but
    // not for "large" with 1,000,000, so Git runs out of space after it has begun to write, not
    // before.
    ASSERT_EQ(truncate(qPrintable(disk.path("filler")), files::info(disk.path("filler"))->size - 400'000), 0);

    const std::pair<const char*, std::function<void()>> steps[] = {
        {"switch", [&] { Git::switchBranch("side", small); }},
        {"merge", [&] { Git::merge("side", false, small); }},
        {"rebase", [&] { Git::rebase("side", false, small); }},
    };
    for (const auto& [name, step] : steps) {
        EXPECT_NE(refusal(step), "") << name;
        // An empty status means that "a" and "b" have their old contents again and no part of
        // "large" is left. The restoring itself had to do with the little space there was.
        EXPECT_EQ(Git::run({"status", "--porcelain"}, small), "") << name;
        EXPECT_EQ(Git::headCommit(small), first) << name;
    }
}

// Git calls it a success when it has written its index, and the next commit would cut the file off for everybody.
TEST_F(HeadMoves, TellThatFilesOfABranchCouldNotBeWritten) {
    if (!test::canMount()) GTEST_SKIP();
    const test::SmallDisk disk(1'000'000);
    repo.commit("first");
    // The second working tree lies on the small disk while the objects stay in the main
    // repository. The large file can be committed there, and it is the checkout alone that lacks
    // the space.
    repo.git({"worktree", "add", "--quiet", disk.path("tree")});
    repo.commit("large", "large", QByteArray(1'000'000, 'z'));
    // The call returns instead of throwing, because HEAD has really moved. What is missing is told
    // by the returned value, so a caller that ignores it would take the files for deleted by the
    // user.
    const auto shortfall = Git::detachHead("main", disk.location().child("tree"));
    ASSERT_TRUE(shortfall);
    EXPECT_EQ(shortfall->kind, Git::Shortfall::Kind::filesNotWritten);
}

// They look changed as soon as Git has written them, and nobody could leave the branch.
TEST_F(HeadMoves, TakeFilesForUnchangedThatOnlyAttributesMakeLookChanged) {
    // The carriage return is stored in the commit. As soon as the attribute "text" applies, Git
    // would store the line without it, so the untouched file differs from what Git would make of
    // it and is listed as changed.
    repo.commit("first", "a", "1\r\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("second", "a", "2\r\n");
    repo.git({"switch", "--quiet", "-c", "other", "main"});
    repo.commit("other", "b", "1");
    // The filter adds a line at the end each time, so its result can't equal what is stored,
    // however often the file is written. That is the same false change as with line ends, made by
    // a command of the user.
    repo.git({"config", "filter.lower.clean", "tr A-Z a-z; echo"});
    // Each case names the branch to start from, the attributes and the step. From "main" a merge
    // of "side" is a fast-forward, while "other" has a commit of its own and needs a real merge or
    // rebase.
    const struct {
        const char *branch, *attributes;
        std::function<void()> step;
    } cases[] = {
        {"main", "a text\n", [&] { Git::switchBranch("side", here); }},
        {"main", "a filter=lower\n", [&] { Git::switchBranch("side", here); }},
        {"main", "a text\n", [&] { Git::merge("side", false, here); }},
        {"other", "a text\n", [&] { Git::merge("side", false, here); }},
        {"other", "a text\n",
         [&] {
        repo.write("b", "mine");
        Git::merge("side", true, here);
        EXPECT_EQ(repo.read("b"), "mine");
    }},
        {"other", "a text\n", [&] { Git::rebase("side", false, here); }},
        {"main", "a text\n",
         [&] {
        Git::undo(Git::merge("side", false, here).move, here);
        EXPECT_EQ(repo.read("a"), "1\r\n");
        Git::merge("side", false, here);
    }},
    };
    for (const auto& [branch, attributes, step] : cases) {
        SCOPED_TRACE(&step - &cases[0].step);
        // The attributes are emptied before the switch, so that Git writes the files just as they
        // are stored, and set afterwards.
        repo.write(".git/info/attributes", "");
        repo.git({"switch", "--quiet", "--force", "--detach", branch});
        repo.write(".git/info/attributes", attributes);
        // First the opposite: with a real edit, the merge must still be blocked and the edit be
        // kept. Passing over every change that Git lists would get through the rest of the test
        // and lose the user's work here.
        repo.write("a", "mine\r\n");
        EXPECT_TRUE(Git::isBlockedByLocalChanges(refusal([&] { Git::merge("side", false, here); })));
        EXPECT_EQ(repo.read("a"), "mine\r\n");
        repo.write("a", "1\r\n");
        const std::filesystem::path file = qPrintable(repo.path("a"));
        // The time no longer agrees with the one in the index, so Git has to read the file again
        // and lists it as changed. Otherwise it could trust the recorded time, and the case would
        // not be tested.
        last_write_time(file, last_write_time(file) - std::chrono::seconds(2));   // Git need not be waited for
        ASSERT_EQ(repo.changes(), " M a");
        step();
        EXPECT_EQ(repo.read("a"), "2\r\n");
        // Nor may the false change have been put aside in a stash that then stays.
        EXPECT_EQ(Git::stashes(here).size(), 0);
    }
}

// Git writes them with one kind, which is not what it has stored.
TEST_F(HeadMoves, TakeFilesForUnchangedWhoseLineEndingsWereCommittedMixed) {
    // The first line ends in CR LF, the second in LF alone. With eol=crlf Git writes CR LF for
    // both, so the file on the disk differs from the stored one without any edit. The name has a
    // quote and a space, which would break a command line that does not quote it.
    repo.commit("first", "it's a", "1\r\n2\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("second", "it's a", "1\r\n3\n");
    repo.git({"switch", "--quiet", "main"});
    repo.write(".git/info/attributes", "* text eol=crlf\n");
    repo.write("it's a", "1\r\nmine\r\n");
    // A real edit, made with the line ends that Git itself would write, still has to block the
    // switch.
    EXPECT_TRUE(Git::isBlockedByLocalChanges(refusal([&] { Git::switchBranch("side", here); })));
    EXPECT_EQ(repo.read("it's a"), "1\r\nmine\r\n");
    repo.git({"checkout", "--quiet", "--", "it's a"});
    const std::filesystem::path file = qPrintable(repo.path("it's a"));
    last_write_time(file, last_write_time(file) - std::chrono::seconds(2));
    ASSERT_NE(repo.changes(), "");
    Git::switchBranch("side", here);
    // The new version is stored as "1\r\n3\n" and arrives with CR LF in both lines, as the
    // attribute asks.
    EXPECT_EQ(repo.read("it's a"), "1\r\n3\r\n");
}

TEST_F(HeadMoves, HardResetSparesARepositoryInTheWay) {
    const QString first = repo.commit("first", "file", "1");
    const QString second = repo.commit("second", "inner", "1");
    repo.git({"reset", "--quiet", "--hard", first});
    repo.git({"init", "--quiet", "inner"});
    repo.write("inner/work", "mine");
    repo.git({"-C", "inner", "add", "work"});
    repo.git({"-C", "inner", "commit", "--quiet", "--message=x"});
    // What is in the way is a repository with a history of its own, and "second" has a file of
    // that name. Other files in the way of a hard reset are saved and overwritten, but here it
    // refuses.
    EXPECT_EQ(refusal([&] { Git::reset(second, ResetMode::hard, here); }), "The repository “inner” is in the way.");
    EXPECT_EQ(repo.read("inner/work"), "mine");
}

// The submodule's folder stays when the commit goes that has brought it.
TEST_F(HeadMoves, AreUndoneAroundASubmodule) {
    const test::Repository core;
    core.commit("old", "file", "1\n");
    const QString first = repo.commit("first", "file", "1\n");
    repo.git({"submodule", "--quiet", "add", core.path(), "core"});
    const QString second = repo.commit("second");
    for (const ResetMode mode : {ResetMode::keep, ResetMode::hard}) {
        const HeadMove move = Git::reset(first, mode, here);
        // Git leaves the folder of a submodule when it goes to a commit without one. The undo then
        // finds "core" already there and must not take it for unknown files in the way of the
        // commit it returns to.
        EXPECT_TRUE(repo.has("core/file"));
        Git::undo(move, here);
        EXPECT_EQ(repo.head(), second);
        EXPECT_EQ(repo.changes(), "");
    }
}

// Git itself throws away what it takes along.
TEST_F(HeadMoves, SpareWorkInSubmodulesThatGoAlong) {
    const test::Repository core;
    // Two commits, so that "main" and "side" can record different ones: "first" records the new
    // one with "other" in it, and "side" the old one without.
    core.commit("old", "file", "1\n");
    core.commit("new", "other", "1\n");
    repo.git({"submodule", "--quiet", "add", core.path(), "core"});
    const QString first = repo.commit("first", "file", "1\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.git({"-C", "core", "switch", "--quiet", "--detach", "HEAD~"});
    repo.commit("theirs", "file", "theirs\n");
    repo.git({"switch", "--quiet", "main"});
    repo.git({"submodule", "--quiet", "update"});
    const QString second = repo.commit("second", "file", "ours\n");
    // With this setting a switch or reset in the outer repository also checks out the submodule,
    // and a forced one overwrites edits in there.
    repo.git({"config", "submodule.recurse", "true"});

    const auto edit = [&] { repo.write("core/file", "mine\n"); };
    const auto commitInside = [&] {
        edit();
        repo.git({"-C", "core", "commit", "--quiet", "--all", "--message=mine"});
    };
    // Makes a preparation that begins an operation with plain Git, expects it to stop at the
    // conflict in "file" with exit code 1, and then edits inside the submodule. The command is
    // copied into the inner function, because the parameter is gone by the time that function is
    // called.
    const auto stopped = [&](const QStringList& command) {
        return [&, command] {
            EXPECT_EQ(repo.status(command), 1);
            edit();
        };
    };
    const std::tuple<const char*, std::function<void()>, std::function<void()>> cases[] = {
        {"switch", edit, [&] { Git::switchBranch("side", here); }},
        {"switch, committed inside", commitInside, [&] { Git::switchBranch("side", here); }},
        {"hard reset", edit, [&] { Git::reset(first, ResetMode::hard, here); }},
        {"undone reset", edit, [&] { Git::undo(Git::reset(first, ResetMode::hard, here), here); }},
        {"abort a merge", stopped({"merge", "side"}), [&] { Git::abortOperation(RepoOperation::merge, here); }},
        {"abort a cherry-pick", stopped({"cherry-pick", "side"}), [&] { Git::abortOperation(RepoOperation::cherryPick, here); }},
        {"skip a revert", stopped({"revert", "--no-edit", first}), [&] { Git::skip(RepoOperation::revert, here); }},
        {"abort a rebase", stopped({"rebase", "side"}), [&] { Git::abortOperation(RepoOperation::rebase, here); }},
    };
    for (const auto& [name, prepare, step] : cases) {
        prepare();
        step();
        // The outer commit may change as the step wants. What counts is that the file inside still
        // has the user's bytes, whether these were committed there or not.
        EXPECT_EQ(repo.read("core/file"), "mine\n") << name;
        repo.git({"switch", "--quiet", "--force", "main"});
        repo.git({"reset", "--quiet", "--hard", second});
    }
    Git::switchBranch("side", here);               // with nothing to lose, it goes along as the user wants it
    // "side" records the older commit of the submodule, which has no "other". So the care for
    // local work does not turn the user's setting off altogether.
    EXPECT_FALSE(repo.has("core/other"));
}

// An edited file that the other side has deleted. Several stashes of it may be made in the same second.
TEST_F(HeadMoves, AreUndoneBesideWordsInAConflict) {
    repo.commit("first", "file", "1\n2\n3\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.remove("file");
    repo.commit("gone");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "other", "1\n");
    repo.write("file", "1\n2\nmine\n");
    const HeadMove move = Git::rebase("refs/heads/side", true, here);
    // Deleted by the commits, changed by the edit that was put aside and has come back: Git keeps
    // the edited file and marks it as a conflict.
    EXPECT_EQ(repo.changes(), "DU file");
    repo.write("file", "typed on\n2\nmine\n");
    // Every commit that Git makes from here on bears the same time. Stashes with the same contents
    // and parents then get the same hash, and those that differ can't be told apart by their age.
    qputenv("GIT_COMMITTER_DATE", "1800000000 +0000");
    qputenv("GIT_AUTHOR_DATE", "1800000000 +0000");
    const Git::LeftEdits left = Git::undo(move, here);
    qunsetenv("GIT_COMMITTER_DATE");
    qunsetenv("GIT_AUTHOR_DATE");
    // The undo brings back the edit from before the rebase. What was typed since can't be laid on
    // top of it, as both change the first lines of the same file, so it goes into a stash that the
    // result names.
    EXPECT_EQ(repo.read("file"), "1\n2\nmine\n");
    ASSERT_TRUE(left.stash);
    EXPECT_EQ(repo.git({"show", left.stash->hash + ":file"}), "typed on\n2\nmine");
}

// The edits that an undo brings back have no name in the repository, or they would stand in every log.
TEST_F(HeadMoves, AreUndoneAfterACleanUp) {
    const test::Host host;
    repo.write("both", "1\n");
    const QString first = repo.commit("first", "file", "1\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "both", "fixed\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "new", "1\n");
    // Leaves "new" on the disk though the last commit no longer has it. A reset to HEAD~1 goes to
    // a commit with that file and overwrites the unknown one, which the undo then has to give
    // back.
    repo.git({"rm", "--quiet", "--cached", "new"});
    repo.commit("not known any more");
    repo.write("new", "mine\n");
    // The same fix that "side" has made. After a merge this local change is no longer visible, as
    // the commit contains it, but going back has to show it again.
    repo.write("both", "fixed\n");
    repo.write("file", "staged\n");
    repo.git({"add", "file"});
    repo.write("file", "edited\n");
    const QString before = repo.state(), refs = repo.git({"for-each-ref"});

    for (const Location& location : {here, host.location(repo.path())}) {
        const std::function<HeadMove()> steps[] = {[&] { return Git::reset("HEAD~1", ResetMode::hard, location); },
                                                   [&] { return Git::merge("side", true, location).move; }};
        for (const auto& step : steps) {
            const HeadMove move = step();
            // The branches are the only names. A ref that kept the saved edits alive would appear
            // here, and also in each log of all refs.
            EXPECT_EQ(repo.git({"for-each-ref", "--format=%(refname)"}), "refs/heads/main\nrefs/heads/side");
            test::waitFor([] { return backgroundCalls() == 0; });
            // Deletes at once what no name leads to, without the usual time of grace. Running it
            // after the background work has ended makes sure that nothing is still being saved,
            // and the undo has to manage with what is left.
            repo.git({"gc", "--quiet", "--prune=now"});
            Git::undo(move, location);
            EXPECT_EQ(repo.state(), before);
            EXPECT_EQ(repo.git({"for-each-ref"}), refs);
        }
    }
}

TEST_F(HeadMoves, ResetKeepsWhatItsModeKeeps) {
    const QString first = repo.commit("first", "file", "1\n");
    const QString second = repo.commit("second", "file", "2\n");
    repo.write("file", "3\n");
    // A soft reset leaves "2" in the index, between "1" in the commit and "3" on the disk, so both
    // columns show a change. A mixed one also takes the index back to "1", and one column remains.
    const std::pair<ResetMode, const char*> modes[] = {{ResetMode::soft, "MM file"}, {ResetMode::mixed, " M file"}};
    for (const auto& [mode, changes] : modes) {
        const HeadMove move = Git::reset(first, mode, here);
        // The index is copied from the result itself, so it is not checked here. The comparison is
        // about the other fields, and includes those that are not named and thus have their
        // defaults.
        EXPECT_EQ(move, (HeadMove{.branch = "main", .before = second, .after = first, .mode = mode, .index = move.index}));
        EXPECT_EQ(repo.changes(), changes);
        Git::undo(move, here);
        EXPECT_EQ(repo.head(), second);
        EXPECT_EQ(repo.changes(), " M file");
    }
    // A reset that keeps local changes has to refuse where the two commits differ in an edited
    // file. It can neither write "1" nor leave "3" without mixing both.
    const QString message = refusal([&] { Git::reset(first, ResetMode::keep, here); });
    EXPECT_TRUE(message.contains("not uptodate")) << qPrintable(message);
    EXPECT_EQ(repo.head(), second);
    EXPECT_EQ(repo.read("file"), "3\n");
}

// Else the next commit would delete the files that are not checked out.
TEST_F(HeadMoves, UndoneResetKeepsTheMarksOfTheIndex) {
    const QString first = repo.commit("first", "file", "1\n");
    repo.write("far/away", "1\n");
    repo.write("by hand", "1\n");
    repo.commit("second", "file", "2\n");
    // Files with this mark may be missing without counting as deleted. "far/away" is then really
    // removed while "by hand" stays, so both situations are there.
    repo.git({"update-index", "--skip-worktree", "far/away", "by hand"});
    repo.remove("far");
    repo.write("file", "3\n");
    repo.git({"add", "file"});
    repo.write("announced", "new\n");
    repo.git({"add", "--intent-to-add", "announced"});
    // The tags of -t show which entries are marked to be skipped. Comparing just hashes would not
    // notice an index that was rebuilt with the marks gone.
    const QString index = repo.git({"ls-files", "--stage", "-t"}), changes = repo.changes();

    Git::undo(Git::reset(first, ResetMode::mixed, here), here);
    EXPECT_EQ(repo.git({"ls-files", "--stage", "-t"}), index);
    EXPECT_EQ(repo.changes(), changes);
}

TEST_F(HeadMoves, KeepAnnouncedFiles) {
    const QString first = repo.commit("first", "file", "1\n");
    const QString second = repo.commit("second", "other", "1\n");
    repo.commit("third", "third", "1\n");
    repo.write("new", "mine\n");
    // Announces the file without its contents. Git has an entry for it that it can't write into a
    // tree, and several commands, such as a stash, stop at that.
    repo.git({"add", "--intent-to-add", "new"});
    const QString announced = repo.changes();
    repo.write("file", "2\n");
    const QString all = repo.changes();

    // The edit of "file" and the announced file are both there while a commit in the middle is
    // taken out, and both must look the same afterwards.
    Git::dropCommit(second, true, here);
    EXPECT_EQ(subjects(), "third first");
    EXPECT_EQ(repo.changes(), all);
    const HeadMove move = Git::reset(first, ResetMode::hard, here);
    // The edit is thrown away, as a hard reset should do. The announced file is in neither commit
    // and its contents are stored nowhere, so it stays along with its entry.
    EXPECT_EQ(repo.changes(), announced);
    EXPECT_EQ(repo.read("new"), "mine\n");
    Git::undo(move, here);
    EXPECT_EQ(repo.changes(), all);

    repo.git({"checkout", "--quiet", "file"});
    Git::revert({repo.head()}, here);
    EXPECT_EQ(repo.changes(), announced);

    repo.git({"branch", "side"});
    // Makes a commit with the same files as "side" but another hash. The histories part without
    // any difference in contents, so what blocks the merge below is the announced file and nothing
    // else.
    repo.git({"reset", "--quiet", "--soft", "HEAD~1"});
    repo.git({"commit", "--quiet", "--message", "ours"});
    EXPECT_TRUE(Git::isBlockedByLocalChanges(refusal([&] { Git::merge("side", false, here); })));
    EXPECT_EQ(Git::merge("side", true, here).outcome, Git::MergeOutcome::merged);
    EXPECT_EQ(repo.changes(), announced);
}

TEST_F(HeadMoves, RebaseGoesOnBesideAnnouncedFiles) {
    repo.commit("first", "file", "1\n");
    const QString second = repo.commit("second", "file", "2\n");
    repo.commit("third", "file", "3\n");
    repo.commit("fourth", "other", "1\n");
    repo.write("new", "mine\n");
    repo.git({"add", "--intent-to-add", "new"});
    // "third" changes 2 into 3, but without "second" the file has a 1, so the rebase stops there.
    // The announced file has to survive both the stop and the continuation.
    EXPECT_NE(refusal([&] { Git::dropCommit(second, true, here); }), "");
    repo.write("file", "3\n");
    repo.git({"add", "file"});
    Git::continueOperation(RepoOperation::rebase, here);
    EXPECT_EQ(subjects(), "fourth third first");
    EXPECT_EQ(repo.read("new"), "mine\n");
}

TEST_F(HeadMoves, AreLeftAloneWhenSomethingHappenedSince) {
    const test::Repository remote({"--bare"});
    repo.git({"remote", "add", "origin", remote.path()});
    const QString first = repo.commit("first", "file", "1\n");
    const QString second = repo.commit("second", "file", "2\n");
    const HeadMove back = Git::reset(first, ResetMode::hard, here);
    repo.git({"switch", "--quiet", "-c", "other"});
    // "other" is at the very commit that the reset went to, so comparing hashes would not be
    // enough. The move belongs to "main", and undoing it here would move the wrong branch.
    EXPECT_EQ(refusalToUndo(back), hasMoved);
    repo.git({"switch", "--quiet", "--detach"});
    EXPECT_EQ(refusalToUndo(back), hasMoved);
    repo.git({"switch", "--quiet", "main"});
    repo.git({"push", "--quiet", "origin", "main"});
    Git::undo(back, here);                         // the old place is pushed, but nothing is taken from it
    EXPECT_EQ(repo.head(), second);
    // The first undo has taken "main" back to the second commit. The move expects it at the first,
    // so an undo can't be repeated.
    EXPECT_EQ(refusalToUndo(back), hasMoved);

    repo.git({"reset", "--quiet", "--hard", first});
    const HeadMove forward = Git::reset(second, ResetMode::hard, here);
    repo.git({"push", "--quiet", "origin", "main"});
    // The reset brought the second commit to the branch, and it was pushed afterwards. Going back
    // would take from the branch what others may already have.
    EXPECT_EQ(refusalToUndo(forward), wasPushed);
    EXPECT_EQ(repo.head(), second);

    // It was there before: nothing of it is ours.
    const QString third = repo.commit("third", "file", "3\n");
    repo.git({"push", "--quiet", "origin", "main"});
    // Here the third commit is on the server before the step begins, so undoing takes nothing away
    // that was published through it. Once it arrives by a fast-forward, once by a hard reset away
    // from a commit of the branch's own.
    for (const bool ownCommit : {false, true}) {
        repo.git({"reset", "--quiet", "--hard", first});
        if (ownCommit) repo.commit("own", "own", "1\n");
        const QString before = repo.head();
        Git::undo(ownCommit ? Git::reset(third, ResetMode::hard, here) : Git::merge("origin/main", false, here).move, here);
        EXPECT_EQ(repo.head(), before);
    }
}

// An abort would throw them away with the rest of the conflict.
TEST_F(HeadMoves, SpareEditsWhereAConflictLeavesTheFile) {
    // The zero byte makes Git treat the file as binary, which it does not merge line by line. The
    // length is given because the array would otherwise end at that byte.
    repo.write("binary", QByteArray("1\0", 2));
    repo.commit("first", "deleted", "1\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.remove("deleted");
    repo.write("binary", QByteArray("theirs\0", 7));
    const QString theirs = repo.commit("theirs");
    repo.git({"switch", "--quiet", "main"});
    repo.write("binary", QByteArray("ours\0", 5));
    repo.commit("ours", "deleted", "2\n");
    for (const char* name : {"binary", "deleted"}) {
        repo.git({"reset", "--quiet", "--hard"});
        repo.write(name, QByteArray("mine\0", 5));
        // In these conflicts Git keeps our version on the disk and has no need to write the file,
        // so it might begin in spite of the edit. The step must refuse before, name the file, and
        // leave no operation that has begun.
        for (const auto& step : {std::function([&] { Git::merge("side", false, here); }),
                                 std::function([&] { Git::cherryPick({theirs}, here); })}) {
            EXPECT_EQ(Git::overwrittenFiles(refusal(step)), QStringList(name));
            EXPECT_FALSE(Git::currentOperation(here.child(".git")));
        }
    }
}

// They are in the files that a merge or rebase has changed: else there was no need to put them aside.
TEST_F(HeadMoves, TakeAlongTheChangesThatCameAlong) {
    repo.commit("first", "file", "1\n2\n3\n4\n5\n6\n7\n8\n9\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "file", "theirs\n2\n3\n4\n5\n6\n7\n8\n9\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "other", "1\n");
    const QString head = repo.head();
    repo.write("file", "1\n2\n3\n4\nstaged\n6\n7\n8\n9\n");
    repo.git({"add", "file"});
    repo.write("file", "1\n2\n3\n4\nstaged\n6\n7\n8\nedited\n");
    // Both comparisons are needed: the one with HEAD shows all that is changed, the other which
    // part of it is staged.
    const QString changes = repo.git({"diff", "HEAD"}) + repo.git({"diff", "--cached"});

    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        const bool isHere = location == here;
        // The merge is tried locally and the rebase over SSH, so each runs once. Both have to lead
        // to the same file, as the edits are laid on the same new first line.
        const HeadMove move = isHere ? Git::merge("side", true, location).move : Git::rebase("side", true, location);
        EXPECT_EQ(repo.read("file"), "theirs\n2\n3\n4\nstaged\n6\n7\n8\nedited\n");
        Git::undo(move, location);
        EXPECT_EQ(repo.head(), head);
        EXPECT_EQ(repo.git({"diff", "HEAD"}) + repo.git({"diff", "--cached"}), changes);
        EXPECT_EQ(repo.git({"stash", "list"}), "");
    }
}

// Git finds what came in under the old name a place in the new one, and stages that.
TEST_F(HeadMoves, TakeAlongRenamedFiles) {
    repo.commit("first", "old", "1\n2\n3\n4\n5\n6\n7\n8\n9\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "old", "theirs\n2\n3\n4\n5\n6\n7\n8\n9\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "other", "1\n");
    // The rename is staged and not committed. The change from "side" arrives under "old", a name
    // that the working tree no longer has.
    repo.git({"mv", "old", "new"});
    const QString state = repo.state();

    const HeadMove move = Git::merge("side", true, here).move;
    // The second column is empty, so the version in the index already contains the first line from
    // "side". Otherwise "new" would be listed as changed once more.
    EXPECT_EQ(repo.changes(), "R  old -> new");
    EXPECT_TRUE(repo.read("new").startsWith("theirs"));
    Git::undo(move, here);
    EXPECT_EQ(repo.state(), state);

    // The same by hand: the rename goes into a stash, the merge runs on a clean tree, and applying
    // the stash has to find the same result.
    const auto stash = Git::stash("", false, here);
    Git::merge("side", false, here);
    Git::applyStash(stash.value(), true, here);
    EXPECT_EQ(repo.changes(), "R  old -> new");
    EXPECT_TRUE(repo.read("new").startsWith("theirs"));
}

TEST_F(HeadMoves, NameTheChangesThatClashWithNewOnes) {
    repo.write("other", "1\n");
    const QString first = repo.commit("first", "file", "1\n");
    const QString second = repo.commit("second", "other", "2\n");
    repo.write("file", "thrown away\n");
    const HeadMove move = Git::reset(first, ResetMode::hard, here);
    // Now the file has an edit that is younger than the reset, in the same line as the one thrown
    // away. The undo goes through, leaves the newer one on the disk, and offers the older in a
    // stash.
    repo.write("file", "newer\n");
    const Git::LeftEdits left = Git::undo(move, here);
    EXPECT_EQ(repo.head(), second);
    EXPECT_EQ(repo.read("file"), "newer\n");
    EXPECT_EQ(left.stash.value().shortMessage(), "Earlier local changes");
    EXPECT_EQ(repo.git({"show", "stash@{0}:file"}), "thrown away");
}

// They clash with both: with the earlier changes of their file, and with the commit that the branch goes back to.
TEST_F(HeadMoves, NameTheChangesThatAreInConflict) {
    const QByteArray lines = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    repo.commit("base", "file", lines);
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("side", "file", QByteArray(lines).replace("1", "one"));
    repo.git({"switch", "--quiet", "main"});
    repo.commit("last", "last", "1\n");
    repo.write("file", QByteArray(lines).replace("9", "earlier"));
    const HeadMove move = Git::merge("side", true, here).move;
    repo.write("file", repo.read("file").replace("one", "newer"));
    const Git::LeftEdits left = Git::undo(move, here);
    EXPECT_EQ(left.unmerged, QStringList("file"));
    EXPECT_TRUE(repo.git({"show", left.stash.value().hash + ":file"}).startsWith("newer"));
}

// In a file that the step has changed, and in one with a change that was thrown away or came along.
TEST_F(HeadMoves, AreUndoneWhileSomebodyWritesOn) {
    const QByteArray lines = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    for (const char* name : {"theirs", "mine", "same"}) repo.write(name, lines);
    repo.commit("base");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.write("same", QByteArray(lines).replace("1", "fixed"));
    const QString side = repo.commit("side", "theirs", QByteArray(lines).replace("1", "one"));
    repo.git({"switch", "--quiet", "main"});
    repo.commit("last", "last", "1\n");
    const QString last = repo.head();
    // The flag tells whether the step is run over local changes. For the picked commit and the
    // keeping reset it is false, so "mine" is written on from its committed state.
    const std::tuple<const char*, bool, std::function<HeadMove()>> steps[] = {
        {"merge", true, [&] { return Git::merge("side", true, here).move; }},
        {"rebase", true, [&] { return Git::rebase("side", true, here); }},
        {"hard reset", true, [&] { return Git::reset("side", ResetMode::hard, here); }},
        {"cherry-pick", false, [&] { return Git::cherryPick({side}, here); }},
        {"reset", false, [&] { return Git::reset("side", ResetMode::keep, here); }},
    };
    for (const auto& [name, takesEdits, step] : steps) {
        SCOPED_TRACE(name);
        if (takesEdits) {
            repo.write("mine", QByteArray(lines).replace("1", "edited").replace("5", "five"));
            repo.write("same", QByteArray(lines).replace("1", "fixed"));       // which "side" has as well
        }
        const HeadMove move = step();
        for (const char* file : {"theirs", "mine"}) repo.write(file, repo.read(file).replace("9", "since"));
        // Where the step has brought the local changes along, one of them is edited further. The
        // undo must then keep FIVE and not put the saved "five" over it.
        if (move.broughtChanges) repo.write("mine", repo.read("mine").replace("five", "FIVE"));
        EXPECT_EQ(Git::undo(move, here), Git::LeftEdits());
        EXPECT_EQ(repo.head(), last);
        EXPECT_EQ(repo.read("theirs"), QByteArray(lines).replace("9", "since"));
        const char* const five = move.broughtChanges ? "FIVE" : takesEdits ? "five" : "5";
        const QByteArray mine = QByteArray(lines).replace("1", takesEdits ? "edited" : "1").replace("5", five);
        EXPECT_EQ(repo.read("mine"), QByteArray(mine).replace("9", "since"));
        EXPECT_EQ(repo.read("same"), QByteArray(lines).replace("1", takesEdits ? "fixed" : "1"));
        EXPECT_EQ(repo.git({"stash", "list"}), "");
        repo.git({"reset", "--quiet", "--hard"});
    }
}

// All comes back with what fits, and the rest is listed.
TEST_F(HeadMoves, BringBackFileByFile) {
    for (const char* name : {"a", "b", "c"}) repo.write(name, "1\n");
    repo.commit("first");
    const QString second = repo.commit("second", "other", "1\n");
    for (const char* name : {"a", "b", "c"}) repo.write(name, "thrown away\n");
    const HeadMove move = Git::reset("HEAD^", ResetMode::hard, here);
    repo.write("b", "newer\n");
    repo.write("other", "in the way\n");
    // An unknown file in the way of a commit stops the whole undo, before anything is written: "b"
    // is still listed as the one change. A clash with a saved edit, as in "b" further down, does
    // not stop it.
    EXPECT_TRUE(Git::areUnknownFilesInTheWay(refusalToUndo(move)));
    EXPECT_EQ(repo.changes(), " M b\n?? other");
    repo.remove("other");
    const Git::LeftEdits left = Git::undo(move, here);
    EXPECT_EQ(repo.read("a") + repo.read("b") + repo.read("c"), "thrown away\nnewer\nthrown away\n");
    EXPECT_EQ(left.files.size(), 1);
    EXPECT_EQ(repo.git({"stash", "list", "--format=%gs"}), "On main: Earlier local changes");
    repo.write("b", "1\n");
    // With "b" as the commit has it, the rest fits as well. Nothing is returned because nothing
    // remains, and the stash is gone from the list.
    EXPECT_EQ(Git::bringBackWhatFits(left.stash.value(), here), std::nullopt);
    EXPECT_EQ(repo.read("b"), "thrown away\n");
    EXPECT_EQ(repo.git({"stash", "list"}), "");
    EXPECT_EQ(repo.head(), second);
}

// As "npm install" in a hook does with its own file.
TEST_F(HeadMoves, TellWhatAHookHasKeptAway) {
    for (const char* name : {"mine", "lock"}) repo.write(name, "1\n");
    repo.commit("first");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "theirs", "1\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "ours", "1\n");
    repo.write(".git/hooks/post-merge", "#!/bin/sh\necho made >lock\n");
    // Git passes over a hook that is not executable.
    chmod(qPrintable(repo.path(".git/hooks/post-merge")), 0755);
    for (const char* name : {"mine", "lock"}) repo.write(name, "edited\n");
    // Just "mine" is staged, so that the test can tell whether the index is restored along with
    // the files.
    repo.git({"add", "mine"});
    const QString before = repo.state();
    for (const bool isWanted : {true, false}) {
        const HeadMove move = Git::merge("side", true, here).move;
        EXPECT_EQ(move.left.stash.value().shortMessage(), "autostash");
        // The hook has changed "lock", which is also edited locally, and Git does not bring back a
        // part of what it has put aside. So "mine" is missing too, though nothing is in its way.
        EXPECT_EQ(move.left.files.size(), 2);
        EXPECT_EQ(repo.git({"diff", "--cached"}), "");       // what is not there is not staged either
        if (isWanted) {
            EXPECT_TRUE(Git::bringBackWhatFits(*move.left.stash, here));
            EXPECT_EQ(repo.read("mine"), "edited\n");
            EXPECT_EQ(repo.git({"diff", "--cached", "--name-only"}), "mine");
            EXPECT_EQ(repo.git({"stash", "show", "--name-only"}), "lock");
            // In this round the user has taken what fits and thrown away the rest, so the undo has
            // to manage without the stash. In the other round the stash is still there, and the
            // undo has to remove it once its contents are back.
            repo.git({"stash", "clear"});
        }
        repo.write("lock", "1\n");
        EXPECT_EQ(Git::undo(move, here), Git::LeftEdits());
        EXPECT_EQ(repo.state(), before);
        EXPECT_EQ(repo.git({"stash", "list"}), "");
    }
}

TEST_F(HeadMoves, AreUndoneThoughAFileWasSavedUnchanged) {
    const QString first = repo.commit("first", "file", "1\n");
    const QString second = repo.commit("second", "file", "2\n");
    const HeadMove move = Git::reset(first, ResetMode::keep, here);
    // The contents are the same and just the time differs, as after saving without an edit. Going
    // by the time alone, the file would count as changed and the undo would refuse.
    std::filesystem::last_write_time(qPrintable(repo.path("file")), {});
    Git::undo(move, here);
    EXPECT_EQ(repo.head(), second);
}

TEST_F(HeadMoves, NeedACommit) {
    EXPECT_EQ(refusal([&] { Git::reset("HEAD", ResetMode::mixed, here); }), "There is no commit yet.");
}

TEST_F(HeadMoves, MergesTellHowTheyWent) {
    repo.commit("base", "file", "1\n");
    repo.git({"switch", "--quiet", "-c", "topic"});
    const QString topic = repo.commit("topic", "topic", "1\n");
    repo.git({"switch", "--quiet", "main"});

    const Git::Merged forward = Git::merge("refs/heads/topic", false, here);
    EXPECT_EQ(forward.outcome, Git::MergeOutcome::fastForward);
    // "topic" is named by its hash here and already contained in "main" after the fast-forward.
    EXPECT_EQ(Git::merge(topic, false, here).outcome, Git::MergeOutcome::upToDate);
    Git::undo(forward.move, here);

    repo.commit("main", "main", "1\n");
    repo.write("main", "local\n");
    const QString main = repo.head();
    // An editor that fails at once. If the merge asked for a message, it would fail with it.
    repo.git({"config", "core.editor", "false"});
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        const Git::Merged merged = Git::merge("refs/heads/topic", true, location);
        EXPECT_EQ(merged.outcome, Git::MergeOutcome::merged);
        EXPECT_EQ(repo.git({"log", "-1", "--format=%s"}), "Merge branch 'topic'");
        Git::undo(merged.move, location);
        EXPECT_EQ(repo.head(), main);
        EXPECT_EQ(repo.changes(), " M main");
    }
    // The tag is at an ancestor of "main", so merging it would find nothing to do. The outcome
    // "merged" thus shows that the full name was passed on to Git.
    repo.git({"tag", "topic", "main~1"});          // the short name means the tag now
    repo.git({"config", "merge.ff", "only"});      // of merges that nobody has asked for
    EXPECT_EQ(Git::merge("refs/heads/topic", true, here).outcome, Git::MergeOutcome::merged);
    EXPECT_TRUE(repo.has("topic"));
    repo.git({"stash", "--quiet"});
    repo.git({"switch", "--quiet", "-c", "older", "main~1"});
    // The tip is a merge commit, but none was made by this step. The outcome therefore can't be
    // read from the number of parents that the new HEAD has.
    EXPECT_EQ(Git::merge("main", false, here).outcome, Git::MergeOutcome::fastForward);        // to a merge commit
}

TEST_F(HeadMoves, ReplayCommitsAndTakeThatBack) {
    repo.commit("base", "base", "1\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    const QString a = repo.commit("a", "a", "1\n"), b = repo.commit("b", "b", "1\n"), c = repo.commit("c", "c", "1\n");
    repo.git({"switch", "--quiet", "main"});
    const QString d = repo.commit("d", "d", "1\n"), e = repo.commit("e", "e", "1\n");
    // Neither a message nor the list of steps of an interactive rebase may be left to the user's
    // editors, which fail here.
    repo.git({"config", "core.editor", "false"});
    repo.git({"config", "sequence.editor", "false"});

    // Each operation with the subjects that it should leave, newest first. Reverting e and then d
    // puts the revert of d on top. The parameter hides the fixture's "repo", and is the location
    // to work on.
    const std::pair<std::function<HeadMove(const Location&)>, QString> operations[] = {
        {[&](const Location& repo) { return Git::cherryPick({a, b, c}, repo); }, "c b a e d base"},
        {[&](const Location& repo) { return Git::revert({e, d}, repo); }, "Revert \"d\" Revert \"e\" e d base"},
        {[&](const Location& repo) { return Git::rebase("side", true, repo); }, "e d c b a base"},
        {[&](const Location& repo) { return Git::dropCommit(d, true, repo); }, "e base"},
        {[&](const Location& repo) { return Git::dropCommit(e, true, repo); }, "d base"},
    };
    repo.write("base", "local\n");
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        for (const auto& [run, expected] : operations) {
            const HeadMove move = run(location);
            EXPECT_EQ(subjects(), expected);
            EXPECT_EQ(repo.changes(), " M base");
            Git::undo(move, location);
            EXPECT_EQ(repo.head(), e);
            EXPECT_EQ(repo.changes(), " M base");
        }
    }
    const QString blocked = refusal([&] { Git::dropCommit(d, false, here); });
    EXPECT_TRUE(Git::isBlockedByLocalChanges(blocked)) << qPrintable(blocked);
    EXPECT_EQ(repo.head(), e);

    repo.git({"switch", "--quiet", "--detach"});
    // Without a branch there is none to name, and the step works all the same.
    EXPECT_EQ(Git::revert({e}, here).branch, std::nullopt);
}

TEST_F(HeadMoves, TakeBackTheBranchesThatARebaseHasTakenAlong) {
    repo.commit("base", "base", "1\n");
    repo.git({"branch", "onto"});
    const QString first = repo.commit("first", "a", "1\n");
    repo.git({"branch", "first"});
    repo.git({"branch", "moved"});
    const QString second = repo.commit("second", "b", "1\n");
    repo.git({"switch", "--quiet", "onto"});
    const QString onto = repo.commit("onto", "c", "1\n");
    repo.git({"switch", "--quiet", "main"});
    // With this setting Git moves the other branches that point to replayed commits, here "first"
    // and "moved", along with the current one.
    repo.git({"config", "rebase.updateRefs", "true"});
    const HeadMove move = Git::rebase("onto", false, here);
    EXPECT_EQ(repo.git({"rev-parse", "first"}), repo.git({"rev-parse", "main~"}));
    // Somebody has moved this branch on since the rebase. The undo takes back "first", which is
    // where the rebase put it, and leaves "moved" at its new place.
    repo.git({"branch", "--quiet", "--force", "moved", "onto"});       // since then
    Git::undo(move, here);
    EXPECT_EQ(repo.head(), second);
    EXPECT_EQ(repo.git({"rev-parse", "first"}), first);
    EXPECT_EQ(repo.git({"rev-parse", "moved"}), onto);
}

TEST_F(HeadMoves, PickOnlyWhatIsMissingInTheOrderOfDescent) {
    const QString base = repo.commit("base", "a", "1\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    const QString one = repo.commit("one", "b", "1\n"), two = repo.commit("two", "c", "1\n"),
                  three = repo.commit("three", "d", "1\n");
    repo.git({"switch", "--quiet", "-c", "other", one});
    const QString four = repo.commit("four", "e", "1\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("own", "f", "1\n");
    repo.git({"cherry-pick", two});
    const QString again = repo.head();
    // "base" is already in the history, and "two" is there as a copy with another hash and the
    // same change. The other two come out with the ancestor first, though "three" was named in
    // between.
    EXPECT_EQ(Git::commitsToPick({one, base, three, two}, here), (QStringList{one, three}));
    const QStringList ofBoth = Git::commitsToPick({three, four, one}, here);
    // Just the first place is fixed: "three" and "four" both descend from "one", and neither from
    // the other.
    EXPECT_EQ(ofBoth.first(), one);
    EXPECT_EQ(ofBoth.size(), 3);
    EXPECT_EQ(Git::commitsToPick({two}, here), QStringList());
    // For reverting it is the other way round: newest first, and only what the branch contains.
    // "three" is not in it and falls out.
    EXPECT_EQ(Git::commitsToRevert({again, three, base}, here), (QStringList{again, base}));
}

// Not that HEAD has moved.
TEST_F(HeadMoves, TellOfAHostThatIsAwayWhenTheyAreUndone) {
    const QString one = repo.commit("one", "file", "1\n"), two = repo.commit("two", "file", "2\n");
    const test::Host host;
    const Location there = host.location(repo.path());
    const HeadMove move = Git::reset(one, ResetMode::hard, there);
    // The copy of the commits is still being made, over a connection of its own.
    const auto answers = [&] {
        SSHConnection::connection(host.target()).clearFailure();
        return quietly([&] { return SSHSession::run("true", host.target()).status == 0; });
    };
    host.refuseLogins();
    // The connections are cut anew in each round, since work in the background may still hold or
    // open one. The wait ends when a simple command no longer gets through.
    ASSERT_TRUE(test::waitFor([&] { return host.cutConnections(), !answers(); }));
    // An unanswered question has to be an error. Returned as "no branch", it would read as a
    // detached HEAD, and the undo would then claim that HEAD has moved.
    EXPECT_FALSE(refusal([&] { Git::currentBranch(there); }).isEmpty()) << "nor is it detached";
    const QString problem = refusal([&] { Git::undo(move, there); });
    EXPECT_FALSE(problem.isEmpty());
    EXPECT_FALSE(problem.contains("HEAD has moved")) << qPrintable(problem);
    host.acceptLogins();
    ASSERT_TRUE(test::waitFor(answers));
    // The failed attempt has used nothing up: the same move can be undone once the host answers
    // again.
    Git::undo(move, there);
    EXPECT_EQ(repo.head(), two);
}

TEST_F(HeadMoves, AreNoFailureWhereTheLineBreaksRightBehindThem) {
    const test::Host host;
    const test::Folder tools;
    // Stands in front of the real Git and calls it by its full path, so as not to call itself.
    // After a revert it leaves "moved", and the next call of Git then creates "asked" and hangs.
    // The revert is thus finished for certain when the line breaks, while the program is still
    // waiting.
    files::createFile(tools.path("git"), R"sh(#!/bin/sh
[ -e ~/moved ] && { touch ~/asked; exec sleep 60; }
/usr/bin/git "$@"; status=$?
case " $* " in *" revert "*) touch ~/moved;; esac
exit $status
)sh",
                      0755);
    // The login shell on the host reads this file, and finds the script before the real Git.
    files::writeAtomic(host.home() + "/.profile", "export PATH=" + tools.path().toUtf8() + ":$PATH\n");
    repo.commit("one", "file", "1\n");
    const QString two = repo.commit("two", "file", "2\n");
    std::thread cut([&] {
        while (!files::exists(host.home() + "/asked")) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        host.cutConnections();
    });
    int code = 0;
    const StopScope work(nullptr);
    try {
        Git::moveHead({"revert", "--no-edit", two}, host.location(repo.path()));
    } catch (const Error& error) {
        code = error.code;
    }
    // The thread uses the host, so it has to end before the host is destroyed.
    cut.join();
    // The commit exists, as the file shows below, but the answer was lost. The error has to leave
    // open whether the step was done, for a plain failure would invite the user to revert once
    // more.
    EXPECT_EQ(code, SSHError::mayBeDone);
    EXPECT_EQ(repo.read("file"), "1\n");
}

TEST_F(HeadMoves, TellWhyACommitCannotBeDropped) {
    const QString root = repo.commit("root", "file", "1\n"), plain = repo.commit("plain", "file", "2\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    const QString side = repo.commit("side", "side", "1\n");
    repo.git({"switch", "--quiet", "main"});
    // A commit with a known parent that no branch contains, made without touching the working
    // tree.
    const QString elsewhere = repo.git({"commit-tree", "-p", root, "-m", "elsewhere", "HEAD^{tree}"});
    repo.git({"merge", "--quiet", "--no-ff", "side"});
    const QString merge = repo.head(), last = repo.commit("last", "file", "3\n");

    const std::pair<QString, QString> cases[] = {
        {merge, "Merge commits can't be dropped"},
        {root, "The first commit can't be dropped"},
        {elsewhere, "Only commits of the current branch can be dropped"},
        {plain, "A merge came after it · it can't be dropped here"},
        {last, ""},
    };
    // "plain" lies before the merge and "last" behind it. Replaying what follows "plain" would
    // include the merge, while nothing follows "last", so there the problem is empty.
    for (const auto& [hash, problem] : cases) EXPECT_EQ(Git::dropProblem(*Git::commit(hash, here), here).value_or(""), problem);
    // A hash that does not exist is no reason to put before the user but a failure of the question
    // itself, so it is thrown.
    EXPECT_THROW(Git::dropProblem({.hash = QString(40, '1'), .parents = {root}}, here), Git::Failure);
}

}  // namespace
}  // namespace qorv
