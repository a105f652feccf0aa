#include "git/ConflictBlock.h"

#include "support/print.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(ConflictBlock, FindsWhatGitHasWritten) {
    const QStringList lines{"x", "<<<<<<< left open", "<<<<<<< HEAD", "a", "||||||| base", "o", "=======", "b", "=======", ">>>>>>> topic",
                            "<<<<<<<", ">>>>>>>", "=======\r", ">>>>>>> \r", "<<<<<<<< eight", "=======", "<<<<<<< open", "======="};
    const auto blocks = ConflictBlock::parse(lines);
    EXPECT_EQ(blocks, (QList<ConflictBlock>{{2, 4, 6, 9}, {10, {}, 12, 13}}));
    EXPECT_EQ(blocks[0].linesFor(ConflictChoice::ours, lines), QStringList({"a"}));
    EXPECT_EQ(blocks[0].linesFor(ConflictChoice::theirs, lines), QStringList({"b", "======="}));
    EXPECT_EQ(blocks[0].linesFor(ConflictChoice::both, lines), QStringList({"a", "b", "======="}));
    EXPECT_EQ(blocks[1].linesFor(ConflictChoice::ours, lines), QStringList({">>>>>>>"}));
}

}  // namespace
}  // namespace qorv
