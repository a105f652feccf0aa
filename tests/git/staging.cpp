// Whole files into the index, out of it, and back by the snapshot of the step.

#include "git/committing/Staging.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "platform/files/paths.h"
#include "sound_repository.h"
#include "support/sshd.h"

namespace qorv {
namespace {

using WorkingTree::IndexSnapshot;

// Expects the snapshot to cover the same paths before and after, and the index to hold its after
// state at that moment, so steps have to be undone in reverse order. A mismatch marks the test as
// failed, yet the old entries are written back all the same.
void undo(const IndexSnapshot& snapshot, const Location& repo) {
    EXPECT_EQ(snapshot.before.keys(), snapshot.after.keys());
    EXPECT_EQ(WorkingTree::indexEntries(snapshot.after.keys(), repo), snapshot.after);
    WorkingTree::writeIndexEntries(snapshot.before, repo);
}

TEST(Staging, TakesNamesAsTheyAre) {
    // Names that Git would take for something else if they came to it raw: a pattern, an option, a
    // pathspec with magic, a name that it quotes, a byte that is not UTF-8, a line break.
    const QStringList names = {"two words", "a*b", "-n", ":(top)x", "[id].tsx", "日本\"語", pathFromBytes("caf\xe9"),
                               "line\nbreak", "in/a folder/x"};
    const test::Host host;
    const test::SoundRepository repo;
    // This changed file matches the pattern "a*b". Were that name expanded, "axb" would be staged
    // as well and the list of names below would hold two.
    repo.commit("base", "axb", "1");
    repo.write("axb", "2");
    for (const QString& name : names) repo.write(name, "new");
    const QString before = repo.changes();
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        for (const QString& name : names) {
            const IndexSnapshot step = WorkingTree::stage({{.path = name, .kind = FileChange::Kind::untracked}}, location);
            // With -z Git writes names unquoted and ends each with a zero byte, so one name and
            // one zero byte prove that nothing else was staged.
            EXPECT_EQ(repo.git({"diff", "--cached", "--name-only", "-z"}), name + QChar(0));
            undo(step, location);
            EXPECT_EQ(repo.changes(), before);
        }
    }
}

TEST(Staging, FollowsWhatBecameOfFiles) {
    const test::Host host;
    const test::SoundRepository repo;
    repo.write("old", "a name of its own");
    repo.replaceFilesAndFolders();
    repo.git({"mv", "old", "new"});
    // Puts the index back to the last commit while the disk keeps the new name, so the move is not
    // staged yet.
    repo.git({"reset", "--quiet"});
    const QString before = repo.changes();

    // One by one as well as together: a row of the list may be staged alone.
    for (const FileChange& change : repo.allChanges()) {
        for (const Location& location : {repo.location(), host.location(repo.path())}) {
            const IndexSnapshot step = WorkingTree::stage({change}, location);
            EXPECT_NE(repo.changes(), before) << qPrintable(change.path);
            undo(step, location);
            EXPECT_EQ(repo.changes(), before) << qPrintable(change.path);
        }
    }
    const IndexSnapshot all = WorkingTree::stage(repo.allChanges(), repo.location());
    EXPECT_EQ(repo.changes(),
              "A  elsewhere/x\nD  file\nA  file/in\nA  folder\nD  folder/x\nA  linked\nD  linked/x\nR  old -> new");

    // One row is given, but a rename concerns two entries: "new" leaves the index and "old"
    // returns to it. As "old" is not on the disk, it then shows as deleted there.
    const IndexSnapshot rename = WorkingTree::unstage({repo.change("new")}, repo.location());
    EXPECT_EQ(rename.before.keys(), QStringList({"new", "old"}));
    EXPECT_TRUE(repo.changes().contains(" D old"));
    // The later step goes first: it brings the index back to what `all` left behind, which the
    // next undo checks.
    undo(rename, repo.location());
    undo(all, repo.location());
    EXPECT_EQ(repo.changes(), before);
}

TEST(Staging, KeepsStagedFilesThatMakeWay) {
    const test::SoundRepository repo;
    repo.commit("base", "place", "1");
    repo.remove("place");
    repo.write("place/in", "staged");
    repo.git({"add", "--all"});
    // Differs from the staged text, so that an undo which took the file from the disk would be
    // noticed at the end.
    repo.write("place/in", "on disk");
    const QString before = repo.changes();
    const FileChange gone = repo.staged("place");
    undo(WorkingTree::stage({gone}, repo.location()), repo.location());      // nothing left to do, and a folder stands there
    EXPECT_EQ(repo.changes(), before);
    // An index cannot hold "place" beside "place/in". Bringing the old file back must therefore
    // not cost the staged text of the new one once the step is undone.
    undo(WorkingTree::unstage({gone}, repo.location()), repo.location());
    EXPECT_EQ(repo.changes(), before);
    EXPECT_EQ(repo.git({"show", ":place/in"}), "staged");
}

TEST(Staging, WorksBeforeTheFirstCommitAndWithManyFiles) {
    // Object names are 40 hex digits long with SHA-1 and 64 with SHA-256. Without a commit there
    // is no older version to return to, so unstaging has to remove the entries.
    for (const char* format : {"--object-format=sha1", "--object-format=sha256"}) {
        const test::SoundRepository repo({format});
        QList<FileChange> changes;
        for (int i = 0; i < 300; i++) {
            changes.append({.path = QString("file%1").arg(i), .kind = FileChange::Kind::untracked});
            repo.write(changes.last().path, "x");
        }
        const QString before = repo.changes();
        WorkingTree::stage(changes, repo.location());
        repo.write("other", "x");
        repo.git({"add", "other"});
        const IndexSnapshot step = WorkingTree::unstage(changes, repo.location());
        EXPECT_EQ(repo.changes(), "A  other\n" + before);
        undo(step, repo.location());
        // The 300 files and "other" are 301 names, with 300 line breaks between them, as the last
        // one is cut off.
        EXPECT_EQ(repo.git({"diff", "--cached", "--name-only"}).count('\n'), 300);
    }
}

TEST(Staging, UnstagesNothingWhenItCannotKnowTheLastCommit) {
    const test::SoundRepository repo;
    repo.commit("base", "file", "1");
    repo.write("file", "2");
    repo.git({"add", "file"});
    const QByteArray branch = repo.read(".git/refs/heads/main");
    repo.write(".git/refs/heads/main", "");        // as a power failure leaves it
    // An unreadable branch must not pass for a repository before its first commit, or the entry
    // would be removed as if the file were new. The status below shows that it is still staged.
    EXPECT_THROW(WorkingTree::unstage({{.path = "file"}}, repo.location()), Git::Failure);
    repo.write(".git/refs/heads/main", branch);
    EXPECT_EQ(repo.changes(), "M  file");

    const test::Folder nothing;
    EXPECT_THROW(WorkingTree::head(nothing.location()), Git::Failure);
}

TEST(Staging, NeverStagesTheEmptyVersionOfAnAnnouncedFile) {
    const test::Host host;
    const test::SoundRepository repo;
    repo.write("new", "1\n2\n");
    // Git notes such a file in the index with empty contents. Undoing has to restore that mark
    // too: a plain empty entry would show as "AM" instead of " A".
    repo.git({"add", "--intent-to-add", "new"});
    const FileChange change = repo.unstaged("new");
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        undo(WorkingTree::stage({change}, location), location);
        EXPECT_EQ(repo.changes(), " A new");
        undo(WorkingTree::stageLines({{.line = 1, .text = "2"}}, change, location), location);
        EXPECT_EQ(repo.changes(), " A new");
    }
}

TEST(Staging, LeavesOutWhatHasGoneMeanwhile) {
    const test::SoundRepository repo;
    repo.write("here", "x");
    // The first file was never written, like one deleted after the list was read. It is passed
    // over without an error, and the other is still staged.
    const QList<FileChange> changes = {{.path = "gone", .kind = FileChange::Kind::untracked}, repo.change("here")};
    WorkingTree::stage(changes, repo.location());
    EXPECT_EQ(repo.changes(), "A  here");
}

}  // namespace
}  // namespace qorv
