// What was left out of the user's own commits, beside all that makes others.

#include "committing_fixture.h"
#include "git/branches/History.h"
#include "git/rewriting/HeadMove.h"
#include "model/Ticks.h"
#include "model/leaving_out.h"
#include "store/committing/Amending.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Operations.h"
#include "store/rewriting/Resetting.h"

namespace qorv {
namespace {

// Fixture for texts of forty numbered lines in which just a few differ, so that a test can compare
// a whole file and notice a line too many as well as one that is missing.
struct LeavingOut : test::Commits {
    static QByteArray lines(const QMap<int, QByteArray>& changed) {
        QByteArray text;
        for (int line = 1; line <= 40; line++) text += changed.value(line, "line " + QByteArray::number(line)) + '\n';
        return text;
    }
    void amend(bool on) const {
        Amending::setAmend(*store, on);
        settle();
    }
    // The assertion ends only this helper, not the test: without a dialog nothing is answered, and
    // the test goes on with the failure noted.
    void confirm() const {
        ASSERT_NE(dialog(), "");
        store->answerDialog(true);
        settle();
    }
    const QSet<ChangeLine> secret = {{true, 29, "line 30"}, {false, 29, "password=hunter2"}};
};

// They stop at a conflict in another file, while the user's own changes wait in a stash.
TEST_F(LeavingOut, MergesAndRebasesAreCommittedWholeAndLeaveTheChoicesAlone) {
    open({{"config", lines({})}, {"clash", "1\n"}, {"other", "1\n"}}, {});
    const QString first = repository.head();
    const struct {
        bool isRebase, isWhole;
    } cases[] = {{false, true}, {false, false}, {true, true}, {true, false}};
    for (const auto& [isRebase, isWhole] : cases) {
        SCOPED_TRACE(std::string(isRebase ? "rebase" : "merge") + (isWhole ? ", a file" : ", lines"));
        repository.git({"switch", "--quiet", "--force-create", "side", first});
        if (!isRebase) repository.write("config", lines({{5, "from the commit"}}));
        repository.commit("Side", "clash", "side\n");
        repository.git({"switch", "--quiet", "--force-create", "main", first});
        if (isRebase) repository.write("config", lines({{5, "from the commit"}}));
        repository.commit("Main", "clash", "main\n");
        QByteArray own = repository.read("config").replace("line 30", "password=hunter2");
        // Without a whole file left out, a second change stays included. This is what makes the
        // file mixed instead of off at the end.
        if (!isWhole) own.replace("line 12", "twelve");
        repository.write("config", own);
        refresh(*project);
        if (isWhole) project->ticks.setIncluded(false, {change("config")});
        else test::leaveOut(secret, "config", *project);
        settle();

        const Merging::Target side{"refs/heads/side", "side"};
        isRebase ? Merging::rebase(*store, *project, side) : Merging::merge(*store, *project, side);
        settle();
        confirm();                                 // with a stash
        confirm();                                 // stopped at conflicts
        // Resolves the conflict and tells git so. The commit can then be concluded.
        repository.write("clash", "both\n");
        repository.git({"add", "clash"});
        // Changed after the conflict and never added, so it must not slip into the commit,
        // although its inclusion is on.
        repository.write("other", "half-writ");
        refresh(*project);
        Operations::proceed(*store, *project);
        settle();
        EXPECT_EQ(text("config") + '\n', QString(lines({{5, "from the commit"}})));
        EXPECT_EQ(text("other"), "1");
        EXPECT_EQ(repository.read("config"), own.replace("line 5\n", "from the commit\n"));
        EXPECT_EQ(project->ticks.inclusion(change("config")), isWhole ? Inclusion::off : Inclusion::mixed);
        EXPECT_EQ(project->ticks.inclusion(change("other")), Inclusion::on);
        // The next case starts on the same files and choices, so both the changes and what was
        // left out are dropped.
        repository.git({"reset", "--quiet", "--hard"});
        project->ticks.choose({});
    }
}

// To make one commit of several: what they held goes into it, also where that was changed once more and left out.
TEST_F(LeavingOut, CommitsThatAreTakenBackKeepTheirLines) {
    open({{"config", lines({})}, {"other", "1\n"}}, {});
    const Commit first = Git::log({"HEAD"}, 1, repository.location()).first();
    const struct {
        // The mode is what gets picked in the dialog; the flags say what happens between taking
        // back and committing again. At most one of the last three is set in a case.
        ResetMode mode;
        bool isWhole, isChosenAnew, isAwayMeanwhile, isCommittedMeanwhile;
    } cases[] = {{ResetMode::mixed, false, false, false, false},
                 {ResetMode::soft, true, false, false, false},
                 {ResetMode::mixed, false, true, false, false},
                 {ResetMode::mixed, false, false, true, false},
                 {ResetMode::mixed, false, false, false, true}};
    for (const auto& [mode, isWhole, isChosenAnew, isAwayMeanwhile, isCommittedMeanwhile] : cases) {
        SCOPED_TRACE(std::string(isWhole ? "a file" : "lines") + (isChosenAnew ? ", chosen anew" : "") +
                     (isAwayMeanwhile ? ", away while something else is chosen" : "") +
                     (isCommittedMeanwhile ? ", committed by somebody else, who takes that back" : ""));
        repository.commit("To be taken back", "config", lines({{5, "five"}, {30, "password=from the vault"}}));
        repository.write("config", lines({{5, "five"}, {30, "password=hunter2"}}));
        refresh(*project);
        if (isWhole) project->ticks.setIncluded(false, {change("config")});
        else test::leaveOut({{true, 29, "password=from the vault"}, {false, 29, "password=hunter2"}}, "config", *project);
        settle();
        Resetting::confirm(*store, *project, first);
        settle();
        // The mode's number serves as the index of the choice, so the order in the dialog has to
        // match the enum.
        store->pickDialogChoice(int(mode));
        confirm();
        repository.write("other", "2\n");
        // Moves HEAD once more with a commit that has nothing to do with config. What is
        // remembered has to outlive that.
        repository.git({"commit", "--quiet", "--message=Between", "--", "other"});
        refresh(*project);
        EXPECT_EQ(project->ticks.inclusion(change("config")), Inclusion::mixed);
        if (isChosenAnew) test::leaveOut(secret, "config", *project);
        if (isAwayMeanwhile) {
            repository.git({"stash"});
            repository.write("config", lines({{12, "twelve"}}));
            refresh(*project);
            // Leaves the other change out and takes it in again. Ending on "included" must not be
            // taken as a word about the lines that are in the stash.
            for (const bool include : {false, true}) project->ticks.setIncluded(include, {change("config")});
            settle();
            repository.git({"checkout", "--quiet", "config"});
            refresh(*project);
            repository.git({"stash", "pop"});
            refresh(*project);
        }
        if (isCommittedMeanwhile) {
            repository.git({"commit", "--quiet", "--all", "--message=With all"});
            refresh(*project);
            repository.git({"reset", "--quiet", "HEAD~1"});
            refresh(*project);
        }
        commit("One");
        const char* line = isChosenAnew || isCommittedMeanwhile ? "line 30" : "password=from the vault";
        EXPECT_EQ(text("config") + '\n', lines({{5, "five"}, {30, line}}));
        EXPECT_EQ(toast().left(9), "Committed");
        // Leaving out concerns the commit alone: the file on disk keeps the password.
        EXPECT_EQ(repository.read("config"), lines({{5, "five"}, {30, "password=hunter2"}}));
        repository.git({"reset", "--quiet", "--hard", first.hash});
        project->ticks.choose({});
        refresh(*project);
    }
}

// Somebody else has committed what was left out. Who takes that commit back still wants it left out.
TEST_F(LeavingOut, CommitsThatAreTakenBackDoNotBringItIn) {
    open({{"config", lines({})}}, {});
    const Commit first = Git::log({"HEAD"}, 1, repository.location()).first();
    const struct {
        const char* name;
        QMap<int, QByteArray> changed;
        QSet<ChangeLine> leftOut;
    } cases[] = {
        {"changed since", {{5, "five"}, {30, "password=hunter3"}}, {}},
        {"beside another line that is left out since",
         {{5, "five again"}, {30, "password=hunter2"}},
         {{true, 4, "five"}, {false, 4, "five again"}}},
        {"changed since, and left out again",
         {{5, "five"}, {30, "password=hunter3"}},
         {{true, 29, "password=hunter2"}, {false, 29, "password=hunter3"}}},
    };
    for (const auto& [name, changed, leftOut] : cases) {
        SCOPED_TRACE(name);
        repository.write("config", lines({{5, "five"}, {30, "password=hunter2"}}));
        refresh(*project);
        test::leaveOut(secret, "config", *project);
        settle();
        repository.git({"commit", "--quiet", "--all", "--message=With all"});
        refresh(*project);
        repository.write("config", lines(changed));
        refresh(*project);
        if (!leftOut.isEmpty()) test::leaveOut(leftOut, "config", *project);
        settle();
        // A mixed reset, git's default: HEAD goes back while the file stays, so what the other
        // commit held turns into changes again.
        repository.git({"reset", "--quiet", first.hash});
        refresh(*project);
        // Moves every line down by one, so the password is now at 30 and no longer at 29. It has
        // to be found by more than its number, while the new line itself is committed.
        repository.write("config", "above\n" + lines(changed));
        refresh(*project);
        commit("Wanted");
        EXPECT_EQ(text("config") + '\n', "above\n" + lines({{5, "five"}}));
        EXPECT_EQ(repository.read("config"), "above\n" + lines(changed));
        repository.git({"reset", "--quiet", "--hard", first.hash});
        project->ticks.choose({});
        refresh(*project);
    }
}

// In a stash, say, while something else is chosen for the same file.
TEST_F(LeavingOut, WhatIsAwayStaysOutWhateverIsChosenMeanwhile) {
    open({{"config", lines({})}}, {});
    const QString first = repository.head();
    const auto pick = [&](bool include, int line, const char* text) {
        const QString before = "line " + QString::number(line);
        project->ticks.includeLines(include, {{true, line - 1, before}, {false, line - 1, text}},
                                    test::pickable(change("config"), project->url));
        settle();
    };
    const auto tick = [&](bool include) {
        project->ticks.setIncluded(include, {change("config")});
        settle();
    };
    // What is done to config while its first change is away. The number is the line that gets
    // "five"; with 30 it sits just where the stashed change belongs.
    const struct {
        const char* name;
        int line;
        std::function<void()> choose;
    } choices[] = {
        {"a line", 5, [&] { pick(false, 5, "five"); }},
        {"a line, and not", 5, [&] { pick(false, 5, "five"), pick(true, 5, "five"); }},
        {"the file", 5, [&] { tick(false); }},
        {"the file, changed in the same place", 30, [&] { tick(false); }},
        {"the file, and not", 5, [&] { tick(false), tick(true); }},
        {"none, and committed", 5, [&] { commit("Five"); }},
    };
    for (const bool isWhole : {false, true}) {
        for (const auto& [name, line, choose] : choices) {
            SCOPED_TRACE(std::string(isWhole ? "a file, then " : "lines, then ") + name);
            repository.write("config", lines({{30, "password=hunter2"}}));
            refresh(*project);
            isWhole ? tick(false) : pick(false, 30, "password=hunter2");
            repository.git({"stash"});
            refresh(*project);
            repository.write("config", lines({{line, "five"}}));
            refresh(*project);
            choose();
            // Clears the way for the stash. After "none, and committed" there is nothing to
            // discard, and the stash comes back onto a newer commit.
            repository.git({"checkout", "--quiet", "config"});
            refresh(*project);
            repository.git({"stash", "pop"});
            refresh(*project);
            EXPECT_EQ(project->ticks.inclusion(change("config")), Inclusion::off);
            // A further edit tells the two apart: a file that was left out takes the new line with
            // it, whereas left-out lines do not.
            repository.write("config", repository.read("config").replace("line 12", "twelve"));
            refresh(*project);
            EXPECT_EQ(project->ticks.inclusion(change("config")), isWhole ? Inclusion::off : Inclusion::mixed) << "and edited";
            repository.git({"reset", "--quiet", "--hard", first});
            project->ticks.choose({});
            refresh(*project);
        }
    }
}

// Who only corrects the message gets the same commit. Whatever else it is for, the next one goes on with the rest.
TEST_F(LeavingOut, AnAmendmentTakesNothingThatItsCommitWentWithout) {
    open({{"a", lines({})}}, {{"a", lines({{12, "twelve"}, {30, "password=hunter2"}})}});
    test::leaveOut(secret, "a", *project);
    commit("Wantd");
    // The password is spelled differently and sits one line lower, so it no longer equals what was
    // left out, and for a new commit it counts as included.
    repository.write("a", "above\n" + lines({{12, "twelve"}, {30, "password = hunter2"}}));
    refresh(*project);
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::on);
    amend(true);
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::mixed);
    commit("Wanted");
    EXPECT_EQ(text("a") + '\n', QString("above\n" + lines({{12, "twelve"}})));
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::on);

    amend(true);
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::off);
    project->ticks.setIncluded(true, {change("a")});
    settle();
    commit("With all");
    EXPECT_EQ(repository.git({"status", "--short"}), "");
    pressToastButton();
    // The user had taken the line in before that commit, so the older choice must not return with
    // the toast's button.
    EXPECT_EQ(project->ticks.inclusion(change("a")), Inclusion::on);
}

}  // namespace
}  // namespace qorv
