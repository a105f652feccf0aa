// The changes of a file are away for a moment, and come back over nothing but what they were made of.

#include "model/saving.h"
#include "model/RepositoryWork.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// As scripts do that test what is staged. A text that was written meanwhile would keep Git from bringing the changes back.
struct SavingBesideAStash : Saving, testing::WithParamInterface<bool> {
    // Every case begins with a.txt committed as "one" and "two" and with "my " saved in front of
    // it but not committed, which is the change that a stash takes away. The members declared
    // further down have their own initializers and are ready before this body runs, so it can use
    // root and committed.
    SavingBesideAStash() {
        repo.commit("first", "a.txt", committed);
        repo.commit("second", "b.txt", "b\n");
        show(change("a.txt"));
        viewer->focus();
        type("my ", 0);
        EXPECT_TRUE(save());
    }
    // Puts the root of the current place into the request, so that the same cases run on local
    // files and on a host.
    DiffRequest change(const QString& path, const Source& source = DiffRequest::Worktree{"HEAD"}) const {
        DiffRequest request = Saving::change(path, source);
        request.root = root;
        return request;
    }
    void settle() {
        // Settling once is not enough where a save goes on in several steps, so this repeats until
        // nothing is on its way.
        Saving::settle();
        while (viewer->typed->isOnItsWay()) Saving::settle();
    }
    void show(const DiffRequest& request) {
        viewer->display(request);
        settle();
    }
    void open(const QString& path) {               // to type in it
        show(change(path, DiffRequest::File()));
        viewer->focus();
    }
    void pass(std::chrono::milliseconds time) {
        clock.advance(time);
        settle();
    }
    bool save() {
        // A save that was reported as done counts only if nothing is dirty once all work has
        // ended, since some of it may finish later.
        const bool isSaved = Saving::save();
        settle();
        return isSaved && !viewer->typed->isDirty;
    }
    void look() {
        // The fresh state of the file has to be remembered before the refresh, or the viewer would
        // look at what was known before the stash.
        HostFiles::remember(HostFiles::survey({"a.txt"}, root), root);
        viewer->refresh({});
        settle();
    }
    // Must stay declared before root, whose initializer reads it. It is null for the local cases.
    const std::unique_ptr<test::Host> host{GetParam() ? new test::Host : nullptr};
    const Location root = host ? host->location(repo.path()) : repo.location();
    const QByteArray committed = "one\ntwo\n";
};

TEST_P(SavingBesideAStash, WaitsUntilTheChangesAreBack) {
    // The cases differ in where the word is typed and whether the viewer has seen the stash by
    // then. In each of them the word must stay out of the file until the pop.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"typed on before it", [&] { type("and ", 0); repo.git({"stash"}); look(); }},
        {"in a pause", [&] { repo.git({"stash"}); look(); type("and ", 0); }},
        {"in a file that is left meanwhile", [&] { type("and ", 0); repo.git({"stash"}); show(change("b.txt")); }},
        {"in a window that opens meanwhile", [&] {
        viewer->close();
        startViewer();
        repo.git({"stash"});
        show(change("a.txt"));
        viewer->focus();
        type("new ", 0);
    }},
        {"in a file that is opened again meanwhile", [&] {
        show(change("b.txt"));
        repo.git({"stash"});
        show(change("a.txt"));
        viewer->focus();
        type("newer ", 0);
    }},
        {"while a filter of that Git keeps all still", [&] {
        type("and ", 0);
        // Held only until the end of this case's function, so the stash happens while the
        // repository is kept still for others, and the waiting after it does not.
        const auto still = RepositoryWork::of(root)->keepStill(RepositoryWork::Whose::Others);
        repo.git({"stash"});
    }},
    };
    QByteArray expected = "my " + committed;
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        happens();
        // Three times the usual pause. Had the word been written in that time, Git would refuse
        // the pop below, because the file would have changes of its own.
        pass(3s);
        EXPECT_EQ(repo.read("a.txt"), committed);
        repo.git({"stash", "pop"});
        show(change("a.txt"));
        viewer->focus();
        pass(1s);
        const QByteArrayView which = name;
        // The case is recognized by its name, so "window" and "again" have to stay in just those
        // two names.
        const bool isNewWindow = which.contains("window"), isOpenedAgain = which.contains("again");
        // The rounds build on each other: three times "and ", then "new " and "newer " in front of
        // that, and "and " once more at the end.
        expected.prepend(isNewWindow ? "new " : isOpenedAgain ? "newer " : "and ");
        EXPECT_EQ(repo.read("a.txt"), expected);
    }
}

// Lines of his own: where they are missing, nobody could tell later that he went on behind them.
TEST_P(SavingBesideAStash, ShowsItsWordsToWhomeverComesBackToThem) {
    open("a.txt");
    canvas->placeCaret(1, 3);
    for (const char* line : {"foo", "bar"}) {
        press(Qt::Key_Return, "\r");
        press(Qt::Key_X, line);
    }
    EXPECT_TRUE(save());
    open("b.txt");
    repo.git({"stash"});
    open("a.txt");
    // The file lacks both lines at this time. Only because the viewer still shows them can the new
    // word go behind "bar".
    press(Qt::Key_Y, " baz");
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), committed);
    // Taking back and doing again lie on both sides of the pop, so the history has to fit the text
    // before and after the changes return.
    canvas->undo();
    canvas->undo();
    repo.git({"stash", "pop"});
    pass(1s);
    canvas->redo();
    canvas->redo();
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\nfoo\nbar baz\n");
}

TEST_P(SavingBesideAStash, GoesOnBehindItsWordsWhenTheyComeBack) {
    const auto stash = [&] { repo.git({"stash"}); };
    const auto pop = [&] { repo.git({"stash", "pop"}); };
    // The pop is seen while the file is shown, after a second visit to it, or not before it is
    // opened again. The caret has to end behind the last word in all three.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"while he looks at the file", [&] { stash(); open("a.txt"); pop(); viewer->lookAtFile(); }},
        {"while he looks elsewhere again", [&] { stash(); open("a.txt"); open("b.txt"); pop(); open("a.txt"); }},
        {"before he is back", [&] { stash(); pop(); open("a.txt"); }},
    };
    open("a.txt");
    canvas->placeCaret(1, 3);
    QByteArray expected = "my one\ntwo";
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        press(Qt::Key_X, " x");
        EXPECT_TRUE(save());
        open("b.txt");
        happens();
        pass(1s);
        // Typed without placing the caret. Each round adds " xy" to the last line, which ends as
        // "two xy xy xy".
        press(Qt::Key_Y, "y");
        pass(1s);
        EXPECT_TRUE(save());
        expected += " xy";
        EXPECT_EQ(repo.read("a.txt"), expected + '\n');
    }
}

TEST_P(SavingBesideAStash, GoesOnBehindItsWordsAlsoWhereOthersHaveWrittenAboveThem) {
    open("a.txt");
    canvas->placeCaret(1, 3);
    press(Qt::Key_X, " x");
    EXPECT_TRUE(save());
    open("b.txt");
    pass(8s);
    repo.write("a.txt", "theirs\nmy one\ntwo\n");
    open("a.txt");
    // The word returns one row lower than it was typed, in row 2 instead of row 1. The caret has
    // to go there with it, so that the y makes "xy".
    repo.write("a.txt", "theirs\nmy one\ntwo x\n");
    look();
    pass(1s);
    press(Qt::Key_Y, "y");
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "theirs\nmy one\ntwo xy\n");
}

// It had not yet been seen here what the stash took along.
TEST_P(SavingBesideAStash, WaitsForWhatAnotherProgramHasJustWritten) {
    type("and ", 0);
    // The viewer has not met this line when the stash takes it away. It knows the text before it
    // and then finds the committed one, and has to see from the stash that something is still to
    // come.
    repo.write("a.txt", "my one\ntwo\ntheirs\n");
    repo.git({"stash"});
    look();
    pass(3s);
    EXPECT_EQ(repo.read("a.txt"), committed);
    // Git brings a stash back only over an unchanged file, so a result of 0 shows that nothing was
    // written meanwhile.
    EXPECT_EQ(repo.status({"stash", "pop"}), 0);
    for (int looks = 0; looks < 3; ++looks) pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "and my one\ntwo\ntheirs\n");
    EXPECT_EQ(toasts, QStringList());
}

// The file looks as it did before, but the stash would not come back over what is written now.
TEST_F(Saving, LeavesAFileAloneWhoseUnseenChangesAreStashed) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    viewer->focus();
    const auto stash = [&] {                       // now, and not at the time of the other commits
        EXPECT_EQ(std::system(("git -C " + repo.path() + " stash --quiet").toUtf8().constData()), 0);
    };
    type("my ", 0);
    repo.write("a.txt", "one\ntwo\ntheirs\n");
    stash();
    // The file holds again just what the typed word was put into, so only the stash can tell that
    // writing it now would be in the way.
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\n");
    EXPECT_EQ(repo.status({"stash", "pop"}), 0);
    for (int looks = 0; looks < 3; ++looks) pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\ntheirs\n");

    repo.commit("second");
    type("and ", 0);
    repo.write("a.txt", "my one\ntwo\ntheirs, too\n");
    stash();
    EXPECT_TRUE(save());                           // who asks has it written
    // Looks at the first line alone; what becomes of the stashed one when somebody insists on a
    // save is left open here.
    EXPECT_THAT(repo.read("a.txt").toStdString(), testing::StartsWith("and my one\n"));
    EXPECT_EQ(toasts, QStringList());
}

TEST_F(Saving, ShowsTheConflictInWhichAStashComesBack) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    viewer->focus();
    type("my ", 0);
    EXPECT_TRUE(save());
    EXPECT_EQ(std::system(("git -C " + repo.path() + " stash --quiet").toUtf8().constData()), 0);
    pass(1s);
    // The commit changes the same line as the stash, so the pop ends in a conflict, with status 1
    // and markers in the file.
    repo.commit("second", "a.txt", "other\ntwo\n");
    EXPECT_EQ(repo.status({"stash", "pop"}), 1);
    viewer->refresh({});
    pass(1s);
    EXPECT_THAT(text().toStdString(), testing::AllOf(HasSubstr("\nother\n"), HasSubstr("\nmy one\n>>>>>>> Stashed changes")));

    // Row 0 is the marker that opens the conflict and row 1 is "other", so this makes "the other".
    type("the ", 1);                               // what is typed there is saved like any other word
    pass(3s);
    EXPECT_THAT(repo.read("a.txt").toStdString(), HasSubstr("\nthe other\n"));
    EXPECT_EQ(toasts, QStringList());
}

TEST_P(SavingBesideAStash, WaitsForANewFileToo) {
    repo.write("new.txt", "one\n");
    DiffRequest request = change("new.txt", DiffRequest::File());
    // Without a kind and a commit to compare with, as Git does not know this file yet.
    request.kind.reset();
    show(request);
    viewer->focus();
    // Takes the whole file away, not just its changes. Creating it again for the typed word would
    // keep the stash from coming back, and its absence is no failure to report.
    repo.git({"stash", "--include-untracked"});
    look();
    type("my ", 0);
    pass(3s);
    EXPECT_FALSE(repo.has("new.txt"));
    EXPECT_EQ(lastToast(), "");
    repo.git({"stash", "pop"});
    pass(1s);
    EXPECT_EQ(repo.read("new.txt"), "my one\n");
}

TEST_P(SavingBesideAStash, WritesAllThatIsSeenWhenItIsAsked) {
    repo.git({"stash"});
    // The commit after the stash changes the other line, so what is written in the end has to join
    // the typed words with "TWO".
    repo.commit("meanwhile", "a.txt", "one\nTWO\n");
    look();
    type("and ", 0);
    // Five seconds of waiting are long enough for the user to be told why his text is not in the
    // file yet.
    for (int tries = 0; tries < 5; ++tries) pass(1s);
    EXPECT_THAT(lastToast(), HasSubstr("has stashed the changes of this file"));
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "and my one\nTWO\n");
}

// As a search does: it need not have what is seen.
TEST_P(SavingBesideAStash, LetsTheChangesComeBackWhereSomebodyOnlyReadsTheFiles) {
    type("and ", 0);
    repo.git({"stash"});
    std::optional<bool> isWhole;
    // With no time to wait, the answer is false: the text is not whole in its file. Being asked
    // this way must not force the write as save() does.
    spawn([&]() -> Task<> { isWhole = co_await viewer->typed->saveWhole(root, 0s); });
    EXPECT_TRUE(test::waitFor([&] { return isWhole.has_value(); }));
    EXPECT_EQ(isWhole, false);
    EXPECT_EQ(repo.status({"stash", "pop"}), 0);
    EXPECT_TRUE(comesToBeSaved());
    EXPECT_EQ(repo.read("a.txt"), "and my " + committed);
}

// Though the stash is still there, nothing is away.
TEST_P(SavingBesideAStash, SavesAtOnceWhereItWasApplied) {
    repo.git({"stash"});
    look();
    // Brings the changes back but leaves the stash in the list, so the list alone must not hold a
    // save back.
    repo.git({"stash", "apply"});
    type("and ", 0);
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "and my one\ntwo\n");
    type("less ", 0);
    canvas->undo();
    canvas->undo();                                // also what the stash has
    canvas->undo();
    // The three steps took back "less ", "and " and "my ", so the text equals the committed one,
    // just as if the changes were away in the stash. It has to be written all the same.
    for (int looks = 0; looks < 5; ++looks) pass(1s);
    EXPECT_EQ(repo.read("a.txt"), committed);
    EXPECT_EQ(toasts, QStringList());
}

TEST_P(SavingBesideAStash, SavesAtOnceWhereItWasAppliedAndStagedOrCommitted) {
    repo.git({"stash"});
    repo.git({"stash", "apply"});
    // The changes are in the index now, so looking for them only between index and file would miss
    // them.
    repo.git({"add", "a.txt"});
    type("and ", 0);
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "and my one\ntwo\n");
    repo.git({"stash"});
    repo.git({"stash", "apply"});
    // After the commit the file does not differ from HEAD, though a stash with the same changes
    // exists. That is no reason to wait.
    repo.commit("applied");
    type("then ", 0);
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "then and my one\ntwo\n");
}

// `--keep-index` leaves them in the file until a reset, before they come back.
TEST_P(SavingBesideAStash, WaitsWhereItHasLeftWhatIsStaged) {
    repo.git({"add", "a.txt"});
    // The file keeps "my " and the stash has it too. Nothing seems to be missing, yet a word
    // written now would be in the way when the stash returns.
    repo.git({"stash", "--keep-index"});
    look();
    type("and ", 0);
    pass(3s);
    EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\n");
    EXPECT_TRUE(save());                           // who asks has it written
    EXPECT_EQ(repo.read("a.txt"), "and my one\ntwo\n");
}

TEST_P(SavingBesideAStash, ShowsTheCommittedTextWhereNobodyTypes) {
    repo.git({"stash"});
    look();
    EXPECT_EQ(text(), "my one\ntwo");
    // Shortly after the stash the own text is still shown, in case it comes back. When thirty
    // seconds have passed without typing, the viewer follows the file.
    pass(30s);
    EXPECT_EQ(text(), "one\ntwo");
}

// A script has stashed another program's change before this text has met it.
TEST_P(SavingBesideAStash, LetsTheChangesComeBackAlsoWhenTheWindowIsLeft) {
    // With "my " committed, the stash takes only the line of the other program, which the viewer
    // has not seen.
    repo.commit("mine");
    type("and ", 0);
    repo.write("a.txt", "my one\ntwo\nthree\n");
    repo.git({"stash"});
    // Leaving the window saves without a pause, and even this save has to stand back, or the pop
    // below would fail.
    setAppActive(false);
    settle();
    EXPECT_EQ(repo.status({"stash", "pop"}), 0);
    EXPECT_TRUE(comesToBeSaved());
    EXPECT_EQ(repo.read("a.txt"), "and my one\ntwo\nthree\n");
    setAppActive(true);
}

TEST_P(SavingBesideAStash, ShowsTheCommittedTextAtOnceWhereTheStashIsFromHere) {
    const auto typeOn = [&] { type("and ", 1); };
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"goes on in the file", typeOn},
        {"leaves it", [&] { typeOn(); show(change("b.txt")); }},
        {"leaves it and comes back", [&] { typeOn(); show(change("b.txt")); show(change("a.txt")); }},
        {"has just opened it", [&] { show(change("b.txt")); show(change("a.txt")); typeOn(); }},
    };
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        // Keeps saves away while the word is typed and the stash is made. When it is let go, the
        // word goes into the committed text at once: "my " is away for good and only "and " is
        // added.
        auto still = RepositoryWork::of(root)->keepStill();
        happens();
        repo.git({"stash"});
        still.reset();
        settle();
        EXPECT_EQ(repo.read("a.txt"), "one\nand two\n");
        show(change("a.txt"));
        EXPECT_EQ(text(), "one\nand two");
        // Takes "and " back, and the lines after it put "my " in again, so that the next case
        // starts from the same state.
        canvas->undo();
        type("my ", 0);
        EXPECT_TRUE(save());
        show(change("b.txt"));
        show(change("a.txt"));
        viewer->focus();
    }
    // This word is in the file before the stash is made, as leaving has saved it. The stash takes
    // it along, and nothing is left to be joined with the committed text.
    type("left ", 0);
    show(change("b.txt"));
    auto still = RepositoryWork::of(root)->keepStill();
    repo.git({"stash"});
    still.reset();
    settle();
    show(change("a.txt"));
    EXPECT_EQ(text(), "one\ntwo");
}

// false runs a case on local files, true through a host.
INSTANTIATE_TEST_SUITE_P(Places, SavingBesideAStash, testing::Bool(),
                         [](const auto& info) { return info.param ? "OnAHost" : "Here"; });

// The host says that the file has changed. When Git is asked why, the stash has just been taken back.
TEST_F(Saving, KnowsAStashThatIsTakenBackWhileItIsLookedFor) {
    // Puts a script named git first in the path of the host. Asked for the list of stashes, it
    // pops the stash and only then runs the real Git, so the answer names none while the file has
    // its changes again. Any other command goes straight through.
    const test::Host host(
        {.shell = "export SHELL=/bin/false; mkdir -p ~/bin; printf '#!/bin/sh\\ncase \"$*\" in *\"stash list\"*) "
                  "/usr/bin/git stash pop --quiet 2>/dev/null;; esac; exec /usr/bin/git \"$@\"\\n' >~/bin/git; "
                  "chmod +x ~/bin/git; export PATH=~/bin:$PATH; exec sh"});
    repo.commit("first", "a.txt", "one\n");
    showOn(host);
    type("my ", 0);
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "my one\n"; }));
    repo.git({"stash"});
    type("and ", 0);
    EXPECT_TRUE(save());
    // The write on the host may end after save() has returned, so the file is asked until it holds
    // the text. "my " must be there once, not a second time from the text that was kept.
    EXPECT_TRUE(test::waitFor([&] {
        clock.advance(50ms);
        return repo.read("a.txt") == "and my one\n";
    }));
    EXPECT_EQ(text(), "and my one");
    EXPECT_EQ(toasts, QStringList());
}

// The changes come back after it was asked whether they are in a stash, and before the file is written: here by the filter that
// Git runs for the answer.
TEST_F(Saving, DoublesNothingWhereChangesComeBackWhileItIsAsked) {
    // Git keeps the text in small letters and the file has capitals, so the filter has to run
    // whenever Git makes the file's text out of a stash or commit.
    repo.git({"config", "filter.up.clean", "tr A-Z a-z"});
    repo.git({"config", "filter.up.smudge", "tr a-z A-Z"});
    repo.write(".git/info/attributes", "a.txt filter=up\n");
    repo.commit("first", "a.txt", "ONE\n");
    show(change("a.txt"));
    viewer->focus();
    type("MY\n", 0);
    EXPECT_TRUE(save());
    type("AND\n", 0);
    repo.git({"stash"});
    repo.write(".git/go", "");
    // Only the first run finds the file to remove and pops the stash. The pop runs this filter
    // itself and would otherwise start over and over. Its input and output are turned away, so
    // that it neither eats the text that tr needs nor adds to it.
    const QString bringsBack = "if rm .git/go 2>/dev/null; then git stash pop --quiet; fi </dev/null >&2; tr a-z A-Z";
    repo.git({"config", "filter.up.smudge", bringsBack});
    EXPECT_TRUE(save());
    // The removed file proves that the filter ran during the save, and so that the changes did
    // come back in the midst of it.
    EXPECT_FALSE(repo.has(".git/go"));
    EXPECT_EQ(repo.read("a.txt"), "AND\nMY\nONE\n");
}

// It is asked only where there is a stash that it could tell of.
TEST_F(Saving, DoesNotBlameTheDiskForASilentGit) {
    for (const char* name : {"a.txt", "b.txt"}) repo.commit("first", name, "one\ntwo\nthree\n");
    const QByteArray settings = repo.read(".git/config"), pipe = repo.path(".git/pipe").toUtf8();
    ASSERT_EQ(mkfifo(pipe, 0600), 0);
    for (const bool hasStash : {false, true}) {
        SCOPED_TRACE(hasStash);
        const QString name = hasStash ? "b.txt" : "a.txt";
        // The stash holds an unrelated file, so it cannot explain the change of b.txt, but Git has
        // to be asked to find that out.
        if (hasStash) repo.write("other", ""), repo.git({"stash", "--include-untracked", "--", "other"});
        show(change(name));
        type("my ", 0);
        repo.write(name, "one\ntwo\nTHREE\n");
        // The path is relative to the settings, so Git opens the pipe while it reads them and
        // hangs, as nobody writes there.
        repo.write(".git/config", settings + "[include]\n\tpath = pipe\n");
        viewer->typed->save();
        if (hasStash) test::waitFor([] { return false; }, 300ms);          // until Git is asked
        else settle();
        EXPECT_TRUE(test::waitFor([&] {
            if (hasStash) clock.advance(100ms);
            return toasts.isEmpty() != hasStash;
        }));
        // Without a stash the text is saved though Git would hang, since nobody asks it. With one
        // it stays dirty, and the toast speaks of Git and not of the file.
        EXPECT_EQ(*viewer->typed->isDirty, hasStash);
        EXPECT_EQ(lastToast(), hasStash ? "Not saved yet: Git doesn't answer" : "");
        repo.write(".git/config", settings);
        EXPECT_TRUE(test::waitFor([&] {
            // Opening both ends lets a Git that hangs on the pipe go on, and closing gives it the
            // end of the input. It is repeated, as more than one may be waiting.
            close(open(pipe, O_RDWR | O_NONBLOCK));
            clock.advance(100ms);
            return repo.read(name) == "my one\ntwo\nTHREE\n" && backgroundCalls() == 0;
        }));
        viewer->close();
    }
}

// Each look at the stash takes longer there than anybody waits for a disk.
TEST_F(Saving, HoldsNobodyUpForAStashedTextWhereGitIsSlow) {
    // Git runs this filter to make the text of a.txt, so every look at that text in the stash
    // takes at least 0.6 seconds.
    repo.git({"config", "filter.slow.smudge", "sleep 0.6; cat"});
    repo.write(".git/info/attributes", "a.txt filter=slow\n");
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "b\n");
    show(change("a.txt"));
    type("my ", 0);
    EXPECT_TRUE(save());
    type("and ", 0);
    repo.git({"stash"});
    show(change("b.txt"));
    // The second look begins after the first has ended in vain, and must not hold up its caller
    // either.
    for (int looks = 0; looks < 2; ++looks) {
        EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
        EXPECT_TRUE(viewer->typed->isMissing(repo.location(), "a.txt"));
        const auto before = std::chrono::steady_clock::now();           // the tests have a clock of their own
        viewer->typed->saveLeft(repo.location());
        // Half of one run of the filter: a call that comes back sooner cannot have waited for Git.
        EXPECT_LT(std::chrono::steady_clock::now() - before, 300ms);
    }
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    repo.git({"stash", "pop"});
    viewer->typed->saveLeft(repo.location());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "and my one\n"; }));
}

}  // namespace
}  // namespace qorv
