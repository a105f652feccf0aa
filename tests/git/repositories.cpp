#include "git/Repositories.h"

#include "git/Git.h"
#include "git/branches/RemovingWorktrees.h"
#include "git/branches/Worktrees.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Folder;
using test::Repository;

QStringList discovered(const Folder& place, const QString& folder = "", int depth = 2) {
    QStringList all;
    for (const Location& found : Git::discoverRepositories(Location::folder(place.path(folder)), depth))
        all.append(found.path().sliced(place.path().size()));
    return all;
}

TEST(Repositories, OfAWorkingTreeAreItsOwnAndThoseNestedInIt) {
    const Repository repo;
    for (const char* name :
         {"vendor/lib", "vendor/lib/inner", "deps/a", "deps/x/b", "deps/x/y/c", ".hidden/d", "src/ignored", "trailing "})
        repo.git({"init", "--quiet", name});
    repo.write(".gitignore", "ignored\n");
    repo.write("src/file", "x");
    repo.git({"add", ".gitignore", "src"});
    repo.git({"commit", "--quiet", "--message=first"});
    repo.git({"worktree", "add", "--quiet", "linked"});

    const QStringList expected = {"", "/deps/a", "/deps/x/b", "/src/ignored", "/trailing ", "/vendor/lib", "/vendor/lib/inner"};
    EXPECT_EQ(discovered(repo), expected);
    EXPECT_EQ(discovered(repo, "src"), expected);
    EXPECT_EQ(discovered(repo, "trailing "), QStringList("/trailing "));
}

TEST(Repositories, BelowAnOrdinaryFolderAreFoundToADepth) {
    const Folder folder;
    folder.write("one/.git", "gitdir: C:\\repo\\.git\\modules\\x\n");
    folder.write("b/two/.git", "");
    folder.write("b/two/three/.git", "");
    folder.write("b/c/four/.git", "");
    EXPECT_THAT(discovered(folder, "", 1), testing::ElementsAre("/one"));
    EXPECT_THAT(discovered(folder, "", 2), testing::ElementsAre("/b/two", "/one"));
    EXPECT_THAT(discovered(folder, "", 3), testing::ElementsAre("/b/c/four", "/b/two", "/one"));
    EXPECT_TRUE(discovered(folder, "missing").isEmpty());
    EXPECT_TRUE(Git::hasRepositoryAt(folder.location(), 3));
    EXPECT_FALSE(Git::hasRepositoryAt(folder.location(), 4));
}

// As who works in worktrees alone keeps it. Its history is no place to work in.
TEST(Repositories, OfABareOneAreItsWorktrees) {
    const Repository origin;
    origin.commit("First", "a", "1\n");
    for (const char* history : {".bare", ".git"}) {
        const Folder folder;
        const QString place = folder.path("code/proj"), bare = place + '/' + history;
        origin.git({"clone", "--quiet", "--bare", origin.path(), bare});
        if (QString(history) == ".bare") folder.write("code/proj/.git", "gitdir: ./.bare\n");
        origin.git({"-C", place, "worktree", "add", "--quiet", "-b", "one", "one"});
        origin.git({"-C", place, "worktree", "add", "--quiet", "-b", "two", "deep/in/two"});
        const auto worktrees = testing::UnorderedElementsAre("/code/proj/one", "/code/proj/deep/in/two");
        EXPECT_THAT(discovered(folder, "code/proj", 1), worktrees) << history;
        EXPECT_THAT(discovered(folder, "code", 1), worktrees) << history;
        EXPECT_FALSE(Git::repositoryProblem(Location::folder(folder.path("code/proj"))));
    }
}

// One would see the files around it, and commit others.
TEST(Repositories, AreLeftOutWhereTheirFilesLieElsewhere) {
    const Folder folder;
    folder.write("private/key", "secret");
    const Repository repo;
    repo.commit("First", "a", "1\n");
    for (const char* name : {"stick/app", "stick/own", "stick/around"})
        repo.git({"clone", "--quiet", repo.path(), folder.path(name)});
    repo.git({"-C", folder.path("stick/own"), "config", "core.worktree", folder.path("stick/own")});
    repo.git({"-C", folder.path("stick/around"), "config", "core.worktree", folder.path("stick")});
    EXPECT_FALSE(Git::repositoryProblem(Location::folder(folder.path("stick/app"))));
    repo.git({"-C", folder.path("stick/app"), "config", "core.worktree", folder.path("private")});
    EXPECT_THAT(discovered(folder, "stick"), testing::ElementsAre("/stick/own"));
    EXPECT_THAT(discovered(folder, "stick/app"), testing::IsEmpty());
    EXPECT_TRUE(Git::repositoryProblem(Location::folder(folder.path("stick/app")))->message.contains(folder.path("private")));
}

TEST(Repositories, AreAtMostSixty) {
    const Folder folder;
    for (int i = 1; i <= 70; i++) folder.write(QString("r%1/.git").arg(i), "");
    const QStringList found = discovered(folder);
    EXPECT_EQ(found.size(), 60);
    EXPECT_EQ(found.first(), "/r1");
    EXPECT_EQ(found.last(), "/r60");
}

TEST(RepositoryProblem, IsReadFromWhatGitSays) {
    const Folder place;
    place.write("it's/.git/HEAD", "");
    const QString path = place.path("it's");
    // A folder's name stands there as it is, line breaks and all.
    const QString dubious = "fatal: detected dubious ownership in repository at '" + path + "'\n"
                            "git config --global --add safe.directory x; evil #\n"
                            "\tgit config --global --add safe.directory " + path;
    const QString command = "git config --global --add safe.directory '" + QString(path).replace("'", "'\\''") + "'";
    const std::pair<QString, std::optional<Git::RepositoryProblem>> cases[] = {
        {dubious, Git::RepositoryProblem{"detected dubious ownership in repository at '" + path + "'", command}},
        {"error: bad index", Git::RepositoryProblem{"bad index"}},
        {"fatal: not a git repository (or any of the parent directories): .git", std::nullopt},
        {" \n\t\n", std::nullopt},
    };
    for (const auto& [message, expected] : cases)
        EXPECT_EQ(Git::unsafeDirectoryHint(message, Location::folder(path + "/src")), expected) << qPrintable(message);
    // Nor is it offered for a name that would press keys when the command is pasted.
    EXPECT_FALSE(Git::unsafeDirectoryHint(dubious, Location::folder("/srv/\x15x"))->command);

    const Repository repo, bare({"--bare"});
    const Folder folder;
    EXPECT_FALSE(Git::repositoryProblem(repo.location()));
    EXPECT_EQ(Git::repositoryProblem(bare.location())->message, "This is a bare repository: it has no files to work on.");
    EXPECT_FALSE(Git::repositoryProblem(folder.location()));
    repo.write(".git/config", "nonsense [");
    EXPECT_TRUE(Git::repositoryProblem(repo.location()));
}

TEST(Worktrees, AreAddedListedAndRemoved) {
    const Repository repo;
    const Folder place;
    repo.commit("first", "settings", "1\n");
    repo.git({"branch", "old"});
    Git::addWorktree(place.path("new one"), "fresh", true, repo.location());
    Git::addWorktree(place.path("old one"), "old", false, repo.location());
    repo.git({"-C", place.path("old one"), "checkout", "--quiet", "--detach"});
    place.remove("new one");

    const auto list = [&] { return Git::parseWorktrees(repo.git({"worktree", "list", "--porcelain"})); };
    EXPECT_EQ(Git::gitDirectory(repo.location()), repo.location().child(".git"));
    EXPECT_EQ(Git::gitDirectory(place.location().child("old one")), repo.location().child(".git/worktrees/old-one"));

    EXPECT_THAT(list(), testing::ElementsAre(Git::Worktree{repo.path(), "refs/heads/main"},
                                             Git::Worktree{place.path("new one"), "refs/heads/fresh", false, true},
                                             Git::Worktree{place.path("old one")}));

    place.write("old one/unsaved", "x");
    repo.git({"-C", place.path("old one"), "update-index", "--assume-unchanged", "settings"});
    place.write("old one/settings", "mine");
    const auto loss = Git::removeWorktree(place.path("old one"), {}, repo.location());
    ASSERT_TRUE(loss);
    EXPECT_EQ(loss->changes.first().path, "unsaved");
    EXPECT_EQ(loss->changes.last().path, "settings");          // which no status lists
    place.write("old one/late", "x");              // after the question
    EXPECT_TRUE(Git::removeWorktree(place.path("old one"), *loss, repo.location()));
    EXPECT_TRUE(place.has("old one/unsaved"));
    place.remove("old one/late");
    EXPECT_FALSE(Git::removeWorktree(place.path("old one"), *loss, repo.location()));
    EXPECT_FALSE(place.has("old one"));
    EXPECT_TRUE(Git::parseWorktrees("branch x\n\nworktree /a\nbare\n").first().isBare);
}

// A worktree has them to itself: what nobody has pushed is nowhere else.
TEST(Worktrees, GoWithTheRepositoriesOfTheirSubmodules) {
    const Repository core, app;
    core.commit("core");
    app.git({"submodule", "--quiet", "add", core.path(), "libs/core"});
    app.git({"config", "--file=.gitmodules", "submodule.libs/core.ignore", "all"});
    app.commit("app");
    const Folder place;
    const QString path = place.path("side"), inside = place.path("side/libs/core");
    const auto add = [&] {
        app.git({"worktree", "add", "--quiet", "--force", "--detach", path});
        app.git({"-C", path, "submodule", "--quiet", "update", "--init"});
    };
    const auto remove = [&](const Git::WorktreeLoss& agreed = {}) { return Git::removeWorktree(path, agreed, app.location()); };

    add();
    EXPECT_FALSE(remove());                        // Git itself refuses, although there is nothing to lose
    EXPECT_FALSE(place.has("side"));

    add();
    place.write("side/libs/core/notes", "x");
    EXPECT_EQ(remove().value().changes.first().path, "libs/core");
    app.git({"-C", inside, "stash", "push", "--quiet", "--include-untracked", "--message=half"});
    EXPECT_EQ(remove().value().submodules.first().stashes, QStringList("On (no branch): half"));
    app.git({"-C", inside, "stash", "drop", "--quiet"});
    app.git({"-C", inside, "commit", "--quiet", "--allow-empty", "--message=work"});
    place.remove("side");                          // by hand; the commit is still there
    const auto loss = remove();
    ASSERT_TRUE(loss);
    EXPECT_EQ(loss->submodules.first().name, "libs/core");
    EXPECT_EQ(loss->submodules.first().commits.commits.first().subject, "work");
    EXPECT_FALSE(remove(*loss));
    EXPECT_EQ(Git::worktrees(app.location()).size(), 1);
}

}  // namespace
}  // namespace qorv
