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

TEST(Pattern, RefusesWhatIsNoExpression) { EXPECT_THROW(Pattern::make("ab(", {.wholeWords = true}), PatternError); }

// A line on which backtracking never ends must not hold up a search, while a long text may take its many steps.
TEST(Pattern, GivesUpOnLinesButNotOnTexts) {
    EXPECT_FALSE(Pattern::make("(a+)+$").first(u"aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaab"));
    const QString text = QString("<%1>").arg(QString(100'000, 'x'));
    EXPECT_TRUE(Pattern::make("<.*?>", {.wholeText = true}).first(text));
}

}  // namespace
}  // namespace qorv
