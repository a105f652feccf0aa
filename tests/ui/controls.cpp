/*
 * Tests the basic controls: empty states, divider handles, text and search fields, buttons and the
 * marking of matches. Small components bind a control to values that the test owns, so it can
 * change a value from outside and see what the control makes of it, or act on the control and read
 * the value. Fields are shown in the fixture's window, since they need real keyboard focus and an
 * input method; the rest runs in probes with chosen sizes. Callbacks are written to lists or
 * counted, which checks their order and that nothing is called twice.
 */
#include "support.h"

#include "platform/windows/focus.h"
#include "themes/ChromeColors.h"
#include "ui/controls/DividerGrip.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/HighlightMatches.h"
#include "ui/controls/PlainButton.h"
#include "ui/controls/SearchBox.h"
#include "ui/controls/TextField.h"
#include "view/access.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>

namespace qorv {
namespace {

using namespace view;

struct Controls : UiTest {
    QStringList told;
};

TEST_F(Controls, EmptyListsKeepTheirWordsInsideHoweverLowTheyAre) {
    Probe probe(EmptyListState("clock", "No commits", "Nothing here"), {240, 200});
    EXPECT_GT(probe.find("No commits").frame().top(), 70) << "the symbol stands above";
    // With 70 instead of 200 there is no longer that much room above the words, but both lines
    // still have to fit. At 30 just the top of the title is held to.
    probe.resize({240, 70});
    EXPECT_GE(probe.find("No commits").frame().top(), 0);
    EXPECT_LE(probe.find("Nothing here").frame().bottom(), 70);
    probe.resize({240, 30});
    EXPECT_GE(probe.find("No commits").frame().top(), 0);
}

// ---------------------------------------------------------------------------------------------------- Dividers

TEST_F(Controls, DividersChangeLengthsWithinTheirRange) {
    // The first handle stands at the right edge of a panel on the left, the second at the top edge
    // of a panel that hangs from the bottom, so dragging that one down makes its panel lower.
    struct Panels : Component {
        Observed<double>*width, *height;
        View body() {
            return ZStack(Align::TopLeft, {
                ResizeHandle{.width = *width, .range = {180, 600}, .color = Qt::red, .onDoubleClick = [this] { width->set(250); }}
                    .frame({.height = 100}).offset(*width, 0),
                HorizontalResizeHandle{.height = *height, .range = {100, 300}}.frame({.width = 100}).offset(0, 400 - *height),
            }).expand(Align::TopLeft);
        }
    };
    Observed<double> width = 250, height = 200;
    Probe probe(Panels{.width = &width, .height = &height}, {700, 400});
    // From 250.5 to 290.5 is 40 more, so 250 becomes 290. At 150.5 it would be 150, which the
    // range lifts to 180.
    probe.press({250.5, 50});
    probe.move({290.5, 50});
    EXPECT_EQ(width.peek(), 290);
    probe.move({150.5, 50});
    EXPECT_EQ(width.peek(), 180);                  // counted from the press, not from the last step
    probe.release({150.5, 50});
    // The handle has moved along and now stands at 180, where the double click has to meet it.
    probe.click({180.5, 50}, {}, 2);
    EXPECT_EQ(width.peek(), 250);
    // With a height of 200 in 400 the handle lies at 200. Going down by 30 leaves 170.
    probe.drag({50, 200.5}, {50, 230.5});
    EXPECT_EQ(height.peek(), 170);
}

// ---------------------------------------------------------------------------------------------------- Fields

TEST_F(Controls, SearchBoxesMoveTheListBelowThem) {
    struct Panel : Component {
        Observed<QString>* text;
        QStringList* told;
        FocusToken token;
        View body() {
            return SearchBox{
                .text = *text,
                .placeholder = "Search",
                .focusToken = token,
                .onMove = [this](int step) { *told << QString::number(step); },
                .onSubmit = [this] { *told << "submit"; },
                .onCancel = [this] { *told << "cancel"; },
                .onTab = [this](bool back) { *told << (back ? "back" : "on"); },
            };
        }
    };
    Observed<QString> text = QString("old");
    show(Panel{.text = &text, .told = &told, .token = FocusToken::next()});
    ASSERT_TRUE(test::waitFor([&] { return dynamic_cast<QLineEdit*>(focusedView(window.get())); }));
    // The arrows move by one row and the page keys by ten. Tab is passed on as well, with its
    // direction, instead of moving the focus by itself.
    for (auto key : {"↑", "↓", "⇞", "⇟", "↩", "⎋", "⇥", "⇧⇥"}) press(key);
    EXPECT_EQ(told, QStringList({"-1", "1", "-10", "10", "submit", "cancel", "on", "back"}));

    auto* field = window->findChild<QLineEdit*>();
    ASSERT_TRUE(field);
    // Coming into the field selects its text, so the composition below replaces old.
    EXPECT_EQ(field->selectedText(), "old");
    robot::compose("ni");
    text.set("from elsewhere");                    // must not end what is being composed
    QCoreApplication::processEvents();
    // Text being composed is not part of text() yet, and the value set from outside must wait.
    EXPECT_EQ(field->text(), "");
    robot::compose("", "你");
    // What was composed wins over the value set meanwhile. After that, changes from outside reach
    // the field again.
    EXPECT_EQ(*text, "你");
    text.set("new");
    EXPECT_TRUE(test::waitFor([&] { return field->text() == "new"; }));
}

// As when a commit takes its message while the next one is begun behind it.
TEST_F(Controls, FieldsGiveUpWhatIsTakenWhileSomebodyComposes) {
    Observed<QString> text = QString("First. ");
    show(TextField{.text = text});
    auto* field = window->findChild<QLineEdit*>();
    ASSERT_TRUE(field);
    giveFocus(field);
    // Puts the cursor behind the text without selecting it, so that the composition adds to it and
    // does not replace it.
    field->end(false);
    robot::compose("ni");
    // Emptying is let through in the middle of a composition, unlike another text in the test
    // above. Otherwise the result would be the old message with the new character behind it.
    text.set("");
    QCoreApplication::processEvents();
    robot::compose("", "你");
    EXPECT_EQ(*text, "你");
    EXPECT_EQ(field->text(), "你");
}

// A file manager would delete what was "moved".
TEST_F(Controls, FieldsTakeCopiesOfWhatOtherProgramsGive) {
    Observed<QString> text = QString();
    show(TextField{.text = text});
    QMimeData given;
    given.setText("given");
    // Shift asks for a move and the source allows it. The field must still report a copy, since
    // the source acts on the reported action.
    QDropEvent drop({5, 5}, Qt::CopyAction | Qt::MoveAction, &given, Qt::LeftButton, Qt::ShiftModifier);
    window->findChild<QLineEdit*>()->event(&drop);
    EXPECT_EQ(*text, "given");
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
}

TEST_F(Controls, FiltersLeadToTheirRowsAndEscapeClearsThemFirst) {
    struct Panel : Component {
        Observed<QString>* text;
        int* visits;
        FocusToken token;
        View body() { return inBox({.text = *text, .focusToken = token}, [this] { ++*visits; }); }
    };
    Observed<QString> text;
    int visits = 0;
    show(Panel{.text = &text, .visits = &visits, .token = FocusToken::next()});
    ASSERT_TRUE(test::waitFor([&] { return dynamic_cast<QLineEdit*>(focusedView(window.get())); }));
    const auto wish = FocusToken::next();          // of rows that have not been found yet
    // Typing settles where the keyboard belongs, so the older wish of the rows for it is closed.
    press("a");
    EXPECT_EQ(*text, "a");
    EXPECT_FALSE(wish.isOpen()) << "who goes on typing keeps the keyboard";
    const auto next = FocusToken::next();
    const QWidget* field = focusedView(window.get());
    robot::click(window.get(), mapped(field->rect().center(), field, window.get()));
    EXPECT_FALSE(next.isOpen()) << "and who clicks there again, too";
    press("⇥");
    EXPECT_EQ(focusedView(window.get()), field) << "not the button that clears it, and goes with that";
    // The first Escape just clears the filter. With an empty one, Escape, Down and Return lead to
    // the rows, which makes three visits.
    press("⎋");
    EXPECT_EQ(*text, "");
    EXPECT_EQ(visits, 0);
    for (auto key : {"⎋", "↓", "↩"}) press(key);
    EXPECT_EQ(visits, 3);
}

// ---------------------------------------------------------------------------------------------------- Buttons

TEST_F(Controls, ButtonsAreToldByTheirTextsOrAName) {
    Probe probe(VStack({PlainButton{.label = Text("Pull"), .action = [] {}},
                        PlainButton{.label = Gap(5), .name = "Close", .action = [] {}}}),
                {200, 200});
    QStringList names;
    // Whatever is not a button gets a text of its own here, so a stray element would fail the
    // comparison. The gap has no text to be told by and needs the name.
    for (auto& each : spoken(*probe.host().tree().root)) names << (each.role == Role::Button ? each.name : "no button");
    EXPECT_EQ(names, QStringList({"Pull", "Close"}));
}

TEST_F(Controls, ButtonsLookPressedOnlyWhileLettingGoWouldClick) {
    int clicks = 0;
    Probe probe(VStack({PlainButton{.label = Text("Pull"), .action = [&] { clicks++; }}, Text("below")}), {100, 100});
    const QPointF on = probe.find("Pull").frame().center(), below = probe.find("below").frame().center();
    probe.hover(on);
    const QImage rests = probe.picture();
    probe.press(on);
    const QImage pressed = probe.picture();
    EXPECT_NE(pressed, rests);
    // Pressed and then dragged off: the look goes back at once, because letting go there would not
    // click, and returns with the pointer.
    probe.move(below);
    EXPECT_EQ(probe.picture(), rests);
    probe.move(on);
    EXPECT_EQ(probe.picture(), pressed);
    probe.move(below);
    probe.release(below);
    EXPECT_EQ(clicks, 0);
    probe.click(on);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(probe.picture(), rests);
}

// A button whose action puts another one in its place, where the second half of a double click
// would meet it.
struct PullOrStop : Component {
    QStringList* done;
    State<bool> pulls = false;

    View body() {
        const auto button = [this](const QString& title, bool next) {
            // Title and next are captured by value, as the action runs long after body() has
            // returned.
            return PlainButton{.label = Text(title), .action = [=, this] { *done << title, pulls = next; },
                               .takesDoubleAsOne = true};
        };
        return pulls ? VStack({button("Stop", false)}) : VStack({button("Pull", true)});
    }
};

TEST_F(Controls, ASecondClickDoesNotMeetWhatHasTakenAButtonsPlace) {
    QStringList done;
    Probe probe(PullOrStop{.done = &done}, {100, 100});
    probe.find("Pull").click({}, 2);
    EXPECT_EQ(done, QStringList("Pull"));
    probe.find("Stop").click({}, 2);
    EXPECT_EQ(done, QStringList({"Pull", "Stop"}));
    probe.find("Pull").click();
    EXPECT_EQ(done.size(), 3);
}

// ---------------------------------------------------------------------------------------------------- Matches

TEST_F(Controls, MatchesAreMarkedByWholeCharacters) {
    // Puts brackets around each run in the accent colour, so neighbouring marks show as one pair.
    auto marked = [](const QString& text, const QList<int>& positions, int offset) {
        QString result;
        for (auto& run : highlightMatches(text, positions, offset, Qt::black, 13)) {
            result += run.color == chrome().accent ? "[" + run.text + "]" : run.text;
        }
        return result;
    };
    // The text begins at 5 of a longer one to which the positions belong: 5 becomes 0, the r, and
    // 12 becomes 7, the m. Position 0 lies before it, and the second 5 changes nothing.
    EXPECT_EQ(marked("readme.md", {0, 12, 5, 5}, 5), "[r]eadme.[m]d");
    EXPECT_EQ(marked("größe", {2, 3, 4, 7, 99}, 0), "gr[öß]e");      // 3 lies inside the ö, 7 behind the end
    EXPECT_EQ(marked("a👩‍💻b", {1, 5, 12}, 0), "a[👩‍💻b]");
    EXPECT_EQ(marked("", {0}, 0), "");
}

}  // namespace
}  // namespace qorv
