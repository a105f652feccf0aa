// Branches and tags: names, switching, creating, deleting, here and on remotes.

#include "git/branches/Branches.h"

#include "git/Git.h"
#include "git/branches/ContainingBranches.h"
#include "git/branches/GitRef.h"
#include "git/branches/History.h"
#include "git/branches/LocalChanges.h"
#include "git/branches/Switching.h"
#include "git/branches/Tags.h"
#include "git/branches/Worktrees.h"
#include "git/remotes/Upstream.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

const QString noCommit = "0000000000000000000000000000000000000000";

// Gives each test a repository whose main is one commit ahead of its remote, a bare repository
// next to it. Tests often act through an SSH location of the same repository and check the outcome
// locally, so both ways are covered at once.
class Branches : public testing::Test {
   protected:
    Branches() {
        // The order matters: both remote branches and their local copies, origin/main and
        // origin/topic, stay at the first commit, because the second is made after the fetch and
        // never pushed here.
        first = repo.commit("first", "file", "1\n");
        repo.git({"remote", "add", "origin", remote.path()});
        repo.git({"push", "--quiet", "origin", "main", "main:topic"});
        repo.git({"fetch", "--quiet"});
        second = repo.commit("second", "file", "2\n");
    }
    // An unset key gives an empty string. Without the default, Git would exit with an error.
    QString config(const QString& key) const { return repo.git({"config", "--default", "", "--get", key}); }
    // Asks the remote itself, not the local copy, which may be out of date. Gives the hash before
    // the tab, or an empty string if there is no such ref. Pass full names such as refs/heads/v1,
    // since a bare “v1” would match a tag as well as a branch.
    QString atRemote(const QString& ref) const { return repo.git({"ls-remote", "origin", ref}).section('\t', 0, 0); }

    const test::SoundRepository repo, remote{{"--bare"}};
    // Has to be declared after the repository, since members are initialized in the order of their
    // declaration.
    const Location here = repo.location();
    QString first, second;
};

TEST_F(Branches, AreCheckedOut) {
    const test::Host host;
    const Location there = host.location(repo.path());
    // By default, `git switch` would guess from origin/topic and create a local branch. That must
    // not happen here.
    EXPECT_THROW(Git::switchBranch("topic", there), Git::Failure);           // exists only on the remote
    repo.git({"tag", "origin/topic", "HEAD"});                              // must not be taken for the branch
    Git::switchToTrackingBranch("origin/topic", "mine/topic", there);
    EXPECT_EQ(Git::currentBranch(here), "mine/topic");
    // The tag is at the second commit and the remote branch at the first, so this shows which of
    // the two was used.
    EXPECT_EQ(repo.head(), first);
    EXPECT_EQ(Git::upstream("mine/topic", there), (Git::RemoteBranch{"origin", "topic"}));
    EXPECT_THROW(Git::switchToTrackingBranch("origin/topic", "main", here), Git::Failure);

    // With this setting Git would give each new branch an upstream, yet “fresh” must have none
    // even though it starts at a remote branch.
    repo.git({"config", "branch.autoSetupMerge", "always"});
    Git::switchToNewBranch("fresh", "refs/remotes/origin/topic", there);
    EXPECT_EQ(Git::upstream("fresh", here), std::nullopt);
    repo.write("file", "local\n");
    // Without a start point, the new branch begins at HEAD and the local change is carried along.
    Git::switchToNewBranch("fresher", {}, there);
    EXPECT_EQ(repo.changes(), " M file");
    // The file differs between this branch and main, and has a local change too, so Git refuses
    // rather than overwrite it. The refusal's text is then read for its kind and its files.
    const QString blocked = refusal([&] { Git::switchBranch("main", here); });
    EXPECT_TRUE(Git::isBlockedByLocalChanges(blocked));
    EXPECT_EQ(Git::overwrittenFiles(blocked), QStringList("file"));
    EXPECT_EQ(Git::currentBranch(here), "fresher");

    // Drops the local change, which would block the move to v1 in the same way.
    repo.git({"checkout", "--", "file"});
    repo.git({"tag", "v1", "main"});
    Git::detachHead("v1", there);
    EXPECT_EQ(Git::currentBranch(here), std::nullopt);
    EXPECT_EQ(repo.head(), second);
    Git::switchBranch("main", there);

    // Without a commit, HEAD names a branch that has no ref yet. It must still be reported as the
    // current branch.
    const test::Repository empty;
    Git::switchToNewBranch("unborn", {}, empty.location());
    EXPECT_EQ(Git::currentBranch(empty.location()), "unborn");
}

TEST_F(Branches, AreRenamedAndDeleted) {
    repo.git({"branch", "a", first});
    // Without tracking, so that b has no upstream that its deletion could be judged by.
    repo.git({"branch", "--no-track", "b", "origin/main"});
    Git::renameBranch("b", "c", here);
    // With the lock in place, Git can't write its config, so the rename has to fail. That “c” can
    // be deleted below and only “a” is left at the end shows that no “d” stayed behind.
    repo.write(".git/config.lock", "");            // the settings of a branch stay with it
    EXPECT_TRUE(refusal([&] { Git::renameBranch("c", "d", here); }).contains("config"));
    repo.remove(".git/config.lock");
    Git::deleteBranch("c", false, here);

    // Leaves main, as Git won't delete the current branch. As “a” lacks the second commit, main
    // counts as not merged, and only the call with true deletes it.
    repo.git({"switch", "--quiet", "a"});
    EXPECT_TRUE(refusal([&] { Git::deleteBranch("main", false, here); }).contains("not fully merged"));
    // Holds an equals sign, brackets and a line break, which all must survive being read and
    // written back.
    repo.git({"config", "branch.main.description", "odd = [text]\nof two lines"});
    // The returned value carries the commit and the settings of the branch. Git drops the settings
    // along with the branch, so restoring depends on this value.
    const Git::DeletedBranch main = Git::deleteBranch("main", true, here);
    EXPECT_EQ(repo.git({"for-each-ref", "--format=%(refname)", "refs/heads"}), "refs/heads/a");
    EXPECT_EQ(config("branch.main.description"), "");
    Git::restoreBranch(main, here);
    EXPECT_EQ(repo.git({"rev-parse", "main"}), second);
    EXPECT_EQ(config("branch.main.description"), "odd = [text]\nof two lines");
    // The branch exists again, and restoring must not write over it.
    EXPECT_THROW(Git::restoreBranch(main, here), Git::Failure);
    // Has to be taken as a name, not as the option that makes `git branch` work on remote
    // branches.
    EXPECT_THROW(Git::deleteBranch("-r", true, here), Git::Failure);
}

TEST_F(Branches, AreDeletedOnRemotesOnlyAsTheUserSawThem) {
    const test::Host host;
    const Location there = host.location(repo.path());
    // Made directly in the remote, so origin/topic here still shows the first commit. That is the
    // hash the caller passes as the last one seen, and the mismatch stops the deletion.
    const QString colleagues = remote.git({"commit-tree", "-p", first, "-m", "a colleague's", "main^{tree}"});
    remote.git({"update-ref", "refs/heads/topic", colleagues});
    EXPECT_EQ(refusal([&] { Git::deleteRemoteBranch("topic", "origin", first, there); }),
              "“topic” has changed on origin since you last fetched. Fetch first.");
    EXPECT_NE(atRemote("refs/heads/topic"), "");

    // With the hash that the remote has now, the deletion goes through.
    Git::deleteRemoteBranch("topic", "origin", atRemote("refs/heads/topic"), there);
    EXPECT_EQ(atRemote("refs/heads/topic"), "");
    Git::restoreRemoteBranch("topic", "origin", first, there);
    EXPECT_EQ(atRemote("refs/heads/topic"), first);
}

TEST_F(Branches, HaveAnUpstreamOnlyWhenItIsSafeToUse) {
    struct Case {
        QString remote, ref;
        bool isTracked, isUpstream;
    };
    // Both functions read the same two settings. A remote of “.” means this repository itself, so
    // main is tracked but is no upstream. The others are refused by both: a tag, a refspec with a
    // target of its own, a pattern, a name with a blank, and a remote that Git would read as an
    // option.
    const Case cases[] = {
        {"origin", "refs/heads/team/x", true, true},
        {".", "refs/heads/main", true, false},
        {"origin", "refs/tags/v1", false, false},
        {"origin", "refs/heads/a:refs/heads/main", false, false},
        {"origin", "refs/heads/*", false, false},
        {"origin", "refs/heads/a b", false, false},
        {"--upload-pack=evil", "refs/heads/main", false, false},
    };
    for (const Case& each : cases) {
        repo.git({"config", "branch.odd.merge.remote", each.remote});
        repo.git({"config", "branch.odd.merge.merge", each.ref});
        EXPECT_EQ(Git::trackedUpstream("odd.merge", here).has_value(), each.isTracked) << qPrintable(each.ref);
        EXPECT_EQ(Git::upstream("odd.merge", here).has_value(), each.isUpstream) << qPrintable(each.ref);
    }
    // The keys above start with “branch.odd.merge”, which could be misread as the merge setting of
    // a branch “odd”. The name of a branch goes up to the last dot of the key.
    EXPECT_EQ(Git::trackedUpstream("odd", here), std::nullopt);
}

TEST_F(Branches, OfRemotesAreSplitAtTheRightSlash) {
    // One remote's name begins with the other's, so “origin/mirror/main” fits both, and the longer
    // one has to win. Nothing after the slash means no branch.
    const QStringList remotes = {"origin", "origin/mirror"};
    EXPECT_EQ(Git::splitRemoteBranch("origin/feature/x", remotes), (Git::RemoteBranch{"origin", "feature/x"}));
    EXPECT_EQ(Git::splitRemoteBranch("origin/mirror/main", remotes), (Git::RemoteBranch{"origin/mirror", "main"}));
    EXPECT_EQ(Git::splitRemoteBranch("origin/", remotes), std::nullopt);
    EXPECT_EQ(Git::splitRemoteBranch("feature/x", remotes), std::nullopt);
}

TEST_F(Branches, AreFoundInAllWorktrees) {
    const test::Folder folder;
    // “main~0” is the same commit as main but not a branch name, so this worktree has a detached
    // HEAD and adds nothing to the set.
    Git::addWorktree(folder.path("detached"), "main~0", false, here);
    Git::addWorktree(folder.path("linked"), "side", true, here);
    EXPECT_EQ(Git::checkedOutBranches(here), (QSet<QString>{"refs/heads/main", "refs/heads/side"}));
}

TEST(NewNames, AreJudgedAsGitDoes) {
    const test::Repository repo;
    // Git can't create a branch without a commit. With one, the failures below are due to the
    // names alone.
    repo.commit("first");
    const QString invalid = "Not a valid branch name";
    for (const char* name : {"-x", "/x", "x/", "x.", "x.lock", "x.lock/y", "a..b", "a//b", "a@{b", "HEAD", "a/.b", ".b",
                             "a b", "a~1", "a^", "a:b", "a?", "a*", "a[1]", "a\\b", "a\tb", "a\x7f"}) {
        EXPECT_EQ(Git::validateBranchName(name, {}), invalid) << name;
        EXPECT_EQ(Git::tagNameProblem(name, {}), "Not a valid tag name") << name;
        // Compares the verdict with Git's own, which must refuse the name too.
        EXPECT_NE(repo.status({"branch", "--", name}), 0) << name;
    }
    // Blanks around a name are cut off before it is judged. Only “HEAD” in capitals is reserved.
    for (const char* name : {"head", "a.b/c", "straße", "分支", " \tblanks-around "})
        EXPECT_EQ(Git::validateBranchName(name, {"main"}), std::nullopt) << name;
    EXPECT_EQ(Git::validateBranchName("@", {}), invalid);          // Git takes it, but for another word for HEAD
    EXPECT_EQ(Git::validateBranchName(" ", {}), "Type a name");
    EXPECT_EQ(Git::validateBranchName(" main ", {"main"}), "A branch named “main” already exists");
    EXPECT_EQ(Git::validateBranchName("Main", {"main"}), std::nullopt);
    // Git's names are paths, so “feature” can't be a branch and a folder of branches at once. This
    // holds in both directions, but only for whole parts: “feature/log” is fine beside
    // “feature/login”.
    for (const char* name : {"feature", "feature/login/new"})
        EXPECT_EQ(Git::validateBranchName(name, {"feature/login"}), "Not possible beside the branch “feature/login”") << name;
    EXPECT_EQ(Git::validateBranchName("feature/log", {"feature/login"}), std::nullopt);
    EXPECT_EQ(Git::tagNameProblem(" v1 ", {"v1"}), "A tag named “v1” already exists");
    EXPECT_EQ(Git::tagNameProblem("\t", {}), "Type a name");
}

TEST_F(Branches, ShareTheirRepositoryWithTags) {
    // These settings would make Git sign a new tag and open an editor that fails. Creating a tag
    // must get by without either.
    repo.git({"config", "tag.gpgSign", "true"});
    repo.git({"config", "core.editor", "false"});
    const test::Host host;
    const Location there = host.location(repo.path());
    Git::createTag("v1", first, there);
    EXPECT_EQ(Git::tagTarget("v1", there), first);
    EXPECT_THROW(Git::createTag("v1", second, there), Git::Failure);

    // An annotated tag is an object of its own that points to the commit. The target of the tag is
    // the hash of that object, so restoring brings its message back too.
    repo.git({"-c", "tag.gpgSign=false", "tag", "--annotate", "--message=notes", "v2", first});
    const QString object = Git::tagTarget("v2", here).value();
    EXPECT_NE(object, first);
    Git::deleteTag("v2", there);
    EXPECT_EQ(Git::tagTarget("v2", there), std::nullopt);
    Git::restoreTag("v2", object, there);
    EXPECT_EQ(Git::tagTarget("v2", there), object);
    // The name is taken, and the tag there must keep its object.
    EXPECT_THROW(Git::restoreTag("v2", first, there), Git::Failure);
    EXPECT_EQ(Git::tagTarget("v2", there), object);

    // From here on a branch has the same name as the tag, so a bare “v1” would be ambiguous.
    // Pushing and deleting the tag must leave the branch at the remote alone.
    repo.git({"branch", "v1"});
    repo.git({"push", "--quiet", "origin", "refs/heads/v1"});
    Git::pushTag("v1", first, "origin", there);
    // Pushing a tag that is already there with the same target is not an error.
    Git::pushTag("v1", first, "origin", there);
    EXPECT_EQ(atRemote("refs/tags/v1"), first);
    // Moves only the local tag. The remote still has the first commit, so the push is refused
    // instead of replacing it.
    repo.git({"update-ref", "refs/tags/v1", second});
    EXPECT_TRUE(refusal([&] { Git::pushTag("v1", second, "origin", there); }).contains("already exists"));
    // For an annotated tag, the hash passed is the commit it leads to, not that of the tag object.
    Git::pushTag("v2", first, "origin", there);
    EXPECT_EQ(Git::remoteTag("v2", "origin", there)->commit, first);
    EXPECT_FALSE(Git::remoteTag("2", "origin", there));
    // The second commit was never the target of this tag at the remote, so the expected hash
    // doesn't match and nothing is deleted.
    EXPECT_EQ(refusal([&] { Git::deleteRemoteTag("v1", second, "origin", there); }),
              "“v1” has just changed on origin, so it was left alone.");
    Git::deleteRemoteTag("v1", Git::remoteTag("v1", "origin", there)->object, "origin", there);
    EXPECT_EQ(atRemote("refs/tags/v1"), "");
    EXPECT_EQ(atRemote("refs/heads/v1"), second);
}

TEST_F(Branches, AnswerQuestionsAboutHistory) {
    // This setting and the next can change what Git prints, and neither may disturb the reading of
    // its output.
    repo.git({"config", "log.showSignature", "true"});
    repo.git({"config", "column.ui", "always"});
    // Adds origin/HEAD, another name for origin/main, which must not be listed as a branch of its
    // own.
    repo.git({"remote", "set-head", "origin", "main"});
    EXPECT_TRUE(Git::isAncestor(first, second, here));
    EXPECT_TRUE(Git::isAncestor(first, first, here));
    EXPECT_FALSE(Git::isAncestor(second, first, here));
    // A hash without a commit gives false, not an exception.
    EXPECT_FALSE(Git::isAncestor(noCommit, first, here));
    EXPECT_EQ(Git::remoteBranchesContaining(first, here), QStringList({"origin/main", "origin/topic"}));
    EXPECT_TRUE(Git::remoteBranchesContaining(second, here).isEmpty());

    // The first commit is reachable from origin/main, so only the second is left.
    const QList<Commit> outgoing = Git::log({"HEAD", "--not", "--remotes=origin"}, 10, here);
    ASSERT_EQ(outgoing.size(), 1);
    EXPECT_EQ(outgoing[0].hash, second);
    EXPECT_EQ(Git::countCommits({"HEAD"}, here), 2);
    EXPECT_THROW(Git::log({"nowhere..HEAD"}, 10, here), Git::Failure);
    EXPECT_THROW(Git::countCommits({"--output=file"}, here), Git::Failure);
}

}  // namespace
}  // namespace qorv
