/*
 * Sends keys, clicks and wheel turns to a real window and checks who gets them. A press becomes a
 * Chord, which is offered to monitors, to a view that claims it, to the window's commands and to
 * the focused view, in an order that fields, terminals and open compositions change. The fixture
 * notes the commands that ran, and its list notes the keys and edits that reached it. Its press
 * method empties the notes of commands and keys first, so a test reads the outcome of one press at
 * a time.
 */
#include "platform/input/input.h"
#include "platform/input/keytable.h"

#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/windows/dispatch.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "support/application.h"

#include <QKeyEvent>
#include <QLineEdit>

#include <gtest/gtest.h>

namespace qorv {
namespace {

using test::application;
using test::waitFor;

// A view that takes every key that reaches it, and claims one.
struct List : QWidget, KeyView {
    QStringList keys;
    QString claimed;
    bool terminal = false;
    std::vector<StandardEdit> edits;

    explicit List(QWidget* parent) : QWidget(parent) { setFocusPolicy(Qt::StrongFocus); }
    // Compared as text, so claimed must be spelled just as formatShortcut writes it, modifiers in
    // its order.
    bool claims(const Chord& chord) const override { return formatShortcut(chord.key, chord.mods) == claimed; }
    bool isTerminal() const override { return terminal; }
    // As a terminal it has nothing to copy, which a test below relies on.
    bool canPerform(StandardEdit edit) const override { return edit == StandardEdit::Copy && !terminal; }
    void perform(StandardEdit edit) override { edits.push_back(edit); }
    void keyPressEvent(QKeyEvent*) override {
        // The chord comes from the event being dispatched, not from Qt's argument, so this works
        // only during a dispatch. The base class is not called and the Qt event stays accepted,
        // which ends its way here.
        auto chord = chordOf(*currentEvent());
        if (chord) keys += formatShortcut(chord->key, chord->mods);
    }
};

// As a field is on some desktops, which have many more keys for editing.
struct GreedyField : QLineEdit {
    using QLineEdit::QLineEdit;
    bool event(QEvent* event) override {
        if (event->type() != QEvent::ShortcutOverride) return QLineEdit::event(event);
        // Accepting this event tells Qt that the field wants the key for itself and that no
        // shortcut should take it.
        event->accept();
        return true;
    }
};

struct Keys : testing::Test {
    // Declared before the window and so destroyed after it: the fakes are still there while the
    // window closes.
    FakesScope fakes;
    std::unique_ptr<Window> window;
    QWidget* content;
    // Owned by content as its parent, like the field below, and not to be deleted here.
    List* list;
    QLineEdit* field;
    QStringList ran;
    QMap<QString, bool> commands;                  // by their keys, and whether they are enabled

    void SetUp() override {
        application();
        window = std::make_unique<Window>(Window::Options{.size = {400, 300}, .leastSize = {100, 100}});
        content = new QWidget;
        window->setContent(content);
        list = new List(content);
        field = new QLineEdit(content);
        list->setGeometry(0, 0, 400, 100);
        field->setGeometry(0, 100, 400, 30);
        window->commands = [this](const Chord& chord) -> std::optional<KeyCommand> {
            QString keys = formatShortcut(chord.key, chord.mods);
            // An unknown key gives no command at all, a disabled one gives a command that says so.
            // The keys are copied into run, as the local string is gone when it is called.
            if (!commands.contains(keys)) return {};
            return KeyCommand{.enabled = commands[keys], .run = [this, keys] { ran += keys; }};
        };
        window->show();
        window->activateWindow();
        // The window system activates a window in its own time. Keys sent earlier might find no
        // focus, so the test stops if this does not happen.
        ASSERT_TRUE(waitFor([&] { return window->isActiveWindow(); }));
        giveFocus(list);
    }
    QStringList press(const QString& keys) {
        ran.clear();
        list->keys.clear();
        robot::press(window.get(), keys);
        return ran;
    }
};

TEST_F(Keys, GoToTheClaimingViewThenToCommandsThenToTheView) {
    commands = {{u"⌘K"_qs, true}, {u"⌘J"_qs, false}, {u"F7"_qs, true}, {u"⇧⌘]"_qs, true}};
    EXPECT_EQ(press(u"⌘K"_qs), QStringList{u"⌘K"_qs});
    EXPECT_TRUE(list->keys.isEmpty());
    EXPECT_EQ(press(u"⇧⌘]"_qs), QStringList{u"⇧⌘]"_qs});
    // A disabled command does not swallow its key; the view still gets it.
    EXPECT_TRUE(press(u"⌘J"_qs).isEmpty()) << "disabled";
    EXPECT_EQ(list->keys, QStringList{u"⌘J"_qs});
    // The same key that ran a command above now goes to the view, because a claim comes before
    // commands.
    list->claimed = u"⌘K"_qs;
    EXPECT_TRUE(press(u"⌘K"_qs).isEmpty());
    EXPECT_EQ(list->keys, QStringList{u"⌘K"_qs});
}

TEST_F(Keys, TextFieldsKeepWhatTheyEditWith) {
    commands = {{u"⌘A"_qs, true}, {u"K"_qs, true}, {u"⌘K"_qs, true}, {u"F7"_qs, true}};
    giveFocus(field);
    // A command on a bare letter must not fire while somebody types.
    EXPECT_TRUE(press(u"K"_qs).isEmpty());
    EXPECT_EQ(field->text(), u"k");
    EXPECT_TRUE(press(u"⌘A"_qs).isEmpty());
    EXPECT_EQ(field->selectedText(), u"k");
    // The field has no use for this key, so the command gets it. The selected "k" is still there
    // at the end, so neither key was typed over it.
    EXPECT_EQ(press(u"⌘K"_qs), QStringList{u"⌘K"_qs});
    EXPECT_EQ(press(u"F7"_qs), QStringList{u"F7"_qs});
    EXPECT_EQ(field->text(), u"k");
}

TEST_F(Keys, CommandsHaveTheirLettersInEveryField) {
    // It lives on the stack though it has a parent. It is destroyed at the end of the test, before
    // the fixture's window, and takes itself off the parent's list.
    GreedyField greedy(content);
    greedy.show();
    giveFocus(&greedy);
    commands = {{u"⌘A"_qs, true}, {u"⌘E"_qs, true}};
    // The field accepts whatever it is offered, yet the command runs. Only keys it really edits
    // with, such as ⌘A, are left to it.
    EXPECT_EQ(press(u"⌘E"_qs), QStringList{u"⌘E"_qs});
    EXPECT_TRUE(press(u"⌘A"_qs).isEmpty());
}

TEST_F(Keys, ATerminalHasPlainCtrlAndGivesCtrlShift) {
    list->terminal = true;
    commands = {{u"⌘K"_qs, true}, {u"⇧⌘K"_qs, true}, {u"⇧⌘O"_qs, true},  {u"⌘1"_qs, true},
                {u"⌃⇥"_qs, true}, {u"⌥F12"_qs, true}, {u"F4"_qs, false}, {u"⌥B"_qs, true}, {u"⌥⌘T"_qs, true}};
    struct Case {
        const char16_t *pressed, *command;         // empty: the program's
    };
    // ⌘ is Ctrl here, and with a letter it belongs to the program in the terminal. Adding Shift
    // reaches the command: ⇧⌘K runs ⌘K although ⇧⌘K is a command as well, while ⇧⌘O runs itself,
    // as there is no ⌘O. A disabled F4 goes to the program.
    for (auto& [pressed, command] : {Case{u"⌘K", u""}, {u"⇧⌘K", u"⌘K"}, {u"⇧⌘O", u"⇧⌘O"}, {u"⇧⌘1", u"⌘1"}, {u"⌘⇥", u"⌃⇥"},
                                     {u"⌥F12", u"⌥F12"}, {u"F4", u""}, {u"⌥B", u""}, {u"K", u""}, {u"⌥⌘T", u"⌥⌘T"}}) {
        EXPECT_EQ(press(QString::fromUtf16(pressed)).value(0), QString::fromUtf16(command))
            << QString::fromUtf16(pressed).toStdString();
        // Either the command or the program gets the key, never both. An empty string begins with
        // its terminating 0.
        EXPECT_EQ(list->keys.isEmpty(), *command != 0) << QString::fromUtf16(pressed).toStdString();
    }
    // Right of the "ä" on a German board, where the apostrophe needs Shift.
    commands = {{u"⇧⌘'"_qs, true}};
    ran.clear();
    QKeyEvent apostrophe(QEvent::KeyPress, Qt::Key_Apostrophe, Qt::ControlModifier | Qt::ShiftModifier, 51, 0, 0);
    // Built by hand because the two descriptions differ: the key alone gives "#", and with Shift
    // Qt reports an apostrophe. The command has to be found by the second.
    const InputEvent event{.type = InputEvent::KeyDown, .window = window.get(), .base = "#", .mods = Mod::Command | Mod::Shift};
    EXPECT_TRUE(dispatchKey(event, apostrophe));
    EXPECT_EQ(ran, QStringList{u"⇧⌘'"_qs});
    // The list cannot copy as a terminal. The key is dropped all the same and not passed on.
    press(u"⇧⌘C"_qs);
    EXPECT_TRUE(list->keys.isEmpty()) << "copying nothing must not interrupt the program";
}

// Whatever a menu names there does what the menu says.
TEST_F(Keys, AreNamedAsATerminalLeavesThem) {
    list->claimed = u"⌘K"_qs;
    for (const char16_t* keys :
         {u"⌘T", u"⇧⌘T", u"⇧⌘O", u"⇧⌘C", u"⇧⌘K", u"⌥⌘K", u"⌃⇥", u"⌃⇧⇥", u"⌘9", u"⌘⇟", u"⇧F12", u"⌘F12", u"⌥B", u"⌃⇧.", u"⌃⌘F"}) {
        commands[QString::fromUtf16(keys)] = true;
    }
    const auto named = [&](const QString& keys, bool heardByView = false) {
        // Asks which keys have to be pressed for a command to run in this window. An empty chord
        // means that none will do.
        const Chord chord = keysToPress(*parseShortcut(keys), window.get(), heardByView);
        return formatShortcut(chord.key, chord.mods);
    };
    // Outside a terminal each command is reached by its own keys.
    for (const QString& keys : commands.keys()) EXPECT_EQ(named(keys), keys);
    list->terminal = true;
    QStringList unreachable;
    for (const QString& keys : commands.keys()) {
        const QString pressed = named(keys);
        if (pressed.isEmpty()) unreachable += keys;
        else EXPECT_EQ(press(pressed), QStringList{keys}) << qPrintable(pressed);
    }
    unreachable.sort();
    // These lose their keys to others: ⇧⌘T now runs ⌘T, ⇧⌘K stands for the ⌘K that the view
    // claims, and ⇧⌘C copies. Both lists are sorted because the map has an order of its own.
    QStringList expected{u"⇧⌘C"_qs, u"⇧⌘K"_qs, u"⇧⌘T"_qs, u"⌃⇧."_qs, u"⌥B"_qs};
    expected.sort();
    EXPECT_EQ(unreachable, expected);
    EXPECT_EQ(named(u"⌘C"_qs), u"⇧⌘C"_qs);
    EXPECT_EQ(named(u"⌘K"_qs), "") << "the view's own";
    // Told that the view itself hears the key, the same shortcut is named with the Shift a
    // terminal asks for.
    EXPECT_EQ(named(u"⌘K"_qs, true), u"⇧⌘K"_qs);
    EXPECT_EQ(named(u"⇧⇧"_qs), u"⇧⇧"_qs);
}

// Places are those of X11; the keys beside the P type "ü" and "+" on a German board, "^" as an accent and "$" on a French one.
TEST_F(Keys, AreFoundOnBoardsThatHaveTheirSignsElsewhere) {
    struct Case {
        quint32 place;
        int typed;
        QString means;
    };
    for (const auto& [place, typed, means] : {Case{35, Qt::Key_Asterisk, "]"},
                                              {34, Qt::Key_Udiaeresis, "["},
                                              {34, Qt::Key_Dead_Circumflex, "["},
                                              {19, Qt::Key_Agrave, "0"},
                                              {59, Qt::Key_Period, "."}}) {
        const QKeyEvent press(QEvent::KeyPress, typed, Qt::ControlModifier | Qt::ShiftModifier, place, 0, 0);
        auto chords = otherChords(press);
        // The plain reading counts too: it is enough that one of all the readings is the wanted
        // chord.
        if (const auto plain = chordOf(inputOf(press))) chords.push_back(*plain);
        EXPECT_TRUE(std::ranges::find(chords, Chord{means, Mod::Command | Mod::Shift}) != chords.end()) << place;
    }
    // A Russian board has "." where others have "/".
    const QKeyEvent dot(QEvent::KeyPress, Qt::Key_Period, Qt::ControlModifier, 61, 0, 0);
    const auto meansSlash = [&] {
        const auto chords = otherChords(dot);
        return std::ranges::find(chords, Chord{"/", Mod::Command}) != chords.end();
    };
    for (const auto& [letter, isRussian] : {std::pair(u"д"_qs, true), {u"l"_qs, false}}) {
        // Called for what it leaves behind: a typed letter shows which alphabet the board has.
        // Place 46 gives "д" first and "l" afterwards, and the dot key changes its meaning with
        // the latest letter.
        inputOf(QKeyEvent(QEvent::KeyPress, letter.toUpper()[0].unicode(), {}, 46, 0, 0, letter));
        EXPECT_EQ(meansSlash(), isRussian);
    }
}

TEST_F(Keys, StandardEditsClimbFromTheFocusedView) {
    press(u"⌘C"_qs);
    // No command has this key, so it becomes a standard edit and the focused list performs it.
    EXPECT_EQ(list->edits, std::vector{StandardEdit::Copy});
    giveFocus(field);
    field->setText(u"text"_qs);
    EXPECT_TRUE(canPerform(field, StandardEdit::Undo)) << "nothing to undo, yet it must not reach the files";
    EXPECT_FALSE(canPerform(list, StandardEdit::Paste));
    // Nothing is selected yet. Selecting all and then deleting, as below, empties the field.
    EXPECT_FALSE(canPerform(field, StandardEdit::Cut));
    EXPECT_TRUE(perform(field, StandardEdit::SelectAll));
    EXPECT_TRUE(perform(field, StandardEdit::Delete));
    EXPECT_EQ(field->text(), u"");
}

TEST_F(Keys, MonitorsComeFirstAndAnOpenCompositionBeforeThem) {
    commands = {{u"⎋"_qs, true}};
    QStringList asked;
    // Returning false lets the event go on to the next listener, true ends its way.
    EventMonitor older(InputEvent::KeyDown, [&](const InputEvent&) { return asked += u"older"_qs, false; });
    auto newer = std::make_unique<EventMonitor>(InputEvent::KeyDown, [&](const InputEvent& event) {
        asked += u"newer"_qs;
        return event.key == Key::Escape;
    });
    EXPECT_TRUE(press(u"⎋"_qs).isEmpty());
    // The monitor made last is asked first. It keeps Escape, so neither the older one nor the
    // command hears of it.
    EXPECT_EQ(asked, QStringList{u"newer"_qs});
    giveFocus(field);
    robot::compose(u"ni"_qs);
    asked.clear();
    EXPECT_TRUE(press(u"⎋"_qs).isEmpty());
    // While a word is being composed, Escape belongs to the composition.
    EXPECT_TRUE(asked.isEmpty());
    robot::compose({}, u"你"_qs);
    EXPECT_EQ(field->text(), u"你");
    // Destroying a monitor takes it off the list. The older one is asked now and lets the key
    // through to the command.
    newer.reset();
    EXPECT_EQ(press(u"⎋"_qs).size(), 1);
    EXPECT_EQ(asked, QStringList{u"older"_qs});
}

// The last word is still underlined when somebody commits, searches or answers with it.
TEST_F(Keys, WordsBeingComposedAreKeptByTheKeyOrClickThatNeedsThem) {
    commands = {{u"⌘↩"_qs, true}};
    QStringList seen;
    EventMonitor asks(InputEvent::KeyDown | InputEvent::MouseDown,
                      [&](const InputEvent&) { return seen += field->text(), false; });
    giveFocus(field);
    robot::compose(u"你"_qs);
    EXPECT_EQ(press(u"⌘↩"_qs).size(), 1);
    robot::compose(u"好"_qs);
    robot::click(window.get(), {300, 50});         // elsewhere
    EXPECT_EQ(seen, (QStringList{u"你"_qs, u"你好"_qs}));
}

TEST_F(Keys, ClicksAreCountedBeyondTwoAndCarryTheirModifiers) {
    std::vector<int> counts;
    Mods mods;
    EventMonitor monitor(InputEvent::MouseDown, [&](const InputEvent& event) {
        counts.push_back(event.clicks);
        // Read during the dispatch, since there is no current event once it is over. Each click
        // overwrites this, so the value left is that of the last one, without modifiers.
        mods = currentEvent()->mods;
        return false;
    });
    robot::click(window.get(), {10, 10}, 3, Mod::Command);
    robot::click(window.get(), {10, 10});
    // A triple click is reported as 1, 2 and 3, and the separate click after it starts again at 1.
    EXPECT_EQ(counts, (std::vector{1, 2, 3, 1}));
    EXPECT_EQ(mods, Mods());
    EXPECT_EQ(lastPointerPlace().window, window.get());
    EXPECT_EQ(lastPointerPlace().pos, QPointF(10, 10));
    EXPECT_EQ(currentEvent(), nullptr);
}

TEST_F(Keys, AWheelTurnsOneWayAndZoomsWithCtrl) {
    std::vector<InputEvent> seen;
    // Listens for both types because a wheel turned with Ctrl arrives as a pinch. Returning true
    // keeps the events from the views.
    EventMonitor monitor(InputEvent::Wheel | InputEvent::Pinch,
                         [&](const InputEvent& event) { return seen.push_back(event), true; });
    robot::scroll(window.get(), {10, 10}, {0, -0.5});
    robot::scroll(window.get(), {10, 10}, {0, 1}, Mod::Shift);
    robot::scroll(window.get(), {10, 10}, {0, 1}, Mod::Command);
    ASSERT_EQ(seen.size(), 3u);
    EXPECT_EQ(seen[0].wheel, QPointF(0, -0.5));
    // Shift turns an upright movement into a sideways one: (0, 1) becomes (1, 0).
    EXPECT_EQ(seen[1].wheel, QPointF(1, 0));
    EXPECT_EQ(seen[2].type, InputEvent::Pinch);
    EXPECT_GT(seen[2].pinch, 0);
}

TEST_F(Keys, AHeldPressEndsOnceOnEveryWay) {
    QList<bool> ends;
    // Gets true when the button was let go and false when the press was broken off. The list is
    // kept through the whole test, so a second end would show as an extra entry.
    auto end = [&](bool released) { ends += released; };
    auto held = std::make_unique<HeldPress>(end);
    robot::press(window.get(), u"⎋"_qs);
    robot::click(window.get(), {10, 10});
    // Escape broke the press off, and the click after it adds nothing.
    EXPECT_EQ(ends, QList<bool>{false});
    // The old press is destroyed only after the new one is made. It has already ended, so that
    // adds no entry.
    held = std::make_unique<HeldPress>(end);
    robot::click(window.get(), {10, 10});
    EXPECT_EQ(ends, (QList<bool>{false, true}));
    held = std::make_unique<HeldPress>(end);
    // Hiding the window breaks the press off as well, as no release will come.
    window->hide();
    EXPECT_EQ(ends, (QList<bool>{false, true, false}));
}

}  // namespace
}  // namespace qorv
