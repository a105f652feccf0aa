// Rows, lines and places of the canvas in all of its forms.

#include "support.h"

namespace qorv {
namespace {

using CanvasGeometry = CanvasTest;

// One text with all that makes places hard to find: lines long enough to wrap, tabs and blanks in
// front, wide characters, a combining accent, unchanged stretches to fold, and sides of unequal
// length.
QStringList sample() {
    const QString words = u"some words that go on and on, with 漢字 and e\u0301 in between, until they have to wrap "_qs;
    return numbered(" ", 30) + QStringList{"-    " + words.repeated(3), "-gone", "+    " + words.repeated(2)} +
           numbered(" ", 12) + numbered("+", 9) + QStringList{" \tindented " + words.repeated(3)} + numbered(" ", 30) +
           numbered("-", 40) + QStringList{" end"};
}

// Goes there and back: pointOf() tells where a column is painted, and textPositionAt() must lead
// from that point to the same row and the same x, in all twelve settings.
TEST_F(CanvasGeometry, EveryPlaceIsFoundWhereItIsPainted) {
    for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified, CanvasMode::single}) {
        for (const bool wraps : {false, true}) {
            for (const bool folds : {false, true}) {
                SCOPED_TRACE(QString("mode %1 wraps %2 folds %3").arg(int(mode)).arg(wraps).arg(folds).toStdString());
                canvas->setWrapsLines(wraps);
                canvas->setFoldsUnchanged(folds);
                show(sample(), mode);
                // Steps of 150 are smaller than the view, so neighbouring stops overlap and no row
                // is passed over. The extra 150 brings the last stop to the very end.
                for (double y = 0; y < container->farthestY() + 150; y += 150) {
                    container->scrollToY(y, false);
                    for (const Side pane : {Side::left, Side::right}) {
                        if (pane == Side::left && mode != CanvasMode::sideBySide) continue;
                        const auto [first, last] = canvas->visibleRows(pane);
                        // The rows at the edges are left out, as they may be only partly in view.
                        for (int row = first + 1; row < last; row++) {
                            auto* layout = canvas->currentWrapLayout();
                            // A folded row is not painted, so it has no place that could be hit.
                            if (layout && layout->foldCovering(row, pane)) continue;
                            const int length = int(canvas->rowText(pane, row).size());
                            for (int column : {0, length / 3, length / 2, length}) {
                                const QPointF point = pointOf(pane, row, column);
                                const auto found = canvas->textPositionAt(pane, point);
                                ASSERT_TRUE(found);
                                ASSERT_EQ(found->row, row);
                                // Compares x and not the column, since length / 3 may fall between
                                // e and its accent, where another column stands for the same
                                // place.
                                ASSERT_NEAR(pointOf(pane, row, found->column).x(), point.x(), 0.5) << "column " << column;
                            }
                        }
                    }
                }
            }
        }
    }
}

TEST_F(CanvasGeometry, BothPanesBeginAndEndTogether) {
    // The left side has 550 lines and the right 350, so the panes must scroll at different speeds
    // to arrive together.
    show(numbered("+", 100) + numbered(" ", 200) + numbered("-", 300) + numbered(" ", 50), CanvasMode::sideBySide);
    EXPECT_EQ(canvas->viewport().leftY, 0);
    EXPECT_EQ(canvas->viewport().rightY, 0);
    // Far beyond the end, to be held at the farthest place. There the last line of either pane has
    // three lines of empty room below it.
    container->scrollToY(1e9, false);
    const auto view = canvas->viewport();
    EXPECT_EQ(canvas->rowCount(Side::left) * lineHeight() - view.leftY, canvas->height() - 3 * lineHeight());
    EXPECT_EQ(canvas->rowCount(Side::right) * lineHeight() - view.rightY, canvas->height() - 3 * lineHeight());
    // Not a number cannot be clamped by comparing. The view goes back to the origin and does not
    // keep a place that could not be painted.
    container->scrollBy({std::nan(""), std::nan("")});
    EXPECT_EQ(canvas->scrollOrigin, QPointF(0, 0)) << "a fault elsewhere must not blank the view";
}

TEST_F(CanvasGeometry, PanesKeepRoomForText) {
    show(numbered(" ", 5), CanvasMode::sideBySide);
    // Of the window's 780 pixels 12 stay free at the right and 44 lie between the panes, which
    // leaves 724 to share. Half is 362; 0.01 would give about 7, so the left pane is held at its
    // gutter plus 80, and 0.99 leaves the right pane as much.
    const double gutter = canvas->gutterWidth(), room = 780 - 12 - 44;
    for (const auto& [fraction, left] : {std::pair(0.5, room / 2), {0.01, gutter + 80}, {0.99, room - gutter - 80}}) {
        canvas->setSplitFraction(fraction);
        EXPECT_EQ(canvas->paneFrame(Side::left).width(), left);
        EXPECT_EQ(canvas->paneFrame(Side::right).left(), left + 44);
        EXPECT_EQ(canvas->paneFrame(Side::right).right(), 768);
    }
}

TEST_F(CanvasGeometry, TextThatRunsToTheLeftIsMarkedAndWrapped) {
    const QString line = u"x = שלום עולם, hello سلام "_qs.repeated(12);
    for (const bool wraps : {false, true}) {
        canvas->setWrapsLines(wraps);
        show({"+" + line}, CanvasMode::single);
        double marked = 0;
        // Text of both directions may take several rectangles. Their widths together must come to
        // that of the whole line, or a part would be left out or marked twice.
        for (const QRectF& rect : canvas->rangeRects(Side::right, 0, {{0, int(line.size())}})) {
            marked += rect.width();
            if (wraps) EXPECT_LE(rect.right(), canvas->wrapWidth(Side::right) + canvas->codeFont.charWidth + 1);
        }
        EXPECT_NEAR(marked, canvas->typesetLine(Side::right, 0).width(), wraps ? 20 : 1);
        // Columns 4 to 8 are the first Hebrew word, behind "x = ". It runs in one direction, so
        // one rectangle as wide as the word has to do.
        const auto word = canvas->rangeRects(Side::right, 0, {{4, 8}});
        ASSERT_EQ(word.size(), 1);
        EXPECT_NEAR(word[0].width(), widthOf(u"שלום", canvas->codeFont.font), 0.5);
    }
}

// Pasting one line may make a file have such a line; what lies behind the cut must stay out of reach.
TEST_F(CanvasGeometry, NothingBehindTheCutOfALongLineIsHit) {
    const QString tail = u"😀"_qs.repeated(4000);
    for (const bool wraps : {false, true}) {
        canvas->setWrapsLines(wraps);
        show({"+" + tail}, CanvasMode::single);
        // The line is cut after 3000 characters, and each 😀 takes two columns, so the cut is at
        // column 6000 of 8000.
        const int cut = 2 * 3000;
        const QPointF end = pointOf(Side::right, 0, cut);
        EXPECT_EQ(canvas->columnAtX(Side::right, 0, 1'000'000, 1e9), cut);
        EXPECT_EQ(pointOf(Side::right, 0, cut + 501), end) << "a place behind the cut shows at the cut";
        // An odd column would lie between the halves of a surrogate pair, and an edit there would
        // tear the character apart.
        for (double x = 0; x < 200; x += 3) ASSERT_EQ(canvas->columnAtX(Side::right, 0, 0, x) % 2, 0) << "half a character";
    }
}

TEST_F(CanvasGeometry, WhatIsSelectedOrSoughtIsNeverFolded) {
    canvas->setFoldsUnchanged(true);
    show(numbered(" ", 50) + QStringList{"+new"} + numbered(" ", 50), CanvasMode::sideBySide);
    const auto folds = [&] { return canvas->currentWrapLayout() ? int(canvas->currentWrapLayout()->folds.size()) : 0; };
    ASSERT_EQ(folds(), 2);
    EXPECT_EQ(canvas->stepLine(46, 1), 47);
    EXPECT_EQ(canvas->stepLine(47, -1), 47) << "nothing but the fold lies above";
    canvas->setSelection(TextSelection{Side::left, {20, 0}, {20, 3}});
    EXPECT_EQ(folds(), 1);
    EXPECT_FALSE(canvas->unfoldLine(20, Side::left));
    EXPECT_TRUE(canvas->unfoldLine(80, Side::right));
    EXPECT_EQ(folds(), 0);
    // The last argument tells a reload from a fresh opening: with true the opened folds stay open,
    // with false both are closed again.
    container->show(canvas->document, CanvasMode::sideBySide, true);
    EXPECT_EQ(folds(), 0) << "a reloaded file stays as it was";
    container->show(canvas->document, CanvasMode::sideBySide, false);
    EXPECT_EQ(folds(), 2);
}

TEST_F(CanvasGeometry, ANewComparisonLeavesTheViewInPlace) {
    for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified}) {
        show(numbered(" ", 100) + numbered("+", 30) + numbered(" ", 100), mode);
        container->scrollToY(140 * lineHeight(), false);
        // The line is remembered together with its row, because in unified mode the new hunks put
        // 60 removed rows above it and so change the row of the same line.
        const int row = canvas->visibleRows(Side::right).first + 1, line = canvas->sourceLine(Side::right, row)->line;
        const double before = pointOf(Side::right, row, 0).y();
        // The first 60 lines now count as replaced and the 30 added ones as before, which makes
        // two hunks out of one.
        canvas->replaceDocumentKeepingPosition([&] { canvas->document->realign({{0, 60, 0, 60}, {100, 0, 100, 30}}); });
        EXPECT_NEAR(pointOf(Side::right, canvas->paneRowOfLine(line, Side::right), 0).y(), before, 0.5);
        EXPECT_EQ(canvas->hunkRows.size(), 2);
    }
}

TEST_F(CanvasGeometry, WrappedLinesStayInPlaceWhileTheirRoomChanges) {
    canvas->setWrapsLines(true);
    const QStringList text = QStringList(300, " " + u"word "_qs.repeated(30));
    for (const auto mode : {CanvasMode::sideBySide, CanvasMode::unified}) {
        show(text.first(200) + numbered("+", 3) + text, mode);
        container->scrollToLine(150, 0);
        const auto top = [&] { return pointOf(Side::right, 150, 0).y(); };
        // Measured once. All later changes are held against this value, so small shifts may not
        // add up from one to the next either.
        const double before = top();
        canvas->setAnnotations(std::make_shared<LineAnnotations>(20));
        EXPECT_NEAR(top(), before, 1);
        canvas->setSplitFraction(0.3);
        EXPECT_NEAR(top(), before, 1);
        window->resize(600, 400);
        settle();
        EXPECT_NEAR(top(), before, 1);
        canvas->setShowsRevertButtons(true);
        EXPECT_NEAR(top(), before, 1);
        canvas->setShowsRevertButtons(false);
        window->resize(780, 400);
        settle();
        EXPECT_NEAR(top(), before, 1);
    }
}

}  // namespace
}  // namespace qorv
