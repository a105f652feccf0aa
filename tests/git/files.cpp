#include "git/Files.h"

#include "git/Git.h"
#include "platform/files/paths.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;

TEST(Files, AreListedWithNewAndDeletedOnesButOnce) {
    const Repository repo;
    const QString latin1 = pathFromBytes("\xe9t\xe9");
    repo.commit("first", "gone", "x");
    repo.makeConflict("fight");  // three entries in the index
    repo.git({"rm", "--quiet", "gone"});
    repo.write(".gitignore", "build/\n*.log\n");
    repo.write("build/deep/file", "x");
    repo.write("src/a.log", "x");
    repo.write("src/b.txt", "x");
    repo.write(latin1, "x");
    EXPECT_THAT(Git::treePaths(repo.location()),
                testing::UnorderedElementsAre(".gitignore", "fight", "gone", "src/b.txt", latin1));
    EXPECT_THAT(Git::ignoredPaths(repo.location()), testing::UnorderedElementsAre("build/", "src/a.log"));
}

TEST(Files, ThatAreNotCheckedOutAreNotListed) {
    const Repository repo;
    for (const char* name : {"in/a", "out/b", "marked"}) repo.write(name, "x");
    repo.commit("first");
    repo.git({"update-index", "--skip-worktree", "marked"});
    EXPECT_THAT(Git::treePaths(repo.location()), testing::UnorderedElementsAre("in/a", "out/b", "marked"));
    repo.git({"sparse-checkout", "set", "--cone", "in"});
    EXPECT_THAT(Git::treePaths(repo.location()), testing::UnorderedElementsAre("in/a", "marked"));
}

TEST(Blob, HoldsTheStoredBytes) {
    const Repository repo;
    const QString name = pathFromBytes("odd \xe9\n");
    const QByteArray first("a\r\n\0\xff", 5);
    EXPECT_EQ(Git::blobOrNone("HEAD", name, repo.location()), std::nullopt);
    repo.commit("first", name, first);
    repo.write(name, "staged");
    repo.git({"add", "--all"});
    repo.write("new", "x");
    EXPECT_EQ(Git::blob("HEAD", name, repo.location()), first);
    EXPECT_EQ(Git::blob(":0", name, repo.location()), "staged");
    for (const char* revision : {"HEAD", ":0", ":2"}) {
        EXPECT_EQ(Git::blobOrNone(revision, "new", repo.location()), std::nullopt);
        EXPECT_THROW(Git::blob(revision, "new", repo.location()), Git::Failure);
    }
}

// "There was no such file" would make a comparison show the whole file as new.
TEST(Blob, IsNotTakenForAbsentWhenItIsDamaged) {
    const Repository repo;
    repo.commit("first", "a", "text");
    const QString hash = repo.git({"rev-parse", "HEAD:a"});
    repo.remove(".git/objects/" + hash.first(2) + '/' + hash.sliced(2));
    EXPECT_THROW(Git::blobOrNone("HEAD", "a", repo.location()), Git::Failure);
}

}  // namespace
}  // namespace qorv
