/*
 * Builds small repositories with real git commands and checks what the `Git` functions read back:
 * the history of one file, revisions, merge bases, authors and the user's own identity. Most tests
 * keep a hash or subject while committing, then compare it with the result, so the order of
 * commits decides the expected lists, newest first. Names, subjects and options are chosen to trip
 * up a parser or git's own argument handling.
 */
#include "git/history/FileHistory.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/history/CommitStream.h"
#include "git/history/GraphRow.h"
#include "git/history/LogAuthor.h"
#include "platform/files/paths.h"
#include "support/repository.h"
#include "support/subjects.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;
using test::subjects;

TEST(FileHistory, FollowsOneFileThroughItsNames) {
    const Repository repo;
    const auto history = [&](const QString& path, int skip, int limit, const QString& query, const QStringList& extra = {}) {
        return Git::fileHistory(path, skip, limit, query, extra, repo.location());
    };
    // With no commit yet the history is empty; it does not throw.
    EXPECT_TRUE(history("a", 0, 10, "").commits.isEmpty());
    // With this setting git's log leaves out the diff of a root commit. The file is added in the
    // root commit here, so its oldest entry and name must be found regardless.
    repo.git({"config", "log.showRoot", "false"});

    const QByteArray text = "1\n2\n3\n4\n5\n6\n7\n8\n";
    // The byte e9 before a dot is not valid UTF-8, so the path has to survive the trip to git and
    // back without being decoded as such.
    const QString latin1 = pathFromBytes("\xe9.tsx");
    const QString first = repo.commit("Add the page", latin1, text);
    repo.commit("Other page", "app/i.tsx", "i\n");
    // As a git pattern, `[id]` matches one letter, `i` or `d`. The commits to `app/i.tsx` and
    // `app/d.tsx` would show up if the path were not taken literally.
    repo.git({"mv", latin1, "app/[id].tsx"});
    repo.commit("move");
    // Amending gives the commit a new hash, so `moved` is read only afterwards. The other author
    // lets a filter hide just the commit that renames the file.
    repo.git({"commit", "--quiet", "--amend", "--no-edit", "--author=Mover <m@example.org>"});
    const QString moved = repo.head();
    repo.commit("Mend the page", "app/[id].tsx", text + "9\n");
    repo.commit("Mend the other PAGE", "app/d.tsx", "d\n");
    repo.commit("Paint the page", "app/[id].tsx", text);

    // A blank query filters nothing.
    const Git::FileHistory all = history("app/[id].tsx", 0, 10, " ");
    EXPECT_THAT(subjects(all.commits), testing::ElementsAre("Paint the page", "Mend the page", "move", "Add the page"));
    // `paths` gives the name the file had in that commit, not the one asked for.
    EXPECT_EQ(all.paths.value(first), latin1);
    EXPECT_EQ(all.paths.value(moved), "app/[id].tsx");
    EXPECT_THAT(subjects(history("app/[id].tsx", 1, 2, "").commits), testing::ElementsAre("Mend the page", "move"));
    EXPECT_THAT(subjects(history("app/[id].tsx", 3, 2, "").commits), testing::ElementsAre("Add the page"));
    // The author filter hides "move", yet "Add the page" is still found under its old name: the
    // rename has to be followed even through a commit that is not listed.
    EXPECT_THAT(subjects(history("app/[id].tsx", 0, 5, "", {"--fixed-strings", "--author=<ada@example.org>"}).commits),
                testing::ElementsAre("Paint the page", "Mend the page", "Add the page"));
    // The query is trimmed and ignores case. It matches three subjects, and skipping one leaves
    // two.
    EXPECT_THAT(subjects(history("app/[id].tsx", 1, 5, " PAGE ").commits), testing::ElementsAre("Mend the page", "Add the page"));
    EXPECT_THAT(subjects(history("app/[id].tsx", 0, 5, "", {"--fixed-strings", "--author=<nobody>"}).commits),
                testing::ElementsAre());
    // A revision among the extra options sets where the history starts, so later commits are
    // absent.
    EXPECT_THAT(subjects(history("app/[id].tsx", 0, 5, "", {moved}).commits), testing::ElementsAre("move", "Add the page"));
    EXPECT_THROW(history("app/[id].tsx", 0, 5, "", {"--output=" + repo.path("written")}), Git::Failure);
    EXPECT_FALSE(repo.has("written"));
}

// Git follows one name at a time, and takes every file of that name for the same.
TEST(FileHistory, HasWhatOthersDidWhileTheFileWasMoved) {
    const Repository repo;
    // 800 bytes, so the few added later keep the versions similar enough for git to see a rename.
    const QByteArray text = QByteArray("line of some length\n").repeated(40);
    repo.commit("A stranger", "src/list", "short\n");
    repo.git({"rm", "--quiet", "src/list"});
    repo.commit("Remove the stranger");
    repo.commit("Begin", "list", text);
    repo.git({"switch", "--quiet", "--create", "topic"});
    // `git mv` does not create directories, and `git rm` took `src` away with its last file.
    repo.write("src/other", "x");
    repo.git({"mv", "list", "src/list"});
    const QString move = repo.commit("Move it");
    repo.git({"switch", "--quiet", "main"});
    // Made on main under the old name, while the move exists only on topic. The merge then carries
    // the change over to `src/list`.
    const QString mend = repo.commit("Mend it", "list", text + "mended\n");
    repo.git({"merge", "--quiet", "--no-edit", "topic"});
    repo.commit("Another file of the old name", "list", "new\n");
    repo.commit("Paint it", "src/list", text + "mended\npainted\n");

    const auto history = [&](const QString& query) { return Git::fileHistory("src/list", 0, 10, query, {}, repo.location()); };
    // Both strangers stay out: the earlier file at `src/list` and the later one at `list`. The
    // merge commit is not listed either.
    EXPECT_THAT(subjects(history("").commits), testing::ElementsAre("Paint it", "Mend it", "Move it", "Begin"));
    EXPECT_THAT(subjects(history("mend").commits), testing::ElementsAre("Mend it"));
    EXPECT_EQ(history("").paths.value(mend), "list");
    EXPECT_EQ(history("").paths.value(move), "src/list");
}

TEST(FileHistory, TakesNoForgedRecordFromANameOrSubject) {
    // Imitates a whole log record: the separator byte 1e, forty letters as a hash, then fields
    // split by 1f. A reader that trusts these bytes inside a name or subject would report a second
    // commit.
    const QString forged = "\x1e" + QString(40, 'a') + QString("||Eve|eve@example.org|0||forged").replace('|', QChar(0x1f));
    // A leading colon starts special pathspec syntax in git, and the line break would split output
    // read line by line.
    const QString name = ":\n" + forged;
    for (const QString& path : {name, forged}) {
        const Repository repo;
        const QString hash = repo.commit("x" + forged, path, "1\n");
        const Git::FileHistory history = Git::fileHistory(path, 0, 10, "", {}, repo.location());
        ASSERT_EQ(history.commits.size(), 1);
        EXPECT_EQ(history.commits[0].hash, hash);
        EXPECT_EQ(history.paths.value(hash), path);
    }
}

TEST(Revisions, AreLookedUpWithoutBeingTakenForOptions) {
    // Hashes have 40 hex digits in one format and 64 in the other, so no length may be assumed.
    for (const QString format : {"sha1", "sha256"}) {
        const Repository repo({"--object-format=" + format});
        const Location place = repo.location();
        EXPECT_EQ(Git::resolveCommit("HEAD", place), std::nullopt);
        // The file shares its name with the branch, so a bare `main` is ambiguous to git. Hence
        // the `--` in the later checkout.
        const QString first = repo.commit("first", "main", "a file of this name");
        repo.git({"tag", "-a", "-m", "text", "v1"});
        repo.git({"checkout", "--quiet", "-b", "side"});
        repo.commit("side");
        repo.git({"checkout", "--quiet", "main", "--"});
        const QString second = repo.commit("second");

        // An annotated tag is an object of its own; the result must be the commit it points to.
        EXPECT_EQ(Git::resolveCommit("  v1 ", place), first);
        EXPECT_EQ(Git::commit("main", place)->hash, second);
        EXPECT_THAT(Git::commit("main", place)->parents, testing::ElementsAre(first));
        EXPECT_EQ(Git::mergeBase("main", "side", place), first);
        // An orphan branch shares no ancestor with main, so there is no merge base. It keeps the
        // index, so `HEAD:main` below names a real file, which is still not a commit.
        repo.git({"checkout", "--quiet", "--orphan", "alone"});
        repo.commit("alone");
        EXPECT_EQ(Git::mergeBase("main", "alone", place), std::nullopt);
        for (const char* revision : {"", " ", "--all", "-1", "nowhere", "HEAD:main"}) {
            EXPECT_EQ(Git::resolveCommit(revision, place), std::nullopt) << revision;
            EXPECT_EQ(Git::commit(revision, place), std::nullopt) << revision;
            EXPECT_EQ(Git::mergeBase("HEAD", revision, place), std::nullopt) << revision;
        }
    }
    // An unknown revision gives no value, but a folder that cannot be used throws.
    EXPECT_THROW(Git::resolveCommit("HEAD", Location::folder("/nowhere")), Error);
}

TEST(Authors, AreCountedAndSorted) {
    const Repository repo;
    EXPECT_TRUE(Git::authors({}, repo.location()).isEmpty());
    // Amending with another author can leave a commit without changes, which git refuses unless
    // `--allow-empty` is given.
    const auto commitAs = [&](const QString& author) {
        repo.commit("text");
        repo.git({"commit", "--quiet", "--amend", "--allow-empty", "--no-edit", "--author=" + author});
    };
    // The tab must stay part of the name, so it cannot serve to split name from address.
    commitAs("Zed\tTab <z@example.org>");
    for (int i = 0; i < 2; i++) commitAs("Bob <>");
    repo.git({"checkout", "--quiet", "-b", "side"});
    commitAs("Side <s@example.org>");
    repo.git({"checkout", "--quiet", "main"});
    EXPECT_THAT(Git::authors({}, repo.location()),
                testing::ElementsAre(LogAuthor{"Bob", "", 2}, LogAuthor{"Zed\tTab", "z@example.org", 1}));
    EXPECT_EQ(Git::authors({"--all"}, repo.location()).size(), 3);
    // Here a refused option gives an empty list, where `fileHistory` throws.
    EXPECT_TRUE(Git::authors({"--output=x"}, repo.location()).isEmpty());
}

// Lists, menus, searches and the user's own name all go by the address that `.mailmap` has, in any case.
TEST(Authors, AreOnePersonWithAllTheirNamesAndAddresses) {
    const Repository repo;
    repo.write(".mailmap", "Grace Hopper <grace@new.org> <grace@old.org>\n");
    // Two of the three Ada commits, also the latest, use the short name and lower-case address,
    // and those are the ones expected. Grace's two become one through the mailmap.
    for (const char* author : {"Grace <grace@old.org>", "Grace Hopper <grace@new.org>", "A. Example <Ada@Example.org>",
                               "Ada <ada@example.org>", "Ada <ada@example.org>"}) {
        repo.git({"commit", "--quiet", "--allow-empty", "--message=x", "--author=" + QString(author)});
    }
    const QList<LogAuthor> authors = Git::authors({}, repo.location());
    EXPECT_THAT(authors,
                testing::ElementsAre(LogAuthor{"Ada", "ada@example.org", 3}, LogAuthor{"Grace Hopper", "grace@new.org", 2}));
    for (const LogAuthor& author : authors) {
        // The options made from an author must find as many commits as were counted for them,
        // whatever spelling each commit has.
        Git::CommitStream stream(author.logOptions() + QStringList("--"), Git::CommitStream::Kind::sparse, repo.location());
        const QList<Commit> found = stream.next(10);
        EXPECT_EQ(found.size(), author.commits);
        // The filter in memory must agree with git's: it may drop none of the commits git found.
        EXPECT_EQ(GraphRow::filtered(found, author.commits, {}, author).commits.size(), found.size()) << qPrintable(author.email);
    }
    repo.git({"config", "user.email", "grace@old.org"});
    EXPECT_EQ(Git::identity(repo.location())->email, "grace@new.org");
}

TEST(Authors, KnowTheUser) {
    const Repository repo;
    EXPECT_EQ(Git::identity(repo.location()), (LogAuthor{"Ada Example", "ada@example.org"}));
    // A name alone is still an identity; only when the name is blank too is there none.
    repo.git({"config", "user.email", ""});
    EXPECT_EQ(Git::identity(repo.location()), LogAuthor{"Ada Example"});
    repo.git({"config", "user.name", " "});
    EXPECT_EQ(Git::identity(repo.location()), std::nullopt);
}

TEST(Authors, AreTheSamePersonByAddress) {
    // Addresses are compared without regard to case, and then names and counts do not matter. If
    // one side has no address the names decide, and there case counts.
    EXPECT_TRUE((LogAuthor{"A", "x@Example.org", 1}).isSame({"B", "X@example.org", 2}));
    EXPECT_FALSE((LogAuthor{"A", "x@example.org"}).isSame({"A", "y@example.org"}));
    EXPECT_TRUE((LogAuthor{"A", "x@example.org"}).isSame({"A"}));
    EXPECT_FALSE((LogAuthor{"A"}).isSame({"a"}));
}

}  // namespace
}  // namespace qorv
