/*
 * Checks how paths are ranked against a few typed letters. The candidates are prepared once from a
 * list and can then be asked repeatedly; rank() gives the best first, up to a limit, each with its
 * score, the positions of the matched letters and its index in the list. The tests pin down exact
 * scores for single paths, then the order among several, and at last a long list and a stopped
 * search.
 */
#include "model/Fuzzy.h"

#include "platform/tasks/stop.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using testing::ElementsAre;

QStringList order(const QString& query, const QStringList& candidates, int limit = 80) {
    QStringList paths;
    for (const Fuzzy::Ranked& ranked : Fuzzy::Candidates(candidates).rank(query, limit)) paths += ranked.path;
    return paths;
}

TEST(Fuzzy, ScoresWhereTheLettersStand) {
    const QString late = QString(25, 'x');
    const struct {
        const char* query;
        QString candidate;
        // If the letters fit into the last part of the path, that part alone is scored and gets
        // 1000 extra. For "fb" in "lib/fb.c" that is 50 for the start, 45 for the run and 1000,
        // less 4 for the length of "fb.c": 1091. In "frob/b.txt" the "f" is in the folder, so the
        // whole path counts, without the 1000.
        int score;
        // Counted in bytes of UTF-8, not in letters: "ä" takes two positions.
        QList<int> positions;
    } cases[] = {
        {"fb", "lib/fb.c", 1091, {4, 5}},
        {"fb", "src/FooBar.txt", 1076, {4, 7}},
        {"F B", "docs/feedback.md", 1047, {5, 9}},
        {"fb", "frob/b.txt", 78, {0, 5}},
        {"abc", "a_b_c", 1121, {0, 2, 4}},
        {"ab", "a-xab", 50 + 8 + 1000 - 5, {0, 4}},                    // an early start counts more than a run
        {"ab", "xa-bab", 10 - 4 + 45 + 1000 - 6, {4, 5}},              // a run counts more than the beginning of a word
        {"ab", "x-accccccc-aB", 40 - 11 + 45 + 1000 - 13, {11, 12}},   // as much as the first "a" would: the run is shown
        {"a", late + "a", 10 - 20 + 1000 - 26, {25}},                  // a late start costs no more than 20
        {"a", late.repeated(20) + "a", 10 - 20 + 1000 - 400, {500}},
        {"ab", "a/" + late.repeated(20) + "b/x", 50 + 8 - 300, {0, 502}},
        {"ärzte.md", QString::fromUtf8("Ärzte.md"), 50 + 8 * 45 + 1000 - 9, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
        {"ÄR", QString::fromUtf8("你/är"), 50 + 2 * 45 + 1000 - 3, {4, 5, 6}},
        {"İ", QString::fromUtf8("İ"), 50 + 45 + 1000 - 2, {0, 1}},     // its small form is longer
        {"b", QString("a") + QChar(0xDCE4) + "b", 10 - 3 + 1000 - 4, {3}},      // a name in Latin-1
    };
    for (const auto& each : cases)
        EXPECT_THAT(Fuzzy::Candidates({each.candidate}).rank(QString::fromUtf8(each.query), 80),
                    ElementsAre(Fuzzy::Ranked{each.candidate, each.score, each.positions}))
            << each.query;
}

TEST(Fuzzy, PutsTheBestFirst) {
    // The four main.md score the same, because only the name counts; the shorter path goes first,
    // then the order given. "main/" has no name after its slash and misses the 1000, and "man"
    // lacks an "i".
    EXPECT_EQ(order("main", {"docs/old/main.md", "b/main.md", "main.md", "a/main.md", "m/a/i/n", "man", "main/"}),
              QStringList({"main.md", "b/main.md", "a/main.md", "docs/old/main.md", "main/", "m/a/i/n"}));
    EXPECT_EQ(order("a", {"b", "xa", "a"}, 1), QStringList("a"));
    // Matching case outweighs the shorter path.
    EXPECT_EQ(order("Sync.cpp", {"a/sync.cpp", "longer/Sync.cpp"}).first(), "longer/Sync.cpp");
    EXPECT_EQ(order("sync.cpp", {"a/Sync.cpp", "longer/sync.cpp"}).first(), "longer/sync.cpp");
    EXPECT_EQ(order("a", {"a"}, 0), QStringList());
    EXPECT_EQ(order("  ", {"a b"}), QStringList());
    EXPECT_EQ(order("a", {}), QStringList());
}

TEST(Fuzzy, RanksLongListsLikeShortOnes) {
    QStringList many;
    for (int i = 0; i < 50'000; ++i) many += QString("folder%1/part%2.txt").arg(i % 100).arg(i);
    const Fuzzy::Candidates candidates(many);
    const auto best = candidates.rank("part777", 3);
    ASSERT_EQ(best.size(), 3);
    EXPECT_EQ(best[0].path, "folder77/part777.txt");
    // The index is the place in the list handed in, not in the result.
    EXPECT_EQ(best[0].index, 777);
    EXPECT_EQ(best[1].path, "folder70/part7770.txt");
    EXPECT_EQ(best[2].path, "folder71/part7771.txt");

    // Comes last because it would stop the ranking above as well. A stopped search gives an empty
    // result, not a partial one.
    StopScope stopped(std::make_shared<std::atomic<bool>>(true));
    EXPECT_TRUE(candidates.rank("part777", 3).isEmpty());
}

}  // namespace
}  // namespace qorv
