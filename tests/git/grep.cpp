#include "git/Grep.h"

#include "git/Git.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;

QList<GrepHit> found(const QString& pattern, const GrepOptions& options, const Repository& repo, int limit = 3000) {
    QList<GrepHit> all;
    Git::grep(pattern, options, repo.location(), limit, [&](const QList<GrepHit>& hits) {
        EXPECT_FALSE(hits.isEmpty());
        all += hits;
    });
    return all;
}

QStringList files(const QList<GrepHit>& hits) {
    QStringList all;
    for (const GrepHit& hit : hits) all.append(hit.path);
    return all;
}

TEST(Grep, FollowsItsOptions) {
    const Repository repo;
    repo.commit("first", "a.md", "Hello (World)\r\nnothing\nsay hello\n");
    repo.write("src/b.json", "helloes\n");
    repo.write("src/deep/c.txt", "far inside\n");
    repo.write("src/two\nlines", "odd name\n");
    repo.write("binary", QByteArray("hello\0", 6));
    repo.git({"config", "submodule.recurse", "true"});

    const QList<GrepHit> all = found("hello", {}, repo);
    ASSERT_EQ(all.size(), 3);
    EXPECT_EQ(all[0], (GrepHit{"a.md", LineNumber(1), 0, "Hello (World)"}));
    EXPECT_EQ(all[1], (GrepHit{"a.md", LineNumber(3), 4, "say hello"}));

    const std::tuple<QString, GrepOptions, QStringList> cases[] = {
        {"hello", {.caseSensitive = true}, {"a.md", "src/b.json"}},
        {"hello", {.wholeWord = true}, {"a.md", "a.md"}},
        {"hel+o( |es)", {.regex = true}, {"a.md", "src/b.json"}},
        {"(World)", {}, {"a.md"}},
        {"hello", {.fileMask = "*.md, ; src/"}, {"a.md", "a.md", "src/b.json"}},
        {"hello", {.fileMask = "json"}, {"src/b.json"}},
        {"hello", {.fileMask = "B.JSON"}, {"src/b.json"}},
        {"far", {.fileMask = "Deep/"}, {"src/deep/c.txt"}},
        {"far", {.fileMask = "deep/*.txt"}, {"src/deep/c.txt"}},
        {"d\\)$", {.regex = true}, {"a.md"}},      // though the line ends as on Windows
        {"odd", {}, {"src/two\nlines"}},
        {"--output=x", {}, {}},
    };
    for (const auto& [pattern, options, expected] : cases)
        EXPECT_EQ(files(found(pattern, options, repo)), expected) << qPrintable(pattern);
}

TEST(Grep, CutsLongLinesAroundTheMatch) {
    const Repository repo;
    repo.write("a", QByteArray(499, 'x') + "here" + QByteArray(497, 'x') + '\n');
    repo.write("b", QByteArray(49, 'x') + "here" + QByteArray(1000, 'x') + '\n');
    const QList<GrepHit> hits = found("here", {}, repo);
    ASSERT_EQ(hits.size(), 2);
    EXPECT_EQ(hits[0].column, 499);
    EXPECT_EQ(hits[1].column, 49);
    for (const GrepHit& hit : hits) {
        EXPECT_EQ(hit.text.size(), 400);
        EXPECT_EQ(hit.text.sliced(hit.column - hit.cut, 4), "here");
    }
}

TEST(Grep, StopsAtItsLimit) {
    const Repository repo;
    repo.write("a", QByteArray("line\n").repeated(200'000));
    EXPECT_EQ(found("line", {}, repo, 5).size(), 5);
}

TEST(Grep, TellsARefusedPatternFromNoMatch) {
    const Repository repo;
    repo.write("a", "text\n");
    EXPECT_TRUE(found("nowhere", {}, repo).isEmpty());
    EXPECT_THROW(found("(", {.regex = true}, repo), Git::Failure);
}

}  // namespace
}  // namespace qorv
