/*
 * Checks how a range of lines in the newer text is carried back to the older one through the hunks
 * between them, with lines counted from 0 and both ends included.
 */
#include "git/comparing/LineRange.h"

#include <gtest/gtest.h>

#include <climits>

namespace qorv {
namespace {

TEST(LineRange, FindsTheSameLinesInTheOlderText) {
    const QList<Hunk> none, inserted = {{10, 0, 10, 3}}, replaced = {{10, 2, 10, 5}}, removed = {{10, 5, 10, 0}};
    const QList<Hunk> several = {{0, 2, 0, 0}, {10, 1, 8, 2}, {20, 0, 19, 1}};
    struct Case {
        int first, last;
        const QList<Hunk>& hunks;
        std::optional<std::pair<int, int>> expected;
    };
    const Case cases[] = {
        {3, 5, none, {{3, 5}}},
        {-2, 500, none, {{0, 99}}},
        {-5, -1, none, {}},
        {100, 110, none, {}},
        {5, 8, inserted, {{5, 8}}},
        {20, 22, inserted, {{17, 19}}},
        {10, 12, inserted, {}},
        {8, 14, inserted, {{8, 11}}},
        {12, 12, replaced, {{10, 11}}},
        {9, 16, replaced, {{9, 13}}},
        {10, 10, removed, {{15, 15}}},
        {9, 10, removed, {{9, 15}}},
        {0, 0, several, {{2, 2}}},
        {9, 10, several, {{10, 11}}},
        {19, 19, several, {}},
        {20, INT_MAX, several, {{20, 99}}},
    };
    for (const auto& [first, last, hunks, expected] : cases)
        EXPECT_EQ(lineRange(first, last, hunks, 100), expected) << first << " to " << last << " with " << hunks.size();
    EXPECT_EQ(lineRange(0, 5, {}, 0), std::nullopt);
}

}  // namespace
}  // namespace qorv
