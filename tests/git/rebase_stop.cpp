// Why a rebase has stopped, and that going on from there loses no commit.

#include "git/status/RebaseStop.h"

#include "git/committing/Continuing.h"
#include "git/rewriting/Replaying.h"
#include "refusal.h"
#include "sound_repository.h"

#include <sys/stat.h>

namespace qorv {
namespace {

using Reason = Git::RebaseStop::Reason;

// Fixture whose tests make a rebase, pick or revert stop by a filter, a hook or the list of steps,
// ask stop() for the reason and go on from there. subjects() then shows which commits have come
// through, newest first.
class StoppedRebase : public testing::Test {
   protected:
    // "side", and three commits on "main" that are to go on top of it.
    StoppedRebase() {
        for (const char* name : {"a", "b", "picture"}) repo.write(name, lines);
        repo.commit("base");
        repo.git({"switch", "--quiet", "-c", "side"});
        repo.commit("side", "side", "1\n");
        repo.git({"switch", "--quiet", "main"});
        repo.commit("first", "a", QByteArray(lines).replace("1", "one"));
        // The second commit changes "a" as well as the picture. If the picture fails, "a" may
        // already be written: that is the half-written work which the tests look for.
        repo.write("a", QByteArray(lines).replace("1", "one").replace("5", "five"));
        repo.commit("second", "picture", "two\n");
        repo.commit("third", "b", QByteArray(lines).replace("1", "one"));
    }
    void script(const QString& name, const QByteArray& text) const {
        repo.write(name, "#!/bin/sh\n" + text + '\n');
        chmod(qPrintable(repo.path(name)), 0755);
    }
    // As those of git-lfs where the server can't be reached.
    void useFarPictures() const {
        // Fails for the text "two" alone, which only the second commit brings, and only until
        // .git/online exists. $(cat) drops the last line break and echo puts it back, so the other
        // pictures pass unchanged.
        script(".git/filter", "t=$(cat); [ \"$t\" != two ] || [ -e .git/online ] || exit 1; echo \"$t\"");
        repo.git({"config", "filter.far.smudge", ".git/filter"});
        repo.git({"config", "filter.far.clean", "cat"});
        // Without this, Git would take the failed filter for none and go on with the unfiltered
        // text.
        repo.git({"config", "filter.far.required", "true"});
        // A .gitattributes file would be a change in the working tree itself.
        repo.write(".git/info/attributes", "picture filter=far\n");
    }
    void useBackend(const char* name) const {
        repo.git({"config", "rebase.backend", name});
        // Each backend rebases a branch of its own, so main keeps its commits for the next one.
        repo.git({"switch", "--quiet", "--force-create", fill("by-%1", name), "main"});
    }
    Git::RebaseStop stop() const { return Git::rebaseStop(here).value(); }
    void goOn() const { WorkingTree::continueWith(WorkingTree::Ticked{repo.allChanges(), {}}, RepoOperation::rebase, here); }
    QString subjects() const { return repo.git({"log", "--format=%s"}).replace('\n', ' '); }

    const QByteArray lines = "1\n2\n3\n4\n5\n6\n7\n8\n9\n";
    const test::SoundRepository repo;
    const Location here = repo.location();
};

TEST_F(StoppedRebase, AtAFailedFilterTriesTheCommitOnceMore) {
    useFarPictures();
    for (const char* backend : {"merge", "apply"}) {
        SCOPED_TRACE(backend);
        useBackend(backend);
        EXPECT_NE(refusal([&] { Git::rebase("side", false, here); }), "");
        EXPECT_EQ(stop().reason, Reason::notApplied);
        EXPECT_EQ(stop().what, "second");
        EXPECT_EQ(repo.changes(), "");             // nothing half-written looks like an edit
        // Still offline: going on must stop at the same commit again, not pass over it.
        EXPECT_NE(refusal([&] { goOn(); }), "");
        EXPECT_EQ(stop().what, "second");
        repo.write(".git/online", "");
        goOn();
        EXPECT_EQ(subjects(), "third second first side base");
        EXPECT_EQ(repo.changes(), "");
        EXPECT_EQ(repo.git({"diff", "--stat", "main", "HEAD", "--", "a", "b", "picture"}), "");
        repo.remove(".git/online");
        // The filter is offline again and could fail if Git has to write the picture, so it is
        // bypassed for this one command.
        repo.git({"-c", "filter.far.smudge=cat", "checkout", "--quiet", "main"});
    }
}

TEST_F(StoppedRebase, OfPicksAndRevertsTriesTheCommitOnceMore) {
    const QStringList commits = repo.git({"rev-list", "--reverse", "side..main"}).split('\n');
    repo.git({"switch", "--quiet", "--detach", "main"});
    // Reverting this removal writes "two" again, so among the reverts this is the commit at which
    // the filter fails.
    repo.remove("picture");
    repo.commit("gone");
    useFarPictures();
    const QString gone = repo.head();
    const std::tuple<RepoOperation, HeadMove (*)(const QStringList&, const Location&), QString, QStringList, QString> cases[] = {
        {RepoOperation::cherryPick, Git::cherryPick, "side", commits, "third second first side base"},
        {RepoOperation::revert, Git::revert, gone, {gone, commits[2]},
         "Revert \"third\" Revert \"gone\" gone third second first base"},
    };
    for (const auto& [operation, start, from, all, outcome] : cases) {
        SCOPED_TRACE(qPrintable(gitCommand(operation)));
        repo.git({"switch", "--quiet", "--detach", from});
        const QString second = operation == RepoOperation::revert ? gone : commits[1];
        // A single commit that fails must leave no operation behind, whereas the whole list below
        // must stop and wait.
        EXPECT_NE(refusal([&] { start({second}, here); }), "");
        EXPECT_FALSE(Git::currentOperation(here.child(".git")));
        EXPECT_EQ(repo.changes(), "");             // nothing half-written looks like an edit
        EXPECT_NE(refusal([&] { start(all, here); }), "");
        // The first turn tries again while offline, the second checks that the stop is still the
        // same.
        for (int i = 0; i < 2; i++) {
            EXPECT_EQ(stop().reason, Reason::notApplied);
            EXPECT_TRUE(second.startsWith(stop().commit)) << qPrintable(stop().what);
            EXPECT_EQ(repo.changes(), "");
            if (i == 0) EXPECT_NE(refusal([&] { WorkingTree::continueWith({}, operation, here); }), "");
        }
        repo.write(".git/online", "");
        WorkingTree::continueWith({}, operation, here);
        EXPECT_EQ(subjects(), outcome);
        EXPECT_FALSE(Git::currentOperation(here.child(".git")));
        EXPECT_EQ(repo.changes(), "");
        repo.git({"switch", "--quiet", "--detach", "side"});
        repo.remove(".git/online");
    }
}

TEST_F(StoppedRebase, AtAFileThatWasSavedMeanwhileCommitsNothingOfIt) {
    // Adds a line to "b" once, after a commit that is replayed. "third" changes "b" as well, so
    // Git can't apply it over the uncommitted line. post-commit serves the merge backend,
    // post-applypatch the other.
    const QByteArray save = "[ -e .git/saved ] || { touch .git/saved; echo mine >>b; }";
    for (const char* hook : {"post-commit", "post-applypatch"}) script(fill(".git/hooks/%1", hook), save);
    for (const char* backend : {"merge", "apply"}) {
        SCOPED_TRACE(backend);
        useBackend(backend);
        EXPECT_NE(refusal([&] { Git::rebase("side", false, here); }), "");
        EXPECT_EQ(stop().reason, Reason::notApplied);
        EXPECT_EQ(stop().what, "third");
        // goOn ticks all changes, yet the new commit may hold just what "third" did to "b", while
        // "mine" stays on disk.
        goOn();
        EXPECT_EQ(subjects(), "third second first side base");
        EXPECT_EQ(repo.git({"show", "HEAD:b"}) + '\n', QByteArray(lines).replace("1", "one"));
        EXPECT_EQ(repo.read("b"), QByteArray(lines).replace("1", "one") + "mine\n");
        repo.git({"reset", "--quiet", "--hard"});
        // With the marker still there, the hook would not write for the second backend.
        repo.remove(".git/saved");
    }
}

TEST_F(StoppedRebase, IsToldFromAnEmptyCommit) {
    const auto rebase = [&](const char* change) {
        // sed takes the place of the editor for the list of steps: "1a" adds a line after the pick
        // of "first", and "2s" turns the pick of "second" into an edit.
        repo.git({"config", "sequence.editor", fill("sed -i '%1'", change)});
        repo.status({"rebase", "--interactive", "side"});
        return stop();
    };
    const std::tuple<const char*, Reason, QString> cases[] = {
        {"1aexec false", Reason::command, "false"},
        {"1abreak", Reason::pause, ""},
        {"2s/^pick/edit/", Reason::editing, "second"},
    };
    for (const auto& [change, reason, what] : cases) {
        SCOPED_TRACE(change);
        const Git::RebaseStop stop = rebase(change);
        EXPECT_EQ(stop.reason, reason);
        EXPECT_EQ(stop.what, what);
        goOn();
        EXPECT_FALSE(Git::rebaseStop(here));
        EXPECT_EQ(subjects(), "third second first side base");
        // ORIG_HEAD is the tip from before the rebase, so main has its own three commits again for
        // the next case.
        repo.git({"reset", "--quiet", "--hard", "ORIG_HEAD"});
    }
}

// Skip is meant for this commit, though Git has put it back into its list.
TEST_F(StoppedRebase, LeavesOutWhatIsSkipped) {
    script(".git/hooks/post-commit", "echo mine >picture");
    useBackend("merge");
    EXPECT_NE(refusal([&] { Git::rebase("side", false, here); }), "");
    EXPECT_EQ(stop().what, "second");
    // With the hook gone, the text in the picture at the end is from before the skip, which must
    // not touch it.
    repo.remove(".git/hooks/post-commit");
    Git::skip(RepoOperation::rebase, here);
    EXPECT_EQ(subjects(), "third first side base");
    EXPECT_EQ(repo.read("picture"), "mine\n");
}

}  // namespace
}  // namespace qorv
