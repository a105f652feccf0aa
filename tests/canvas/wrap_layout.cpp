/*
 * Checks where long lines are cut into rows and how the rows of both sides are then stacked,
 * folded and looked up. The breaking tests use a made-up font and compare positions; the stacking
 * tests skip fonts and feed in row counts. There wrapSide stores the breaks of a side first, and
 * layout then turns them into rows for one mode.
 */
#include "canvas/WrapLayout.h"

#include "support/print.h"
#include "support/random_text.h"

#include <gmock/gmock.h>

#include <climits>

namespace qorv {
namespace {

using Breaks = WrapLayout::Breaks;
using Fold = WrapLayout::Fold;

constexpr double charWidth = 7.2;

// As a font would place them: wide characters take two columns; a combining mark or the second half of a pair none.
QList<float> measure(const QString& text) {
    // The result has one entry more than the text. A negative entry marks a place inside a
    // character, where no row may begin: e with a combining accent gives 0, -7.2, 7.2 and an emoji
    // 0, -14.4, 14.4.
    auto goesOn = [](QChar c) { return c.isLowSurrogate() || c.isMark(); };
    QList<float> positions = {0};
    int columns = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!goesOn(text[i])) columns += text[i].unicode() >= 0x2E80 ? 2 : 1;
        bool isInside = i + 1 < text.size() && goesOn(text[i + 1]);
        positions.append(float(columns * charWidth) * (isInside ? -1 : 1));
    }
    return positions;
}

TEST(WrapLayout, BreaksWherePeopleWould) {
    struct Case {
        const char* text;
        int columns;
        // Each number is the index, in UTF-16 units, at which a further row begins; a line in one
        // row has no value.
        Breaks breaks;
    };
    // Tabs run to the next multiple of four columns, unlike in measure: in "a\tbcd ef" the blank
    // ends at column 8, so ef moves down. Two leading blanks leave later rows six columns, hence 2
    // and 8. Six blanks are too many, and the indent is dropped, not cut to four, or abcdefgh
    // would need another break. With the closing marks the second row would end at 7, goes back to
    // 4 and stays there although a mark follows.
    const Case cases[] = {
        {"", 8, {}},
        {"x", 0, {}},
        {"abcdefgh", 8, {}},
        {"abcdef ghij", 8, {{7}}},
        {"abcdefghijklmnopqrst", 8, {{8, 16}}},
        {"abcdefgh    ", 8, {}},                             // blanks hang over the end
        {"abcdefgh    ij", 8, {{12}}},
        {"  abcdefghijkl", 8, {{2, 8}}},                     // further rows begin below the first letter
        {"      abcdefgh", 8, {{6}}},                        // but not beyond half of the width
        {"a\tbcde", 8, {}},
        {"a\tbcd ef", 8, {{6}}},
        {"今天天气很好吗", 8, {{4}}},
        {"今天天气。很好", 8, {{3}}},                        // a row never begins with a full stop
        {"今天天「气很好", 8, {{3}}},                        // nor ends with an opening mark
        {"天天天天」」」」天", 8, {{3, 4, 8}}},              // three steps back at most
        {"abcde今天天气", 8, {{6}}},
        {"1234567e\u0301xyz", 8, {{9}}},
        {"1234567😀😀", 8, {{7}}},
    };
    for (const Case& each : cases) {
        WrapLayout layout;
        EXPECT_EQ(layout.wrapLine(each.text, each.columns * charWidth, charWidth, measure), each.breaks) << each.text;
    }
}

TEST(WrapLayout, BreaksPlainTextLikeAnyOther) {
    test::Random random(11);
    for (int round = 0; round < 20'000; ++round) {
        QString text;
        for (int i = test::upTo(60, random); i > 0; --i)
            text += QChar(test::upTo(4, random) == 0 ? ' ' : 'a' + test::upTo(26, random));
        const double width = (1 + test::upTo(30, random)) * charWidth + test::upTo(8, random),
                     indent = test::upTo(4, random) * charWidth;
        // The way for plain text must agree with the general one. The random texts hold no tabs,
        // whose width measure would give differently.
        ASSERT_EQ(WrapLayout::asciiBreaks(text, width, indent, 4 * charWidth, charWidth),
                  WrapLayout::unitBreaks(text, measure(text), width, indent))
            << text.toStdString() << " in " << width << " less " << indent;
    }
}

TEST(WrapLayout, WrapsOnlyTheBeginningOfVeryLongLines) {
    WrapLayout layout;
    const QString line = QString("x").repeated(1'000'000);
    const Breaks breaks = layout.wrapLine(line, 100 * charWidth, charWidth, measure);
    ASSERT_TRUE(breaks);
    // 3000 letters alone need 29 breaks; the thirtieth comes from the mark that shownText puts
    // behind them.
    EXPECT_EQ(breaks->size(), 30);
    EXPECT_EQ(WrapLayout::shownText(line), line.first(3000) + " …");
    // Nothing turns or hides code; Persian and emoji keep their joiners.
    EXPECT_EQ(WrapLayout::shownText(u"/*\u202E } \u2066if\u2069\u200B \u200C\u200D*/"_qs),
              u"/*\uFFFD } \uFFFDif\uFFFD\uFFFD \u200C\u200D*/"_qs);
}

DiffDocument document(const QStringList& left, const QStringList& right, const QList<Hunk>& hunks) {
    return DiffDocument(std::make_shared<TextBuffer>(left), std::make_shared<TextBuffer>(right), hunks, LanguageSpec::text());
}

// A line "3" takes three rows.
void wrapByNumber(WrapLayout& layout, const DiffDocument& shown) {
    auto wrap = [](const TextBuffer& text) {
        // The function keeps a reference to the buffer, so the document must live until wrapSide
        // is done.
        return [&text](int line) -> Breaks {
            int rows = text.lines[line].toInt();
            if (rows < 2) return {};
            QList<int> breaks;
            for (int i = 1; i < rows; ++i) breaks.append(i * 10);
            return breaks;
        };
    };
    layout.wrapSide(Side::left, shown.left->lineCount(), 100, wrap(*shown.left));
    layout.wrapSide(Side::right, shown.right->lineCount(), 100, wrap(*shown.right));
}

TEST(WrapLayout, KeepsBothSidesInStep) {
    const DiffDocument shown = document({"3", "1", "1", "1"}, {"2", "1", "3", "1", "1"}, {{1, 2, 1, 3}});
    WrapLayout layout;
    wrapByNumber(layout, shown);
    layout.layout(shown, CanvasMode::sideBySide, {});
    EXPECT_EQ(layout.total, 3 + 5 + 1);
    EXPECT_EQ(layout.rowTop(1, Side::right), 3);
    EXPECT_EQ(layout.rowTop(99, Side::left), 6);
    EXPECT_EQ(layout.rowTop(-1, Side::left), 0);
    EXPECT_EQ(layout.sideRows(5.5, shown.segments), std::pair(4.0, 5.5));            // half of the hunk's two and five rows
    EXPECT_EQ(layout.rowSpanOfHunk(0, 1, shown), std::pair(3, 5));
    for (double row : {0.0, 1.5, 3.0, 5.5, 8.0})
        EXPECT_NEAR(layout.rowAtUnwrapped(layout.unwrappedAtRow(row, shown.segments), shown.segments), row, 1e-9);

    layout.layout(shown, CanvasMode::unified, {});
    // In one column a shared line takes the rows of its right text, here two, and removed lines
    // stand above added ones. lineAtRow then gives an entry of the unified list: row 12 is three
    // below the last entry, 6 at row 9, and counts on to 9.
    EXPECT_EQ(layout.total, 2 + 2 + 5 + 1);
    EXPECT_EQ(layout.rowSpanOfHunk(0, 1, shown), std::pair(2, 7));
    EXPECT_EQ(layout.lineAtRow(7, Side::left), 4);
    EXPECT_EQ(layout.lineAtRow(12, Side::left), 9);
    layout.layout(shown, CanvasMode::single, {});
    EXPECT_EQ(layout.total, 8);
}

TEST(WrapLayout, FindsTheRowOfAColumn) {
    const DiffDocument shown = document({}, {"3"}, {});
    WrapLayout layout;
    wrapByNumber(layout, shown);
    EXPECT_EQ(layout.subrowOfColumn(9, 0, Side::right), 0);
    EXPECT_EQ(layout.subrowOfColumn(10, 0, Side::right), 1);
    EXPECT_EQ(layout.columnsOfSubrow(0, 0, Side::right), std::pair(0, 10));
    EXPECT_EQ(layout.columnsOfSubrow(2, 0, Side::right), std::pair(20, INT_MAX));
    EXPECT_EQ(layout.columnsOfSubrow(0, 5, Side::right), std::pair(0, INT_MAX));
}

TEST(WrapLayout, WrapsAgainOnlyWhatWasEdited) {
    const DiffDocument shown = document({}, {"1", "2", "1"}, {});
    WrapLayout layout;
    wrapByNumber(layout, shown);
    layout.layout(shown, CanvasMode::single, {});
    QList<int> wrapped;
    auto wrap = [&](int line) -> Breaks {
        wrapped.append(line);
        return {{5}};
    };
    // Width and line count are as before, so the stored breaks hold and wrap is not called.
    layout.wrapSide(Side::right, 3, 100, wrap);
    EXPECT_TRUE(wrapped.isEmpty());
    EXPECT_FALSE(layout.needsLayout);

    // One line at 0 becomes two, and just these get a break from wrap. The old second line moves
    // down and keeps its two rows, hence 2 + 2 + 2 + 1.
    shown.right->replace({0, 1}, {0, 1}, "\n");
    layout.rewrapEdited({0, 1, 2}, wrap);
    EXPECT_EQ(wrapped, (QList<int>{0, 1}));
    EXPECT_TRUE(layout.needsLayout);
    layout.layout(shown, CanvasMode::single, {});
    EXPECT_EQ(layout.total, 2 + 2 + 2 + 1);
    layout.wrapSide(Side::right, 4, 100, wrap);
    EXPECT_EQ(wrapped.size(), 2);
    layout.wrapSide(Side::right, 4, 90, wrap);
    EXPECT_EQ(wrapped.size(), 6);
}

TEST(WrapLayout, FoldsUnchangedLines) {
    // Nine unchanged lines, a change, eight, a change, seven, a change, and one more.
    const DiffDocument shown =
        document(QStringList(28, "1"), QStringList(28, "1"), {{9, 1, 9, 1}, {18, 1, 18, 1}, {26, 1, 26, 1}});
    const QList<Fold> folds = WrapLayout::computeFolds(shown, CanvasMode::sideBySide, 3, {});
    // Three lines stay visible beside each change: eight leave two to hide, seven leave one, which
    // a fold, itself a row, would not shorten.
    ASSERT_EQ(folds.size(), 2);
    EXPECT_EQ(folds[0].lines, (Range{0, 6}));      // no lines are kept at the outer end
    EXPECT_EQ(folds[1].lines, (Range{13, 15}));
    EXPECT_EQ(WrapLayout::computeFolds(shown, CanvasMode::sideBySide, 3, {{5, 6}}), QList<Fold>{folds[1]});
    EXPECT_TRUE(WrapLayout::computeFolds(shown, CanvasMode::single, 3, {}).isEmpty());

    WrapLayout layout;
    layout.layout(shown, CanvasMode::sideBySide, folds);
    EXPECT_EQ(layout.total, 28 - 5 - 1);
    EXPECT_EQ(layout.lineAtRow(0, Side::left), 0);
    EXPECT_EQ(layout.lineAtRow(1, Side::left), 6);
    EXPECT_EQ(layout.foldContainingLine(14), 1);
    EXPECT_EQ(layout.foldContainingLine(15), std::nullopt);
    EXPECT_EQ(layout.foldCovering(14, Side::left), 1);

    const QList<Fold> inOneColumn = WrapLayout::computeFolds(shown, CanvasMode::unified, 3, {});
    ASSERT_EQ(inOneColumn.size(), 2);
    EXPECT_EQ(inOneColumn[1].lines, (Range{13, 15}));
    // The first change takes two rows in one column, so from there on rows run one ahead of lines.
    EXPECT_EQ(inOneColumn[1].rows[0], (Range{14, 16}));
}

}  // namespace
}  // namespace qorv
