/*
 * Checks what Git::changesSince and Git::combinedChanges report, on real repositories. The
 * overloads of `shown` turn results into short texts, files with their commits building on plain
 * changes, so that a test compares whole lists, order included. Commits in an unbroken row should
 * give one comparison, scattered ones a comparison per file that follows renames.
 */
#include "git/history/CombinedChanges.h"

#include "git/Git.h"
#include "git/branches/History.h"
#include "git/history/Changes.h"
#include "support/repository.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using test::Repository;

const QByteArray text = "1\n2\n3\n4\n5\n6\n7\n8\n";

// "renamed old>new +1 -0"
QString shown(const FileChange& change) {
    // Indexed by the number of the kind, so the order must be that of FileChange::Kind.
    static const QStringList kinds = {"modified", "added", "deleted", "renamed", "untracked", "conflicted"};
    const auto count = [](std::optional<int> lines) { return lines ? QString::number(*lines) : QString("?"); };
    return kinds[int(change.kind)] + ' ' + (change.oldPath ? *change.oldPath + '>' : QString()) + change.path + " +" +
           count(change.additions) + " -" + count(change.deletions);
}

QStringList shown(const QList<FileChange>& changes) {
    QStringList all;
    for (const FileChange& change : changes) all.append(shown(change));
    return all;
}

TEST(ChangesSince, IncludeNewFilesOfTheWorkingTree) {
    const Repository repo;
    repo.commit("first", "file10", "1\n2\n");
    const QString second = repo.commit("second", "file9", "1\n");
    repo.write("file10", "1\n");
    repo.write("B.txt", "1\n2\n3");
    repo.write("a.txt", "");
    // The length is given because the text would otherwise end at the zero byte. That byte makes
    // the file binary for Git, hence the question marks instead of counts.
    repo.write("picture", QByteArray("a\0b", 3));
    repo.git({"rm", "--quiet", "--cached", "file9"});  // still there, and no new file
    // The order ignores case and reads numbers as numbers: a.txt before B.txt, file9 before
    // file10. The last line of B.txt counts although no line break ends it.
    EXPECT_THAT(shown(Git::changesSince("HEAD", {}, repo.location())),
                testing::ElementsAre("untracked a.txt +0 -0", "untracked B.txt +3 -0", "deleted file9 +0 -1",
                                     "modified file10 +0 -1", "untracked picture +? -?"));
    EXPECT_THAT(shown(Git::changesSince("HEAD~1", second, repo.location())), testing::ElementsAre("added file9 +1 -0"));
    EXPECT_THROW(Git::changesSince("nowhere", {}, repo.location()), Git::Failure);
    // Something that looks like an option must be refused as a revision. Git would take this one
    // as the name of a file to write to.
    EXPECT_THROW(Git::changesSince("HEAD", "--output=x", repo.location()), Git::Failure);
}

QStringList shown(const QList<Git::CombinedFile>& files) {
    QStringList all;
    for (const Git::CombinedFile& file : files)
        all.append(shown(file.change) + ' ' + file.before.value_or("root") + ".." + file.after);
    return all;
}

TEST(CombinedChanges, OfAnUnbrokenRowAreOneComparison) {
    const Repository repo;
    repo.commit("first", "a", text);
    repo.commit("second", "a", text + "9\n");
    const QString last = repo.commit("third", "a", text);
    const QList<Commit> all = Git::log({}, 10, repo.location());
    // The ninth line comes with the second commit and goes with the third, so 8 lines are left.
    // The two newest commits alone cancel each other out, and the list is empty.
    EXPECT_THAT(shown(Git::combinedChanges(all, repo.location())), testing::ElementsAre("added a +8 -0 root.." + last));
    EXPECT_THAT(shown(Git::combinedChanges(all.first(2), repo.location())), testing::ElementsAre());
    EXPECT_TRUE(Git::combinedChanges({}, repo.location()).isEmpty());
}

TEST(CombinedChanges, OfScatteredCommitsFollowEachFile) {
    const Repository repo;
    const QString root = repo.commit("root", "old [a]", text);
    repo.git({"mv", "old [a]", "new [a]"});
    // As a pattern, "old [a]" would match this name too. The decoy shows up if paths are not taken
    // literally.
    repo.write("old a", "decoy\n");
    const QString moved = repo.commit("move", "twice", "1\n");
    const QString between = repo.commit("left out", "between", "x");
    const QString changed = repo.commit("change", "new [a]", text + "9\n");
    repo.commit("left out too", "between", "y");
    const QString last = repo.commit("last", "twice", "2\n");

    QList<Commit> chosen = Git::log({}, 10, repo.location());
    chosen.removeIf([](const Commit& commit) { return commit.subject.startsWith("left"); });
    // The log begins with the newest, so these are "last", "change" and "move". The renamed file
    // is compared from before its move up to "change", each other file up to the commit that
    // touched it last.
    EXPECT_THAT(shown(Git::combinedChanges(chosen.first(3), repo.location())),
                testing::ElementsAre("renamed old [a]>new [a] +1 -0 " + root + ".." + changed,
                                     "added old a +1 -0 " + root + ".." + moved, "added twice +1 -0 " + root + ".." + last));
    // Without the move nothing connects the two names, so they are separate files. "change" is
    // compared with its parent, which is not among the chosen.
    EXPECT_THAT(shown(Git::combinedChanges({chosen[1], chosen[3]}, repo.location())),
                testing::ElementsAre("modified new [a] +1 -0 " + between + ".." + changed, "added old [a] +8 -0 root.." + root));
}

TEST(CombinedChanges, TakeAnyNumberOfFiles) {
    const Repository repo;
    repo.commit("root");
    for (int i = 0; i < 450; i++) repo.write(QString("file%1").arg(i), "1\n");
    repo.commit("many");
    repo.commit("left out");
    repo.commit("other", "other", "1\n");
    QList<Commit> chosen = Git::log({}, 10, repo.location());
    // 450 files of "many" and one of "other". The commit left out between them keeps this from
    // being a single comparison.
    EXPECT_EQ(Git::combinedChanges({chosen[0], chosen[2]}, repo.location()).size(), 451);
}

}  // namespace
}  // namespace qorv
