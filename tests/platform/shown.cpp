#include "platform/text/shown.h"

#include "platform/text/text.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(ShownTexts, HideNothingAndTurnNothing) {
    const std::pair<QString, QString> cases[] = {
        {"Plain: caf\u00e9 \u6f22\u5b57", "Plain: caf\u00e9 \u6f22\u5b57"},
        {"ltr\u202ertl", "ltr\ufffdrtl"},
        {"a\u2066b\u0085c\x1b[0m", "a\ufffdb c\u241b[0m"},
        {"one\u2028two\vthree\rfour", "one two three four"},
    };
    for (const auto& [text, shown] : cases) {
        EXPECT_EQ(shownLine(text.toUtf8()), shown);
        EXPECT_EQ(shownText(text), shown);
        EXPECT_EQ(withoutTurns(text).contains(QChar(0xfffd)), shown.contains(QChar(0xfffd)));
    }
    EXPECT_EQ(shownText(u"a\r\n\tb\n"), "a\n\tb\n");
}

TEST(ShownTexts, AreShortWhateverWasWritten) {
    const QString man = text(U"\U0001F468");
    const std::pair<QString, QString> lines[] = {
        {QString(1000, 'x'), QString(1000, 'x')},
        {QString(3'000'000, 'x'), QString(1000, 'x') + u'…'},
        {'x' + man.repeated(1000), 'x' + man.repeated(499) + u'…'},          // never half a letter
        {'a' + QString(5000, QChar(0x301)), 'a' + QString(999, QChar(0x301)) + u'…'},
    };
    for (const auto& [line, shown] : lines) {
        EXPECT_EQ(shownLine(line.toUtf8()), shown) << line.size();
        EXPECT_EQ(shownText(line + "\nend"), shown + "\nend") << line.size();
    }
    for (const char* line : {"\n", "a\n", "some words\n"}) {
        const QString shown = shownText(QString(line).repeated(1'000'000));
        EXPECT_LT(shown.size(), 102'000);
        EXPECT_TRUE(shown.endsWith(u"\n…"));
    }
}

}  // namespace
}  // namespace qorv
