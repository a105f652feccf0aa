// Whatever the program does to files can be undone, here and on hosts, and nothing that others did since is lost by it.

#include "git/files/Undoing.h"

#include "git/committing/Staging.h"
#include "git/files/Deleting.h"
#include "git/files/HunkRollBack.h"
#include "git/files/Moving.h"
#include "git/files/RollBack.h"
#include "git/files/Untracking.h"
#include "refusal.h"
#include "remote/SSHConnection.h"
#include "sound_repository.h"
#include "support/disks.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <functional>

namespace qorv {
namespace {

using WorkingTree::IndexSnapshot;
using WorkingTree::Record;
using WorkingTree::UndoOutcome;

// The tests roll back, delete, move, untrack or stage in a scratch repository through WorkingTree
// and hand the Record they get to undo. The UndoOutcome tells what came back, what is stale
// because somebody changed it since, and what failed; its rest can be tried again with undo or
// forced with undoAnyway. Many tests go two rounds on one repository, directly and through an SSH
// host that serves the same path, so the first round has to leave it fit for the second. Where
// records build on each other, the newest is undone first.
void expectUndone(const UndoOutcome& outcome) {
    EXPECT_EQ(outcome.stale, 0);
    EXPECT_EQ(outcome.failed, 0);
    EXPECT_FALSE(outcome.rest);
    EXPECT_FALSE(outcome.error) << qPrintable(outcome.error->text);
}

// GoogleTest makes a new fixture for each test, so a repository is shared by the rounds of one
// test but not by two tests.
class Undoing : public testing::Test {
   protected:
    // Does something here and over SSH, and takes it back both times.
    void expectReturn(const std::function<Record(const Location&)>& action) const {
        const test::Host host;
        const QString before = repo.state();
        // Both locations lead to the same folder. The second round therefore starts from what the
        // first undo left, which is why the state has to be exactly as before.
        for (const Location& location : {repo.location(), host.location(repo.path())}) {
            SCOPED_TRACE(location.isRemote() ? "there" : "here");
            const Record record = action(location);
            // Without this, an action that did nothing at all would pass as perfectly undone.
            EXPECT_NE(repo.state(), before);
            expectUndone(WorkingTree::undo(record));
            EXPECT_EQ(repo.state(), before);
            record.discard();
        }
    }

    // One of everything that the list of changes can show.
    void changeAll() const {
        // Some names are awkward on purpose: "-old" looks like an option, and "it's *" has a
        // quote, a space and a wildcard that a shell would act on.
        for (const char* name : {"edited", "staged", "both", "gone", "-old", "it's *", "place/of/file", "plain"})
            repo.write(name, name);
        repo.makeConflict("fight");
        // Here "both" gets a staged version, and the later loop gives it a different one on disk.
        // An undo has to bring back the two of them.
        for (const char* name : {"staged", "both", "added"}) repo.write(name, "staged");
        repo.git({"add", "staged", "both", "added"});
        repo.git({"mv", "--", "-old", "-new"});
        for (const char* name : {"edited", "both", "added", "-new", "it's *", "untracked/x"}) repo.write(name, "on disk");
        // "place" is a folder and "plain" a file until now. They have to go first, so that a file
        // can stand where the folder was and a folder where the file was.
        for (const char* name : {"gone", "place", "plain"}) repo.remove(name);
        repo.write("place", "a file now");
        repo.write("plain/x", "a folder now");
        // The link points at a name that is not created here, so code that follows links instead
        // of looking at the link itself would take it for missing. Its folder exists since
        // "untracked/x" was written.
        EXPECT_EQ(symlink("nowhere", qPrintable(repo.path("untracked/link"))), 0);
    }

    const test::SoundRepository repo;
    const Location here = repo.location();
};

TEST_F(Undoing, BringsRolledBackFilesBack) {
    changeAll();
    expectReturn([&](const Location& location) {
        const auto done = WorkingTree::rollBackToHead(repo.allChanges(), location);
        EXPECT_FALSE(done.error);
        // A file that HEAD does not know is only taken out of the index: "added" stays on disk and
        // becomes untracked, like the two that already were.
        EXPECT_EQ(repo.changes(), "?? added\n?? untracked/link\n?? untracked/x");
        return done.record;
    });
    expectReturn([&](const Location& location) {
        // The status is read here in both rounds, which is fine because it is the same repository;
        // only the roll back goes through the location.
        const RepoStatus status = Git::status({}, true, here);
        const auto done = WorkingTree::rollBackByStage(status.halves, location);
        EXPECT_FALSE(done.error);
        return done.record;
    });
}

TEST_F(Undoing, BringsDeletedFilesBack) {
    changeAll();
    expectReturn([&](const Location& location) {
        const auto done = WorkingTree::deleteNewFiles(repo.allChanges(), location);
        EXPECT_FALSE(done.error);
        // "place" counts as new too, since HEAD has a folder of that name and not a file.
        EXPECT_FALSE(repo.has("added") || repo.has("untracked/link") || repo.has("place"));
        EXPECT_TRUE(repo.has("edited"));
        return done.record;
    });
    expectReturn([&](const Location& location) {
        const auto done = WorkingTree::deleteItems({"untracked", "added", "it's *", "never there"}, location);
        // Four names are asked for, but "never there" does not exist. It gets no entry and is not
        // reported as a failure either, which leaves three.
        EXPECT_EQ(done.record.entries.size(), 3);
        EXPECT_TRUE(done.notDeleted.isEmpty());
        // A committed file that is deleted stays in the index and shows as deleted, while "added",
        // which no commit has, leaves the index as well.
        EXPECT_EQ(repo.git({"ls-files", "added", "it's *"}), "it's *");
        return done.record;
    });
}

TEST_F(Undoing, MovesThingsBack) {
    changeAll();
    const auto moved = [&](const QString& from, const QString& to) {
        expectReturn([&](const Location& location) {
            const Record record = WorkingTree::move(from, to, location);
            EXPECT_TRUE(repo.has(to));
            EXPECT_FALSE(repo.has(from));
            return record;
        });
        // Moving creates the missing parent folders, so undoing has to take them away again. Git
        // does not track empty folders and would not show them.
        EXPECT_FALSE(repo.has("a/b"));
    };
    repo.write("folder/kept", "x");
    // The folder holds a tracked file, one that is in the index but no longer on disk, and one
    // that is merely announced with --intent-to-add. The index entries of all three have to move
    // along and come back.
    repo.write("folder/gone", "x");
    repo.git({"add", "folder"});
    repo.remove("folder/gone");
    repo.write("folder/announced", "x");
    repo.git({"add", "--intent-to-add", "folder/announced"});
    moved("both", "a/b/it's");
    moved("folder", "a/b/folder");
    moved("untracked", "a/b/c");
    // A file in conflict has several stages in the index instead of one entry, and here the new
    // name differs from the old one in case alone.
    moved("fight", "FIGHT");
}

TEST_F(Undoing, MovesSubmodulesBack) {
    const test::Repository other;
    other.commit("base", "file", "x");
    // Git refuses by default to clone a submodule from a local path, so this one command allows
    // it.
    repo.git({"-c", "protocol.file.allow=always", "submodule", "--quiet", "add", other.path(), "lib/sub"});
    repo.write("lib/gone", "x");
    repo.commit("base");
    repo.remove("lib/gone");
    expectReturn([&](const Location& location) {
        const Record record = WorkingTree::move("lib", "a/lib", location);
        // The line reads " hash path (description)". Its leading space makes field 0 empty, so the
        // hash is field 1 and the path field 2.
        EXPECT_EQ(repo.git({"submodule", "status"}).section(' ', 2, 2), "a/lib/sub");
        return record;
    });
    // The file that was missing before the move is still missing and still tracked, under its old
    // path.
    EXPECT_EQ(repo.changes(), " D lib/gone");
}

TEST_F(Undoing, BringsADeletedRepositoryBack) {
    const test::Repository other;
    other.commit("base", "file", "x");
    repo.git({"clone", "--quiet", other.path(), "inner"});
    // Adding a repository inside another one records just its current commit in the outer index.
    // Its files and its own history exist only in the folder, so they have to come back from
    // there.
    repo.git({"-c", "advice.addEmbeddedRepo=false", "add", "inner"});
    expectReturn([&](const Location& location) {
        const auto done = WorkingTree::deleteItems({"inner"}, location);
        EXPECT_FALSE(repo.has("inner"));
        return done.record;
    });
}

TEST_F(Undoing, TracksAgainWhatWasForgotten) {
    changeAll();
    // Brackets are a wildcard in the paths and ignore patterns of git, where "[a]" stands for "a".
    repo.write("folder/[a]", "x");
    repo.write("folder/b", "x");
    repo.git({"add", "folder"});
    for (const bool stages : {false, true}) {
        expectReturn([&](const Location& location) {
            const auto done = WorkingTree::untrack("folder", true, stages, location);
            EXPECT_EQ(done->files, 2);
            EXPECT_TRUE(done->gitignoreIsNew);
            // No commit has the folder, so without its index entries it would show as untracked.
            // That it does not show at all proves that the new ignore pattern works.
            EXPECT_FALSE(repo.changes().contains("folder"));
            EXPECT_EQ(repo.changes().contains("A  .gitignore"), stages);
            return done->record;
        });
    }
    // Nothing in this folder is tracked, so there is nothing to forget and no record.
    EXPECT_FALSE(WorkingTree::untrack("untracked", true, true, here));
}

TEST_F(Undoing, BringsAHunkBack) {
    // With this attribute the index holds plain line feeds while the disk has CRLF, so a hunk has
    // to be written back with the line ends of the file. The lists of lines below carry no line
    // ends.
    repo.write(".gitattributes", "* text eol=crlf\n");
    repo.commit("base", "file", "1\r\n2\r\n3\r\n4");
    repo.write("file", "1\r\ntwo\r\n3\r\nfour\r\n");
    const QStringList left = {"1", "2", "3", "4"}, right = {"1", "two", "3", "four"};
    // Lines count from zero: one line at 1 on either side, which is "2" on the left and "two" on
    // the right. "four" at position 3 belongs to another hunk and has to stay.
    const Hunk hunk{1, 1, 1, 1};
    DiffRequest request{.root = here, .path = "file", .source = DiffRequest::Worktree{"HEAD"}};
    expectReturn([&](const Location& location) {
        request.root = location;
        const auto record = WorkingTree::rollBackHunk(request, hunk, left, right);
        EXPECT_EQ(repo.read("file"), "1\r\n2\r\n3\r\nfour\r\n");
        return record.value();
    });

    request.root = here;
    repo.git({"add", "file"});
    WorkingTree::rollBackHunk(request, hunk, left, right).value().discard();
    EXPECT_FALSE(WorkingTree::rollBackHunk(request, hunk, left, right));             // no longer what was shown
    // The right side now has "2" again, as the roll back before left it, because the lines passed
    // in have to match the file.
    WorkingTree::rollBackHunk(request, {3, 1, 3, 1}, left, {"1", "2", "3", "four"}).value().discard();
    EXPECT_EQ(repo.changes(), "");                 // the last difference is gone, from the index too
    // The committed file ends without a line break, so rolling back its last line also removes the
    // one after "four".
    EXPECT_EQ(repo.read("file"), "1\r\n2\r\n3\r\n4");
}

TEST_F(Undoing, LeavesAloneWhatChangedSince) {
    const test::Host host;
    repo.write("a", "base");
    repo.write("b", "base");
    repo.commit("base");
    for (const Location& location : {here, host.location(repo.path())}) {
        // Both files are written afresh in each round, because the first one ends with "theirs" in
        // a and "mine" in b.
        for (const char* name : {"a", "b"}) repo.write(name, "mine");
        const auto done = WorkingTree::rollBackToHead(repo.allChanges(), location);
        repo.write("a", "theirs");
        const UndoOutcome outcome = WorkingTree::undo(done.record);
        // The files are judged one by one: b is still as the roll back left it and returns, while
        // a was edited since and is left for the rest.
        EXPECT_EQ(outcome.restored.keys(), QStringList("b"));
        EXPECT_EQ(outcome.stale, 1);
        EXPECT_EQ(outcome.failed, 0);
        EXPECT_EQ(repo.read("a"), "theirs");

        const auto forced = WorkingTree::undoAnyway(outcome.rest.value());
        expectUndone(forced.outcome);
        EXPECT_EQ(repo.read("a"), "mine");
        // Forcing overwrites the edit of somebody else, but it returns a record of what it
        // replaced, so even that can be undone.
        expectUndone(WorkingTree::undo(forced.replaced));
        EXPECT_EQ(repo.read("a"), "theirs");
    }
}

// Neither the file alone nor its staged version alone.
TEST_F(Undoing, ChangesNothingWhereItDoesNotFit) {
    const test::Host host;
    repo.commit("base", "a", "base");
    for (const Location& location : {here, host.location(repo.path())}) {
        const auto expectRefusal = [&](const Record& record) {
            // Taken after the foreign edit, so that a refused undo can be shown to have touched
            // neither the disk nor the index.
            const QString now = repo.state();
            const UndoOutcome outcome = WorkingTree::undo(record);
            EXPECT_TRUE(outcome.restored.isEmpty());
            EXPECT_FALSE(outcome.hasIndexBack);
            EXPECT_EQ(repo.state(), now);
            expectUndone(WorkingTree::undoAnyway(outcome.rest.value()).outcome);
            // "MM" means that HEAD, index and disk hold three different versions: "base", "staged"
            // and "on disk". Both records have to lead back to exactly this.
            EXPECT_EQ(repo.changes(), "MM a");
        };
        repo.write("a", "staged");
        repo.git({"add", "a"});
        repo.write("a", "on disk");
        const Record rolledBack = WorkingTree::rollBackToHead(repo.allChanges(), location).record;
        repo.write("a", "theirs");
        // The index alone would still fit here, since only the file was edited. It is held back
        // all the same, so that the pair stays together.
        expectRefusal(rolledBack);

        // The forced undo has just put a back with its staged and its edited version, so the move
        // starts from there.
        const Record moved = WorkingTree::move("a", "b", location);
        repo.write("b", "theirs");
        repo.git({"add", "b"});
        expectRefusal(moved);
        repo.git({"reset", "--quiet", "--hard"});
    }
}

// In a terminal, or another window.
TEST_F(Undoing, LeavesStagedWhatWasCommittedSince) {
    for (const bool isFirst : {true, false}) {
        // In the first round the repository has no commit, so there is no HEAD to name and the
        // string stays null.
        const QString last = isFirst ? QString() : repo.head();
        for (const char* name : {"a", "b"}) repo.write(name, isFirst ? "one" : "two");
        const IndexSnapshot staged = WorkingTree::stage(repo.allChanges(), here);
        // The record is put together by hand: the snapshot that staging returned, and the commit
        // that HEAD was on at that time.
        const Record record{.root = here, .index = staged, .stagedUpon = last};
        // Naming a path commits that file alone, so b stays staged while HEAD moves on.
        repo.git({"commit", "--quiet", "--message", "elsewhere", "--", "a"});
        const UndoOutcome outcome = WorkingTree::undo(record);
        EXPECT_EQ(outcome.stale, 1);
        // Only b is unstaged. In the first round it was never committed and becomes untracked; in
        // the second it is an edit of a committed file.
        EXPECT_EQ(repo.changes(), isFirst ? "?? b" : " M b");
        expectUndone(WorkingTree::undoAnyway(outcome.rest.value()).outcome);
        // Forcing puts the old index entry of a back below the new commit. In the first round
        // there was none, so a shows as deleted and untracked at once. In the second the index
        // says "one" while HEAD and disk say "two", hence "MM".
        EXPECT_EQ(repo.changes(), isFirst ? "D  a\n?? a\n?? b" : "MM a\n M b");
        repo.git({"add", "."});
        repo.commit("all");
    }
}

TEST_F(Undoing, StagesAgainWhateverElseWasCommittedSince) {
    for (const char* name : {"a", "b"}) repo.write(name, "one");
    const QString last = repo.commit("both");
    for (const char* name : {"a", "b"}) repo.write(name, "two");
    repo.git({"add", "a"});
    const Record record{.root = here, .index = WorkingTree::unstage(repo.allChanges(), here), .stagedUpon = last};
    // HEAD is no longer the commit in stagedUpon, but a is the same in both commits. So it is not
    // enough to compare the hashes; what counts is whether the file itself was committed since.
    repo.git({"commit", "--quiet", "--message", "elsewhere", "--", "b"});
    expectUndone(WorkingTree::undo(record));
    EXPECT_EQ(repo.changes(), "M  a");
}

TEST_F(Undoing, LeavesNoFolderInTheWayOfTheStepBefore) {
    const test::Host host;
    repo.write("folder/deep/a", "a");
    repo.write("folder/b", "b");
    repo.commit("base");
    for (const Location& location : {here, host.location(repo.path())}) {
        const auto deleted = WorkingTree::deleteItems({"folder"}, location);
        QList<FileChange> one = repo.allChanges();
        // One file of the deleted folder is kept in the list, so rolling it back has to create
        // "folder" and "folder/deep" anew.
        one.removeIf([](const FileChange& change) { return change.path != "folder/deep/a"; });
        const auto rolledBack = WorkingTree::rollBackToHead(one, location);
        EXPECT_EQ(repo.read("folder/deep/a"), "a");
        expectUndone(WorkingTree::undo(rolledBack.record));
        // Were the empty folders left behind, they would stand where the undo of the deletion has
        // to put the whole folder.
        EXPECT_FALSE(repo.has("folder"));
        expectUndone(WorkingTree::undo(deleted.record));
        EXPECT_EQ(repo.changes(), "");
    }
}

// A file that somebody has saved again reads as before, but it was executable.
TEST_F(Undoing, CountsWhatLacksItsModeAsChanged) {
    const test::Host host;
    // Once with a single file and once with many, as several files may travel to a host together.
    for (const int count : {1, 16}) {
        for (int i = 0; i < count; i++) repo.write(QString::number(i), "base");
        repo.commit("base");
        for (const Location& location : {here, host.location(repo.path())}) {
            for (int i = 0; i < count; i++) {
                repo.write(QString::number(i), "mine");
                EXPECT_EQ(chmod(qPrintable(repo.path(QString::number(i))), 0755), 0);
            }
            const auto done = WorkingTree::rollBackToHead(repo.allChanges(), location);
            // The file has the recorded bytes again but not the mode 0755, so comparing contents
            // alone would miss the change. Of 16 files this one is stale and 15 return.
            repo.write("0", "mine");
            const UndoOutcome outcome = WorkingTree::undo(done.record);
            EXPECT_EQ(outcome.stale, 1);
            expectUndone(WorkingTree::undoAnyway(outcome.rest.value()).outcome);
            for (int i = 0; i < count; i++) EXPECT_TRUE(files::isExecutableFile(repo.path(QString::number(i))));
            repo.git({"reset", "--quiet", "--hard"});
        }
    }
}

// On a host they go together, but each has a fate of its own.
TEST_F(Undoing, TellsTheFilesApartHoweverMany) {
    const test::Host host;
    // A line break, a backslash, a quote and a leading dash would each upset a list of names that
    // is passed on as plain text.
    QStringList names = {"-n", "it's *", "two\nlines", "back\\slash", "gone", "kept", "theirs", "removed"};
    for (int i = 0; i < 300; i++) names.append(fill("folder %1/%2", i % 3, i));
    for (const QString& name : names) repo.write(name, "base");
    repo.commit("base");
    // The name is part of the content, so two files that got mixed up on the way would show.
    for (const QString& name : names) repo.write(name, "mine " + pathToBytes(name));
    // This file is missing before the roll back, which writes it again. Undoing therefore has to
    // remove it.
    repo.remove("gone");
    const QString before = repo.state();
    for (const Location& location : {here, host.location(repo.path())}) {
        const auto done = WorkingTree::rollBackToHead(repo.allChanges(), location);
        EXPECT_EQ(repo.changes(), "");
        repo.write("theirs", "theirs");
        repo.remove("removed");
        const UndoOutcome outcome = WorkingTree::undo(done.record);
        // There are 8 + 300 names. "theirs" and "removed" were changed since, which leaves 306,
        // and "gone" is one of them although its undo is a removal.
        EXPECT_EQ(outcome.restored.size(), names.size() - 2);
        EXPECT_EQ(outcome.stale, 2);
        EXPECT_EQ(outcome.failed, 0);
        EXPECT_EQ(repo.read("theirs"), "theirs");
        EXPECT_FALSE(repo.has("removed"));
        expectUndone(WorkingTree::undoAnyway(outcome.rest.value()).outcome);
        EXPECT_EQ(repo.state(), before);
        if (location.isRemote()) expectUndone(WorkingTree::undo(done.record));     // as after an answer that got lost
    }
    expectReturn([&](const Location& location) {
        const auto done = WorkingTree::deleteItems(names, location);
        // "gone" is not on disk, so it gets no entry: 307 of 308.
        EXPECT_EQ(done.record.entries.size(), names.size() - 1);
        return done.record;
    });
}

TEST_F(Undoing, GoesBackThroughSeveralChanges) {
    const test::Host host;
    repo.commit("base", "a", "base");
    for (const Location& location : {here, host.location(repo.path())}) {
        const auto rollBack = [&](const QByteArray& edit) {
            repo.write("a", edit);
            return WorkingTree::rollBackToHead(repo.allChanges(), location).record;
        };
        Record first = rollBack("one"), second = rollBack("two");
        UndoOutcome outcome = WorkingTree::undo(second);
        EXPECT_EQ(repo.read("a"), "two");
        // The first record expects the "base" that its roll back wrote, but undoing the second has
        // just put "two" there. Following the outcome brings the record up to date; otherwise its
        // undo would count the file as changed by somebody else.
        WorkingTree::follow(first, outcome);
        expectUndone(WorkingTree::undo(first));
        EXPECT_EQ(repo.read("a"), "one");
    }
    // Nothing else had the other edit any more.
    const auto keeps = [](const QString& folder, const QString& name) {
        // Copies in the trash are files directly in the folder, while on the host each undo has a
        // folder of its own with numbered files. The name that is added covers the difference.
        const auto entries = files::list(folder).value();
        return std::ranges::any_of(entries, [&](const files::Entry& entry) {
            return files::read(folder + '/' + entry.name + name, 100).bytes == "two";
        });
    };
    EXPECT_TRUE(keeps(qEnvironmentVariable("XDG_DATA_HOME") + "/Trash/files", ""));
    EXPECT_TRUE(keeps(repo.path(".git/qorvel-undo-" + QString::number(getuid())), "/0"));
}

// An unpacked repository brings whatever it likes; old folders of the same length of name are swept only in a folder of ours.
TEST_F(Undoing, KeepsItsCopiesWhereNobodyHasLedItTo) {
    const test::Host host;
    const test::Folder home;
    home.write("precious/thesis", "thesis");
    // This makes it look like a forgotten folder of copies: very old, and with eight letters in
    // its name like "abandone" below. A sweep that followed the link would delete it.
    files::setTime(home.path("precious"), 0);
    repo.commit("base", "a", "base");
    repo.write("a", "mine");
    const QString folder = repo.path(".git/qorvel-undo-" + QString::number(getuid()));
    EXPECT_EQ(symlink(qPrintable(home.path()), qPrintable(folder)), 0);
    const auto rollBack = [&] { WorkingTree::rollBackToHead(repo.allChanges(), host.location(repo.path())); };
    // Without a place for the copy nothing may be rolled back, so the edit has to be still there
    // afterwards.
    EXPECT_THROW(rollBack(), Error);
    EXPECT_EQ(home.read("precious/thesis"), "thesis");
    EXPECT_EQ(repo.read("a"), "mine");

    repo.remove(".git/" + lastName(folder));
    repo.write(".git/" + lastName(folder) + "/abandone/0", "old");
    // The time is set last, since writing a file into the folder would renew it.
    files::setTime(folder + "/abandone", 0);
    rollBack();
    EXPECT_FALSE(repo.has(".git/" + lastName(folder) + "/abandone"));
    EXPECT_EQ(repo.read("a"), "base");
}

TEST_F(Undoing, FinishesWhenTheHostAnswersAgain) {
    const test::Host host;
    const Location there = host.location(repo.path());
    changeAll();
    const QString before = repo.state();
    const auto deleted = WorkingTree::deleteItems({"untracked", "both"}, there);
    const auto done = WorkingTree::rollBackToHead(repo.allChanges(), there);
    // Logins are refused before the connections are cut, so that no new connection can slip in
    // between.
    host.refuseLogins();
    host.cutConnections();
    const UndoOutcome nothing = WorkingTree::undo(done.record);
    EXPECT_TRUE(nothing.restored.isEmpty());
    // A host that does not answer says nothing about its files, so they count as failed and not as
    // changed. The rest can then be tried again without forcing.
    EXPECT_EQ(nothing.stale, 0);
    EXPECT_GT(nothing.failed, 0);
    EXPECT_TRUE(nothing.error);
    EXPECT_THROW(WorkingTree::deleteItems({"edited"}, there), Error);
    host.acceptLogins();
    SSHConnection::connection(*there.sshTarget()).clearFailure();
    expectUndone(WorkingTree::undo(nothing.rest.value()));
    expectUndone(WorkingTree::undo(done.record));  // as after an answer that got lost on its way
    // The deletion came before the roll back, so it is undone after it.
    expectUndone(WorkingTree::undo(deleted.record));
    EXPECT_EQ(repo.state(), before);
}

TEST_F(Undoing, NeedsRoomOnTheDisk) {
    if (!test::canMount()) GTEST_SKIP();
    const test::Host host;
    for (const bool isRemote : {false, true}) {
        for (const int count : {1, 16}) {
            SCOPED_TRACE(fill("%1 files %2", count, isRemote ? "there" : "here").toStdString());
            const test::SmallDisk disk(4 << 20);
            const Location place = isRemote ? host.location(disk.path()) : disk.location();
            const auto git = [&](const QStringList& arguments) { repo.git(QStringList{"-C", disk.path()} + arguments); };
            // The files share one mebibyte: a single one of 1048576 bytes, or 16 of 65536. Both
            // cases thus need equal room on the disk of four.
            const QByteArray large((1 << 20) / count, 'x');
            QList<FileChange> changes;
            for (int i = 0; i < count; i++) changes.append({.path = fill("file%1", i)});
            const auto expectAll = [&](const QByteArray& bytes) {
                // EXPECT_EQ would print both contents when they differ, which can be a mebibyte of
                // x.
                for (const FileChange& change : changes) EXPECT_TRUE(disk.read(change.path) == bytes) << qPrintable(change.path);
            };
            const auto writeAll = [&](const QByteArray& bytes) {
                for (const FileChange& change : changes) disk.write(change.path, bytes);
            };
            git({"init", "--quiet"});
            writeAll("base");
            git({"add", "."});
            git({"commit", "--quiet", "--message=base"});
            writeAll(large);
            const auto done = WorkingTree::rollBackToHead(changes, place);
            ASSERT_FALSE(done.error);
            disk.fill();
            const UndoOutcome full = WorkingTree::undo(done.record);
            EXPECT_EQ(full.failed, count);
            // With the disk full, each file has to keep its short content. A file overwritten in
            // place would be cut off or empty by now.
            expectAll("base");
            // Even a move needs some room, for the new folder and the index. When it is refused,
            // the file has to be still in its old place.
            EXPECT_FALSE(refusal([&] { WorkingTree::move("file0", "moved/file", place); }).isEmpty());
            expectAll("base");
            disk.remove("filler");
            expectUndone(WorkingTree::undo(full.rest.value()));
            expectAll(large);
        }
    }
}

}  // namespace
}  // namespace qorv
