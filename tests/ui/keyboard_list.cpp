/*
 * Drives a keyboard list with real key presses, clicks, drags and drops, and compares what it
 * selected and what it told its owner. The fixture holds the state that the list is bound to, and
 * a small panel builds the list from it, with callbacks that append a line to one shared record. A
 * test sets what cannot be selected, and any selection to open with, before it shows the rows. It
 * then acts and compares the record, where order and number of entries count, or the selection
 * written as text.
 */
#include "support.h"

#include "platform/input/drag.h"
#include "platform/windows/focus.h"
#include "ui/controls/KeyboardList.h"

#include <QMenu>

namespace qorv {
namespace {

using namespace view;

struct Row {
    QString id;
};

QString text(const std::optional<QString>& id) { return id.value_or("-"); }
// A QSet has no fixed order, so the ids are sorted to make the text comparable.
QString text(const QSet<QString>& ids) {
    QStringList sorted(ids.cbegin(), ids.cend());
    std::ranges::sort(sorted);
    return sorted.join(' ');
}

// Rows named a, b, c …; those in `fixed` cannot be selected.
struct Lists : UiTest {
    struct Panel : Component {
        Lists* test;
        View body() {
            return KeyboardList<Row>{
                .rows = *test->rows,
                .selection = test->selection,
                .multiSelection = test->several ? Binding<QSet<QString>>(test->all) : Binding<QSet<QString>>(),
                .focusToken = *test->token,
                .name = "rows",
                .onKey = [this](const InputEvent& event, const Row* row) {
                    // The id follows the key without a space, and "-" stands for no current row: x
                    // on row b is recorded as "key xb".
                    test->told << "key " + event.base + text(row ? std::optional(row->id) : std::nullopt);
                    return true;
                },
                .onClick = [this](const Row& row) { test->told << "click " + row.id; },
                .onDoubleClick = [this](const Row& row) { test->told << "double " + row.id; },
                .onLastRowAppear = [this] { test->told << "last"; },
                .canSelect = [this](const Row& row) { return !test->fixed.contains(row.id); },
                .menu = [this](const Row& row) { return test->told << "menu " + row.id, Menu{{.title = "Open", .run = [] {}}}; },
                .dragURLs = [this](const Row& row) {
                    // Only row a has a file to give. The others return an empty list, so that a
                    // drag from them comes to nothing.
                    return test->told << "drag " + row.id, row.id == "a" ? QStringList("/a") : QStringList();
                },
                .drop = ListDrop<Row>{
                    .outline = [this](const Row& row, const QStringList&) {
                        // No outline means that the row takes no drop, so nothing is performed on
                        // it.
                        return test->fixed.contains(row.id) ? std::nullopt : std::optional(row.id);
                    },
                    .perform = [this](const Row& row, const QStringList& paths) {
                        test->told << paths.join(' ') + " on " + row.id;
                    },
                },
                .content = [](const Row& row, bool, bool) { return Text(row.id); },
            };
        }
    };

    // Shows the rows in a window too low for more than four and a half of them, then gives the
    // list the keyboard and waits until it has it, since keys pressed earlier would not reach it.
    // The record is cleared at the end because showing the rows can already add to it, for
    // instance when the last one is in sight from the start. A selection set before the call is
    // left alone.
    void begin(const QString& names, bool many = true) {
        QList<Row> list;
        for (auto& name : names.split(' ', Qt::SkipEmptyParts)) list << Row{name};
        rows.set(list);
        several = many;
        show(Panel{.test = this}, {200, 110});     // four rows and a half
        token.set(FocusToken::next());
        test::waitFor([&] { return !focusName(window.get()).isEmpty(); });
        told.clear();
    }
    // Writes the current row, then the selected ones if several are allowed: "c: a b c" is c as
    // the current row among three.
    QString state() { return text(*selection) + (several ? ": " + text(*all) : ""); }

    Observed<QList<Row>, Always> rows;
    Observed<std::optional<QString>> selection;
    Observed<QSet<QString>> all;
    Observed<FocusToken> token;
    // Holds the ids in one string and is searched with contains(), which works because the ids are
    // single letters.
    QString fixed;
    bool several = true;
    QStringList told;
};

TEST_F(Lists, MoveTheSelectionByKeys) {
    const QString alphabet = "a b c d e f g h i j k l m n o p q r s t u v w x y z";
    struct Case {
        QString rows, fixed, from, keys, expected;
    };
    // With nothing selected, or an id that is gone, down starts at the first row and up at the
    // last. A page is 12 rows, counted from just outside the list: from nowhere down it ends at l,
    // the 12th, from nowhere up at o, the 12th from the end, and from c at o. A page longer than
    // the list stops at its last row. If no row can be selected, the selection stays empty.
    const Case cases[] = {
        {"a b c", "", "", "↓", "a"},
        {"a b c", "", "", "↑", "c"},
        {"a b c", "", "gone", "↓", "a"},
        {"a b c", "", "c", "↓", "c"},              // no way round
        {"a b c", "", "b", "↖", "a"},
        {"a b c", "", "b", "↘", "c"},
        {alphabet, "", "", "⇟", "l"},
        {alphabet, "", "", "⇞", "o"},
        {alphabet, "", "c", "⇟", "o"},
        {"a b c", "", "", "⇟", "c"},
        {"a b c", "b", "a", "↓", "c"},             // past what cannot be selected
        {"a b c", "b", "c", "↑", "a"},
        {"a b c", "a", "c", "↖", "b"},             // and back inside at the ends
        {"a b c", "c", "a", "↘", "b"},
        {"a b c", "a", "b", "↑", "b"},
        {"a b c", "abc", "", "↓", "-"},
        {"", "", "", "↓", "-"},
    };
    for (auto& c : cases) {
        fixed = c.fixed;
        begin(c.rows, false);
        selection.set(c.from.isEmpty() ? std::nullopt : std::optional(c.from));
        press(c.keys);
        EXPECT_EQ(text(*selection), c.expected) << qPrintable(c.rows + " from " + c.from + " by " + c.keys);
        // Keys that move the selection must not be passed on to the owner, so at most the notice
        // about the last row may be on record. The x afterwards shows that other keys do arrive,
        // even with an empty list.
        EXPECT_TRUE(told.isEmpty() || told == QStringList("last"));
        told.clear();
        press("x");
        EXPECT_EQ(told.last().left(5), "key x");
    }
}

TEST_F(Lists, SelectSeveralRows) {
    begin("a b c d");
    click("a");
    click("c", Mod::Shift);
    EXPECT_EQ(state(), "c: a b c");
    press("⇧↑");
    EXPECT_EQ(state(), "b: a b");                  // the other end stays
    press("⇧↓");
    click("b", Mod::Command);
    EXPECT_EQ(state(), "c: a c");
    click("d", Mod::Command);
    EXPECT_EQ(state(), "d: a c d");
    // Clicks with Shift or Command change the selection but are not told, so the first plain click
    // is the only one recorded.
    EXPECT_EQ(told, QStringList("click a"));

    // An owner that moves the current row to c, which is among the selected, keeps the set. Moving
    // it to b, which is not, reduces the set to b alone.
    selection.set(QString("c"));                   // by the owner, inside and outside of those selected
    has("a");
    EXPECT_EQ(state(), "c: a c d");
    selection.set(QString("b"));
    has("a");
    EXPECT_EQ(state(), "b: b");
    click("b", Mod::Command);
    EXPECT_EQ(state(), "-: ");
    press("⌘A");
    EXPECT_EQ(state(), "-: a b c d");

    click("a");
    // Shift must now extend from d. If the list still held on to the a clicked before, the result
    // would be a b c and not c d.
    all.set({"d"});                                // another project comes, with a selection of its own
    selection.set(QString("d"));
    press("⇧↑");
    EXPECT_EQ(state(), "c: c d");
}

TEST_F(Lists, FollowASelectionThatMovedWhileTheyWereHidden) {
    // The current row c is not in the set {a, b}, so the set has to give way as soon as the list
    // is shown.
    all.set({"a", "b"});
    selection.set(QString("c"));
    begin("a b c");
    EXPECT_EQ(state(), "c: c");
}

TEST_F(Lists, SelectOneRowOnlyUnlessToldOtherwise) {
    begin("a b c", false);
    click("a");
    // With a single selection the modifiers add nothing: this click selects c just as a plain one
    // would.
    click("c", Mod::Shift);
    EXPECT_EQ(state(), "c");
    click("b", Mod::Command);
    EXPECT_EQ(state(), "b");
}

TEST_F(Lists, TellClicks) {
    fixed = "b";
    begin("a b c");
    click("a", {}, 2);
    click("b", {}, 2);
    // On a row that can be selected the second click is told as a double click. On b, which
    // cannot, it is told as another plain click, and the selection stays on a.
    EXPECT_EQ(told, QStringList({"click a", "double a", "click b", "click b"}));
    EXPECT_EQ(state(), "a: a");
}

TEST_F(Lists, ShowTheCurrentRowAndTellOfTheirEnd) {
    begin("a b c d e f g h");
    EXPECT_FALSE(has("h"));
    press("↘");
    EXPECT_TRUE(has("h"));
    EXPECT_EQ(told, QStringList("last"));
    // Going back to the top first takes the end out of sight. After the two new rows the end is j,
    // and reaching it must be told a second time.
    press("↖");
    rows.set(*rows + QList<Row>{{"i"}, {"j"}});
    press("↘");
    EXPECT_TRUE(has("j"));
    EXPECT_EQ(told, QStringList({"last", "last"}));
}

TEST_F(Lists, OpenWhereTheCurrentRowIs) {
    selection.set(QString("g"));
    begin("a b c d e f g h i j k l");
    EXPECT_TRUE(has("g"));
    EXPECT_FALSE(has("a"));
}

TEST_F(Lists, OpenTheMenuOfARow) {
    begin("a b c d");
    auto close = [] {
        for (auto* widget : QApplication::topLevelWidgets()) {
            if (qobject_cast<QMenu*>(widget)) widget->close();
        }
    };
    robot::click(window.get(), at("c"), 1, {}, Qt::RightButton);
    close();
    selection.set(QString("b"));
    has("b");
    // The menu key has no pointer position to go by, so the menu must be that of the selected row
    // b, not of c, which was clicked last.
    robot::pressMenuKey(window.get());
    close();
    EXPECT_EQ(told, QStringList({"menu c", "menu b"}));
}

TEST_F(Lists, GiveAndTakeTheirOwnRowsOnly) {
    fixed = "d";
    begin("a b c d");
    // Three pixels are too few for a drag and count as a click on a. Thirty pixels on b do ask for
    // its files, but as there are none, the gesture ends as a click. Only the drag from a to c
    // performs a drop, and files from elsewhere dropped on b leave no entry.
    robot::drag(window.get(), at("a"), at("a") + QPointF(3, 0));
    robot::drag(window.get(), at("b"), at("b") + QPointF(30, 0));  // has nothing to give
    robot::drag(window.get(), at("a"), at("c"));
    robot::drop(window.get(), at("b"), {"/elsewhere"});
    // Puts a file drag on record under the name of a list, then drops on a row. From "others" it
    // is refused for its origin, and from "rows" it is refused because d gives no outline, so
    // neither call adds to the record.
    auto drop = [&](const char* list, const char* to) {
        QPointF target = at(to);
        beginFileDrag(window.get(), {"/a"}, list, {}, {});         // ends at once without a screen, but is still on record
        robot::drop(window.get(), target, {"/other"});
    };
    drop("others", "b");
    drop("rows", "d");
    EXPECT_EQ(told, QStringList({"click a", "drag b", "click b", "drag a", "/a on c"}));
}

}  // namespace
}  // namespace qorv
