// Files that are made, or happen, to take long: each part is repeated to half a megabyte.

#include "markdown/MarkdownHtml.h"

#include <gtest/gtest.h>

#include <ctime>

namespace qorv {
namespace {

// Two kinds of text come back: a short part repeated to fill `size`, and longer shapes put
// together from several runs. Many parts open something that nothing closes, so a parser that
// searched to the end of the text for each opening would need time that grows with the square of
// the length.
QStringList hostileTexts() {
    const int size = 500'000;
    QStringList parts = {
        "\\", "`", "$", "*", "_", "~", "~~", "[", "]", "<", ">", "!", "!\\[", "#", "-", "+", "=", "|", ":", "(", ")", "\"",
        "&", "\n", "\r", "\r\n", " ", "\t", "1", "a", "* ", "- ", "+ ", "1. ", "> ", "> - ", "- > ", ">\n", "> a\n", "- a\n",
        "a\n- ", "  - a\n", "#\n", "***a", "**a ", "*a", "_a ", "a*", "*a_ ", "**a*", "~~a", "a**b ", "*a _b ", "a_ b* ",
        "[a](", "[a](b", "[a](b \"", "[a](b '", "[a](b (", "[a](<b", "[a](((", "[a]", "[a][", "[a][b", "[a]:", "[a]: b\n",
        "![", "![[](", "[^a", "[^a]", "[^a]: b\n", "<!--", "<!-- a", "--", "<a", "<a b", "<a b=\"", "<a b='\"", "<a/", "</a",
        "<a>", "<div>\n", "<pre>\n", "<b>*a*</b>", "<?", "<!a", "<a@", "<a:", "`a", "``a`", "```\n", "~~~\na\n", "$a",
        "$a\\", "$$\n", "> $$\n", "$$a\n", "|a", "|a|\n|-|\n", "a|b\n-|-\n", "a|\n", "\\|", "http://", "https://a.b", "www.",
        "www.a.b)", "https://a.b/(", "a:", "a.", "&amp;", "&a", "[x] ", "- [x] ", "中*文*", "😀_", "\xC3\xA9", "---\n",
        "a\n---\n", "a\n===\n", "    a\n", "    a\n\n", "- a\n\n", "-\n", "1)\n", "- - a\n", "> > a\n", ">a\nb\n", "[[[]]]",
        "*[a](b)*", "[*a*](b) ", "![a](b)", "<img src=a>", "<title>", "<title", "#a\n", "# a\n", "## a #\n"};
    QStringList texts;
    // The division rounds down, so a text may fall a little short of `size`: "[a]: b\n" has 7
    // characters, is repeated 71,428 times and gives 499,996.
    for (const QString& part : parts) texts += part.repeated(size / part.size());

    // Joins make(0) to make(count - 1), for texts whose pieces differ. The 900 runs of backticks
    // are 1 to 900 long, so no run finds another of its own length to close it.
    const auto many = [&](int count, auto make) {
        QString text;
        for (int i = 0; i < count; i++) text += make(i);
        return text;
    };
    const int half = size / 2;
    // Some of these threaten the size of the page as well as the time. An address of 50,000
    // characters is named 50,000 times, which is 2.5 billion characters if written out each time.
    // The table has 10,000 columns above 50,000 rows of one cell, which is 500 million cells if
    // each row were filled up.
    texts += {
        QString("[").repeated(half) + QString("]").repeated(half),
        QString("[").repeated(half) + "a" + QString("](b)").repeated(half / 4),
        QString("![").repeated(half / 2) + "a" + QString("](b)").repeated(half / 4),
        QString("*a **a ").repeated(half / 7) + QString("b** b* ").repeated(half / 7),
        QString("*").repeated(half) + "a" + QString("*").repeated(half),
        QString("- ").repeated(half) + "a\n" + QString("\n").repeated(half),
        QString("- ").repeated(half / 2) + "a",
        QString("> ").repeated(half / 2) + "a\n" + QString("b\n").repeated(half / 2),
        QString("[a]: b\n\n") + QString("[").repeated(half) + QString("]").repeated(half),
        QString("[a]: b\n\n") + QString("[a]").repeated(half / 3),
        "[a]: " + QString("b").repeated(half / 5) + "\n\n" + QString("[a] ").repeated(half / 5),
        "[a]: b '" + QString("b").repeated(half / 5) + "'\n\n" + QString("![a] ").repeated(half / 5),
        QString("|").repeated(10'000) + "a|\n" + QString("|-").repeated(10'000) + "|\n" + QString("|a\n").repeated(50'000),
        many(900, [](int i) { return QString("`").repeated(i + 1) + ' '; }),
        many(900, [](int i) { return QString(" ").repeated(i) + "- a\n"; }),
        many(900, [](int i) { return QString("  ").repeated(i) + "- a\n"; }),
        many(40'000, [](int i) { return QString("[a%1]: b\n").arg(i); }) +
            many(40'000, [](int i) { return QString("[a%1] ").arg(i); }),
        many(20'000, [](int i) { return QString("[^a%1] ").arg(i); }) +
            many(20'000, [](int i) { return QString("\n[^a%1]: b").arg(i); }),
        "![a](data:image/png;base64," + QString("QUJD").repeated(size / 4) + ")",
    };
    return texts;
}

// In processor time: others may be busy, too.
TEST(MarkdownHostileTexts, TakeNoLongerThanOthers) {
    const auto milliseconds = [](std::clock_t from) { return 1000.0 * double(std::clock() - from) / CLOCKS_PER_SEC; };
    for (const QString& text : hostileTexts()) {
        const std::clock_t begin = std::clock();
        // Parsing and writing are timed apart, so that a failure tells which of them was slow.
        const MarkdownDocument document(text);
        EXPECT_LT(milliseconds(begin), 500) << text.left(40).toStdString();
        const std::clock_t parsed = std::clock();
        const auto page = markdownHtml(text, document);
        EXPECT_LT(milliseconds(parsed), 2000) << text.left(40).toStdString();
        // A text of 500,000 characters must give a page of fewer than 30 million. Messages show
        // just the first 40 characters of the text.
        EXPECT_LT(page.size(), 60 * text.size()) << text.left(40).toStdString();
    }
}

}  // namespace
}  // namespace qorv
