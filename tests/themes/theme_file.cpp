/*
 * Checks how theme files are read and written, with the messages for bad input, the colour
 * notation and the file names made from theme names. Reading yields contents that may be
 * incomplete; spec() then fills the gaps from a base theme and a fallback name. Errors come as
 * exceptions, which problemOf() turns into short texts for the tables.
 */
#include "themes/ThemeFile.h"

#include "platform/tasks/error.h"
#include "platform/text/language.h"
#include "themes/ThemeSpec.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

// "Not valid JSON (line 1, column 2): …" is cut down to "1:2 …".
QString problemOf(const QString& text) {
    // An empty result means that the text was read without an error. Messages without the English
    // JSON wording come back whole.
    try {
        readThemeFile(text);
        return "";
    } catch (const Error& error) {
        QString problem = error.text;
        return problem.replace("Not valid JSON (line ", "").replace(", column ", ":").replace("):", "");
    }
}

struct ThemeFiles : testing::Test {
    // Messages are compared word for word, so each test starts in English.
    void SetUp() override { setUsesChinese(false); }
};

TEST_F(ThemeFiles, NameThePlaceOfAnError) {
    // Sixty-five arrays are as deep as a file may go. With an empty innermost one they are read
    // and fail only for not being a theme; a value inside it, at column 66, is too deep. The
    // million brackets must stop at that same column.
    const QString nested(65, u'[');
    const std::pair<QString, const char*> cases[]{
        {"", "1:1 unexpected end."},
        {"{\n", "2:1 expected a quoted key or }."},
        {"{\r\n  \"light\" {}\r\n}", "2:11 expected :."},
        {"{\"a\": 1,, }", "1:9 expected a quoted key or }."},
        {"{\"a\": 1 \"b\"}", "1:9 expected , or }."},
        {"{\"a\": [1 2]}", "1:10 expected , or ]."},
        {"[,]", "1:2 unexpected character."},
        {"{\"a\": tru}", "1:7 unexpected character."},
        {"{} /", "1:4 more text after the end."},
        {"\n /*/ {}", "2:2 a comment that never ends."},
        {"{\"a", "1:4 a string that never ends."},
        {"{\"a\tb\"}", "1:5 a line break inside a string."},
        {"{\"\\x\"}", "1:5 an unknown escape."},
        {"{\"\\u12G4\"}", "1:5 expected four hex digits."},
        {"{\"😀\": 1-2}", "1:10 not a number."},
        {nested + "1", "1:66 nested too deeply."},
        {nested + QString(65, u']'), "This isn't a Qorvel theme: it has no \"light\" or \"dark\" colors Qorvel knows."},
        {QString(1'000'000, u'['), "1:66 nested too deeply."},
        {"{\"light\": {\"ui.nothing\": 7}}", "This isn't a Qorvel theme: it has no \"light\" or \"dark\" colors Qorvel knows."},
        {"{\"dark\": \"#000\"}", "\"dark\" should be an object of colors."},
        {"{\"dark\": {\"ui.text\": 7}}", "\"dark\" › \"ui.text\" isn't a color: write it as #RRGGBB or #RRGGBBAA."},
        {"{\"base\": \"Solarized\"}", "\"base\" is \"Solarized\": it can be \"default\", \"solarized\" or \"dracula\"."},
    };
    for (auto& [text, problem] : cases) EXPECT_EQ(problemOf(text), problem) << text.left(40).toStdString();

    setUsesChinese(true);
    EXPECT_EQ(problemOf(""), "不是有效的 JSON（第 1 行第 1 列）：意外结束。");
    setUsesChinese(false);
}

TEST_F(ThemeFiles, MayBeIncompleteAndCommented) {
    // A byte order mark, both kinds of comment and commas before a closing brace are accepted, and
    // so are members with values the reader has no use for, such as this "author".
    const auto contents = readThemeFile(QString(QChar::ByteOrderMark) + R"(// mine
        {
            "name": " Sun\u00dfet \ud83d\ude00\ud83d ", /* "base": "dracula", */ "base": "solarized",
            "author": [1, 1e2, null, {}],
            "light": {"ui.accent": " #f80 ", "UI.window": "none",},
            "light": {"ui.accent": "#11223380", "ui.chip": "#1234"},
        } // the end)");
    // Spaces around the name are cut. The paired escapes make one emoji, and the lone half of a
    // pair after them becomes U+FFFD.
    EXPECT_EQ(contents.name, "Sunßet 😀\uFFFD");
    const ThemeSpec spec = contents.spec("File");
    ThemeSpec expected = builtInThemes()["solarized"];
    expected.name = "Sunßet 😀\uFFFD";
    // Of the two accents the later one counts. The four digits of #1234 are doubled to 11223344,
    // and slots without a colour in the file keep that of the base.
    expected.light.values[ThemeSlot::accent] = 0x11223380;
    expected.light.values[ThemeSlot::chip] = 0x11223344;
    EXPECT_EQ(spec, expected);

    // The later name counts, but it is blank, so the name given to spec() is used. A base that
    // isn't text is no error.
    EXPECT_EQ(readThemeFile(R"({"name": "A", "name": " ", "base": 1, "dark": {"ui.text": "#000"}})").spec("File").name, "File");
}

TEST_F(ThemeFiles, OfTheBuiltInThemesReadBackEqual) {
    for (auto& id : builtInThemeIDs()) {
        const ThemeSpec& theme = builtInThemes()[id];
        const QString text = themeFileText(theme);
        const auto read = readThemeFile(text);
        // A written theme names each slot, so reading it back doesn't depend on a base theme.
        EXPECT_EQ(read.light.values.size(), themeSlotCount);
        EXPECT_EQ(read.spec(""), theme) << id.toStdString();
    }
    EXPECT_TRUE(themeFileText(builtInThemes()["default"])
                    .startsWith("{\n  \"name\": \"Default\",\n  \"light\": {\n    \"ui.window\": \"#FFFFFF\",\n"));
    EXPECT_TRUE(themeFileText(builtInThemes()["dracula"]).endsWith("    \"terminal.ansiBrightWhite\": \"#FFFFFF\"\n  }\n}\n"));

    // The name has characters that JSON must escape, and a %1 that would be lost if the finished
    // text went through QString::arg().
    const ThemeSpec odd{.name = "\"\t\u0001\\ %1 /", .light = {{{ThemeSlot::text, 0xAABBCC80}}}, .dark = {}};
    const QString text = themeFileText(odd);
    EXPECT_TRUE(text.contains(R"("name": "\"\t\u0001\\ %1 /",)"));
    EXPECT_EQ(readThemeFile(text).light[ThemeSlot::text], 0xAABBCC80);
    EXPECT_EQ(readThemeFile(text).name, odd.name);
}

TEST_F(ThemeFiles, ReadColorTexts) {
    // Colours are numbers in the order RRGGBBAA. Short forms double each digit and a missing alpha
    // becomes FF, so #ABC is AABBCCFF. A plus sign and full-width digits are refused, though a
    // reader of numbers might take them.
    const std::pair<const char*, std::optional<quint32>> cases[]{
        {" #ABC\n", 0xAABBCCFF}, {"#abcd", 0xAABBCCDD}, {"#AABBCC", 0xAABBCCFF}, {"#AABBCC80", 0xAABBCC80},
        {"#ABCDE", {}}, {"#", {}}, {"AABBCC", {}}, {"#GGG", {}}, {"#+12", {}}, {"#１２３", {}}, {"#AABBCCDDE", {}}, {"", {}},
    };
    for (auto& [text, color] : cases) EXPECT_EQ(parseHexColor(text), color) << text;
}

TEST_F(ThemeFiles, HaveSafeNames) {
    // Characters unfit for a file name become hyphens, and dots and spaces at the ends go, which
    // turns "../../etc" into "-..-etc". Seventy letters are cut to 64, but seventy emoji to 50,
    // which are 200 bytes in UTF-8.
    const std::pair<QString, QString> cases[]{
        {"/:", "--"}, {". My: Theme .", "My- Theme"}, {"...", "Theme"}, {"", "Theme"}, {"../../etc", "-..-etc"}, {"a\nb", "a-b"},
        {QString(70, u'x'), QString(64, u'x')}, {u"日落 2.0"_qs, u"日落 2.0"_qs}, {u"😀"_qs.repeated(70), u"😀"_qs.repeated(50)},
    };
    for (auto& [name, file] : cases) EXPECT_EQ(themeFileName(name), file);
}

}  // namespace
}  // namespace qorv
