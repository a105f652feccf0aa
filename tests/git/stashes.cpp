// Putting local changes aside and bringing them back.

#include "git/stashes/Stash.h"

#include "platform/files/files.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/disks.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <thread>

#include <unistd.h>

namespace qorv {
namespace {

// Each test gets a fresh repository with three committed files of one line, and `here` as the
// local way to it.
class Stashes : public testing::Test {
   protected:
    Stashes() {
        for (const char* name : {"a", "b", "c"}) repo.write(name, "1\n");
        repo.commit("base");
    }
    // Changes one file and stashes without untracked files. Where nothing was stashed, `value()`
    // throws, so a test cannot go on with an entry that does not exist.
    StashEntry stash(const QString& name, const QByteArray& bytes, const QString& message = {}) const {
        repo.write(name, bytes);
        return Git::stash(message, false, here).value();
    }

    // Has to stand before `here`, which is made from it: members are initialised in the order of
    // their declaration.
    const test::SoundRepository repo;
    const Location here = repo.location();
};

// The changes have gone from the other files by then, as if they were lost.
TEST_F(Stashes, AreNamedWhereAFileCouldNotBeSetBack) {
    if (!test::canMount()) GTEST_SKIP();
    const test::SmallDisk disk(4'000'000);
    repo.commit("large", "large", QByteArray(1'000'000, 'x'));
    repo.git({"clone", "--quiet", repo.path(), disk.path("repo")});
    for (const char* name : {"a", "large"}) disk.write(QString("repo/") + name, "mine\n");
    disk.fill();
    // Frees 400,000 bytes on the full disk. That leaves room for the stash, as the edited files
    // are tiny, but not for setting "large" back to its 1,000,000 bytes. So the failure comes
    // after the stash was made.
    ASSERT_EQ(truncate(qPrintable(disk.path("filler")), files::info(disk.path("filler"))->size - 400'000), 0);
    const QString said = refusal([&] { Git::stash("half", false, disk.location().child("repo")); });
    EXPECT_TRUE(said.contains("also in git's stash: “half”")) << qPrintable(said);
}

TEST_F(Stashes, AreListedAndTakenOutByWhatTheyAre) {
    const test::Host host;
    const Location there = host.location(repo.path());
    // The message holds the control characters 1E and 1F, which must come through the reading of
    // the list unharmed. The blank at its start and the line break at its end are dropped.
    const StashEntry first = stash("a", "2\n", " half\x1e a\x1f feature: 1\n");
    const StashEntry second = stash("b", "2\n");
    const StashEntry third = stash("c", "2\n", "third");
    EXPECT_EQ(first.message, "On main: half\x1e a\x1f feature: 1");
    EXPECT_EQ(first.base, repo.head());
    EXPECT_EQ(first.index, 0);
    EXPECT_TRUE(second.message.startsWith("WIP on main: ")) << qPrintable(second.message);
    EXPECT_EQ(Git::stashes(there), Git::stashes(here));
    ASSERT_EQ(Git::stashes(here).size(), 3);
    // The newest stands first, so the first of three is now at position 2, although its entry
    // still says 0.
    EXPECT_EQ(Git::stashes(here)[2].hash, first.hash);

    Git::applyStash(first, true, there);           // at the position that it had when it was read stands the third one now
    EXPECT_EQ(repo.changes(), " M a");
    // Entries are found by their hash. Once this one is out of the list, applying it is refused
    // rather than hitting whichever stash has taken its position.
    Git::dropStash(second, there);
    EXPECT_EQ(refusal([&] { Git::applyStash(second, false, here); }), "That stash is no longer in the list.");
    // Storing puts it on top again, at position 0 as when it was made, so the whole entry compares
    // equal. The third was made at 0 and stands at 1 now, hence the comparison by hash alone.
    Git::storeStash(second, there);
    const QList<StashEntry> left = Git::stashes(here);
    ASSERT_EQ(left.size(), 2);
    EXPECT_EQ(left[0], second);
    EXPECT_EQ(left[1].hash, third.hash);
}

TEST_F(Stashes, WaitForTheIndexOrTellWhatKeepsIt) {
    const QString lock = repo.path() + "/.git/index.lock";
    const StashEntry older = stash("a", "3\n");
    repo.write("a", "2\n");
    // An index.lock is how Git keeps others from writing the index. Here nobody is going to remove
    // it, so both calls have to give up and name the file.
    repo.write(".git/index.lock", "");
    const QString reason =
        "Another program is using the repository, or has crashed there. In that case, remove this file: " + lock;
    EXPECT_EQ(refusal([&] { Git::stash("x", false, here); }), reason);
    EXPECT_EQ(refusal([&] { Git::applyStash(older, false, here); }), reason);
    // Removes the lock after 300 ms, which the next stash has to outwait. The thread uses `lock`
    // by reference; being declared later, it is joined before that string is destroyed.
    std::jthread other([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        files::removeItem(lock);
    });
    EXPECT_TRUE(Git::stash("x", false, here));
    EXPECT_EQ(repo.changes(), "");
}

TEST_F(Stashes, AreMadeOnlyOfSomething) {
    const StashEntry older = stash("a", "2\n");
    // Git itself succeeds when there is nothing to stash. The result must be empty then, and not
    // the older entry that is on top of the list.
    EXPECT_EQ(Git::stash("", false, here), std::nullopt);
    repo.write("new", "1\n");
    // A new file alone does not count while untracked files are left out.
    EXPECT_EQ(Git::stash("x", false, here), std::nullopt);
    EXPECT_EQ(Git::stashes(here), QList{older});

    const auto withNew = Git::stash("x", true, here);
    ASSERT_TRUE(withNew && withNew->untracked);
    EXPECT_EQ(repo.changes(), "");
    // With `true` the stash leaves the list once it is applied. The file comes back untracked, as
    // it was.
    Git::applyStash(*withNew, true, here);
    EXPECT_EQ(repo.changes(), "?? new");
}

// Git refuses to stash beside them, and would then delete them in a hard reset.
TEST_F(Stashes, LeaveAnnouncedFilesAlone) {
    // Marks a file as to be added without staging its contents. Its name has a blank and a letter
    // beyond ASCII, so it also has to survive being handed to Git.
    const auto announce = [&] {
        repo.write("new ü", "mine\n");
        repo.git({"add", "--intent-to-add", "new ü"});
    };
    announce();
    const QString announced = repo.changes();
    const StashEntry entry = stash("a", "2\n");
    // The announced file is neither stashed nor reset, and its mark in the index is still there.
    EXPECT_EQ(repo.changes(), announced);
    Git::applyStash(entry, true, here);
    EXPECT_EQ(repo.changes(), " M a\n" + announced);

    // Asked for untracked files as well, the stash does take the announced one along.
    const auto withNew = Git::stash("", true, here);
    EXPECT_EQ(repo.changes(), "");
    Git::applyStash(withNew.value(), true, here);
    EXPECT_EQ(repo.read("new ü"), "mine\n");
}

TEST_F(Stashes, KeepApartWhatWasStaged) {
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        repo.write("a", "staged\n");
        repo.write("new", "staged\n");
        repo.git({"add", "a", "new"});
        repo.git({"rm", "--quiet", "--cached", "b"});
        repo.write("a", "on disk\n");
        repo.write("new", "on disk\n");
        const QString before = repo.changes();
        const auto entry = Git::stash("", false, location);
        EXPECT_EQ(repo.changes(), "");

        // Something else was staged since, and must stay so.
        repo.write("c", "staged since\n");
        repo.git({"add", "c"});
        repo.write("c", "on disk since\n");
        Git::applyStash(entry.value(), true, location);
        // "MM c" belongs just before "AM new" in the order of names. What was staged before and
        // what was staged since have both kept their place in the index.
        EXPECT_EQ(repo.changes(), QString(before).replace("AM new", "MM c\nAM new"));
        EXPECT_EQ(repo.git({"show", ":a"}), "staged");
        EXPECT_EQ(repo.git({"show", ":new"}), "staged");
        EXPECT_EQ(repo.git({"show", ":c"}), "staged since");
        EXPECT_EQ(repo.read("a"), "on disk\n");
        EXPECT_TRUE(Git::stashes(here).isEmpty());
        // Clears index and files for the second round, which goes through the host. "new" is
        // staged by now, so the reset deletes it too.
        repo.git({"reset", "--quiet", "--hard"});
    }
}

TEST_F(Stashes, StayWhenTheyClash) {
    const StashEntry entry = stash("a", "2\n");
    repo.write("a", "3\n");
    // An edit that is not committed would be overwritten, so Git refuses before it touches the
    // file.
    const QString blocked = refusal([&] { Git::applyStash(entry, true, here); });
    EXPECT_TRUE(blocked.contains("would be overwritten by merge")) << qPrintable(blocked);
    EXPECT_EQ(repo.read("a"), "3\n");

    // With the edit committed, Git can start to merge: the stash makes "2" of "1", the commit made
    // "3" of it. That ends in a conflict, and the stash stays in the list although it was to be
    // dropped.
    repo.commit("changed too");
    EXPECT_THROW(Git::applyStash(entry, true, here), Error);             // later versions of Git do not say why
    EXPECT_EQ(repo.changes(), "UU a");
    EXPECT_EQ(Git::stashes(here), QList{entry});
}

// With their new files, which Git would leave there.
TEST_F(Stashes, ComeBackWholeOrNotAtAll) {
    repo.write("new", "mine\n");
    repo.write("a", "2\n");
    const StashEntry entry = Git::stash("x", true, here).value();
    repo.write("a", "3\n");
    // "a" is in the way here. The stashed "new" must not be left behind by the failed attempt, so
    // the status shows the local edit and nothing else.
    EXPECT_TRUE(refusal([&] { Git::applyStash(entry, true, here); }).contains("would be overwritten by merge"));
    EXPECT_EQ(repo.changes(), " M a");
    repo.git({"checkout", "--quiet", "a"});
    // Now the new file is in the way. The refusal names it, and "a" must not have been changed
    // either.
    repo.write("new", "another\n");
    EXPECT_TRUE(refusal([&] { Git::applyStash(entry, true, here); }).contains("\n\tnew"));
    EXPECT_EQ(repo.changes(), "?? new");
    EXPECT_EQ(repo.read("new"), "another\n");
    repo.remove("new");
    Git::applyStash(entry, true, here);
    EXPECT_EQ(repo.read("new"), "mine\n");
    EXPECT_EQ(Git::stashes(here).size(), 0);
}

TEST_F(Stashes, RefuseWhatGitWouldLose) {
    // The index still has a file "a" where the disk has a folder. Stashing would have to put the
    // file back in place of the folder, and with it "a/new", which Git does not track.
    repo.remove("a");
    repo.write("a/new", "mine\n");
    EXPECT_EQ(refusal([&] { Git::stash("", false, here); }),
              "“a/new” would be lost: Git still has something of another kind in its place. Stage it first.");
    // Once staged, "a/new" is part of the stash, so the file "a" may return and the folder comes
    // back with the stash.
    repo.git({"add", "--all"});
    const auto entry = Git::stash("", false, here);
    EXPECT_EQ(repo.read("a"), "1\n");
    Git::applyStash(entry.value(), true, here);
    EXPECT_EQ(repo.read("a/new"), "mine\n");
}

TEST_F(Stashes, ShowTheirFiles) {
    repo.write("file10", "1\n2\n");
    repo.write("file9", "1\n");
    repo.write("a", "1\n2\n");
    const StashEntry entry = Git::stash("", true, here).value();
    const test::Host host;
    const QList<FileChange> files = Git::stashChanges(entry, here);
    ASSERT_EQ(files.size(), 3);
    EXPECT_EQ(files, Git::stashChanges(entry, host.location(repo.path())));
    EXPECT_EQ(files[0].kind, FileChange::Kind::modified);
    // Numbers in names are compared by value, so "file9" comes before "file10". The last entry is
    // thus "file10" with its two new lines.
    EXPECT_EQ(files[1].path, "file9");
    EXPECT_EQ(files[2].kind, FileChange::Kind::untracked);
    EXPECT_EQ(files[2].additions, 2);
}

// Git may keep a file in another form than the one on the disk.
TEST_F(Stashes, TellWhoseChangesTheyHaveTaken) {
    // In the fourth case the edited text ends its lines in another way than a checkout would write
    // them, yet it must be recognised. The texts in UTF-16 need their length of 6 bytes, since a
    // string literal alone would end at its first zero byte.
    const struct {
        const char* name;
        QByteArray attributes, committed, edited;
        QList<QStringList> settings = {};
    } cases[] = {
        {"as it is", "", "1\n", "2\n"},
        {"line ends by an attribute", "* text eol=crlf", "1\r\n", "2\r\n"},
        {"line ends by a setting", "", "1\r\n", "2\r\n", {{"core.autocrlf", "true"}}},
        {"line ends that Git would write otherwise", "* text eol=crlf", "1\r\n", "2\n"},
        {"another encoding", "* working-tree-encoding=UTF-16LE-BOM", {"\xFF\xFE"
                                                                      "1\0\n\0",
                                                                      6},
         {"\xFF\xFE"
          "2\0\n\0",
          6}},
        {"a filter", "* filter=up", "A\n", "B\n", {{"filter.up.clean", "tr A-Z a-z"}, {"filter.up.smudge", "tr a-z A-Z"}}},
    };
    const test::Host host;
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        const test::Repository repo;
        for (const QStringList& setting : each.settings) repo.git(QStringList{"config"} + setting);
        repo.write(".gitattributes", each.attributes);
        repo.commit("first", "a", each.committed);
        repo.commit("second", "b", "b\n");
        repo.write("a", each.edited);
        // Sets "a" back from `edited` to `committed` on the disk, which is the change to be traced
        // back below.
        repo.git({"stash"});
        for (const Location& place : {repo.location(), host.location(repo.path())}) {
            // The older text comes second and the newer one third. If a stash took the file from
            // the one to the other, the answer is the text that the stash was based on, in the
            // form that it has on the disk.
            EXPECT_EQ(Git::beforeStash("a", each.edited, each.committed, place), each.committed);
            // Three that must find nothing: a text that was not stashed, a file that was not set
            // back, and a file that no stash contains.
            EXPECT_EQ(Git::beforeStash("a", each.edited + each.edited, each.committed, place), std::nullopt);
            EXPECT_EQ(Git::beforeStash("a", each.edited, each.edited, place), std::nullopt);
            EXPECT_EQ(Git::beforeStash("b", "b\n", "b\n", place), std::nullopt);
        }
        // Puts another stash on top that does not have "a", so looking at the newest one alone
        // would not do.
        repo.write("b", "B\n");
        repo.git({"stash"});
        for (const Location& place : {repo.location(), host.location(repo.path())})
            EXPECT_EQ(Git::beforeStash("a", each.edited, each.committed, place), each.committed) << "one stash after another";
    }
}

// Else its files would seem to have been new, and somebody's text is joined with nothing: all of it stood there twice.
TEST_F(Stashes, AreReadWholeWhileAnotherGitTakesThemBack) {
    const test::Repository repo;
    repo.git({"config", "filter.up.clean", "tr A-Z a-z"});
    repo.git({"config", "filter.up.smudge", "tr a-z A-Z"});
    repo.write(".gitattributes", "* filter=up");
    repo.commit("first", "a", "A\n");
    repo.write("a", "B\n");
    repo.git({"stash"});
    // Set after the stash was made, as the filter runs for that too. From here on, converting a
    // text with it drops the stash in the middle of the reading. The objects of a dropped stash
    // stay in the repository for a while, so the answer can still be complete.
    repo.git({"config", "filter.up.clean", "git stash drop --quiet; tr A-Z a-z"});
    EXPECT_EQ(Git::beforeStash("a", "B\n", "A\n", repo.location()), "A\n");
}

// All working trees have one list of stashes.
TEST_F(Stashes, AreYoungForAMomentWhereTheyWereMade) {
    const test::Folder folder;
    repo.git({"worktree", "add", "--quiet", folder.path("other")});
    const Location other = Location::folder(folder.path("other"));
    EXPECT_EQ(Git::youngStashes(0, here), QStringList());
    repo.write("new", "new\n");
    const StashEntry entry = stash("a", "2\n");
    EXPECT_EQ(Git::youngStashes(0, here), QStringList(entry.hash));
    // The same list read from the other working tree: the stash was made on "main" here, so it
    // does not count there.
    EXPECT_EQ(Git::youngStashes(0, other), QStringList());
    // The limit is in seconds and excludes itself: a stash made in that very second is not young
    // any more.
    EXPECT_EQ(Git::youngStashes(entry.date.toSecsSinceEpoch(), here), QStringList());
    const auto changed = Git::fileInStash(entry.hash, "a", here), same = Git::fileInStash(entry.hash, "b", here);
    EXPECT_EQ(changed.before, "1\n");
    EXPECT_EQ(changed.stashed, "2\n");
    // "b" is the same in the stash as in its base, so there is no stashed version of it to tell
    // of.
    EXPECT_EQ(same.stashed, std::nullopt);
    repo.git({"checkout", "--quiet", "--detach"});             // as during a rebase, which may stop for long
    // The stash names "main", which is no longer checked out, but still belongs to this working
    // tree.
    EXPECT_EQ(Git::youngStashes(0, here).size(), 1);
    const StashEntry later = stash("a", "3\n");
    EXPECT_EQ(Git::youngStashes(0, here).value(0), later.hash);
}

TEST_F(Stashes, KnowTheirBranch) {
    struct Case {
        QString message;
        std::optional<QString> branch;
        QString text;
    };
    // The branch ends at the first ": ", so "On main: half: done" gives "main" and "half: done".
    // "(no branch)" is Git's wording for a detached head and yields none. Where nothing follows
    // the colon, the whole message is shown instead of an empty text.
    const Case cases[] = {
        {"WIP on feature/x: 1a2b3c4 Subject: more", "feature/x", "1a2b3c4 Subject: more"},
        {"On main: half: done", "main", "half: done"},
        {"On (no branch): x", {}, "x"},
        {"On main: ", "main", "On main: "},
        {"On its own", {}, "On its own"},
        {"Stored: by hand", {}, "Stored: by hand"},
    };
    for (const Case& each : cases) {
        const StashEntry entry{.message = each.message};
        EXPECT_EQ(entry.branch(), each.branch) << qPrintable(each.message);
        EXPECT_EQ(entry.shortMessage(), each.text);
    }
}

}  // namespace
}  // namespace qorv
