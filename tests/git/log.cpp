#include "git/Log.h"

#include "git/Git.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;

QStringList subjects(const QList<Commit>& commits) {
    QStringList all;
    for (const Commit& commit : commits) all.append(commit.subject);
    return all;
}

// "|" stands for the byte between fields, "^" for the one between records, "~" for NUL.
QByteArray marked(const QString& text) { return text.toUtf8().replace('|', '\x1f').replace('^', '\x1e').replace('~', '\0'); }

TEST(Log, ReadsEveryFieldOfACommit) {
    const Repository repo;
    const QString root = repo.commit("first");
    repo.git({"checkout", "--quiet", "-b", "side,way"});
    const QString side = repo.commit("side");
    repo.git({"checkout", "--quiet", "main"});
    const QString main = repo.commit("main");
    repo.git({"merge", "--quiet", "--no-ff", "-m", "Join\n\nBoth ways.\n\n", "side,way"});
    repo.git({"tag", "v1"});

    const QList<Commit> commits = Git::logWithBodies({}, 10, repo.location());
    EXPECT_THAT(subjects(commits), testing::ElementsAre("Join", "main", "side", "first"));
    EXPECT_THAT(commits[0].parents, testing::ElementsAre(main, side));
    EXPECT_THAT(commits[0].refs, testing::ElementsAre("HEAD -> refs/heads/main", "tag: refs/tags/v1"));
    EXPECT_EQ(commits[0].body, "Both ways.");
    EXPECT_EQ(commits[0].author, "Ada Example");
    EXPECT_EQ(commits[0].email, "ada@example.org");
    EXPECT_THAT(commits[2].refs, testing::ElementsAre("refs/heads/side,way"));
    EXPECT_EQ(commits[3].hash, root);
    EXPECT_TRUE(commits[3].parents.isEmpty());
    EXPECT_EQ(commits[3].date.toSecsSinceEpoch(), 1'700'000'060);
    EXPECT_EQ(Git::message("HEAD", repo.location()), "Join\n\nBoth ways.");
    EXPECT_EQ(Git::message("nowhere", repo.location()), "");
}

// Its "hash" would be handed to Git later on, as an option that overwrites a file.
TEST(Log, TakesNoForgedRecordFromAMessage) {
    const Repository repo;
    const QString real = repo.commit("first");
    const QString fields = "||Eve|eve@example.org|0||forged";
    const QString subject = "x^--output=/tmp/file" + fields + '^' + real + fields + '^';
    repo.commit(marked(subject + "\n\nbody^\n" + QString(40, 'a') + fields + "^\n"));

    const QList<Commit> page = Git::filteredLog(0, 10, "", {}, {}, repo.location());
    ASSERT_EQ(page.size(), 2);
    EXPECT_EQ(page[0].hash, repo.head());
    EXPECT_EQ(page[1].hash, real);
    EXPECT_EQ(Git::logWithBodies({}, 10, repo.location()).size(), 2);

    EXPECT_FALSE(Git::parseCommit(marked("--output=/tmp/file||a|b|0||subject")));
    const auto hostileParent = Git::parseCommit(marked("1234567|--all 7654321|a|b|x||subject"));
    ASSERT_TRUE(hostileParent);
    EXPECT_THAT(hostileParent->parents, testing::ElementsAre("7654321"));
    EXPECT_EQ(hostileParent->date.toSecsSinceEpoch(), 0);
}

TEST(Log, CutsRecordsWhereverTheSeparatorStands) {
    const std::pair<const char*, QByteArrayList> cases[] = {
        {"a^\nb^\n", {"a", "b"}},
        {"a^~b^\nc^~", {"a", marked("b^\nc")}},
        {"^a\n^b^x\n", {"a\n", marked("b^x\n")}},
        {"", {}},
    };
    for (const auto& [text, expected] : cases) {
        const QByteArray output = marked(text);
        QByteArrayList found;
        for (const QByteArrayView record : Git::logRecords(output)) found.append(record.toByteArray());
        EXPECT_EQ(found, expected) << text;
    }
}

TEST(Log, JoinsPagesWithoutGapOrRepeat) {
    const Repository repo;
    for (int i = 0; i < 7; i++) repo.commit(QString("commit %1").arg(i));
    QStringList all;
    for (int skip = 0; skip < 9; skip += 3) all += subjects(Git::filteredLog(skip, 3, "", {"--all"}, {}, repo.location()));
    EXPECT_EQ(all, subjects(Git::filteredLog(0, 100, "", {}, {}, repo.location())));
    EXPECT_EQ(all.size(), 7);
}

TEST(Log, FindsByMessageAuthorAndAbbreviatedHash) {
    const Repository repo;
    const QString first = repo.commit("Mend the [roof]");
    repo.commit("Paint the door");
    repo.git({"commit", "--quiet", "--amend", "--allow-empty", "--no-edit", "--author=Roofus Smith <r@example.org>"});
    repo.commit("Sweep the floor");
    const auto find = [&](const QString& text, const std::optional<LogAuthor>& author = {}, int skip = 0) {
        return subjects(Git::filteredLog(skip, 10, text, {}, author, repo.location()));
    };
    EXPECT_THAT(find(" ROOF "), testing::ElementsAre("Paint the door", "Mend the [roof]"));
    EXPECT_THAT(find("[roof]"), testing::ElementsAre("Mend the [roof]"));
    EXPECT_THAT(find("roof", {}, 1), testing::ElementsAre());
    EXPECT_THAT(find(first.first(8)), testing::ElementsAre("Mend the [roof]"));
    EXPECT_THAT(find("the", LogAuthor{"Anybody", "r@example.org"}), testing::ElementsAre("Paint the door"));
    EXPECT_THAT(find("", LogAuthor{"Ada Example", ""}), testing::ElementsAre("Sweep the floor", "Mend the [roof]"));
    EXPECT_THAT(find("-x"), testing::ElementsAre());
}

TEST(Log, IsEmptyOnlyWhenThereIsNothingToList) {
    const Repository repo;
    const auto log = [&](const QStringList& revisions) { return Git::filteredLog(0, 10, "", revisions, {}, repo.location()); };
    EXPECT_TRUE(log({}).isEmpty());
    repo.commit("first", "docs/file", "x");
    EXPECT_TRUE(log({"docs"}).isEmpty());  // a folder, but no revision
    repo.git({"branch", "docs"});
    EXPECT_EQ(log({"docs"}).size(), 1);
    EXPECT_THROW(log({"--output=" + repo.path("written")}), Git::Failure);
    EXPECT_FALSE(repo.has("written"));

    const QString first = repo.head();
    repo.commit("second");
    repo.remove(".git/objects/" + first.first(2) + '/' + first.sliced(2));
    EXPECT_THROW(log({}), Git::Failure);
    EXPECT_THROW(Git::filteredLog(0, 10, "", {}, {}, Location::folder("/")), Git::Failure);
}

// Signature lines and other encodings would become part of the first field of a record.
TEST(Log, DoesNotDependOnTheUsersConfiguration) {
    const Repository repo;
    repo.commit("Gr\u00fc\u00dfe");
    repo.git({"config", "log.showSignature", "true"});
    repo.git({"config", "i18n.logOutputEncoding", "GBK"});
    repo.git({"config", "log.decorate", "short"});
    EXPECT_THAT(subjects(Git::filteredLog(0, 10, "", {}, {}, repo.location())), testing::ElementsAre("Gr\u00fc\u00dfe"));
}

TEST(AheadBehind, CountsBothSides) {
    const Repository repo;
    repo.commit("first");
    repo.git({"branch", "other"});
    repo.commit("second");
    repo.commit("third");
    EXPECT_EQ(Git::aheadBehind("main", "other", repo.location()), std::pair(2, 0));
    EXPECT_EQ(Git::aheadBehind("other", "HEAD", repo.location()), std::pair(0, 2));
    EXPECT_THROW(Git::aheadBehind("main", "nowhere", repo.location()), Git::Failure);
    EXPECT_THROW(Git::aheadBehind("--all", "main", repo.location()), Git::Failure);
}

}  // namespace
}  // namespace qorv
