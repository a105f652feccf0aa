// Nothing that was typed is ever lost, whatever happens to the file.

#include "model/Find.h"
#include "model/RepositoryWork.h"
#include "model/viewer.h"
#include "platform/files/files.h"
#include "platform/input/clipboard.h"
#include "remote/SSHConnection.h"
#include "support/disks.h"
#include "support/sshd.h"

#include <csignal>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>

#include <fstream>
#include <future>
#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// Time runs on a clock that the tests move themselves, so a pause of a second costs none, while
// programs, workers and hosts need real time. A test therefore both advances the clock and waits
// for events; files are read from the disk to see what has truly arrived there.
struct Saving : ViewerTest {
    // The key goes to whatever has the focus in the window at that moment, as from a real
    // keyboard. A test that means the text has to call viewer->focus() first, and one that leaves
    // this out checks that the key does not land there.
    void press(int key, const QString& text) const {
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        QCoreApplication::sendEvent(window->focusWidget(), &event);
    }
    // The host serves the very folder that repo uses, so repo.read() sees what was written through
    // the host, and repo.write() plays another program on that machine.
    void showOn(const test::Host& host) {          // the file as one of that machine
        DiffRequest request = change("a.txt");
        request.root = host.location(repo.path());
        show(request);
    }
    // Each look moves the clock by 50 ms, for an unasked save and its repetitions hang on that
    // clock and would not come with real time alone. It gives false if the text is still unsaved
    // when waitFor gives up.
    bool comesToBeSaved() {
        return test::waitFor([&] {
            clock.advance(50ms);
            return !*viewer->typed->isDirty;
        });
    }
    std::string lastToast() const { return toasts.isEmpty() ? std::string() : toasts.last().toStdString(); }
};

TEST_F(Saving, KeepsTheFileItselfAndItsFormat) {
    repo.commit("first", "a.txt", "\xEF\xBB\xBFone\r\ntwo\r\n");
    // A second name for the same file. Were the text saved by putting a new file in its place,
    // "other" would still hold the old text, which is why the result is read through it below.
    ASSERT_EQ(link(repo.path("a.txt").toUtf8(), repo.path("other").toUtf8()), 0);
    chmod(repo.path("a.txt").toUtf8(), 0751);
    show(change("a.txt"));
    type("é", 1);
    EXPECT_TRUE(viewer->typed->isDirty);
    // The save is due one second after the last key: 999 ms bring no write, one more brings it.
    pass(999ms);
    EXPECT_EQ(writes, 0);
    pass(1ms);
    // The mark at the start and the line ends survive, and "é" has become its two bytes of UTF-8
    // in front of "two".
    EXPECT_EQ(repo.read("other"), "\xEF\xBB\xBFone\r\n\xC3\xA9two\r\n");
    EXPECT_EQ(files::info(repo.path("a.txt"))->mode & 0777, 0751u);
    EXPECT_FALSE(viewer->typed->isDirty);

    const auto shown = viewer->document.peek();
    viewer->refresh({});                           // the program's own write is no reason to load the file again
    settle();
    EXPECT_EQ(viewer->document.peek(), shown);

    // After the undo the text equals the file again, so the count of writes stays at the one from
    // above even after two seconds.
    type("x", 0);
    canvas->undo();
    pass(2s);
    EXPECT_EQ(writes, 1);                          // nothing to write
    EXPECT_FALSE(viewer->typed->isDirty);
}

// With a key every 500 ms the pause of a second never comes. In the 25 seconds of this loop two
// writes happen all the same, and the later one has at least 29 of the 50 letters, as the file is
// 30 bytes long with its line break.
TEST_F(Saving, DoesNotWaitForAPauseForEver) {
    repo.commit("first", "a.txt", "\n");
    show(change("a.txt"));
    for (int key = 0; key < 50; ++key) {
        type("x", 0);
        pass(500ms);
    }
    EXPECT_EQ(writes, 2);
    EXPECT_GE(repo.read("a.txt").size(), 30);
}

TEST_F(Saving, SurvivesAFullDisk) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const test::SmallDisk disk(1 << 20);
    // 55,000 bytes are there already and 60,000 are typed in front of them. Once the filler has
    // taken the rest of the disk, the new text can't fit.
    const QByteArray old = QByteArray("0123456789\n").repeated(5000);
    disk.write("a.txt", old);
    disk.fill();
    show(file(disk, "a.txt"));
    const QString typed = QString("typed\n").repeated(10'000);
    type(typed, 0);
    EXPECT_FALSE(save());
    // The old text has to be whole after the failure. A save that emptied the file first and found
    // out then that there is no room would have destroyed both.
    EXPECT_EQ(disk.read("a.txt"), old);
    EXPECT_TRUE(viewer->typed->isDirty);
    EXPECT_THAT(lastToast(), HasSubstr("a.txt"));

    disk.remove("filler");
    // Nothing is typed again: the text that failed is still the one to be saved, and it goes in
    // once there is room.
    EXPECT_TRUE(save());
    EXPECT_EQ(disk.read("a.txt"), typed.toUtf8() + old);
}

TEST_F(Saving, LetsAnotherProgramsVersionInAndBringsTheOwnBack) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    type("mine ", 0);
    repo.write("a.txt", "theirs\n");
    // Both have changed the only line, so the two can't be joined. The file wins on the disk and
    // on the screen, and the own text goes into the history, from where undo fetches it.
    EXPECT_FALSE(save());
    EXPECT_EQ(text(), "theirs");
    EXPECT_EQ(repo.read("a.txt"), "theirs\n");
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));

    // And again, before anybody could react.
    repo.write("a.txt", "theirs, too\n");
    viewer->refresh({});
    settle();
    EXPECT_EQ(text(), "theirs, too");
    // One undo has to pass over both foreign versions and arrive at the own text, not at "theirs".
    canvas->undo();
    EXPECT_EQ(text(), "mine one");
    // Having taken the foreign version back, the user has chosen, so this save may write over
    // "theirs, too".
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
    // Ten other texts are opened and typed in before a.txt comes up again, so its history has to
    // outlast all of them.
    for (int i = 0; i < 10; ++i) {
        show(change(QString::number(i)));
        type("y", 0);
    }
    repo.write("a.txt", "theirs, too\n");
    show(change("a.txt"));
    pass(1s);
    EXPECT_EQ(text(), "theirs, too");
    EXPECT_FALSE(viewer->typed->isDirty);
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));
    canvas->undo();
    EXPECT_EQ(text(), "mine one");
}

// The text that both started from decides which lines each has changed. Here it is the first for
// the own words and the third for the other program, so the result is "my one", "two", "THREE",
// with no toast about it.
TEST_F(Saving, JoinsWhatAnotherProgramWritesInOtherLines) {
    const test::Host host;
    for (const bool isOnHost : {false, true}) {
        SCOPED_TRACE(isOnHost);
        const QString name = isOnHost ? "far.txt" : "near.txt";
        repo.commit(name, name, "one\ntwo\nthree\n");
        DiffRequest request = change(name);
        if (isOnHost) request.root = host.location(repo.path());
        show(request);
        // On a host the write is still under way when save() returns, so the file is read only
        // after the answer has come and no worker is busy.
        const auto holds = [&](const char* expected) {
            test::waitFor([&] { return !viewer->typed->isOnItsWay() && backgroundCalls() == 0; });
            EXPECT_EQ(repo.read(name), expected);
        };
        type("my ", 0);
        repo.write(name, "one\ntwo\nTHREE\n");
        EXPECT_TRUE(save());          // whoever commits now commits both
        holds("my one\ntwo\nTHREE\n");
        if (!isOnHost) {
            repo.write(name, "new\nmy one\ntwo\nTHREE\n");
            viewer->refresh({});
            settle();
        }
        // The line "new" was put above the caret, which has to go down with its words from row 0
        // to row 1. On the host that second write was left out.
        EXPECT_EQ(canvas->editorSelection()->head.row, isOnHost ? 0 : 1);
        // Undo takes back the own "my " only. What has come in from the other program stays in the
        // text and so in the file.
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
    // Holds the words that the file has already. It grows by one "my " with each save, two for
    // each half, so it has four of them when the loop ends.
    QByteArray typed;
    for (const char* half : {"", "one\ntw"}) {
        SCOPED_TRACE(half);
        // The jthread is joined where its scope ends, so the program has surely written by then.
        // It gets its text as a copy, and typed can change without touching what the thread
        // writes.
        const auto writeLater = [&](std::chrono::milliseconds pause, const char* last) {
            return std::jthread([=, this, text = typed + "one\ntwo\n" + last] {
                std::this_thread::sleep_for(pause);
                repo.write("a.txt", text);
            });
        };
        // Leaves the situation that this test is about: unsaved words here, and on the disk a file
        // that is only half of a text.
        const auto type = [&] {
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
        // As long as the rest doesn't come, the words stay unsaved and the text stays as it was
        // typed. The missing lines must not be joined in as deletions.
        EXPECT_TRUE(viewer->typed->isDirty);
        EXPECT_EQ(text().toUtf8(), "my " + typed + "one\ntwo\nTHREE");
        {
            const auto program = writeLater(100ms, "three\n");
            viewer->refresh({});
            EXPECT_TRUE(comesToBeSaved());
        }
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
    // This looks at whether there is an answer, not at what it says: saveAndWait() must still be
    // waiting while the file is empty.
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
    // Lives through the whole test, since it is the open file that counts here and not only what
    // is in it.
    std::ofstream program;
    const auto begin = [&](const char* part) {
        program.open(repo.path("a.txt").toStdString());
        // Without the flush the part might stay in the buffer of the stream, and the file would be
        // empty instead of holding something that looks finished.
        program << part << std::flush;
    };
    begin("one\n");
    type("my ", 2);
    viewer->typed->saveUnasked();
    viewer->refresh({});
    settle();
    // The file has only its first line at this moment. Taken at its word, it would delete the row
    // that is being typed in.
    EXPECT_EQ(text(), "one\ntwo\nmy three");
    program << "two\nthree\nfour\n";
    program.close();
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nmy three\nfour\n");
    EXPECT_EQ(toasts, QStringList());

    begin("one\ntwo\nmy three\nfour\nlogged\n");          // and never closes it
    viewer->refresh({});
    settle();
    // Text that has been written is shown although the program keeps the file open. Only the
    // unasked save holds back for that, as the next steps show.
    EXPECT_EQ(text(), "one\ntwo\nmy three\nfour\nlogged");
    type("and ", 2);
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nmy three\nfour\nlogged\n");
    EXPECT_TRUE(save());                           // who asks has it written
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nand my three\nfour\nlogged\n");
    type("all ", 2);
    // Sets the time of the last write back by ten seconds, given in nanoseconds. The file is still
    // open, but the program seems to have been quiet, and the unasked save goes ahead.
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
        // Each round begins with the whole file and with the caret at the end of "three", before
        // the program cuts it down again.
        repo.write("a.txt", "one\ntwo\nthree\n");
        show(file(repo, "a.txt"));
        canvas->placeCaret(2, 5);
        program.open(repo.path("a.txt").toStdString());
        program << half << std::flush;
        viewer->display(change("a.txt"), {}, true);
        // Bounded on purpose and without a check: the load may be waiting for the program, which
        // goes on writing only in the next step.
        test::waitFor([&] { return !viewer->isLoading; }, 200ms);
        program << (half.empty() ? "ONE\n" : "") << "two\nthree\n";
        program.close();
        EXPECT_TRUE(test::waitFor([&] {
            clock.advance(50ms);
            viewer->refresh({});
            return text() == "ONE\ntwo\nthree";
        }));
        // Loaded half written, the text would have been too short for row 2 and the caret would
        // have been pushed up. It has to come out where it stood.
        EXPECT_EQ(canvas->editorSelection()->head.row, 2);
    }
    program.open(repo.path("a.txt").toStdString(), std::ios::app);
    program << "logged\n"
            << std::flush;           // and goes on for hours
    // A file that is held open for good must not keep its reader waiting: what is in it so far
    // shows.
    show(file(repo, "a.txt"));
    EXPECT_EQ(text(), "ONE\ntwo\nthree\nlogged");
}

// Nobody can tell a program that takes seconds for its text from one that has deleted everything.
TEST_F(Saving, BringsTypedWordsBackAfterAProgramHasLeftTheFileEmptyForLong) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    show(change("a.txt"));
    type("my ", 0);
    repo.write("a.txt", "");
    // A time long past, in nanoseconds. It turns the file from one that has just been emptied into
    // one that has been empty for long, so the empty text is accepted and shown.
    files::setTime(repo.path("a.txt"), qint64(1'700'000'000) * 1'000'000'000);
    viewer->refresh({});
    settle();
    EXPECT_EQ(text(), "");
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));
    repo.write("a.txt", "one\ntwo\nTHREE\n");
    viewer->refresh({});
    settle();
    EXPECT_EQ(text(), "one\ntwo\nTHREE");
    // Two foreign versions have come since, the empty one and the full one. The typed line is
    // still in the history behind them.
    canvas->undo();
    EXPECT_THAT(text().toStdString(), HasSubstr("my one"));
}

// As scripts do that test what is staged. A text that was written meanwhile would keep Git from bringing the changes back.
struct SavingBesideAStash : Saving, testing::WithParamInterface<bool> {
    // Leaves "my one" saved but not committed, so that a stash has something to take away. The
    // members declared below are set up before this body runs, which is why it can use root and
    // committed already.
    SavingBesideAStash() {
        repo.commit("first", "a.txt", committed);
        repo.commit("second", "b.txt", "b\n");
        show(change("a.txt"));
        viewer->focus();
        type("my ", 0);
        EXPECT_TRUE(save());
    }
    // Puts the root of the current place into the request, so the same test body works for the
    // local folder and for the host.
    DiffRequest change(const QString& path, const Source& source = DiffRequest::Worktree{"HEAD"}) const {
        DiffRequest request = Saving::change(path, source);
        request.root = root;
        return request;
    }
    // On a host one round is not enough: an answer can set off further work, so this goes on until
    // no text is on its way.
    void settle() {
        Saving::settle();
        while (viewer->typed->isOnItsWay()) Saving::settle();
    }
    void show(const DiffRequest& request) {
        viewer->display(request);
        settle();
    }
    void pass(std::chrono::milliseconds time) {
        clock.advance(time);
        settle();
    }
    // For a host, success of the save itself says only that the text was sent. It counts here when
    // the answer has come and nothing is unsaved any more.
    bool save() {
        const bool isSaved = Saving::save();
        settle();
        return isSaved && !viewer->typed->isDirty;
    }
    // First takes stock of a.txt in its place and passes that on, as the list of changes would,
    // and refreshes after it, so the viewer judges by the present state of the file.
    void look() {
        HostFiles::remember(HostFiles::survey({"a.txt"}, root), root);
        viewer->refresh({});
        settle();
    }
    // Has to stand before root, which is computed from it: members are set up in the order of
    // their declaration. Without a host it is null, and the tests ask for just that.
    const std::unique_ptr<test::Host> host{GetParam() ? new test::Host : nullptr};
    const Location root = host ? host->location(repo.path()) : repo.location();
    const QByteArray committed = "one\ntwo\n";
};

TEST_P(SavingBesideAStash, WaitsUntilTheChangesAreBack) {
    // The cases differ in when the word is typed, before the stash or after it, and in where the
    // text is by then: open, left, or loaded anew without the stashed words.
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
        const auto still = RepositoryWork::of(root)->keepStill(RepositoryWork::Whose::Others);
        repo.git({"stash"});
    }},
    };
    QByteArray expected = "my " + committed;
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        happens();
        pass(3s);
        // Three seconds are well beyond the pause after which a text is saved, yet the file must
        // be as Git has left it. Changes written now would make Git refuse to bring the stash
        // back.
        EXPECT_EQ(repo.read("a.txt"), committed);
        repo.git({"stash", "pop"});
        show(change("a.txt"));
        viewer->focus();
        pass(1s);
        // A text that was opened after the stash has none of its words.
        const QByteArrayView which = name;
        const QByteArray word = which.contains("window") ? "new " : which.contains("again") ? "newer " : "and ";
        // Typed in front of "one" in a text without the stashed words, a word is joined in right
        // there. After three rounds the file begins "and and and my one"; "new " then makes it
        // "and and and my new one" here, but "new and and and my one" on a host.
        expected = host || word == "and " ? word + expected : expected.replace("one", word + "one");
        EXPECT_EQ(repo.read("a.txt"), expected);
    }
}

// It had not yet been seen here what the stash took along.
TEST_P(SavingBesideAStash, WaitsForWhatAnotherProgramHasJustWritten) {
    if (host) GTEST_SKIP() << "only this machine can tell";
    type("and ", 0);
    // The viewer has not looked at the file since, so it doesn't know the line "theirs" when the
    // stash takes it away.
    repo.write("a.txt", "my one\ntwo\ntheirs\n");
    repo.git({"stash"});
    look();
    pass(3s);
    EXPECT_EQ(repo.read("a.txt"), committed);
    // Git leaves with 0 only if nothing stood in its way, so this also proves that a.txt was not
    // touched meanwhile.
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
    // Not saved yet when the stash comes. The file then reads "one", "two" again, just as the
    // viewer saw it last, and nothing in its text tells of the stash.
    type("my ", 0);
    repo.write("a.txt", "one\ntwo\ntheirs\n");
    stash();
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "one\ntwo\n");
    EXPECT_EQ(repo.status({"stash", "pop"}), 0);
    for (int looks = 0; looks < 3; ++looks) pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\ntheirs\n");

    repo.commit("second");
    type("and ", 0);
    repo.write("a.txt", "my one\ntwo\ntheirs, too\n");
    stash();
    // The stash would keep an unasked save waiting, as above. A save that is asked for goes
    // through, even though the stash then can't simply come back.
    EXPECT_TRUE(save());                           // who asks has it written
    EXPECT_THAT(repo.read("a.txt").toStdString(), testing::StartsWith("and my one\n"));
    EXPECT_EQ(toasts, QStringList());
}

// For a file that Git doesn't know yet, the stash removes it altogether. Writing would create it
// again and block the stash, and a message that the file is gone would be wrong too, as it is only
// put aside.
TEST_P(SavingBesideAStash, WaitsForANewFileToo) {
    repo.write("new.txt", "one\n");
    DiffRequest request = change("new.txt", DiffRequest::File());
    request.kind.reset();
    show(request);
    viewer->focus();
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
    // The file has moved on since the stash: its second line is now another one, so the committed
    // text is no longer what the stash started from.
    repo.commit("meanwhile", "a.txt", "one\nTWO\n");
    look();
    type("and ", 0);
    for (int tries = 0; tries < 5; ++tries) pass(1s);
    // Five seconds without a save are not passed over in silence: the user learns why the text is
    // still waiting.
    EXPECT_THAT(lastToast(), HasSubstr("has stashed the changes of this file"));
    EXPECT_TRUE(save());
    // The text on the screen still had "my " from before the stash, so that is written along with
    // "and ", joined with the "TWO" of the new commit.
    EXPECT_EQ(repo.read("a.txt"), "and my one\nTWO\n");
}

TEST_P(SavingBesideAStash, ShowsTheCommittedTextWhereNobodyTypes) {
    repo.git({"stash"});
    look();
    // Right after the stash the old text stays, since the changes may be back in a moment. Only
    // after half a minute does the committed text take its place.
    EXPECT_EQ(text(), "my one\ntwo");
    pass(30s);
    EXPECT_EQ(text(), "one\ntwo");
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
        // Held while Git works for this program, so the words typed meanwhile wait. Once it is
        // released they are saved without a pause, because this stash is known and nobody has to
        // guess whether it comes back.
        auto still = RepositoryWork::of(root)->keepStill();
        happens();
        repo.git({"stash"});
        still.reset();
        settle();
        // "my " has gone into the stash and stays there. Only "and ", typed while Git was at work,
        // is joined into the committed text.
        EXPECT_EQ(repo.read("a.txt"), "one\nand two\n");
        show(change("a.txt"));
        EXPECT_EQ(text(), "one\nand two");
        // Restores the beginning for the next case: undo removes "and ", and typing "my " again
        // gives an uncommitted change that can be stashed.
        canvas->undo();
        type("my ", 0);
        EXPECT_TRUE(save());
        show(change("b.txt"));
        show(change("a.txt"));
        viewer->focus();
    }
    // Here the file is left before Git starts, so "left " is already saved and goes into the stash
    // with the rest. Nothing of it may return with the committed text.
    type("left ", 0);
    show(change("b.txt"));
    auto still = RepositoryWork::of(root)->keepStill();
    repo.git({"stash"});
    still.reset();
    settle();
    show(change("a.txt"));
    EXPECT_EQ(text(), "one\ntwo");
}

INSTANTIATE_TEST_SUITE_P(Places, SavingBesideAStash, testing::Bool(),
                         [](const auto& info) { return info.param ? "OnAHost" : "Here"; });

// It has read the file already, or is about to, while it still reads another one.
struct SavingInTheMidstOfAStash : Saving {
    SavingInTheMidstOfAStash() {
        for (const char* name : {"a.txt", "b.txt", "early", "late"}) repo.commit(name, name, committed);
        // A filter that reports in through .git/reads, then holds Git up until .git/go exists, and
        // passes the text on unchanged. This stops Git at one chosen file for as long as a test
        // needs.
        const QString slowly = "touch .git/reads; until [ -e .git/go ]; do sleep 0.01; done; cat";
        repo.git({"config", "filter.slow.clean", slowly});
        repo.git({"config", "filter.slow.smudge", slowly});
    }
    // Git runs on a thread of its own, for it will hang in the filter. When this returns, the
    // filter has reported and Git stands still at the slow file.
    void begin(const QStringList& command) {
        git = std::async(std::launch::async, [this, command] { return repo.status(command); });
        ASSERT_TRUE(test::waitFor([&] { return files::exists(repo.path(".git/reads")); }));
    }
    // The filter goes on as soon as the file is there, and get() waits until Git has ended. The
    // order matters: asked first, get() would wait for ever.
    void end() {
        repo.write(".git/go", "");
        EXPECT_EQ(git.get(), 0);
    }
    // A file of another length counts as changed without being read, until all of them are read.
    void beginStash(const QByteArray& slowFile, const QByteArray& text = "changed\n") {
        // Only the given file gets the slow filter. The default text has eight bytes, as many as
        // the committed one, so its length doesn't give the change away and Git has to read it.
        repo.write(".git/info/attributes", slowFile + " filter=slow\n");
        repo.write(QString::fromLatin1(slowFile), text);
        begin({"stash", "--quiet"});
    }
    // The pop runs through the same filter, but .git/go is still there from end(), so nothing
    // stops it. Only then does forget() clear both marks.
    void bringBack() {
        EXPECT_EQ(repo.status({"stash", "pop", "--quiet"}), 0);
        forget();
    }
    void forget() {
        repo.git({"status"});                      // reads all files, or the next stash would do so first
        repo.remove(".git/go");
        repo.remove(".git/reads");
    }
    // The text on the disk alone is not enough: the words must also no longer be waiting for Git
    // or counted as unsaved, or the next case would begin with leftovers of this one.
    bool comesToHold(const QByteArray& text) {
        return test::waitFor([&] {
            clock.advance(50ms);
            return repo.read("a.txt") == text && !viewer->typed->isBesideGit() && viewer->typed->missing().isEmpty();
        });
    }
    const QByteArray committed = "one\ntwo\n";
    std::future<int> git;
};

TEST_F(SavingInTheMidstOfAStash, SavesAgainWhatGitHasWrittenOver) {
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"another file is opened", [&] { show(change("b.txt")); }},
        {"the viewer closes", [&] { viewer->close(); }},
        {"somebody comes back at once", [&] { show(change("b.txt")); show(change("a.txt")); }},
        {"the text stays open", [&] { EXPECT_TRUE(save()); }},
        {"the window closes", [&] { viewer->close(); startViewer(); viewer->typed->saveLeft(); }},
    };
    QByteArray expected = committed;
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        show(change("a.txt"));
        beginStash("late");
        type("my ", 0);
        happens();
        settle();
        // Git stands still but has not set the file back yet, so the save goes through and looks
        // fine. It is overwritten as soon as Git goes on, which the check after end() shows.
        EXPECT_EQ(repo.read("a.txt"), "my " + expected);
        end();
        EXPECT_EQ(repo.read("a.txt"), committed);
        bringBack();
        // The words have to be saved a second time, now on top of what the stash brought back.
        // Each case adds one more "my ", so a word lost or doubled in any of them shows.
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

TEST_F(SavingInTheMidstOfAStash, WaitsForItsEndOnAHost) {
    const test::Host host;
    showOn(host);
    QByteArray expected = committed;
    // The time is how long Git is held up after the save was sent. It is real time, since the host
    // doesn't know the clock of the tests.
    const std::pair<const char*, std::chrono::milliseconds> cases[] = {
        {"not yet changed", 500ms}, {"changed", 500ms}, {"longer than the host waits", 2500ms}};
    for (const auto& [name, time] : cases) {
        SCOPED_TRACE(name);
        beginStash("late");
        type("my ", 0);
        EXPECT_TRUE(save());
        // The condition never holds, so this simply lets events run for the given time.
        test::waitFor([] { return false; }, time);
        end();
        bringBack();
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

// The host says that the file has changed. When Git is asked why, the stash has just been taken back.
TEST_F(Saving, KnowsAStashThatIsTakenBackWhileItIsLookedFor) {
    // The shell of this host puts a git of its own in front of the real one. Asked for the list of
    // stashes, it first takes the stash back and then passes the question on, so the answer no
    // longer knows of any stash.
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
    EXPECT_TRUE(test::waitFor([&] {
        clock.advance(50ms);
        // The file has "my one" again by then. The save must find that and put "and " in front
        // once, instead of joining with the text that had been there for a moment.
        return repo.read("a.txt") == "and my one\n";
    }));
    EXPECT_EQ(text(), "and my one");
    EXPECT_EQ(toasts, QStringList());
}

// Git could not bring the changes back over them.
TEST_F(SavingInTheMidstOfAStash, LeavesAloneWhatIsInTheStash) {
    repo.write("a.txt", "old " + committed);
    show(change("a.txt"));
    beginStash("early");
    type("my ", 0);
    // Leaving the file saves it while Git is in the midst of its work.
    show(change("b.txt"));
    end();
    EXPECT_TRUE(comesToHold(committed));
    bringBack();
    // The stash holds "my " already, so the word comes back with it. Had it been written again as
    // well, the pop would have failed.
    EXPECT_EQ(repo.read("a.txt"), "my old " + committed);
}

// The changes are away for a moment, but to bring them back takes a filter that is slow.
TEST_F(SavingInTheMidstOfAStash, GivesNothingUpWhileTheyComeBackSlowly) {
    struct Case {
        const char* name;
        // The first is called while the stash hangs, the second while the pop hangs. Most cases
        // have nothing to do at that point.
        std::function<void()> happens, meanwhile = [] {};
    };
    const Case cases[] = {
        {"another window opens the file", [&] {
        viewer->close();
        startViewer();
        // The new window can take over only what the old one has handed in, so the file is opened
        // after its text has appeared there.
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
        // The marks go before the pop begins, or the filter would find .git/go and let it run
        // through at once.
        forget();
        begin({"stash", "pop", "--quiet"});
        // Three seconds in which the pop has begun but a.txt may not be back yet. In this time the
        // words must be neither given up nor written into the committed text.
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
        {"the text stays open", [&] { EXPECT_TRUE(save()); }},
        {"another file is opened", [&] { show(change("b.txt")); }},
    };
    repo.git({"switch", "--quiet", "--create", "other"});
    repo.commit("Above", "Above", "other\n");
    repo.commit("Other", "a.txt", "one\ntwo\nthree\n");
    // In the order of bytes "Above" comes before "a.txt", so Git hangs at it and has a.txt still
    // to write.
    repo.write(".git/info/attributes", "Above filter=slow\n");
    for (const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        viewer->close();
        // Lets Git pass the filter on the way back to main. forget() then takes the mark away, so
        // that the next checkout hangs again.
        repo.write(".git/go", "");
        repo.git({"checkout", "--quiet", "--force", "main"});
        forget();
        show(change("a.txt"));
        begin({"checkout", "--quiet", "other"});
        type("my ", 0);
        happens();
        settle();
        EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\n");
        end();
        EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nthree\n");
        // The checkout has replaced the file and wiped out the saved word. It is joined into the
        // text of the other branch, whose third line has to stay.
        EXPECT_TRUE(comesToHold("my one\ntwo\nthree\n")) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

// The file is loaded anew before the stash is taken back, which holds half of a sentence: nothing new comes in with it.
TEST_F(SavingInTheMidstOfAStash, SavesTheEndOfASentenceWhoseBeginningComesBack) {
    repo.write("a.txt", "old " + committed);
    show(change("a.txt"));
    beginStash("early");
    // Column 7 is the end of "old one", and with " my" in place column 10 is the new end. The
    // stash takes the first word, the second comes only after it.
    type(" my", 0, 7);
    EXPECT_TRUE(save());
    end();
    type(" own", 0, 10);
    // Reads the file while "old" and " my" are in the stash, so the text that " own" belongs to is
    // not on the disk at that moment.
    viewer->open(change("a.txt"), {}, true);
    settle();
    bringBack();
    EXPECT_TRUE(comesToHold("old one my own\ntwo\n")) << repo.read("a.txt").toStdString();
}

// Git has set this file back, but not yet another one, nor has it written its index.
TEST_F(SavingInTheMidstOfAStash, LeavesTheTextAloneWhileGitSetsFilesBack) {
    repo.git({"config", "filter.slow.clean", "cat"});
    // Stops Git itself rather than only its filter. The filter notes the number of its parent,
    // which is Git, and sends it a stop signal unless .git/go is there; the input is put aside
    // first and given out afterwards.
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
        // a.txt has been set back already, while Git stands still at "late". The stash is
        // therefore under way without being finished.
        EXPECT_EQ(repo.read("a.txt"), committed);
        type("my ", 0);
        viewer->refresh({});
        pass(1s);
        // The text must not follow the file back to the committed version, since the uncommitted
        // "old" would vanish from the screen with it.
        EXPECT_EQ(text(), "my " + QString(expected).trimmed());
        EXPECT_EQ(repo.read("a.txt"), committed);
        // Wakes Git by the number that the filter has noted. end() alone would wait for ever,
        // because a stopped process doesn't look for .git/go.
        kill(repo.read(".git/reads").trimmed().toInt(), SIGCONT);
        end();
        bringBack();
        EXPECT_TRUE(comesToHold(expected = "my " + expected)) << repo.read("a.txt").toStdString();
    }
    EXPECT_EQ(toasts, QStringList());
}

// The changes come back after it was asked whether they are in a stash, and before the file is written: here by the filter that
// Git runs for the answer.
TEST_F(Saving, DoublesNothingWhereChangesComeBackWhileItIsAsked) {
    // The file holds capitals and Git keeps small letters, so Git has to run the other filter
    // whenever it is asked for the text as it would stand in the folder.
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
    // Only the first run finds .git/go and can remove it, so the stash comes back exactly once.
    // The pop gets no input and writes to the error output, or it would mix with the text that
    // passes through the filter.
    const QString bringsBack = "if rm .git/go 2>/dev/null; then git stash pop --quiet; fi </dev/null >&2; tr a-z A-Z";
    repo.git({"config", "filter.up.smudge", bringsBack});
    EXPECT_TRUE(save());
    // Shows that the filter did run during the save. Without this check the test could pass
    // although the case never arose.
    EXPECT_FALSE(repo.has(".git/go"));
    EXPECT_EQ(repo.read("a.txt"), "AND\nMY\nONE\n");
}

// As it is whenever another program commits.
TEST_F(Saving, KeepsTheTextWhileItsOtherSideIsLoadedAnew) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    viewer->focus();
    type("my ", 0);
    EXPECT_TRUE(save());
    repo.commit("second");
    type("and ", 0);
    const auto editor = viewer->editor;
    // The commit has made "my one" the left side, so the change is loaded anew. Typing goes on in
    // row 1 before that load is done.
    viewer->open(change("a.txt"), {}, true);
    type("more ", 1);
    settle();
    // The same editor, and not just the same text: with a new one the history would be gone.
    EXPECT_EQ(viewer->editor, editor);
    EXPECT_EQ(viewer->document->left->lines, QStringList({"my one", "two"}));
    EXPECT_EQ(text(), "and my one\nmore two");
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "and my one\nmore two\n");
}

// Leaving the file has saved "mine ". Taking the file back with Git afterwards is a decision,
// unlike a stash that is only under way, so the word must not return even after three seconds.
TEST_F(Saving, LeavesTakenBackWhatWasTakenBackLater) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "b\n");
    show(change("a.txt"));
    type("mine ", 0);
    show(change("b.txt"));
    repo.git({"checkout", "a.txt"});
    pass(3s);
    EXPECT_EQ(repo.read("a.txt"), "one\n");
}

// It is asked only where there is a stash that it could tell of.
TEST_F(Saving, DoesNotBlameTheDiskForASilentGit) {
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    const QByteArray settings = repo.read(".git/config"), pipe = repo.path(".git/pipe").toUtf8();
    // Nobody writes into this pipe. A Git whose configuration includes it hangs as soon as it
    // reads its settings.
    ASSERT_EQ(mkfifo(pipe, 0600), 0);
    for (const bool hasStash : {false, true}) {
        SCOPED_TRACE(hasStash);
        repo.write("a.txt", "one\ntwo\nthree\n");
        if (hasStash) repo.write("other", ""), repo.git({"stash", "--include-untracked"});
        show(change("a.txt"));
        type("my ", 0);
        repo.write("a.txt", "one\ntwo\nTHREE\n");
        repo.write(".git/config", settings + "[include]\n\tpath = pipe\n");
        viewer->typed->save();
        // Without a stash the save needs nothing from Git and is through after this, in spite of
        // the pipe. With one it has to ask, and the clock must move on until it gives up waiting.
        if (!hasStash) settle();
        EXPECT_TRUE(test::waitFor([&] {
            if (hasStash) clock.advance(100ms);
            return toasts.isEmpty() != hasStash;
        }));
        EXPECT_EQ(*viewer->typed->isDirty, hasStash);
        EXPECT_EQ(lastToast(), hasStash ? "Not saved yet: Git doesn't answer" : "");
        repo.write(".git/config", settings);
        EXPECT_TRUE(test::waitFor([&] {
            // Opens the pipe for both directions and closes it again, which gives a Git that still
            // hangs in it an empty file to read to its end.
            close(open(pipe, O_RDWR | O_NONBLOCK));
            clock.advance(100ms);
            return repo.read("a.txt") == "my one\ntwo\nTHREE\n" && backgroundCalls() == 0;
        }));
        viewer->close();
    }
}

// Each look at the stash takes longer there than anybody waits for a disk.
TEST_F(Saving, HoldsNobodyUpForAStashedTextWhereGitIsSlow) {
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
    for (int looks = 0; looks < 2; ++looks) {
        EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
        EXPECT_TRUE(viewer->typed->isMissing(repo.location(), "a.txt"));
        const auto before = std::chrono::steady_clock::now();           // the tests have a clock of their own
        viewer->typed->saveLeft(repo.location());
        // The filter sleeps for 0.6 seconds each time it is asked, so a call that comes back
        // within 0.3 can't have waited for it.
        EXPECT_LT(std::chrono::steady_clock::now() - before, 300ms);
    }
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    repo.git({"stash", "pop"});
    viewer->typed->saveLeft(repo.location());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "and my one\n"; }));
}

TEST_F(Saving, KeepsTextsThatCannotBeSaved) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "b\n");
    show(change("a.txt"));
    type("mine ", 0);
    repo.remove("a.txt");
    // Leaving the file tries to save it, and there is no file to write to. The text is put by and
    // the user is told where it is.
    show(change("b.txt"));
    EXPECT_EQ(lastToast(), "Changes to a.txt could not be saved · they are kept and come back when you open it again");
    EXPECT_EQ(viewer->typed->missing().size(), 1);

    repo.write("a.txt", "one\n");
    show(change("a.txt"));
    // The kept text comes back rather than the one on the disk, and the usual pause then saves it
    // with nothing further typed.
    EXPECT_EQ(text(), "mine one");
    EXPECT_EQ(lastToast(), "Your unsaved changes are back · saving again");
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "mine one\n");
    EXPECT_TRUE(viewer->typed->missing().isEmpty());
}

// It had read the file before the last save.
TEST_F(Saving, BringsBackWhatAFormatterWritesOverWhenNobodyLooks) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    repo.commit("second", "b.txt", "b\n");
    for (const bool isSaved : {false, true}) {
        SCOPED_TRACE(isSaved);
        show(change("a.txt"));
        // What the formatter has read, before "my " gets into the file. It writes this old text
        // back with a line of its own.
        const QByteArray read = repo.read("a.txt");
        type("my ", 0);
        if (isSaved) EXPECT_TRUE(save());
        show(change("b.txt"));
        EXPECT_EQ(repo.read("a.txt"), "my " + read);
        repo.write("a.txt", read + "formatted\n");
        pass(500ms);
        EXPECT_EQ(repo.read("a.txt"), "my " + read + "formatted\n");
    }
    EXPECT_EQ(toasts, QStringList());
}

TEST_F(Saving, PutsBackAtOnceWhatAFormatterWritesOver) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    type("my ", 0);
    EXPECT_TRUE(save());
    repo.write("a.txt", "one\ntwo\nformatted\n");
    // The file is looked at directly and the clock doesn't move: the word is back without any
    // pause.
    viewer->lookAtFile();
    settle();
    EXPECT_EQ(repo.read("a.txt"), "my one\ntwo\nformatted\n");
}

TEST_F(Saving, ShowsAKeptTextWithItsOwnLines) {
    const QByteArray lines = QByteArray("line\n").repeated(200);
    repo.commit("first", "a.txt", lines);
    repo.commit("second", "b.txt", "b\n");
    repo.commit("third", "c.txt", lines);
    for (const DiffRequest& shown : {change("a.txt"), change("c.txt", DiffRequest::File())}) {
        const bool isAlone = shown.path == "c.txt";
        repo.write(shown.path, "new\n" + lines + "new\n");
        show(shown);
        // Of the 202 rows the first 200 go, which leaves "line" from row 200 and "new" from row
        // 201. With "mine " in front this is the "mine line" that is expected below.
        viewer->editor->change(0, [&] { return viewer->editor->replaceBatch({{{0, 0}, {200, 0}, "mine "}}, {}, {}); });
        repo.remove(shown.path);
        show(change("b.txt"));
        repo.write(shown.path, "new\n" + lines + "new\n");
        show(shown);
        EXPECT_EQ(text(), "mine line\nnew");
        // The kept text has two rows and the file 202. Changes counted for the file would point to
        // rows that don't exist here, so they have to be worked out again.
        EXPECT_EQ(viewer->hunkCount, int(viewer->document->hunks.size()));
        EXPECT_EQ(viewer->document->hunks.isEmpty(), isAlone);
    }
}

// Written in the midst of its work, it would be taken back with what a hook has put aside.
TEST_F(Saving, EndsBeforeGitBeginsItsWork) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    type("mine ", 0);
    clock.advance(1s);                             // a worker is about to save it
    QByteArray found;
    spawn([&]() -> Task<> {
        // Entering waits for the save that is under way, so the file read next has the whole text.
        const auto alone = co_await RepositoryWork::enter({repo.location()});
        found = repo.read("a.txt");
    });
    EXPECT_TRUE(test::waitFor([&] { return !found.isEmpty(); }));
    EXPECT_EQ(found, "mine one\n");
}

TEST_F(Saving, GoesAlongWithAFileThatIsMovedMeanwhile) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    type("mine ", 0);
    files::moveItem(repo.path("a.txt"), repo.path("b.txt"));
    clock.advance(1s);
    test::waitFor([] { return false; }, 100ms);    // a worker finds no file
    // Comes only after the worker has looked for the old name in vain. That failure must not be
    // reported, since the text has a place to go to again.
    viewer->typed->fileMoved(repo.location(), "a.txt", "b.txt");
    EXPECT_TRUE(comesToBeSaved());
    EXPECT_EQ(repo.read("b.txt"), "mine one\n");
    EXPECT_EQ(lastToast(), "");
}

// Whoever stages, stashes or resolves right after that has waited for the text already.
TEST_F(Saving, KeepsNobodyWaitingOnceItHasEnded) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    type("mine ", 0);
    ASSERT_TRUE(save());
    bool hasEntered = false;                       // with the clock standing still
    spawn([&]() -> Task<> {
        const auto alone = co_await RepositoryWork::enter({repo.location()});
        hasEntered = true;
    });
    // Nobody moves the clock here, so whatever still waited for a pause on it would keep this from
    // ever being entered.
    EXPECT_TRUE(test::waitFor([&] { return hasEntered; }));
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
        repo.commit("old", "a.txt", isOnHost ? "one\ntwo\nthree\n" : "one\ntwo\n3\n");
        show(request("a.txt"));
        // Stands for a pull. Until it is released, nothing of the own text may be written, even if
        // its file is left and opened again.
        auto pull = RepositoryWork::of(request("a.txt").root)->keepStill();
        type("mine ", 0);
        repo.write("a.txt", "one\ntwo\nTHREE\n");
        show(request("b.txt"));
        show(request("a.txt"));
        EXPECT_EQ(repo.read("a.txt"), "one\ntwo\nTHREE\n");
        pull.reset();
        const auto isQuiet = [&] { return !viewer->typed->isOnItsWay() && backgroundCalls() == 0; };
        for (int i = 0; i < 3; ++i) {
            // Waits for what is under way before the clock moves, since on a host one save may
            // need several answers.
            test::waitFor(isQuiet);
            pass(1s);
        }
        EXPECT_TRUE(test::waitFor(isQuiet));
        EXPECT_EQ(repo.read("a.txt"), "mine one\ntwo\nTHREE\n");
        EXPECT_FALSE(viewer->typed->isDirty);
    }
}

// Nobody has to open the file again for that, and what another program has written stays.
TEST_F(Saving, SavesKeptTextsAsSoonAsTheyCanBe) {
    const test::Host host;
    repo.commit("first", "a.txt", "one\ntwo\nthree\n");
    repo.commit("second", "b.txt", "b\n");
    for (const bool isOnHost : {false, true}) {
        const auto request = [&](const QString& name) {
            DiffRequest shown = change(name);
            if (isOnHost) shown.root = host.location(repo.path());
            return shown;
        };
        repo.write("a.txt", "one\ntwo\nthree\n");
        show(request("a.txt"));
        // Saving fails in a different way in each place: the host can't be reached, or the file is
        // missing.
        if (isOnHost) {
            host.refuseLogins();
            host.cutConnections();
        } else {
            repo.remove("a.txt");
        }
        type("mine ", 0);
        show(request("b.txt"));
        ASSERT_TRUE(test::waitFor([&] { return viewer->typed->missing().size() == 1; }));
        const qsizetype told = toasts.size();
        // Tries again while the obstacle still stands. The text stays kept and no second toast
        // appears.
        viewer->typed->saveLeft();
        EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay() && viewer->typed->missing().size() == 1; }));
        EXPECT_EQ(toasts.size(), told) << "the user knows it already";

        repo.write("a.txt", "one\ntwo\nTHREE\n");
        if (isOnHost) {
            host.acceptLogins();
            SSHConnection::connection(host.target()).clearFailure();
        }
        viewer->typed->saveLeft();
        // Meanwhile the third line was changed by another program, so the kept text must be joined
        // and not just written.
        EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "mine one\ntwo\nTHREE\n"; }))
            << repo.read("a.txt").toStdString();
        EXPECT_TRUE(test::waitFor([&] { return viewer->typed->missing().isEmpty(); }));
    }
}

TEST_F(Saving, KeepsTheTextWhenTheFileCanNoLongerBeEdited) {
    repo.commit("first", "a.txt", "one\n");
    show(file(repo, "a.txt"));
    type("mine ", 0);
    // Five megabytes are too much for the editor, so there is none for this file. The unsaved word
    // must outlive the editor that it was typed in.
    repo.write("a.txt", QByteArray(5 << 20, 'x'));
    viewer->refresh({});
    settle();
    EXPECT_EQ(viewer->editor, nullptr);
    EXPECT_THAT(lastToast(), HasSubstr("still kept"));
    viewer->close();

    repo.write("a.txt", "two\n");
    show(file(repo, "a.txt"));
    EXPECT_EQ(text(), "mine one");
    save();                           // finds that both have changed the line
    EXPECT_EQ(text(), "two");
    canvas->undo();
    EXPECT_EQ(text(), "mine one");
}

TEST_F(Saving, NeverReadsWhatIsNoFile) {
    repo.commit("first", "a.txt", "one\n");
    // The same text as in a.txt before, so that only the kind of the file can tell the save to
    // keep away from the link.
    repo.write("victim", "one\n");
    show(change("a.txt"));
    type("mine ", 0);
    repo.remove("a.txt");
    // To open a pipe for reading can block until somebody writes to it. That the save returns at
    // all shows that it looked first at what stands there.
    ASSERT_EQ(mkfifo(repo.path("a.txt").toUtf8(), 0600), 0);
    EXPECT_FALSE(save());             // comes back at once
    repo.remove("a.txt");
    ASSERT_EQ(symlink("victim", repo.path("a.txt").toUtf8()), 0);
    EXPECT_FALSE(save());
    EXPECT_EQ(repo.read("victim"), "one\n");
    EXPECT_EQ(text(), "mine one");
}

TEST_F(Saving, LosesNothingWhileAFileLoads) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    // The load is begun and not waited for, so the word is typed into a text that is about to be
    // replaced.
    viewer->open(change("a.txt"), {}, true);
    type("typed ", 0);
    settle();
    EXPECT_EQ(text(), "typed one");
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "typed one\n");
}

// Each load misses his last key, saves it and begins anew.
TEST_F(Saving, HoldsNobodyUpAtEveryKeyWhoTypesFasterThanHisTextLoads) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    viewer->open(change("a.txt"), {}, true);
    for (int key = 0; key < 200; ++key) {
        type("x", 0);
        std::this_thread::sleep_for(1ms);
        QCoreApplication::processEvents();
    }
    // The keys come a millisecond apart while the text loads again and again. Fewer than five
    // writes show that it isn't saved for each of the 200.
    EXPECT_LT(writes, 5);
    pass(1s);
    EXPECT_EQ(text(), QString(200, 'x') + "one");
    EXPECT_EQ(repo.read("a.txt"), QByteArray(200, 'x') + "one\n");
}

// Git is at work, so the text has to wait, and whatever is read from the disk lacks it.
TEST_F(Saving, LetsHimTypeOnWhereHeIsWhileATextIsLoadedThatLacksHisWords) {
    repo.commit("first", "a.txt", "one\ntwo\n");
    show(change("a.txt"));
    viewer->focus();
    canvas->placeCaret(1, 3);
    for (const char* word : {"x", "y", "z"}) {
        // Held to the end of each round, so that Git seems to be at work while the text loads.
        // What comes from the disk lacks the new row, yet the caret has to stay in it.
        const auto commit = RepositoryWork::of(repo.location())->keepStill();
        press(Qt::Key_Return, "\r");
        press(Qt::Key_A, word);
        viewer->open(change("a.txt"), {}, true);
        settle();
        // Typed once before the load and once after it. Were the caret moved by the load, the two
        // letters would not stand side by side.
        press(Qt::Key_A, word);
    }
    EXPECT_EQ(text(), "one\ntwo\nxx\nyy\nzz");
}

// It was read before that, but the answer comes after it.
TEST_F(Saving, TakesNothingForDeletedThatWasSavedWhileTheFileLoaded) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    viewer->open(change("a.txt"), {}, true);
    ASSERT_TRUE(test::waitFor([] { return backgroundCalls() > 0; }));
    // Real time for the worker to read the file, so that its answer is older than the word typed
    // next. The answer itself is not heard before events run again.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    type("typed ", 0);
    EXPECT_TRUE(save());
    settle();
    EXPECT_EQ(text(), "typed one");
    // The older text must not have got into the history either: one undo leads straight to "one".
    canvas->undo();
    EXPECT_EQ(text(), "one");
}

TEST_F(Saving, KeepsKeysForTheFileThatTheyAreMeantFor) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "two\n");
    show(file(repo, "a.txt"));
    viewer->focus();
    press(Qt::Key_X, "x");
    viewer->display(file(repo, "b.txt"));          // the old text still shows
    press(Qt::Key_Y, "y");                         // by somebody who has not opened the next one to edit it
    // From here on the keys are meant for b.txt, although it isn't loaded yet. They are kept and
    // go in once it is; the "y" before is dropped and shows in neither file.
    viewer->focus();
    press(Qt::Key_H, "h");
    press(Qt::Key_Return, "\r");
    QInputMethodEvent chinese;
    // Text from an input method comes as an event of its own and has to keep its place among the
    // kept keys.
    chinese.setCommitString("你");
    QCoreApplication::sendEvent(window->focusWidget(), &chinese);
    settle();
    EXPECT_EQ(text(), "h\n你two");
    // Typed after the load, this has to follow the kept keys, so the caret must stand behind them
    // and not at the start.
    press(Qt::Key_I, "i");
    EXPECT_EQ(text(), "h\n你itwo");
    EXPECT_EQ(repo.read("a.txt"), "xone\n");

    viewer->display(file(repo, "a.txt"));
    viewer->focus();
    press(Qt::Key_Z, "z");
    press(Qt::Key_Escape, {});                     // back to the list
    settle();
    EXPECT_EQ(text(), "xzone");
    EXPECT_EQ(repo.read("b.txt"), "h\n你itwo\n");
}

// Where Git is slow the text before still shows when he looks for a word or goes to a line.
TEST_F(Saving, KeepsKeysForAFileInWhichSomebodyHasLookedForAPlace) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "1\n2\n3\n");
    // Stands for any other field of the window. It takes the focus from the text for a moment, and
    // the keys typed afterwards still belong to b.txt.
    QLineEdit field(window.get());
    field.show();
    const std::tuple<const char*, std::function<void()>, const char*> cases[] = {
        {"a search", [&] { viewer->find->show(); field.setFocus(); viewer->find->close(); }, "xy1\n2\n3"},
        {"a line", [&] { field.setFocus(); viewer->goTo({1}); viewer->focus(); }, "xy1\nxy2\n3"},
    };
    // The rounds build on each other: the search leaves "xy1" behind, and the second begins with
    // it. Rows count from 0, so goTo({1}) leads to the "2".
    for (const auto& [name, looks, expected] : cases) {
        SCOPED_TRACE(name);
        show(file(repo, "a.txt"));
        viewer->display(file(repo, "b.txt"));
        viewer->focus();
        looks();
        press(Qt::Key_X, "x");
        press(Qt::Key_Y, "y");
        settle();
        EXPECT_EQ(text(), expected);
    }
    EXPECT_EQ(repo.read("a.txt"), "one\n");

    viewer->open(file(repo, "b.txt"), {}, true);   // a text that is loaded anew is the one that is meant
    viewer->goTo({2});
    viewer->focus();
    press(Qt::Key_Z, "z");
    // Here the text of the same file is on the screen already, so the key shows at once and not
    // only after the load.
    EXPECT_EQ(text(), "xy1\nxy2\nz3");
    settle();
    EXPECT_EQ(text(), "xy1\nxy2\nz3");
}

// On a busy machine somebody may have gone on before the first file is there, and come back.
TEST_F(Saving, BringsKeysIntoFilesThatWereLeftBeforeTheyWereThere) {
    fakes().clipboard = std::make_shared<QMimeData>();
    copyText("pasted ");
    // a.txt comes twice, with others in between, so that both visits have to end up in one text in
    // their order.
    const QStringList names{"a.txt", "b.txt", "list.md", "a.txt", "c.txt"};
    for (const auto& name : names) repo.write(name, "");
    repo.write("next.txt", "ext");
    // The length is given because the bytes end in a zero, at which a plain string would stop.
    repo.write("image.png", QByteArray("\x89PNG\r\n\x1a\n\0", 9));
    for (const auto& name : names) {
        viewer->display(file(repo, name));
        viewer->focus();
        for (const QChar letter : "- " + name.first(1)) press(letter.toUpper().unicode(), letter);
        press(Qt::Key_Return, "\r");
        EXPECT_TRUE(perform(window->focusWidget(), StandardEdit::Paste));
    }
    viewer->display(file(repo, "next.txt"));       // stepped to
    // next.txt never got the focus, so this key is dropped. Return then opens the file for editing
    // and doesn't go into it, so only the "t" does, and "ext" becomes "text".
    press(Qt::Key_N, "n");
    press(Qt::Key_Return, "\r");
    press(Qt::Key_T, "t");
    viewer->display(file(repo, "image.png"));
    viewer->focus();
    press(Qt::Key_N, "n");
    viewer->close();
    // The six are a.txt, b.txt, list.md, c.txt, next.txt and image.png. a.txt counts once although
    // it was visited twice.
    EXPECT_EQ(viewer->typed->missing().size(), 6);
    ASSERT_TRUE(test::waitFor([&] { return !viewer->awaitsTyped(); }));
    EXPECT_EQ(repo.read("a.txt"), "- a\npasted - a\npasted ");
    EXPECT_EQ(repo.read("b.txt"), "- b\npasted ");
    EXPECT_EQ(repo.read("c.txt"), "- c\npasted ");
    EXPECT_EQ(repo.read("next.txt"), "text");
    // In a list Return begins the next item by itself, so its "- " is in the file without having
    // been typed.
    EXPECT_EQ(repo.read("list.md"), "- l\n- pasted ") << "as its live view writes it";
    EXPECT_EQ(toasts.size(), 1);
    EXPECT_THAT(lastToast(), HasSubstr("image.png"));
}

TEST_F(Saving, GoesWithTheWindowAndComesBackWithTheNext) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    type("typed ", 0);
    // Leaving the program saves at once, without the clock having to move.
    setAppActive(false);
    settle();
    EXPECT_EQ(repo.read("a.txt"), "typed one\n");
    setAppActive(true);

    type("and ", 0);
    Window other({.size = {200, 200}, .leastSize = {100, 100}});
    other.bringForward();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isDirty; }));
    EXPECT_EQ(repo.read("a.txt"), "and typed one\n");

    type("more ", 0);
    // The window goes while "more " is unsaved. The viewer outlives it, and the new canvas takes
    // up the same editor with the word in it.
    window.reset();
    attachCanvas();
    viewer->focus();
    EXPECT_TRUE(viewer->isKeyboardInViewer());
    EXPECT_EQ(canvas->editor, viewer->editor);
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "more and typed one\n");
}

// A second after the last key a worker begins to save the text. Whatever happens then, what was typed before it and after it gets
// into the file, in this order.
struct SavingOnAWorker : Saving {
    SavingOnAWorker() {
        repo.commit("first", "a.txt", text);
        repo.commit("second", "b.txt", "b\n");
        show(file(repo, "a.txt"));
    }
    // Its worker has begun, or will.
    void beginToSave(bool hasBegun) {
        // The clock moves, but settle() isn't called, so the test goes on while the save is still
        // pending. With hasBegun it waits until a worker is busy.
        type("typed ", 0);
        clock.advance(1s);
        if (hasBegun) test::waitFor([] { return backgroundCalls() > 0; });
    }
    // 2.7 million bytes, so that a save takes long enough for something to happen during it. The
    // name hides text() of the fixture, so that one has to be called by its full name here.
    const QByteArray text = QByteArray("a line that takes its time\n").repeated(100'000);
};

TEST_F(SavingOnAWorker, LosesNothingThatIsTypedMeanwhile) {
    const std::pair<const char*, std::function<void()>> events[] = {
        {"saved", [&] { EXPECT_TRUE(save()); }},
        {"the window left", [&] { setAppActive(false); setAppActive(true); }},
        {"another file shown", [&] { viewer->display(file(repo, "b.txt")); }},
        {"closed", [&] { viewer->close(); }},
    };
    QByteArray expected = text;
    for (const bool hasBegun : {false, true}) {
        for (const auto& [name, happens] : events) {
            SCOPED_TRACE(name);
            beginToSave(hasBegun);
            type("and ", 0);
            happens();
            // "typed " was there when the save began and "and " came after it. Both have to be in
            // the file, the later one in front, as both were typed at the very start.
            expected = "and typed " + expected;
            settle();                              // no pause is needed for that
            // Compared inside EXPECT_TRUE, so that a failure doesn't print millions of bytes
            // twice.
            EXPECT_TRUE(repo.read("a.txt") == expected);
            show(file(repo, "a.txt"));
            EXPECT_TRUE(repo.read("a.txt") == expected);
            EXPECT_FALSE(viewer->typed->isDirty);
        }
    }
    for (int looks = 0; looks < 20; ++looks) pass(500ms);      // nobody looks back at the text that was left
    beginToSave(true);
    type("and ", 0);
    settle();
    // With no event to hurry it, the worker's save holds only what was typed before it began. The
    // text stays unsaved until the next pause, when the rest follows.
    EXPECT_TRUE(repo.read("a.txt") == "typed " + expected);
    EXPECT_TRUE(viewer->typed->isDirty);
    pass(1s);
    EXPECT_TRUE(repo.read("a.txt") == "and typed " + expected);
    EXPECT_FALSE(viewer->typed->isDirty);
    EXPECT_EQ(toasts, QStringList());
}

// Every worker hangs on a disk that has fallen silent, and only a worker may touch it.
TEST_F(SavingOnAWorker, LetsNobodyWaitForASilentDisk) {
    const auto silence = std::make_shared<std::promise<void>>();
    const auto end = silence->get_future().share();
    // Takes up the workers with a wait that ends only when the promise is kept. The shared future
    // is copied into each, so one set_value() frees them all.
    for (int i = 0; i < 64; ++i) runOnWorker(Lane::Work, nullptr, [end] { end.wait(); });
    type("typed ", 0);
    // Has to return although no worker is free to save the text. The word counts as unsaved until
    // the disk answers.
    viewer->display(file(repo, "b.txt"));
    EXPECT_TRUE(repo.read("a.txt") == text);
    EXPECT_EQ(viewer->typed->missing().size(), 1);
    silence->set_value();
    settle();
    EXPECT_EQ(viewer->shown->path, "b.txt");
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "typed " + text && !viewer->typed->isOnItsWay(); }));
    EXPECT_TRUE(viewer->typed->missing().isEmpty());
    EXPECT_EQ(toasts, QStringList());
}

TEST_F(SavingOnAWorker, LetsAnotherProgramsVersionInAndBringsTheOwnBack) {
    beginToSave(false);
    repo.write("a.txt", "theirs\n");
    // Typed after the save was due and before its failure is known. The undo below has to bring
    // this word back along with the first.
    type("and ", 0);
    settle();
    EXPECT_EQ(repo.read("a.txt"), "theirs\n");
    EXPECT_EQ(this->ViewerTest::text(), "theirs");
    EXPECT_THAT(lastToast(), HasSubstr("Ctrl+Z"));
    canvas->undo();
    EXPECT_TRUE(save());
    EXPECT_TRUE(repo.read("a.txt") == "and typed " + text);
}

TEST_F(SavingOnAWorker, KeepsTheTextOfAFileThatHasGone) {
    beginToSave(false);
    repo.remove("a.txt");
    settle();
    EXPECT_EQ(toasts.first(), "Not saved: the file is gone");
    EXPECT_TRUE(viewer->typed->isDirty);
    // The file is back with its old text. The next key starts the usual pause again, and both
    // words are saved together.
    repo.write("a.txt", text);
    type("and ", 0);
    pass(1s);
    EXPECT_TRUE(repo.read("a.txt") == "and typed " + text);
}

// As with its whole folder, on a disk that was away for a moment.
TEST_F(SavingOnAWorker, SavesOnceTheFileIsBack) {
    // Once the viewer notices that the file is away, and once it learns of it only after the file
    // has returned. In both cases the text has to be saved without a further key.
    for (const bool isSeenAway : {true, false}) {
        beginToSave(false);
        const QByteArray before = repo.read("a.txt");
        repo.remove("a.txt");
        settle();
        EXPECT_TRUE(viewer->typed->isDirty);
        if (isSeenAway) viewer->lookAtFile();
        settle();
        repo.write("a.txt", before);
        viewer->lookAtFile();
        settle();
        pass(1s);
        EXPECT_TRUE(repo.read("a.txt") == "typed " + before);
        EXPECT_FALSE(viewer->typed->isDirty);
    }
}

// The host has written the text, but nobody heard of it: what is typed next must neither be taken for older nor be lost.
TEST_F(Saving, GoesOnAfterAnAnswerThatWasLost) {
    // The dd of this host writes the text and then sleeps for 0.7 seconds. That leaves time to cut
    // the connection between the write and its answer.
    const test::Host host(
        {.shell = "export SHELL=/bin/false; mkdir -p ~/bin; printf '#!/bin/sh\\n/bin/dd \"$@\"; sleep 0.7\\n' >~/bin/dd; "
                  "chmod +x ~/bin/dd; export PATH=~/bin:$PATH; exec sh"});
    repo.commit("first", "a.txt", "one\n");
    showOn(host);
    type("mine ", 0);
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "mine one\n"; }));
    host.cutConnections();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    type("next ", 0);
    EXPECT_TRUE(test::waitFor([&] {
        SSHConnection::connection(host.target()).clearFailure();
        viewer->refresh("two");                    // as the list does from time to time
        // The file holds "mine one", which this side never heard confirmed. It must be known as
        // the own text and not taken for the version of another program.
        return repo.read("a.txt") == "next mine one\n";
    }));
    EXPECT_EQ(text(), "next mine one");
    EXPECT_FALSE(toasts.join(' ').contains("another program"));

    // What is taken back before the host is asked again goes from there too.
    type("wrong ", 0);
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "wrong next mine one\n"; }));
    host.cutConnections();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    canvas->undo();
    EXPECT_EQ(text(), "next mine one");
    SSHConnection::connection(host.target()).clearFailure();
    // The host still has "wrong ", written without an answer. The text now equals the last one
    // known to be saved, and all the same it has to be sent.
    EXPECT_TRUE(save());
    viewer->close();
    EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "next mine one\n"; }));
}

// The list is read every few seconds, and after each save. A text that its host refuses is not sent again and again for that.
TEST_F(Saving, LeavesAHostThatRefusesATextAlone) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const test::Host host;
    const test::SmallDisk disk(1 << 20);
    disk.write("a.txt", "one\n");
    DiffRequest request = file(disk, "a.txt");
    request.root = host.location(disk.path());
    show(request);
    disk.fill();
    // Each write is followed by a refresh, as with the real list. Should a refusal lead to another
    // try at every refresh, the toasts would pile up.
    viewer->typed->onFileWritten = [this](const Location&) { viewer->refresh({}); };
    type(QString("mine ").repeated(2000), 0);
    // Asks outright and waits for the refusal, so that its toast is there when they are counted.
    const auto save = [&] {
        viewer->typed->save();
        EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    };
    save();
    for (int times = 0; times < 3; times++) {
        viewer->refresh({});
        settle();
    }
    EXPECT_EQ(disk.read("a.txt"), "one\n");
    EXPECT_EQ(toasts.size(), 1) << toasts.join('\n').toStdString();
    // What the shell of the host has to say about it is not passed on to the user as it is.
    EXPECT_FALSE(toasts.join(' ').contains("/bin/sh")) << lastToast();
    EXPECT_TRUE(*viewer->typed->isDirty);
    save();                                        // whoever asks again hears it again
    EXPECT_EQ(toasts.size(), 2);
}

TEST_F(Saving, TellsOnceThatAHostIsAwayAndSavesWhenItIsBack) {
    const test::Host host;
    repo.commit("first", "a.txt", "one\n");
    showOn(host);
    host.refuseLogins();
    host.cutConnections();
    // Each word goes in at the very start, so the last stands first in "own my mine one". Three
    // failed saves make one toast.
    for (const char* word : {"mine ", "my ", "own "}) {
        type(word, 0);
        clock.advance(1s);                         // as after a pause
        settle();
        viewer->refresh("two");
        settle();
    }
    EXPECT_EQ(toasts.size(), 1) << toasts.join('\n').toStdString();
    host.acceptLogins();
    EXPECT_TRUE(test::waitFor([&] {
        SSHConnection::connection(host.target()).clearFailure();
        viewer->refresh("two");                    // as the list does from time to time
        return repo.read("a.txt") == "own my mine one\n";
    }));
}

TEST_F(Saving, ReachesFilesOnHosts) {
    const test::Host host;
    repo.commit("first", "a.txt", "one\n");
    DiffRequest request = change("a.txt");
    request.root = host.location(repo.path());
    show(request);
    type("mine ", 0);
    EXPECT_EQ(viewer->typed->save(), TextState::onItsWay);
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    EXPECT_EQ(repo.read("a.txt"), "mine one\n");

    // Somebody else was faster; both quick writes after that are refused.
    repo.write("a.txt", "theirs\n");
    type("my ", 0);
    save();
    type("own ", 0);
    // Sent before the first refusal is known. It must not count on the first write having worked,
    // or it would go over "theirs".
    save();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    EXPECT_EQ(text(), "theirs");
    EXPECT_EQ(repo.read("a.txt"), "theirs\n");
    // Both words return with one undo, although they were in two writes that were refused
    // separately.
    canvas->undo();
    EXPECT_EQ(text(), "own my mine one");

    // The refusal has come but is not heard yet when the next text is made ready, which must not go over their version.
    EXPECT_TRUE(save());
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    repo.write("a.txt", "theirs once more\n");
    type("your ", 0);
    save();
    QCoreApplication::processEvents();             // from now on somebody waits for the answer
    // Real time for the refusal to arrive, while no events run that would deliver it. The next
    // word is typed in just this gap.
    std::this_thread::sleep_for(300ms);
    type("and ", 0);
    clock.advance(1s);
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay() && backgroundCalls() == 0; }));
    EXPECT_EQ(repo.read("a.txt"), "theirs once more\n");
    canvas->undo();
    EXPECT_EQ(text(), "and your own my mine one");

    // The answer comes when another file is shown.
    repo.write("a.txt", "theirs again\n");
    save();
    // Closes before the answer is heard. The refused text then has no editor on the screen to
    // return to, so it must be kept until the file is opened again.
    viewer->close();
    EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay(); }));
    ASSERT_EQ(viewer->typed->missing().size(), 1);
    show(request);
    EXPECT_EQ(text(), "and your own my mine one");
}

}  // namespace
}  // namespace qorv
