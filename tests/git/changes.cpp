/*
 * Checks how changed files are listed, with their kinds and line counts, from raw Git output up to
 * real repositories. Paths and kinds are what must come through. Counts are optional and missing
 * for binary files or contents that can't be read. Later tests take contents away, by deleting an
 * object or by moving the server of a partial clone, and expect the list to survive while bad
 * revisions still throw.
 */
#include "git/history/Changes.h"
#include "git/status/RepoStatus.h"

#include "git/AwayServer.h"
#include "git/Git.h"
#include "git/Revisions.h"
#include "git/branches/History.h"
#include "git/comparing/SideBytes.h"
#include "support/repository.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

namespace qorv {
namespace {

using Kind = FileChange::Kind;
using test::Repository;

// Leaves oldPath unset, so a renamed file needs it added by the caller. No value for a count means
// that lines can't be counted, which is not the same as 0.
FileChange counted(const QString& path, Kind kind, std::optional<int> additions, std::optional<int> deletions) {
    return {.path = path, .kind = kind, .additions = additions, .deletions = deletions};
}

TEST(LineCount, CountsALastLineWithoutItsEnd) {
    const std::pair<const char*, int> cases[] = {{"", 0}, {"a", 1}, {"a\n", 1}, {"a\nb", 2}, {"\n\n", 2}};
    for (const auto& [bytes, expected] : cases) EXPECT_EQ(lineCount(bytes), expected) << bytes;
}

// A rename has an empty path in its record and two names after it, and its counts are filed under
// the new one. Dashes mark a binary file. Only the first two tabs separate fields, so “a”, tab,
// “b” is one path.
TEST(Changes, ReadsCountsOfOddNames) {
    // The literals are split after the zero bytes on purpose: a digit right behind \0 would become
    // part of the escape. The last record has no end, so the literal's own zero byte is left out
    // below.
    const char output[] =
        "3\t1\t\0old.txt\0new.txt\0-\t-\timage.png\0"
        "1\t0\ta\tb\0nonsense\0"
        "2\t2\tlast";
    const Git::LineCounts counts = Git::parseNumstat(QByteArrayView(output, sizeof output - 1));
    EXPECT_THAT(counts.keys(), testing::ElementsAre("a\tb", "image.png", "last", "new.txt"));
    EXPECT_EQ(counts["new.txt"], (Git::ChangedLines{3, 1}));
}

// The first output lacks its path and the second the new name of a rename. Its length of 27 is
// passed because the text would otherwise end at the zero byte. An incomplete record is dropped,
// not read past its end.
TEST(Changes, StopsAtAnOutputThatIsCutOff) {
    for (const QByteArray& output :
         {QByteArray(":100644 100644 a b M"), QByteArray(":100644 100644 a b R100\0old", 27), QByteArray(":")})
        EXPECT_TRUE(Git::parseChanges(output).isEmpty());
}

// Learning the new time would lock the index, and a `git add` of the user would fail.
TEST(Changes, LeaveTheIndexAloneWhereFilesWereOnlyTouched) {
    const Repository repo;
    for (const char* name : {"edited", "picture", "runs", "touched"}) repo.write(name, name);
    repo.commit("first");
    repo.write("edited", "2\n");
    // A zero byte makes Git treat the file as binary, and the next line changes only the mode.
    // Both must be listed like an edit.
    repo.write("picture", QByteArray("\0", 1));
    chmod(repo.path("runs").toUtf8(), 0755);
    // Gives the file a time that differs from the one in the index, while its contents stay the
    // same. Git has to compare the contents to see that nothing changed, and would then like to
    // store the new time.
    const timespec times[] = {{1, 0}, {1, 0}};
    utimensat(AT_FDCWD, repo.path("touched").toUtf8(), times, 0);
    const QByteArray index = repo.read(".git/index");
    QStringList paths;
    for (const FileChange& change : Git::changesSince("HEAD", {}, repo.location())) paths.append(change.path);
    EXPECT_THAT(paths, testing::ElementsAre("edited", "picture", "runs"));
    Git::status({}, true, repo.location());
    EXPECT_EQ(repo.read(".git/index"), index);
}

TEST(Changes, OfCommitsAreToldAgainstTheFirstParent) {
    for (const QString format : {"sha1", "sha256"}) {
        const Repository repo({"--object-format=" + format});
        repo.write(":(top)file10", "1\n2\n3\n4\n");
        repo.write("picture", QByteArray("\0\1\2", 3));
        repo.commit("first", "file2", "1\n2\n3\n4\n5\n6\n");
        repo.git({"mv", "file2", "renamed\nfile"});
        repo.write("renamed\nfile", "1\n2\n3\n4\n5\n6\n7\n");
        repo.remove("picture");
        repo.commit("second", ":(top)file10", "1\n");

        // The newest commit comes first, so commits[1] is the one without a parent, in which each
        // file counts as added.
        const QList<Commit> commits = Git::log({}, 2, repo.location());
        FileChange renamed = counted("renamed\nfile", Kind::renamed, 1, 0);
        renamed.oldPath = "file2";
        EXPECT_THAT(Git::changesOf(commits[0], repo.location()),
                    testing::UnorderedElementsAre(counted(":(top)file10", Kind::modified, 0, 3), renamed,
                                                  counted("picture", Kind::deleted, {}, {})));
        EXPECT_THAT(Git::changesOf(commits[1], repo.location()),
                    testing::UnorderedElementsAre(counted("file2", Kind::added, 6, 0), counted(":(top)file10", Kind::added, 4, 0),
                                                  counted("picture", Kind::added, {}, {})));
        // Read as pathspec syntax, the name would mean “file10” at the top, which doesn't exist,
        // and the list would be empty.
        EXPECT_EQ(Git::diffChanges({"HEAD~1", "HEAD"}, {":(top)file10"}, repo.location()).size(), 1);
    }
}

TEST(Changes, ComeWithTheWholeMessageInOneRun) {
    const Repository repo;
    repo.commit("First\n\nIts reasons.\n", "a", "1\n");
    repo.git({"checkout", "--quiet", "-b", "side"});
    repo.commit("Aside", "b", "2\n");
    repo.git({"checkout", "--quiet", "main"});
    // Gives main a commit of its own, so that the merge below can't simply move it forward and has
    // to create a merge commit.
    repo.git({"commit", "--quiet", "--allow-empty", "--message", "Nothing"});
    repo.git({"merge", "--quiet", "--message", "Join", "side"});
    // This would hide the files of merges. “Join” must still list b, which is new against its
    // first parent.
    repo.git({"config", "log.diffMerges", "off"});
    QStringList told;
    for (const Commit& commit : Git::log({}, 4, repo.location())) {
        const Git::CommitContents contents = Git::contentsOf(commit, repo.location());
        EXPECT_EQ(contents.files, Git::changesOf(commit, repo.location()));
        told.append(contents.message + '|' + (contents.files.isEmpty() ? "" : contents.files.first().path));
    }
    EXPECT_THAT(told, testing::UnorderedElementsAre("Join|b", "Nothing|", "Aside|b", "First\n\nIts reasons.|a"));
}

TEST(Changes, AreStillListedWhenOneFileIsDamaged) {
    const Repository repo;
    repo.commit("first", "a", "1\n");
    repo.commit("second", "a", "2\n");
    const QString blob = repo.git({"rev-parse", "HEAD:a"});
    // Git stores a loose object under the first two digits of its hash, with the rest as the file
    // name. Without this one the lines can't be counted, but the trees still tell that the file
    // changed.
    repo.remove(".git/objects/" + blob.first(2) + '/' + blob.sliced(2));
    EXPECT_THAT(Git::diffChanges({"HEAD~1", "HEAD"}, {}, repo.location()),
                testing::ElementsAre(counted("a", Kind::modified, {}, {})));
    EXPECT_THROW(Git::diffChanges({"nowhere"}, {}, repo.location()), Git::Failure);
    // An option in place of a revision must be refused before Git writes to the path it names.
    EXPECT_THROW(Git::diffChanges({"--output=" + repo.path("written")}, {}, repo.location()), Git::Failure);
    EXPECT_FALSE(repo.has("written"));
}

// Its first failure is the last one that anybody waits for.
TEST(Changes, OfAPartialCloneAreNamedWithoutItsServer) {
    const Repository server;
    server.commit("First", "a.txt", "1\n");
    server.git({"mv", "a.txt", "b.txt"});
    const QString moved = server.commit("Second", "c.txt", "2\n");
    server.git({"config", "uploadpack.allowFilter", "true"});
    const Repository clone;
    const QString address = "file://" + server.path();
    clone.git({"remote", "add", "origin", address});
    // Fetches commits and trees without file contents. With the address changed below, Git can no
    // longer get the contents when it needs them.
    clone.git({"fetch", "--quiet", "--filter=blob:none", "origin", "main"});
    clone.git({"config", "remote.origin.url", address + "-away"});

    const auto commit = Git::commit(moved, clone.location());
    ASSERT_TRUE(commit);
    // The second round runs after the failure is known and must give the same answer. The rename
    // is found without contents, as both names have the same blob hash, but lines can't be
    // counted.
    for (int attempt = 0; attempt < 2; attempt++) {
        const Git::CommitContents contents = Git::contentsOf(*commit, clone.location());
        EXPECT_EQ(contents.message, "Second");
        ASSERT_EQ(contents.files.size(), 2);
        EXPECT_EQ(contents.files[0].oldPath, "a.txt");
        EXPECT_EQ(contents.files[1].path, "c.txt");
        EXPECT_EQ(contents.files[1].additions, std::nullopt);
    }
    EXPECT_TRUE(Git::isServerAway(clone.location()));
    EXPECT_TRUE(readBlob(moved, "c.txt", clone.location(), 1000).problem.contains("server"));
    // The trees are here, so a path that doesn't exist can be told from contents that can't be
    // fetched.
    EXPECT_EQ(readBlob(moved, "nowhere", clone.location(), 1000).state, SideBytes::State::absent);
    EXPECT_FALSE(Git::isServerAway(server.location()));

    clone.git({"config", "remote.origin.url", address});
    // A successful fetch clears the mark that the server is away.
    Git::runData({"fetch", "--quiet"}, clone.location());
    EXPECT_FALSE(Git::isServerAway(clone.location()));
    // Forbids Git to fetch missing objects, so this command fails without any contact. Such a
    // failure must not mark the server as away.
    const Git::RunOptions local{.environment = {{"GIT_NO_LAZY_FETCH", "1"}}};
    EXPECT_THROW(Git::runData({"show", moved + ":c.txt"}, clone.location(), local), Git::Failure);
    EXPECT_FALSE(Git::isServerAway(clone.location())) << "nobody has asked it";
}

}  // namespace
}  // namespace qorv
