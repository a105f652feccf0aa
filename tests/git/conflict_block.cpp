/*
 * Feeds hand-written lines to ConflictBlock::parse and compares the blocks it returns, each given
 * by the indexes of its opening line, its base line if it has one, its separator and its closing
 * line. The first test goes by the markers alone and has linesFor cut sides out of the same lines.
 * The second adds ConflictTexts, which tell a separator from the underline of a heading.
 */
#include "git/conflicts/ConflictBlock.h"

#include "support/print.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(ConflictBlock, FindsWhatGitHasWritten) {
    const QStringList lines{"x", "<<<<<<< left open",
                            "<<<<<<< HEAD", "a", "||||||| base", "o", "=======", "b", "=======", ">>>>>>> topic",
                            "<<<<<<<", ">>>>>>>", "=======\r", ">>>>>>> \r",
                            "<<<<<<<< eight", "=======", "<<<<<<< open", "======="};
    const auto blocks = ConflictBlock::parse(lines);
    // The opening line at 1 is dropped for the one at 2. The first separator, at 6, counts, so the
    // one at 8 is text of theirs. At 11 a closing marker comes before its separator and is text of
    // ours.
    EXPECT_EQ(blocks, (QList<ConflictBlock>{{2, 4, 6, 9}, {10, {}, 12, 13}}));
    EXPECT_EQ(blocks[0].linesFor(ConflictChoice::ours, lines), QStringList({"a"}));
    EXPECT_EQ(blocks[0].linesFor(ConflictChoice::theirs, lines), QStringList({"b", "======="}));
    EXPECT_EQ(blocks[0].linesFor(ConflictChoice::both, lines), QStringList({"a", "b", "======="}));
    EXPECT_EQ(blocks[1].linesFor(ConflictChoice::ours, lines), QStringList({">>>>>>>"}));
}

TEST(ConflictBlock, TellsUnderlinedHeadingsFromMarkers) {
    const QStringList ours{"License", "=======", "MIT"}, theirs{"Install", "=======", "make"};
    const QStringList lines = QStringList{"top", "<<<<<<< HEAD"} + ours + QStringList{"======="} + theirs +
                              QStringList{">>>>>>> side", "end"};
    const ConflictTexts texts{.ours = QStringList{"top"} + ours + QStringList{"end"},
                              .theirs = QStringList{"top"} + theirs + QStringList{"end"}};
    // Equals signs stand at 3, 5 and 7, but only a split at 5 leaves both sides as their texts
    // have them.
    EXPECT_EQ(ConflictBlock::parse(lines, texts), (QList<ConflictBlock>{{1, {}, 5, 9}}));

    // The common ancestor may be shown, and have a heading as well; and a text may have what looks like its marker.
    const QStringList base{"||||||| 1234567", "Read me", "=======", "soon"};
    const QStringList withBase = lines.first(5) + base + lines.sliced(5);
    EXPECT_EQ(ConflictBlock::parse(withBase, texts), (QList<ConflictBlock>{{1, 5, 9, 13}}));
    EXPECT_EQ(ConflictBlock::parse({"<<<<<<<", "a", "=======", "|||||||", "b", ">>>>>>>"}),
              (QList<ConflictBlock>{{0, {}, 2, 5}}));

    QStringList edited = lines;
    edited[4] = "GPL";
    // Ours no longer matches its text, but what follows 5 still matches theirs.
    EXPECT_EQ(ConflictBlock::parse(edited, texts), (QList<ConflictBlock>{{1, {}, 5, 9}}));
    // With ten signs asked for, the seven at 2 are text of ours.
    EXPECT_EQ(ConflictBlock::parse({"<<<<<<<<<< HEAD", "a", "=======", "b", "==========", "c", ">>>>>>>>>>"},
                                   {.markerLength = 10}),
              (QList<ConflictBlock>{{0, {}, 4, 6}}));
}

}  // namespace
}  // namespace qorv
