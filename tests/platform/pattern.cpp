#include "platform/text/pattern.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(Pattern, FindsWordsAndGroups) {
    const Pattern word = Pattern::make("ber|x(y)?", {.ignoreCase = true, .wholeWords = true});
    EXPECT_EQ(word.first(u"über Ber x")->front(), (TextRange{5, 3}));  // "ü" is a letter
    const Pattern literal = Pattern::make("a.(", {.literal = true});
    EXPECT_EQ(literal.first(u"a.( a.(", 1)->front(), (TextRange{4, 3}));
    EXPECT_EQ(Pattern::make("(a)|(b)").first(u"b"), (Pattern::Match{{0, 1}, {-1, 0}, {0, 1}}));
}

TEST(Pattern, KnowsWholeWords) {
    const struct {
        const char *word, *text;
        bool isFound;
    } cases[] = {
        {"run", "to run.", true},       {"run", "rerun runs run_ 2run", false},
        {"@Override", "  @Override", true}, {"$price", "a$price", false},
        {"run()", "run();", true},      {"run()", "run()x", false},
        {"ber", "über", false},         {"cafe", "cafe\u0301", false},   // however "é" is written
        {"ber", "u\u0308ber", false},   {"❤", "❤\uFE0F", true},
        {"中文", "这是中文句子", true},     {"needle", "用needle测试", true}, // no spaces between words
        {"サーバ", "サーバー", true},       {"คำ", "มีคำนี้", true},
    };
    for (const auto& [word, text, isFound] : cases) {
        const Pattern pattern = Pattern::make(word, {.wholeWords = true, .literal = true});
        EXPECT_EQ(pattern.first(QString(text)).has_value(), isFound) << word << " in " << text;
    }
}

TEST(Pattern, RefusesWhatIsNoExpression) { EXPECT_THROW(Pattern::make("ab(", {.wholeWords = true}), PatternError); }

// A line on which backtracking never ends must not hold up a search, while a long text may take its many steps.
TEST(Pattern, GivesUpOnLinesButNotOnTexts) {
    EXPECT_FALSE(Pattern::make("(a+)+$").first(u"aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaab"));
    const QString text = QString("<%1>").arg(QString(100'000, 'x'));
    EXPECT_TRUE(Pattern::make("<.*?>", {.wholeText = true}).first(text));
}

}  // namespace
}  // namespace qorv
