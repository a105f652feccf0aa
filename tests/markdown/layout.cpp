/*
 * Checks how Markdown is laid out and painted in the editor, above all that a layout which was
 * changed bit by bit looks like one made from nothing. For that, seen() gathers what a line shows,
 * and looksFresh() loads the same lines into a second layout with the same settings and compares
 * the two. Random lines, carets, widths and edits drive this comparison. Other tests look at
 * single rules: what a line shows, where rows, carets and boxes stand, what painting leaves
 * unmoved, and how long opening a text and pressing a key may take.
 */
#include "markdown/editor/MarkdownLayout.h"
#include "markdown/editor/MarkdownPainter.h"
#include "markdown/editor/TableCells.h"
#include "support/application.h"
#include "support/random_text.h"

#include <gtest/gtest.h>

#include <ctime>

namespace qorv {
namespace {

using test::Random;
using test::upTo;

// Fonts and text layout in Qt need an application object, so it is asked for before the body of
// each test.
class MarkdownLayouts : public testing::Test {
   protected:
    void SetUp() override { test::application(); }
};

// Gives each kind of syntax a colour of its own: kind 0 is ff0000, kind 1 is ff0001. A stretch of
// code that was given the wrong kind then differs in colours(), though nobody could see it by eye.
MarkdownTheme coloured() {
    MarkdownTheme theme;
    theme.text = Qt::black;
    for (size_t kind = 0; kind < theme.syntax.size(); ++kind) theme.syntax[kind] = QColor::fromRgb(QRgb(0xff0000 + kind));
    return theme;
}

// All that is seen of a line.
struct Seen {
    // From the top of the layout as seen() fills it; looksFresh() makes it relative to the first
    // compared line and counts it in hundredths.
    double top = 0;
    QString text;
    std::vector<TextBlock::Row> rows;
    MarkdownPlace place;
    double gap = 0;
    bool hasPanel = false, isCollapsed = false;
    // The cells of a table that stands on this line, written one after another as start, height
    // and text; empty for other lines.
    QString cells;
    // Left empty by seen(). Only looksFresh() fills it, and only when it compares all lines.
    std::vector<QRgb> colours = {};
    bool operator==(const Seen&) const = default;
};

// Reads the state of a line from both places that hold it: the stack has its position and text
// block, and look() has what surrounds them.
Seen seen(const MarkdownLayout& layout, int line) {
    const auto& look = layout.look(line);
    const auto& block = layout.stack().block(line);
    Seen result{
        layout.stack().top(line), block.shownText(), block.rows(), look.place, look.gap, look.hasPanel, look.isCollapsed, {}};
    if (look.table) {
        for (int row = 0; row < look.table->rowCount(); ++row) {
            for (int column = 0; column < look.table->columnCount(row); ++column) {
                const auto* cell = look.table->cell({row, column});
                // The text goes in last, so that a "%1" in a cell is not taken for a place to
                // fill.
                result.cells += QString("%1:%2:%3|").arg(cell->start).arg(cell->block->height()).arg(cell->block->shownText());
            }
        }
    }
    return result;
}

// One colour for each character that is shown, in order.
std::vector<QRgb> colours(const MarkdownLayout& layout, int line) {
    std::vector<QRgb> result;
    const TextBlock& block = layout.stack().block(line);
    for (int i = 0; i < block.looks().length(); ++i) result.push_back(block.looks().at(i).colour.rgb());
    return result;
}

// `part`: these lines, wherever they stand; what is above them may still be estimated.
::testing::AssertionResult looksFresh(const MarkdownLayout& kept, const QStringList& lines, const Range& part) {
    MarkdownLayout fresh;
    // Whatever shapes the look has to be taken over before load(): theme, metrics, width and the
    // box being edited. Otherwise the two would differ for reasons that have nothing to do with
    // the change.
    fresh.setLook(kept.theme(), kept.metrics());
    fresh.setWidth(kept.width());
    fresh.boxes.edited = kept.boxes.edited;
    fresh.load(lines, kept.reveal());
    if (fresh.lineCount() != kept.lineCount()) return ::testing::AssertionFailure() << "other number of lines";
    for (int line = part.from; line < part.to; ++line) {
        Seen own = seen(kept, line), wanted = seen(fresh, line);
        // For a part of the text the colours stay empty on both sides and so count as equal.
        if (part.length() == kept.lineCount()) own.colours = colours(kept, line), wanted.colours = colours(fresh, line);
        // Tops are measured from the first line of the part, because estimated heights above it
        // may differ. Rounding to hundredths forgives what adding up in another order does to the
        // sums.
        own.top = std::round(100 * (own.top - kept.stack().top(part.from)));
        wanted.top = std::round(100 * (wanted.top - fresh.stack().top(part.from)));
        if (own == wanted) continue;
        return ::testing::AssertionFailure()
               << "line " << line << " '" << lines[line].toStdString() << "' shows '" << own.text.toStdString() << "' at "
               << own.top << ", not '" << wanted.text.toStdString() << "' at " << wanted.top << "\n"
               << lines.join('\n').toStdString();
    }
    return ::testing::AssertionSuccess();
}

QString randomMarkdown(Random& random) {
    // Many of these open something that another line has to close, such as a fence, a comment, a
    // formula or a tag. One changed line can therefore change the meaning of all that follow. The
    // empty line is listed three times to make blocks end more often.
    static const QStringList lines = {
        "", "", "", "Some **bold** and *slanted* text with `code` in it", "that goes on", "and *on", "and* ends  ", "> lazily",
        "文字", "# Heading", "## Another `one` #", "Title", "===", "---",
        "- item", "- ", "  - nested", "  - ", "1. first", "1. second", "2. third", "- [ ] open", "- [x] done",
        "> quote", "> - in it", "> > deeper",
        "```cpp", "```", "int main() { /* open", "*/ return 0; }", "return 1;", "```mermaid", "$$", "x^2",
        "| a | b |", "|---|:-:|", "| 1 | **2** |", "| `x` | y | z |",
        "<p align=\"center\">", "<div align=\"center\">", "</div>", "<a href=\"x\">", "</a>", "<b>bold</b> in HTML", "</p>",
        "<img src=\"a.png\"> next", "<!-- hidden", "-->", "    indented code", "***",
        "[link][a] and <https://b.org>", "[a]: https://a.org", "![picture](b.png) beside", "你好，**世界**。", "a $x$ b",
        "[^1] note", "[^1]: text", "one<br>two", "<br>three", "R&amp;D &copy;&nbsp;&#128640; &nope;",
        "| <kbd>x</kbd> | a<br>b |"};
    return lines[upTo(int(lines.size()) - 1, random)];
}

// Caret in the view, a selection, or none.
MarkdownReveal randomReveal(const MarkdownDocument& document, const QString& text, Random& random) {
    // Both numbers are positions in the whole text. Mostly they are equal, which is a caret; a
    // selection is cut off at the end of the text.
    const int at = upTo(int(text.size()), random),
              end = upTo(3, random) == 0 ? std::min(int(text.size()), at + upTo(60, random)) : at;
    MarkdownReveal reveal;
    if (upTo(5, random) == 0) return reveal;
    // A place inside a table cell is told by the cell, any other by the selection; the two are not
    // set together.
    reveal.cell = cellHolding(document, text, {at, end});
    if (!reveal.cell) reveal.selection = Range{at, end};
    return reveal;
}

// The picture is one character in the shown text. The emphasis and the address in its name must
// not add words or a link of their own.
TEST_F(MarkdownLayouts, PicturesAreShownOnceWhateverTheirNamesHold) {
    MarkdownLayout layout;
    layout.load({"", "[![Join *us* at https://b.org now](https://b.org/a.svg)](https://b.org)"}, {});
    EXPECT_EQ(seen(layout, 1).text.size(), 1) << seen(layout, 1).text.toStdString();
}

TEST_F(MarkdownLayouts, CharactersMayBeWrittenByName) {
    MarkdownLayout layout;
    const QStringList lines = {"", "&copy;&nbsp;&#x1F680; &nope; **&lt;** so&shy;ft", "`&lt;`", "<p>&bull;</p>"};
    layout.load(lines, {});
    // Without a caret the references are shown as what they mean, and an unknown name stays as
    // written. In code, on the next line, "&lt;" is no reference and keeps its letters.
    EXPECT_EQ(seen(layout, 1).text, u"©\u00A0🚀 &nope; < soft"_qs);
    EXPECT_EQ(seen(layout, 2).text, u"\u00A0&lt;\u00A0"_qs);
    EXPECT_EQ(seen(layout, 3).text, u"•"_qs);
    MarkdownReveal caret;
    // Positions count through the whole text. The empty first line takes position 0 for its line
    // end, the second begins at 1, so 2 is just behind its first "&".
    caret.selection = Range{2, 2};
    layout.load(lines, caret);
    EXPECT_TRUE(seen(layout, 1).text.startsWith("&copy;&nbsp;&#x1F680; &nope; &lt; so&shy;ft"))
        << "where the caret is, as it was written";
}

// Whoever presses Return sees what he gets. HTML says itself where its rows end.
TEST_F(MarkdownLayouts, LinesOfTextAreRowsAndThoseOfHtmlFlow) {
    MarkdownLayout layout;
    const QStringList lines = {"one",    "*two",       "lines*  ",   "- item",  "  goes on", "> quote",
                               "lazily", "[^1]: note", "    of two", "<p>text", "over",      "lines</p>"};
    layout.load(lines, {});
    for (int line = 1; line < lines.size(); ++line)
        EXPECT_EQ(layout.stack().top(line) > layout.stack().top(line - 1), line < 10) << lines[line].toStdString();
    EXPECT_EQ(seen(layout, 9).text, "text over lines");
}

// Drawings of characters and nested tables are nothing without it.
TEST_F(MarkdownLayouts, TheSourceOfHtmlKeepsItsIndentation) {
    MarkdownLayout layout;
    layout.load({"", "- <pre>", "    /\\", "  </pre>", "", "<p>", "  text</p>"}, {});
    // Of the four blanks, two belong to the list item and go; the other two are part of the
    // drawing. In a paragraph of HTML, below, the indentation goes altogether.
    EXPECT_EQ(seen(layout, 2).text, "  /\\");
    EXPECT_EQ(seen(layout, 6).text, "text");
}

TEST_F(MarkdownLayouts, WhatWasKeptLooksAsIfItWereNew) {
    // The seed decides everything that happens in a round, and a failure names it, so the round
    // can be repeated by itself. Seeds 10, 20 and so on to 60 take 800 lines.
    for (unsigned seed = 1; seed <= 60; ++seed) {
        Random random(seed);
        const bool isLong = seed % 10 == 0;        // and laid out in portions
        QStringList lines;
        for (int count = isLong ? 800 : 5 + upTo(40, random); count > 0; --count) lines.append(randomMarkdown(random));
        MarkdownLayout layout;
        layout.setLook(coloured(), layout.metrics());
        layout.setWidth(420);
        layout.load(lines, {});
        for (int step = 0; step < 40; ++step) {
            // No more lines are removed than there are from `start` to the end.
            const int start = upTo(int(lines.size()) - 1, random), removed = upTo(std::min(3, int(lines.size()) - start), random);
            switch (upTo(3, random)) {
                case 0: layout.setReveal(randomReveal(layout.document(), layout.text(), random)); break;
                case 1: layout.setWidth(200 + upTo(500, random)); break;
                default: {
                    QStringList added;
                    for (int count = upTo(3, random); count > 0; --count) added.append(randomMarkdown(random));
                    // A text has one line at least, even if that is empty, so taking all lines
                    // away leaves an empty one.
                    if (removed == lines.size() && added.isEmpty()) added.append(QString());
                    // Like a key pressed at the end of a line: the line is replaced by itself and
                    // one more letter, and the random lines are dropped.
                    if (upTo(1, random) && removed == 1) added = {lines[start] + "x"};
                    lines = lines.mid(0, start) + added + lines.mid(start + removed);
                    const QString text = lines.join('\n');
                    // The three numbers say where the change begins, how many lines went and how
                    // many came. The caret is asked for by a function, because it is looked up in
                    // layout.document() together with the new text: the two fit only once the
                    // layout has read the new lines.
                    layout.change(lines, {start, removed, int(added.size())},
                                  [&] { return randomReveal(layout.document(), text, random); });
                }
            }
            // Short texts are laid out to the end before they are compared. Long ones are left as
            // they are, and only ten lines at a random place are looked at.
            while (!isLong && layout.layOutMore()) {}
            const int first = isLong ? upTo(int(lines.size()) - 1, random) : 0;
            ASSERT_TRUE(looksFresh(layout, lines, {first, isLong ? std::min(first + 10, int(lines.size())) : int(lines.size())}))
                << "seed " << seed << ", step " << step;
            // Now and then one portion more, so that later edits meet a long text in different
            // stages of being laid out.
            if (isLong && upTo(2, random) == 0) layout.layOutMore();
        }
        while (layout.layOutMore()) {}
        // Now long texts are compared as a whole too, with their colours.
        ASSERT_TRUE(looksFresh(layout, lines, {0, int(lines.size())})) << "seed " << seed;
    }
}

// Most rows are made when somebody looks at them, and turn out to be taller than it was thought.
TEST_F(MarkdownLayouts, RowsOfALongTableStayWhereTheyAreSeen) {
    // Rows of very different heights: every third has two rows of words, the others repeat some
    // words 0 to 19 times. A height guessed for one row is therefore wrong for many others.
    QStringList lines{"| what | how | more |", "|---|---|---|"};
    for (int row = 0; row < 3000; ++row)
        lines << QString("| row %1 | %2 | `code` |")
                     .arg(row)
                     .arg(row % 3 == 0 ? QString("above<br>below") : QString("some **words** ").repeated(row % 20));
    MarkdownLayout layout;
    layout.setWidth(600);
    layout.load(lines, {});
    // Puts the line at the top of the view and lays out 1000 above and below it. Rows above the
    // line may get other heights by this; `sight` has to move along, so that the line is still at
    // the top afterwards.
    const auto look = [](MarkdownLayout& at, int line) {
        at.sight = at.rectOfLine(line).top();
        at.layOutSight(-1000, 1000);
        EXPECT_NEAR(at.rectOfLine(line).top(), at.sight, 0.01) << line;
    };
    // Far down, almost to the end and back up: the last place lies above rows that were measured
    // before.
    for (const int line : {1500, 2990, 700}) {
        look(layout, line);
        lines[line] = QString("| row | and *more* %1 | [link](a.md) |").arg(line);
        layout.change(lines, {line, 1, 1}, [] { return MarkdownReveal(); });
        look(layout, line);
        MarkdownLayout fresh;
        fresh.setWidth(600);
        fresh.load(lines, {});
        look(fresh, line);
        // The whole table hangs on its first line. Only sizes and texts are compared, not
        // positions, which depend on all rows above.
        const auto &kept = *layout.look(0).table, &made = *fresh.look(0).table;
        for (int row = line - 10; row < line + 9; ++row) {
            EXPECT_EQ(kept.rowRect(row).size(), made.rowRect(row).size()) << row;
            for (int column = 0; column < 3; ++column)
                EXPECT_EQ(kept.cell({row, column})->block->shownText(), made.cell({row, column})->block->shownText()) << row;
        }
        EXPECT_EQ(kept.cell({line - 1, 1})->block->shownText(), QString("and more %1").arg(line));
    }
}

TEST_F(MarkdownLayouts, ChineseIsNotReadDownwardsInANarrowTable) {
    const auto headHeight = [](double width) {
        MarkdownLayout layout;
        layout.setWidth(width);
        layout.load({"| 名称 | 数量 | 说明 |", "|---|---|---|", "| 茶叶 | 3 | " + QString("long words ").repeated(20) + "|"}, {});
        return layout.tableAt(0)->table->rowRect(0).height();
    };
    // At 150 the long words of the last column press on the others. If a heading were broken
    // between its characters, the head would be higher than at 3000, where there is room for all.
    EXPECT_EQ(headHeight(150), headHeight(3000));
}

TEST_F(MarkdownLayouts, AKeyLeavesOtherLinesAlone) {
    // One of nearly every kind of block, to find any that is made anew without need.
    const QStringList others = {"# Title", "", "- item", "- [ ] task", "  - nested", "1. one", "", "text",
                                "over lines", "", "| a |", "|---|", "| **b** |", "", "```cpp", "int a;", "```", "",
                                "> [quote](a.md)", "", "<b>x</b>", "", "$$", "x", "$$"};
    MarkdownLayout layout;
    layout.load(QStringList{"key"} + others, {});
    // The addresses of the blocks, not their contents: a block that was rebuilt with the same text
    // would look the same but be another object.
    std::vector<const TextBlock*> before;
    for (int line = 1; line < layout.lineCount(); ++line) before.push_back(&layout.stack().block(line));
    layout.change(QStringList{"keys"} + others, {0, 1, 1}, [] { return MarkdownReveal(); });
    for (int line = 1; line < layout.lineCount(); ++line)
        EXPECT_EQ(&layout.stack().block(line), before[size_t(line) - 1]) << others[line - 1].toStdString();
}

TEST_F(MarkdownLayouts, TheMarkOfAnItemStandsBesideItsFirstWords) {
    struct Case {
        QStringList lines;
        // Where the first visible words begin in the source. "- [ ] " takes 6 characters, and the
        // bar and blank of a table 2 more. With a fence the words begin on the next line, behind
        // the 2 blanks of the item.
        LinePosition words;
    };
    const std::vector<Case> cases{{{"- [ ] text"}, {0, 6}},
                                  {{"- [ ] | a | b |", "  |---|---|", "  | 1 | 2 |", "  | 3 | 4 |"}, {0, 8}},
                                  {{"- [ ] ```cpp", "  int a;", "  int b;", "  ```"}, {1, 2}}};
    MarkdownLayout layout;
    for (const auto& [lines, words] : cases) {
        layout.load(lines, {});
        const double middle = MarkdownPainter::taskBox(layout, 0).center().y();
        // Only the heights of the middles count; the box may stand up to 3 away from the middle of
        // the caret.
        EXPECT_NEAR(middle, layout.caret(words, false).center().y(), 3) << lines.join('\n').toStdString();
    }
}

// The mark of a change and the panel of code may reach over thousands of lines that nobody has seen yet.
TEST_F(MarkdownLayouts, PaintingMovesNothing) {
    for (const bool hasCode : {false, true}) {
        QStringList lines;
        // Gives 12,000 lines, words and blank ones in turn, with 0 to 39 repetitions, so that
        // guessed heights are often wrong.
        for (int i = 0; i < 6000; ++i) lines << QString("some words ").repeated(i % 40) << "";
        if (hasCode) lines.insert(8003, "> ```");
        for (int line = 8004; hasCode && line < lines.size(); ++line) lines[line].prepend("> ");
        MarkdownLayout layout;
        layout.load(lines, {});
        layout.sight = layout.stack().top(9500);
        layout.layOutSight(-800, 1600);
        double moved = 0;
        // Set only after the view was laid out, so that just the painting is counted. Absolute
        // values keep moves up and down from cancelling each other.
        layout.onMeasured = [&](double by) { moved += std::abs(by); };
        QImage image(50, 800, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::white);
        QPainter painter(&image);
        const MarkdownPainter::Scene scene{.corner = {20, -layout.sight}, .top = layout.sight, .bottom = layout.sight + 800,
                                           .changes = {{{5000, 11000}, MarkdownChange::Kind::added}}};
        MarkdownPainter(painter, layout, scene).paint();
        EXPECT_EQ(moved, 0) << hasCode;
        // The mark of the change stands left of the text, which begins at 20. It has to show in
        // the first, a middle and the last row of the image.
        for (const int y : {0, 400, 799}) EXPECT_NE(image.pixelColor(7, y), QColor(Qt::white)) << y;
    }
}

// They are drawn anew, dark on a bright ground.
TEST_F(MarkdownLayouts, AllWordsOfAMatchShowInDarkThemes) {
    MarkdownTheme theme;
    theme.isDark = true;
    theme.text = Qt::white;
    theme.background = Qt::black;
    theme.searchCurrent = Qt::yellow;
    MarkdownLayout layout;
    layout.setLook(theme, layout.metrics());
    layout.load({"alpha one  ", "two", "", "| a | b |", "|---|---|"}, {});
    // The first match runs from "one" over the line end to "two", the second from "a" in one cell
    // to "b" in the next. In "| a | b |" these are the characters from 2 up to 7.
    const MarkdownPainter::Stretch overLines{{0, 6}, {1, 3}}, overCells{{3, 2}, {3, 7}};
    for (const auto& match : {overLines, overCells}) {
        QImage image(600, 400, QImage::Format_RGB32);
        image.fill(Qt::black);
        QPainter painter(&image);
        const MarkdownPainter::Scene scene{.bottom = 400, .matches = {match}, .currentMatch = 0};
        MarkdownPainter(painter, layout, scene).paint();
        const QRectF last = layout.caret(match.to, true);
        // Cuts out the last letter of the match: a strip 7 wide that ends just left of the caret
        // behind it. It is the part that is lost if only the first line or cell is drawn anew.
        const QImage letter = image.copy(QRectF(last.left() - 8, last.top() + 4, 7, last.height() - 8).toRect());
        bool hasInk = false;
        for (int y = 0; y < letter.height(); ++y)
            for (int x = 0; x < letter.width(); ++x) hasInk = hasInk || letter.pixelColor(x, y).red() < 100;
        // White letters and the yellow mark both have a red of 255, so within the mark only dark
        // letters come below 100.
        EXPECT_TRUE(hasInk) << match.to.line;
    }
}

TEST_F(MarkdownLayouts, TextsBeginWhereTheirLanguageDoes) {
    MarkdownLayout layout;
    layout.setWidth(600);
    layout.load({"- item", "- \u05e9\u05dc\u05d5\u05dd", "", "\u05e9\u05dc\u05d5\u05dd"}, {});
    const double indent = layout.caret({0, 2}, false).left();
    EXPECT_GT(indent, 10);
    // Hebrew begins at the right, and its item is indented from there. If the English item is
    // indented by 30, the Hebrew paragraph must begin 30 further right than the Hebrew item.
    EXPECT_NEAR(layout.caret({3, 0}, false).left() - layout.caret({1, 2}, false).left(), indent, 1);
}

TEST_F(MarkdownLayouts, FormulasOnALineOfTheirOwnStandInTheMiddle) {
    MarkdownLayout layout;
    layout.setWidth(600);
    layout.load({"We have", "$$ a = b \\tag{1} $$", "and a $$b$$ c."}, {});
    // A formula alone on its line gets a box as wide as the layout, which gives it room to stand
    // in the middle. Between words the box is only as wide as the formula.
    EXPECT_EQ(layout.boxRect(1).width(), 600);
    EXPECT_LT(layout.boxRect(2).width(), 100);
}

// Somebody's file may hold anything. A key in it must not take seconds.
TEST_F(MarkdownLayouts, HostileTextsDoNotStopTheWriter) {
    const QString word = "word ", row = "|" + QString(" a |").repeated(10'000), line = "|" + QString("-|").repeated(10'000);
    const std::pair<const char*, QStringList> texts[] = {
        {"a line of 1 MB", {word.repeated(200'000)}},
        {"100 KB without a blank", {QString(100'000, u'x')}},
        {"a picture of 500 KB in its address", {"![](data:image/png;base64," + QString(500'000, u'A') + ") and text"}},
        {"a table of 10,000 columns", {row, line, row}},
        {"a table of 1,000 rows", QStringList{"| a | b |", "|---|---|"} + QStringList(1000, "| some **text** | `more` |")},
        {"an indented row", {"| a |", "|---|", "   | b |", "\t| c |"}},
        {"nested quotes", {QString("> ").repeated(2000) + "x"}},
        {"nested lists", {QString("- ").repeated(2000) + "x"}},
        {"5,000 lines of HTML", QStringList{"<div>"} + QStringList(5000, "<b>x</b> y")},
        {"emphasis without end", {QString("*a **b ").repeated(20'000)}},
        {"10,000 links", {QString("[a](b) ").repeated(10'000)}},
        {"10,000 chips", {QString("`a` ").repeated(10'000)}},
    };
    for (const auto& [name, lines] : texts) {
        // Each call returns the seconds since the call before and starts anew: exchange() hands
        // out the old start while it stores the new one.
        auto clock = [start = std::clock()]() mutable {         // of the processor: other programs may be busy
            const auto now = std::clock();
            return double(now - std::exchange(start, now)) / CLOCKS_PER_SEC;
        };
        MarkdownLayout layout;
        layout.setWidth(700);
        // The result is dropped: what it took to make the layout does not count as opening.
        clock();
        layout.load(lines, {});
        const double opening = clock();
        QStringList typed = lines;
        typed.last() += "x";
        // Types at the end of the last line three times over and takes the mean. The text is the
        // same each time, but that line is reported as changed, as with a real key.
        for (int i = 0; i < 3; ++i) layout.change(typed, {int(lines.size()) - 1, 1, 1}, [] { return MarkdownReveal(); });
        const double key = clock() / 3;
        EXPECT_LT(opening, 2) << name;
        EXPECT_LT(key, 0.5) << name;
    }
}

}  // namespace
}  // namespace qorv
