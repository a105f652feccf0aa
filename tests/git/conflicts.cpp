// Operations that have stopped, and settling what stopped them.

#include "git/conflicts/Conflicts.h"

#include "git/Git.h"
#include "git/committing/Continuing.h"
#include "git/rewriting/Replaying.h"
#include "git/status/RepoOperation.h"
#include "platform/tasks/quietly.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

namespace qorv {
namespace {

// Gives each test a repository of its own, since googletest builds the fixture anew for every
// test. Members are initialised in the order of their declaration, so repo has to stay before
// here, and here before gitDirectory. The tests bring about a stop with real Git commands, call
// the functions of Git and WorkingTree on it, and then look at what has become of the index, the
// files, the history and the stash.
class Conflicts : public testing::Test {
   protected:
    const test::SoundRepository repo;
    const Location here = repo.location(), gitDirectory = here.child(".git");
};

TEST_F(Conflicts, AreSettledByTakingASide) {
    // The leading dash could be read as an option and the brackets as a pattern, so the name has
    // to reach Git as a literal path.
    const QString odd = "-a [b].txt";
    repo.write("a b.txt", "untouched\n");
    repo.write("deleted here", "base\n");
    repo.write("deleted there", "base\n");
    repo.commit("files", odd, "base\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.write(odd, "theirs\n");
    repo.write("deleted here", "theirs\n");
    repo.remove("deleted there");
    repo.commit("theirs");
    repo.git({"switch", "--quiet", "main"});
    repo.write(odd, "ours\n");
    repo.write("deleted there", "ours\n");
    repo.remove("deleted here");
    repo.commit("ours");

    const test::Host host;
    // The same repository is settled first directly and then through the host. Each round ends
    // with an abort that leaves no changes, so that the next merge stops at the same conflicts.
    for (const Location& location : {here, host.location(repo.path())}) {
        EXPECT_EQ(repo.status({"merge", "side"}), 1);
        EXPECT_TRUE(Git::hasConflictMarkers(repo.read(odd)));
        Git::takeSide(ConflictSide::theirs, {odd}, location);
        EXPECT_EQ(repo.read(odd), "theirs\n");
        Git::takeSide(ConflictSide::theirs, {"deleted there"}, location);
        Git::takeSide(ConflictSide::theirs, {"deleted here"}, location);
        // Theirs changed the first file, kept the second, which HEAD lacks, and deleted the third.
        // Compared with HEAD they are therefore staged as modified, added and deleted.
        EXPECT_EQ(repo.changes(), "M  \"-a [b].txt\"\nA  \"deleted here\"\nD  \"deleted there\"");

        // Taking a side overwrites the file, so it has to be refused once the path is settled in
        // the index, or this edit would be lost.
        repo.write(odd, "edited since\n");
        EXPECT_EQ(refusal([&] { Git::takeSide(ConflictSide::ours, {odd}, location); }), "“-a [b].txt” is no longer in conflict.");
        EXPECT_EQ(repo.read(odd), "edited since\n");
        // Makes the file equal to what is staged again, so that the abort finds no later edit to
        // keep.
        repo.write(odd, "theirs\n");
        Git::abortOperation(RepoOperation::merge, location);
        EXPECT_EQ(repo.changes(), "");
    }

    EXPECT_EQ(repo.status({"merge", "side"}), 1);
    // An edit outside the conflicts, which has to stay unstaged while the other paths are settled.
    repo.write("a b.txt", "changed\n");
    repo.write(odd, "both\n");
    Git::takeSide(ConflictSide::ours, {"deleted here"}, here);
    Git::markResolved({odd, "deleted there"}, here);
    // Both files with a deletion end as HEAD has them and are not listed. Of the settled paths,
    // only the text written by hand differs.
    EXPECT_EQ(repo.changes(), "M  \"-a [b].txt\"\n M \"a b.txt\"");
    Git::continueOperation(RepoOperation::merge, here);
    EXPECT_EQ(Git::currentOperation(gitDirectory), std::nullopt);
}

// Git's own versions of such a file have markers on both sides.
TEST_F(Conflicts, OfAFileThatBothHaveRenamed) {
    const QByteArray text = "first line\nsecond line\n3\nfourth line\nfifth line\n";
    const QString base = repo.commit("base", "file", text);
    // main comes last, so that it is checked out for the merge and is ours. Each branch renames
    // the file to its own name and also puts that name on the third line, so that both the names
    // and the texts clash.
    for (const char* side : {"side", "main"}) {
        repo.git({"switch", "--quiet", "-C", side, base});
        repo.git({"mv", "file", side});
        repo.write(side, QByteArray(text).replace("3", side));
        repo.commit(side);
    }
    EXPECT_EQ(repo.status({"merge", "side"}), 1);
    // The markers need not have the default length of seven here, so the length is asked of
    // conflict().
    EXPECT_TRUE(Git::hasConflictMarkers(repo.read("side"), Git::conflict("side", here).texts.markerLength));
    Git::takeSide(ConflictSide::theirs, {"side"}, here);
    Git::takeSide(ConflictSide::ours, {"main"}, here);
    EXPECT_EQ(repo.read("side"), QByteArray(text).replace("3", "side"));
    EXPECT_EQ(repo.read("main"), QByteArray(text).replace("3", "main"));
    // HEAD already has main with this very text and has lost the old name, so only the file taken
    // from the other side is a change.
    EXPECT_EQ(repo.git({"diff", "--name-only", "HEAD"}), "side");
}

TEST_F(Conflicts, LeaveMarkersThatAreFound) {
    // An opening or closing marker counts if it begins a line, has exactly seven signs and is
    // followed by a space or a line ending, with or without a carriage return. Equals signs alone
    // do not count. Neither does a closing marker that ends the text without a line feed.
    const std::pair<QByteArray, bool> cases[] = {
        {"<<<<<<< HEAD\n", true}, {"a\n>>>>>>>\r\n", true}, {"a\n<<<<<<<\nb", true}, {"x<<<<<<< HEAD\n", false},
        {"=======\n", false},     {"a\n>>>>>>>", false},    {"<<<<<<<<\n", false},   {"", false},
    };
    for (const auto& [bytes, found] : cases) EXPECT_EQ(Git::hasConflictMarkers(bytes), found) << bytes.constData();
}

TEST_F(Conflicts, StopOperationsThatGoOnOrBack) {
    const test::Host host;
    const Location there = host.location(repo.path());
    const QString base = repo.commit("base", "file", "1\n");
    const QString two = repo.commit("two", "file", "2\n"), three = repo.commit("three", "other", "3\n");
    repo.git({"switch", "--quiet", "-c", "side", base});
    const QString side = repo.commit("side", "file", "side\n");
    // An editor that fails makes Git fail wherever it opens one, so skipping and going on have to
    // do without.
    repo.git({"config", "core.editor", "false"});

    // The commit two changes the line that side has changed as well, and stops. The commit three
    // touches another file and goes through once two is skipped.
    EXPECT_TRUE(refusal([&] { Git::cherryPick({two, three}, there); }).contains("CONFLICT"));
    EXPECT_EQ(Git::currentOperation(there.child(".git")), RepoOperation::cherryPick);
    Git::skip(RepoOperation::cherryPick, there);
    EXPECT_EQ(repo.git({"log", "--format=%s", "-2"}), "three\nside");
    repo.git({"reset", "--quiet", "--hard", side});

    // The user has settled it in a terminal; the other commit is still to come.
    EXPECT_THROW(Git::cherryPick({two, three}, here), Git::Failure);
    repo.commit("by hand", "file", "both\n");
    // Committing by hand removes CHERRY_PICK_HEAD. That a cherry-pick is still underway can then
    // be told only by the list of remaining commits, which Git keeps in its sequencer directory.
    EXPECT_FALSE(repo.has(".git/CHERRY_PICK_HEAD"));
    EXPECT_EQ(Git::currentOperation(gitDirectory), RepoOperation::cherryPick);
    EXPECT_EQ(Git::currentOperation(there.child(".git")), RepoOperation::cherryPick);
    Git::continueOperation(RepoOperation::cherryPick, there);
    EXPECT_EQ(repo.git({"log", "--format=%s", "-3"}), "three\nby hand\nside");
    EXPECT_EQ(Git::currentOperation(gitDirectory), std::nullopt);

    // Undoing side means turning "side" back into "1", but the file says "both" by now, so the
    // revert stops with base still to come.
    EXPECT_THROW(Git::revert({side, base}, here), Git::Failure);
    repo.commit("by hand", "file", "both\n");
    EXPECT_EQ(Git::currentOperation(gitDirectory), RepoOperation::revert);
    Git::abortOperation(RepoOperation::revert, here);
}

// "#12 Fix the totals", as issue trackers want it.
TEST_F(Conflicts, KeepMessagesThatLookLikeComments) {
    repo.commit("base", "file", "1\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.write("file", "2\n");
    // The author is not the one who commits elsewhere in this test, so the log below also shows
    // whether authorship survives.
    repo.git({"commit", "--quiet", "--all", "--author=Grace <grace@example.org>", "--message=#12 Fix\n\n# Why\nIt was wrong."});
    repo.commit("#13", "other", "1\n");
    repo.git({"switch", "--quiet", "main"});
    const QString main = repo.commit("main", "file", "3\n");
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        for (const RepoOperation operation : {RepoOperation::cherryPick, RepoOperation::rebase}) {
            const bool isRebase = operation == RepoOperation::rebase;
            // Each round puts work back to its start. A rebase begins at side and moves its
            // commits onto main, while a cherry-pick begins at main and brings the same two over.
            // Both stop at the first commit and have to end in the same history.
            repo.git({"switch", "--quiet", "-C", "work", isRebase ? "side" : main});
            EXPECT_EQ(isRebase ? repo.status({"rebase", main}) : repo.status({"cherry-pick", "side~1", "side"}), 1);
            repo.write("file", "both\n");
            Git::markResolved({"file"}, location);
            Git::continueOperation(operation, location);
            EXPECT_EQ(repo.git({"log", "--format=%an: %B", main + ".."}),
                      "Ada Example: #13\n\nGrace: #12 Fix\n\n# Why\nIt was wrong.\n");
            EXPECT_EQ(Git::currentOperation(gitDirectory), std::nullopt);
        }
    }
    // The last lines resemble the list of conflicts that Git adds to a merge message, but they
    // were passed in by the user. mergeMessage has to drop Git's list and leave these.
    const QString message = "#14 Bring it in\n\nKnown Conflicts:\n\tnone";
    EXPECT_EQ(repo.status({"merge", "--message=" + message, "side"}), 1);
    EXPECT_EQ(Git::mergeMessage(gitDirectory), message);
}

// A rebase writes comments of its own between the messages that it joins.
TEST_F(Conflicts, KeepSuchMessagesWhereCommitsAreJoined) {
    // Writes nine lines of which the first, fifth and ninth vary; the fixed lines between them
    // keep changes in different places from clashing. With the whitespace cleanup, Git does not
    // remove lines that begin with a hash sign.
    const auto commit = [&](const QString& message, const QByteArray& one, const QByteArray& five, const QByteArray& nine) {
        repo.write("file", one + "\n2\n3\n4\n" + five + "\n6\n7\n8\n" + nine + "\n");
        repo.git({"commit", "--quiet", "--all", "--allow-empty", "--cleanup=whitespace", "--message=" + message});
    };
    repo.commit("base", "file", "1\n2\n3\n4\n5\n6\n7\n8\n9\n");
    const QString base = repo.head();
    commit("#12 Fix\n\n# Why\nIt was wrong.", "one", "5", "9");
    commit("other", "one", "five", "9");
    commit("fixup! #12 Fix", "one", "FIVE", "9");  // both meet in the middle
    commit("fixup! #12 Fix", "one", "FIVE", "nine");
    commit("squash! other\n\nMore", "one", "FIVE", "NINE");
    // The command true accepts the list as autosquash has sorted it: #12, its two fixups, other,
    // its squash. The first fixup then finds 5 where it expects five, and stops. Later other finds
    // FIVE where it expects 5, and stops again.
    repo.git({"config", "sequence.editor", "true"});
    EXPECT_EQ(repo.status({"rebase", "--interactive", "--autosquash", base}), 1);
    int stops = 0;
    // The bound ends the loop should the rebase never finish. Going on may fail because a later
    // commit conflicts, so the outcome is passed over and currentOperation decides whether there
    // is another round.
    for (; stops < 5 && Git::currentOperation(gitDirectory); stops++) {
        // The first stop is settled with FIVE from the fixup. By the second, the other fixup has
        // brought nine, and five is what other wants.
        repo.write("file", stops == 0 ? "one\n2\n3\n4\nFIVE\n6\n7\n8\n9\n" : "one\n2\n3\n4\nfive\n6\n7\n8\nnine\n");
        Git::markResolved({"file"}, here);
        quietly([&] { Git::continueOperation(RepoOperation::rebase, here); });
    }
    EXPECT_GT(stops, 1);
    // The fixups add no text of their own, and of the squash only the body remains. Its subject
    // and Git's notes between the messages are gone, while "# Why" is still there.
    EXPECT_EQ(repo.git({"log", "--format=%B", base + ".."}), "other\n\nMore\n\n#12 Fix\n\n# Why\nIt was wrong.\n");
}

// Git itself throws away what is staged, and a rebase also what is not.
TEST_F(Conflicts, AreLeftWithoutLosingOtherWork) {
    for (const char* name : {"clash", "edited", "moved", "staged"}) repo.write(name, "1\n2\n3\n4\n5\n");
    repo.commit("base");
    repo.git({"switch", "--quiet", "-c", "side"});
    for (const char* name : {"clash", "moved", "their new"}) repo.write(name, "theirs\n2\n3\n4\n5\n");
    repo.commit("theirs");
    repo.git({"switch", "--quiet", "main"});
    repo.git({"mv", "moved", "here"});
    repo.write("here", "1\n2\n3\n4\nours\n");
    const QString ours = repo.commit("ours", "clash", "ours\n");

    // The last column is the way out. abortOperation and skip share a signature, so one type of
    // pointer takes either.
    const std::tuple<RepoOperation, QStringList, void (*)(RepoOperation, const Location&)> cases[] = {
        {RepoOperation::merge, {"merge", "side"}, Git::abortOperation},
        {RepoOperation::cherryPick, {"cherry-pick", "side"}, Git::abortOperation},
        {RepoOperation::cherryPick, {"cherry-pick", "side"}, Git::skip},
        {RepoOperation::rebase, {"rebase", "side"}, Git::abortOperation},
        {RepoOperation::rebase, {"rebase", "side"}, Git::skip},
    };
    for (const auto& [operation, command, leave] : cases) {
        SCOPED_TRACE(qPrintable(command.join(' ')));
        EXPECT_EQ(repo.status(command), 1);
        // These are written only after the stop, and the operation touches none of them: one is
        // edited, one staged, one new.
        for (const char* name : {"edited", "staged", "new"}) repo.write(name, "mine\n");
        repo.git({"add", "staged", "new"});
        leave(operation, here);
        // The user's changes have to come back staged or unstaged as they were, and what the
        // operation had staged itself has to be gone.
        EXPECT_EQ(repo.changes(), " M edited\nA  new\nM  staged");
        for (const char* name : {"edited", "staged", "new"}) EXPECT_EQ(repo.read(name), "mine\n");
        // Whatever was set aside on the way has to be put back, not left in the stash.
        EXPECT_EQ(repo.git({"stash", "list"}), "");
        repo.remove("new");
        // Skipping the only commit of the rebase leaves main where side is, so the branch is taken
        // back to ours for the next case.
        repo.git({"reset", "--quiet", "--hard", ours});
    }
}

// What somebody has written in the same files beside a conflict comes along, and what stands in the midst of one is kept.
TEST_F(Conflicts, AreLeftWithWhatWasWrittenBesideThem) {
    const QByteArray lines = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    repo.commit("base", "clash", lines);
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "clash", QByteArray(lines).replace("2", "theirs"));
    repo.git({"switch", "--quiet", "main"});
    const QByteArray ours = QByteArray(lines).replace("2", "ours");
    repo.commit("ours", "clash", ours);
    const std::tuple<const char*, const char*, const char*, QString> cases[] = {
        {"8", "an hour of work", "8", ""},
        {"=======", "=======\nan hour of work", nullptr, "clash"},
        {"=======\n", "", nullptr, ""},             // only picked from
    };
    for (const auto operation : {RepoOperation::merge, RepoOperation::cherryPick}) {
        for (const auto& [line, written, back, kept] : cases) {
            SCOPED_TRACE(written);
            EXPECT_EQ(repo.status({gitCommand(operation), "side"}), 1);
            repo.write("clash", repo.read("clash").replace(line, written));
            Git::abortOperation(operation, here);
            EXPECT_EQ(repo.read("clash"), back ? QByteArray(ours).replace(back, written) : ours);
            EXPECT_EQ(repo.git({"stash", "list"}).isEmpty(), kept.isEmpty());
            if (!kept.isEmpty()) EXPECT_TRUE(repo.git({"show", "stash@{0}:clash"}).contains(written));
            repo.git({"reset", "--quiet", "--hard"});
            repo.git({"stash", "clear"});
        }
    }
}

TEST_F(Conflicts, LeaveNoStashWhereNobodyHasWritten) {
    // Git has to end a side with a line feed before it can write a marker below it, so the
    // conflicted file has line feeds that neither commit has. They must not pass for somebody's
    // edit.
    repo.commit("base", "clash", "no line feed");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "clash", "theirs");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "clash", "ours");
    EXPECT_EQ(repo.status({"merge", "side"}), 1);
    Git::abortOperation(RepoOperation::merge, here);
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

// Neither side has these lines. Who has only chosen between the sides has written nothing.
TEST_F(Conflicts, KeepWhatWasWrittenBeforeTheyWereSettled) {
    repo.commit("base", "clash", "base\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "clash", "theirs\n");
    repo.git({"switch", "--quiet", "main"});
    const QString ours = repo.commit("ours", "clash", "ours\n");
    for (const auto operation : {RepoOperation::cherryPick, RepoOperation::rebase}) {
        // The first text only joins a line of each side, so nothing is lost with it. The second
        // has a line that neither side has, and skip has to stash it although it is staged and no
        // longer in conflict.
        for (const QByteArray text : {"theirs\nours\n", "ours, and an hour of work\n"}) {
            EXPECT_EQ(repo.status({gitCommand(operation), "side"}), 1);
            repo.write("clash", text);
            repo.git({"add", "clash"});
            Git::skip(operation, here);
            const bool isKept = !repo.git({"stash", "list"}).isEmpty();
            EXPECT_EQ(isKept, text.contains("work"));
            // repo.git returns its output without the last line feed, which is added again for the
            // comparison.
            if (isKept) EXPECT_EQ(repo.git({"show", "stash@{0}:clash"}) + '\n', text);
            repo.git({"stash", "clear"});
            repo.git({"reset", "--quiet", "--hard", ours});
        }
    }
}

// Marked as resolved, then written on: Git takes it for the operation's.
TEST_F(Conflicts, KeepWhatWasWrittenAfterTheyWereSettled) {
    repo.commit("base", "clash", "base\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "clash", "theirs\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "clash", "ours\n");
    for (const auto operation : {RepoOperation::merge, RepoOperation::cherryPick, RepoOperation::rebase}) {
        EXPECT_EQ(repo.status({gitCommand(operation), "side"}), 1);
        repo.write("clash", "both\n");
        repo.git({"add", "clash"});
        // The path is settled in the index as "both", so the difference between the index and the
        // file is what shows that somebody has gone on writing.
        repo.write("clash", "both, and an hour of work\n");
        Git::abortOperation(operation, here);
        const QString kept = repo.git({"stash", "list", "--format=%gs"});
        // Git puts the place where a stash was made before its message, so only the end is
        // compared.
        EXPECT_TRUE(kept.endsWith(": Corrections made during a " + gitCommand(operation))) << qPrintable(kept);
        EXPECT_EQ(repo.read("clash"), "ours\n");
        EXPECT_EQ(repo.git({"show", "stash@{0}:clash"}), "both, and an hour of work");
        repo.git({"stash", "clear"});
    }
}

// A stopped rebase of two commits, of which the second changes a file that is being edited.
TEST_F(Conflicts, GoOnWithWhatWasCorrected) {
    const QByteArray lines = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    repo.write("own", lines);
    repo.commit("base", "clash", "base\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("first", "clash", "theirs\n");
    repo.commit("second", "own", QByteArray(lines).replace("9", "nine"));
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "clash", "ours\n");
    repo.git({"switch", "--quiet", "side"});
    EXPECT_EQ(repo.status({"rebase", "main"}), 1);
    repo.write("clash", "both\n");
    repo.git({"add", "clash"});
    repo.write("clash", "both, corrected\n");
    repo.write("own", QByteArray(lines).replace("1", "one"));
    const QString stopped = repo.git({"rev-parse", "HEAD"}), changes = repo.changes();
    // Both states are M because clash is staged and has been corrected since.
    const WorkingTree::Ticked ticked{{{.path = "clash", .indexState = u'M', .worktreeState = u'M'}}};

    // A failing hook makes Git refuse the commit. continueWith then has to leave HEAD, the index
    // and the files as it found them.
    repo.write(".git/hooks/prepare-commit-msg", "#!/bin/sh\nexit 1\n");
    // Git passes over a hook that is not executable, and the refusal would not come about.
    ASSERT_EQ(chmod(repo.path(".git/hooks/prepare-commit-msg").toUtf8(), 0755), 0);
    EXPECT_NE(refusal([&] { WorkingTree::continueWith(ticked, RepoOperation::rebase, here); }), "");
    EXPECT_EQ(repo.git({"rev-parse", "HEAD"}), stopped);
    EXPECT_EQ(repo.changes(), changes);            // what stayed staged would go with the next Abort
    EXPECT_EQ(repo.read("clash"), "both, corrected\n");

    repo.remove(".git/hooks/prepare-commit-msg");
    WorkingTree::continueWith(ticked, RepoOperation::rebase, here);
    // HEAD~1 is first as replayed. It has to hold the corrected text, not the older one that was
    // staged.
    EXPECT_EQ(repo.git({"show", "HEAD~1:clash"}), "both, corrected");
    EXPECT_EQ(repo.git({"log", "--format=%s", "main.."}), "second\nfirst");
    EXPECT_EQ(repo.read("own"), QByteArray(lines).replace("1", "one").replace("9", "nine"));
    EXPECT_EQ(repo.changes(), " M own");
    EXPECT_EQ(repo.git({"stash", "list"}), "");
}

// All that a rebase has brought by then belongs to the commit. Where it lets the user work on one, only what is ticked does.
TEST_F(Conflicts, CommitTheWholeCommitAndNothingElse) {
    repo.write("extra", "base\n");
    repo.commit("base", "clash", "base\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.write("extra", "theirs\n");
    repo.write("new", "theirs\n");
    repo.commit("first", "clash", "theirs\n");
    repo.commit("second", "other", "theirs\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "clash", "ours\n");
    const WorkingTree::Ticked clash{{{.path = "clash", .indexState = u'M'}}};
    // A stopped pick commits the same files whether clash is ticked, nothing is ticked or no
    // choice is passed at all. In an edit the ticks count: with clash alone, the new text of extra
    // stays staged, and the commit keeps the text of extra that it had.
    const std::tuple<const char*, std::optional<WorkingTree::Ticked>, QString, QString> cases[] = {
        {"pick", clash, "clash\nextra\nnew", " A announced"},
        {"pick", WorkingTree::Ticked(), "clash\nextra\nnew", " A announced"},
        {"pick", {}, "clash\nextra\nnew", " A announced"},
        {"edit", clash, "clash\nextra\nnew", " A announced\nM  extra"},
        {"edit", {}, "clash\nextra\nnew", " A announced"},
    };
    for (const auto& [command, ticked, committed, left] : cases) {
        SCOPED_TRACE(std::string(command) + (ticked ? " with ticks" : ""));
        const bool isEdit = command == std::string("edit");
        repo.git({"switch", "--quiet", "-C", "work", "side"});
        // Changes the first entry of the list only; for a pick, the word is replaced with itself.
        const QString editor = QString("sed -i '1s/pick/%1/'").arg(command);
        // An edit goes onto the commit that side began from, where nothing conflicts, so Git makes
        // the commit, pauses and exits with 0. A pick goes onto main, where clash differs, and
        // exits with 1. The value of !isEdit serves as that status.
        const QString onto = isEdit ? "side~2" : "main";
        EXPECT_EQ(repo.status({"-c", "sequence.editor=" + editor, "rebase", "--interactive", onto}), !isEdit);
        EXPECT_EQ(Git::underway(gitDirectory).isPaused, isEdit);
        repo.write("clash", "both\n");
        if (isEdit) repo.write("extra", "mine\n");
        repo.git({"add", "clash", "extra"});
        repo.write("announced", "an hour of work\n");
        // Intent to add leaves an entry without content in the index. It must neither get into the
        // commit nor cost the user the file.
        repo.git({"add", "--intent-to-add", "announced"});
        WorkingTree::continueWith(ticked, RepoOperation::rebase, here);
        EXPECT_EQ(repo.git({"log", "--format=%s", "-2"}), "second\nfirst");
        // HEAD~2 is what first was put onto, so this lists the files of first alone.
        EXPECT_EQ(repo.git({"diff", "--name-only", "HEAD~2", "HEAD~1"}), committed);
        EXPECT_EQ(repo.changes(), left);
        EXPECT_EQ(repo.read("announced"), "an hour of work\n");
        EXPECT_EQ(repo.git({"stash", "list"}), "");
        repo.git({"reset", "--quiet", "--hard"});
    }
}

TEST_F(Conflicts, StopARebaseInALinkedWorktree) {
    const test::Folder folder;
    repo.commit("base", "file", "1\n");
    repo.git({"branch", "side"});
    repo.commit("main", "file", "2\n");
    repo.git({"worktree", "add", "--quiet", folder.path("linked"), "side"});
    const Location linked = folder.location().child("linked");
    folder.write("linked/file", "3\n");
    repo.git({"-C", linked.path(), "commit", "--quiet", "--all", "--message=side"});
    // side turns 1 into 3 where main turns it into 2, so the rebase stops.
    EXPECT_THROW(Git::rebase("main", false, linked), Git::Failure);
    // A linked worktree has a Git directory of its own, and Git keeps the state of the rebase
    // there. Asked about the main directory, currentOperation therefore has to find nothing.
    const Location own = Location::folder(repo.git({"-C", linked.path(), "rev-parse", "--absolute-git-dir"}));
    EXPECT_EQ(Git::currentOperation(own), RepoOperation::rebase);
    EXPECT_EQ(Git::currentOperation(gitDirectory), std::nullopt);
    folder.write("linked/file", "both\n");
    Git::markResolved({"file"}, linked);
    Git::continueOperation(RepoOperation::rebase, linked);
    EXPECT_EQ(repo.git({"log", "--format=%s", "side"}), "side\nmain\nbase");
}

TEST_F(Conflicts, OfPatchesBelongToNoRebase) {
    repo.commit("base", "file", "1\n");
    const QString change = repo.commit("change", "file", "2\n");
    const QByteArray patch = repo.git({"format-patch", "--stdout", "-1"}).toUtf8();
    repo.commit("another", "file", "3\n");
    // Within .git the patch does not count as an untracked file. The line feed at its end was cut
    // off by repo.git.
    repo.write(".git/patch", patch + '\n');
    // The patch turns 2 out of 1, but the file says 3, so it does not apply. Git keeps the state
    // of am in rebase-apply, as it does for a rebase with --apply, so the directory alone does not
    // prove a rebase.
    EXPECT_NE(repo.status({"am", ".git/patch"}), 0);
    EXPECT_TRUE(repo.has(".git/rebase-apply"));
    EXPECT_EQ(Git::currentOperation(gitDirectory), std::nullopt);
    repo.git({"am", "--abort"});
    // Only the commit "another" comes after change. It turns 2 into 3, but the file is at 1 in the
    // commit it is put onto, so the rebase stops.
    EXPECT_NE(repo.status({"rebase", "--apply", "--onto", change + "~1", change}), 0);
    EXPECT_EQ(Git::currentOperation(gitDirectory), RepoOperation::rebase);
    Git::abortOperation(RepoOperation::rebase, here);
}

// Git writes no markers here, so nothing in the file tells that somebody has to decide.
TEST_F(Conflicts, SayWhatIsTheMatterWithoutMarkers) {
    // Serves as the submodule. The base has its third commit, side the second and main the first.
    // Git settles a submodule by itself only if both sides move forward from the base, so going
    // back on both makes a conflict.
    const test::Repository part;
    const QString one = part.commit("one", "x", "1\n"), two = part.commit("two", "x", "2\n");
    part.commit("three", "x", "3\n");
    const auto writeAll = [&](const QByteArray& text) {
        for (const char* name : {"picture", "kept", "text"}) repo.write(name, text);
        // The length is given because a C string would end at the zero byte. That byte is what
        // makes Git treat the file as binary.
        repo.write("picture", QByteArray("\0", 1) + text);
        repo.write("wide", QByteArray("\xFF\xFE", 2) + text);
    };
    // With -merge, Git leaves kept for the user to decide. The markers in text get nine signs, so
    // a search for the default seven would not find them.
    repo.write(".gitattributes", "kept -merge\ntext conflict-marker-size=9\n");
    writeAll("base");
    repo.write("gone here", "base\n");
    repo.write("gone there", "base\n");
    repo.git({"clone", "--quiet", part.path(), repo.path("part")});
    repo.commit("base");
    repo.git({"switch", "--quiet", "-c", "side"});
    writeAll("theirs");
    repo.write("gone here", "theirs\n");
    repo.remove("gone there");
    // The outer repository records the commit that is checked out in part, so this is what changes
    // the submodule on side.
    repo.git({"-C", "part", "checkout", "--quiet", two});
    repo.commit("theirs");
    repo.git({"switch", "--quiet", "main"});
    writeAll("ours");
    repo.write("gone there", "ours\n");
    repo.remove("gone here");
    repo.git({"-C", "part", "checkout", "--quiet", one});
    repo.commit("ours");
    EXPECT_EQ(repo.status({"merge", "side"}), 1);

    const std::pair<const char*, QString> cases[] = {{"picture", "Both changed this binary file"},
                                                     {"wide", "Both changed this UTF-16 file"},
                                                     {"kept", "Both changed this file, which Git does not merge"},
                                                     {"gone here", "Deleted in HEAD"},
                                                     {"gone there", "Deleted in the incoming version"},
                                                     {"part", "Both changed this submodule"},
                                                     {"text", ""}};
    // A conflict that has markers, as text does, has no problem to report, and value_or turns that
    // into the empty string of its case.
    for (const auto& [path, problem] : cases) EXPECT_EQ(Git::conflict(path, here).problem.value_or(""), problem) << path;
    EXPECT_EQ(Git::conflict("text", here).texts.markerLength, 9);
    EXPECT_TRUE(Git::hasConflictMarkers(repo.read("text"), 9));

    // A side of a submodule is a commit, so the entry in the index is compared instead of any
    // file.
    Git::takeSide(ConflictSide::theirs, {"part"}, here);
    EXPECT_EQ(repo.git({"rev-parse", ":part"}), two);
    Git::takeSide(ConflictSide::ours, {"picture"}, here);
    // Equal object names mean equal bytes, the zero byte included.
    EXPECT_EQ(repo.git({"rev-parse", ":picture"}), repo.git({"rev-parse", "HEAD:picture"}));
    repo.git({"merge", "--abort"});
    repo.remove("part");
}

}  // namespace
}  // namespace qorv
