#include "markdown/MarkdownTables.h"

#include <gtest/gtest.h>

#include <random>

namespace qorv {
namespace {

// The text after an edit, with "‸" where the caret stands.
QString after(const std::optional<MarkdownTables::Edit>& edit, QString text) {
    if (!edit) return "nothing";
    return text.replace(edit->range.from, edit->range.length(), edit->replacement).insert(edit->caret, u'‸');
}

TEST(MarkdownTables, InsertsAndDeletes) {
    using namespace MarkdownTables;
    const QString plain = "| Name | Age |\n|---|---|\n| a | b |", bare = "a | b\n--|--\nc | d\ne", quoted = "> |a|b|\n> |-|-|";
    const auto row = [](const QString& text, int after, int column) {
        return insertRow(text, MarkdownDocument(text), 0, after, column);
    };
    const auto add = [](const QString& text, int row, int column, Side side) {
        return insertColumn(text, MarkdownDocument(text), 0, row, column, side);
    };
    const auto remove = [](const QString& text, int row, int column) {
        return deleteColumn(text, MarkdownDocument(text), 0, row, column);
    };
    EXPECT_EQ(after(row(plain, 0, 1), plain), "| Name | Age |\n|---|---|\n|  |  ‸|\n| a | b |");
    EXPECT_EQ(after(row(plain, 1, 9), plain), "| Name | Age |\n|---|---|\n| a | b |\n|  |  ‸|");
    EXPECT_EQ(after(row(plain, 2, 0), plain), "nothing");
    const QString aligned = "| 名字 | Age |\n|---|---|\n| a    | b   |", wide = "| Name |\n|------|";
    EXPECT_EQ(after(row(aligned, 1, 0), aligned), aligned + "\n|      ‸|     |");
    EXPECT_EQ(after(row(wide, 0, 0), wide), wide + "\n|      ‸|");
    EXPECT_EQ(after(row(quoted, 0, 0), quoted), "> |a|b|\n> |-|-|\n> |  ‸|  |");
    EXPECT_EQ(after(add(plain, 1, 1, Side::right), plain), "| Name | Age |  |\n|---|---| --- |\n| a | b |  ‸|");
    EXPECT_EQ(after(add(plain, 0, 1, Side::left), plain), "| Name |  ‸| Age |\n|---| --- |---|\n| a |  | b |");
    EXPECT_EQ(after(add(bare, 2, 1, Side::right), bare), "a | b |  ‸|\n--|-- | --- |\nc | d |  |\ne");
    EXPECT_EQ(after(add(bare, 1, 0, Side::left), bare), "|  | a | b\n| --- | --|--\n|  ‸| c | d\n|  | e");
    EXPECT_EQ(after(remove(plain, 1, 0), plain), "| Age |\n|---|\n| b‸ |");
    EXPECT_EQ(after(remove(bare, 1, 1), bare), "| a |\n| -- |\n| c‸ |\ne");
    EXPECT_EQ(after(remove("|a|\n|-|", 0, 0), "|a|\n|-|"), "nothing");
}

TEST(MarkdownTables, KeepsTypedTextInItsCell) {
    using namespace MarkdownTables;
    const struct {
        QString text, typed, result;
    } cells[] = {
        {"|‸|", "x", "| x‸ |"}, {"| ‸|", "x", "| x‸ |"}, {"|   ‸|", "x", "| x‸ |"}, {"|    ‸|", " ", "| ‸   |"},
        {"|‸", "x", "| x‸"}, {"| a‸   |", "xy", "| axy‸ |"}, {"| a‸ |", "x", "| ax‸ |"}, {"|a‸|", "x", "|ax‸|"},
        {"| a‸ |", " ", "| a ‸|"}, {"| a ‸|", "x", "| a x‸ |"},
    };
    for (const auto& [before, typed, result] : cells) {
        QString text = before;
        const int caret = int(text.indexOf(u'‸'));
        text.remove(caret, 1);
        const Range cell{1, int(text.size()) - text.endsWith(u'|') * (text.size() > 1)};
        EXPECT_EQ(after(typeInCell(text, cell, caret, typed, true), text), result);
    }
    EXPECT_EQ(cellText(u"a|b\\|c\r\nd\\\\|", false), "a\\|b\\|c d\\\\\\|");
    EXPECT_EQ(cellText(u"|", true), "|");
}

// Whatever stands in the cells: the table keeps its other cells, and gets or loses exactly one row or column.
TEST(MarkdownTables, StaysATable) {
    std::mt19937 random(3);
    const QStringList words = {"",    "a",   "- ",    "-", "> q",   "1. x", "# h",    "`a\\|b`",
                               "```", "---", "<div>", "+", "中 文", "$$",   "[a]: b", "==="};
    const auto cellsOf = [](const QString& text, const MarkdownDocument& document) {
        std::vector<QStringList> rows;
        for (int row = 0; row < document.tables[0].rows(); row++) {
            rows.emplace_back();
            for (const Range cell : document.cells(document.tables[0], row)) rows.back() += text.sliced(cell.from, cell.length());
        }
        return rows;
    };
    int tried = 0;
    for (int round = 0; round < 20000; round++) {
        const QString prefix = QStringList{"", "> ", "  "}[random() % 3];
        const int columns = 1 + int(random() % 3), rows = 1 + int(random() % 3);
        QString text;
        for (int row = 0; row <= rows; row++) {
            QStringList cells;
            for (int column = 0; column < columns; column++)
                cells += row == 1 ? QStringList{"-", ":-:", "---"}[random() % 3] : words[random() % words.size()];
            QString line = cells.join(random() % 2 ? " | " : "|");
            if (random() % 2) line = "| " + line;
            if (random() % 2) line += " |";
            text += (row ? "\n" : "") + prefix + line;
        }
        const MarkdownDocument document(text);
        if (document.tables.empty() || document.tables[0].lines.length() != rows + 1) continue;
        auto expected = cellsOf(text, document);
        const int column = int(random() % document.tables[0].columns), row = int(random() % expected.size());
        std::optional<MarkdownTables::Edit> edit;
        switch (random() % 3) {
            case 0:
                edit = MarkdownTables::insertRow(text, document, 0, row, column);
                expected.insert(expected.begin() + row + 1, QStringList(document.tables[0].columns, ""));
                break;
            case 1:
                edit = MarkdownTables::insertColumn(text, document, 0, row, column, Side::left);
                for (auto& cells : expected)
                    if (column <= cells.size()) cells.insert(column, "");
                break;
            case 2:
                edit = MarkdownTables::deleteColumn(text, document, 0, row, column);
                for (auto& cells : expected)
                    if (edit && column < cells.size()) cells.removeAt(column);
        }
        if (!edit) continue;
        tried++;
        const QString changed = QString(text).replace(edit->range.from, edit->range.length(), edit->replacement);
        const MarkdownDocument now(changed);
        ASSERT_FALSE(now.tables.empty()) << text.toStdString() << "\nbecame\n" << changed.toStdString();
        ASSERT_EQ(cellsOf(changed, now), expected) << text.toStdString() << "\nbecame\n" << changed.toStdString();
    }
    EXPECT_GT(tried, 3000);
}

}  // namespace
}  // namespace qorv
