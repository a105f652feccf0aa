// Throwing changes away, and what the record keeps of them.

#include "git/files/RollBack.h"

#include "git/Git.h"
#include "git/files/HunkRollBack.h"
#include "git/files/Undoing.h"
#include "platform/files/files.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using WorkingTree::Entry;
using WorkingTree::RolledBack;

const QString nothing = "Nothing here can be rolled back.";

const Entry& entryOf(const QString& path, const RolledBack& done) {
    const auto found = std::ranges::find(done.record.entries, path, &Entry::path);
    if (found == done.record.entries.end()) throw Error{"no entry of " + path};
    return *found;
}

QByteArray backupOf(const QString& path, const RolledBack& done) {
    return files::read(entryOf(path, done).backup.value().path(), 1000).bytes;
}

class RollBack : public testing::Test {
   protected:
    QList<FileChange> split() const {
        const RepoStatus status = Git::status({}, true, repo.location());
        return status.halves;
    }
    const test::SoundRepository repo;
    const Location here = repo.location();
};

// Git would go on to call it changed, since it would commit other line endings.
TEST_F(RollBack, EndsTheChangeOfAFileThatAttributesWouldConvert) {
    const QString name = "a \"[b]\\ ";
    for (const QString& each : {name, QString("other")}) repo.write(each, "1\r\n");
    repo.commit("base");
    repo.write(".git/info/attributes", "* text\n");
    for (const QString& each : {name, QString("other")}) repo.write(each, "mine\r\n");
    repo.write("other", "1\r\n");
    const RolledBack done = WorkingTree::rollBackToHead({repo.change(name)}, here);
    EXPECT_EQ(repo.changes(), " M other") << "somebody may want to commit its line endings";
    EXPECT_EQ(repo.read(name), "1\r\n");
    WorkingTree::undo(done.record);
    EXPECT_EQ(repo.read(name), "mine\r\n");
}

TEST_F(RollBack, FollowsTheStageOfEachFile) {
    const test::Host host;
    for (const char* name : {"both", "unstaged", "it's gone", "old", "half"}) repo.write(name, "base");
    repo.commit("base");
    for (const Location& location : {here, host.location(repo.path())}) {
        for (const char* name : {"both", "half"}) repo.write(name, "staged");
        repo.write("added", "added");
        repo.git({"add", "."});
        repo.git({"mv", "old", "new"});
        for (const char* name : {"both", "half", "unstaged"}) repo.write(name, "on disk");
        repo.remove("it's gone");
        repo.write("announced", "only here");
        repo.git({"add", "--intent-to-add", "announced"});
        repo.write("untracked", "only here");
        QList<FileChange> changes = split();
        changes.removeIf(
            [](const FileChange& change) { return change.path == "half" && change.stage == FileChange::Stage::staged; });

        const RolledBack done = WorkingTree::rollBackByStage(changes, location);
        EXPECT_FALSE(done.error);
        EXPECT_EQ(repo.changes(), " A announced\nM  half\n?? added\n?? untracked");
        EXPECT_EQ(repo.read("half"), "staged");
        EXPECT_EQ(repo.read("announced"), "only here");
        for (const char* name : {"both", "half", "unstaged"}) EXPECT_EQ(backupOf(name, done), "on disk");
        EXPECT_EQ(backupOf("new", done), "base");
        EXPECT_EQ(entryOf("new", done).after, std::nullopt);
        EXPECT_EQ(entryOf("it's gone", done).backup, std::nullopt);
        EXPECT_TRUE(entryOf("it's gone", done).after);
        EXPECT_EQ(done.record.index->before.keys(), done.record.index->after.keys());
        EXPECT_NE(done.record.index->before["new"], std::nullopt);

        const QString backups = done.record.directory->path();
        done.record.discard();
        if (!location.isRemote()) EXPECT_FALSE(files::exists(backups));
        repo.git({"reset", "--quiet", "--hard"});
        repo.git({"clean", "--quiet", "--force", "-d"});
    }
}

TEST_F(RollBack, NeverEmptiesAnAnnouncedFileThatLooksRenamed) {
    repo.commit("base", "old", "a text long enough to be known again\n");
    repo.git({"mv", "old", "new"});
    repo.git({"reset", "--quiet"});
    repo.git({"add", "--intent-to-add", "new"});
    ASSERT_EQ(repo.changes(), " R old -> new");
    EXPECT_EQ(refusal([&] { WorkingTree::rollBackByStage(split(), here); }), nothing);
    EXPECT_EQ(repo.read("new"), "a text long enough to be known again\n");
}

TEST_F(RollBack, KeepsWhatStandsInTheWay) {
    const test::Host host;
    repo.commit("base", "folder/in/file", "base");
    repo.write("plain", "base");
    repo.commit("more");
    for (const Location& location : {here, host.location(repo.path())}) {
        repo.remove("folder");
        repo.write("folder", "never committed");
        repo.remove("plain");
        repo.write("plain/new", "never committed");
        const RolledBack done = WorkingTree::rollBackToHead({repo.change("folder/in/file"), repo.change("plain")}, location);
        EXPECT_FALSE(done.error);
        EXPECT_EQ(repo.changes(), "");
        EXPECT_EQ(backupOf("folder", done), "never committed");
        EXPECT_EQ(files::read(entryOf("plain", done).backup->child("new").path(), 100).bytes, "never committed");
        EXPECT_EQ(done.record.createdFolders, QStringList({"folder/in", "folder"}));
    }
}

TEST_F(RollBack, TouchesNothingWhenItCannotKnow) {
    repo.write("new", "x");
    const FileChange untracked = repo.change("new");
    EXPECT_EQ(refusal([&] { WorkingTree::rollBackByStage({untracked}, here); }), nothing);
    EXPECT_EQ(refusal([&] { WorkingTree::rollBackToHead({}, here); }), nothing);
    repo.git({"add", "new"});
    const RolledBack done = WorkingTree::rollBackToHead({repo.change("new")}, here);       // before the first commit
    EXPECT_TRUE(done.record.index->before["new"]);
    EXPECT_EQ(repo.changes(), "?? new");

    repo.commit("base");
    repo.write("new", "changed");
    const FileChange change = repo.change("new");
    const QByteArray branch = repo.read(".git/refs/heads/main");
    repo.write(".git/refs/heads/main", "");
    EXPECT_THROW(WorkingTree::rollBackToHead({change}, here), Git::Failure);
    repo.write(".git/refs/heads/main", branch);
    repo.write(".git/index.lock", "");
    EXPECT_NE(refusal([&] { WorkingTree::rollBackToHead({change}, here); }), "");
    repo.remove(".git/index.lock");
    EXPECT_EQ(repo.changes(), " M new");
}

// What lies behind the link is nobody's copy of the deleted file.
TEST_F(RollBack, BringsBackALinkThatGaveWayToAFolder) {
    repo.replaceFilesAndFolders();
    const QString before = repo.state();
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        const RolledBack done = WorkingTree::rollBackToHead({repo.change("linked/x")}, location);
        EXPECT_FALSE(done.error);
        EXPECT_EQ(repo.read("linked/x"), "linked/x");
        EXPECT_FALSE(WorkingTree::undo(done.record).rest);
        EXPECT_EQ(repo.state(), before);
    }
}

// The repository of somebody's settings: it lies beside the files.
TEST_F(RollBack, KeepsCopiesOfFilesThatLieElsewhere) {
    const test::Folder files;
    repo.git({"config", "core.worktree", files.path()});
    files.write("a", "1\n");
    repo.commit("first");
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        files.write("a", "only here\n");
        const RolledBack done = WorkingTree::rollBackToHead({repo.change("a")}, location);
        EXPECT_EQ(files.read("a"), "1\n");
        EXPECT_FALSE(WorkingTree::undo(done.record).rest);
        EXPECT_EQ(files.read("a"), "only here\n");
    }
    repo.git({"config", "--unset", "core.worktree"});
}

TEST_F(RollBack, LeavesFilesAloneThatAreNotCheckedOut) {
    for (const char* name : {"a", "in/x", "out/x"}) repo.write(name, "1\n");
    const QString first = repo.commit("first");
    repo.write("out/x", "2\n");
    repo.commit("second", "a", "2\n");
    repo.git({"sparse-checkout", "set", "--cone", "in"});
    repo.git({"reset", "--quiet", "--soft", first});
    const QString before = repo.git({"ls-files", "-t", "--stage"});
    const RolledBack done = WorkingTree::rollBackToHead(repo.allChanges(), here);
    EXPECT_FALSE(done.error) << qPrintable(done.error->text);
    EXPECT_EQ(repo.changes(), "");
    EXPECT_EQ(repo.git({"ls-files", "-t"}), "H a\nH in/x\nS out/x");
    EXPECT_FALSE(WorkingTree::undo(done.record).rest);
    EXPECT_EQ(repo.git({"ls-files", "-t", "--stage"}), before);
    EXPECT_FALSE(repo.has("out"));
}

// What it compares is one line, the path that the link holds.
TEST_F(RollBack, TakesBackALinkByItsOnlyChange) {
    ASSERT_EQ(symlink("old", qPrintable(repo.path("link"))), 0);
    repo.commit("first");
    repo.remove("link");
    ASSERT_EQ(symlink("new", qPrintable(repo.path("link"))), 0);
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        const DiffRequest request{
            .root = location, .path = "link", .kind = FileChange::Kind::modified, .source = DiffRequest::Worktree{"HEAD"}};
        const auto done = WorkingTree::rollBackHunk(request, {0, 1, 0, 1}, {"old"}, {"new"});
        ASSERT_TRUE(done);
        EXPECT_EQ(files::linkTarget(repo.path("link")), "old");
        EXPECT_FALSE(WorkingTree::undo(*done).rest);
        EXPECT_EQ(files::linkTarget(repo.path("link")), "new");
    }
}

}  // namespace
}  // namespace qorv
