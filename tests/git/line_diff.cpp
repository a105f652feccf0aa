/*
 * Checks that comparing two texts gives hunks that really lead from one to the other, whatever Git
 * is set to. Headers are parsed on their own first, then random files are compared, and the right
 * text is rebuilt from the left one and the hunks. A later test holds the comparison that Git
 * makes inside a repository against the one made from the two texts: it has to agree or give no
 * answer. No answer (nullopt) is kept apart from an empty list, which means no difference.
 */
#include "git/comparing/LineDiff.h"

#include "diff/DiffDocument.h"
#include "git/comparing/Conversions.h"
#include "git/comparing/EarlyDiff.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "support/random_text.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

TEST(LineDiff, ReadsHunkHeaders) {
    struct Case {
        const char* header;
        Hunk hunk;
    };
    // Headers count lines from 1, hunks from 0, so "-3" without a count becomes start 2 and count
    // 1. With a count of 0 the header names the line before the gap, so "-5,0" keeps its 5. The
    // last line of the input is a removed line that only looks like a header and must add no hunk.
    for (const Case& each : {Case{"@@ -3 +3 @@", {2, 1, 2, 1}},
                             {"@@ -5,0 +6,2 @@", {5, 0, 5, 2}},
                             {"@@ -7,2 +6,0 @@ a + 1", {6, 2, 6, 0}},
                             {"@@ -0,0 +1,3 @@", {0, 0, 0, 3}}})
        EXPECT_EQ(Git::parseHunks(QByteArray("--- a/a\n+++ b/b\n") + each.header + "\n-@@ -1 +1 @@\n"), QList<Hunk>{each.hunk})
            << each.header;
    EXPECT_EQ(Git::parseHunks("Binary files a/a and b/b differ\n"), std::nullopt);
}

// Takes the left lines up to each hunk, then the right lines of the hunk, and skips the left ones
// it replaces. The hunks have to be in order and apart. With left a, b, c, right a, x, y, c and
// the hunk {1, 1, 1, 2}, it takes a, then x and y, goes on at 2 and ends with c.
QStringList rebuilt(const QStringList& left, const QStringList& right, const QList<Hunk>& hunks) {
    QStringList result;
    int at = 0;
    for (const Hunk& hunk : hunks) {
        result += left.mid(at, hunk.leftStart - at) + right.mid(hunk.rightStart, hunk.rightCount);
        at = hunk.leftEnd();
    }
    return result + left.mid(at);
}

TEST(LineDiff, LeadsFromTheLeftTextToTheRight) {
    // The seed is fixed, so a round that fails does so again in the next run.
    test::Random random(3);
    for (int round = 0; round < 400; ++round) {
        const TextFormat format = test::randomFormat(random);
        QStringList lines = test::randomLines(30, random);
        const QByteArray left = test::randomFile(lines, format, random);
        for (int i = test::upTo(4, random); i >= 0; --i) {
            int from = test::upTo(int(lines.size()), random);
            // Both positions are at column 0, so whole lines are replaced, and the new text may
            // have more or fewer of them.
            EditableText::replace(lines, {from, 0}, {from + test::upTo(3, random), 0}, test::randomLines(3, random).join('\n'));
        }
        const QByteArray right = test::randomFile(lines, format, random);

        const auto hunks = Git::diff(left, right, false);
        ASSERT_TRUE(hunks);
        // Lines are compared as the editor shows them, and the hunks go through `align` with the
        // numbers of these lines before they are used as indexes.
        auto shown = [](const QByteArray& file) { return EditableText::decodeLines(file); };
        const auto aligned = DiffDocument::align(*hunks, int(shown(left).size()), int(shown(right).size()));
        ASSERT_EQ(rebuilt(shown(left), shown(right), aligned.hunks), shown(right)) << "round " << round;
    }
    // The many rounds above must leave no temporary files behind.
    EXPECT_TRUE(files::isEmptyFolder(processTemporaryFolder()));
}

// A home folder that is a repository, odd attributes and odd settings must change nothing.
TEST(LineDiff, HeedsNoSettingsOfTheUser) {
    const test::Folder home;
    // Each setting could spoil the output: colours put escape codes before "@@", an external
    // "false" prints no diff, and the attribute "-diff" makes Git call the files binary.
    home.write("config", "[diff]\n interHunkContext = 3\n external = false\n noprefix = true\n algorithm = patience\n"
                         "[color]\n ui = always\n[core]\n autocrlf = true\n attributesFile = " +
                             pathToBytes(home.path("attributes")) + "\n");
    home.write("attributes", "* text eol=lf -diff\n");
    const Environment settings = {
        {"GIT_CONFIG_GLOBAL", home.path("config")}, {"GIT_EXTERNAL_DIFF", "false"}, {"GIT_DIFF_OPTS", "-u3"}};
    // Only the middle line is equal. Context from "-u3" or from interHunkContext would merge the
    // two hunks into one.
    EXPECT_EQ(Git::diff("1\n2\n3\n", "a\n2\nb\n", false, settings), (QList<Hunk>{{0, 1, 0, 1}, {2, 1, 2, 1}}));
    // The first lines differ in nothing but their line ending, which counts as a change here. In
    // the next check, white space is ignored and nothing remains.
    EXPECT_EQ(Git::diff("1\r\n2\r\n", "1\n2\r\n", false, settings), (QList<Hunk>{{0, 1, 0, 1}}));
    EXPECT_EQ(Git::diff("1\n  2\n", "1\n2\n", true, settings), QList<Hunk>());
}

TEST(LineDiff, StartsNothingWithoutADifference) {
    // Git cannot run with this configuration, as the nullopt further down shows. An answer in
    // spite of it proves that Git was not needed.
    const Environment broken = {{"GIT_CONFIG_GLOBAL", "/dev/null/none"}, {"GIT_CONFIG_PARAMETERS", "broken"}};
    EXPECT_EQ(Git::diff("a", "a", false, broken), QList<Hunk>());
    EXPECT_EQ(Git::diff({}, "a", false, broken), QList<Hunk>());
    // The same "a" in UTF-16, once with the low byte first and once with the high one. The bytes
    // differ but the text does not.
    EXPECT_EQ(Git::diff(QByteArray("\xFF\xFE" "a\0", 4), QByteArray("\xFE\xFF" "\0a", 4), false, broken), QList<Hunk>());
    EXPECT_EQ(Git::diff("a", "b", false, broken), std::nullopt);
    EXPECT_TRUE(files::isEmptyFolder(processTemporaryFolder()));
}

// Whatever the settings of a repository, it finds the same as the comparison of the two texts, or leaves it to that.
TEST(LineDiff, IsTheSameAheadOfTheTexts) {
    test::Random random(5);
    for (const char* format : {"sha1", "sha256"}) {
        const test::Repository repo({QString("--object-format=") + format});
        // These settings change which hunks Git picks or how it prints them, while the comparison
        // of the two texts knows nothing of this repository.
        for (const QStringList& setting : {QStringList{"diff.indentHeuristic", "false"},
                                           {"diff.algorithm", "minimal"},
                                           {"diff.noprefix", "true"},
                                           {"diff.interHunkContext", "9"}})
            repo.git(QStringList("config") + setting);
        repo.write(".gitattributes", "secret.txt -diff\n");
        // One name holds characters that are wildcards in a Git path, "secret.txt" is binary by
        // attribute, and the long file yields far more output than the others.
        for (const auto& [name, lines] :
             {std::pair("short.txt", 300), {"odd [n]ame*.txt", 300}, {"secret.txt", 300}, {"long.txt", 60'000}}) {
            // Equal braces and blank lines are strewn among the numbered ones, so there are often
            // several valid ways to place a hunk, and the two comparisons could easily disagree.
            const auto text = [&] {
                QByteArray all;
                for (int i = 0; i < lines; i++)
                    all += test::upTo(9, random) == 0 ? "  }\n\n" : "    value " + QByteArray::number(i) + '\n';
                return all;
            };
            const QByteArray first = text(), second = text(), third = text();
            repo.commit("First", name, first);
            repo.commit("Second", name, second);
            repo.write(name, third);
            const QString file = name, before = "HEAD~:" + file, now = "HEAD:" + file;
            const auto ask = [&](const QStringList& versions, const QByteArray& left, const QByteArray& right) {
                // The comparison is set up from the names of the versions alone. The texts are
                // handed over later, when the result is asked for.
                return Git::EarlyDiff(versions, 0, false, repo.location()).between(left, right);
            };
            SCOPED_TRACE(name);
            const bool isCalledBinary = file == "secret.txt";
            EXPECT_EQ(ask({before, now, "--"}, first, second), isCalledBinary ? std::nullopt : Git::diff(first, second, false));
            EXPECT_EQ(ask({now, "--", file}, second, third), isCalledBinary ? std::nullopt : Git::diff(second, third, false));
            // The text is no longer the one in the file that Git read, so its hunks would not fit
            // and must not be returned.
            EXPECT_EQ(ask({now, "--", file}, second, third + "changed meanwhile\n"), std::nullopt);
            // An option in place of a version must not reach Git as one, or it would create the
            // file "bad", which is looked for after the loop.
            EXPECT_EQ(ask({"--output=" + repo.path("bad"), "--"}, second, third), std::nullopt);
        }
        EXPECT_FALSE(files::exists(repo.path("bad")));
    }
}

TEST(LineDiff, KnowsWhereGitConvertsLineEndings) {
    const test::Repository repo;
    repo.write(".gitattributes", "*.bat text eol=crlf\n*.bin -text\n");
    repo.write("a.bat", "x\r\n");
    repo.write("a.bin", "x\r\n");
    repo.write("a.txt", "x\r\n");
    repo.commit("first");
    // The attribute decides for the first two files. "a.txt" has none, so it depends on
    // core.autocrlf alone and changes its answer once that is set below.
    EXPECT_TRUE(Git::convertsLineEndings("a.bat", repo.location()));
    EXPECT_FALSE(Git::convertsLineEndings("a.bin", repo.location()));
    EXPECT_FALSE(Git::convertsLineEndings("a.txt", repo.location()));
    repo.git({"config", "core.autocrlf", "true"});
    EXPECT_TRUE(Git::convertsLineEndings("a.txt", repo.location()));
}

}  // namespace
}  // namespace qorv
