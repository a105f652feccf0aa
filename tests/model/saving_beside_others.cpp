// Other programs write the file in which somebody types: neither takes the other's words away.

#include "model/saving.h"
#include "model/RepositoryWork.h"
#include "model/TextFile.h"
#include "platform/files/files.h"

#include <fstream>
#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// Changes the file under a text in which somebody types and checks what becomes of both. Changes
// in different lines are joined, a clash shows the other version and leaves the own words behind
// undo, and a file that is empty or half written is waited for. The other program is repo.write()
// where it writes a whole version at once, a stream left open where it writes piece by piece, and
// a held RepositoryWork where Git is at work. The viewer learns of it by a save, a refresh, a look
// at the file or the clock, so the order of these calls is what tells the cases apart.
TEST_F(Saving, LetsAnotherProgramsVersionInAndBringsTheOwnBack) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    type("mine ", 0);
    repo.write("a.txt", "theirs\n");
    // Both have changed the only line. The save reports false, leaves the file as the other
    // program wrote it and shows that version.
    EXPECT_FALSE(save());
    EXPECT_EQ(text(), "theirs");
    EXPECT_EQ(repo.read("a.txt"), "theirs\n");
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));

    // And again, before anybody could react.
    repo.write("a.txt", "theirs, too\n");
    viewer->refresh({});
    settle();
    EXPECT_EQ(text(), "theirs, too");
    // One undo has to go back behind both foreign versions, not just behind the last.
    canvas->undo();
    EXPECT_EQ(text(), "mine one");
    // The own text has been chosen over a version that was seen, so now it may replace it.
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "mine one\n");
}

// Who has gone on to other files meanwhile has not given the own words up.
TEST_F(Saving, BringsTheOwnBackAlsoBehindALaterVersion) {
    repo.commit("first", "a.txt", "one\n");
    for (int i = 0; i < 10; ++i) repo.commit("more", QString::number(i), "x\n");
    show(change("a.txt"));
    type("mine ", 0);
    repo.write("a.txt", "theirs\n");
    // Typing in ten other files puts ten newer texts between a.txt and the end, so its words must
    // outlast more than the last few files.
    for (int i = 0; i < 10; ++i) {
        show(change(QString::number(i)));
        type("y", 0);
    }
    repo.write("a.txt", "theirs, too\n");
    show(change("a.txt"));
    pass(1s);
    EXPECT_EQ(text(), "theirs, too");
    // What is shown is the text of the file itself; the own words wait in the undo history and do
    // not count as unsaved.
    EXPECT_FALSE(viewer->typed->isDirty);
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));
    canvas->undo();
    EXPECT_EQ(text(), "mine one");
}

TEST_F(Saving, JoinsWhatAnotherProgramWritesInOtherLines) {
    const test::Host host;
    for (const bool isOnHost : {false, true}) {
        SCOPED_TRACE(isOnHost);
        const QString name = isOnHost ? "far.txt" : "near.txt";
        repo.commit(name, name, "one\ntwo\nthree\n");
        DiffRequest request = change(name);
        if (isOnHost) request.root = host.location(repo.path());
        show(request);
        const auto holds = [&](const char* expected) {
            // The file is read only when no save and no background call is left, as a write on the
            // host may still be running when save() returns.
            test::waitFor([&] { return !viewer->typed->isOnItsWay() && backgroundCalls() == 0; });
            EXPECT_EQ(repo.read(name), expected);
        };
        type("my ", 0);
        repo.write(name, "one\ntwo\nTHREE\n");
        EXPECT_TRUE(save());          // whoever commits now commits both
        holds("my one\ntwo\nTHREE\n");
        if (!isOnHost) {
            // A line above the typed words moves them from row 0 to row 1, and the caret has to
            // move with them. The round on the host has no such line and stays in row 0.
            repo.write(name, "new\nmy one\ntwo\nTHREE\n");
            viewer->refresh({});
            settle();
        }
        EXPECT_EQ(canvas->editorSelection()->head.row, isOnHost ? 0 : 1);
        // Undo takes back the own word alone: "THREE" and "new" came from the other program and
        // stay.
        canvas->undo();
        EXPECT_TRUE(save());
        holds(isOnHost ? "one\ntwo\nTHREE\n" : "new\none\ntwo\nTHREE\n");
        EXPECT_EQ(toasts, QStringList());
        EXPECT_TRUE(viewer->typed->missing().isEmpty());
    }
}

// It has emptied the file, or written the first part of its text.
TEST_F(Saving, TakesNothingForDeletedThatAnotherProgramIsStillWriting) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    show(change("a.txt"));
    QByteArray typed;
    // The second half breaks off within "two", so neither an empty file nor a cut line may pass
    // for the whole text.
    for (const char* half : {"", "one\ntw"}) {
        SCOPED_TRACE(half);
        const auto writeLater = [&](std::chrono::milliseconds pause, const char* last) {
            // The text is put together now and copied into the thread. A jthread is joined when it
            // goes out of scope, so the blocks below end only after the program has written.
            return std::jthread([=, this, text = typed + "one\ntwo\n" + last] {
                std::this_thread::sleep_for(pause);
                repo.write("a.txt", text);
            });
        };
        const auto type = [&] {
            // Needs this-> because the lambda has the same name as the method of the fixture.
            this->type("my ", 0);
            repo.write("a.txt", half);
        };
        type();
        {
            const auto program = writeLater(10ms, "THREE\n");
            viewer->typed->saveUnasked();
            EXPECT_TRUE(comesToBeSaved());
        }
        typed += "my ";
        EXPECT_EQ(repo.read("a.txt"), typed + "one\ntwo\nTHREE\n");

        type();                                    // one that takes its time
        viewer->typed->saveUnasked();
        settle();
        EXPECT_TRUE(viewer->typed->isDirty);
        // The viewer goes on showing the last whole version with the new word in it, not the half
        // that is in the file.
        EXPECT_EQ(text().toUtf8(), "my " + typed + "one\ntwo\nTHREE");
        {
            const auto program = writeLater(100ms, "three\n");
            viewer->refresh({});
            EXPECT_TRUE(comesToBeSaved());
        }
        // Both saves of a round put one more "my " in front, so the second round begins with two
        // of them and ends with four.
        typed += "my ";
        EXPECT_EQ(repo.read("a.txt"), typed + "one\ntwo\nthree\n");
    }
    EXPECT_EQ(toasts, QStringList());

    // Whoever commits waits for it, whoever can't is told.
    this->type("my ", 0);
    repo.write("a.txt", "");
    viewer->typed->save();
    settle();
    EXPECT_THAT(lastToast(), HasSubstr("still writing"));
    std::optional<bool> isSaved;
    spawn([&]() -> Task<> { isSaved = co_await viewer->typed->saveAndWait(); });
    test::waitFor([&] { return isSaved.has_value(); }, 100ms);
    // Asks whether there is any answer yet, not what it is: an empty optional counts as false. The
    // clock has stood still and the file is still empty, so the one who waits must not have been
    // answered.
    EXPECT_FALSE(isSaved);
    repo.write("a.txt", typed + "one\ntwo\nthree\n");
    EXPECT_TRUE(test::waitFor([&] {
        clock.advance(50ms);
        return isSaved == true;
    }));
    EXPECT_EQ(repo.read("a.txt"), "my " + typed + "one\ntwo\nthree\n");
}

// Piece by piece, with pauses, so that each part looks like a whole text.
TEST_F(Saving, WaitsUntilAnotherProgramHasClosedTheFile) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    show(change("a.txt"));
    viewer->focus();
    std::ofstream program;
    const auto begin = [&](const char* part) {
        program.open(repo.path("a.txt").toStdString());
        // Opening has emptied the file, and the flush makes the part visible to others while the
        // stream stays open. That it is open is the only sign that more will come.
        program << part << std::flush;
    };
    begin("one\n");
    type("my ", 2);
    viewer->typed->saveUnasked();
    viewer->refresh({});
    settle();
    // The file holds just "one" now. Taking that for the whole text would delete the two lines
    // below it.
    EXPECT_EQ(text(), "one\ntwo\nmy three");
    program << "two\nthree\nfour\n";
    program.close();
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nmy three\nfour\n");
    EXPECT_EQ(toasts, QStringList());

    // All the lines known so far are there again and one more, so this can be shown though the
    // stream is still open.
    begin("one\ntwo\nmy three\nfour\nlogged\n");          // and never closes it
    viewer->refresh({});
    settle();
    EXPECT_EQ(text(), "one\ntwo\nmy three\nfour\nlogged");
    type("and ", 2);
    pass(1s);
    // A second of quiet would do otherwise, but the typed word is held back while the program has
    // the file open.
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nmy three\nfour\nlogged\n");
    EXPECT_TRUE(save());                           // who asks has it written
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nand my three\nfour\nlogged\n");
    type("all ", 2);
    // Times are in nanoseconds, so this makes the last write ten seconds older. The stream is
    // still open, but a program that has been silent that long no longer holds back a save.
    files::setTime(repo.path("a.txt"), files::info(repo.path("a.txt"))->mtime - 10'000'000'000);
    pass(1s);                                      // nothing has come for a while
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nall and my three\nfour\nlogged\n");
}

// Nobody has typed yet, but somebody stands where he will, and the list asks for the changes in the middle of it.
TEST_F(Saving, KeepsTheCaretInItsLineWhileAnotherProgramWritesTheFile) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    std::ofstream program;
    for (const std::string half : {"", "ONE\n"}) {
        SCOPED_TRACE(half);
        repo.write("a.txt", "one\ntwo\nthree\n");
        show(file(repo, "a.txt"));
        viewer->focus();
        canvas->placeCaret(2, 5);
        program.open(repo.path("a.txt").toStdString());
        program << half << std::flush;
        // The same file is asked for in another view while only its half is on disk. Loading that
        // half would leave the caret no row 2 to stand in.
        viewer->display(change("a.txt"), {}, true);
        for (int looks = 0; looks < 5; ++looks) {  // it takes its time
            test::waitFor([&] { return !viewer->isLoading; }, 50ms);
            clock.advance(1s);
        }
        // Writes what is missing of the three lines: all of them after the empty half, the last
        // two after "ONE".
        program << (half.empty() ? "ONE\n" : "") << "two\nthree\n";
        program.close();
        EXPECT_TRUE(test::waitFor([&] {
            clock.advance(50ms);
            viewer->refresh({});
            return text() == "ONE\ntwo\nthree";
        }));
        EXPECT_EQ(canvas->editorSelection()->head.row, 2);
    }
    // Appending does not empty the file, so what was there stays whole, and the open stream must
    // not keep it from being shown.
    program.open(repo.path("a.txt").toStdString(), std::ios::app);
    program << "logged\n"
            << std::flush;           // and goes on for hours
    show(file(repo, "a.txt"));
    EXPECT_EQ(text(), "ONE\ntwo\nthree\nlogged");
}

// What is typed into the half would be lost with it, or bring it back.
TEST_F(Saving, WaitsForTheWholeOfATextThatIsOpenedWhileAnotherProgramWritesIt) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    std::ofstream program(repo.path("a.txt").toStdString());
    program << "ONE\n" << std::flush;
    // Calls display() without settling, as the loading cannot end before the program has closed
    // the file.
    viewer->display(file(repo, "a.txt"));
    viewer->focus();
    // The key comes while nothing is loaded yet. It has to be kept and go in at the start once the
    // whole text is there, which gives "xONE".
    press(Qt::Key_X, "x");
    test::waitFor([&] { return !viewer->isLoading; }, 200ms);
    EXPECT_TRUE(viewer->isLoading);
    program << "two\nthree\n";
    program.close();
    EXPECT_TRUE(test::waitFor([&] {
        clock.advance(50ms);
        return !viewer->isLoading && text() == "xONE\ntwo\nthree";
    }));
}

TEST_F(Saving, GoesOnBehindItsWordsWhereAnotherProgramHasWrittenAboveThem) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    repo.commit("second", "b.txt", "b\n");
    QByteArray expected = "one\ntwo\nthree";
    for (const bool isSeenAtOnce : {false, true}) {
        SCOPED_TRACE(isSeenAtOnce);
        show(file(repo, "a.txt"));
        viewer->focus();
        // The end of the last line. In the first round there are two line ends, the last at index
        // 7 of 13 characters, so this is row 2 and column 13 - 7 - 1 = 5.
        canvas->placeCaret(int(expected.count('\n')), int(expected.size() - expected.lastIndexOf('\n') - 1));
        press(Qt::Key_X, "x");
        EXPECT_TRUE(save());
        show(file(repo, "b.txt"));
        repo.write("a.txt", "new\n" + repo.read("a.txt"));
        // In one round the new line is noticed while b.txt is shown, in the other not before a.txt
        // is opened again.
        if (isSeenAtOnce) pass(500ms);
        show(file(repo, "a.txt"));
        viewer->focus();
        // The caret is not placed again: it must have followed the x one row down, so that the y
        // comes right behind it.
        press(Qt::Key_Y, "y");
        EXPECT_TRUE(save());
        expected = "new\n" + expected + "xy";
        EXPECT_EQ(repo.read("a.txt"), expected + '\n');
    }
}

// Nobody can tell a program that takes seconds for its text from one that has deleted everything.
TEST_F(Saving, BringsTypedWordsBackAfterAProgramHasLeftTheFileEmptyForLong) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    show(change("a.txt"));
    type("my ", 0);
    repo.write("a.txt", "");
    // An empty file that was written just now would be waited for. With a time this far back it
    // counts as emptied on purpose.
    files::setTime(repo.path("a.txt"), qint64(1'700'000'000) * 1'000'000'000);
    viewer->refresh({});
    settle();
    EXPECT_EQ(text(), "");
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));
    repo.write("a.txt", "one\ntwo\nTHREE\n");
    viewer->refresh({});
    settle();
    EXPECT_EQ(text(), "one\ntwo\nTHREE");
    // Goes back behind the empty version as well as the one after it, or the typed word would be
    // lost.
    canvas->undo();
    EXPECT_THAT(text().toStdString(), HasSubstr("my one"));
}

TEST_F(Saving, LeavesTakenBackWhatWasTakenBackLater) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "b\n");
    show(change("a.txt"));
    type("mine ", 0);
    show(change("b.txt"));
    // The word was saved when a.txt was left, and Git now puts the committed text back. That takes
    // the word back on purpose, so it must not return as it does after a formatter.
    repo.git({"checkout", "a.txt"});
    pass(3s);
    EXPECT_EQ(repo.read("a.txt"), "one\n");
}

// It had read the file before the last save.
TEST_F(Saving, BringsBackWhatAFormatterWritesOverWhenNobodyLooks) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    repo.commit("second", "b.txt", "b\n");
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved);
        show(change("a.txt"));
        // What the formatter has read: the text without the last word. Writing it back later drops
        // that word from the file, which is told apart from a wish to delete it.
        const QByteArray read = repo.read("a.txt");
        type("my ", 0);
        if (isSaved) EXPECT_TRUE(save());
        show(change("b.txt"));
        EXPECT_EQ(repo.read("a.txt"), "my " + read);
        repo.write("a.txt", read + "formatted\n");
        pass(500ms);
        EXPECT_EQ(repo.read("a.txt"), "my " + read + "formatted\n");
    }
    for (const bool isShown : {false, true}) {     // when its window closes, and another one stays open
        SCOPED_TRACE(isShown);
        show(change("a.txt"));
        const QByteArray read = repo.read("a.txt");
        type("my ", 0);
        EXPECT_TRUE(save());
        if (!isShown) show(change("b.txt"));
        // A viewer that has never shown a.txt is the only one left, and the word still has to come
        // back.
        startViewer();
        repo.write("a.txt", read + "formatted\n");
        pass(500ms);
        EXPECT_EQ(repo.read("a.txt"), "my " + read + "formatted\n");
    }
    EXPECT_EQ(toasts, QStringList());
}

// Also when he goes to another window: a formatter may have read the file before the last save.
TEST(TextFile, KnowsWhatWasSavedForAMinuteAfterTheLastWord) {
    const Location folder = Location::folder("/folder");
    TextFile::of(folder, "a.txt")->noteTyping();
    // A weak_ptr keeps nothing alive itself. If it has not expired at the end, something else has
    // held the entry after the leaving and after another file was asked for.
    const std::weak_ptr first = TextFile::of(folder, "a.txt");
    TextFile::noteLeaving();
    TextFile::of(folder, "b.txt");
    EXPECT_FALSE(first.expired());
}

TEST_F(Saving, PutsBackAtOnceWhatAFormatterWritesOver) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    type("my ", 0);
    EXPECT_TRUE(save());
    repo.write("a.txt", "one\ntwo\nformatted\n");
    // No time passes between the foreign write and this look, so the words must come back without
    // any pause.
    viewer->lookAtFile();
    settle();
    EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\nformatted\n");
}

// Who types during a pull and looks at another file meanwhile must not take back what the pull has brought.
TEST_F(Saving, JoinsWhatGitHasWrittenWhileTheTextWaited) {
    const test::Host host;
    repo.commit("first", "b.txt", "b\n");
    for (const bool isOnHost : {false, true}) {
        SCOPED_TRACE(isOnHost);
        const auto request = [&](const QString& name) {
            DiffRequest shown = change(name);
            if (isOnHost) shown.root = host.location(repo.path());
            return shown;
        };
        // The old third line differs between the rounds, so that the second has something to
        // commit again.
        repo.commit("old", "a.txt", isOnHost ? "one\ntwo\nthree\n" : "one\ntwo\n3\n");
        show(request("a.txt"));
        // Plays the pull: as long as this is held, the typed word must not be written, even when
        // the file is left and opened again.
        auto pull = RepositoryWork::of(request("a.txt").root)->keepStill();
        type("mine ", 0);
        repo.write("a.txt", "one\ntwo\nTHREE\n");
        show(request("b.txt"));
        show(request("a.txt"));
        EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nTHREE\n");
        pull.reset();
        const auto isQuiet = [&] { return !viewer->typed->isOnItsWay() && backgroundCalls() == 0; };
        // Getting the word in may take more than one try after the pull has ended, so work and
        // clock take turns here.
        for (int i = 0; i < 3; ++i) {
            test::waitFor(isQuiet);
            pass(1s);
        }
        EXPECT_TRUE(test::waitFor(isQuiet));
        EXPECT_EQ(repo.read("a.txt"), "mine one\ntwo\nTHREE\n");
        EXPECT_FALSE(viewer->typed->isDirty);
    }
}

}  // namespace
}  // namespace qorv
