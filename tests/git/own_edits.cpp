// The user's own edits across a step that must not see them.

#include "git/stashes/OwnEdits.h"

#include "git/Git.h"
#include "git/rewriting/HeadMove.h"
#include "git/rewriting/Merging.h"
#include "git/rewriting/Replaying.h"
#include "git/stashes/Stash.h"
#include "git/status/RepoOperation.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <sys/stat.h>

namespace qorv {
namespace {

// Checks that Git::carryChanges puts uncommitted edits aside, runs a step on a clean folder and
// brings the edits back. The fixture commits seven equal files, edit() brings them into many
// different states at once, and state() gives a text to compare before and after. The tests vary
// the step: it succeeds, throws, changes the same lines or others, or must not run at all because
// the edits can't be put aside. The last test takes stash, reset, merge and rebase instead, with a
// file that Git is told to take for unchanged.
class OwnEdits : public testing::Test {
   protected:
    OwnEdits() {
        for (const char* name : {"edited", "staged", "both", "gone", "settings", "place", "tool"}) repo.write(name, lines);
        repo.commit("base");
    }
    // The order counts: "both" is written again after it was added, so the index has "nine" and
    // the disk "NINE".
    void edit() const {
        repo.write("edited", QByteArray(lines).replace("9\n", "nine\r\n"));           // which Git stores as a plain line feed
        repo.write("staged", QByteArray(lines).replace("9", "nine"));
        repo.write("both", QByteArray(lines).replace("9", "nine"));
        repo.write("added", "mine\n");
        repo.git({"add", "staged", "both", "added"});
        repo.write("both", QByteArray(lines).replace("9", "NINE"));
        repo.write("announced", "an hour of work\n");
        // The index then knows the path but no contents, which is neither staged nor untracked.
        repo.git({"add", "--intent-to-add", "announced"});
        repo.remove("gone");
        // The file must go first, as a folder of the same name takes its place.
        repo.remove("place");
        repo.write("place/in", "mine\n");
        repo.git({"add", "--all", "place"});
        chmod(qPrintable(repo.path("tool")), 0755);
        // From here on Git doesn't report edits of "settings", so the tests have to read the file
        // itself.
        repo.git({"update-index", "--assume-unchanged", "settings"});
        repo.write("settings", QByteArray(lines).replace("9", "mine"));
    }
    // With -v, ls-files marks files taken for unchanged by a small letter, so a lost mark shows up
    // as well.
    QString state() const { return repo.state() + repo.git({"ls-files", "-v"}); }

    // Nine lines keep an edit of the first and one of the last far enough apart to be merged
    // without a conflict.
    const QByteArray lines = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    const test::SoundRepository repo;
    // Must stay below `repo`, which is initialized first.
    const Location here = repo.location();
};

TEST_F(OwnEdits, ComeBackAsTheyWere) {
    const test::Host host;
    repo.git({"config", "core.autocrlf", "input"});
    edit();
    const QString before = state();
    // Both locations lead to the same folder. The edits are made once and carried four times, so
    // each round also relies on what the one before has restored.
    for (const Location& location : {here, host.location(repo.path())}) {
        for (const bool isRefused : {false, true}) {
            const Git::Carried carried = Git::carryChanges("Aside", [&] {
                // While the step runs, even the file taken for unchanged has its committed
                // contents, and one stash holds the edits.
                EXPECT_EQ(repo.changes(), "");
                EXPECT_EQ(repo.read("settings"), lines);
                EXPECT_EQ(repo.git({"stash", "list", "--format=%gs"}), "On main: Qorvel: Aside");
                if (isRefused) throw Error{"No."};
            }, location);
            // An error of the step comes back as a value and doesn't leave carryChanges, so that
            // the edits can return first.
            EXPECT_EQ(carried.refusal.has_value(), isRefused);
            // The text is read only if the check fails, and then there is a clash to read it from.
            EXPECT_FALSE(carried.clash) << qPrintable(carried.clash->text);
            EXPECT_EQ(state(), before);
            EXPECT_EQ(repo.git({"stash", "list"}), "");
        }
    }
}

// As in a folder of another user.
TEST_F(OwnEdits, LeaveNoStashWhenAFileCannotBeReplaced) {
    edit();
    const QString before = state();
    const auto mark = [&](const char* how) {
        return system(qPrintable("chattr " + QString(how) + " '" + repo.path("edited") + "' 2>/dev/null"));
    };
    // Setting the mark takes rights and a file system that knows it. Without them there is nothing
    // to test.
    if (mark("+i") != 0) GTEST_SKIP();
    // The step reports a failure if it is run: when the edits can't be put aside, it must not
    // start.
    const QString said = refusal([&] { Git::carryChanges("Aside", [] { ADD_FAILURE(); }, here); });
    // Nobody can delete a file with this mark, so it has to go before the repository does.
    mark("-i");
    EXPECT_TRUE(said.contains("edited")) << qPrintable(said);
    EXPECT_EQ(state(), before);
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

TEST_F(OwnEdits, AreJoinedWithWhatTheStepBrings) {
    edit();
    // The step reads the files while the edits are aside, so it changes the committed text and not
    // the user's.
    const auto theirs = [&](const char* line, const char* with) {
        return Git::carryChanges("Aside", [&] {
            for (const char* name : {"edited", "staged", "settings"}) repo.write(name, repo.read(name).replace(line, with));
            repo.commit("theirs");
        }, here);
    };
    EXPECT_FALSE(theirs("1", "one").clash);
    EXPECT_EQ(repo.read("settings"), QByteArray(lines).replace("1", "one").replace("9", "mine"));
    EXPECT_EQ(repo.read("staged"), QByteArray(lines).replace("1", "one").replace("9", "nine"));
    // Only what isn't staged: "staged" was joined in the index too, "settings" is still taken for
    // unchanged, and the filter drops the deleted "gone".
    EXPECT_EQ(repo.git({"diff", "--name-only", "--diff-filter=M"}), "both\nedited\ntool");
    // repo.git() gives the output without its last newline, hence trimmed().
    EXPECT_EQ(repo.git({"show", ":both"}).toUtf8(), QByteArray(lines).replace("9", "nine").trimmed());
    EXPECT_EQ(repo.git({"show", ":staged"}).toUtf8(), QByteArray(lines).replace("1", "one").replace("9", "nine").trimmed());
    EXPECT_EQ(repo.git({"stash", "list"}), "");

    // Now both sides have changed the ninth line. "both" has no conflict, as the step leaves it
    // alone.
    EXPECT_TRUE(theirs("9", "theirs").clash);
    EXPECT_EQ(Git::unmergedFiles(here), QStringList({"edited", "settings", "staged"}));
    // After a clash the stash stays, and has the user's own version, even of "settings".
    EXPECT_EQ(repo.git({"show", "stash@{0}:settings"}).section('\n', -1), "mine");
    EXPECT_EQ(repo.read("announced"), "an hour of work\n");
}

TEST_F(OwnEdits, FollowARenamedFile) {
    repo.git({"mv", "edited", "renamed"});
    repo.git({"switch", "--quiet", "-c", "side"});
    // The step changes the file under its old name; the line must arrive in "renamed", and the
    // rename stay staged.
    const auto theirs = [&] { repo.commit("theirs", "edited", QByteArray(lines).replace("1", "one")); };
    EXPECT_FALSE(Git::carryChanges("Aside", theirs, here).clash);
    EXPECT_EQ(repo.changes(), "R  edited -> renamed");
    EXPECT_EQ(repo.read("renamed"), QByteArray(lines).replace("1", "one"));
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

// As of files whose contents lie on a server that is away.
TEST_F(OwnEdits, StayWhereGitCannotWriteAFile) {
    repo.write(".gitattributes", "edited filter=away\n");
    repo.commit("filter");
    repo.git({"config", "filter.away.required", "true"});
    repo.git({"config", "filter.away.clean", "cat"});
    // Reading "edited" into Git works, as `cat` passes it on, but writing it out fails, and
    // `required` makes that an error. So its committed version can't be put back on disk.
    repo.git({"config", "filter.away.smudge", "false"});
    edit();
    const QString before = state();
    EXPECT_NE(refusal([&] { Git::carryChanges("Aside", [] { ADD_FAILURE(); }, here); }), "");
    EXPECT_EQ(state(), before);
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

// People have their own settings in such files. Git writes over them without a word.
TEST_F(OwnEdits, OfFilesTakenForUnchangedSurviveAll) {
    // "side" changes "settings" and "main" another file, so the branches part, and each move to
    // "side" has a reason to write "settings".
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "settings", "theirs\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "ours", "1\n");
    const std::pair<const char*, std::function<void()>> steps[] = {
        {"stash", [&] { Git::applyStash(Git::stash("x", true, here).value(), true, here); }},
        {"reset", [&] { Git::undo(Git::reset("side", ResetMode::hard, here), here); }},
        {"merge", [&] { Git::undo(Git::merge("side", true, here).move, here); }},
        {"rebase", [&] { Git::undo(Git::rebase("side", true, here), here); }},
    };
    // Each round sets the mark and the edits anew, and each step must end where it began, at
    // "ours".
    for (const auto& [name, step] : steps) {
        SCOPED_TRACE(name);
        repo.git({"update-index", "--assume-unchanged", "settings"});
        repo.write("settings", "mine, written down nowhere else\n");
        repo.write("edited", "2\n");
        repo.write("staged", "2\n");
        repo.git({"add", "staged"});
        repo.write("staged", "3\n");
        EXPECT_NO_THROW(step());
        EXPECT_EQ(repo.read("settings"), "mine, written down nowhere else\n");
        // "settings" isn't listed, as Git still takes it for unchanged.
        EXPECT_EQ(repo.changes(), " M edited\nMM staged");
        EXPECT_EQ(repo.git({"show", ":staged"}).toUtf8(), "2");
        EXPECT_EQ(repo.git({"log", "-1", "--format=%s"}), "ours");
        EXPECT_EQ(repo.git({"stash", "list"}), "");
    }
    // The index comes first: checkout takes the files from there, and would bring back the staged
    // "2".
    repo.git({"reset", "--quiet", "--", "staged"});
    repo.git({"checkout", "--quiet", "--", "staged", "edited"});
    // This merge and the reset below aren't undone, so HEAD has "theirs" for "settings" while the
    // disk must keep the user's text.
    Git::merge("side", false, here);
    EXPECT_EQ(repo.read("settings"), "mine, written down nowhere else\n");
    Git::reset("side", ResetMode::hard, here);
    EXPECT_EQ(repo.read("settings"), "mine, written down nowhere else\n");
}

}  // namespace
}  // namespace qorv
