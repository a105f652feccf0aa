#include "markdown/MarkdownPage.h"
#include "markdown/PdfPrinter.h"
#include "platform/drawing/images.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/tasks/error.h"
#include "platform/text/language.h"
#include "support/application.h"
#include "support/repository.h"

#include <gtest/gtest.h>

#include <QFile>

namespace qorv {
namespace {

QByteArray picture(QColor colour = Qt::red) {
    QImage image(4, 4, QImage::Format_RGB32);
    image.fill(colour);
    return pngBytes(image);
}

// What stands in the `src` of the only picture.
QString source(const MarkdownPage& page) { return QString::fromUtf8(page.html()).section("src=\"", 1).section('"', 0, 0); }

TEST(MarkdownPage, CarriesThePicturesOfItsRepository) {
    const test::Repository repository;
    const test::Folder elsewhere;
    const QString inlined = "data:image/png;base64," + picture().toBase64(), root = repository.path();
    repository.commit("Add", "docs/a b.png", picture());
    repository.write("docs/a b.png", picture(Qt::blue));
    repository.write("logo", picture());
    repository.write("key.png", "-----BEGIN PRIVATE KEY-----");
    elsewhere.write("private.png", picture());
    QFile::link(elsewhere.path("private.png"), root + "/link.png");
    QFile::link("/dev/zero", root + "/endless.png");

    const PictureSource place{.folder = repository.location().child("docs"), .root = repository.location()};
    const auto shown = [&](const QString& address) { return source({.text = "![x](" + address + ')', .pictures = place}); };
    EXPECT_EQ(shown("a%20b.png"), "data:image/png;base64," + picture(Qt::blue).toBase64());
    EXPECT_EQ(shown("/logo"), inlined);                                        // by its bytes, not by its name
    EXPECT_EQ(source({.text = "<img src=/logo>", .pictures = place}), inlined);
    // A text from elsewhere must not take private files along.
    for (const QString& address : {"/key.png", "../link.png", "/endless.png", "../../../../../../etc/passwd", "missing.png"})
        EXPECT_EQ(shown(address), address);
    EXPECT_EQ(shown("file://" + elsewhere.path("private.png")), "file://" + elsewhere.path("private.png"));

    PictureSource then = place;
    then.revision = {repository.head(), "docs"};
    EXPECT_EQ(source({.text = "![x](a%20b.png)", .pictures = then}), inlined);
    EXPECT_EQ(source({.text = "![x](https://a.org/b)"}), "https://a.org/b");
    EXPECT_EQ(source({.text = "![x](https://a.org/b)", .webFiles = {{"https://a.org/b", root + "/logo"}}}), inlined);
}

TEST(MarkdownPage, HasATitleAColouredCodeAndNoScripts) {
    const auto html = [](const QString& text) {
        return QString::fromUtf8(MarkdownPage{.text = text, .name = "notes.old.md"}.html());
    };
    EXPECT_TRUE(html("# A *b* & c").contains("<title>A b &amp; c</title>"));
    EXPECT_TRUE(html("#\ntext").contains("<title>notes.old</title>"));
    EXPECT_TRUE(html("<h1 align=center>A</h1>\n\n## b ![c](d)").contains("<title>A</title>"));
    EXPECT_TRUE(html("## b ![c](d)\n\n<h1>A</h1>").contains("<title>b</title>"));
    EXPECT_TRUE(html("```python\ndef f(): return \"<\" # x\n```").contains("<span class=\"tok-keyword\">def</span>"));
    EXPECT_TRUE(html("```\nif <x>\n```").contains("<pre><code>if &lt;x&gt;</code></pre>"));
    EXPECT_TRUE(html("a").contains(
        "<meta charset=\"utf-8\">\n<meta http-equiv=\"Content-Security-Policy\" content=\"script-src 'none'; "));
    EXPECT_TRUE(MarkdownPage{.text = "a"}.printable(false).contains("img-src data:;"));
    EXPECT_TRUE(MarkdownPage{.text = "a"}.printable(true).contains("img-src data: http: https:;"));
}

// Neither the reader nor a link of the page, nor the printer.
TEST(MarkdownPage, IsLedNowhereByAStranger) {
    for (const char* tag : {"<meta http-equiv=refresh content='0; url=https://a.org'>", "<BASE href=https://a.org>",
                            "<link href=a rel=stylesheet>", "<object data=a></object>", "<embed src=a>", "<form action=a>"}) {
        for (const QString& text : {QString(tag), u"in a line: "_qs + tag}) {
            const QString page = QString::fromUtf8(MarkdownPage{.text = text}.html()).section("<article", 1);
            EXPECT_TRUE(page.contains("&lt;" + QString(tag).sliced(1, 4))) << tag;
            EXPECT_FALSE(page.contains(tag)) << tag;
        }
    }
}

TEST(MarkdownPage, BeginsWhereItsWritingBegins) {
    const auto body = [](const QString& text) {
        return QString::fromUtf8(MarkdownPage{.text = text}.html()).section("<article class=\"markdown-body\">\n", 1);
    };
    EXPECT_TRUE(body("- שלום\n\n  עולם").startsWith("<ul dir=\"auto\">\n<li>"));              // decides for all that it holds
    EXPECT_TRUE(body("English\n\nעברית").startsWith("<p dir=\"auto\">English</p>"));
    EXPECT_TRUE(body("English").startsWith("<p>English</p>"));
}

// The printer needs a display; here it gets one without a screen.
class PdfPrinting : public testing::Test {
   protected:
    void SetUp() override {
        const QString helpers = parentPath(parentPath(programPath())) + "/Qorv";
        const auto server = findExecutable("Xvfb", processEnvironment());
        if (!server || !files::isExecutableFile(helpers + "/qorvel-html2pdf")) GTEST_SKIP() << "needs Xvfb and qorvel-html2pdf";
        display.emplace(process::Spawn{.program = *server, .args = {"-displayfd", "1"}, .environment = processEnvironment()});
        const auto number = display->readSome(std::chrono::seconds(20));
        ASSERT_TRUE(number && !number->isEmpty());
        qputenv("DISPLAY", ':' + number->trimmed());
        qputenv("PATH", helpers.toUtf8() + ':' + qgetenv("PATH"));
    }

    QByteArray ask(const QString& program, const QStringList& arguments) {
        return process::run({.program = *findExecutable(program, processEnvironment()),
                             .args = arguments,
                             .environment = processEnvironment()})
            .out;
    }

    std::optional<process::Child> display;
    const test::Folder folder;
    const QString file = folder.path("page.pdf");
};

TEST_F(PdfPrinting, WritesWholePages) {
    folder.write("page.pdf", "old");
    QString text = "# Title\n\nTo confirm the office file\n\n|" + QString(" wide column |").repeated(12) + "\n|" +
                   QString("-|").repeated(12) + "\n\n![](https://nowhere.invalid/badge.svg)\n\n";
    for (int i = 0; i < 200; i++) text += "Line number " + QString::number(i) + "\n\n";
    text += "<details>\n\nFolded away\n\n</details>\n\n| a | b |\n|---|---|\n" +
            QString("| cell | of a long table |\n").repeated(100);
    printToPdf(MarkdownPage{.text = text}.printable(false), file);
    EXPECT_TRUE(ask("pdfinfo", {file}).contains("Title:           Title"));
    const QByteArray words = ask("pdftotext", {"-layout", file, "-"});
    EXPECT_EQ(words.count("wide"), 12);                                        // nothing hangs over the edge
    EXPECT_EQ(words.count("confirm the office file"), 1);                      // two letters, not one sign for both
    EXPECT_EQ(words.count("badge.svg"), 1);                                    // which is not loaded
    EXPECT_EQ(words.count("Line number"), 200);
    EXPECT_EQ(words.count("Folded away"), 1);
    EXPECT_EQ(words.count("of a long table"), 100);
}

// Chinese fonts draw some characters alike, and whoever searches a text looks for those that were written.
TEST_F(PdfPrinting, CutsNoDiagramThatFitsOnAPage) {
    test::application();                           // for its fonts
    QString steps = "A paragraph.\n\n```mermaid\nflowchart TD\n";
    for (int i = 0; i < 18; i++) steps += QString("step%1 --> step%2\n").arg(i).arg(i + 1);
    printToPdf(MarkdownPage{.text = steps + "```\n"}.printable(false), file);
    EXPECT_EQ(ask("pdftotext", {file, "-"}).split('\f').first().count("step"), 19);
}

TEST_F(PdfPrinting, NamesTheCharactersOfThePage) {
    const QByteArray line = "手册、户口、车马、金木水火土日月，〈书〉";
    printToPdf(MarkdownPage{.text = "# 手册\n\n" + QString(line)}.printable(false), file);
    EXPECT_EQ(ask("pdftotext", {file, "-"}).trimmed().split('\n'), (QByteArrayList{"手册", line}));
}

// Also what stands there without a paragraph, such as a picture in HTML.
TEST_F(PdfPrinting, SetsWhatFollowsAHeadingRightBelowIt) {
    printToPdf(MarkdownPage{.text = "# One heading\n\n<b>\nbelow\n</b>"}.printable(false), file);
    const QString words = ask("pdftotext", {"-bbox", file, "-"});
    const auto top = [&](const QString& word) {
        return words.section('>' + word + '<', 0, 0).section("yMin=\"", -1).section('"', 0, 0).toDouble();
    };
    EXPECT_GT(top("below"), top("heading"));
    EXPECT_LT(top("below"), top("heading") + 70) << words.toStdString();
}

TEST_F(PdfPrinting, KeepsTheOldFileWhenItFails) {
    folder.write("page.pdf", "old");
    qputenv("DISPLAY", ":nowhere");
    setUsesChinese(true);
    try {
        printToPdf("<p>x", file);
        ADD_FAILURE();
    } catch (const Error& error) {
        EXPECT_EQ(error.text, "无法打印这个页面。\n没有可用来绘制页面的显示器。");
    }
    setUsesChinese(false);
    EXPECT_EQ(folder.read("page.pdf"), "old");
}

}  // namespace
}  // namespace qorv
