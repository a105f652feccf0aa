// What is saved while a Git is at work that has read the file before, or is about to.

#include "git/status/FilesAside.h"
#include "model/saving.h"
#include "platform/files/files.h"

#include <csignal>

#include <future>

namespace qorv {
namespace {

using namespace std::chrono_literals;

// It has read the file already, or is about to, while it still reads another one.
struct SavingInTheMidstOfAStash : Saving {
    SavingInTheMidstOfAStash() {
        for (const char* name : {"a.txt", "b.txt", "early", "late"}) repo.commit(name, name, committed);
        // The filter reports by creating .git/reads that Git has come to the slow file, holds Git
        // there until .git/go exists, and then hands the content on unchanged.
        const QString slowly = "touch .git/reads; until [ -e .git/go ]; do sleep 0.01; done; cat";
        repo.git({"config", "filter.slow.clean", slowly});
        repo.git({"config", "filter.slow.smudge", slowly});
    }
    // Git runs on a thread of its own, and begin() returns once the filter has reported, so that
    // what follows happens while Git is held. A .git/reads left over from an earlier command would
    // let it return too soon.
    void begin(const QStringList& command) {
        git = std::async(std::launch::async, [this, command] { return repo.status(command); });
        ASSERT_TRUE(test::waitFor([&] { return files::exists(repo.path(".git/reads")); }));
    }
    // Opens the filter and waits for Git to exit. The go file stays, so later commands pass the
    // filter without a stop until forget() removes it. The result can be fetched once, so each
    // begin() needs its own end().
    void end() {
        repo.write(".git/go", "");
        EXPECT_EQ(git.get(), 0);
    }
    // A file of another length counts as changed without being read, until all of them are read.
    void beginStash(const QByteArray& slowFile, const QByteArray& text = "changed\n") {
        // The default text "changed\n" has 8 bytes, just as many as the committed "one\ntwo\n", so
        // its length does not give the change away and Git has to read the file through the
        // filter.
        repo.write(".git/info/attributes", slowFile + " filter=slow\n");
        repo.write(QString::fromLatin1(slowFile), text);
        begin({"stash", "--quiet"});
    }
    // Needs the go file that end() has left, or the pop would hang in the filter.
    void bringBack() {
        EXPECT_EQ(repo.status({"stash", "pop", "--quiet"}), 0);
        forget();
    }
    void forget() {
        repo.git({"status"});                      // reads all files, or the next stash would do so first
        // Removed after the status above, which may itself have to pass the filter and would then
        // wait for a go that nobody gives.
        repo.remove(".git/go");
        repo.remove(".git/reads");
    }
    // Each look moves the clock on by 50ms, so whatever waits for a time gets its turn. The right
    // text in the file is not enough: the viewer must also have stopped counting it as beside Git,
    // with nothing missing.
    bool comesToHold(const QByteArray& text) {
        return test::waitFor([&] {
            clock.advance(50ms);
            return repo.read("a.txt") == text && !viewer->typed->isBesideGit() && viewer->typed->missing().isEmpty();
        });
    }
    const QByteArray committed = "one\ntwo\n";
    // The future of std::async waits in its destructor for the command to finish, so a test must
    // not leave while the filter still holds Git.
    std::future<int> git;
};

TEST_F(SavingInTheMidstOfAStash, SavesAgainWhatGitHasWrittenOver) {
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"another file is opened", [&] { show(change("b.txt")); }},
        {"the viewer closes", [&] { viewer->close(); }},
        {"somebody comes back at once", [&] { show(change("b.txt")); show(change("a.txt")); }},
        {"the text stays open", [] {}},
        {"the window closes", [&] { viewer->close(); startViewer(); viewer->typed->saveLeft(); }},
    };
    QByteArray expected = committed;
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        show(change("a.txt"));
        beginStash("late");
        type("my ", 0);
        EXPECT_TRUE(save());
        happens();
        settle();
        // Somebody has asked for this save, so it reaches the file although Git is still held.
        EXPECT_EQ(repo.read("a.txt"), "my " + expected);
        end();
        // Git sets the file back to what is committed and so wipes out the save. From here on, the
        // typed text has to come from the viewer.
        EXPECT_EQ(repo.read("a.txt"), committed);
        bringBack();
        // The text grows with each round: "my one\ntwo\n" after the first, "my my one\ntwo\n"
        // after the second.
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

// It has asked for the length of the file, and would keep no more of it than that.
TEST_F(SavingInTheMidstOfAStash, WaitsForItsEndUnlessItIsAsked) {
    repo.write(".git/info/attributes", "late filter=slow\n");
    // The stash comes first, while a.txt is still as committed and there is nothing in it to take
    // away. The other two commands leave the file in the folder as it is.
    for (const QStringList& command : {QStringList{"stash"}, {"commit", "--all", "--message=All"}, {"add", "late"}}) {
        SCOPED_TRACE(command[0].toStdString());
        show(change("a.txt"));
        const QByteArray before = repo.read("a.txt");
        repo.write("late", "changed by " + command[0].toUtf8());
        begin(command);
        type("my ", 0);
        pass(2s);
        EXPECT_EQ(repo.read("a.txt"), before);
        end();
        EXPECT_TRUE(comesToHold("my " + before));
        forget();
    }
    EXPECT_EQ(toasts, QStringList());
}

// Somebody who asks waits for a moment, in which most of them end.
TEST_F(SavingInTheMidstOfAStash, LetsAShortOneEndAlsoWhenItIsAsked) {
    repo.write(".git/info/attributes", "late filter=slow\n");
    show(change("a.txt"));
    repo.write("late", "changed\n");
    begin({"add", "late"});
    type("my ", 0);
    const auto start = std::chrono::steady_clock::now();
    viewer->typed->save();
    // The condition never comes true, so this just uses up 50ms of real time. The test's own clock
    // plays no part in it.
    test::waitFor([] { return false; }, 50ms);
    const QByteArray found = repo.read("a.txt");
    const bool isSoon = std::chrono::steady_clock::now() - start < 250ms;          // else the machine was busy
    end();
    // On a slow run the wait may already be over and the text saved, so this is checked just when
    // less than 250ms have passed.
    if (isSoon) EXPECT_EQ(found, committed);
    EXPECT_TRUE(comesToHold("my " + committed));
}

// So a stash has the file without its end when somebody saves between the two questions, and brings it back like that.
TEST_F(SavingInTheMidstOfAStash, PutsBackWhatItHasCutOff) {
    repo.write(".git/info/attributes", "late filter=slow\n");
    show(change("a.txt"));
    repo.write("late", "changed\n");
    begin({"add", "late"});
    type("my ", 0);
    EXPECT_TRUE(save());
    end();
    // Cut by hand to the length that Git was told: of the 11 bytes of "my one\ntwo\n" the first 8
    // remain, "my one\nt".
    repo.write("a.txt", ("my " + committed).first(committed.size()));
    viewer->refresh({});
    EXPECT_TRUE(comesToHold("my " + committed)) << repo.read("a.txt").toStdString();
    EXPECT_EQ(toasts, QStringList());
}

// It may do so for an hour, and whoever builds meanwhile needs the file.
TEST_F(Saving, WaitsForNoGitThatWaitsForItsUser) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    // Git reads its commands from a pipe that the test holds open and never writes to, so it waits
    // until pclose() closes the pipe and ends its input.
    FILE* git = popen(("cd " + repo.path() + " && git add -i >/dev/null; true").toUtf8(), "w");
    // Without this the text might be typed before Git is noticed, and the test would pass without
    // having shown anything.
    EXPECT_TRUE(test::waitFor([&] { return !Git::whereGitRuns({repo.location()}).isEmpty(); }));
    type("my ", 0);
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "my one\n");
    pclose(git);
}

TEST_F(SavingInTheMidstOfAStash, WaitsOnAHostForWhateverKeepsFiles) {
    const test::Host host;
    repo.write(".git/info/attributes", "late filter=slow\n");
    showOn(host);
    QByteArray expected = committed;
    for (const QStringList& command : {QStringList{"commit", "--all", "--message=All"}, {"add", "late"}}) {
        SCOPED_TRACE(command[0].toStdString());
        repo.write("late", "changed by " + command[0].toUtf8());
        begin(command);
        type("my ", 0);
        // The file must stay as it was through 2.5 seconds of real time, while every look also
        // moves the test's clock on by 50ms.
        EXPECT_FALSE(test::waitFor([&] { return clock.advance(50ms), repo.read("a.txt") != expected; }, 2500ms));
        end();
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
        forget();
    }
    EXPECT_EQ(toasts, QStringList());
}

TEST_F(SavingInTheMidstOfAStash, WaitsForItsEndOnAHost) {
    const test::Host host;
    showOn(host);
    QByteArray expected = committed;
    // In the first round a.txt is as committed when the stash begins. From the second on it holds
    // the "my " of the round before, so the stash has a change of it to take away.
    const std::pair<const char*, std::chrono::milliseconds> cases[] = {
        {"not yet changed", 500ms}, {"changed", 500ms}, {"longer than the host waits", 2500ms}};
    for (const auto& [name, time] : cases) {
        SCOPED_TRACE(name);
        beginStash("late");
        type("my ", 0);
        EXPECT_TRUE(save());
        test::waitFor([] { return false; }, time);
        end();
        bringBack();
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

// Git could not bring the changes back over them.
TEST_F(SavingInTheMidstOfAStash, LeavesAloneWhatIsInTheStash) {
    repo.write("a.txt", "old " + committed);
    show(change("a.txt"));
    beginStash("early");
    type("my ", 0);
    EXPECT_TRUE(save());
    show(change("b.txt"));
    end();
    // The stash holds the typed text too, so the viewer must count nothing as missing and leave
    // the committed text in place.
    EXPECT_TRUE(comesToHold(committed));
    bringBack();
    EXPECT_EQ(repo.read("a.txt"), "my old " + committed);
}

// The changes are away for a moment, but to bring them back takes a filter that is slow.
TEST_F(SavingInTheMidstOfAStash, GivesNothingUpWhileTheyComeBackSlowly) {
    struct Case {
        const char* name;
        // Cases that name no second step get one that does nothing, so the loop can call it
        // without asking.
        std::function<void()> happens, meanwhile = [] {};
    };
    const Case cases[] = {
        {"another window opens the file", [&] {
        viewer->close();
        startViewer();
        // The new viewer opens the file once the text of the closed one is among those left over,
        // or it would have nothing to take up.
        EXPECT_TRUE(test::waitFor([] { return UnsavedTexts::all().left.size() == 1; }));
        show(change("a.txt"));
    }},
        {"the text stays open", [&] { EXPECT_TRUE(save()); }},
        {"another file is opened", [&] { show(change("b.txt")); }},
        {"somebody comes back", [&] { show(change("b.txt")); }, [&] { show(change("a.txt")); }},
        {"the window closes", [&] { viewer->close(); startViewer(); viewer->typed->saveLeft(); }},
    };
    QByteArray expected = "old " + committed;
    repo.write("a.txt", expected);
    for (const auto& [name, happens, meanwhile] : cases) {
        SCOPED_TRACE(name);
        show(change("a.txt"));
        beginStash("late", "longer than before\n");
        type("my ", 0);
        happens();
        end();
        EXPECT_EQ(repo.read("a.txt"), committed);
        for (int looks = 0; looks < 3; ++looks) pass(50ms);
        // Both marks must go before the pop, or it would run straight through the filter instead
        // of being held.
        forget();
        begin({"stash", "pop", "--quiet"});
        // Three seconds pass on the clock while the pop is held, and the typed text must outlast
        // them.
        for (int looks = 0; looks < 3; ++looks) pass(1s);
        meanwhile();
        end();
        forget();
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

// It looks at all files before it writes the first one.
TEST_F(SavingInTheMidstOfAStash, KeepsWhatWasTypedBesideACheckout) {
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"the text stays open", [] {}},
        {"another file is opened", [&] { show(change("b.txt")); }},
    };
    repo.git({"switch", "--quiet", "--create", "other"});
    repo.commit("Above", "Above", "other\n");
    repo.commit("Other", "a.txt", "one\ntwo\nthree\n");
    // Capitals sort before small letters, so Git writes Above first and is held there with a.txt
    // still untouched.
    repo.write(".git/info/attributes", "Above filter=slow\n");
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        viewer->close();
        // The filter is set from the first round on, so the way back to main needs a go. forget()
        // takes it away again before the next checkout.
        repo.write(".git/go", "");
        repo.git({"checkout", "--quiet", "--force", "main"});
        forget();
        show(change("a.txt"));
        begin({"checkout", "--quiet", "other"});
        type("my ", 0);
        EXPECT_TRUE(save());
        happens();
        settle();
        EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\n");
        end();
        // Git had looked at a.txt before the save, so it writes the other branch's version over it
        // without complaint.
        EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nthree\n");
        EXPECT_TRUE(comesToHold("my one\ntwo\nthree\n")) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

// The file is loaded anew before the stash is taken back, which holds half of a sentence: nothing new comes in with it.
TEST_F(SavingInTheMidstOfAStash, SavesTheEndOfASentenceWhoseBeginningComesBack) {
    repo.write("a.txt", "old " + committed);
    show(change("a.txt"));
    beginStash("early");
    // Column 7 is the end of "old one", which makes the line "old one my". The next words go in at
    // column 10, right behind it.
    type(" my", 0, 7);
    EXPECT_TRUE(save());
    end();
    type(" own", 0, 10);
    viewer->open(change("a.txt"), {}, true);
    settle();
    bringBack();
    EXPECT_TRUE(comesToHold("old one my own\ntwo\n")) << repo.read("a.txt").toStdString();
}

// Git has set this file back, but not yet another one, nor has it written its index.
TEST_F(SavingInTheMidstOfAStash, LeavesTheTextAloneWhileGitSetsFilesBack) {
    repo.git({"config", "filter.slow.clean", "cat"});
    // Here the filter does not wait but stops the Git that started it, whose number it leaves in
    // .git/reads. It takes in all its input first and gives it out afterwards.
    const QString stop = "cat >.git/in; echo $PPID >.git/reads; [ -e .git/go ] || kill -STOP $PPID; cat .git/in";
    repo.git({"config", "filter.slow.smudge", stop});
    repo.write(".git/info/attributes", "late filter=slow\n");
    QByteArray expected = "old " + committed;
    repo.write("a.txt", expected);
    for (const bool isStaged : {false, true}) {
        SCOPED_TRACE(isStaged);
        viewer->close();
        show(change("a.txt"));
        viewer->focus();
        if (isStaged) repo.git({"add", "a.txt"});
        repo.write("late", "changed, too\n");
        begin({"stash", "--quiet"});
        EXPECT_EQ(repo.read("a.txt"), committed);
        type("my ", 0);
        viewer->refresh({});
        pass(1s);
        // The viewer must not take the file that was set back for a new version: it keeps the old
        // text with "my " before it, and saves nothing yet.
        EXPECT_EQ(text(), "my " + QString(expected).trimmed());
        EXPECT_EQ(repo.read("a.txt"), committed);
        // Must come before end(), which waits for Git to exit: a stopped process would never do
        // so. The go that end() writes then keeps the pop from being stopped as well.
        kill(repo.read(".git/reads").trimmed().toInt(), SIGCONT);
        end();
        bringBack();
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

}  // namespace
}  // namespace qorv
