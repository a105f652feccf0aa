/*
 * Drives the whole application delegate with real windows: which window a request opens or brings
 * forward, what closing does, and where keys go. The fixture starts no window itself; each test
 * calls launch() first, which makes the main window, and waits for folder windows, as those come
 * later. Keys are sent through the robot or the window system, and results are read from each
 * window's own store.
 */
#include "app/AppDelegate.h"
#include "app/AppWindow.h"
#include "model/Project.h"
#include "platform/tasks/timers.h"
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/focus.h"
#include "settings/ToolSettings.h"
#include "store/AppCommand.h"
#include "store/AppStore.h"
#include "store/Undo.h"
#include "support/application.h"
#include "support/repository.h"

#include <QApplication>

#include <gtest/gtest.h>

#include <QtGui/qpa/qwindowsysteminterface.h>

using namespace qorv;
using namespace qorv::test;
using namespace std::chrono_literals;

namespace {

struct AppWindows : testing::Test {
    FakesScope outside;
    QApplication& qt = application();
    const Repository repository;
    std::shared_ptr<AppDelegate> app = std::make_shared<AppDelegate>();

    AppWindows() { fakes().animation = false; }

    // Index 0 is the main window, folder windows follow in the order they were opened. A wrong
    // index throws, so wait for the count first.
    Window& window(size_t index) const { return app->windows().at(index)->window; }
    bool waitForWindows(size_t count) const {
        return waitFor([&] { return app->windows().size() == count; });
    }
};

}  // namespace

TEST_F(AppWindows, EachFolderHasOne) {
    repository.write("sub/file.txt", "");
    app->launch({.arguments = {"sub"}, .folder = repository.path()});
    EXPECT_FALSE(window(0).isVisible());           // only the folder was asked for
    ASSERT_TRUE(waitForWindows(2));
    // "sub" was asked for, but the window stands for the repository around it.
    EXPECT_EQ(window(1).windowTitle(), repository.location().name());

    app->open({.arguments = {}, .folder = "/"});
    EXPECT_TRUE(window(0).isVisible());
    EXPECT_TRUE(waitFor([&] { return keyWindow() == &window(0); }));
    // The repository's root leads to the window that "sub" has opened; the count stays at 2.
    app->open({.arguments = {"."}, .folder = repository.path()});
    ASSERT_TRUE(waitFor([&] { return keyWindow() == &window(1); }));
    EXPECT_EQ(app->windows().size(), 2);
}

TEST_F(AppWindows, TellAboutFoldersWithoutRepositories) {
    const Folder empty;
    app->launch({.arguments = {empty.path()}, .folder = "/"});
    ASSERT_TRUE(waitFor([&] { return app->mainStore().toast.peek().has_value(); }));
    EXPECT_TRUE(window(0).isVisible());
    EXPECT_EQ(app->windows().size(), 1);
}

TEST_F(AppWindows, AreNeverAllHidden) {
    // An address that means nothing opens no folder, so the main window has to show itself.
    app->launch({.arguments = {"qorvel://nothing"}, .folder = "/"});
    EXPECT_TRUE(window(0).isVisible());
}

// The main one is only hidden and goes on; one of a folder ends, after it was asked about.
TEST_F(AppWindows, Close) {
    app->launch({.arguments = {}, .folder = "/"});
    app->openFolderWindow(repository.path());
    ASSERT_TRUE(waitForWindows(2));
    window(0).close();
    EXPECT_FALSE(window(0).isVisible());
    app->showMainWindow();
    EXPECT_TRUE(window(0).isVisible());

    // Weak, so that the test does not keep alive the store whose end it waits for.
    const std::weak_ptr<AppStore> ended = app->windows()[1]->store;
    // Holds the repository as running work would. The folder's window has to stay while this is
    // held, here checked for 200 ms, and goes after reset().
    auto undoing = RepositoryWork::tryEnter({ended.lock()->projects.peek().first()->url});
    window(1).close();
    EXPECT_FALSE(waitFor([&] { return app->windows().size() == 1; }, std::chrono::milliseconds(200)));
    undoing.reset();
    EXPECT_TRUE(waitForWindows(1));
    EXPECT_TRUE(waitFor([&] { return ended.expired(); }));
}

// As by "Close All" of a desktop: neither is the last one when it is asked about.
TEST_F(AppWindows, EndTheProgramWhenTheLastTwoCloseAtOnce) {
    const Repository other;
    app->launch({.arguments = {}, .folder = "/"});
    app->openFolderWindow(repository.path());
    app->openFolderWindow(other.path());
    ASSERT_TRUE(waitForWindows(3));
    // The windows leave the list only later, not within close(); otherwise index 2 would no longer
    // exist in the last round.
    for (const size_t each : {0, 1, 2}) window(each).close();
    // Turns a program that does not end into a failure: exec() would return 1 instead of 0 after
    // 20 s. Kept in a variable so that the timer lasts while exec() runs.
    const auto tooLate = after(std::chrono::seconds(20), [] { QApplication::exit(1); });
    EXPECT_EQ(QApplication::exec(), 0);
}

TEST_F(AppWindows, ObeyTheirOwnKeys) {
    app->launch({.arguments = {}, .folder = "/"});
    app->openFolderWindow(repository.path());
    ASSERT_TRUE(waitForWindows(2));
    auto& settings = app->mainStore().settings;
    // Gives the theme the key that opens the settings. The settings still have to win, and in the
    // window that got the key, not in the main one.
    settings.tools.shortcuts.set({{"view.theme", "⌘,"}});        // from a careless file
    robot::press(&window(1), "⌘,");
    EXPECT_EQ(app->windows()[1]->store->popup.peek(), Popup::settings);
    EXPECT_FALSE(app->mainStore().popup.peek());
    settings.tools.shortcuts.set({});
}

// A text with some steps that can be taken back.
struct TypedText : QWidget, KeyView {
    int steps = 1;
    bool canPerform(StandardEdit edit) const override { return edit == StandardEdit::Undo && steps > 0; }
    void perform(StandardEdit) override { steps--; }
};

TEST_F(AppWindows, UndoNothingElseWhileSomebodyGoesOnUndoingWhatHeHasTyped) {
    FakeClock clock;
    app->launch({.arguments = {}, .folder = "/"});
    AppStore& store = app->mainStore();
    int takenBack = 0;
    // Counts the calls and reports success, since the count is above 0 after the first.
    const auto takeBack = [&] { return ++takenBack > 0; };
    const Location place = Location::folder("/app");
    Undo::pushUndo(store, {.parts = {}, .summary = "Rolled back a.txt", .takeBack = takeBack, .repository = place});
    TypedText text;
    text.setParent(&window(0));
    text.show();
    giveFocus(&text);
    clock.advance(1s);
    // The first press uses up the only step of the text. The other four come in the same run of
    // presses, 1 s apart, and must not go on to the rollback; a toast names it instead.
    for (int i = 0; i < 5; i++) {
        robot::press(&window(0), "⌘Z");
        clock.advance(1s);
    }
    EXPECT_EQ(text.steps, 0);
    EXPECT_EQ(takenBack, 0);
    EXPECT_EQ(store.toast.peek(), "Next to undo: Rolled back a.txt (app)");
    // With the second that ended the loop this makes a pause of 6 s, after which the same key
    // means the rollback.
    clock.advance(5s);
    robot::press(&window(0), "⌘Z");
    EXPECT_EQ(takenBack, 1);
}

TEST_F(AppWindows, OpenQuickOpenOnADoubleShift) {
    app->launch({.arguments = {repository.path()}, .folder = "/"});
    ASSERT_TRUE(waitForWindows(2));
    auto& store = *app->windows()[1]->store;
    if (!buildCommand("nav.everywhere", store)->action) GTEST_SKIP() << "There is no Quick Open yet";
    const auto& popup = store.popup;
    FakeClock time;
    // Goes in below Qt's own event handling, as a real key would. The modifier is set on the press
    // and already gone on the release.
    const auto shift = [&](bool down) {
        QWindowSystemInterface::handleKeyEvent(window(1).windowHandle(), down ? QEvent::KeyPress : QEvent::KeyRelease,
                                               Qt::Key_Shift, down ? Qt::ShiftModifier : Qt::NoModifier);
        QCoreApplication::processEvents();
    };
    // Both times in milliseconds: how long Shift is down, then how long nothing happens before the
    // next step.
    const auto tap = [&](int held, int pause) {
        shift(true);
        time.advance(std::chrono::milliseconds(held));
        shift(false);
        time.advance(std::chrono::milliseconds(pause));
    };
    tap(50, 500);
    tap(50, 100);                                  // too late for the first
    EXPECT_FALSE(popup.peek());
    // The pause around it is short enough, so only the 350 ms of holding can keep this from
    // counting.
    tap(350, 10);                                  // held, as for a capital letter
    tap(50, 100);
    // A key between two taps parts them: the tap after it counts as a first one, and the next, 100
    // ms later, completes the pair.
    robot::type(&window(1), "a");
    tap(50, 100);
    EXPECT_FALSE(popup.peek());
    tap(50, 100);
    EXPECT_EQ(popup.peek(), Popup::quickOpen);
    robot::press(&window(1), "⎋");
    EXPECT_FALSE(popup.peek());
}
