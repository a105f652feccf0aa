/*
 * Checks that the difference between two texts is the number of characters removed plus those
 * added, whichever of the two comes first.
 */
#include "editing/TextJoin.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(TextJoin, CountWhatHasComeAndGone) {
    // The last case adds “theirs” with its line end (7) and “ too” (4), which makes 11.
    const struct {
        const char *before, *after;
        int difference;
    } cases[] = {
        {"a\nb\nc\n", "a\nb\nc\n", 0}, {"a\nb\nc\n", "a\nbb\nc\n", 1}, {"", "a", 1},
        {"aa\naa\n", "aa\n", 3},       {"ab\nab", "ab\nab\nab", 3},    {"a\nb", "b", 2},
        {"x\ny\nz", "x\nz", 2},        {"one\ntwo\nthree\nfour\n", "ones\ntwo\nthree\nfour!\n", 2},
        {"mine 1", "theirs\nmine 1 too", 11},
    };
    for (const auto& [before, after, difference] : cases) {
        EXPECT_EQ(differenceBetween(before, after), difference) << before << " / " << after;
        EXPECT_EQ(differenceBetween(after, before), difference) << after << " / " << before;
    }
}

}  // namespace
}  // namespace qorv
