/*
 * Checks what askToLeave asks before it lets go, and what follows each answer. The tests put
 * something in the way, call leave() and read the question from the dialog of the first store,
 * though two stores take part. `left` becomes true only through the callback, so it shows whether
 * leaving went through. Where waiting matters, a fake clock moves on in turns of 50 ms with events
 * handled in between.
 */
#include "app/Leaving.h"
#include "model/Project.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/until.h"
#include "store/store_fixture.h"
#include "store/terminals_fixture.h"

using namespace qorv;
using namespace qorv::test;

namespace {

struct LeavingTest : StoreTest {
    std::shared_ptr<AppStore> other = AppStore::make();
    bool left = false;

    void leave(Leaving how) {
        left = false;
        spawn([this, how] { return askToLeave(how, {store, other}, [this] { left = true; }); });
    }
    // Empty without a dialog. A row "sleep" with the detail "lib" becomes "sleep in lib".
    QStringList asked() const {                    // title and rows
        if (!store->dialog.peek()) return {};
        QStringList texts{store->dialog.peek()->title};
        for (const auto& item : store->dialog.peek()->items)
            texts.append(item.detail.isEmpty() ? item.title : item.title + " in " + item.detail);
        return texts;
    }
    // Events come first in each turn, so that what the last step made due can run: 290 turns are
    // 14.5 s.
    static void passTurns(int count, FakeClock& clock) {
        for (int i = 0; i < count; i++) {
            QCoreApplication::processEvents();
            clock.advance(std::chrono::milliseconds(50));
        }
    }
    bool waitForQuestion() const {
        return waitFor([&] { return store->dialog.peek().has_value(); });
    }
};

}  // namespace

TEST_F(LeavingTest, AsksNothingWithoutNeed) {
    leave(Leaving::quitting);
    EXPECT_TRUE(waitFor([&] { return left; }));
}

// All others come back at the next start.
TEST_F(LeavingTest, AsksFirstAboutTextsThatNoDiskTakes) {
    // A plain file where the folder should be lets saving fail, whatever the user's rights are.
    const QString place = join(dataFolder(), "Unsaved");
    files::removeItem(place);
    files::writeAtomic(place, "in the way");
    // Keeps what keepUnsaved returns until the end of the test, over both attempts to leave.
    QList<std::shared_ptr<void>> unsaved;
    for (const QString folder : {"/nowhere/a", "/nowhere/b"})
        unsaved.append(keepUnsaved(*store, Location::folder(folder), "notes.txt"));
    for (const auto& window : {store, other}) {
        const auto project = std::make_shared<Project>(Location::folder("/usr/lib"));
        window->projects.modify([&](auto& all) { all.append(project); });
        openBusyShell(*window, *project);
    }
    leave(Leaving::quitting);
    ASSERT_TRUE(waitForQuestion());
    EXPECT_EQ(asked(), (QStringList{"Quit Qorvel? Your latest changes could not be saved.", "notes.txt", "notes.txt"}));
    store->answerDialog(false);
    EXPECT_FALSE(left);

    // With the place free again the texts can be saved, so the next question is about the
    // terminals, one in each window.
    files::removeItem(place);
    leave(Leaving::restarting);
    ASSERT_TRUE(waitForQuestion());
    EXPECT_EQ(asked(), (QStringList{"Restart Qorvel? 2 terminals are still running programs.", "sleep in lib", "sleep in lib"}));
    store->answerDialog(true);
    EXPECT_TRUE(left);
    // Both texts are there, although both are called notes.txt.
    EXPECT_EQ(files::list(place)->size(), 2u);
}

// The hooks of a commit may take for ever.
TEST_F(LeavingTest, WaitsForWritesOnlySoLong) {
    FakeClock clock;
    const auto committing = add("/nowhere/app").work->beginCommit();
    leave(Leaving::closing);
    // No question after 14.5 s, but one after 15.5 s: the limit lies between.
    passTurns(290, clock);
    EXPECT_EQ(asked(), QStringList());
    passTurns(20, clock);
    EXPECT_EQ(asked(), (QStringList{"Close this window? A commit is still being made.", "app"}));
    store->answerDialog(true);
    const auto work = store->projects.peek().first()->work;
    // After 4.5 s the commit is asked to stop but not yet ended; 6.5 s later, at 11 s, it is ended
    // and the window may go.
    passTurns(90, clock);
    EXPECT_TRUE(*work->commitStop());
    EXPECT_FALSE(*work->commitEnd());              // the hooks may tidy up first
    passTurns(130, clock);                                // and they may not listen
    EXPECT_TRUE(*work->commitEnd());
    EXPECT_TRUE(left);
}

// Who pushes and goes home wants to have pushed. What is only fetched is there tomorrow as well.
TEST_F(LeavingTest, AsksAboutPushes) {
    FakeClock clock;
    const auto never = []() -> Task<> { co_await until([] { return false; }); };
    const auto work = add("/nowhere/app").work;
    // This work never finishes by itself, and leaving still goes through without a question.
    work->run("Fetching…", true, store, never);
    leave(Leaving::quitting);
    EXPECT_TRUE(waitFor([&] { return left; }));

    // The same running work now counts as sending, which is enough to be asked about.
    const auto insists = work->beginSending();
    leave(Leaving::quitting);
    passTurns(310, clock);
    EXPECT_FALSE(left);
    EXPECT_EQ(asked(), (QStringList{"Quit Qorvel? Git is still sending to a server.", "app in Fetching…"}));
    store->answerDialog(true);
    passTurns(5, clock);
    EXPECT_TRUE(left);
    EXPECT_FALSE(work->activity.peek());
}
