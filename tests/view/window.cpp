// Views in a real window, acted on through the window system.

#include "support.h"

#include "platform/input/clipboard.h"
#include "platform/windows/focus.h"
#include "support/folder.h"
#include "support/window.h"
#include "view/focus.h"

#include <QApplication>
#include <QLineEdit>
#include <QMimeData>
#include <QtGui/qpa/qwindowsysteminterface.h>

namespace qorv::view {
namespace {

// Drives views in a real window with clicks, keys, drags and drops from the robot helpers, and
// checks what the views do in answer. Each test shows a component through the fixture, finds
// places by their text with at(), acts, and compares a record kept in local variables that the
// component reaches by pointer. Models changed by hand need settle() before the focus is read. Two
// tests hold back the turn on purpose, to see what happens to input that meets a view whose model
// has already changed.
struct InWindow : ViewTest, test::ViewWindow {};

TEST_F(InWindow, PopoversCloseByThemselves) {
    struct Bar : Component {
        State<bool> open = false;
        int* chosen;
        View body() {
            // The spacer pushes the button down, which leaves room for a popover above it.
            return VStack({
                Spacer(),
                Text("button").onClick([this] { open = !open; }).popover(open, [this] {
                    // Counts but leaves "open" alone, so a click inside does not close the
                    // popover.
                    return Text("choice").padding(10).background(Qt::white, 8).onClick([this] { ++*chosen; });
                }, Align::Top),
                Text("elsewhere"),
            });
        }
    };
    int chosen = 0;
    show(Bar{.chosen = &chosen});
    auto isOpen = [&] { return has("choice"); };

    click("button");
    ASSERT_TRUE(isOpen());
    EXPECT_LT(at("choice").y(), at("button").y());
    click("choice");
    EXPECT_TRUE(isOpen());
    EXPECT_EQ(chosen, 1);
    click("elsewhere");
    EXPECT_FALSE(isOpen());
    // A click outside closes the popover without any handler of the bar. If the second click on
    // the button did that and then also ran the toggle, "open" would go to false and straight back
    // to true.
    click("button");
    click("button");                               // closes it, and does not open it again
    EXPECT_FALSE(isOpen());
    // Each key gets a freshly opened popover, since the one before it has closed the last.
    for (const char* key : {"⎋", "⌘W"}) {
        click("button");
        robot::press(window.get(), key);
        EXPECT_FALSE(isOpen()) << key;
    }
}

TEST_F(InWindow, TextsAreSelectedAndCopied) {
    // Copying goes to a fake clipboard, which starts empty.
    qorv::fakes().clipboard = std::make_shared<QMimeData>();
    show(VStack({.align = Align::Left}, {Text("first words here"), Text("second")}).selectable());
    QPointF first = at("first words here"), second = at("second");
    // A double click in the middle of "first words here" selects the word there, "words".
    robot::click(window.get(), first, 2);
    robot::press(window.get(), "⌘C");
    EXPECT_EQ(pastedText(), "words");
    robot::drag(window.get(), second - QPointF(200, 0), second + QPointF(200, 0));
    robot::press(window.get(), "⌘C");
    EXPECT_EQ(pastedText(), "words");              // it began beside the text
    // This drag begins on the text, so the second text becomes the one that ⌘A selects. The first
    // is left out of the copy, although both lie in the same selectable stack.
    robot::drag(window.get(), second, second + QPointF(200, 0));
    robot::press(window.get(), "⌘A");
    robot::press(window.get(), "⌘C");
    EXPECT_EQ(pastedText(), "second");
}

TEST_F(InWindow, FilesAreDroppedWhereTheyAreWanted) {
    test::Folder folder;
    // The quote and the space in the name have to come through the drop unchanged.
    folder.write("it's 1.txt", "x");
    QStringList told;
    show(VStack({.spacing = 0}, {
        Fill(Qt::red).dropTarget({.over = [](const Drop&) { return false; }, .perform = [&](const Drop&) { told << "refused"; }}),
        Fill(Qt::blue).dropTarget({.over = [](const Drop& drop) { return drop.list.isEmpty(); },
                                   .perform = [&](const Drop& drop) { told += drop.files; }, .left = [&] { told << "left"; }}),
    }));
    // The two fills share the height, so y = 50 meets the red one, whose "over" refuses, and y =
    // 250 the blue one. "refused" must therefore not appear in the record.
    robot::drop(window.get(), {200, 50}, {folder.path("it's 1.txt")});
    robot::drop(window.get(), {200, 250}, {folder.path("it's 1.txt")});
    // Two entries are awaited. "left" comes before the files, as the target is told that the drag
    // is over before it performs.
    test::waitFor([&] { return told.size() > 1; });
    EXPECT_EQ(told, QStringList({"left", folder.path("it's 1.txt")}));
}

TEST_F(InWindow, ListsHaveTheKeyboardUntilAnotherFieldTakesIt) {
    QStringList keys;
    bool all = false;
    struct Panel : Component {
        QStringList* keys;
        bool* all;
        ListFocus focus = {};
        View body() {
            // Every key that arrives is claimed. So Tab is noted like any other key and does not
            // move the focus.
            return Text("list").onClick([this] { focus.take(); }).background(KeyCatcher{
                .focus = focus, .name = "tree",
                .onKey = [this](const InputEvent& e) { return *keys << shownKeys(*chordOf(e)), true; },
                .onSelectAll = [this] { *all = true; }});
        }
    };
    show(Panel{.keys = &keys, .all = &all});
    robot::click(window.get(), at("list"));
    for (auto key : {"x", "⇥", "⌘A", "↩"}) robot::press(window.get(), key);
    // Four keys are pressed and three noted: ⌘A goes to onSelectAll instead of onKey.
    EXPECT_EQ(keys, QStringList({"X", "Tab", "Return"}));
    EXPECT_TRUE(all);
}

TEST_F(InWindow, WhoeverTypesOnAfterHisTextHasGoneIsNotLedFromListToList) {
    struct Panel : Component {
        Observed<bool>*hasText, *hasRows;
        View body() {
            const auto list = [](const char* name, Home home) {
                return Text(name).background(KeyCatcher{.name = name, .home = home});
            };
            const View text = Hosted<QLineEdit>([] { return new QLineEdit; });
            return VStack({*hasText ? text : nothing, list("tree", Home::Spare), *hasRows ? list("list", Home::First) : nothing});
        }
    };
    Observed<bool> hasText = true, hasRows = false;
    auto& host = show(Panel{.hasText = &hasText, .hasRows = &hasRows});
    giveFocus(host.findChild<QLineEdit*>());
    hasText.set(false);
    host.settle();
    // The field had the keyboard and is gone, so it falls to the tree, the only list there is.
    EXPECT_EQ(focusName(window.get()), "tree");
    // This key is what makes the difference. Afterwards somebody is using the tree, and a list
    // with Home::First that appears later may not take the keyboard.
    press("x");
    hasRows.set(true);
    host.settle();
    EXPECT_EQ(focusName(window.get()), "tree");
}

// Qt tells nobody of it then, and two lists would look as if they had the keyboard.
TEST_F(InWindow, TheKeyboardMovesAlsoWhileAnotherWindowIsInFront) {
    struct Panel : Component {
        QStringList* told;
        Observed<bool>* hasSecond;
        ListFocus first = {}, second = {};
        View list(const char* name, const ListFocus& focus) {
            // Holds a reference to a member of the panel, not to a copy, so "first" and "second"
            // must live as long as their views.
            return Text(name).onClick([&focus] { focus.take(); }).background(KeyCatcher{
                .focus = focus, .name = name, .onKey = [](const InputEvent&) { return true; },
                .onFocusChange = [this, name](bool has) { *told << QString(has ? "+" : "-") + name; }});
        }
        View body() { return VStack({list("one", first), *hasSecond ? list("two", second) : nothing}); }
    };
    QStringList told;
    Observed<bool> hasSecond = true;
    auto& host = show(Panel{.told = &told, .hasSecond = &hasSecond});
    robot::click(window.get(), at("one"));
    Window other({.size = {200, 100}, .leastSize = {100, 100}});
    other.bringForward();
    ASSERT_TRUE(test::waitFor([&] { return other.isActiveWindow(); }));
    // Forgets what the click and the change of windows caused, so that only the move between the
    // lists is compared.
    told.clear();
    for (auto* keys : host.findChildren<QWidget*>("two")) giveFocus(keys);
    // The order counts: the old list gives up the keyboard before the new one gets it, so at no
    // time do both show it.
    EXPECT_EQ(told, (QStringList{"-one", "+two"}));
    told.clear();
    hasSecond.set(false);
    host.settle();
    // value(0) gives an empty string for an empty record, so a missing message fails the test
    // without crashing it.
    EXPECT_EQ(told.value(0), "-two");              // while there is still somebody to be told
    told.clear();
    window->bringForward();
    ASSERT_TRUE(test::waitFor([&] { return window->isActiveWindow(); }));
    EXPECT_FALSE(told.contains("-two"));
    // The fixture holds the window, which would outlive "told" and "hasSecond". Closed here, it
    // still finds them when its lists report.
    window.reset();                                // which tells of the keyboard, too
}

// Nobody has touched the mouse: a button's menu belongs to it, and Shift+F10 opens that of the view with the keyboard.
TEST_F(InWindow, MenusOfTheKeyboardOpenWhereItIs) {
    const auto menu = [] { return Menu{{.title = "item", .run = [] {}}}; };
    // Return opens the menu and is claimed. Other keys give false, so ⇧F10 passes on and reaches
    // the context menu.
    const KeyCatcher keys{.name = {}, .onKey = [&](const InputEvent& event) {
        return event.key == Key::Return && (popUpWhereAsked(menu()), true);
    }};
    auto& host = show(VStack({Spacer(), Text("button").padding(20, 10).onClick([] {}).contextMenu(menu).background(keys)}));
    for (auto* widget : host.findChildren<QWidget*>()) giveFocus(widget);
    for (const char* pressed : {"↩", "⇧F10"}) {
        press(pressed);
        auto* opened = QApplication::activePopupWidget();
        ASSERT_TRUE(opened) << pressed;
        // Both positions are brought into window coordinates. The distance is the sum of both
        // offsets: 30 across and 40 down make 70, which is still near enough.
        const QPointF place = opened->pos() - window->mapToGlobal(QPoint());
        EXPECT_LT((place - at("button")).manhattanLength(), 80) << pressed;
        // Otherwise the next round could find this menu and take it for its own.
        opened->close();
    }
}

// After a moment in which the program was busy. Its second click would be for a view whose model has gone.
TEST_F(InWindow, ClicksThatComeTogetherMeetWhatTheFirstHasLeft) {
    // Static, because a local struct cannot use the ordinary local variables around it. It is set
    // to zero separately for the case that the test runs more than once in a process.
    static int clicks;
    clicks = 0;
    struct Cross : Component {
        Observed<bool>* isThere;
        View body() {
            return *isThere ? Fill(Qt::red).onClick([this] { ++clicks, isThere->set(false); }) : nothing;
        }
    };
    Observed<bool> isThere = true;
    show(Cross{.isThere = &isThere});
    // Two whole clicks are queued before any is handled. The first takes the model away, so the
    // second must find nothing to click.
    for (bool down : {true, false, true, false}) {
        QWindowSystemInterface::handleMouseEvent(window->windowHandle(), QPointF(200, 150), QPointF(200, 150),
                                                 down ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton,
                                                 down ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease);
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(clicks, 1);
}

TEST_F(InWindow, AnItemRunsWhileTheComponentOfItsMenuIsShown) {
    // The item captures this row, so it may run only while the row is shown. In the panel below,
    // the item belongs to the panel and outlasts the text that was clicked.
    struct Row : Component {
        QStringList* told;
        View body() {
            return Text("row").contextMenu([this] { return Menu{{.title = "Tell", .run = [this] { *told << "row"; }}}; });
        }
    };
    struct Panel : Component {
        Observed<QString>* shown;
        QStringList* told;
        View body() {
            const View text = Text("text").contextMenu([this] {
                return Menu{{.title = "Tell", .run = [this] { *told << "panel"; }}};
            });
            return VStack({shown->get() == "row" ? View(Row{.told = told}) : nothing, shown->get() == "text" ? text : nothing});
        }
    };
    QStringList told;
    Observed<QString> shown;
    show(Panel{.shown = &shown, .told = &told});
    // Four rounds: the row stays and tells, the row goes and its item stays silent, and the text
    // tells both times. That makes one "row" and two "panel".
    for (const char* subject : {"row", "text"}) {
        for (bool goes : {false, true}) {
            shown.set(subject);
            robot::click(window.get(), at(subject), 1, {}, Qt::RightButton);
            QWidget* menu = QApplication::activePopupWidget();
            ASSERT_TRUE(menu);
            if (goes) shown.set("");               // the turn that follows has not come when the item is chosen
            robot::press(menu, "↓");
            robot::press(menu, "↩");
        }
    }
    EXPECT_EQ(told, QStringList({"row", "panel", "panel"}));           // the panel is still there when its text has gone
}

}  // namespace
}  // namespace qorv::view
