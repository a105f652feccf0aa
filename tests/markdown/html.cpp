#include "markdown/MarkdownHtml.h"
#include "support/application.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QRegularExpression>
#include <QTextDocument>
#include <QUrl>

#include <set>

namespace qorv {
namespace {

// The document is parsed from the same text that is handed on beside it: the two have to belong
// together.
QString page(const QString& text, const MarkdownParts& parts = {}) { return markdownHtml(text, MarkdownDocument(text), parts); }

// Replaces character references by what they mean, one at a time, as QTextDocument reads them. A
// "<" or "&" that was written as a reference becomes a character of the private range, so it stays
// different from one that stands bare in the page. An unknown name keeps its letters.
QString decoded(QString words) {
    static const QRegularExpression reference("&(#\\d+|#[xX][0-9a-fA-F]+|[A-Za-z][A-Za-z0-9]*);");
    // The search goes on one character behind the start of the last match, so what was put in is
    // not decoded again. "&amp;lt;" becomes U+E001 and "lt;", and does not turn into "<" in a
    // second round.
    for (auto match = reference.match(words); match.hasMatch(); match = reference.match(words, match.capturedStart() + 1)) {
        QTextDocument browser;
        // Inside <pre>, white space that a reference stands for is kept and not folded away.
        browser.setHtml("<pre>" + match.captured());
        const QString meant =
            browser.toPlainText().replace('<', QChar(0xE000)).replace('&', QChar(0xE001)).replace(QChar(0), QChar(0xFFFD));
        words.replace(match.capturedStart(), match.capturedLength(), meant);
    }
    return words;
}

// The same page always as the same text: how white space, entities and addresses are written does not count, nor do
// paragraphs in list items, the names of headings and rows, of which each line is one here.
QString normalized(const QString& html) {
    // A slash before the closing bracket is matched outside the attributes and so gets lost: <br
    // /> and <br> are the same. Comments and declarations do not match, as a letter must follow
    // the bracket, and are compared as words.
    static const QRegularExpression tag("<(/?)([A-Za-z][A-Za-z0-9]*)([^>]*?)\\s*/?>"), white("\\s+"), anchor(" id=\"[^\"]*\"");
    // White space beside these tags means nothing and is dropped. Beside other tags, such as <em>,
    // a space is part of the text and stays.
    static const std::set<QString> blocks = {"p",  "li", "ul",  "ol",    "blockquote", "h1",    "h2", "h3", "h4", "h5",
                                             "h6", "hr", "pre", "table", "thead",      "tbody", "tr", "th", "td", "div"};
    QString plain;
    // How many list items are open at this place. Paragraph tags are left out while it is above
    // zero.
    int items = 0;
    bool isPre = false, isAfterBlock = true;
    // Takes the words between two tags. White space shrinks to one blank, except in <pre>, and
    // that blank goes too when a block tag came before. In "</li>\n<li>" the line end thus becomes
    // nothing, and isAfterBlock stays true because no word was added.
    const auto addWords = [&](QString words) {
        words = decoded(words);
        if (!isPre) words.replace(white, " ");
        if (isAfterBlock && !isPre && words.startsWith(' ')) words.remove(0, 1);
        if (!words.isEmpty()) isAfterBlock = false;
        plain += words;
    };
    qsizetype done = 0;
    for (auto matches = tag.globalMatch(html); matches.hasNext();) {
        const auto match = matches.next();
        const QString name = match.captured(2).toLower();
        const bool isClosing = !match.captured(1).isEmpty();
        // The words before a tag are added before the tag changes any state: those in front of
        // </pre> still belong to the <pre> and keep their white space.
        addWords(html.sliced(done, match.capturedStart() - done));
        done = match.capturedEnd();
        if (name == "pre") isPre = !isClosing;
        if (name == "li") items += isClosing ? -1 : 1;
        if (blocks.contains(name)) {
            // White space after the tag is left to addWords; what stands before it is cut off the
            // end of `plain` here.
            isAfterBlock = true;
            while (plain.endsWith(' ') || plain.endsWith('\n')) plain.chop(1);
        }
        // A <br> leaves no trace, but the line end behind it still becomes a blank. So "a<br>\nb"
        // and "a\nb" both give "a b", which is needed because each line is a row here and not in
        // the examples. Leaving before the next line also keeps isAfterBlock as it was.
        if ((name == "p" && items > 0) || name == "br") continue;
        if (!blocks.contains(name)) isAfterBlock = false;
        QString attributes = match.captured(3).replace(white, " ");
        if (name.startsWith('h')) attributes.remove(anchor);
        // Attributes are decoded twice, first the character references and then the percent signs,
        // so "%C3%A4" and "ä" in an address are equal.
        plain += '<' + match.captured(1) + name + QUrl::fromPercentEncoding(decoded(attributes).toUtf8()) + '>';
    }
    addWords(html.sliced(done));
    return plain.trimmed();
}

// Examples that look otherwise here, and why.
const std::map<int, const char*> wanted = {
    {5, "a tab is taken whole"}, {6, "a tab"}, {7, "a tab"}, {9, "a tab"},
    {24, "the language of a fence stays as written"}, {34, "a language"},
    {25, "newer names of entities are known to browsers, not to this test"},
    {96, "a first line of --- begins front matter"},
    {112, "a blank line in indented code is empty"},
    {170, "tags that swallow the page are shown"}, {171, "a shown tag"}, {172, "a shown tag"}, {173, "a shown tag"},
    {176, "a shown tag"}, {178, "a shown tag"},
    {196, "a definition takes three lines at most"}, {200, "a definition has an address"},
    {239, "an empty quote writes nothing"}, {240, "an empty quote"}, {280, "an item's text may follow a blank line"},
    {301, "another bullet begins no new list"}, {302, "another list mark"},
    {540, "labels are compared in lower case"},
    {608, "bare addresses are links"}, {611, "a bare address"}, {612, "a bare address"},
    {627, "<? and declarations inside a line are text"}, {628, "a declaration"}, {629, "a declaration"}};

TEST(MarkdownHtml, AgreesWithTheExamplesOfCommonMark) {
    test::application();                               // QTextDocument knows the entities
    QFile file(QORV_SOURCE_FOLDER "/tests/markdown/commonmark.txt");
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QString fence(32, '`');
    // The piece before the first example becomes parts[0], so the index of a part is the number of
    // its example. Arrows in the file stand for tabs.
    const auto parts = QString::fromUtf8(file.readAll()).replace(u'→', '\t').split('\n' + fence + " example\n");
    // 652 examples and the piece before them. With another count the numbers in `wanted` could
    // point to the wrong examples, so nothing further is compared.
    ASSERT_EQ(parts.size(), 653);
    // The examples end code with a line end before </code>, which normalized() keeps because
    // </code> is no block tag. It is added here, but not to empty code, where the examples have
    // none.
    const MarkdownParts lineEnds = {
        .code = [](const QString&, const QString& code) { return escapedHtml(code.isEmpty() ? code : code + '\n'); }};
    for (int number = 1; number < parts.size(); number++) {
        const QString example = parts[number].first(parts[number].indexOf(fence));
        // A line with a single dot parts the source from its page. The line end put in front lets
        // an empty source be found too: ".\n" then matches at 0, the text is empty and the page
        // begins at 2. For "a\n.\n<p>" the match is at 2, the text is "a" and the page begins at
        // 4.
        const auto dot = ('\n' + example).indexOf("\n.\n");
        const QString text = example.first(std::max<qsizetype>(0, dot - 1)), expected = normalized(example.sliced(dot + 2)),
                      found = normalized(page(text, lineEnds));
        // A listed example that agrees again fails as well, so the list cannot keep entries that
        // have lost their reason.
        if (const auto reason = wanted.find(number); reason != wanted.end())
            EXPECT_NE(found, expected) << number << " agrees again, though " << reason->second;
        else
            EXPECT_EQ(found, expected) << number << "\n" << text.toStdString() << "\n" << page(text).toStdString();
    }
}

TEST(MarkdownHtml, WritesWhatCommonMarkDoesNotTell) {
    const MarkdownParts parts = {
        .picture = [](const QString& address) { return address == "a&b.png" ? std::optional<QString>("data:1") : std::nullopt; },
        .math = [](const QString& source, bool isDisplay) { return isDisplay ? source.toUpper() : source; },
        .diagram = [](const QString& source) { return source == "bad" ? std::nullopt : std::optional("<svg>"); },
    };
    const struct { QString text, html;
    } cases[] = {
        // A line is a row, and breaks once.
        {"a  \nb\\\nc\\ \nd", "<p>a<br>\nb<br>\nc\\<br>\nd</p>\n"},
        {"a<br>\nb<BR />  \nc\n<br>d\n<br>\ne", "<p>a<br>\nb<BR />\nc\n<br>d<br>\n<br>\ne</p>\n"},
        {"- **a\n  b**\nc\n===", "<ul>\n<li><strong>a<br>\nb</strong><br>\nc<br>\n===\n</li>\n</ul>\n"},
        {"> [!Warning]\n> a\n> b\n\n> [!NOTE]",
         "<blockquote>\n<p><strong class=\"alert warning\">Warning</strong><br>\na<br>\nb</p>\n</blockquote>\n"
         "<blockquote>\n<p><strong class=\"alert\">NOTE</strong></p>\n</blockquote>\n"},
        {"# ⚙️ A\n[b](#%EF%B8%8F-A) [c](#C)", "<h1 id=\"-a\">⚙️ A</h1>\n<p><a href=\"#-a\">b</a> <a href=\"#C\">c</a></p>\n"},
        {"# A\n# A\n# a!", "<h1 id=\"a\">A</h1>\n<h1 id=\"a-1\">A</h1>\n<h1 id=\"a-2\">a!</h1>\n"},
        {"# 🎉\n[b](c) [d](#) [e](#!)",
         "<h1 id=\"\">🎉</h1>\n<p><a href=\"c\">b</a> <a href=\"#\">d</a> <a href=\"#!\">e</a></p>\n"},
        {"# A · [![b](c)](d) ![e](f)\n[g](#a---)",
         "<h1 id=\"a---\">A · <a href=\"d\"><img src=\"c\" alt=\"b\"></a> <img src=\"f\" alt=\"e\"></h1>\n"
         "<p><a href=\"#a---\">g</a></p>\n"},
        {"<h2 align=center>\n  The <b>End</b>\n</h2>\n<H1 id=x>a</H1><hr>\n\n# The end\n[a](#The-End)",
         "<h2 id=\"the-end\" align=center>\n  The <b>End</b>\n</h2>\n<H1 id=x>a</H1><hr>\n<h1 id=\"the-end-1\">The end</h1>\n"
         "<p><a href=\"#the-end\">a</a></p>\n"},
        {"see ftp://a.org/x, sftp://b.org", "<p>see <a href=\"ftp://a.org/x\">ftp://a.org/x</a>, sftp://b.org</p>\n"},
        // The marks of quotes are no part of what goes over two lines.
        {"> `x\n> y` <b\n> c> ![p\n> q](r)",
         "<blockquote>\n<p><code>x y</code> <b\nc> <img src=\"r\" alt=\"p q\"></p>\n</blockquote>\n"},
        {"> <pre>\n>   a\n> </pre>", "<blockquote>\n<pre>\n  a\n</pre>\n</blockquote>\n"},
        {"- a\n-\n- [x] b",
         "<ul>\n<li>a\n</li>\n<li></li>\n<li class=\"task\"><input type=\"checkbox\" disabled checked> b\n</li>\n</ul>\n"},
        {"- a\n- >\n  > b\n- > 1.",
         "<ul>\n<li>a\n</li>\n<li><blockquote>\n<p>b</p>\n</blockquote>\n</li>\n"
         "<li><blockquote>\n<ol>\n<li></li>\n</ol>\n</blockquote>\n</li>\n</ul>\n"},
        {"3. a\n\n   b", "<ol start=\"3\">\n<li>a\n<p>b</p>\n</li>\n</ol>\n"},
        {"a|b\n:-|-\n`x\\|y`|\n1|2|3",
         "<table>\n<thead>\n<tr><th style=\"text-align: left\">a</th><th>b</th></tr>\n</thead>\n<tbody>\n"
         "<tr><td style=\"text-align: left\"><code>x|y</code></td><td></td></tr>\n<tr><td style=\"text-align: "
         "left\">1</td><td>2</td></tr>\n</tbody>\n</table>\n"},
        {"&nbsp; &x \\&amp; `&amp;`", "<p>&nbsp; &amp;x &amp;amp; <code>&amp;amp;</code></p>\n"},
        {"# Q&amp;A `&lt;`", "<h1 id=\"qa-lt\">Q&amp;A <code>&amp;lt;</code></h1>\n"},
        {"use <title> or <b>", "<p>use &lt;title> or <b></p>\n"},
        {"<img width=1 src=a&amp;b.png>\n<img src='c'>", "<img width=1 src=\"data:1\">\n<img src='c'>\n"},
        {"<source media=x srcset='a&amp;b.png 1x, c 2x'>", "<source media=x srcset='data:1'>\n"},
        {"![](a&b.png) ![](c 'd')", "<p><img src=\"data:1\" alt=\"\"> <img src=\"c\" alt=\"\" title=\"d\"></p>\n"},
        {"$a$ $$b$$\n$$\nc\n$$",
         "<p><span class=\"math\">a</span> <span class=\"math\">B</span></p>\n<div class=\"math display\">C</div>\n"},
        {"a\n$$ b $$\n$`c`$", "<p>a<br>\n<span class=\"math display\">B</span>\n<span class=\"math\">c</span></p>\n"},
        {"$$ a $$ $$ $$ $ b $", "<p><span class=\"math\">A</span> $$ $$ $ b $</p>\n"},
        {"```mermaid\nx\n```\n```mermaid\nbad\n```",
         "<figure class=\"diagram\"><svg></figure>\n<pre><code class=\"language-mermaid\">bad</code></pre>\n"},
        {"(a.b+c@d-e.org), [f@g.org](h) git@i.org:j k@2.x @l m@n",
         "<p>(<a href=\"mailto:a.b+c@d-e.org\">a.b+c@d-e.org</a>), <a href=\"h\">f@g.org</a> git@i.org:j k@2.x @l m@n</p>\n"},
        {"<a href=\"b\">by c@d.org</a> e@f.org",
         "<p><a href=\"b\">by c@d.org</a> <a href=\"mailto:e@f.org\">e@f.org</a></p>\n"},
        {"\"https://a.org\"", "<p>&quot;<a href=\"https://a.org\">https://a.org</a>&quot;</p>\n"},
        {"[see https://a.org](https://b.org)", "<p><a href=\"https://b.org\">see https://a.org</a></p>\n"},
        {"---\ntitle: x\n---\na", "<p>a</p>\n"},
        // What belongs to a note, indented or right below its text, until another one begins.
        {"a[^1][^2]\n\n[^1]: one\ntwo\n\n    # H\n\n    - x\n\n    end\n[^2]: b\n---\n# I",
         "<p>a<sup class=\"footnote-ref\"><a href=\"#fn-1\" id=\"fnref-1\">1</a></sup><sup class=\"footnote-ref\"><a "
         "href=\"#fn-2\" id=\"fnref-2\">2</a></sup></p>\n<hr>\n<h1 id=\"i\">I</h1>\n<section class=\"footnotes\">\n<ol>\n"
         "<li id=\"fn-1\">one<br>\ntwo\n<h1 id=\"h\">H</h1>\n<ul>\n<li>x\n</li>\n</ul>\n<p>end <a href=\"#fnref-1\" "
         "class=\"footnote-back\">↩</a></p>\n</li>\n"
         "<li id=\"fn-2\">b <a href=\"#fnref-2\" class=\"footnote-back\">↩</a></li>\n</ol>\n</section>\n"},
        // A note that only another note names is written too; "!" and "?" need different places in the page.
        {"a[^!] b[^A] c[^a]\n\n[^!]: x[^?]\n[^?]: y",
         "<p>a<sup class=\"footnote-ref\"><a href=\"#fn-\" id=\"fnref-\">1</a></sup> b<sup class=\"footnote-ref\"><a "
         "href=\"#fn-a\" id=\"fnref-a\">2</a></sup>"
         " c<sup class=\"footnote-ref\"><a href=\"#fn-a\">2</a></sup></p>\n<section class=\"footnotes\">\n<ol>\n"
         "<li id=\"fn-\">x<sup class=\"footnote-ref\"><a href=\"#fn--1\" id=\"fnref--1\">3</a></sup> <a href=\"#fnref-\" "
         "class=\"footnote-back\">↩</a></li>\n"
         "<li id=\"fn-a\"> <a href=\"#fnref-a\" class=\"footnote-back\">↩</a></li>\n"
         "<li id=\"fn--1\">y <a href=\"#fnref--1\" class=\"footnote-back\">↩</a></li>\n</ol>\n</section>\n"},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(page(one.text, parts), one.html) << one.text.toStdString();
        // The same text with the line ends of Windows must give the very same page, with plain
        // line ends.
        EXPECT_EQ(page(QString(one.text).replace('\n', "\r\n"), parts), one.html) << "with CR LF: " << one.text.toStdString();
    }
}

}  // namespace
}  // namespace qorv
