// What was left out of the user's own commits, beside all that makes others.

#include "committing_fixture.h"
#include "model/leaving_out.h"
#include "store/committing/Amending.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Operations.h"

namespace qorv {
namespace {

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
        if (!isWhole) own.replace("line 12", "twelve");
        repository.write("config", own);
        refresh(*project);
        if (isWhole) project->setIncluded(false, {change("config")});
        else test::leaveOut(secret, "config", *project);
        settle();

        const Merging::Target side{"refs/heads/side", "side"};
        isRebase ? Merging::rebase(*store, *project, side) : Merging::merge(*store, *project, side);
        settle();
        confirm();                                 // with a stash
        confirm();                                 // stopped at conflicts
        repository.write("clash", "both\n");
        repository.git({"add", "clash"});
        repository.write("other", "half-writ");
        refresh(*project);
        Operations::proceed(*store, *project);
        settle();
        EXPECT_EQ(text("config") + '\n', QString(lines({{5, "from the commit"}})));
        EXPECT_EQ(text("other"), "1");
        EXPECT_EQ(repository.read("config"), own.replace("line 5\n", "from the commit\n"));
        EXPECT_EQ(project->inclusion(change("config")), isWhole ? Inclusion::off : Inclusion::mixed);
        EXPECT_EQ(project->inclusion(change("other")), Inclusion::on);
        repository.git({"reset", "--quiet", "--hard"});
        project->choose({});
    }
}

// Who only corrects the message gets the same commit. Whatever else it is for, the next one goes on with the rest.
TEST_F(LeavingOut, AnAmendmentTakesNothingThatItsCommitWentWithout) {
    open({{"a", lines({})}}, {{"a", lines({{12, "twelve"}, {30, "password=hunter2"}})}});
    test::leaveOut(secret, "a", *project);
    commit("Wantd");
    repository.write("a", "above\n" + lines({{12, "twelve"}, {30, "password = hunter2"}}));
    refresh(*project);
    EXPECT_EQ(project->inclusion(change("a")), Inclusion::on);
    amend(true);
    EXPECT_EQ(project->inclusion(change("a")), Inclusion::mixed);
    commit("Wanted");
    EXPECT_EQ(text("a") + '\n', QString("above\n" + lines({{12, "twelve"}})));
    EXPECT_EQ(project->inclusion(change("a")), Inclusion::on);

    amend(true);
    EXPECT_EQ(project->inclusion(change("a")), Inclusion::off);
    project->setIncluded(true, {change("a")});
    settle();
    commit("With all");
    EXPECT_EQ(repository.git({"status", "--short"}), "");
    pressToastButton();
    EXPECT_EQ(project->inclusion(change("a")), Inclusion::on);
}

}  // namespace
}  // namespace qorv
