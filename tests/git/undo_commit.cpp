// Taking the last commit back.

#include "git/Git.h"
#include "git/committing/Committing.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

namespace qorv {
namespace {

using WorkingTree::CommitResult;

// Makes commits of one file through WorkingTree::commitStaged and takes them back with undoCommit,
// newest first, here or over SSH. A CommitResult names the commit that HEAD has to stand on; if
// HEAD is elsewhere, detached or already pushed, the undo is refused and the test compares the
// text of the refusal. What a commit held stays staged and on disk.
class UndoCommit : public testing::Test {
   protected:
    CommitResult commit(const QByteArray& bytes, bool amend = false) const {
        repo.write("file", bytes);
        repo.git({"add", "file"});
        return WorkingTree::commitStaged(bytes, amend, here);
    }
    QString refusalFor(const CommitResult& commit) const {
        return refusal([&] { WorkingTree::undoCommit(commit, here); });
    }

    const test::SoundRepository repo;
    // Members are initialized in the order they are declared, so repo has to stay above this one.
    const Location here = repo.location();
    const QString moved = "HEAD has moved since that commit, so it was left alone.";
};

TEST_F(UndoCommit, StagesWhatTheCommitHeld) {
    const test::Host host;
    const Location there = host.location(repo.path());
    // The third commit amends the second and takes its place, so undoing it leads back to second
    // and not to first.
    const CommitResult first = commit("1"), second = commit("2"), amended = commit("3", true);
    EXPECT_EQ(refusalFor(second), moved);
    WorkingTree::undoCommit(amended, there);
    EXPECT_EQ(repo.head(), second.hash);
    EXPECT_EQ(repo.changes(), "M  file");
    WorkingTree::undoCommit(second, there);
    EXPECT_EQ(repo.head(), first.hash);
    WorkingTree::undoCommit(first, there);
    // Nothing comes before the first commit, so undoing it leaves a branch without commits. The
    // file then counts as newly added, still with the "3" of the amended commit.
    EXPECT_EQ(repo.status({"rev-parse", "--verify", "--quiet", "HEAD"}), 1);
    EXPECT_EQ(repo.changes(), "A  file");
    EXPECT_EQ(repo.read("file"), "3");
    EXPECT_EQ(refusalFor(first), moved);
}

TEST_F(UndoCommit, KeepsTheRepositoryWithoutABranch) {
    const CommitResult first = commit("1");
    repo.git({"checkout", "--quiet", "--detach"});
    EXPECT_EQ(refusalFor(first), "No branch is checked out, so the first commit was left alone.");
    EXPECT_EQ(repo.head(), first.hash);
}

TEST_F(UndoCommit, BelievesTheRepositoryNotTheRecord) {
    const CommitResult first = commit("1");
    const CommitResult second = commit("2");
    WorkingTree::undoCommit(second, here);
    EXPECT_EQ(repo.head(), first.hash);
    EXPECT_EQ(refusalFor({.message = "could not be read back"}), moved);
}

TEST_F(UndoCommit, LeavesPushedCommitsAlone) {
    const test::Repository remote({"--bare"});
    commit("1");
    const CommitResult second = commit("2");
    repo.git({"remote", "add", "origin", remote.path()});
    // The branch has another name on the remote, so comparing branches of the same name would not
    // find the pushed commit.
    repo.git({"push", "--quiet", "origin", "HEAD:refs/heads/elsewhere"});
    EXPECT_EQ(refusalFor(second), "That commit has already been pushed, so it was left alone.");
    EXPECT_EQ(repo.head(), second.hash);
}

}  // namespace
}  // namespace qorv
