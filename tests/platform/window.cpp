/*
 * Opens real windows and drives them with a robot that moves, clicks and presses keys. It covers
 * their state (visible, active, key), the places they open at and keep under their names, focus,
 * floating cards, menus and the appearance. Much of this arrives through the event loop, so a test
 * waits with waitFor for a state before it checks what depends on it. Some settings belong to the
 * whole process, such as the text size and the environment variables, and tests that change these
 * put them back.
 */
#include "platform/windows/window.h"

#include "platform/drawing/fonts.h"
#include "platform/files/prefs.h"
#include "platform/processes/environment.h"
#include "platform/processes/ownvariables.h"
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/appearance.h"
#include "platform/windows/floatingcard.h"
#include "platform/windows/focus.h"
#include "platform/windows/menu.h"
#include "support/application.h"

#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QScreen>

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace qorv {
namespace {

using test::application;
using test::waitFor;

struct Windows : testing::Test {
    FakesScope fakes;
    void SetUp() override { application(); }
    // Makes a window without showing it, which is enough to see where it would open. Its frame is
    // kept in the preferences under its name, as in frame.kept.
    static std::unique_ptr<Window> make(const QString& name = {}) {
        return std::make_unique<Window>(Window::Options{.name = name, .size = {300, 200}, .leastSize = {100, 100}});
    }
    static std::unique_ptr<Window> shown(const QString& name = {}) {
        auto window = make(name);
        window->show();
        window->activateWindow();
        // Showing and activating are requests that the window system answers later, so the tests
        // start from a window that is already in front.
        EXPECT_TRUE(waitFor([&] { return window->isActiveWindow() && window->visible.peek(); }));
        return window;
    }
};

TEST_F(Windows, TellWhetherTheyAreSeenAndInFront) {
    auto window = shown();
    QStringList told;
    const auto visible = window->visible.onWrite([&](bool) { told += u"visible"_qs; });
    const auto active = window->active.onWrite([&](bool) { told += u"active"_qs; });
    EXPECT_TRUE(window->active.peek());
    setAppActive(false);
    EXPECT_FALSE(window->active.peek());
    EXPECT_TRUE(window->visible.peek());
    // The same value again is not told: the list below has one entry for two calls.
    setAppActive(false);
    EXPECT_EQ(told, QStringList{u"active"_qs});
    // An empty value ends the pretence, and the window can become active again without being told
    // so.
    setAppActive({});
    window->showMinimized();
    EXPECT_TRUE(waitFor([&] { return !window->visible.peek(); }));
    EXPECT_TRUE(appHidden());
    // A minimised window remains the key one while no other takes over.
    EXPECT_EQ(keyWindow(), window.get());
    window->bringForward();
    EXPECT_TRUE(waitFor([&] { return window->active.peek(); }));
}

// A launcher leaves it among the variables of this process, which Git gets at the same time. Where one
// is taken away, the later ones move up.
TEST_F(Windows, TakeTheDesktopsPermissionWhileWorkersReadTheEnvironment) {
    constexpr int later = 50;
    const auto name = [](int i) { return "QORV_LATER_" + QByteArray::number(i); };
    // Puts the variables behind the token, by removing and setting each of them again. Those are
    // the ones that move up when the token is taken out. The lock is held for the whole
    // rebuilding, so that no reader sees a variable between its removal and its return.
    const auto launch = [&] {
        std::lock_guard lock(ownVariables());
        qputenv("XDG_ACTIVATION_TOKEN", "token");
        for (int i = 0; i < later; i++) qunsetenv(name(i)), qputenv(name(i), "x");
    };
    auto window = shown();
    launch();
    std::atomic<bool> isOver = false;
    std::atomic<int> missed = 0;
    std::thread worker([&] {
        while (!isOver) {
            const Environment read = processEnvironment();
            // Adds one for each variable that is missing from the copy. A reader that runs while
            // the others move up could pass over one of them.
            for (int i = 0; i < later; i++) missed += !read.contains(name(i));
        }
    });
    for (int i = 0; i < 500; i++) {
        // Takes the token out of the environment, which launch then puts back for the next of the
        // 500 rounds.
        window->bringForward();
        launch();
    }
    isOver = true;
    worker.join();
    EXPECT_EQ(missed, 0);
    for (int i = 0; i < later; i++) qunsetenv(name(i));
}

TEST_F(Windows, TheKeyOneIsTheLastThatHadTheKeyboardAndStillShows) {
    auto first = shown(), second = shown();
    EXPECT_EQ(keyWindow(), second.get());
    EXPECT_TRUE(second->key.peek());
    // A new window opens 28 pixels to the right of and below the one in front.
    EXPECT_EQ(second->pos(), first->pos() + QPoint(28, 28));
    first->activateWindow();
    EXPECT_TRUE(waitFor([&] { return first->key.peek(); }));
    EXPECT_FALSE(second->key.peek());
    first.reset();
    EXPECT_EQ(keyWindow(), second.get());
    QWidget dialog(second.get(), Qt::Dialog);
    QWidget inside(&dialog);
    // The search goes on past the dialog, at which QWidget::window() would stop.
    EXPECT_EQ(windowOf(&inside), second.get());
}

TEST_F(Windows, AskBeforeTheyCloseAndTellAfterwards) {
    auto window = shown();
    bool may = false;
    window->mayClose = [&] { return may; };
    // This destroys the window, so it may be called only after close() has done its work. Hence
    // the wait below.
    window->closed = [&] { window.reset(); };
    EXPECT_FALSE(window->close());
    EXPECT_TRUE(window->isVisible());
    may = true;
    EXPECT_TRUE(window->close());
    EXPECT_TRUE(waitFor([&] { return !window; }));
}

TEST_F(Windows, KeepTheirFramesUnlessNoScreenShowsThem) {
    QRect work = QGuiApplication::primaryScreen()->availableGeometry();
    {
        auto window = shown(u"kept"_qs);
        window->setGeometry(40, 50, 320, 240);
        // The frame must have arrived before the window goes at the end of this block, as the next
        // one of that name is to open with it.
        EXPECT_TRUE(waitFor([&] { return window->width() == 320; }));
    }
    EXPECT_EQ(shown(u"kept"_qs)->geometry(), QRect(40, 50, 320, 240));
    // Far to the right, wholly above the screen (its lower edge is at -160), too large both ways,
    // and one that begins on the screen but is too wide. Each has to end up within the usable
    // area.
    for (const QRect& lost :
         {QRect(50000, 50, 320, 240), QRect(20, -400, 320, 240), QRect(0, 0, 9000, 9000), QRect(200, 100, 9000, 300)}) {
        preferences().set(u"frame.kept"_qs, QJsonArray{lost.x(), lost.y(), lost.width(), lost.height()});
        EXPECT_TRUE(work.contains(make(u"kept"_qs)->geometry())) << lost.x();
    }
}

TEST_F(Windows, ComeBackWhereTheirTitleBarsCanBeGrabbed) {
    auto window = shown();
    // The first has its title bar above the screen and comes down to 0, keeping its 30 from the
    // left. The second still shows 200 of its 300 pixels of width, enough to grab, and stays where
    // it is.
    for (const auto& [left, reached] : {std::pair{QPoint(30, -150), QPoint(30, 0)}, {QPoint(-100, 40), QPoint(-100, 40)}}) {
        window->move(left);
        window->bringForward();
        EXPECT_EQ(window->pos(), reached);
    }
}

TEST_F(Windows, NeverAskForMoreThanTheScreenHas) {
    const QRect area = QGuiApplication::primaryScreen()->availableGeometry();
    // Even the least size is larger than usual screens, and it has to give way as well.
    Window window({.size = {5000, 5000}, .leastSize = {4000, 4000}});
    window.show();
    EXPECT_TRUE(area.contains(QRect(window.pos(), window.size()))) << window.width() << " x " << window.height();
}

TEST_F(Windows, ComeBackMaximised) {
    {
        auto before = shown(u"large"_qs);
        before->showMaximized();
        // The fifth entry, after the four numbers of the frame, says whether the window was
        // maximised. It has to be stored before the window goes.
        EXPECT_TRUE(waitFor([&] { return preferences().list(u"frame.large"_qs)->at(4).toBool(); }));
    }
    auto window = make(u"large"_qs);
    EXPECT_TRUE(window->isMaximized());
    EXPECT_EQ(window->size(), QSize(300, 200));    // to which it goes back
}

TEST_F(Windows, NeverLieExactlyOnEachOther) {
    auto first = shown(), second = shown();
    first->activateWindow();
    EXPECT_TRUE(waitFor([&] { return first->key.peek(); }));
    // One step from the first, at 28, lies the second, so the new window goes a step further, to
    // 56.
    EXPECT_EQ(make()->pos(), first->pos() + QPoint(56, 56));
}

TEST_F(Windows, TheirContentFillsThemAndNeverForcesASize) {
    auto window = shown();
    auto* content = new QWidget;
    // In a plain Qt layout this would make the window grow. Here it keeps its size, and the
    // content is fitted to it.
    content->setMinimumSize(2000, 2000);
    window->setContent(content);
    EXPECT_EQ(window->size(), QSize(300, 200));
    content->setMinimumSize(0, 0);
    window->resize(280, 180);
    EXPECT_TRUE(waitFor([&] { return content->size() == QSize(280, 180); }));
}

TEST_F(Windows, TheFocusIsTheirOwnMatter) {
    auto window = shown();
    auto* content = new QWidget;
    content->setObjectName(u"tree"_qs);
    window->setContent(content);
    auto *one = new QLineEdit(content), *other = new QLineEdit(content);
    one->show();
    other->show();
    QList<QWidget*> told;
    auto listening = window->focusChanged.listen([&](QWidget* view) { told += view; });
    giveFocus(one);
    auto second = shown();                         // takes the activity, not the focus
    EXPECT_EQ(focusedView(window.get()), one);
    EXPECT_TRUE(focusInside(content));
    // The line edit has no name of its own, so that of its parent is given.
    EXPECT_EQ(focusName(window.get()), u"tree");
    giveFocus(other);
    clearFocus(window.get());
    // Exactly three: the second window coming to the front was not told as a loss of focus.
    EXPECT_EQ(told, (QList<QWidget*>{one, other, nullptr}));
}

TEST_F(Windows, ACardGoesWithTheNextClick) {
    auto window = shown();
    window->activateWindow();
    FloatingCard card;
    int hidden = 0;
    card.hidden = [&] { hidden++; };
    auto* content = new QWidget;
    content->resize(100, 50);
    card.show(content, *window, {20, 20});
    // The content lies 4 pixels to the right of and 22 below the point that was asked for.
    EXPECT_EQ(content->mapToGlobal(QPoint()), window->mapToGlobal(QPoint(24, 42)));
    EXPECT_TRUE(window->isActiveWindow());
    // Moving the mouse leaves the card open, and a click takes it away, even one at the very point
    // where it was asked for.
    robot::move(window.get(), {21, 20});
    EXPECT_TRUE(card.isShown());
    robot::click(window.get(), {20, 20});
    EXPECT_FALSE(card.isShown());
    EXPECT_EQ(hidden, 1);
}

QStringList shownItems(const QMenu* menu) {
    QStringList texts;
    for (QAction* action : menu->actions()) texts += action->isSeparator() ? u"-"_qs : action->text();
    return texts;
}

TEST_F(Windows, MenusShowNamesLiterallyAndRunOneAfterClosing) {
    auto window = shown();
    QStringList ran;
    auto run = [&](const QString& what) {
        // Notes whether a menu is still open when the action runs, since an action may want to
        // open a window or a menu itself.
        return [&ran, what] { ran += QApplication::activePopupWidget() ? what + u" too early"_qs : what; };
    };
    // Separators at either end are left out and two in a row become one, so seven entries show as
    // four.
    popUp({MenuItem::separator(),
           {.title = u"a&b\t<b>x</b>"_qs, .run = run(u"one"_qs), .keys = u"Ctrl+K"_qs},
           MenuItem::separator(),
           MenuItem::separator(),
           {.title = u"off"_qs, .run = run(u"off"_qs), .enabled = [] { return false; }},
           {.title = u"more"_qs, .items = {{.title = u"deep"_qs, .run = run(u"deep"_qs), .checked = true}}},
           MenuItem::separator()},
          window.get(), {20, 20});
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    // Qt takes a single & as the mark of a shortcut letter and a tab as the start of the keys
    // column. So the & is doubled, the tab in the title becomes a space, and the one tab left
    // stands before Ctrl+K.
    EXPECT_EQ(shownItems(menu), (QStringList{u"a&&b <b>x</b>\tCtrl+K"_qs, u"-"_qs, u"off"_qs, u"more"_qs}));
    robot::press(menu, u"↓"_qs);
    robot::press(menu, u"↩"_qs);
    EXPECT_TRUE(waitFor([&] { return !ran.isEmpty(); }));
    EXPECT_EQ(ran, QStringList{u"one"_qs});
    // With nothing but a separator, no menu opens at all.
    popUp({MenuItem::separator()}, window.get(), {20, 20});
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
}

TEST_F(Windows, AMenuThatCameTooLateIsDropped) {
    auto window = shown();
    robot::click(window.get(), {30, 30});
    // Remembers the click at the time it is made. A key pressed since then makes it out of date,
    // as the menu would catch what is typed next.
    const MenuPlace beforeKey;
    robot::press(window.get(), u"A"_qs);
    beforeKey.popUp({{.title = u"would take the next key"_qs}});
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    robot::click(window.get(), {30, 30});
    MenuPlace place;
    auto other = shown();
    // Another window has the keyboard now, so the menu is dropped. The place itself remains good
    // and works below, once its window is the key one again.
    place.popUp({{.title = u"late"_qs}});
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    window->activateWindow();
    EXPECT_TRUE(waitFor([&] { return window->key.peek(); }));
    place.popUp({{.title = u"in time"_qs}});
    ASSERT_TRUE(QApplication::activePopupWidget());
    EXPECT_EQ(QApplication::activePopupWidget()->pos(), window->mapToGlobal(QPoint(30, 30)));
    QApplication::activePopupWidget()->close();
}

TEST_F(Windows, TheMenuBarAsksAnewWhenItOpens) {
    auto window = shown();
    QString title = u"Before"_qs;
    // The function reads title when it is called, so the new title can show up only if opening the
    // menu calls it again.
    MainMenu menu(*window, [&] { return Menu{{.title = u"File"_qs, .items = {{.title = title}}}}; });
    auto* content = new QWidget;
    window->setContent(content);
    auto* bar = window->findChild<QMenuBar*>();
    ASSERT_TRUE(bar);
    // The bar takes its height from the content, not by making the window larger.
    EXPECT_EQ(content->geometry(), QRect(0, bar->height(), 300, 200 - bar->height()));
    title = u"After"_qs;
    robot::click(window.get(), bar->actionGeometry(bar->actions()[0]).center());
    auto* opened = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(opened);
    EXPECT_EQ(shownItems(opened), QStringList{u"After"_qs});
    opened->close();
}

TEST_F(Windows, MenusGrowWithTheOtherTextsAndScrollWhereTheyAreTooTall) {
    auto window = shown();
    MainMenu bar(*window, [] { return Menu{{.title = u"File"_qs, .items = {{.title = u"a"_qs}}}}; });
    auto* content = new QWidget;
    window->setContent(content);
    const int before = content->y();
    setInterfaceSize(17);
    EXPECT_TRUE(test::waitFor([&] { return content->y() > before; }));
    QMenu menu;
    for (int i = 0; i < 200; i++) menu.addAction(QString::number(i));
    EXPECT_EQ(menu.font().pixelSize(), 17);
    menu.popup({});
    // Where a menu is too tall, Qt may break it into several columns. The same left edge for the
    // first and the last of 200 entries shows that there is one column.
    EXPECT_EQ(menu.actionGeometry(menu.actions().last()).left(), menu.actionGeometry(menu.actions().first()).left());
    menu.close();
    // The size holds for the whole process, so it is set back for the tests that follow.
    setInterfaceSize(13);
}

TEST_F(Windows, EscapeLeavesTheMenuBarAltogether) {
    auto window = shown();
    MainMenu menu(*window, [] {
        return Menu{{.title = u"File"_qs, .items = {{.title = u"a"_qs}}}, {.title = u"Edit"_qs, .items = {{.title = u"b"_qs}}}};
    });
    auto* content = new QWidget;
    content->setFocusPolicy(Qt::StrongFocus);
    window->setContent(content);
    giveFocus(content);
    auto* bar = window->findChild<QMenuBar*>();
    const auto place = [&](int menu) { return bar->actionGeometry(bar->actions()[menu]).center(); };
    // On Escape a menu bar can keep the keyboard after its menu has closed. One press has to bring
    // the focus back to the content, and afterwards moving over the bar must not open a menu.
    for (int each : {0, 1}) {                      // the second one too
        robot::move(window.get(), place(each));
        EXPECT_FALSE(QApplication::activePopupWidget());
        robot::click(window.get(), place(each));
        ASSERT_TRUE(QApplication::activePopupWidget());
        robot::press(QApplication::activePopupWidget(), "⎋");
        EXPECT_TRUE(test::waitFor([&] { return window->focusWidget() == content; }));
    }
}

TEST_F(Windows, TheAppearanceFollowsTheDesktopOnlyWhenAskedTo) {
    int told = 0;
    auto listening = appearanceChanged().listen([&] { told++; });
    setAppearance(Appearance::Light);
    // Whether the call above told anything depends on the appearance before it, so the count
    // starts here.
    told = 0;
    // Not followed while Light is chosen, but remembered: choosing System below gives Dark without
    // the desktop telling it again.
    setDesktopAppearance(Appearance::Dark);
    EXPECT_EQ(appearance(), Appearance::Light);
    setAppearance(Appearance::System);
    EXPECT_EQ(appearance(), Appearance::Dark);
    setDesktopAppearance(Appearance::Light);
    EXPECT_EQ(appearance(), Appearance::Light);
    // At least the change to Dark and the one back to Light.
    EXPECT_GE(told, 2);
}

}  // namespace
}  // namespace qorv
