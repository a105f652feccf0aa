#include "git/history/GraphLayout.h"

#include "git/branches/History.h"
#include "support/graph.h"
#include "support/repository.h"

#include <gmock/gmock.h>

#include <random>

namespace qorv {
namespace {

using Span = GraphRow::Segment::Span;
using test::Repository;

// "M:A,B" is a commit M with the parents A and B.
QList<Commit> commits(const QString& text) {
    QList<Commit> all;
    for (const QString& one : text.split(' ', Qt::SkipEmptyParts))
        all.append({.hash = one.section(':', 0, 0), .parents = one.section(':', 1).split(',', Qt::SkipEmptyParts)});
    return all;
}

// "lane.colour/width", then the lines: "v" into the dot, "|" passing, "\" out of it, with lanes and colour.
QString drawn(const GraphRow& row) {
    QString text = QString("%1.%2/%3").arg(row.column).arg(row.color).arg(row.width);
    for (const auto& [span, from, to, color] : row.segments)
        text += QString(" %1%2%3.%4").arg(QChar("v|\\"[int(span)])).arg(from).arg(to).arg(color);
    return text;
}

TEST(GraphRows, PlaceDotsAndLines) {
    const std::pair<const char*, QStringList> cases[] = {
        {"", {}},
        {"C:B B:A A", {"0.0/1 \\00.0", "0.0/1 v00.0 \\00.0", "0.0/1 v00.0"}},
        {"M:A,B B:A A", {"0.0/2 \\00.0 \\01.1", "1.1/2 |00.0 v11.1 \\10.1", "0.0/1 v00.0"}},
        {"X:Z Y:Z Z", {"0.0/1 \\00.0", "1.1/2 |00.0 \\10.1", "0.0/1 v00.0"}},
        // The middle lane ends at Q; Y takes it again, in a new colour. P, R and S never come.
        {"T:P U:Q V:R Q:P Y:S",
         {"0.0/1 \\00.0", "1.1/2 |00.0 \\11.1", "2.2/3 |00.0 |11.1 \\22.2", "1.1/3 |00.0 v11.1 |22.2 \\10.1",
          "1.3/3 |00.0 |22.2 \\11.3"}},
    };
    for (const auto& [text, expected] : cases) {
        QStringList found;
        for (const GraphRow& row : test::graphOf(commits(text))) found.append(drawn(row));
        EXPECT_EQ(found, expected) << text;
    }
}

bool hasLine(const GraphRow& row, Span span, int lane) {
    return std::ranges::any_of(row.segments,
                               [&](const GraphRow::Segment& line) { return line.span == span && line.from == lane; });
}

// Follows each line from a commit down through the rows, to the parent or to the end of the list.
void expectUnbrokenLines(const QList<GraphRow>& rows) {
    for (auto row = rows.begin(); row != rows.end(); ++row) {
        qsizetype parents = 0;
        for (const GraphRow::Segment& line : row->segments) {
            ASSERT_LT(std::max(line.from, line.to), row->width);
            if (line.span != Span::outOfNode) continue;
            const QString parent = row->commit.parents[parents++];
            auto below = row + 1;
            for (; below != rows.end() && below->commit.hash != parent; ++below)
                ASSERT_TRUE(hasLine(*below, Span::through, line.to));
            if (below != rows.end()) ASSERT_TRUE(below->column == line.to && hasLine(*below, Span::intoNode, line.to));
        }
        ASSERT_EQ(parents, row->commit.parents.size());
    }
}

TEST(GraphRows, LeadEveryLineToItsParent) {
    std::mt19937 random(7);
    for (int round = 0; round < 50; round++) {
        QList<Commit> all;
        for (int i = 0; i < 60; i++) {
            Commit commit{.hash = QString::number(i)};
            for (int count = int(random() % 4); count > 0; count--)
                commit.parents.append(QString::number(i + 1 + int(random() % 12)));
            commit.parents.removeDuplicates();
            all.append(commit);
        }
        expectUnbrokenLines(test::graphOf(all));
    }
}

TEST(GraphRows, DrawAnOctopusMerge) {
    const Repository repo;
    repo.commit("root");
    for (const char* name : {"a", "b", "c"}) {
        repo.git({"checkout", "--quiet", "-b", name, "main"});
        repo.commit(name, name, "x");
    }
    repo.git({"checkout", "--quiet", "main"});
    repo.git({"merge", "--quiet", "-m", "octopus", "a", "b", "c"});
    const QList<GraphRow> rows = test::graphOf(childrenFirst(Git::log({"--all"}, 100, repo.location())));
    ASSERT_EQ(rows.size(), 5);
    EXPECT_EQ(rows[0].commit.hash, repo.head());
    EXPECT_EQ(std::ranges::max(rows, {}, &GraphRow::width).width, 3);
    expectUnbrokenLines(rows);
}

TEST(GraphRows, StayJoinedThroughHiddenCommits) {
    // Merges of merges in which everything but "x…" is hidden.
    QList<Commit> all = commits("x1:a,b a:x2,c b:c c:x3,x2 x2:d x3:far d");
    for (Commit& commit : all) commit.subject = commit.hash.startsWith('x') ? "Mend THE caf\u00e9" : "other";
    const auto matches = GraphRow::filtered(all, 3, "the cafe", {});
    QStringList found;
    for (const Commit& commit : matches.commits) found.append(commit.hash + ':' + commit.parents.join(','));
    EXPECT_THAT(found, testing::ElementsAre("x1:x2,x3", "x2:", "x3:"));
    EXPECT_FALSE(matches.more);
    EXPECT_TRUE(GraphRow::filtered(all, 2, "the cafe", {}).more);

    QList<Commit> wide = commits("top:h h:1,2,3,4,5,6,7,8,9 1 2 3 4 5 6 7 8 9");
    for (Commit& commit : wide) commit.subject = commit.hash == "h" ? "" : "shown";
    EXPECT_EQ(GraphRow::filtered(wide, 100, "shown", {}).commits[0].parents.size(), 8);
}

TEST(GraphRows, MatchTextHashAndAuthor) {
    const Commit commit{
        .hash = "abcd1234", .author = "Zo\u00eb", .email = "zoe@example.org", .subject = "Subject", .body = "Body"};
    const std::tuple<const char*, std::optional<LogAuthor>, bool> cases[] = {
        {"", {}, true},
        {"ZOE", {}, true},
        {"body", {}, true},
        {"ABCD", {}, true},
        {"abc", {}, false},
        {"1234", {}, false},
        {"", LogAuthor{"Other", "Zoe@Example.org"}, true},
        {"", LogAuthor{"Zo\u00eb", "other@example.org"}, false},
        {"", LogAuthor{"Zo\u00eb"}, true},
        {"nothing", LogAuthor{"Zo\u00eb"}, false},
    };
    for (const auto& [query, author, expected] : cases)
        EXPECT_EQ(GraphRow::filtered({commit}, 1, query, author).commits.size(), expected) << query;
}

// Wrong clocks: Git finds B before its child D. On the same page B waits; on the next one no line leads back up to it.
TEST(GraphRows, SurviveParentsThatComeTooEarly) {
    const QList<Commit> all = commits("E:D,C C:B B:A D:B,A A");
    const auto hashes = [](const QList<Commit>& list) {
        QString text;
        for (const Commit& commit : list) text += commit.hash;
        return text;
    };
    EXPECT_EQ(hashes(childrenFirst(all)), "ECDBA");
    EXPECT_EQ(hashes(childrenFirst(commits("C:B B:A A"))), "CBA");
    EXPECT_EQ(hashes(childrenFirst(commits("A:B B:A"))), "AB");  // a ring made by grafts

    GraphLayout layout;
    GraphRow last;
    for (const Commit& commit : all) last = layout.next(commit);
    EXPECT_EQ(last.width, 2);
    for (const GraphRow::Segment& line : last.segments) EXPECT_EQ(line.span, Span::intoNode);
}

}  // namespace
}  // namespace qorv
