/*
 * Renders the canvas into images and compares pixels, so that errors of painting show up without
 * stored reference pictures. Each canvas test sets up modes, wrapping or marks, shows a diff and
 * calls settle, which lays out and paints. The expected picture comes from the canvas itself: a
 * full rendering, a neighbouring pixel or the ground of an unchanged row. The last test needs no
 * window and checks the arithmetic behind the colours of changes left out of a commit.
 */
#include "support.h"

namespace qorv {
namespace {

using CanvasPainting = CanvasTest;

// Row 6 begins the first change on both sides: one line on the left, rows 6 and 7 on the right.
// The second change has three lines on the left and none on the right.
QStringList sample() {
    return numbered(" ", 6) + QStringList{"-const old = 1;", "+const new = 2;", "+more"} + numbered(" ", 20) + numbered("-", 3) +
           numbered(" ", 30);
}

// A blinking caret repaints a few pixels of a frame: they must be the same as before.
TEST_F(CanvasPainting, PartsLookLikeTheWhole) {
    canvas->setShowsRevertButtons(true);
    canvas->setFoldsUnchanged(true);
    for (const bool wraps : {false, true}) {
        for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified, CanvasMode::single}) {
            canvas->setWrapsLines(wraps);
            show(sample(), mode);
            container->scrollToY(31, false);
            canvas->setSelection(TextSelection{Side::right, {3, 2}, {8, 1}});
            canvas->setFocusedHunk(0);
            for (const int ratio : {1, 2}) {
                const QImage whole = settle(ratio);
                QImage parts = whole;
                for (const QRect part : {QRect(0, 0, 50, 33), {300, 100, 2, 18}, {400, 51, 90, 200}, {700, 1, 80, 399}}) {
                    // parts starts as a copy of whole, so a difference can come only from a
                    // repainted piece. Without DrawWindowBackground the canvas must paint its
                    // ground itself.
                    canvas->render(&parts, part.topLeft(), part, QWidget::DrawChildren);
                }
                EXPECT_EQ(parts, whole) << int(mode) << ratio;
            }
        }
    }
}

// Where a desktop enlarges everything by a half, the strip between the panes may end within a pixel.
TEST_F(CanvasPainting, ChangesLeadFromPaneToPaneWithoutASeam) {
    show(numbered("+", 10), CanvasMode::sideBySide);
    for (const double fraction : {0.4, 0.401, 0.402, 0.403}) {
        canvas->setSplitFraction(fraction);
        const QImage picture = settle(1.5);
        // Both are device pixels, hence the factor 1.5; 3.5 lines down is the middle of row 3,
        // inside the ten added lines.
        const int edge = int(canvas->connectorFrame()->right() * 1.5), y = int(3.5 * lineHeight() * 1.5);
        for (int x = edge - 4; x < edge + 4; x++) EXPECT_EQ(picture.pixel(x, y), picture.pixel(edge + 4, y)) << x - edge;
    }
}

TEST_F(CanvasPainting, FitsIntoAnySize) {
    canvas->setShowsRevertButtons(true);
    canvas->setConflicts({{.start = 1, .middle = 2, .end = 3}});
    for (const bool wraps : {false, true}) {
        canvas->setWrapsLines(wraps);
        for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified}) {
            show(sample(), mode);
            for (const QSize size : {QSize(1, 1), {2, 2}, {30, 400}, {60, 9}, {130, 60}, {3000, 5}}) {
                container->resize(size);
                // Far beyond any end, so the tiny sizes are tried at the last scroll position too.
                container->scrollToY(1e9, false);
                settle();
                canvas->updateHover(QPointF(1, 1));
                for (const Side pane : {Side::left, Side::right}) EXPECT_GE(canvas->textFrame(pane).width(), 0);
            }
        }
    }
}

TEST_F(CanvasPainting, ShowsWhatWasChosenAndWhatIsLeftOut) {
    show(sample(), CanvasMode::sideBySide);
    const auto groundOf = [&](Side pane, int row) {
        const QRectF frame = canvas->textFrame(pane);
        // 20 short of the right edge lies beyond these short lines, so the pixel shows the ground
        // and no letter.
        return settle().pixelColor(int(frame.right()) - 20, int(pointOf(pane, row, 0).y()));
    };
    const QColor plain = groundOf(Side::right, 0), changed = groundOf(Side::right, 6);
    EXPECT_EQ(plain, canvas->theme.background);
    EXPECT_NE(changed, plain);
    EXPECT_EQ(groundOf(Side::left, 6), changed);
    // The ticks list the lines that are left out: row 6 changes its colour while row 7 of the same
    // change keeps it.
    canvas->setCommitTicks(CommitTicks{.added = {6}});
    const QColor leftOut = groundOf(Side::right, 6);
    EXPECT_NE(leftOut, changed);
    EXPECT_NE(leftOut, plain);
    EXPECT_EQ(groundOf(Side::right, 7), changed);
    canvas->setFocusLine(SourceLine{Side::right, 0});
    EXPECT_NE(groundOf(Side::right, 0), plain);
    EXPECT_EQ(groundOf(Side::left, 0), plain);

    canvas->delegate = nullptr;
    container->show(std::make_shared<DiffDocument>(DiffDocument::Message{"Binary file", ""}), CanvasMode::sideBySide, false);
    const QImage empty = settle();
    QImage background = empty;
    background.fill(canvas->theme.background);
    EXPECT_EQ(empty, background);
}

TEST(CommitTicks, TellHowMuchOfAChangeIsIncluded) {
    const Hunk hunk{4, 2, 4, 3};
    const auto inclusion = [&](const CommitTicks& ticks) { return ticks.inclusionOf(hunk); };
    EXPECT_EQ(inclusion({}), Inclusion::on);
    EXPECT_EQ(inclusion({.included = false}), Inclusion::off);
    // These lines lie just outside the change at either end, so they must not count.
    EXPECT_EQ(inclusion({.removed = {3, 6}, .added = {3, 7}}), Inclusion::on);
    EXPECT_EQ(inclusion({.removed = {5}}), Inclusion::mixed);
    // All five lines are left out; 7 to 9 belong to no part of it and do not matter.
    EXPECT_EQ(inclusion({.removed = {4, 5}, .added = {4, 5, 6, 7, 8, 9}}), Inclusion::off);
}

}  // namespace
}  // namespace qorv
