// Writing ignore files, wherever they are and whatever stands in their places.

#include "git/files/Untracking.h"

#include "git/files/IgnoreFile.h"
#include "git/files/Undoing.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

namespace qorv {
namespace {

// Patterns are appended to .gitignore or to the exclude file of the repository and taken out again
// by undoing the record. Each case runs here and over SSH on the same repository, so a round has
// to leave the files as it found them. A linked worktree has to lead to the exclude file of the
// main one, and symbolic links are refused or reported depending on the file.
TEST(IgnoreFiles, GetLinesAndLoseThemAgain) {
    const test::Host host;
    const test::SoundRepository repo;
    repo.commit("base", "file", "x");
    repo.write("it's", "x");
    repo.git({"worktree", "add", "--quiet", "../" + repo.location().name() + "-second"});
    const QString second = repo.path() + "-second";
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        for (const Location& file : {location.child(".gitignore"), WorkingTree::excludeFile(location).place}) {
            // The second pattern hides .gitignore itself, which would otherwise show up as a new
            // file.
            const auto record = WorkingTree::appendPatterns({"/it's", ignorePattern(".gitignore", false)}, file, location);
            EXPECT_EQ(repo.changes(), "");
            // The pattern is already there, so nothing is written and there is no record to undo.
            EXPECT_FALSE(WorkingTree::appendPatterns({"/it's"}, file, location));
            EXPECT_FALSE(WorkingTree::undo(record.value()).rest);
            EXPECT_EQ(repo.changes(), "?? it's");
        }
        const auto exclude = WorkingTree::excludeFile(location);
        const QString shared = exclude.place.path();
        EXPECT_FALSE(exclude.isElsewhere);
        EXPECT_EQ(shared, repo.path(".git/info/exclude"));
        const Location other = location.isRemote() ? host.location(second) : Location::folder(second);
        EXPECT_EQ(WorkingTree::excludeFile(other).place.path(), shared);
        EXPECT_FALSE(WorkingTree::excludeFile(other).isElsewhere);
    }
    // The second worktree lies beside the repository and not in it, so it is removed separately.
    repo.git({"worktree", "remove", second});
}

TEST(IgnoreFiles, AreNotWrittenThroughLinks) {
    const test::Host host;
    const test::SoundRepository repo;
    const test::Folder home;
    home.write("profile", "safe");
    EXPECT_EQ(symlink(qPrintable(home.path("profile")), qPrintable(repo.path(".gitignore"))), 0);
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        const QString text = refusal([&] { WorkingTree::appendPatterns({"/x"}, location.child(".gitignore"), location); });
        EXPECT_EQ(text, "“.gitignore” is not an ordinary file, or cannot be read.");
    }
    EXPECT_EQ(home.read("profile"), "safe");

    repo.remove(".git/info/exclude");              // but this one people do share, so they are asked
    EXPECT_EQ(symlink(qPrintable(home.path("profile")), qPrintable(repo.path(".git/info/exclude"))), 0);
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        const auto exclude = WorkingTree::excludeFile(location);
        EXPECT_TRUE(exclude.isElsewhere);
        const auto record = WorkingTree::appendPatterns({"/x"}, exclude.place, location);
        // The old text has no line break at its end, so one is put in before the pattern;
        // otherwise the line would read "safe/x". Undoing takes it out as well.
        EXPECT_EQ(home.read("profile"), "safe\n/x\n");
        EXPECT_FALSE(WorkingTree::undo(record.value()).rest);
        EXPECT_EQ(home.read("profile"), "safe");
    }
}

}  // namespace
}  // namespace qorv
