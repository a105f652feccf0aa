/*
 * Checks how commits are read from Git's output, as whole lists, as streams of pages and as single
 * records. Records and their fields are parted by control bytes that a commit message may contain
 * too, so several tests put such bytes where they could be mistaken for real ones. Streams are
 * read in small pages and must give the same commits as one long read. The rest settles which
 * questions have an empty answer and which are errors.
 */
#include "git/history/Log.h"

#include "git/history/CommitStream.h"
#include "support/repository.h"
#include "support/subjects.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;
using test::subjects;

// A stream keeps its failure to itself until `problem` is asked. Without the throw, a broken
// repository would look like one without commits. The "--" at the end makes Git take the arguments
// as revisions and not as paths.
QList<Commit> read(const QStringList& revisions, const Location& repo) {
    Git::CommitStream stream(revisions + QStringList("--"), Git::CommitStream::Kind::dense, repo);
    QList<Commit> all = stream.next(100);
    if (stream.problem()) throw *stream.problem();
    return all;
}

// "|" stands for the byte between fields, "^" for the one between records, "~" for NUL.
QByteArray marked(const QString& text) { return text.toUtf8().replace('|', '\x1f').replace('^', '\x1e').replace('~', '\0'); }

TEST(Log, ReadsEveryFieldOfACommit) {
    const Repository repo;
    const QString root = repo.commit("first");
    // A comma is allowed in a branch name, so the refs of a commit cannot simply be split at
    // commas.
    repo.git({"checkout", "--quiet", "-b", "side,way"});
    const QString side = repo.commit("side");
    repo.git({"checkout", "--quiet", "main"});
    const QString main = repo.commit("main");
    repo.git({"merge", "--quiet", "--no-ff", "-m", "Join\n\nBoth ways.\n\n", "side,way"});
    repo.git({"tag", "v1"});

    const QList<Commit> commits = Git::logWithBodies({}, 10, repo.location());
    EXPECT_THAT(subjects(commits), testing::ElementsAre("Join", "main", "side", "first"));
    // The order matters: the first parent is the branch that was merged into.
    EXPECT_THAT(commits[0].parents, testing::ElementsAre(main, side));
    EXPECT_THAT(commits[0].refs, testing::ElementsAre("HEAD -> refs/heads/main", "tag: refs/tags/v1"));
    // The body comes without the subject and without the blank lines around it.
    EXPECT_EQ(commits[0].body, "Both ways.");
    EXPECT_EQ(commits[0].author, "Ada Example");
    EXPECT_EQ(commits[0].email, "ada@example.org");
    EXPECT_THAT(commits[2].refs, testing::ElementsAre("refs/heads/side,way"));
    EXPECT_EQ(commits[3].hash, root);
    EXPECT_TRUE(commits[3].parents.isEmpty());
    EXPECT_EQ(commits[3].date.toSecsSinceEpoch(), 1'700'000'060);
    EXPECT_EQ(Git::message("HEAD", repo.location()), "Join\n\nBoth ways.");
    // An unknown revision gives an empty message and does not throw.
    EXPECT_EQ(Git::message("nowhere", repo.location()), "");
}

TEST(Log, CutsEndlessSubjectsButFindsWhatTheyHold) {
    const Repository repo;
    // Without a blank line, all of it is the subject: 5000 lines of 16 characters, or 80,000,
    // before "needle".
    const QString hash = repo.commit(QString("A line of words\n").repeated(5000) + "needle");
    for (const QList<Commit>& commits : {read({}, repo.location()), Git::logWithBodies({}, 1, repo.location())}) {
        ASSERT_EQ(commits.size(), 1);
        EXPECT_EQ(commits[0].subject.size(), 1001);
        EXPECT_TRUE(commits[0].subject.startsWith("A line of words A line"));
    }
    // What was cut from the subject is not lost, as its end can still be found in the body.
    EXPECT_TRUE(Git::logWithBodies({}, 1, repo.location())[0].body.contains("needle"));
    // The search has to look at the full message, since "needle" lies far behind the cut.
    EXPECT_FALSE(Git::CommitStream::matching("needle", {"--"}, repo.location()).next(1).isEmpty());
}

// Its "hash" would be handed to Git later on, as an option that overwrites a file.
TEST(Log, TakesNoForgedRecordFromAMessage) {
    const Repository repo;
    const QString real = repo.commit("first");
    const QString fields = "||Eve|eve@example.org|0||forged";
    // The subject carries two complete records, one whose hash is an option and one that repeats
    // the hash of a real commit.
    const QString subject = "x^--output=/tmp/file" + fields + '^' + real + fields + '^';
    // The body adds a record at the start of a line with forty hexadecimal digits, so a hash of
    // the right form is not enough to tell a real record.
    repo.commit(marked(subject + "\n\nbody^\n" + QString(40, 'a') + fields + "^\n"));

    const QList<Commit> page = read({}, repo.location());
    ASSERT_EQ(page.size(), 2);
    EXPECT_EQ(page[0].hash, repo.head());
    EXPECT_EQ(page[1].hash, real);
    EXPECT_EQ(Git::logWithBodies({}, 10, repo.location()).size(), 2);

    EXPECT_FALSE(Git::parseCommit(marked("--output=/tmp/file||a|b|0||subject")));
    // Only the bad parent is dropped, and the commit itself stays. A date that is no number
    // becomes 0.
    const auto hostileParent = Git::parseCommit(marked("1234567|--all 7654321|a|b|x||subject"));
    ASSERT_TRUE(hostileParent);
    EXPECT_THAT(hostileParent->parents, testing::ElementsAre("7654321"));
    EXPECT_EQ(hostileParent->date.toSecsSinceEpoch(), 0);
}

TEST(Log, CutsRecordsWhereverTheSeparatorStands) {
    // Without NUL, a record ends at "^" before a line break. Where NUL follows the separator, as
    // in the second case, "^" and a line break are part of the text. If the output begins with
    // "^", records start with it at the beginning of a line, and the one within "b^x" is kept.
    const std::pair<const char*, QByteArrayList> cases[] = {
        {"a^\nb^\n", {"a", "b"}},
        {"a^~b^\nc^~", {"a", marked("b^\nc")}},
        {"^a\n^b^x\n", {"a\n", marked("b^x\n")}},
        {"", {}},
    };
    for (const auto& [text, expected] : cases) {
        const QByteArray output = marked(text);
        QByteArrayList found;
        // A record is a view and owns no bytes. The output therefore has a variable that outlives
        // the loop, and each record is copied before it is stored.
        for (const QByteArrayView record : Git::logRecords(output)) found.append(record.toByteArray());
        EXPECT_EQ(found, expected) << text;
    }
}

TEST(CommitStream, JoinsPagesWithoutGapOrRepeat) {
    const Repository repo;
    // Odd numbers go to "file" and even ones to "other", so the history of the file has to be 5, 3
    // and 1, below the commit that renames it.
    for (int i = 0; i < 7; i++) repo.commit(QString("commit %1").arg(i), i % 2 ? "file" : "other", QByteArray::number(i));
    repo.git({"mv", "file", "moved"});
    repo.commit("move");
    // The stream is read two commits at a time, and on request it rests after each page. It must
    // go on where it stopped in either case.
    const auto pages = [](Git::CommitStream stream, bool rests) {
        QStringList all;
        while (!stream.isOver()) {
            all += subjects(stream.next(2));
            if (rests) stream.rest();
        }
        return all.join(' ').remove("commit ");
    };
    const auto whole = [&] { return Git::CommitStream({"--all", "--"}, Git::CommitStream::Kind::dense, repo.location()); };
    const auto ofFile = [&] { return Git::CommitStream::ofFile("moved", {}, repo.location()); };
    const auto matching = [&] { return Git::CommitStream::matching("COMMIT", {"--all", "--"}, repo.location()); };
    for (const bool rests : {false, true}) {
        // Eight commits fill four pages exactly, while the search finds seven and ends with half a
        // page, so both kinds of ending are covered.
        EXPECT_EQ(pages(whole(), rests), "move 6 5 4 3 2 1 0");
        EXPECT_EQ(pages(ofFile(), rests), "move 5 3 1");
        EXPECT_EQ(pages(matching(), rests), "6 5 4 3 2 1 0");
    }
    Git::CommitStream named = ofFile();
    const QString first = named.next(10).last().hash;
    // The history goes on past the rename, and `names` tells what the file was called in a commit.
    // It is asked after the pages have been read.
    EXPECT_EQ(named.names().value(first), "file");
}

TEST(CommitStream, FindsTextWhateverItsCaseAndAccents) {
    const Repository repo;
    // The body holds the byte that parts the fields of a record, and words behind it must be found
    // all the same.
    repo.commit("Gr\u00fc\u00dfe\n\nWith a [body] \x1f of two lines\nand \u6f22\u5b57.");
    const auto finds = [&](const QString& text) {
        return !Git::CommitStream::matching(text, {"--"}, repo.location()).next(1).isEmpty();
    };
    for (const char* text : {"GRU", "gr\u00dc\u00dfe", "[Body]", "LINES", "\u6f22\u5b57", "ada ex", "@example.org"})
        EXPECT_TRUE(finds(text)) << text;
    // "b.dy" would match only as a regular expression. The last three stand in other fields of the
    // record, which a search must leave out.
    for (const char* text : {"b.dy", "\u5b57\u6f22", "refs/heads", "main", "1700000"}) EXPECT_FALSE(finds(text)) << text;
}

TEST(CommitStream, IsEmptyOnlyWhenThereIsNothingToList) {
    const Repository repo;
    const auto log = [&](const QStringList& revisions) { return read(revisions, repo.location()); };
    // A new repository has no commit for HEAD to point to, which makes an empty list and no error.
    EXPECT_TRUE(log({}).isEmpty());
    repo.commit("first", "docs/file", "x");
    EXPECT_TRUE(log({"docs"}).isEmpty());  // a folder, but no revision
    repo.git({"branch", "docs"});
    // The name now stands for both a folder and a branch, and it has to be read as the branch.
    EXPECT_EQ(log({"docs"}).size(), 1);

    const QString first = repo.head();
    repo.commit("second");
    // Git keeps a loose object in a folder named after the first two digits of its hash. With the
    // older commit gone, the log must fail and not just end after "second".
    repo.remove(".git/objects/" + first.first(2) + '/' + first.sliced(2));
    EXPECT_THROW(log({}), Error);
    EXPECT_THROW(read({}, Location::folder("/")), Error);
}

// Signature lines and other encodings would become part of the first field of a record.
TEST(Log, DoesNotDependOnTheUsersConfiguration) {
    const Repository repo;
    repo.commit("Gr\u00fc\u00dfe");
    repo.git({"config", "log.showSignature", "true"});
    repo.git({"config", "i18n.logOutputEncoding", "GBK"});
    repo.git({"config", "log.decorate", "short"});
    EXPECT_THAT(subjects(read({}, repo.location())), testing::ElementsAre("Gr\u00fc\u00dfe"));
}

TEST(AheadBehind, CountsBothSides) {
    const Repository repo;
    repo.commit("first");
    repo.git({"branch", "other"});
    repo.commit("second");
    repo.commit("third");
    // The first number counts the commits that only the first revision has: "second" and "third"
    // are on main alone.
    EXPECT_EQ(Git::aheadBehind("main", "other", repo.location()), std::pair(2, 0));
    EXPECT_EQ(Git::aheadBehind("other", "HEAD", repo.location()), std::pair(0, 2));
    EXPECT_THROW(Git::aheadBehind("main", "nowhere", repo.location()), Git::Failure);
    // Git would accept "--all" as an option and count something else, so it has to be refused as a
    // revision.
    EXPECT_THROW(Git::aheadBehind("--all", "main", repo.location()), Git::Failure);
}

}  // namespace
}  // namespace qorv
