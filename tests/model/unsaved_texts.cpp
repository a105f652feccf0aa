// What is typed and not in its file yet also stands in a private file, and comes back after the program was killed.

#include "model/RepositoryWork.h"
#include "model/viewer.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "support/sshd.h"

#include <thread>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// Shows how typed text outlives a kill. A test holds the repository still so that a save has to
// wait, types, and lets the fake clock run until a private copy stands in the folder. It then
// stages the kill, changes the file behind the program's back, starts again and looks at what
// comes back. The hold in git, the process-wide UnsavedTexts and the folder are shared by these
// steps, so their order counts: hold, type, pass, kill, change, start. A hold let go too early
// would save the text and leave nothing to bring back.
struct UnsavedTextsTest : ViewerTest {
    const QString place = join(dataFolder(), "Unsaved");
    std::shared_ptr<void> git;                     // works in the repository, so that nothing is saved

    // The folder lies outside the test's repository, so a copy left by an earlier test would be
    // counted here. Four lines in a.txt leave room for a change that touches the typed line and
    // for one that does not.
    UnsavedTextsTest() {
        files::removeItem(place);
        repo.commit("first", "a.txt", "one\ntwo\nthree\nfour\n");
        repo.commit("second", "b.txt", "b\n");
    }
    // A folder that cannot be listed counts as empty, so a test may ask before the first copy has
    // been written.
    QStringList copies() const {
        QStringList paths;
        for (const auto& entry : files::list(place).value_or(std::vector<files::Entry>())) paths.append(join(place, entry.name));
        return paths;
    }
    void keepStill(const Location& root) { git = RepositoryWork::of(root)->keepStill(); }
    // As it would be without a word of farewell.
    void kill() {
        // The order is the point. The viewer is closed and its work has ended before the texts in
        // memory are dropped, and the hold goes last, when a new viewer has taken over. Let go
        // earlier, it would let the old viewer save the text, as the end of the first test shows.
        viewer->close();
        settle();
        UnsavedTexts::all() = {};
        startViewer();
        git.reset();
        // From here on told() has just what the next start says.
        toasts.clear();
    }
    void start() {
        bool isUp = false;
        // The coroutine refers to isUp on this stack, so start() must not return before it is
        // done. Earlier texts are taken up first, because saveLeft() can save no text that is not
        // there yet.
        spawn([&]() -> Task<> {
            co_await UnsavedTexts::all().takeUpEarlierOnes();
            viewer->typed->saveLeft();
            isUp = true;
        });
        test::waitFor([&] { return isUp; });
        settle();
    }
    QString told() const { return toasts.join('\n'); }
};

TEST_F(UnsavedTextsTest, StandInPrivateFilesUntilTheirOwnHaveThem) {
    show(change("a.txt"));
    keepStill(repo.location());
    type("typed ", 0);
    pass(1s);
    // The copy is put off: none after one second, one after two. The tests that need a copy
    // therefore let two seconds pass.
    EXPECT_TRUE(copies().isEmpty());
    pass(1s);
    ASSERT_EQ(copies().size(), 1);
    // The line break in front of the words demands that the text begins on a line of its own,
    // below something else in the copy.
    EXPECT_THAT(files::read(copies().first(), 1 << 20).bytes.toStdString(), HasSubstr("\ntyped one\ntwo\n"));
    EXPECT_EQ(files::info(copies().first())->mode & 0777, 0600u);
    EXPECT_EQ(files::info(place)->mode & 0777, 0700u);

    show(change("b.txt"));                         // it goes along with the text
    show(change("a.txt"));
    type("and ", 0);
    pass(2s);
    // Still one: the later text has replaced the earlier one and not been put beside it.
    ASSERT_EQ(copies().size(), 1);
    EXPECT_THAT(files::read(copies().first(), 1 << 20).bytes.toStdString(), HasSubstr("\nand typed one\n"));
    EXPECT_TRUE(viewer->typed->missing().first().isSafe);

    // Letting go of the repository is enough for the save; no clock time has to pass. The copy
    // goes once the file has the text.
    git.reset();
    settle();
    EXPECT_EQ(repo.read("a.txt"), "and typed one\ntwo\nthree\nfour\n");
    EXPECT_TRUE(copies().isEmpty());
}

TEST_F(UnsavedTextsTest, AreNotKeptWhenSomebodyHasGoneToAnotherFileAtOnce) {
    show(change("a.txt"));
    type("typed ", 0);
    show(change("b.txt"));
    EXPECT_EQ(repo.read("a.txt"), "typed one\ntwo\nthree\nfour\n");
    // Nothing holds Git here, so the file had the text when b.txt was shown. Three seconds are
    // more than a copy needs to appear.
    pass(3s);
    EXPECT_TRUE(copies().isEmpty());
}

TEST_F(UnsavedTextsTest, AreWrittenOnWhenTheirFileIsOpenedAnewMeanwhile) {
    show(change("a.txt"));
    keepStill(repo.location());
    type("typed ", 0);
    // The clock is moved without pass(), which would settle and so wait until the worker is done.
    clock.advance(2s);
    ASSERT_TRUE(test::waitFor([] { return backgroundCalls() > 0; }));          // a worker writes
    const auto opened = EditorSession::open(viewer->document, repo.location(), "a.txt", false);
    UnsavedTexts::all().goOn(viewer->editor, opened);
    settle();
    // What the worker has finished belongs to the session before. The new one counts as safe after
    // a write of its own, two seconds later.
    EXPECT_FALSE(UnsavedTexts::all().isSafe(opened));
    pass(2s);
    EXPECT_TRUE(UnsavedTexts::all().isSafe(opened));
}

TEST_F(UnsavedTextsTest, ComeBackWhateverHasBecomeOfTheirFiles) {
    const test::Host host;
    struct Case {
        const char *name, *meanwhile, *saved, *told;
    };
    // The cases keep bare pointers into these bytes, so they must live at least as long as the
    // cases.
    const QByteArray typed = "one\nmy two\nthree\nfour\n";
    // With FOUR on the disk and "my two" typed, both lines can be kept. With TWO on the disk both
    // sides changed one line, so the file stays as it is and the typed words wait until it is
    // opened.
    const Case cases[] = {
        {"nothing", "one\ntwo\nthree\nfour\n", typed, "had not been saved · it is now"},
        {"another line changed", "one\ntwo\nthree\nFOUR\n", "one\nmy two\nthree\nFOUR\n", "had not been saved · it is now"},
        {"the same line changed", "one\nTWO\nthree\nfour\n", "one\nTWO\nthree\nfour\n", "come back when you open it"},
        {"it had been saved", typed, typed, ""},
    };
    for (const bool isOnHost : {false, true}) {
        for (const auto& [name, meanwhile, saved, expected] : cases) {
            SCOPED_TRACE(isOnHost ? "on a host" : "here");
            SCOPED_TRACE(name);
            repo.write("a.txt", "one\ntwo\nthree\nfour\n");
            DiffRequest request = file(repo, "a.txt");
            if (isOnHost) request.root = host.location(repo.path());
            show(request);
            keepStill(request.root);
            type("my ", 1);
            pass(2s);
            kill();
            repo.write("a.txt", meanwhile);
            start();
            // A host can have written the file before its answer is here, so the right bytes alone
            // do not end the wait.
            EXPECT_TRUE(test::waitFor([&] { return repo.read("a.txt") == saved && !viewer->typed->isOnItsWay(); }));
            EXPECT_THAT(told().toStdString(), HasSubstr(expected));
            settle();

            show(request);                         // and one undo takes it away
            // One side is made a QByteArray so that contents are compared, not two addresses.
            // Equal means that the start had nothing to write into the file.
            if (saved == QByteArray(meanwhile)) {
                EXPECT_TRUE(told().isEmpty() || text().contains("my two"));
            } else {
                EXPECT_THAT(text().toStdString(), HasSubstr("my two"));
                canvas->undo();
                EXPECT_EQ(text() + '\n', QString::fromUtf8(meanwhile));
            }
            viewer->typed->save();
            test::waitFor([&] { return !viewer->typed->isOnItsWay(); });
            viewer->close();
            settle();
            // After a change to the same line the typed words may still be waiting behind an undo,
            // so their copy may stay. It is removed below, before the next round.
            EXPECT_TRUE(copies().isEmpty() || QByteArray(name).startsWith("the same"));
            UnsavedTexts::all() = {};
            files::removeItem(place);
        }
    }
}

// Killed after the file had got them, and before the copy was gone.
TEST_F(UnsavedTextsTest, AreNoConflictWhenTheirFileIsNewer) {
    show(change("a.txt"));
    keepStill(repo.location());
    type("typed ", 0);
    pass(2s);
    // Read while the hold still lasts, since the save that follows removes it.
    const QByteArray older = files::read(copies().first(), 1 << 20).bytes;
    type("and ", 0);
    git.reset();                                   // saves it
    settle();
    ASSERT_EQ(repo.read("a.txt"), "and typed one\ntwo\nthree\nfour\n");
    // The older copy ends with a note of the digest of the text that was about to be saved. The
    // file has just that digest, so the next start can tell that it is newer than the copy, and
    // says nothing.
    const QByteArray announced = "saving " + sha256Digest(repo.read("a.txt")).toHex() + '\n';
    files::writeAtomic(join(place, "a.txt-x"), older + announced, 0600);
    kill();
    start();
    EXPECT_EQ(told(), "");
    EXPECT_TRUE(copies().isEmpty());
}

TEST_F(UnsavedTextsTest, GoToTheTrashWithTheirFile) {
    show(change("a.txt"));
    keepStill(repo.location());
    type("typed ", 0);
    pass(2s);
    kill();
    repo.remove("a.txt");
    start();
    EXPECT_TRUE(test::waitFor([&] { return told().contains("a.txt is gone"); })) << told().toStdString();
    const QByteArray inTrash = files::read(join(parentPath(dataFolder()), "Trash/files/a.txt"), 1 << 20).bytes;
    EXPECT_EQ(inTrash, "typed one\ntwo\nthree\nfour\n");
    settle();
    EXPECT_TRUE(copies().isEmpty());
}

// "Ctrl+Z brings yours back" is also true after the next start.
TEST_F(UnsavedTextsTest, ComeBackBehindWhatTheyHaveGivenWayTo) {
    show(change("a.txt"));
    type("my ", 1);
    // The typed words and the other program changed the same line, so on refresh the disk wins and
    // "my two" is left to an undo.
    repo.write("a.txt", "one\nTWO\nthree\nfour\n");
    viewer->refresh({});
    settle();
    EXPECT_THAT(told().toStdString(), HasSubstr("brings yours back"));
    type("more ", 3);
    pass(2s);
    viewer->close();
    settle();
    // The file has got "more ", yet the words behind the undo are in no file, so a copy has to
    // remain.
    EXPECT_EQ(copies().size(), 1);
    kill();
    repo.write("a.txt", "one\nTWO\nthree\nmore four\nfive\n");
    start();
    EXPECT_EQ(told(), "");
    show(change("a.txt"));
    EXPECT_EQ(text(), "one\nTWO\nthree\nmore four\nfive");
    EXPECT_THAT(told().toStdString(), HasSubstr("brings yours back"));
    canvas->undo();
    // The undo changes the second line alone: "more four" and "five", which the file has got
    // meanwhile, stay.
    EXPECT_EQ(text(), "one\nmy two\nthree\nmore four\nfive");
    viewer->typed->save();
    settle();
    EXPECT_TRUE(copies().isEmpty());
}

// Another program changes the same line, and somebody quits in this moment, or the session ends.
TEST_F(UnsavedTextsTest, AreSafeBeforeTheProgramEndsAlsoWhereTheyHaveJustGivenWay) {
    for (const bool mayWait : {true, false}) {
        SCOPED_TRACE(mayWait);
        repo.write("a.txt", "one\ntwo\n");
        show(change("a.txt"));
        type("my ", 1);
        repo.write("a.txt", "one\nTWO\n");
        viewer->typed->saveUnasked();
        // The blocking call returns when it is done, so that round has nothing left to wait for.
        // The other one is told by its coroutine.
        bool isSecure = !mayWait;
        if (mayWait) spawn([&]() -> Task<> { co_await UnsavedTexts::all().secure(), isSecure = true; });
        else UnsavedTexts::all().secureAndWait();
        EXPECT_TRUE(test::waitFor([&] {
            std::this_thread::sleep_for(5ms);      // the writing worker has real time only
            clock.advance(5ms);
            return isSecure;
        }));
        ASSERT_EQ(copies().size(), 1);
        EXPECT_THAT(files::read(copies().first(), 1 << 20).bytes.toStdString(), HasSubstr("\nmy two\n"));
        kill();
        files::removeItem(place);
    }
}

}  // namespace
}  // namespace qorv
