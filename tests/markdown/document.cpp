/*
 * Checks the parser against random text and the search against fixed cases. The random texts are
 * strung together from snippets of markup, parsed, and handed to one function that walks lines,
 * prefixes, tables and spans and demands that they are in order, nested and within the text. The
 * same parsed document then goes through the heading anchors and the html tags, so that these meet
 * broken input too. The search cases compare the source that is found for some wanted words, marks
 * included.
 */
#include "markdown/MarkdownDocument.h"
#include "markdown/MarkdownFind.h"

#include <gtest/gtest.h>

#include <random>

namespace qorv {
namespace {

using Kind = MarkdownDocument::Kind;

// What documents are made of, and what breaks parsers.
const std::vector<QString> pieces = {
    "- ", "* ", "1. ", "12) ", "> ", ">", "\n", "\n", "\n\n", "\r\n", "\r\n\r\n", "\t", "    ", "  ", " ", "a", "word ",
    "x\\|y", "|", "| ", "|---|:-:|\n", "---\n", "===\n", "```", "```mermaid\n", "~~~\n", "$$\n", "$", "$$", "#", "## ", "*",
    "**", "***", "_", "__", "~~", "`", "``", "[", "]", "](b)", "![", "](<c> \"d\")", "[^1]", "[^1]: ", "[a]: /url 'title'\n",
    "[a]", "[]", "(", ")", "\\", "<b>", "<div>", "</div>\n", "<!--", "-->", "<a href=\"x\ny\">", "<pre>", "<https://a.org>",
    "<a@b.c>", "https://a.org/(b)", "www.a.org.", "中文", "（", "😀", "&amp;", "[x] ", "[ ] ", "!", ":"};

QString randomText(std::mt19937& random) {
    QString text;
    // The count runs down to 0 and includes it, so a text has 1 to 30 pieces.
    for (int count = int(random() % 30); count >= 0; count--) text += pieces[random() % pieces.size()];
    return text;
}

// Every consumer relies on these without looking.
void expectSound(const MarkdownDocument& document, const QString& text) {
    int from = 0;
    for (size_t i = 0; i < document.lines.size(); i++) {
        const auto& line = document.lines[i];
        ASSERT_EQ(line.range.from, from);
        ASSERT_LE(line.range.from, line.contentStart);
        ASSERT_LE(line.contentStart, line.contentEnd);
        ASSERT_LE(line.contentEnd, line.range.to);
        int place = from;
        // Prefixes lie end to end from the start of the line, with no gap between them.
        for (const auto& prefix : document.prefixes(int(i))) {
            ASSERT_EQ(prefix.range.from, place);
            place = prefix.range.to;
        }
        ASSERT_LE(place, line.range.to);
        // The next line starts behind the next line feed, which is searched for because a carriage
        // return may stand between it and the end of the range.
        if (i + 1 < document.lines.size()) from = int(text.indexOf('\n', line.range.to)) + 1;
        else ASSERT_EQ(line.range.to, text.size());
        const bool isCode = line.kind == Kind::fenceOpen || line.kind == Kind::code || line.kind == Kind::fenceClose;
        const bool isTable = line.kind == Kind::tableHeader || line.kind == Kind::tableDelimiter || line.kind == Kind::tableRow;
        if (isCode) ASSERT_TRUE(document.codeBlocks.at(line.index).lines.contains(int(i)));
        if (isTable) ASSERT_TRUE(document.tables.at(line.index).lines.contains(int(i)));
        if (line.kind == Kind::tableRow) ASSERT_LT(line.row, document.tables[line.index].rows());
    }
    for (const auto& table : document.tables) {
        for (int row = 0; row < table.rows(); row++) {
            // Rows leave out the delimiter, which is the second line of a table: row 0 is its
            // first line, row 1 its third.
            const auto& line = document.lines[table.lines.from + (row == 0 ? 0 : row + 1)];
            for (const Range cell : document.cells(table, row))
                ASSERT_TRUE(line.range.from <= cell.from && cell.to <= line.range.to);
        }
        ASSERT_EQ(int(document.cells(table, 0).size()), table.columns);
    }
    // The spans that are still open, innermost last. Those that end before the next one starts are
    // dropped, and the next has to lie within the content of the last one left. In "**a *b* c**"
    // the outer content is 2 to 9 and the inner span 4 to 7.
    std::vector<MarkdownDocument::Span> outer;
    int start = 0;
    for (const auto& span : document.spans) {
        ASSERT_LE(start, span.start);
        start = span.start;
        ASSERT_TRUE(span.start <= span.contentStart && span.contentStart <= span.contentEnd && span.contentEnd <= span.end &&
                    span.start < span.end);
        while (!outer.empty() && outer.back().end <= span.start) outer.pop_back();
        if (!outer.empty()) ASSERT_TRUE(outer.back().contentStart <= span.start && span.end <= outer.back().contentEnd);
        outer.push_back(span);
    }
}

TEST(MarkdownDocument, IsSoundForAnyText) {
    std::mt19937 random(7);
    for (int round = 0; round < 20000; round++) {
        const QString text = randomText(random);
        // A QString keeps a zero behind its text, which would hide a read one past the end; the
        // vector has no such room.
        const std::vector<char16_t> exact(text.utf16(), text.utf16() + text.size());    // a step too far is seen by the sanitizer
        const QStringView view(exact.data(), qsizetype(exact.size()));
        const MarkdownDocument document(view);
        expectSound(document, text);
        headingAnchors(document, view);
        for (const auto& span : document.spans)
            if (span.style == MarkdownDocument::Span::Style::html) EXPECT_TRUE(htmlTag(document, view, span));
        // A failed ASSERT leaves expectSound() and not this loop, so the loop is ended here, with
        // the text that caused it.
        if (HasFailure()) FAIL() << text.toStdString();
    }
}

// What stands side by side for a reader is found as he reads it.
TEST(MarkdownFind, ReadsALineOverItsMarks) {
    const std::tuple<QString, QString, QString> cases[] = {
        {"The build\nprocess", "build process", ""},
        {"**Tier 1**: These", "tier 1: these", "Tier 1**: These"},
        {"a b\n**b c** d", "b c d", "b c** d"},
        {"- a b\n- c", "b c", ""},
        {"| a **b** c |\n|---|\n| d &amp; e |", "a b c", "a **b** c"},
        {"| a |\n|---|\n| d &amp; e |", "d & e", "d &amp; e"},
        {"## a `b` ##", "a b", "a `b"},
    };
    // The ranges found are cut out of the source and joined with "|"; an empty string means that
    // nothing was found.
    for (const auto& [text, wanted, found] : cases) {
        QStringList words;
        for (const Range& range : shownOccurrences(text, QStringMatcher(wanted, Qt::CaseInsensitive)))
            words += text.sliced(range.from, range.length());
        EXPECT_EQ(words.join('|'), found) << text.toStdString();
    }
}

}  // namespace
}  // namespace qorv
