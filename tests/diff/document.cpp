/*
 * Checks how hunks are turned into segments that set two texts side by side, and how lines and
 * rows are converted into each other. Small cases fix exact numbers, random hunks then test that
 * both directions agree. The last test edits a TextBuffer and looks at the colours and states
 * stored with its lines.
 */
#include "diff/DiffDocument.h"

#include "support/print.h"
#include "support/random_text.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

std::shared_ptr<TextBuffer> linesOf(int count) { return std::make_shared<TextBuffer>(QStringList(count, "x")); }

DiffDocument document(int left, int right, const QList<Hunk>& hunks) {
    return DiffDocument(linesOf(left), linesOf(right), hunks, LanguageSpec::text());
}

TEST(DiffDocument, AlignsAnInsertion) {
    const DiffDocument shown = document(6, 8, {{3, 0, 3, 2}});
    EXPECT_EQ(shown.segments, (QList<Segment>{{0, 0, 3, 0, 3, -1}, {3, 3, 0, 3, 2, 0}, {5, 3, 3, 5, 3, -1}}));
    EXPECT_EQ(shown.virtualLineCount, 8);
    EXPECT_EQ(shown.rowOfLine(3, Side::left), 5);
}

TEST(DiffDocument, PutsAnyHunksInOrder) {
    const DiffDocument shown = document(5, 5, {{1, 3, 1, 3}, {2, 4, 2, 1}, {9, 1, 9, 1}});
    EXPECT_EQ(shown.hunks, (QList<Hunk>{{1, 3, 1, 3}, {4, 1, 4, 1}}));
    EXPECT_EQ(shown.virtualLineCount, 5);
    EXPECT_TRUE(document(0, 0, {}).segments.isEmpty());
}

TEST(DiffDocument, FindsTheRightLineForALeftOne) {
    const DiffDocument shown = document(10, 7, {{2, 4, 2, 2}, {7, 1, 5, 0}});
    const QList<int> found = {0, 1, 2, 3, 3, 3, 4, 5, 5, 6};
    for (int line = 0; line < 10; ++line) EXPECT_EQ(shown.rightLine(line, false), found[line]) << line;
    EXPECT_EQ(shown.rightLine(99, true), 6);
    EXPECT_EQ(document(3, 0, {{0, 3, 0, 0}}).rightLine(2, false), 0);
}

TEST(DiffDocument, MovesProportionallyThroughUnevenHunks) {
    const DiffDocument shown = document(12, 14, {{10, 2, 10, 4}});
    EXPECT_EQ(shown.rowOfLine(11, Side::left), 12);
    EXPECT_EQ(shown.linesAtRow(12), std::pair(11.0, 12.0));
}

// Whatever the hunks: every line has one place, and the ways from lines to rows and back agree.
TEST(DiffDocument, ShowsEveryLineOnce) {
    test::Random random(1);
    for (int round = 0; round < 2000; ++round) {
        int left = test::upTo(12, random), right = test::upTo(12, random);
        QList<Hunk> hunks;
        for (int i = test::upTo(3, random); i > 0; --i)
            hunks.append({test::upTo(12, random), test::upTo(4, random), test::upTo(12, random), test::upTo(4, random)});
        const DiffDocument shown = document(left, right, hunks);

        QList<int> leftLines, rightLines;
        const QList<UnifiedRow>& rows = shown.unifiedRows();
        for (int i = 0; i < rows.size(); ++i) {
            if (rows[i].left >= 0) leftLines.append(rows[i].left);
            if (rows[i].right >= 0) rightLines.append(rows[i].right);
            if (rows[i].left >= 0) ASSERT_EQ(shown.unifiedRowIndex(rows[i].left, Side::left), i);
            if (rows[i].right >= 0) ASSERT_EQ(shown.unifiedRowIndex(rows[i].right, Side::right), i);
        }
        QList<int> allLeft(left), allRight(right);
        std::iota(allLeft.begin(), allLeft.end(), 0);
        std::iota(allRight.begin(), allRight.end(), 0);
        ASSERT_EQ(leftLines, allLeft);
        ASSERT_EQ(rightLines, allRight);

        for (int line = 0; line < left; ++line)
            ASSERT_NEAR(shown.linesAtRow(shown.rowOfLine(line, Side::left)).first, line, 1e-9);
        for (int line = 0; line < right; ++line)
            ASSERT_NEAR(shown.linesAtRow(shown.rowOfLine(line, Side::right)).second, line, 1e-9);
    }
}

TEST(TextBuffer, KeepsColoursBesideTheirLines) {
    TextBuffer text(QStringList(10, "x"));
    text.spans = QList<QList<SyntaxSpan>>(10, {{0, 1, TokenKind::keyword}});
    // There is one state more than lines, since each tells what is open before its line and the
    // last what is open at the end. After the split, state 4 still holds because nothing above it
    // changed; the new one at 5 starts as normal.
    text.states = QList<Highlighter::State>(11, {Highlighter::State::Mode::fence});
    text.replace({4, 1}, {4, 1}, "\n\t\ty");
    EXPECT_EQ(text.maxColumns, 9);
    ASSERT_EQ(text.spans.size(), 11);
    ASSERT_EQ(text.states->size(), 12);
    for (int line = 0; line < 11; ++line) EXPECT_EQ(text.spans[line].isEmpty(), line == 4 || line == 5) << line;
    for (int line = 0; line < 12; ++line)
        EXPECT_EQ(text.states->at(line).mode == Highlighter::State::Mode::normal, line == 5) << line;
}

}  // namespace
}  // namespace qorv
