// Mouse, wheel and keys in a real window.

#include "support.h"

#include "editing/WordRange.h"
#include "git/history/LineAnnotations.h"
#include "platform/windows/focus.h"
#include "support/text_alone.h"

#include <QMouseEvent>

namespace qorv {
namespace {

using CanvasPointing = CanvasTest;
using robot::click;

// The first place is where the selection was begun and the second where it ends, so a backward
// selection has the later place first.
TextSelection selected(int fromRow, int fromColumn, int toRow, int toColumn, Side pane = Side::right) {
    return {pane, {fromRow, fromColumn}, {toRow, toColumn}};
}

TEST_F(CanvasPointing, SelectsByClicksAndDrags) {
    show({" foo_bar(x) + 1", " second", "-old", "+new"}, CanvasMode::sideBySide);
    auto* w = window.get();
    click(w, pointOf(Side::right, 0, 2), 2);
    EXPECT_EQ(canvas->selection, selected(0, 0, 0, 7));
    // Two points to the left of column 7 is still on the last letter of foo_bar.
    click(w, pointOf(Side::right, 0, 7) - QPointF(2, 0), 2);
    EXPECT_EQ(canvas->selection, selected(0, 0, 0, 7)) << "the end of a word belongs to it";
    // Two points to the right is on the bracket, which is taken alone as columns 7 to 8.
    click(w, pointOf(Side::left, 0, 7) + QPointF(2, 0), 2);
    EXPECT_EQ(canvas->selection, selected(0, 7, 0, 8, Side::left));
    // Three clicks take the line, here the six letters of "second", without running on into the
    // next row.
    click(w, pointOf(Side::right, 1, 2), 3);
    EXPECT_EQ(canvas->selection, selected(1, 0, 1, 6));
    // Shift keeps the start at row 1, column 0 and moves only the end, so the selection now runs
    // backwards.
    click(w, pointOf(Side::right, 0, 4), 1, Mod::Shift);
    EXPECT_EQ(canvas->selection, selected(1, 0, 0, 4));
    click(w, pointOf(Side::left, 0, 4), 1, Mod::Shift);
    EXPECT_FALSE(canvas->selection) << "the other pane begins anew, and a click alone selects nothing";
    robot::drag(w, pointOf(Side::right, 0, 3), pointOf(Side::right, 1, 2));
    EXPECT_EQ(canvas->selection, selected(0, 3, 1, 2));
    robot::drag(w, pointOf(Side::left, 0, 3), pointOf(Side::right, 2, 2));
    EXPECT_EQ(canvas->selection->pane, Side::left) << "a selection stays in its pane";
}

TEST_F(CanvasPointing, ADragOutsideScrolls) {
    FakeClock clock;
    show(numbered(" ", 500), CanvasMode::single);
    // The window is 400 high, so the drag ends 100 below the view.
    robot::drag(window.get(), pointOf(Side::right, 3, 0), {300, 500});
    EXPECT_GT(canvas->scrollOrigin.y(), 0);
    const double reached = canvas->scrollOrigin.y();
    // The release must also stop the scrolling: a further second of the fake clock may not move
    // the text.
    clock.advance(std::chrono::seconds(1));
    EXPECT_EQ(canvas->scrollOrigin.y(), reached) << "it goes on after the release";
}

TEST_F(CanvasPointing, ADragBesideLongLinesScrollsSideways) {
    show({" " + u"word "_qs.repeated(100), " short"}, CanvasMode::single);
    // The first line is 500 letters long and runs out of the 780 wide window, so a pointer near
    // the right edge has more text to reach.
    robot::drag(window.get(), pointOf(Side::right, 0, 3), {775, pointOf(Side::right, 0, 0).y()});
    EXPECT_GT(canvas->scrollOrigin.x(), 0);
    container->scrollToX(0);
    // The same drag on the short line, whose end is already in view, must leave the text where it
    // is.
    robot::drag(window.get(), pointOf(Side::right, 1, 3), {775, pointOf(Side::right, 1, 0).y()});
    EXPECT_EQ(canvas->scrollOrigin.x(), 0) << "there is nothing more to select";
}

TEST_F(CanvasPointing, ADragAfterADoubleClickTakesWholeWords) {
    show({" one two three four", " five six seven"}, CanvasMode::single);
    // Sends single events, so that the selection can be read between movements while the button
    // stays down.
    const auto send = [&](QEvent::Type type, QPointF at) {
        QMouseEvent event(type, at, canvas->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(canvas, &event);
    };
    // Column 9 is inside "three", which covers columns 8 to 13.
    send(QEvent::MouseButtonDblClick, pointOf(Side::right, 0, 9));
    EXPECT_EQ(canvas->selectedText(), "three");
    // Column 6 of the second row is inside "six"; the selection runs to the end of that word, not
    // to the pointer.
    send(QEvent::MouseMove, pointOf(Side::right, 1, 6));
    EXPECT_EQ(canvas->selectedText(), "three four\nfive six");
    // Going back before the first word takes "two" whole and still keeps "three", the word that
    // was clicked.
    send(QEvent::MouseMove, pointOf(Side::right, 0, 5));
    EXPECT_EQ(canvas->selectedText(), "two three");
    send(QEvent::MouseButtonRelease, pointOf(Side::right, 0, 5));
}

TEST_F(CanvasPointing, EscapeEndsADrag) {
    FakeClock clock;
    show(numbered(" ", 500), CanvasMode::single);
    const auto send = [&](QEvent::Type type, QPointF at) {
        QMouseEvent event(type, at, canvas->mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(canvas, &event);
    };
    send(QEvent::MouseButtonPress, pointOf(Side::right, 3, 0));
    // 50 below the view. No further movement is sent, so the scrolling that follows must be driven
    // by time alone.
    send(QEvent::MouseMove, {300, 450});
    clock.advance(std::chrono::milliseconds(300));
    const double reached = canvas->scrollOrigin.y();
    EXPECT_GT(reached, 200) << "the pointer rests outside";
    robot::press(window.get(), "⎋");
    // The button has not been released, so only Escape can have stopped the scrolling.
    clock.advance(std::chrono::seconds(1));
    EXPECT_EQ(canvas->scrollOrigin.y(), reached);
}

TEST_F(CanvasPointing, ButtonsActWhenReleasedWherePressed) {
    canvas->setShowsRevertButtons(true);
    canvas->setCommitTicks(CommitTicks{});
    show({" a", "+new", " b", "-gone", " c"}, CanvasMode::sideBySide);
    // Hunk 0 is the added line and hunk 1 the removed one. Both centres are taken before any
    // click, while the buttons are sure to stand there.
    const QPointF revert = button(CanvasButton::revert, 1)->frame.center(), tick = button(CanvasButton::tick, 0)->frame.center();
    // A press on a button that ends elsewhere must neither act nor turn into a selection of text.
    robot::drag(window.get(), revert, {300, 300});
    EXPECT_EQ(owner.told, QStringList());
    EXPECT_FALSE(canvas->selection);
    click(window.get(), revert);
    click(window.get(), tick);
    EXPECT_EQ(owner.told, QStringList({"revert 1", "tick 0"}));
    EXPECT_EQ(canvas->hunkAt(tick), 0);
}

// Only the sanitizers notice a text that is read after it has gone.
TEST_F(CanvasPointing, ThePointerLeavesAButtonWhoseTextHasGone) {
    canvas->setShowsRevertButtons(true);
    show({" a", "+new", " b"}, CanvasMode::sideBySide);
    robot::move(window.get(), button(CanvasButton::revert, 0)->frame.center());
    // The document goes away while the pointer is still on its button; the next movement has to
    // leave that button without the document.
    container->show(nullptr, CanvasMode::sideBySide, false);
    robot::move(window.get(), {300, 300});
    EXPECT_EQ(canvas->toolTip(), QString());
}

TEST_F(CanvasPointing, ConflictsAreSettledByTheirButtons) {
    const QStringList lines{"<<<<<<< HEAD", "a", "=======", "b", ">>>>>>> Stashed <changes>"};
    container->show(test::textAlone(lines), CanvasMode::sideBySide, false);
    canvas->setConflicts(ConflictBlock::parse(lines));
    // The container is called directly here, without the painting that the fixture's show does, so
    // it has to be asked for before the buttons can be clicked.
    settle();
    QList<CanvasButton> buttons = canvas->shownButtons();
    // Sorted from left to right, so that the expected answers below follow the order on the
    // screen.
    std::ranges::sort(buttons, {}, [](auto& each) { return each.frame.left(); });
    ASSERT_EQ(buttons.size(), 3);
    QStringList tips;
    for (auto& each : buttons) {
        click(window.get(), each.frame.center());
        // Removes the markup of the tip. A label put in unescaped would lose its "<changes>" here
        // too, so finding "&lt;changes&gt;" below proves that it was escaped.
        tips.append(canvas->toolTip().remove(QRegularExpression("<[^>]*>")));
    }
    EXPECT_EQ(owner.told, QStringList({"choose 0 0", "choose 0 1", "choose 0 2"}));
    EXPECT_EQ(tips, QStringList({"HEAD", "Stashed &lt;changes&gt;", ""}));
}

TEST_F(CanvasPointing, ButtonsOfAConflictLeaveItsMarkersFree) {
    const QStringList lines{"<<<<<<< HEAD", "a", "=======", "b", ">>>>>>> side"};
    const auto ends = [&] {
        QList<double> ends;
        // The size of the list so far is the row of the next line, so each entry is the x at which
        // the text of that row ends.
        for (const QString& each : lines) ends.append(pointOf(Side::right, int(ends.size()), int(each.size())).x());
        return ends;
    };
    for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified}) {
        // The markers are added lines, so the right side reads exactly like lines above, which the
        // conflict was parsed from.
        show({"+<<<<<<< HEAD", " a", "+=======", "+b", "+>>>>>>> side"}, mode);
        canvas->setConflicts(ConflictBlock::parse(lines));
        for (const int width : {1400, 800, 580, 340}) {
            if (width < 500 && mode == CanvasMode::sideBySide) continue;   // so narrow it is never shown side by side
            container->resize(width, 400);
            settle();
            ASSERT_EQ(canvas->shownButtons().size(), 3) << width;
            for (const CanvasButton& each : canvas->shownButtons()) {
                // The view is not scrolled and no line is removed, so the height divided by the
                // line height gives the row in both modes.
                const int row = int(each.frame.center().y() / lineHeight());
                EXPECT_GT(each.frame.left(), ends()[row]) << width << " row " << row;
            }
        }
    }
}

TEST_F(CanvasPointing, ALongChangeKeepsItsButtonsInSight) {
    canvas->setShowsRevertButtons(true);
    for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified}) {
        // The change covers rows 40 to 99 and is taller than the view, so its middle and its ends
        // are each passed while scrolling.
        show(numbered(" ", 40) + numbered("+", 60) + numbered(" ", 100), mode);
        double lastY = 1e9;
        for (double y = 0; y < 140 * lineHeight(); y += 11) {
            container->scrollToY(y, false);
            settle();
            // Where the change begins and ends in the view; top goes negative once its first line
            // has been scrolled out.
            const double top = canvas->screenRow(40, Side::right) * lineHeight() - canvas->viewport().rightY;
            const double bottom = top + 60 * lineHeight();
            const auto* shown = button(CanvasButton::revert, 0);
            // Demands a button only where at least 25 of the change is still in view below the
            // upper edge, or it begins 20 or more above the lower edge. In the narrow zones
            // beyond, nothing is checked.
            if (bottom > 25 && top < 380) {
                ASSERT_TRUE(shown) << y;
                // The button stays 3 below the upper edge until the end of the change pushes it
                // out: with bottom at 26 it may stand at 1.
                EXPECT_GE(shown->frame.top(), std::min(3.0, bottom - 25));
                EXPECT_LE(shown->frame.bottom(), bottom);
                // Scrolling down may only hold the button or move it up; lastY starts huge so that
                // the first one passes.
                EXPECT_LE(shown->frame.top(), lastY);
                lastY = shown->frame.top();
            } else if (bottom < 0 || top > 400) {
                // Only the unified view has to drop the button of a change that is out of sight.
                EXPECT_FALSE(shown && canvas->isUnified());
            }
        }
    }
}

// Added and removed lines move the panes apart, so that other changes stand at the same height.
TEST_F(CanvasPointing, ButtonsStandBesideTheLinesTheyAreAbout) {
    canvas->setShowsRevertButtons(true);
    canvas->setCommitTicks(CommitTicks{});
    const QStringList same{" same"};
    // Six changes with a single common line between them, so that their buttons crowd together.
    show(numbered(" ", 20) + numbered("+", 9) + same + numbered("-", 7) + same + numbered("+", 2) + same +
             QStringList{"-a", "+b"} + same + numbered("-", 12) + same + numbered("+", 1) + numbered(" ", 40),
         CanvasMode::sideBySide);
    for (double y = 0; y < 70 * lineHeight(); y += 7) {
        container->scrollToY(y, false);
        settle();
        // Each kind is checked for itself, since a tick and a revert button of one change may
        // stand at the same height.
        for (const auto kind : {CanvasButton::tick, CanvasButton::revert}) {
            double end = -1e9;
            for (const CanvasButton& each : canvas->shownButtons()) {
                if (each.kind != kind) continue;
                // Also relies on shownButtons listing the buttons of a kind from top to bottom.
                EXPECT_GE(each.frame.top(), end) << "they lie on each other";
                end = each.frame.bottom();
                const Range lines = canvas->document->hunks[each.index].lines(Side::right);
                const double top = lines.from * lineHeight() - canvas->viewport().rightY;
                if (top < lineHeight()) continue;  // it leaves the view
                // A change that only removes lines has no row on the right, so its button is
                // centred on the boundary where they were; otherwise it is centred on the first
                // line.
                const double middle = top + (lines.isEmpty() ? 0 : lineHeight() / 2);
                EXPECT_NEAR(each.frame.center().y(), middle, 1) << each.index << " at " << y;
            }
        }
    }
}

// Nothing stands above the first line: the buttons of a deleted file were cut in half there.
TEST_F(CanvasPointing, ButtonsOfLinesRemovedAtTheTopStandWhole) {
    canvas->setShowsRevertButtons(true);
    canvas->setCommitTicks(CommitTicks{});
    for (const auto& diff : {QStringList{"-gone"}, QStringList{"-gone", " stays", "+new"}}) {
        show(diff, CanvasMode::sideBySide);
        // Centred on the boundary as in the test above, the button would have its middle at height
        // 0 and half of it out of view.
        EXPECT_GE(button(CanvasButton::tick, 0)->frame.top(), 0);
        EXPECT_GE(button(CanvasButton::revert, 0)->frame.top(), 0);
    }
}

TEST_F(CanvasPointing, TheDividerFollowsAndReturns) {
    show(numbered(" ", 5), CanvasMode::sideBySide);
    QList<std::optional<double>> placed;
    container->onDividerPlaced = [&](std::optional<double> x) { placed << x; };
    // Off the centre, 100 lower, but still on the strip between the panes.
    const QPointF grip = canvas->connectorFrame()->center() + QPointF(0, 100);
    robot::drag(window.get(), grip, grip + QPointF(-150, 0));
    EXPECT_NEAR(canvas->connectorFrame()->center().x(), grip.x() - 150, 1);
    // What is reported is the left edge of the strip, not the place of the pointer.
    EXPECT_EQ(placed.last(), canvas->connectorFrame()->left());
    click(window.get(), canvas->connectorFrame()->center() + QPointF(0, 100), 2);
    EXPECT_EQ(canvas->splitFraction, 0.5);
    // With equal panes the strip's centre is at 362 + 22 = 384; after the drag (384 - 150 - 22) /
    // 724 is about 0.293, so "split 29". As this is the first note, no share from the middle of
    // the drag was told.
    EXPECT_EQ(owner.told.first(), QString("split %1").arg(std::round(100 * (grip.x() - 150 - 22) / (780 - 56))));
    EXPECT_EQ(owner.told.last(), "reset 50");
    canvas->setMode(CanvasMode::unified);
    // A unified view has no divider, which is reported as an empty optional.
    EXPECT_FALSE(placed.last());
}

TEST_F(CanvasPointing, TheRulerBringsAPlaceToTheMiddle) {
    show(numbered(" ", 1000), CanvasMode::single);
    click(window.get(), {775, 200});
    // The line at half the height of the view, which a click halfway down the ruler must bring
    // near the middle of the 1000 lines.
    const double middle = (canvas->scrollOrigin.y() + 200) / lineHeight();
    EXPECT_NEAR(middle, 1003 / 2.0, 2);
}

TEST_F(CanvasPointing, ReadersScrollByKeys) {
    // Without animation a key press has its full effect at once and the position can be read
    // straight after it.
    qorv::fakes().animation = false;
    show(numbered(" ", 1000), CanvasMode::single);
    giveFocus(canvas);
    // A page is two lines less than the view, so some text stays in sight from one page to the
    // next.
    const double page = 400 - 2 * lineHeight();
    struct Case {
        const char16_t* keys;
        double y;
    };
    // The cases build on each other: Space goes on from the first page and ⇧Space returns to it.
    // Their order matters.
    for (const auto& [keys, y] : {Case{u"⌘↓", container->farthestY()},
                                  {u"⌘↑", 0},
                                  {u"⇟", page},
                                  {u"Space", 2 * page},
                                  {u"⇧Space", page},
                                  {u"↓", page + 3 * lineHeight()},
                                  {u"↖", 0},
                                  {u"↘", container->farthestY()}}) {
        robot::press(window.get(), QString::fromUtf16(keys));
        EXPECT_EQ(canvas->scrollOrigin.y(), y) << QString::fromUtf16(keys).toStdString();
    }
    robot::press(window.get(), "⎋");
    // Escape reaches the owner when there is nothing to stop, and none of the scrolling keys
    // before it was passed on.
    EXPECT_EQ(owner.told, QStringList({"escape"}));
}

TEST_F(CanvasPointing, BlameIsHoveredAndOpened) {
    show(numbered(" ", 9), CanvasMode::sideBySide);
    LineAnnotations blame;
    blame.entries = {{.label = "2024-05-17 Ada"}, {.label = "2025-01-02 Bo"}};
    // One entry per line of the file, an index into entries; -1 is a line without a note.
    blame.lines = {0, 0, 1, 1, -1, 0, 0, 0, 0};
    canvas->setAnnotations(std::make_shared<LineAnnotations>(blame));
    settle();
    const double x = canvas->paneFrame(Side::right).left() + 20;
    // 1.5 lines down is the middle of row 1, which belongs to entry 0; the next movement reaches
    // row 2 and entry 1.
    robot::move(window.get(), {x, 1.5 * lineHeight()});
    robot::move(window.get(), {x, 2.5 * lineHeight()});
    click(window.get(), {x, 2.5 * lineHeight()});
    // The click ends the hovering before it opens the note. What the owner hears after these four
    // is left open.
    EXPECT_EQ(owner.told.mid(0, 4),
              QStringList({"hover 2024-05-17 Ada", "hover 2025-01-02 Bo", "hover nothing", "open 2025-01-02 Bo"}));
    EXPECT_FALSE(canvas->selection);

    blame.columns = 200;
    canvas->setAnnotations(std::make_shared<LineAnnotations>(blame));
    // However many columns the notes ask for, they may not take half of the pane.
    EXPECT_GT(canvas->textFrame(Side::right).width(), canvas->paneFrame(Side::right).width() / 2) << "the text keeps its room";
}

TEST_F(CanvasPointing, BlameThatIsCutTellsWhoItWas) {
    show(numbered(" ", 9), CanvasMode::sideBySide);
    const auto painted = [&](const QString& label) {
        LineAnnotations blame(200);
        blame.entries = {{.label = label}};
        blame.lines = QList<int>(9, 0);
        canvas->setAnnotations(std::make_shared<LineAnnotations>(blame));
        return settle();
    };
    const QString name = "Wolfgang Amadeus Mozart of Salzburg";
    const QImage whole = painted("2024-05-17 " + name);
    // Finds out how much of the name is painted by trying: a label cut by hand with one more
    // letter each time, until its picture equals that of the full label. If none fits, letters
    // reaches the whole length and the last check fails.
    int letters = 0;
    while (letters < name.size() && painted("2024-05 " + name.first(letters) + u'…') != whole) letters++;
    EXPECT_GT(letters, 4) << "who it was tells more than the day";
    EXPECT_LT(letters, name.size());
}

TEST_F(CanvasPointing, TheCursorTellsWhatLiesBelow) {
    FakeClock clock;
    canvas->setFoldsUnchanged(true);
    // The 100 equal lines before the change are folded from row 0 on, while row 98, close to the
    // change, stays readable.
    show(numbered(" ", 100) + QStringList{"+new"} + numbered(" ", 100), CanvasMode::sideBySide);
    const auto cursorAt = [&](QPointF point) {
        robot::move(window.get(), point);
        return canvas->cursor().shape();
    };
    EXPECT_EQ(cursorAt(pointOf(Side::right, 98, 2)), Qt::IBeamCursor);
    EXPECT_EQ(cursorAt(canvas->connectorFrame()->center()), Qt::SplitHCursor);
    EXPECT_EQ(cursorAt({775, 100}), Qt::ArrowCursor);
    EXPECT_EQ(cursorAt(pointOf(Side::right, 0, 0)), Qt::PointingHandCursor) << "a fold";
    // Opens the fold below the pointer and scrolls text there without moving the mouse; the cursor
    // may catch up within 100 ms.
    canvas->expandFold(0);
    container->scrollBy({0, 300});
    clock.advance(std::chrono::milliseconds(100));
    EXPECT_EQ(canvas->cursor().shape(), Qt::IBeamCursor) << "the text has moved, not the pointer";
    canvas->setCovered(true);
    EXPECT_EQ(canvas->cursor().shape(), Qt::ArrowCursor);
}

TEST(WordRange, TakesWhatADoubleClickMeans) {
    struct Case {
        const char16_t* text;
        int at, from, to;
    };
    // A place beyond the end counts as the last character, so 99 gives 9 to 10. At 7, between "r"
    // and the bracket, the following character is taken. Ideographs are split into words and not
    // joined with a letter of another script: the last case takes two of four.
    for (const auto& [text, at, from, to] : {Case{u"", 3, 0, 0},
                                             {u"foo_bar(x)", 2, 0, 7},
                                             {u"foo_bar(x)", 7, 7, 8},
                                             {u"foo_bar(x)", 99, 9, 10},
                                             {u"a 漢字é b", 3, 2, 4},
                                             {u"a 今天天气 b", 2, 2, 4}}) {
        // Says which text and place failed, as all cases share this line.
        EXPECT_EQ(wordRange(QString::fromUtf16(text), at), std::pair(from, to)) << QString::fromUtf16(text).toStdString() << at;
    }
}

}  // namespace
}  // namespace qorv
