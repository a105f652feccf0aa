/*
 * Runs blame on real repositories, feeds its parser odd output, and checks the labels made from
 * the result. A blame holds one entry per commit, and for each line of the file an index into
 * those entries, or -1 where no commit is known. LineAnnotations takes these indices over, fits
 * them to the number of lines in the text, and adds a label and a grade of age to each entry.
 */
#include "git/history/Blame.h"

#include "git/Git.h"
#include "git/history/LineAnnotations.h"
#include "platform/files/paths.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;

TEST(Blame, LeavesUncommittedLinesEmpty) {
    for (const QString format : {"sha1", "sha256"}) {
        const Repository repo({"--object-format=" + format});
        // Git would read “:(top)” and the brackets as pathspec syntax, and the byte e9 is not
        // valid UTF-8 here. The name has to reach Git as the very same bytes.
        const QString name = pathFromBytes(":(top)\xe9 [a]");
        const QString first = repo.commit("first\x1e", name, "one\ntwo\nthree\n");
        const QString second = repo.commit("second", name, "one\n2\nthree\n");
        repo.write(name, "one\nnew\nnew\n2\nthree");

        const Blame blame = Git::blame(name, {}, repo.location());
        ASSERT_EQ(blame.entries.size(), 2);
        // Entries are numbered as their commits first appear in the file. The control character 1e
        // in the summary comes out as its visible symbol, U+241E.
        EXPECT_EQ(blame.entries[0], (Blame::Entry{first, "Ada Example", "ada@example.org",
                                                  QDateTime::fromSecsSinceEpoch(1'700'000'060, Qt::UTC), "first\u241e"}));
        EXPECT_EQ(blame.entries[1].hash, second);
        EXPECT_THAT(blame.lines, testing::ElementsAre(0, -1, -1, 1, -1));  // the last line lost its end
        EXPECT_THAT(Git::blame(name, first, repo.location()).lines, testing::ElementsAre(0, 0, 0));
        EXPECT_THROW(Git::blame(name, "--output=x", repo.location()), Git::Failure);
        EXPECT_THROW(Git::blame("nowhere", {}, repo.location()), Git::Failure);
    }
}

// As with `git config --global blame.ignoreRevsFile`, in all repositories but the one that has it.
TEST(Blame, DoesWithoutAListThatIsMissingHere) {
    const Repository repo;
    // The list is never created here. Git's own blame stops with an error when it can't open the
    // configured file, so both the working file and a commit are tried.
    repo.git({"config", "blame.ignoreRevsFile", "tools/ignored-revs"});
    const QString first = repo.commit("first", "src/a.txt", "one\ntwo\n");
    repo.write("src/a.txt", "new\ntwo\n");
    EXPECT_THAT(Git::blame("src/a.txt", {}, repo.location()).lines, testing::ElementsAre(-1, 0));
    EXPECT_THAT(Git::blame("src/a.txt", first, repo.location()).lines, testing::ElementsAre(0, 0));
}

TEST(Blame, CountsTheLinesOfTheFileItself) {
    const Repository repo;
    repo.write(".gitattributes", "*.doc diff=words\n");
    // Blame applies textconv by default, and this one joins all lines into one. The result would
    // then have 1 line instead of 3, and no longer match the text it annotates.
    repo.git({"config", "diff.words.textconv", "tr -d '\\n' <"});
    repo.commit("first", "a.doc", "1\n2\n3\n");
    EXPECT_EQ(Git::blame("a.doc", {}, repo.location()).lines.size(), 3);
}

TEST(Blame, SkipsWhatItCannotRead) {
    const QByteArray a(40, 'a'), b(40, 'b');
    const Blame blame =
        Git::parseBlame("nonsense\n\tno line yet\n" + a + " 9 2 1\nauthor-mail x>\nauthor-time soon\n\ttwo\n" +
                        b + " 1 4 1\nauthor \xff\nsummary\n\tfour\n" + a + " 9 5 1\nauthor late\n\tfive");
    ASSERT_EQ(blame.entries.size(), 2);
    EXPECT_EQ(blame.entries[0], (Blame::Entry{a, "", "x", QDateTime::fromSecsSinceEpoch(0, Qt::UTC), ""}));
    EXPECT_EQ(blame.entries[1].author, QString(QChar::ReplacementCharacter));
    // This commit has no author-time at all, which is told apart from the unreadable “soon” above,
    // read as 0 seconds. A null date would have the year 0.
    EXPECT_EQ(blame.entries[1].date.date().year(), 1);
    EXPECT_THAT(blame.lines, testing::ElementsAre(-1, 0, -1, 1, 0));
    EXPECT_EQ(Git::parseBlame(""), Blame());
}

Blame::Entry by(const QString& author, qint64 second = 0) {
    return {.hash = "a", .author = author, .date = QDateTime::fromSecsSinceEpoch(1'700'000'000 + second, Qt::UTC)};
}

TEST(LineAnnotations, CutLongNames) {
    // The date and a blank take 11 columns, so a name of 12 letters makes 23. Wide characters take
    // two columns each: seven are too many, and five are kept, as wide as ten letters. The 15 of
    // the last case is also the width without any entries.
    const std::tuple<QString, const char*, int> cases[] = {
        {"abcdefghijkl", "abcdefghijkl", 23},
        {"abcdefghijklmnopqrstu", "abcdefghij…", 23},
        {QString::fromUtf8("一二三四五六七"), "一二三四五…", 23},
        {"", "?", 15},
    };
    for (const auto& [author, name, columns] : cases) {
        const LineAnnotations annotations({.entries = {by(author)}}, 0);
        EXPECT_EQ(annotations.entries[0].label, "2023-11-14 " + QString::fromUtf8(name));
        EXPECT_EQ(annotations.entries[0].author, author);
        EXPECT_EQ(annotations.columns, columns);
        EXPECT_EQ(annotations.entries[0].recency, 1);
    }
}

TEST(LineAnnotations, GradeCommitsByAgeAndFitTheText) {
    const Blame blame{.entries = {by("new", 5), by("old"), by("new too", 5)}, .lines = {0, 1, -1, 2}};
    const LineAnnotations longer(blame, 6), shorter(blame, 1);
    // Commits are graded by rank, not by the time between them: “old” gets 0/2, “new” 1/2 and “new
    // too” 2/2. Equal dates keep the order of the entries.
    EXPECT_EQ(longer.entries[0].recency, 0.5);
    EXPECT_EQ(longer.entries[1].recency, 0);
    EXPECT_EQ(longer.entries[2].recency, 1);
    // The blame knows 4 lines. A text of 6 gets -1 for the other two, and a text of 1 loses the
    // rest.
    EXPECT_THAT(longer.lines, testing::ElementsAre(0, 1, -1, 2, -1, -1));
    EXPECT_EQ(longer.entryAt(3)->author, "new too");
    for (const int line : {-1, 2, 5, 6}) EXPECT_EQ(longer.entryAt(line), std::nullopt);
    EXPECT_THAT(shorter.lines, testing::ElementsAre(0));
    EXPECT_EQ(LineAnnotations({}, 1).columns, 15);
}

}  // namespace
}  // namespace qorv
