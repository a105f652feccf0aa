/*
 * Checks which words are marked within a changed hunk. expectWords builds one hunk from two lists
 * of lines, has annotateHunks fill in its ranges and compares them line by line.
 */
#include "diff/InlineDiff.h"

#include "support/print.h"

#include <gmock/gmock.h>

namespace qorv {

// Stands in the namespace of Range, outside the unnamed one, so that the test library finds it by
// its argument.
void PrintTo(const Range& range, std::ostream* out) { *out << range.from << "..<" << range.to; }

namespace {

using Ranges = QList<QList<Range>>;

void expectWords(const QStringList& left, const QStringList& right, const Ranges& leftWords, const Ranges& rightWords,
                 bool ignoreWhitespace = false) {
    SCOPED_TRACE((left.join(" | ") + " => " + right.join(" | ")).toStdString());
    // The extra line before each side makes the hunk start at 1, so mixing up hunk and text
    // indices would show.
    QList<Hunk> hunks = {{1, int(left.size()), 1, int(right.size())}};
    InlineDiff::annotateHunks(hunks, QStringList("before") + left, QStringList("before") + right, ignoreWhitespace);
    EXPECT_EQ(hunks[0].leftInline, leftWords);
    EXPECT_EQ(hunks[0].rightInline, rightWords);
}

TEST(InlineDiff, MarksTheWordsThatDiffer) {
    expectWords({"foo(bar)"}, {"foo(baz)"}, {{{4, 7}}}, {{{4, 7}}});
    expectWords({"let red car = 1"}, {"let blue bus = 1"}, {{{4, 11}}}, {{{4, 12}}});
    expectWords({"今天天气很好"}, {"今天天气不好"}, {{{4, 5}}}, {{{4, 5}}});
    expectWords({"run(😀a, b)"}, {"run(😀c, b)"}, {{{4, 7}}}, {{{4, 7}}});
}

TEST(InlineDiff, LeavesLinesWithoutAPartnerUnmarked) {
    // No ranges at all means that no partner was found; {{}} further down means a partner without
    // marked words.
    expectWords({"a = 1"}, {"x := 22"}, {}, {});
    expectWords({"red car"}, {"blue bus"}, {}, {});
    expectWords({""}, {"text"}, {}, {});
    // The second left line moved down by one: partners are found by their words, not by their place.
    expectWords({"drop this", "int count = 1;"}, {"something new", "other", "int count = 2;"}, {{}, {{12, 13}}},
                {{}, {}, {{12, 13}}});
}

TEST(InlineDiff, CountsBlanksOnlyWhereTheyAreSeen) {
    expectWords({"same word"}, {"same word  "}, {{}}, {{{9, 11}}});
    expectWords({"same word"}, {"same word  "}, {{}}, {{}}, true);
    expectWords({"  same old"}, {"      same new"}, {{{7, 10}}}, {{{11, 14}}});
}

TEST(InlineDiff, GivesUpOnLargeHunks) {
    const QStringList many(201, "same a"), few(100, "same b");
    // 201 lines against one are too many and get no marks, and so is a line of 1600 words. One
    // against a hundred still works: the first takes the partner, the other 99 stay empty.
    expectWords(many, {"same b"}, {}, {});
    expectWords({QString("a ").repeated(1600)}, {"a b"}, {}, {});
    expectWords({"same a"}, few, Ranges{{{5, 6}}}, Ranges{{{5, 6}}} + Ranges(99));
}

}  // namespace
}  // namespace qorv
