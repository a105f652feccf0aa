// What is typed gets into its file, or is kept until it can.

#include "model/TextFile.h"
#include "model/saving.h"
#include "model/BlameColumn.h"
#include "model/RepositoryWork.h"
#include "platform/files/files.h"
#include "remote/SSHConnection.h"
#include "support/disks.h"

#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// Drives a viewer over real files: a test puts a file on disk, shows it, types into it, and then
// compares the bytes on disk, the dirty flag and the toasts with what it expects. Saving starts by
// itself when the fixture's clock moves on, or at once through save(), and is done by workers, so
// results are looked at after settle() or inside waitFor(). A text that cannot be written goes to
// missing(), and several tests follow it from there until it is shown again or has reached its
// file.
TEST_F(Saving, KeepsTheFileItselfAndItsFormat) {
    // The first three bytes are a UTF-8 byte order mark, and the lines end in CRLF. Neither is
    // typed by anybody, so both can only be in the result if saving puts them back.
    repo.commit("first", "a.txt", "\xEF\xBB\xBFone\r\ntwo\r\n");
    // A hard link is a second name of the same file. Reading the result through it shows that the
    // file was written in place: a new one renamed over a.txt would leave the old text under the
    // other name.
    ASSERT_EQ(link(repo.path("a.txt").toUtf8(), repo.path("other").toUtf8()), 0);
    chmod(repo.path("a.txt").toUtf8(), 0751);
    show(change("a.txt"));
    type("é", 1);
    EXPECT_TRUE(viewer->typed->isDirty);
    // The pause after the last key is one second: 999 ms bring no write, the one millisecond after
    // them does.
    pass(999ms);
    EXPECT_EQ(writes, 0);
    pass(1ms);
    EXPECT_EQ(repo.read("other"), "\xEF\xBB\xBFone\r\n\xC3\xA9two\r\n");
    EXPECT_EQ(files::info(repo.path("a.txt"))->mode & 0777, 0751u);
    EXPECT_FALSE(viewer->typed->isDirty);

    const auto shown = viewer->document.peek();
    viewer->refresh({});                           // the program's own write is no reason to load the file again
    settle();
    EXPECT_EQ(viewer->document.peek(), shown);

    type("x", 0);
    canvas->undo();
    pass(2s);
    EXPECT_EQ(writes, 1);                          // nothing to write
    EXPECT_FALSE(viewer->typed->isDirty);
}

TEST_F(Saving, DoesNotWaitForAPauseForEver) {
    repo.commit("first", "a.txt", "\n");
    show(change("a.txt"));
    // Fifty keys, half a second apart, make 25 seconds without the full second of quiet that
    // starts a save. Still two writes have to happen on the way, and the file must end with at
    // least 29 letters, as its size of 30 counts the line end too.
    for (int key = 0; key < 50; ++key) {
        type("x", 0);
        pass(500ms);
    }
    EXPECT_EQ(writes, 2);
    EXPECT_GE(repo.read("a.txt").size(), 30);
}

// Blame asks for it, and is switched off again while another program has its hands in the file.
TEST_F(Saving, GoesOnWhenNobodyWaitsForItAnyMore) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    viewer->focus();
    type("my ", 0);
    // An empty file may be one that another program has just begun to write, so the save that
    // blame asks for has to wait here.
    repo.write("a.txt", "");
    viewer->blame->toggle();
    // The condition never holds, so this lets 100 ms of real time go by, in which the save can
    // meet the empty file.
    test::waitFor([] { return false; }, 100ms);
    viewer->blame->toggle();
    repo.write("a.txt", "one\n");
    EXPECT_TRUE(comesToBeSaved());
    EXPECT_EQ(repo.read("a.txt"), "my one\n");
}

TEST_F(Saving, SurvivesAFullDisk) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const test::SmallDisk disk(1 << 20);
    // 11 bytes 5000 times are 55,000 bytes, and 60,000 more are typed below, for which the filled
    // disk has no room.
    const QByteArray old = QByteArray("0123456789\n").repeated(5000);
    disk.write("a.txt", old);
    disk.fill();
    show(file(disk, "a.txt"));
    const QString typed = QString("typed\n").repeated(10'000);
    type(typed, 0);
    EXPECT_FALSE(save());
    // Had the file been emptied before the new text was known to fit, the old bytes would be gone
    // now.
    EXPECT_EQ(disk.read("a.txt"), old);
    EXPECT_TRUE(viewer->typed->isDirty);
    EXPECT_THAT(lastToast(), HasSubstr("a.txt"));

    toasts.clear();
    pass(6s);
    EXPECT_TRUE(toasts.isEmpty());
    // Nobody calls save() after this: the text has to find the room by itself while the clock goes
    // on.
    disk.remove("filler");
    EXPECT_TRUE(comesToBeSaved());
    EXPECT_EQ(disk.read("a.txt"), typed.toUtf8() + old);
}

TEST_F(Saving, KeepsTextsThatCannotBeSaved) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "b\n");
    show(change("a.txt"));
    type("mine ", 0);
    repo.remove("a.txt");
    show(change("b.txt"));
    EXPECT_EQ(lastToast(), "Changes to a.txt could not be saved · they are kept and come back when you open it again");
    EXPECT_EQ(viewer->typed->missing().size(), 1);

    repo.write("a.txt", "one\n");
    show(change("a.txt"));
    EXPECT_EQ(text(), "mine one");
    EXPECT_EQ(lastToast(), "Your unsaved changes are back · saving again");
    pass(1s);
    EXPECT_EQ(repo.read("a.txt"), "mine one\n");
    EXPECT_TRUE(viewer->typed->missing().isEmpty());
}

TEST_F(Saving, ShowsAKeptTextWithItsOwnLines) {
    const QByteArray lines = QByteArray("line\n").repeated(200);
    repo.commit("first", "a.txt", lines);
    repo.commit("second", "b.txt", "b\n");
    repo.commit("third", "c.txt", lines);
    // Once as a comparison, which has hunks, and once as a file alone, which has none. A kept text
    // must come back with the right ones in both.
    for (const DiffRequest& shown : {change("a.txt"), change("c.txt", DiffRequest::File())}) {
        const bool isAlone = shown.path == "c.txt";
        repo.write(shown.path, "new\n" + lines + "new\n");
        show(shown);
        // The file has "new" in row 0, the 200 lines in rows 1 to 200 and "new" in row 201.
        // Replacing everything before the start of row 200 leaves that row and the last one, which
        // gives "mine line" and "new".
        viewer->editor->change(0, [&] { return viewer->editor->replaceBatch({{{0, 0}, {200, 0}, "mine "}}, {}, {}); });
        repo.remove(shown.path);
        show(change("b.txt"));
        repo.write(shown.path, "new\n" + lines + "new\n");
        show(shown);
        EXPECT_EQ(text(), "mine line\nnew");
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
        // Comes back only when the save under way has ended. The file is read while the work is
        // held, so a save that came later would show as the bare "one".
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
    // The file was moved behind the viewer's back, and only this call tells the text its new name.
    // The vain try before it must leave no toast.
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
    EXPECT_TRUE(test::waitFor([&] { return hasEntered; }));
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
        // The first round leaves its joined text in the file, so the second has to start again
        // from the old one.
        repo.write("a.txt", "one\ntwo\nthree\n");
        show(request("a.txt"));
        if (isOnHost) {
            // Logins are refused before the connections are cut, or a new connection could be made
            // in between.
            host.refuseLogins();
            host.cutConnections();
        } else {
            repo.remove("a.txt");
        }
        type("mine ", 0);
        show(request("b.txt"));
        ASSERT_TRUE(test::waitFor([&] { return viewer->typed->missing().size() == 1; }));
        const qsizetype told = toasts.size();
        viewer->typed->saveLeft();
        EXPECT_TRUE(test::waitFor([&] { return !viewer->typed->isOnItsWay() && viewer->typed->missing().size() == 1; }));
        EXPECT_EQ(toasts.size(), told) << "the user knows it already";

        // The typed words are in the first line and this change is in the third, so both fit into
        // one text.
        repo.write("a.txt", "one\ntwo\nTHREE\n");
        if (isOnHost) {
            host.acceptLogins();
            SSHConnection::connection(host.target()).clearFailure();
        }
        viewer->typed->saveLeft();
        EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == "mine one\ntwo\nTHREE\n"; }))
            << repo.read("a.txt").toStdString();
        EXPECT_TRUE(test::waitFor([&] { return viewer->typed->missing().isEmpty(); }));
    }
}

TEST_F(Saving, KeepsTheTextWhenTheFileCanNoLongerBeEdited) {
    repo.commit("first", "a.txt", "one\n");
    show(file(repo, "a.txt"));
    type("mine ", 0);
    repo.write("a.txt", QByteArray(5 << 20, 'x'));
    viewer->refresh({});
    settle();
    EXPECT_EQ(viewer->editor, nullptr);
    EXPECT_THAT(lastToast(), HasSubstr("still kept"));
    viewer->close();

    // Both sides have now changed the only line, so the two cannot be joined.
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
    // Holds the same text as a.txt, so that a comparison of texts could not keep the save from
    // writing through the link below.
    repo.write("victim", "one\n");
    show(change("a.txt"));
    type("mine ", 0);
    repo.remove("a.txt");
    // Opening a pipe that nobody writes to blocks the reader, so a save that simply opened it
    // would hang.
    ASSERT_EQ(mkfifo(repo.path("a.txt").toUtf8(), 0600), 0);
    EXPECT_FALSE(save());             // comes back at once
    repo.remove("a.txt");
    ASSERT_EQ(symlink("victim", repo.path("a.txt").toUtf8()), 0);
    EXPECT_FALSE(save());
    EXPECT_EQ(repo.read("victim"), "one\n");
    EXPECT_EQ(text(), "mine one");
}

TEST_F(Saving, GoesWithTheWindowAndComesBackWithTheNext) {
    repo.commit("first", "a.txt", "one\n");
    show(change("a.txt"));
    type("typed ", 0);
    // The clock is not moved here: leaving the program has to save without the usual pause.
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
    window.reset();
    attachCanvas();
    viewer->focus();
    EXPECT_TRUE(viewer->isKeyboardInViewer());
    EXPECT_EQ(canvas->editor, viewer->editor);
    EXPECT_TRUE(save());
    EXPECT_EQ(repo.read("a.txt"), "more and typed one\n");
}

// Two windows would else go on in one text, and only one of them would show it.
TEST_F(Saving, LeavesATextToTheWindowThatHasTakenItUp) {
    repo.commit("first", "a.txt", "one\n");
    repo.commit("second", "b.txt", "b\n");
    show(change("a.txt"));
    type("mine ", 0);
    // While the gate is held, the save that begins when the first window leaves the file cannot
    // get through.
    auto busy = TextFile::of(repo.location(), "a.txt")->gate.tryEnter();
    show(change("b.txt"));
    // The first viewer and its window are put aside, not destroyed, because startViewer() fills
    // the same members with the second pair.
    const auto first = std::exchange(viewer, nullptr);
    const auto itsWindow = std::move(window);
    startViewer();
    show(change("a.txt"));
    EXPECT_EQ(text(), "mine one");

    repo.remove("a.txt");                          // the first window hears only now that it cannot be saved
    busy.reset();
    settle();
    repo.write("a.txt", "one\n");
    first->display(change("a.txt"));
    settle();
    ASSERT_TRUE(test::waitFor([&] { return !first->isLoading && first->editor; }));
    viewer->close();
    const TextPosition start{0, 0};
    // Types straight into the first viewer's editor, since the canvas of the fixture now belongs
    // to the second window.
    first->editor->change(0, [&] {
        return QList{first->editor->edit({start, start, "more "}, EditorSession::Kind::typing, {start, start})};
    });
    EXPECT_EQ(first->document->right->lines, first->editor->lines()) << "he does not see what he types";
}

}  // namespace
}  // namespace qorv
