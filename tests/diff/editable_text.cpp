/*
 * Checks the functions that read file bytes into lines, write them back, edit the lines and carry
 * hunks over such edits. decode is strict and has to return to the same bytes through encode,
 * while decodeString and decodeLines accept broken input for display. The rest covers helpers for
 * typing: guessing the indentation, moving by words and counting columns.
 */
#include "diff/EditableText.h"
#include "diff/Indentation.h"
#include "diff/LanguageSpec.h"

#include "support/print.h"
#include "support/random_text.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

// The size is given because a C string would end at the first zero byte, which UTF-16 text is full
// of.
QByteArray bytes(const char* text, qsizetype size) { return QByteArray(text, size); }

TEST(EditableText, KnowsHowAFileIsStored) {
    struct Case {
        QByteArray file;
        QStringList lines;
        TextFormat format;
        // Set only if both kinds of line ends occur, with true for each line that ends in CRLF.
        // The format then names the more frequent kind, and LF when they are equal, as in
        // "a\r\nb\n". A last line without an end counts as false.
        std::optional<QList<bool>> crlf;
    };
    const Case cases[] = {
        {"", {""}, {Encoding::Utf8, false, "\n", false}, {}},
        {"\n", {""}, {Encoding::Utf8, false, "\n", true}, {}},
        {"\xEF\xBB\xBF", {""}, {Encoding::Utf8, true, "\n", false}, {}},
        {"a\r\nb\r\n", {"a", "b"}, {Encoding::Utf8, false, "\r\n", true}, {}},
        {"a\r\nb\n", {"a", "b"}, {Encoding::Utf8, false, "\n", true}, {{true, false}}},
        {"a\r\nb\r\nc\nd", {"a", "b", "c", "d"}, {Encoding::Utf8, false, "\r\n", false}, {{true, true, false, false}}},
        {bytes("\xFF\xFE" "a\0\n\0", 6), {"a"}, {Encoding::Utf16LE, true, "\n", true}, {}},
        {bytes("\xFE\xFF" "\0a", 4), {"a"}, {Encoding::Utf16BE, true, "\n", false}, {}},
        {"\xC4\xE3\xBA\xC3", {"你好"}, {Encoding::Gb18030, false, "\n", false}, {}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.file.toPercentEncoding().toStdString());
        auto text = EditableText::decode(each.file);
        ASSERT_TRUE(text);
        EXPECT_EQ(text->lines, each.lines);
        EXPECT_EQ(text->format, each.format);
        EXPECT_EQ(text->crlf, each.crlf);
        EXPECT_EQ(EditableText::encode(text->lines, text->format, text->crlf), each.file);
    }
}

TEST(EditableText, RefusesWhatItCouldNotWriteBack) {
    // A lone CR is neither of the two line ends that can be stored, and an odd byte or half a
    // surrogate pair has no place in UTF-16. Refusing these keeps a later save from changing the
    // file.
    for (const QByteArray& file : {QByteArray("a\rb"), QByteArray("a\r"), QByteArray("a\r\r\nb"), QByteArray("\xFF\xFE" "a"),
                                   QByteArray("\xFF\xFF\xFF"), QByteArray("L\xF6sung"), QByteArray("na\xEFve caf\xE9s"),
                                   QByteArray("\xCF\xF0\xE8\xE2\xE5\xF2"), bytes("\xFF\xFE\x00\xD8", 4)})
        EXPECT_FALSE(EditableText::decode(file)) << file.toPercentEncoding().toStdString();
    EXPECT_FALSE(EditableText::encode({QString(QChar(0xD800))}, {}, {}));
}

TEST(EditableText, ShowsAnyBytes) {
    EXPECT_EQ(EditableText::decodeString("\xEF\xBB\xBF" "a\xFF"), "a\uFFFD");
    EXPECT_EQ(EditableText::decodeString("L\xF6sung f\xFCr \xC4rger"), "Lösung für Ärger");
    // One bad byte among valid UTF-8 letters is replaced alone; without such letters, as in the
    // line above, the text is read as Latin-1.
    EXPECT_EQ(EditableText::decodeString("Lösung \xFF"), "Lösung \uFFFD");
    EXPECT_FALSE(EditableText::decodeString("\xFF\xFE" "a").isEmpty());
    EXPECT_EQ(EditableText::decodeString(bytes("\xFF\xFE" "a\0\0\xD8" "b\0c", 9)), "a\uFFFDb\uFFFD");
    // For display an empty file has no lines, whereas decode gives one empty line that can be
    // typed into.
    EXPECT_EQ(EditableText::decodeLines(""), QStringList());
    EXPECT_EQ(EditableText::decodeLines("a\n"), QStringList("a"));
    EXPECT_EQ(EditableText::decodeLines("a\rb\r\n\nc\r"), (QStringList{"a\rb", "", "c"}));
    EXPECT_EQ(EditableText::decodeLines("ä\rb\r\n\nc\r"), (QStringList{"ä\rb", "", "c"}));
}

void expectReplacement(QStringList lines, LinePosition from, LinePosition to, const QString& text, const QStringList& result,
                       const Replacement& expected) {
    // The lines were passed by value, so only a copy is edited. Both ranges hold first line, lines
    // removed and lines added; narrowed leaves out lines at either edge that came out as they
    // were.
    Replacement found = EditableText::replace(lines, from, to, text);
    EXPECT_EQ(lines, result);
    EXPECT_EQ(found.end, expected.end);
    EXPECT_EQ(found.whole, expected.whole);
    EXPECT_EQ(found.narrowed, expected.narrowed);
}

TEST(EditableText, ReplacesAndTellsWhatChanged) {
    expectReplacement({"abc"}, {0, 1}, {0, 1}, "x\ny", {"ax", "ybc"}, {{1, 1}, {0, 1, 2}, {0, 1, 2}});
    expectReplacement({"abc"}, {0, 3}, {0, 3}, "\n", {"abc", ""}, {{1, 0}, {0, 1, 2}, {1, 0, 1}});
    // An empty list counts as one empty line, so one line is replaced by three, and position 7 is
    // clamped into it. Ends given in reverse, as in the next case, are swapped.
    expectReplacement({}, {7, 0}, {0, 0}, "a\rb\r\nc", {"a", "b", "c"}, {{2, 1}, {0, 1, 3}, {0, 1, 3}});
    expectReplacement({"one", "two", "three"}, {2, 2}, {0, 1}, "", {"oree"}, {{0, 1}, {0, 3, 1}, {0, 3, 1}});
    expectReplacement({"a", "b", "c"}, {0, 0}, {99, 0}, "a\nB\nc", {"a", "B", "c"}, {{2, 1}, {0, 3, 3}, {1, 1, 1}});
}

TEST(EditableText, ReadsWhatIsBetweenTwoPlaces) {
    const QStringList lines = {"ab", "cde", "f"};
    EXPECT_EQ(EditableText::textBetween(lines, {2, 1}, {0, 1}), "b\ncde\nf");
    EXPECT_EQ(EditableText::textBetween(lines, {1, 1}, {1, 2}), "d");
    EXPECT_EQ(EditableText::clampPosition({7, 0}, lines), (LinePosition{2, 1}));
    EXPECT_EQ(EditableText::clampPosition({0, -5}, lines), (LinePosition{0, 0}));
    EXPECT_EQ(EditableText::clampPosition({1, 99}, lines), (LinePosition{1, 3}));
}

TEST(EditableText, CarriesHunksOverAnEdit) {
    struct Case {
        const char* name;
        QList<Hunk> before;
        LineEdit edit;
        QList<Hunk> after;
    };
    const Case cases[] = {
        {"a change where there was none", {}, {4, 1, 1}, {{4, 1, 4, 1}}},
        {"lines inserted before a hunk", {{10, 2, 10, 3}}, {4, 0, 2}, {{4, 0, 4, 2}, {10, 2, 12, 3}}},
        {"behind a hunk that shifts the sides", {{2, 0, 2, 3}}, {9, 1, 1}, {{2, 0, 2, 3}, {6, 1, 9, 1}}},
        {"inside a hunk", {{2, 1, 2, 3}}, {3, 1, 4}, {{2, 1, 2, 6}}},
        {"over two hunks", {{2, 1, 2, 1}, {6, 1, 6, 2}}, {2, 5, 1}, {{2, 5, 2, 2}}},
        {"a deletion that is typed in again", {{3, 2, 3, 0}}, {3, 0, 2}, {{3, 2, 3, 2}}},
        {"the next line of an insertion", {{2, 0, 2, 3}, {5, 1, 8, 1}}, {5, 0, 1}, {{2, 0, 2, 4}, {5, 1, 9, 1}}},
        {"what stood between two changes", {{2, 1, 2, 0}, {4, 0, 3, 2}}, {2, 1, 1}, {{2, 2, 2, 3}}},
        {"beside one whose words are known",
         {{2, 1, 2, 1, {{{0, 1}}}, {}}},
         {3, 1, 1},
         {{2, 1, 2, 1, {{{0, 1}}}, {}}, {3, 1, 3, 1}}},
        {"nothing", {{3, 2, 3, 0}}, {3, 0, 0}, {{3, 2, 3, 0}}},
    };
    for (const Case& each : cases) EXPECT_EQ(EditableText::adjustHunks(each.before, each.edit), each.after) << each.name;
}

TEST(EditableText, GuessesTheIndentation) {
    // What counts is the step from line to line, not the depth: 4, 8 and 12 blanks still mean
    // four.
    EXPECT_EQ(EditableText::indentUnit({"a", "    b", "        c", "            d", "        c", "    b"}), "    ");
    EXPECT_EQ(EditableText::indentUnit({"a", "  b", "", "      ", "    c"}), "  ");
    EXPECT_EQ(EditableText::indentUnit({"a", "\tb", "\tc", " d"}), "\t");
    EXPECT_EQ(EditableText::indentUnit({"a", "b"}), "    ");
}

TEST(EditableText, IsIndentedAsItsLanguageWantsIt) {
    const auto unit = [](const QStringList& lines, const char* file) { return indentUnit(lines, LanguageSpec::forPath(file)); };
    // Text without any indentation gets the custom of its language; two blanks already used in Go
    // outweigh the tab.
    EXPECT_EQ(unit({"int f() {"}, "a.c"), "    ");
    EXPECT_EQ(unit({"func f() {"}, "a.go"), "\t");
    EXPECT_EQ(unit({"func f() {", "  g()"}, "a.go"), "  ");
    EXPECT_EQ(unit({"files = a \\", "    b", "all:"}, "Makefile"), "\t") << "make takes nothing else";
}

TEST(EditableText, MovesByWords) {
    EXPECT_EQ(wordBoundary("foo.bar  ", 99, false), 4);
    EXPECT_EQ(wordBoundary("  foo.bar", -1, true), 5);
    EXPECT_EQ(wordBoundary("foo.bar", 3, true), 4);
    EXPECT_EQ(wordBoundary("  ", 2, false), 0);
    EXPECT_EQ(wordBoundary("", 0, true), 0);

    // From word to word, in languages that put no blanks between them as well.
    const std::pair<const char*, const char*> texts[] = {
        {"今天天气很好，我们去公园散步吧。", "今天|天气|很好|，|我们|去|公园|散步|吧|。"},
        {"点击这里查看链接的页面", "点击|这里|查看|链接|的|页面"},
        {"名字name変数 = 1", "名字|name|変数| =| 1"},
        {"übergrößenträger.naïve_x", "übergrößenträger|.|naïve_x"},
        {"don't a.b", "don|'|t| a|.|b"},
    };
    for (const auto& [text, expected] : texts) {
        const QString line = text;
        QStringList words;
        // The loop ends only because each forward step moves past at least one character.
        for (int at = 0; at < line.size();) {
            const int next = wordBoundary(line, at, true);
            words.append(line.mid(at, next - at));
            // Going back stops behind the blanks that going forward took along: " =" ends at 10
            // and goes back to 9.
            EXPECT_EQ(wordBoundary(line, next, false), next - int(words.last().trimmed().size())) << text << next;
            at = next;
        }
        EXPECT_EQ(words.join('|'), QString(expected));
    }
    EXPECT_EQ(leadingIndentation("\t  x "), "\t  ");
    EXPECT_EQ(EditableText::displayColumn("\tx", 2), 5);
}

}  // namespace
}  // namespace qorv
