/*
 * Checks how the records of Git's status become a list of changes, and how line counts, staged and
 * unstaged halves and fresh file times are added. The parser is fed by hand with records ended by
 * zero bytes; the other tests build real repositories and change them step by step. Changes are
 * turned into one line of text each, so that whole lists can be compared. Counting comes after the
 * status, as it fills in the changes found there, and what it returns can be handed to the next
 * count to spare unchanged files.
 */
#include "git/status/RepoStatus.h"

#include "git/Git.h"
#include "git/status/LineCounts.h"
#include "git/status/StaleIndex.h"
#include "halves.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <unistd.h>

namespace qorv {
namespace {

using Kind = FileChange::Kind;
using test::Host;
using test::Repository;

// Ends the last record with a zero byte too, as Git does with -z.
QByteArray joined(const QList<QByteArray>& records) { return records.join('\0') + '\0'; }

// Gives for instance "R RM +6 -4 new < old": kind, state in the index and on the disk, lines added
// and deleted, path and old path. A question mark stands for lines that were not counted.
QString described(const FileChange& change) {
    const auto count = [](const std::optional<int>& lines) { return lines ? QString::number(*lines) : QString("?"); };
    // Indexed by the value of the enumeration, so the letters have to follow the order of
    // `FileChange::Kind` and grow with it.
    const QString kinds = "MADRN!";
    return QString("%1 %2%3 +%4 -%5 %6%7")
        .arg(kinds[int(change.kind)])
        .arg(change.indexState)
        .arg(change.worktreeState)
        .arg(count(change.additions), count(change.deletions), shownPath(change.path))
        .arg(change.oldPath ? " < " + *change.oldPath : QString());
}

QStringList described(const QList<FileChange>& changes) {
    QStringList all;
    for (const FileChange& change : changes) all.append(described(change));
    return all;
}

// The counts go into the changes and, if `split` is set, into the halves as well.
RepoStatus counted(bool split, const Location& repo) {
    RepoStatus status = Git::status({}, split, repo);
    Git::countLines(status, {}, repo);
    return status;
}

TEST(Status, ReadsTheHeaders) {
    // "+3 -12" is read as 3 ahead and 12 behind, both without a sign. The line about stashes is
    // passed over.
    const RepoStatus status = Git::parseStatus(joined({"# branch.oid 1234567890", "# branch.head my-branch",
                                                       "# branch.upstream origin/main", "# branch.ab +3 -12", "# stash 2"}));
    EXPECT_EQ(status.branch, "my-branch");
    EXPECT_EQ(status.headOID, "1234567890");
    EXPECT_EQ(status.upstream, "origin/main");
    EXPECT_EQ(status.ahead, 3);
    EXPECT_EQ(status.behind, 12);

    // The words in parentheses are what Git writes in place of a hash or a name, and must not be
    // taken for either.
    const RepoStatus other = Git::parseStatus(joined({"# branch.oid (initial)", "# branch.head (detached)"}));
    EXPECT_TRUE(other.isInitial);
    EXPECT_FALSE(other.headOID || other.branch || other.upstream);
}

TEST(Status, TellsWhatHappenedFromTheLetters) {
    // A path runs to the end of its record, blanks included. The state on the disk decides first:
    // a file that was added and then deleted ("AD") counts as deleted. A change of type counts as
    // modified, a copy as added without an old path, and a conflict reads "UU" whichever letters
    // Git gave.
    const std::pair<const char*, const char*> cases[] = {
        {"1 .M N... 1 1 1 a b with space.txt", "M  M +? -? with space.txt"},
        {"1 AM N... 1 1 1 a b x", "A AM +? -? x"},
        {"1 AD N... 1 1 1 a b x", "D AD +? -? x"},
        {"1 .T N... 1 1 1 a b x", "M  T +? -? x"},
        {"2 R. N... 1 1 1 a b R100 new name.txt", "R R  +? -? new name.txt < old"},
        {"2 RD N... 1 1 1 a b R100 new", "D RD +? -? new < old"},
        {"2 C. N... 1 1 1 a b C100 copy", "A C  +? -? copy"},
        {"u AA N... 1 1 1 1 a b c both", "! UU +? -? both"},
        {"? dir/some new.txt", "N ?? +? -? dir/some new.txt"},
    };
    // Renames and copies have their old path in a record of its own, so "old" follows each line.
    // After other lines it is a record that is not understood, and is skipped.
    for (const auto& [record, expected] : cases)
        EXPECT_THAT(described(Git::parseStatus(joined({record, "old"})).changes), testing::ElementsAre(QString(expected)))
            << record;
}

TEST(Status, SkipsWhatItDoesNotUnderstandButNeverLosesItsPlace) {
    // A rename that cannot be read still uses up the record after it. Otherwise that old path,
    // which begins with "? " here, would be listed as an untracked file.
    const RepoStatus status =
        Git::parseStatus(joined({"1 .M N... too short", "2 R. N... too short", "? the old path of the line before", "! ignored",
                                 "u", "?", "1 .M S.M. 1 1 1 a b module"}));
    ASSERT_EQ(status.changes.size(), 1);
    EXPECT_EQ(status.changes[0].path, "module");
    // The third field begins with "S" for a submodule and is "N..." for other files.
    EXPECT_TRUE(status.changes[0].isSubmodule);
}

TEST(Status, SplitsChangesByTheirSides) {
    RepoStatus status =
        Git::parseStatus(joined({"1 MM N... 1 1 1 a b both", "1 A. N... 1 1 1 a b added", "1 .D N... 1 1 1 a b gone",
                                 "2 RM N... 1 1 1 a b R90 new", "old", "? fresh", "u UU N... 1 1 1 1 a b c fight"}));
    // "MM" and "RM" go into both halves. The old path stays with the staged half, where the rename
    // happened; the other half is a plain change of "new". A conflict is listed as unstaged.
    status.halves = Git::splitChanges(status.changes);
    const QList<FileChange> staged = test::staged(status), unstaged = test::unstaged(status);
    EXPECT_THAT(described(staged), testing::ElementsAre("A A  +? -? added", "M MM +? -? both", "R RM +? -? new < old"));
    EXPECT_THAT(described(unstaged), testing::ElementsAre("M MM +? -? both", "! UU +? -? fight", "N ?? +? -? fresh",
                                                          "D  D +? -? gone", "M RM +? -? new"));
    EXPECT_EQ(status.conflictCount(), 1);

    using Share = FileChange::IndexShare;
    QMap<QString, std::optional<Share>> shares;
    for (const FileChange& change : status.changes) shares[change.path] = change.indexShare();
    // "all" means that the disk has nothing beyond the index, "part" that it has. Where nothing is
    // staged, in a conflict, and for an entry of a half, there is no share.
    EXPECT_EQ(shares["added"], Share::all);
    EXPECT_EQ(shares["both"], Share::part);
    EXPECT_FALSE(shares["gone"] || shares["fresh"] || shares["fight"] || staged[0].indexShare());
}

TEST(Status, OfAWorkingTreeWithEverything) {
    const Repository repo;
    const QString latin1 = pathFromBytes("caf\xe9.txt"), broken = "two\nlines", option = "-n";
    // The last line is the name itself, so no two files are alike and the rename can be matched
    // with one source.
    for (const QString& name : {QString("file10"), QString("file2"), QString("moved"), QString("gone"), QString("image")})
        repo.write(name, "1\n2\n3\n4\n5\n" + name.toUtf8() + '\n');
    repo.commit("first");
    // Takes the sixth line away in the index, then adds two on the disk. That makes +0 -1 staged,
    // +2 -0 unstaged, and +2 -1 against the commit. The last line counts although no line break
    // ends it.
    repo.write("file10", "1\n2\n3\n4\n5\n");
    repo.git({"add", "file10"});
    repo.write("file10", "1\n2\n3\n4\n5\nmore\nand more");
    repo.write("file2", "");
    repo.git({"mv", "moved", "target"});
    repo.remove("gone");
    repo.write("image", QByteArray("\0\1", 2));
    repo.write(latin1, "a\nb");
    repo.write(broken, "");
    repo.write(option, "x\n");
    repo.write("binary", QByteArray("\0\1", 2));
    // Text in UTF-16 with a byte order mark: its zero bytes do not make it binary, unlike those of
    // the file before.
    repo.write("wide", QByteArray("\377\376a\0\n\0", 6));
    // One byte more than 512 * 1024 and the lines are not counted; "full" has exactly that size
    // and still is, with 524288 lines.
    repo.write("large", QByteArray(512 * 1024 + 1, '\n'));
    repo.write("full", QByteArray(512 * 1024, '\n'));
    // Reading through this link would never come to an end, so it must be listed without a count.
    ASSERT_EQ(symlink("/dev/zero", repo.path("endless").toUtf8()), 0);

    const RepoStatus status = counted(true, repo.location());
    EXPECT_EQ(status.branch, "main");
    EXPECT_EQ(status.headOID, repo.head());
    EXPECT_THAT(described(status.changes),
                testing::UnorderedElementsAre(
                    "M  M +0 -6 file2", "M MM +2 -1 file10", "R R  +0 -0 target < moved", "D  D +0 -6 gone", "M  M +? -? image",
                    "N ?? +2 -0 " + shownPath(latin1), "N ?? +0 -0 " + shownPath(broken), "N ?? +1 -0 -n", "N ?? +? -? binary",
                    "N ?? +2 -0 wide", "N ?? +? -? large", "N ?? +524288 -0 full", "N ?? +? -? endless"));
    EXPECT_THAT(described(test::staged(status)), testing::ElementsAre("M MM +0 -1 file10", "R R  +0 -0 target < moved"));
    EXPECT_TRUE(described(test::unstaged(status)).contains("M MM +2 -0 file10"));

    QStringList names;
    for (const FileChange& change : status.changes) names.append(change.path);
    // By the value of the number: compared as plain text, "file10" would come first.
    EXPECT_LT(names.indexOf("file2"), names.indexOf("file10"));
    EXPECT_TRUE(names.contains(latin1));
    Git::run({"add", "--", latin1}, repo.location());  // the very same bytes
}

TEST(Status, OfRepositoriesWithoutACommitCountsAgainstNothing) {
    // Without a commit, the files are compared with an empty tree, whose object name depends on
    // the hash that the repository uses.
    for (const QString format : {"sha1", "sha256"}) {
        const Repository repo({"--object-format=" + format});
        EXPECT_TRUE(Git::status({}, false, repo.location()).isInitial);
        repo.write("new", "a\nb\n");
        repo.git({"add", "new"});
        EXPECT_THAT(described(counted(false, repo.location()).changes), testing::ElementsAre("A A  +2 -0 new"));
    }
}

// The branch of a contributor follows that of the project, and is pushed to a fork.
TEST(Status, CountsWhatIsStillToBePushedToAFork) {
    const Repository project({"--bare"}), fork({"--bare"}), repo;
    repo.commit("First");
    repo.git({"remote", "add", "origin", project.path()});
    repo.git({"remote", "add", "fork", fork.path()});
    repo.git({"push", "--quiet", "--set-upstream", "origin", "main"});
    repo.git({"config", "remote.pushDefault", "fork"});
    const Host host;
    RepoStatus status;
    // Hands in the status from the time before, so that an outdated count carried over from it
    // would be noticed. The answer through the host, which is given no earlier status, has to
    // agree.
    const auto toPush = [&] {
        status = Git::status({}, false, repo.location(), status);
        const RepoStatus there = Git::status({}, false, host.location(repo.path()));
        EXPECT_EQ(there.ahead, status.ahead);
        if (status.ahead > 0) EXPECT_EQ(there.pushedTo, status.pushedTo);
        return status.ahead;
    };
    // Nothing is in the fork yet, but the commit is already in the project that the branch
    // follows, so none is left to push.
    EXPECT_EQ(toPush(), 0);
    repo.commit("Second");
    EXPECT_EQ(toPush(), 1);
    EXPECT_EQ(status.pushedTo, "fork/main");
    repo.git({"push", "--quiet", "fork", "main"});
    EXPECT_EQ(toPush(), 0);
    // Sets the fork back by one commit. Neither the branch nor its upstream has moved, so the
    // count must not be kept just because these are the same.
    repo.git({"push", "--quiet", "--force", "fork", "main~1:main"});       // of which Git's own status does not tell
    EXPECT_EQ(toPush(), 1);
    repo.git({"push", "--quiet", "fork", "main"});
    EXPECT_EQ(toPush(), 0);
    repo.commit("Third");
    EXPECT_EQ(toPush(), 1);

    // Begun here from another branch, which `branch.autoSetupMerge=always` lets it follow.
    repo.git({"config", "--unset", "remote.pushDefault"});
    repo.git({"switch", "--quiet", "-c", "topic", "--track", "main"});
    repo.commit("Fourth");
    // "origin/topic" does not exist yet, so the count goes against the local "main" that the
    // branch follows: one commit, though two more of "main" are not in "origin" either.
    EXPECT_EQ(toPush(), 1);
    EXPECT_EQ(status.pushedTo, "origin/topic");
    repo.git({"push", "--quiet", "origin", "topic"});
    // The branch is still one commit ahead of "main", but it is what was pushed to that counts.
    EXPECT_EQ(toPush(), 0);
}

TEST(Status, NamesTheOperationInProgress) {
    const Repository repo;
    const Location gitDirectory = repo.location().child(".git");
    repo.makeConflict();
    const RepoStatus merging = Git::status(gitDirectory, false, repo.location());
    EXPECT_EQ(merging.operation, RepoOperation::merge);
    EXPECT_EQ(merging.conflictCount(), 1);
    // Without the Git directory, the operation is not looked up, although the merge is still under
    // way.
    EXPECT_FALSE(Git::status({}, false, repo.location()).operation);

    const std::pair<QStringList, RepoOperation> others[] = {{{"rebase", "side"}, RepoOperation::rebase},
                                                            {{"cherry-pick", "side"}, RepoOperation::cherryPick},
                                                            {{"revert", "--no-edit", "HEAD~1"}, RepoOperation::revert}};
    for (const auto& [arguments, operation] : others) {
        // Ends what is left of the merge and starts each operation from the same state.
        repo.git({"reset", "--quiet", "--hard", "main"});
        // Exit code 1 tells that the command has stopped at a conflict, so its operation is still
        // in progress when it is asked for.
        EXPECT_EQ(repo.status(arguments), 1);
        EXPECT_EQ(Git::currentOperation(gitDirectory), operation);
        repo.git({arguments[0], "--abort"});
    }
    EXPECT_EQ(Git::currentOperation(gitDirectory), std::nullopt);
}

TEST(Status, FailsClearlyWhereNoRepositoryIs) {
    const test::Folder folder;
    EXPECT_THROW(Git::status({}, false, folder.location()), Git::Failure);
    // Git cannot even be started in a folder that is missing, which is another error than Git's
    // own refusal above.
    EXPECT_THROW(Git::status({}, false, folder.location().child("missing")), process::LaunchError);

    const Repository damaged;
    damaged.commit("first", "file", "x");
    damaged.write(".git/index", "nonsense");
    // A damaged index must not look like a working tree without changes.
    EXPECT_THROW(Git::status({}, false, damaged.location()), Git::Failure);
}

// A deleted file looks like the source of one that the other side has changed, and Git then lists neither as deleted.
TEST(Status, ListsADeletedFileBesideAConflict) {
    const Repository repo;
    const QByteArray text = "1\n2\n3\n4\n5\n6\n7\n8\n";
    // Has the same text as "fought" in the first commit, which makes the two look like a rename.
    repo.write("gone", text);
    repo.commit("first", "fought", text);
    repo.git({"checkout", "--quiet", "-b", "side"});
    repo.commit("change", "fought", text + "9\n");
    repo.git({"checkout", "--quiet", "main"});
    repo.remove("fought");
    repo.commit("delete");
    EXPECT_EQ(repo.status({"merge", "side"}), 1);
    repo.remove("gone");
    EXPECT_THAT(described(Git::status({}, false, repo.location()).changes),
                testing::ElementsAre("! UU +? -? fought", "D  D +? -? gone"));
}

// A checkout leaves the folder of a submodule where it was. The next commit would bring its newer commit into the older branch.
TEST(Status, TellsASubmoduleThatWasLeftFromOneThatWasMoved) {
    const Repository part, repo;
    part.commit("first");
    repo.git({"clone", "--quiet", part.path(), "part"});
    repo.commit("First of the part");
    repo.git({"branch", "release"});
    repo.git({"-C", "part", "commit", "--quiet", "--allow-empty", "--message=second"});
    const auto isBehind = [&] {
        const QList<FileChange> changes = Git::status({}, false, repo.location()).changes;
        // The size is checked first, as the list is empty when the submodule is where the commit
        // has it.
        return changes.size() == 1 && changes[0].isBehind;
    };
    // The folder has the second commit and the index names the first. It is the same pair after
    // the switch below, so what tells them apart is that a commit of the project has recorded the
    // second by then.
    EXPECT_FALSE(isBehind());
    repo.commit("Second of the part");
    repo.git({"switch", "--quiet", "release"});
    EXPECT_TRUE(isBehind());
    repo.git({"-C", "part", "commit", "--quiet", "--allow-empty", "--message=third"});
    // With a commit of its own that no branch of the project has recorded, it has been moved on
    // purpose again.
    EXPECT_FALSE(isBehind());
}

TEST(StaleIndex, LearnsTheTimesOfFilesInNobodysWay) {
    const Repository repo;
    for (const char* name : {"a", "b", "changed"}) repo.write(name, "text\n");
    repo.commit("first");
    // The index remembers the time of each file. With another one, Git cannot trust the entry
    // without reading the file.
    for (const char* name : {"a", "b", "changed"})
        files::setTime(repo.path(name), 1'600'000'000'000'000'000);    // as after a copy
    repo.write("changed", "TEXT\n");               // of the same length
    const Location directory = repo.location().child(".git");
    // `diff-files` goes by the remembered times and does not compare contents by itself, so
    // unchanged files are listed too.
    const auto stale = [&] { return repo.git({"diff-files", "--name-only"}).split('\n', Qt::SkipEmptyParts); };
    ASSERT_EQ(stale().size(), 3);

    auto fresh = Git::FreshIndex::make(directory, repo.location());
    ASSERT_TRUE(fresh);
    repo.write(".git/index.lock", "of somebody else");
    // The lock belongs to another program: the new index is not put in place, and the lock stays
    // as it was. The same object may try again once the lock has gone.
    EXPECT_FALSE(fresh->putInPlace());
    EXPECT_EQ(repo.read(".git/index.lock"), "of somebody else");
    repo.remove(".git/index.lock");
    EXPECT_TRUE(fresh->putInPlace());
    EXPECT_FALSE(fresh->putInPlace());              // not over an index that has changed
    // Destroying it has to clear away its temporary file, which the listing at the end looks for.
    fresh.reset();
    // "changed" keeps its old size, so it takes a look at the contents to see that its entry must
    // not be refreshed.
    EXPECT_THAT(stale(), testing::ElementsAre("changed"));
    const auto left = files::list(repo.path(".git"));
    EXPECT_TRUE(std::ranges::none_of(*left, [](const files::Entry& entry) { return entry.name.startsWith("index."); }));
}

TEST(LineCounts, AreKnownUntilTheFileChanges) {
    const Repository repo;
    for (const char* name : {"a", "b", "c"}) repo.write(name, "1\n2\n");
    repo.commit("first");
    repo.write("a", "1\n");
    repo.write("b", "1\n2\n3\n");
    repo.write("new", "x\n");
    RepoStatus status = Git::status({}, false, repo.location());
    Git::KnownCounts known = Git::countLines(status, {}, repo.location());
    const QList<FileChange> all = status.changes;
    EXPECT_THAT(described(all), testing::ElementsAre("M  M +0 -1 a", "M  M +1 -0 b", "N ?? +1 -0 new"));

    status = Git::status({}, false, repo.location());
    // Fills in what is known without counting, and for unchanged files this gives the same list as
    // before.
    Git::putCounts(status, known);
    EXPECT_EQ(status.changes, all);
    // A wrong number on purpose. That +7 comes out below proves that the known count was used.
    known["a"].additions = 7;                      // would be counted anew
    known = Git::countLines(status, known, repo.location());
    EXPECT_THAT(described(status.changes), testing::ElementsAre("M  M +7 -1 a", "M  M +1 -0 b", "N ?? +1 -0 new"));

    repo.write("a", "");
    // The commit takes in the empty "a" as well, so just "b" differs afterwards: three lines are
    // now one, which makes -2. Its known count of +1 is outdated.
    repo.commit("second", "b", "1\n2\n3\n");     // "a" is committed empty, "b" with three lines
    repo.write("b", "1\n");
    status = Git::status({}, false, repo.location());
    known = Git::countLines(status, known, repo.location());
    EXPECT_THAT(described(status.changes), testing::ElementsAre("M  M +0 -2 b"));
    // Files that have no changes any more are dropped, so what is known does not grow without end.
    EXPECT_EQ(known.size(), 1);
}

// As the viewer shows it, whatever `diff` makes of it.
TEST(LineCounts, CompareARenamedFileWithTheOldOne) {
    const Repository repo;
    repo.commit("first", "old", "1\n2\n3\n4\n5\n");
    repo.git({"mv", "old", "new"});
    // Five lines against seven with just the first in common: +6 -4. Compared with the staged
    // "new" it would be the same, but compared with nothing it would be +7.
    repo.write("new", "1\na\nb\nc\nd\ne\nf\n");
    EXPECT_THAT(described(counted(false, repo.location()).changes), testing::ElementsAre("R RM +6 -4 new < old"));
}

TEST(LineCounts, SurviveAFilterThatFails) {
    const Repository repo;
    for (const char* name : {"a", "b", "c", "d"}) repo.write(name, "1\n");
    repo.commit("first");
    repo.write(".gitattributes", "c filter=broken\n");
    repo.git({"config", "filter.broken.clean", "false"});
    // A required filter that fails is an error for Git, not a reason to take the file unfiltered.
    // One such file must cost its own count alone, also for "d", which comes after it.
    repo.git({"config", "filter.broken.required", "true"});
    for (const char* name : {"a", "b", "c", "d"}) repo.write(name, "1\n2\n");
    EXPECT_THAT(described(counted(false, repo.location()).changes),
                testing::ElementsAre("N ?? +1 -0 .gitattributes",
                                     "M  M +1 -0 a", "M  M +1 -0 b", "M  M +? -? c", "M  M +1 -0 d"));
}

}  // namespace
}  // namespace qorv
