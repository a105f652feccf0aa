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
    const QString fields = "\x1f\x1f" "Eve\x1f" "eve@example.org\x1f" "0\x1f\x1f" "forged";
    const QString subject = "x\x1e--output=/tmp/file" + fields + '\x1e' + real + fields + '\x1e';
    repo.commit(subject + "\n\nbody\x1e\n" + QString(40, 'a') + fields + "\x1e\n");

    const QList<Commit> page = Git::filteredLog(0, 10, "", {}, {}, repo.location());
    ASSERT_EQ(page.size(), 2);
    EXPECT_EQ(page[0].hash, repo.head());
    EXPECT_EQ(page[1].hash, real);
    EXPECT_EQ(Git::logWithBodies({}, 10, repo.location()).size(), 2);

    EXPECT_FALSE(Git::parseCommit("--output=/tmp/file\x1f\x1f" "a\x1f" "b\x1f" "0\x1f\x1f" "subject"));
    const auto hostileParent = Git::parseCommit("1234567\x1f--all 7654321\x1f" "a\x1f" "b\x1fx\x1f\x1f" "subject");
    ASSERT_TRUE(hostileParent);
    EXPECT_THAT(hostileParent->parents, testing::ElementsAre("7654321"));
    EXPECT_EQ(hostileParent->date.toSecsSinceEpoch(), 0);
}

TEST(Log, CutsRecordsWhereverTheSeparatorStands) {
    const std::pair<QByteArray, std::vector<QByteArrayView>> cases[] = {
        {"a\x1e\nb\x1e\n", {"a", "b"}},
        {QByteArray("a\x1e\0b\x1e\nc\x1e\0", 9), {"a", "b\x1e\nc"}},
        {"\x1e" "a\n\x1e" "b\x1ex\n", {"a\n", "b\x1ex\n"}},
        {"", {}},
    };
    for (const auto& [output, expected] : cases) EXPECT_EQ(Git::logRecords(output), expected) << output.constData();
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
    EXPECT_TRUE(log({"docs"}).isEmpty());                                    // a folder, but no revision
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
