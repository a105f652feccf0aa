// Random merges, resolutions and choices, in repositories with a submodule, files that are not checked out, ignored ones and odd
// attributes. Each commit must have the tree that plain Git makes of the same choice.
//
// QORV_COMMITS_SEED makes another run, or repeats one.

#include "git/committing/Committing.h"
#include "git/leaving_out.h"
#include "sound_repository.h"

#include <gtest/gtest.h>

#include <random>

namespace qorv {
namespace {

using Kind = FileChange::Kind;

// Makes random edits, commits a random part of them through WorkingTree, and compares the tree
// with the one that plain Git makes in a copy. SetUp makes the base; the test gives "side" and
// "main" a commit each, commits twice from new edits, then merges "side", settles the conflicts
// and commits that too. edit() changes the files, commitSome() chooses and compares, and
// expected() does Git's part. All choices come from one generator, so a single draw more or less
// changes everything after it for the same seed.
class RandomCommits : public testing::TestWithParam<int> {
   protected:
    bool chance(int percent) { return int(random() % 100) < percent; }

    // Only the second and the eighth line vary, so a file can have two separate changes of which
    // one is picked.
    static QByteArray text(const char* second, const char* eighth) {
        return QByteArray("1\n") + second + "\n3\n4\n5\n6\n7\n" + eighth + "\n9\n";
    }
    void edit(const char* mark) {
        for (const char* name : names)
            if (chance(40) && repo.has(name)) repo.write(name, text(mark, chance(50) ? mark : "8"));
        if (chance(30)) repo.write(QString("new ") + mark, mark);
        if (chance(30) && repo.has("gone")) repo.remove("gone");
        if (chance(40)) repo.git({"-C", "part", "checkout", "--quiet", parts[int(random() % 3)]});
    }

    // What plain Git makes of it, in a copy.
    QString expected(const QStringList& added, const QMap<QString, QByteArray>& contents, bool isMerge) const {
        // The folder is replaced by a full copy, with the index and any merge under way, so the
        // commit here leaves `repo` alone.
        const test::Repository copy;
        EXPECT_EQ(system(qPrintable("rm -rf '" + copy.path() + "' && cp -a '" + repo.path() + "' '" + copy.path() + "'")), 0);
        // Drops what was staged but not chosen. A merge needs its index, which has what Git has
        // joined.
        if (!isMerge) copy.git({"reset", "--quiet"});
        for (const auto& [path, bytes] : contents.asKeyValueRange()) copy.write(path, bytes);
        // One of the names has characters of a pattern, hence the literal paths. --force is for
        // the ignored file, --all for deleted ones.
        for (const QString& path : added) copy.git({"--literal-pathspecs", "add", "--force", "--all", "--", path});
        copy.git({"commit", "--quiet", "--allow-empty", "--message=Expected"});
        return copy.git({"rev-parse", "HEAD^{tree}"});
    }

    void commitSome(bool isMerge) {
        QList<FileChange> whole;
        QList<WorkingTree::PartialFile> partial;
        QStringList added;
        QMap<QString, QByteArray> contents;
        for (const FileChange& change : repo.allChanges()) {
            // Joined by Git without anything left to do, so it belongs to the merge whatever the
            // dice say.
            const bool isMerged = isMerge && change.worktreeState == u' ';
            // Conflicts can't be left out of a merge commit, so they are chosen in any case.
            if (!isMerged && !chance(70) && change.kind != Kind::conflicted) continue;
            const bool isEdited = change.kind == Kind::modified && change.worktreeState == u'M' && change.indexState == u' ' &&
                                  !change.isSubmodule;
            // Only where the eighth line is "8" in HEAD and "edit" on disk do the two lines left
            // out below exist.
            const auto canPick = [&] {
                return repo.read(change.path).contains("\nedit\n9") &&
                       repo.git({"show", "HEAD:" + change.path}).contains("\n8\n9");
            };
            if (isEdited && chance(50) && canPick()) {
                partial.append({change, test::leavingOut({{true, 7, "8"}, {false, 7, "edit"}}, change, repo.location())});
                // The same choice made by hand for the copy: the eighth line, index 7, goes back
                // to "8". A second line "edit" isn't hit, as "3" follows it.
                contents[change.path] = repo.read(change.path).replace("\nedit\n9", "\n8\n9");
            } else {
                whole.append(change);
            }
            // Git knows by itself what the merge has staged.
            const bool isSubmoduleOfMerge = isMerge && change.isSubmodule && change.indexState != u' ';
            if (!isMerged && !isSubmoduleOfMerge) added.append(change.path);
            // Without the old path, the copy would keep the file under both names.
            if (!isMerge && change.oldPath) added.append(*change.oldPath);
        }
        if (whole.isEmpty() && partial.isEmpty()) return;
        const QString tree = expected(added, contents, isMerge);
        // Such a choice changes nothing. A merge is committed even then, for its second parent.
        if (tree == repo.git({"rev-parse", "HEAD^{tree}"}) && !isMerge) return;
        if (isMerge)
            WorkingTree::commitMerge(whole, partial, "Merge", repo.location());
        else
            WorkingTree::commitPartial(whole, partial, "Some", false, repo.location());
        // Compares the trees by path, mode and contents. The commits themselves would differ
        // anyway, by their messages.
        EXPECT_EQ(repo.git({"diff", "--raw", tree, "HEAD"}), "") << "seed " << seed;
    }

    void SetUp() override {
        seed = qEnvironmentVariableIntValue("QORV_COMMITS_SEED");
        // 0 also stands for an unset variable, so it can't be chosen as a seed.
        if (seed == 0) seed = GetParam();
        random.seed(seed);
        for (const char* text : {"1", "2", "3"}) parts.append(part.commit(text, "x", text));
        // With -merge Git doesn't join the file by lines, so changes on both sides are a conflict.
        repo.write(".gitattributes", "crlf text eol=crlf\nkept -merge\n");
        repo.write(".gitignore", "*.log\n");
        for (const char* name : names) repo.write(name, text("2", "8"));
        repo.write("gone", "gone\n");
        repo.write("out/x", "1\n");
        repo.git({"clone", "--quiet", part.path(), repo.path("part")});
        repo.git({"-C", "part", "checkout", "--quiet", parts[0]});
        // --force, as build.log is ignored but has to be in the base.
        repo.git({"add", "--force", "."});
        repo.commit("base");
    }
    void TearDown() override { repo.remove("part"); }

    static constexpr const char* names[] = {"a", "build.log", "crlf", "in/-[b]*", "kept", "ünï 'x'"};
    int seed = 0;
    std::mt19937 random;
    const test::Repository part;
    QStringList parts;
    const test::SoundRepository repo;
};

TEST_P(RandomCommits, AreWhatGitMakesOfTheSameChoice) {
    repo.git({"switch", "--quiet", "-c", "side"});
    edit("theirs");
    repo.write("out/x", "theirs\n");
    // Takes only files Git knows already, so a new one stays untracked.
    repo.git({"add", "--update"});
    if (chance(40)) repo.git({"rm", "--quiet", "--cached", "build.log"});
    repo.git({"commit", "--quiet", "--message=theirs"});
    repo.git({"checkout", "--quiet", "--force", "main"});
    // Checking out a branch doesn't move the submodule's own folder, so that is done by hand.
    repo.git({"-C", "part", "checkout", "--quiet", parts[0]});
    if (chance(50)) edit("ours");
    repo.git({"add", "--update"});
    repo.git({"commit", "--quiet", "--allow-empty", "--message=ours"});
    if (chance(50)) repo.git({"sparse-checkout", "set", "--no-cone", "/*", "!/out/"});

    for (int i = 0; i < 2; i++) {
        edit("edit");
        if (chance(40)) repo.git({"add", "a"});
        commitSome(false);
    }
    // The merge should start without edits. A stash leaves the submodule where it is, hence the
    // next line.
    repo.git({"stash", "--quiet"});
    repo.git({"-C", "part", "checkout", "--quiet", repo.git({"rev-parse", "HEAD:part"})});
    const QString merge = "git -C '" + repo.path() + "' merge --no-commit --no-ff side >/dev/null 2>&1";
    const bool hasConflicts = system(qPrintable(merge)) != 0;
    // Git has made no merge to finish, so there is nothing to commit.
    if (!repo.has(".git/MERGE_HEAD")) return;
    for (const FileChange& change : repo.allChanges())
        if (hasConflicts && change.kind == Kind::conflicted && change.path != "part")
            repo.write(change.path, text("both", "both"));
    if (chance(60)) edit("edit");
    if (chance(50)) repo.write("build.log", "made again\n");
    commitSome(true);
}

// The end isn't included: seeds 1 to 12.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomCommits, testing::Range(1, 13));

}  // namespace
}  // namespace qorv
