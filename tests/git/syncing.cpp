// Fetching, pulling and pushing between two clones and the repository that they share.

#include "git/remotes/Syncing.h"

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/branches/Tags.h"
#include "git/committing/Continuing.h"
#include "git/remotes/Fetching.h"
#include "git/remotes/PushPlan.h"
#include "git/stashes/StagedAgain.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <thread>

namespace qorv {
namespace {

using Kind = Git::BranchUpdate::Kind;

// The fixture gives two clones the same first commit and a bare repository between them. Tests let
// the other clone commit and push, bring that over with a fetch, and then call the function under
// test on the user's clone. Joining works on what was fetched before, so a test that leaves out
// the fetch would join nothing new. Results are read back with plain Git commands from the clone
// or from the server itself. Many tests repeat the calls through a host that serves the same
// directory, where the outcome must be the same.
class Syncing : public testing::Test {
   protected:
    // Only mine gets an upstream for main. The other clone has none, which is why its pulls and
    // pushes name origin and the branch.
    Syncing() {
        mine.commit("base", "file", "1\n");
        for (const auto* clone : {&mine, &theirs}) clone->git({"remote", "add", "origin", shared.path()});
        mine.git({"push", "--quiet", "--set-upstream", "origin", "main"});
        theirs.git({"pull", "--quiet", "origin", "main"});
    }
    // Commits a file called like the commit and pushes it without force, so theirs must already
    // contain the tip of that branch. Mine learns of it only by a fetch.
    QString theyCommit(const QString& name, const QString& branch = "main") const {
        const QString hash = theirs.commit(name, name, "1\n");
        // The full name lets the push create a branch that the server doesn't have yet.
        theirs.git({"push", "--quiet", "origin", "HEAD:refs/heads/" + branch});
        return hash;
    }
    // Newest first and on one line, such as "own theirs base".
    QString subjects() const { return mine.git({"log", "--format=%s"}).replace('\n', ' '); }
    // Asks the server and not the remote-tracking branch, which may be out of date. ls-remote
    // prints the hash, a tab and the name; the hash is kept, and a branch that doesn't exist gives
    // an empty string.
    QString atRemote(const QString& branch) const {
        return mine.git({"ls-remote", "origin", "refs/heads/" + branch}).section('\t', 0, 0);
    }

    const test::SoundRepository mine, theirs, shared{{"--bare"}};
    // Has to stay below mine, as members are initialised in the order of their declaration.
    const Location here = mine.location();
};

TEST_F(Syncing, JoinsWhatWasFetchedAsGitWouldPullIt) {
    // An editor that fails at once shows up every join that would open one, which includes the
    // interactive rebase below.
    mine.git({"config", "core.editor", "false"});
    mine.git({"config", "sequence.editor", "false"});
    const QString base = mine.head();
    const QString own = mine.commit("own", "own", "1\n");
    theyCommit("theirs");
    Git::fetchUpstream("main", here);
    mine.git({"remote", "set-url", "origin", "/nowhere"});        // nobody asks it again

    using enum PullStrategy;
    struct Case {
        PullStrategy strategy;
        std::pair<const char*, const char*> setting;
        const char* subjects;                      // none: undecided
    };
    const char merged[] = "Merge remote-tracking branch 'origin/main' own theirs base", rebased[] = "own theirs base";
    const test::Host host;
    for (const Location& location : {here, host.location(mine.path())}) {
        // A strategy that was asked for wins over settings such as merge.ff=only or --squash. With
        // configured, the settings decide; where they say nothing, or allow a fast-forward only,
        // diverged branches stay undecided.
        for (const auto& [strategy, setting, expected] : {Case{merge, {}, merged},
                                                          {merge, {"merge.ff", "only"}, merged},
                                                          {merge, {"branch.main.mergeOptions", "--squash"}, merged},
                                                          {rebase, {}, rebased},
                                                          {configured, {}, nullptr},
                                                          {configured, {"pull.ff", "only"}, nullptr},
                                                          {configured, {"pull.ff", "true"}, merged},
                                                          {configured, {"pull.rebase", "false"}, merged},
                                                          {configured, {"pull.rebase", "interactive"}, rebased},
                                                          {configured, {"branch.main.rebase", "merges"}, rebased}}) {
            if (setting.first) mine.git({"config", setting.first, setting.second});
            const Git::Joined joined = Git::joinUpstream("main", strategy, false, location);
            // The move is compared with itself, which leaves it out of the comparison. Only theirs
            // is new, hence one commit, or none while it is undecided.
            EXPECT_EQ(joined, (Git::Joined{.commits = expected ? 1 : 0, .isUndecided = !expected, .move = joined.move}))
                << (setting.first ? setting.first : "");
            EXPECT_EQ(subjects(), expected ? expected : "own base");
            // The next case must see nothing but its own setting.
            if (setting.first) mine.git({"config", "--unset", setting.first});
            mine.git({"reset", "--quiet", "--keep", own});
        }
        // Without commits of one's own the branch just goes forward, whatever the strategy. The
        // second join then finds nothing more to bring.
        mine.git({"reset", "--quiet", "--keep", base});
        EXPECT_EQ(Git::joinUpstream("main", rebase, false, location).commits, 1);
        EXPECT_EQ(subjects(), "theirs base");
        EXPECT_EQ(Git::joinUpstream("main", configured, false, location).commits, 0);
        mine.git({"reset", "--quiet", "--keep", own});
    }
    // Builds a merge on main that has nothing of its own, so the undecided result below names no
    // lost work.
    mine.git({"switch", "--quiet", "-c", "other", base});
    mine.commit("side", "side", "1\n");
    mine.git({"switch", "--quiet", "main"});
    mine.git({"merge", "--quiet", "--no-edit", "other"});
    EXPECT_EQ(Git::joinUpstream("main", configured, false, here), (Git::Joined{.commits = 0, .isUndecided = true}));
    // A file that only the merge has would be gone.
    mine.write("glue", "1\n");
    // Now the merge has a file that neither of its parents has. A rebase leaves out merge commits,
    // and the file would go with them.
    mine.git({"add", "glue"});
    mine.git({"commit", "--quiet", "--amend", "--no-edit"});
    // This setting would otherwise decide for a rebase; the file that would be lost turns it into
    // a question.
    mine.git({"config", "pull.rebase", "true"});
    const Git::Joined asked = Git::joinUpstream("main", configured, false, here);
    EXPECT_TRUE(asked.isUndecided);
    EXPECT_EQ(asked.lost, (Git::MergeWork{{{.path = "glue", .kind = FileChange::Kind::added}}}));
    // Main is asked for while other is checked out, and the join must not go into other.
    mine.git({"switch", "--quiet", "other"});
    EXPECT_EQ(refusal([&] { Git::joinUpstream("main", merge, false, here); }), "main is no longer checked out.");
}

TEST_F(Syncing, TellsWhichCommitsTheRemoteHasDropped) {
    // This one is pushed and the next is not, so the server's new history drops secret while own
    // was never there.
    mine.commit("secret", "secret", "1\n");
    mine.git({"push", "--quiet"});
    mine.commit("own", "own", "1\n");
    // Built on base without secret, hence the force in the push.
    theirs.commit("other");
    theirs.git({"push", "--quiet", "--force", "origin", "main"});
    Git::fetchUpstream("main", here);
    for (const bool rebases : {false, true}) {     // one's own don't go unasked
        if (rebases) mine.git({"config", "pull.rebase", "true"});
        const Git::Joined asked = Git::joinUpstream("main", PullStrategy::configured, false, here);
        EXPECT_TRUE(asked.isUndecided);
        // HEAD~1 is secret, and base is left out because origin/main still has it, so exactly one
        // commit is listed.
        EXPECT_EQ(asked.dropped, Git::beginning({"HEAD~1", "--not", "origin/main"}, 1, here));
    }
    // An explicit strategy is the answer to the question: secret goes, and own is put on top of
    // other.
    Git::joinUpstream("main", PullStrategy::rebase, false, here);
    EXPECT_EQ(subjects(), "own other base");
}

TEST_F(Syncing, BringsLocalChangesAlongAndTellsWhichClash) {
    theyCommit("file");
    theirs.write("file", "theirs\n");
    theyCommit("theirs");
    Git::fetchUpstream("main", here);
    mine.write("file", "mine\n");
    // Without putting changes aside, Git refuses before it touches the file, so the edit is still
    // there afterwards.
    const QString clash = refusal([&] { Git::joinUpstream("main", PullStrategy::configured, false, here); });
    EXPECT_TRUE(clash.contains("would be overwritten by merge"));
    EXPECT_EQ(mine.read("file"), "mine\n");
    const QString before = mine.head();
    // First the caller asks for it against the setting, then the setting asks for it alone. Both
    // must come to the same.
    for (const bool isWanted : {true, false}) {
        mine.git({"config", "merge.autoStash", isWanted ? "false" : "true"});          // or the user has said so for all merges
        mine.git({"stash", "clear"});
        mine.git({"reset", "--quiet", "--hard", before});
        mine.write("file", "mine\n");
        // The join itself succeeds; the clash comes when the local change is brought back, and is
        // told as an unmerged file.
        EXPECT_EQ(Git::joinUpstream("main", PullStrategy::configured, isWanted, here).move.left.unmerged,
                  QStringList("file"));
        // One entry is one line without a line break. No entry would look the same here, so the
        // next check rules that out.
        EXPECT_EQ(mine.git({"stash", "list"}).count('\n'), 0);
        EXPECT_NE(mine.git({"stash", "list"}), "");
    }
}

// Git's way back knows the file on the disk alone, which may say something else than what is staged.
TEST_F(Syncing, StagesAgainWhatWasStaged) {
    // Gives five lines, of which the second and fourth vary: lines("2", "4") is 1 to 5. The 3
    // between them stays the same, so changes to the two don't clash.
    const auto lines = [](const char* second, const char* fourth) { return fill("1\n%1\n3\n%2\n5", second, fourth); };
    // Leaves one text in the index and another on the disk, which is the state that has to survive
    // a join.
    const auto edit = [&](const QString& staged, const QString& edited) {
        mine.write("lines", staged.toUtf8() + '\n');
        mine.git({"add", "lines"});
        mine.write("lines", edited.toUtf8() + '\n');
    };
    // Reads the index, while edited reads the disk.
    const auto staged = [&] { return mine.git({"show", ":lines"}); };
    const auto edited = [&] { return mine.read("lines").trimmed(); };
    theirs.commit("lines", "lines", lines("2", "4").toUtf8() + '\n');
    theyCommit("first");
    Git::fetchUpstream("main", here);
    Git::joinUpstream("main", PullStrategy::configured, false, here);
    const QString base = mine.head();
    // Upstream changes the fourth line, which clashes only with a change to that line. The change
    // to "file" is for the cases further down.
    theirs.commit("fourth", "lines", lines("2", "theirs").toUtf8() + '\n');
    theirs.write("file", "theirs\n");
    theyCommit("clash");
    Git::fetchUpstream("main", here);

    // Both texts differ from the base in line two alone, so each can take up the fourth line from
    // upstream.
    edit(lines("staged", "4"), lines("edited", "4"));
    mine.write("new", "staged\n");
    mine.git({"add", "new"});
    mine.write("new", "edited\n");
    Git::joinUpstream("main", PullStrategy::configured, true, here);
    EXPECT_EQ(mine.git({"show", ":new"}), "staged");
    EXPECT_EQ(staged(), lines("staged", "theirs"));
    EXPECT_EQ(edited(), lines("edited", "theirs"));
    EXPECT_EQ(mine.git({"stash", "list"}), "");

    mine.git({"reset", "--quiet", "--hard", base});
    // Now the staged text changes the fourth line, as upstream does, while the one on the disk
    // changes the second.
    edit(lines("2", "staged"), lines("edited", "4"));
    Git::joinUpstream("main", PullStrategy::configured, true, here);
    // What was staged can't be put back, so the index has upstream's text. The staged text isn't
    // lost: it stays in a stash entry of its own, where the next check but one finds it.
    EXPECT_EQ(staged(), lines("2", "theirs"));
    EXPECT_EQ(edited(), lines("edited", "theirs"));
    EXPECT_EQ(mine.git({"show", "stash:lines"}), lines("2", "staged"));
    // The cases below expect an empty list at their end.
    mine.git({"stash", "drop", "--quiet"});

    // Settles the clash over "file" that each case begins with; staging it marks it as resolved.
    const auto settle = [&] {
        mine.write("file", "both\n");
        mine.git({"add", "file"});
    };
    const auto endMerge = [&] {
        settle();
        WorkingTree::commitMerge({}, {}, "Merge", here);
    };
    const auto endRebase = [&] {
        settle();
        WorkingTree::continueWith({}, RepoOperation::rebase, here);
    };
    // A way to end a join that has stopped, and the fourth line that must be there afterwards.
    struct Case {
        const char* name;
        PullStrategy strategy;
        std::function<void()> end;
        const char* fourth;
    };
    // Three of the ends arrive at upstream's commits, so the fourth line is "theirs"; skipping
    // drops only one's own commit. Aborting goes back to where the join began, where it is still
    // "4".
    for (const auto& [name, strategy, end, fourth] : {
             Case{"merge", PullStrategy::merge, endMerge, "theirs"},
             Case{"rebase", PullStrategy::rebase, endRebase, "theirs"},
             Case{"skip", PullStrategy::rebase, [&] { Git::skip(RepoOperation::rebase, here); }, "theirs"},
             Case{"abort", PullStrategy::merge, [&] { Git::abortOperation(RepoOperation::merge, here); }, "4"},
         }) {
        SCOPED_TRACE(name);
        mine.git({"reset", "--quiet", "--hard", base});
        // Upstream has changed the same line of "file", so merge and rebase both stop here.
        mine.commit("own", "file", "mine\n");
        edit(lines("staged", "4"), lines("edited", "4"));
        EXPECT_NE(refusal([&] { Git::joinUpstream("main", strategy, true, here); }), "");
        const auto aside = Git::stagedAside(here.child(".git"), here);         // for who goes on in a terminal
        ASSERT_TRUE(aside);
        EXPECT_TRUE(mine.git({"stash", "list"}).endsWith(*aside));
        // The second parent of a stash is the index, so what was staged is still apart from what
        // was edited.
        EXPECT_EQ(mine.git({"show", "stash^2:lines"}), lines("staged", "4"));
        end();
        // What was put aside comes back when the operation ends, whichever of the four ways it
        // takes.
        EXPECT_EQ(staged(), lines("staged", fourth));
        EXPECT_EQ(edited(), lines("edited", fourth));
        EXPECT_EQ(mine.git({"stash", "list"}), "");
    }
}

// As `git pull --rebase` does it; a plain rebase would bring back what the upstream has dropped.
TEST_F(Syncing, ForgetsCommitsThatTheUpstreamHasRewritten) {
    const QString dropped = theyCommit("dropped");
    // Also leaves the old tip in the reflog of origin/main, which is where Git's own pull finds
    // what upstream once had.
    Git::fetchUpstream("main", here);
    Git::joinUpstream("main", PullStrategy::rebase, false, here);
    mine.commit("own", "own", "1\n");
    theirs.git({"reset", "--quiet", "--hard", "HEAD^"});
    // Touches the same file with another text, so the rewritten commit can't pass for the dropped
    // one.
    theirs.commit("instead", "dropped", "another\n");
    theirs.git({"push", "--quiet", "--force", "origin", "main"});
    Git::fetchUpstream("main", here);
    Git::joinUpstream("main", PullStrategy::rebase, false, here);
    EXPECT_EQ(subjects(), "own instead base");
}

TEST_F(Syncing, NeverEndsAPullHalfWay) {
    theyCommit("theirs");
    Git::fetchUpstream("main", here);
    // The pause leaves half a second in which the stop arrives while the hook is between its two
    // files.
    mine.write(".git/hooks/post-merge", "#!/bin/sh\ntouch started\nsleep 0.5\ntouch finished\n");
    chmod(qPrintable(mine.path(".git/hooks/post-merge")), 0755);
    const auto stop = std::make_shared<std::atomic<bool>>(false);
    // The token ends the wait if the test is left before the hook has started, as the destructor
    // of the jthread asks for a stop and then joins.
    std::jthread user([&](std::stop_token over) {
        while (!mine.has("started") && !over.stop_requested()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        *stop = true;
    });
    const StopScope scope(stop);
    Git::joinUpstream("main", PullStrategy::configured, false, here);
    // The stop came during the join, which has neither thrown nor cut the hook short.
    EXPECT_TRUE(mine.has("finished"));
    // The same flag is still set and ends the next command, so the join wasn't spared because the
    // stop had gone unseen.
    EXPECT_THROW(Git::fetchUpstream("main", here), Cancelled);
}

TEST_F(Syncing, BringsOtherBranchesForward) {
    const test::Host host;
    const Location there = host.location(mine.path());
    // Starts at the same commit as origin/main, so the first update has nothing to do.
    mine.git({"branch", "--track", "old", "origin/main"});
    const QString head = mine.head();
    EXPECT_EQ(Git::updateBranch("old", there), Git::BranchUpdate());
    theyCommit("1");
    theyCommit("2");
    // There was no fetch before this, so the update has to ask the server itself.
    EXPECT_EQ(Git::updateBranch("old", there), (Git::BranchUpdate{.kind = Kind::updated, .commits = 2}));
    // Another branch is checked out, and neither it nor its files may change.
    EXPECT_EQ(mine.head(), head);
    EXPECT_EQ(mine.changes(), "");

    mine.git({"switch", "--quiet", "old"});
    mine.commit("3");
    mine.commit("4");
    mine.git({"switch", "--quiet", "main"});
    // Two commits of its own and nothing new from the server: the kind stays at its default, and
    // only ahead is told.
    EXPECT_EQ(Git::updateBranch("old", there), (Git::BranchUpdate{.ahead = 2}));
    for (const char* name : {"a", "b", "c", "d", "e"}) theyCommit(name);
    const QString before = mine.git({"rev-parse", "old"});
    // The five new commits are counted against the two of its own, and the branch must stay where
    // it is.
    EXPECT_EQ(Git::updateBranch("old", there), (Git::BranchUpdate{.kind = Kind::diverged, .ahead = 2, .behind = 5}));
    EXPECT_EQ(mine.git({"rev-parse", "old"}), before);

    mine.git({"branch", "--no-track", "alone"});
    EXPECT_EQ(refusal([&] { Git::updateBranch("alone", here); }), "alone follows no remote branch.");
    EXPECT_THROW(Git::updateBranch("main", here), Git::Failure);             // Git does not move what is checked out
}

// Git would leave the commit behind, where no list has it.
TEST_F(Syncing, UpdatesSubmodulesButThoseWithCommitsOnNoBranch) {
    const test::Repository core;
    core.commit("old");
    for (const char* name : {"loose", "other"}) mine.git({"submodule", "--quiet", "add", core.path(), name});
    mine.commit("submodules");
    mine.git({"push", "--quiet"});
    theirs.git({"pull", "--quiet", "origin", "main"});
    const QString next = core.commit("next");
    for (const char* name : {"loose", "other"}) {
        // 160000 is the mode of a submodule in the index. Theirs can so record the new commit
        // without having the submodules checked out.
        theirs.git({"update-index", "--cacheinfo", fill("160000,%1,%2", next, name)});
        // Brings the new commit into the submodule beforehand, so that a checkout finds it there.
        mine.git({"-C", name, "fetch", "--quiet"});
    }
    theirs.git({"commit", "--quiet", "--message=next"});
    theirs.git({"push", "--quiet", "origin", "main"});
    // Makes Git itself move submodules along in a merge, which is what must not happen to loose.
    mine.git({"config", "submodule.recurse", "true"});
    // Without a branch, only the submodule's HEAD holds the commit that follows.
    mine.git({"-C", "loose", "switch", "--quiet", "--detach"});
    mine.git({"-C", "loose", "commit", "--quiet", "--allow-empty", "--message=mine"});

    Git::fetchUpstream("main", here);
    Git::joinUpstream("main", PullStrategy::configured, false, here);
    // Other has nothing of its own and moves to the recorded commit, while loose keeps its own.
    EXPECT_EQ(mine.git({"-C", "other", "log", "-1", "--format=%s"}), "next");
    EXPECT_EQ(mine.git({"-C", "loose", "log", "-1", "--format=%s"}), "mine");
}

TEST_F(Syncing, ForgetsBranchesThatAreGoneButNoTags) {
    // With this setting, pruning would also remove tags that the server doesn't have, and "mine"
    // exists only here.
    mine.git({"config", "fetch.pruneTags", "true"});
    mine.git({"tag", "mine"});
    theyCommit("x", "gone");
    Git::fetchAll(here);
    // The exit code tells whether the name exists: 0 if it does, 1 if not.
    EXPECT_EQ(mine.status({"rev-parse", "--verify", "--quiet", "origin/gone"}), 0);
    theirs.git({"push", "--quiet", "origin", "--delete", "gone"});
    Git::fetchAll(here);
    EXPECT_EQ(mine.status({"rev-parse", "--verify", "--quiet", "origin/gone"}), 1);
    EXPECT_EQ(mine.git({"tag"}), "mine");
}

TEST_F(Syncing, PushesExactlyWhatWasSaid) {
    // Both settings would lead a push astray: "matching" takes along all branches that the server
    // has too, and the other names a remote that doesn't exist.
    mine.git({"config", "push.default", "matching"});
    mine.git({"config", "remote.pushDefault", "elsewhere"});
    mine.git({"switch", "--quiet", "-c", "work"});
    const QString hash = mine.commit("work", "work", "1\n");
    // Puts main ahead of the server, so a push that took it along would show there.
    mine.git({"branch", "--force", "main", "work"});
    const QString main = atRemote("main");

    const test::Host host;
    const Location there = host.location(mine.path());
    // The branch goes to another name than its own, and the true makes that name its upstream.
    Git::push("work", mine.head(), {"origin", "refs/heads/team/work"}, true, there);
    EXPECT_EQ(atRemote("team/work"), hash);
    EXPECT_EQ(atRemote("main"), main);
    EXPECT_EQ(mine.git({"rev-parse", "--abbrev-ref", "work@{upstream}"}), "origin/team/work");

    theyCommit("theirs");
    // Work doesn't have the commit that theirs has just pushed to main, so Git refuses it as no
    // fast-forward.
    const QString rejected = refusal([&] { Git::push("work", mine.head(), {"origin", "refs/heads/main"}, false, here); });
    EXPECT_TRUE(Git::isRejectedPush(rejected)) << qPrintable(rejected);
    // A refusal by the server's hook is a different matter, though its text looks alike.
    EXPECT_FALSE(Git::isRejectedPush("! [remote rejected] main -> main (hook declined)"));
}

TEST_F(Syncing, FindsWhereABranchGoesWhicheverIsCheckedOut) {
    mine.git({"remote", "add", "company", shared.path()});
    // Git takes this file in only while a branch under work/ is checked out, and looks for it next
    // to .git/config. So the default remote for pushes changes with the branch that one is on.
    mine.write(".git/work", "[remote]\npushDefault = company\n");
    mine.git({"config", "includeIf.onbranch:work/**.path", "work"});
    mine.git({"config", "push.default", "current"});
    mine.git({"branch", "work/x"});
    const test::Host host;
    for (const char* branch : {"main", "work/x"}) {
        mine.git({"switch", "--quiet", branch});
        for (const Location& location : {here, host.location(mine.path())}) {
            // With work/x checked out, a plain look at the settings would say "company" for main
            // too. The answer must depend on the branch that is asked about.
            EXPECT_EQ(Git::pushPlan("main", {}, location).targetName(), "origin/main") << branch;
            EXPECT_EQ(Git::pushPlan("work/x", {}, location).targetName(), "company/work/x") << branch;
        }
    }
}

// Somebody commits or amends while the question is open.
TEST_F(Syncing, PushesNothingButWhatWasListed) {
    const test::Host host;
    mine.git({"switch", "--quiet", "-c", "work"});
    const Git::PushTarget work{"origin", "refs/heads/work"};
    for (const Location& place : {here, host.location(mine.path())}) {
        const QString listed = mine.commit("Listed", place.isRemote() ? "there" : "here", "1\n");
        Git::push("work", listed, work, true, place);
        // Force is for the second round, in which the tag already exists.
        mine.git({"tag", "--force", "v1", listed});
        // Gives the code of the failure, or 0 if the push went through, so a push that wrongly
        // succeeds can't pass for branchHasMoved.
        const auto code = [&](const auto& push) {
            try {
                push();
            } catch (const Git::Failure& failure) {
                return failure.code;
            }
            return 0;
        };
        // From here on the branch has another commit than the one that was listed.
        mine.git({"commit", "--quiet", "--amend", "--allow-empty", "--message=Not yet for others"});
        EXPECT_EQ(code([&] { Git::push("work", listed, {"origin", "refs/heads/other"}, false, place); }), Git::branchHasMoved);
        EXPECT_EQ(code([&] { Git::forcePush("work", listed, work, listed, place); }), Git::branchHasMoved);
        // Moves the tag to the amended commit, so it no longer is what was listed either.
        mine.git({"tag", "--force", "v1"});
        EXPECT_NE(refusal([&] { Git::pushTag("v1", listed, "origin", place); }), "");
        // Nothing may have reached the server: work is where it was, and there is neither the
        // other branch nor a tag.
        EXPECT_EQ(atRemote("work"), listed);
        EXPECT_EQ(atRemote("other"), "");
        EXPECT_EQ(shared.git({"tag"}), "");
        // With the current commit the same push goes through. It also puts the server level with
        // the branch, so the next round's plain push is a fast-forward.
        Git::forcePush("work", mine.head(), work, listed, place);
    }
}

TEST_F(Syncing, TellsASubmodulesRejectionFromItsOwn) {
    test::Repository library, server;
    // Git refuses pushes to the branch that a repository has checked out, unless it is bare.
    server.git({"config", "core.bare", "true"});
    library.commit("One", "a", "1\n");
    library.git({"push", "--quiet", server.path(), "HEAD:refs/heads/main"});
    // Git doesn't clone submodules from local paths unless this is allowed.
    mine.git({"-c", "protocol.file.allow=always", "submodule", "--quiet", "add", server.path(), "library"});
    mine.git({"commit", "--quiet", "--message", "Library"});
    // The server's main now has a commit that the submodule in mine lacks, so the submodule's own
    // commit makes the two diverge.
    library.commit("Theirs", "b", "1\n");
    library.git({"push", "--quiet", server.path(), "HEAD:refs/heads/main"});
    mine.git({"-C", "library", "commit", "--quiet", "--allow-empty", "--message", "Mine"});
    mine.git({"commit", "--quiet", "--all", "--message", "Newer library"});
    // Git then pushes the submodule first, and it is that push which the server rejects.
    mine.git({"config", "push.recurseSubmodules", "on-demand"});
    const QString rejected = refusal([&] { Git::push("main", mine.head(), {"origin", "refs/heads/main"}, false, here); });
    EXPECT_TRUE(rejected.contains("[rejected]")) << qPrintable(rejected);
    // The text has the usual words, but they are about the submodule. Pulling main would not help.
    EXPECT_FALSE(Git::isRejectedPush(rejected));
}

TEST_F(Syncing, ForcesOnlyWhatTheUserHasSeen) {
    const test::Host host;
    const Location there = host.location(mine.path());
    mine.git({"switch", "--quiet", "-c", "work"});
    const QString seen = mine.commit("1", "work", "1\n");
    const Git::PushTarget feature{"origin", "refs/heads/feature"};
    Git::push("work", mine.head(), feature, true, there);
    mine.git({"commit", "--quiet", "--amend", "--message=2"});
    // The second commit is what the server is expected to have; the push replaces that one and no
    // other.
    Git::forcePush("work", mine.head(), feature, seen, there);
    EXPECT_EQ(atRemote("feature"), mine.head());
    // The same with the two commits exchanged: seen goes back, provided that the server still has
    // what was forced.
    Git::takeForceBack("work", seen, feature, mine.head(), there);
    EXPECT_EQ(atRemote("feature"), seen);
    Git::forcePush("work", mine.head(), feature, seen, there);

    theirs.git({"fetch", "--quiet", "origin"});
    theirs.git({"reset", "--quiet", "--hard", "origin/feature"});
    const QString newer = theyCommit("newer", "feature");
    // The server has newer, not the expected commit. "stale info" is Git's reason when a push with
    // a lease finds something else there.
    EXPECT_TRUE(refusal([&] { Git::forcePush("work", mine.head(), feature, mine.head(), there); }).contains("stale info"));
    EXPECT_EQ(atRemote("feature"), newer);

    // "trunk" is what a clone of this server begins with.
    mine.git({"update-ref", "refs/remotes/origin/trunk", "HEAD"});
    // A clone notes the server's default branch here. So trunk is protected by this reference and
    // not by its name.
    mine.git({"symbolic-ref", "refs/remotes/origin/HEAD", "refs/remotes/origin/trunk"});
    for (const char* name : {"main", "trunk"}) {
        const QString expected = fill("Qorvel never force-pushes %1.", name);
        const Git::PushTarget place{"origin", fill("refs/heads/%1", name)};
        // Refused as the place to push to, and in the next check as the local branch, even where
        // the target is feature.
        EXPECT_EQ(refusal([&] { Git::forcePush("work", mine.head(), place, seen, here); }), expected);
        EXPECT_EQ(refusal([&] { Git::forcePush(name, mine.head(), feature, newer, here); }), expected);
    }
}

// A remote with two addresses, one of which is away for a while.
TEST_F(Syncing, ForcesAgainWhereOneAddressHasMissedIt) {
    const test::Repository other{{"--bare"}};
    // Without its objects directory Git no longer takes the folder for a repository, so renaming
    // it makes this address fail.
    const QString place = other.path("objects"), away = other.path("away");
    // Once there is a pushURL, Git pushes to those addresses alone, so the one that origin already
    // has must be added as well.
    for (const QString& address : {mine.git({"remote", "get-url", "origin"}), other.path()})
        mine.git({"config", "--add", "remote.origin.pushURL", address});
    mine.git({"switch", "--quiet", "-c", "work"});
    const QString seen = mine.commit("1", "work", "1\n");
    const Git::PushTarget work{"origin", "refs/heads/work"};
    // No result means that every address has taken the push.
    EXPECT_FALSE(Git::push("work", mine.head(), work, true, here));
    mine.git({"commit", "--quiet", "--amend", "--message=2"});

    ASSERT_EQ(rename(place.toUtf8(), away.toUtf8()), 0);
    // One address takes the commit and the other can't be reached. This is told as a result that
    // names the refused one, not as a failure.
    const auto part = Git::forcePush("work", mine.head(), work, seen, here);
    ASSERT_TRUE(part);
    EXPECT_EQ(part->refused, QStringList(other.path()));
    EXPECT_EQ(atRemote("work"), mine.head());
    ASSERT_EQ(rename(away.toUtf8(), place.toUtf8()), 0);

    const Git::PushPlan plan = Git::pushPlan("work", {}, here);
    // The plan still gives the old commit, which the address that missed the push has, though the
    // other one is further on.
    EXPECT_EQ(plan.seen, seen);
    EXPECT_TRUE(plan.canForce);
    // One address already has the new commit and the other still has the expected one, so the same
    // push can be repeated and now reaches both.
    EXPECT_FALSE(Git::forcePush("work", mine.head(), work, *plan.seen, here));
    EXPECT_EQ(other.git({"rev-parse", "work"}), mine.head());
}

}  // namespace
}  // namespace qorv
