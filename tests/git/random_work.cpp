// Random local work is put aside or thrown away, and must come back as it was: every file, and what of it was staged. Where Git
// cannot do that, nothing may be lost. Committing and staging a part of it must leave the rest alone, also when the disk is full.

#include "git/Git.h"
#include "git/committing/Committing.h"
#include "git/committing/Staging.h"
#include "git/rewriting/HeadMove.h"
#include "git/stashes/Stash.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "sound_repository.h"
#include "support/disks.h"
#include "support/random_text.h"

#include <unistd.h>

#include <functional>

namespace qorv {
namespace {

using test::Random;
using test::upTo;

// Names that get in each other's way as files and folders. Those with an "i" are ignored.
const char* const names[] = {"a", "a/b", "a/b/c", "a/i", "d", "d/e", "i", "i/x", " f*", "é"};

// Fixture for work that is moved away and brought back. change makes a mess of files and index,
// filesOnDisk, staged and committed record it as maps, and the tests compare those from before and
// after a step.
class RandomWork : public testing::Test {
   protected:
    // Without a slash, "i" matches at any depth: "i", "i/x" and "a/i". In .git/info/exclude it
    // adds no file to the work itself.
    RandomWork() { repo.write(".git/info/exclude", "i\n"); }

    void putFile(const QString& name) {
        // Clears the way for the folders: for "a/b/c" first "a/b" and then "a" is removed if it is
        // no folder.
        for (QString above = name; above.contains('/');) {
            above = above.section('/', 0, -2);
            if (repo.has(above) && files::info(repo.path(above))->kind != files::Kind::Folder) repo.remove(above);
        }
        if (repo.has(name)) repo.remove(name);
        // Just four texts, so that a file can get back to what is staged or committed.
        repo.write(name, QByteArray::number(upTo(3, random)) + '\n');
        if (upTo(5, random) > 0) return;
        // symlink fails on a name that exists. The target counts from the folder of the link, so
        // "d" can be found only from the top; elsewhere it dangles like "nowhere".
        repo.remove(name);
        EXPECT_EQ(symlink(upTo(1, random) ? "d" : "nowhere", qPrintable(repo.path(name))), 0);
    }
    void change() {
        for (int i = 0; i < 8; i++) {
            const QString name = names[upTo(std::size(names) - 1, random)];
            // Half of the draws, 3 to 5, write a file. The two Git commands may fail where the
            // name is missing, and their status is ignored. --force is for the ignored names,
            // --literal-pathspecs for the star in " f*".
            switch (upTo(5, random)) {
                case 0:
                    if (repo.has(name)) repo.remove(name);
                    break;
                case 1: repo.status({"--literal-pathspecs", "add", "--force", "--", name}); break;
                case 2: repo.status({"--literal-pathspecs", "rm", "-r", "--quiet", "--cached", "--", name}); break;
                default: putFile(name);
            }
        }
    }

    QMap<QString, QString> filesOnDisk() const {
        QMap<QString, QString> all;
        for (const char* name : names) {
            const auto info = files::info(repo.path(name));
            if (!info || info->kind == files::Kind::Folder) continue;
            const auto link = files::linkTarget(repo.path(name));
            // A link counts by its target, which is also what Git stores in its blob. The text is
            // trimmed so that it can be compared with what repo.git returns from cat-file.
            all[name] = link ? *link : repo.read(name).trimmed();
        }
        return all;
    }
    QString index() const { return repo.git({"ls-files", "--stage"}); }

    void expectBack(const QMap<QString, QString>& before) const {
        const QMap<QString, QString> now = filesOnDisk();
        // The recorded texts are never empty, so a missing file, with its empty default, fails
        // here. Files that were not there before are not looked at.
        for (const auto& [name, text] : before.asKeyValueRange()) EXPECT_EQ(now.value(name), text) << qPrintable(name);
    }
    // Each file is there or in the stash.
    void expectNothingLost(const QMap<QString, QString>& before, const QString& stash) const {
        const QMap<QString, QString> now = filesOnDisk();
        for (const auto& [name, text] : before.asKeyValueRange()) {
            if (now.value(name) == text) continue;
            // A stash keeps tracked files in its own tree and untracked ones in that of its third
            // parent: "a/b" is at stash:a/b or at stash^3:a/b.
            const bool inStash = repo.status({"cat-file", "-e", stash + ':' + name}) == 0;
            EXPECT_EQ(repo.git({"cat-file", "blob", stash + (inStash ? ":" : "^3:") + name}), text) << qPrintable(name);
        }
    }

    // `away` takes the work out of sight and names the stash that it is in.
    void expectSurvival(const std::function<QString()>& away, const std::function<void()>& back) {
        int refusals = 0;
        for (int round = 0; round < 12 && !HasFailure(); round++) {
            SCOPED_TRACE(round);
            // Two commits, so that HEAD~1 exists in the first round too.
            for (int i = 0; i < 2; i++) {
                change();
                repo.commit("x");
            }
            change();
            const auto before = filesOnDisk();
            const QString staged = index();
            // Stands until away has returned: if that throws, each file must still be in place or
            // be in the last commit.
            QString stash = "HEAD";
            try {
                stash = away();
                back();
                EXPECT_EQ(index(), staged);
                expectBack(before);
            } catch (const Error&) {
                refusals++;
                expectNothingLost(before, stash);
            }
        }
        // Refusing is allowed, but at least three of the twelve rounds must go all the way, or the
        // test would prove little.
        EXPECT_LT(refusals, 10);
    }

    // Everything that the list of changes shows, or some of it.
    QList<FileChange> ticked() {
        QList<FileChange> changes = repo.allChanges();
        changes.removeIf([this](const FileChange&) { return upTo(1, random) == 0; });
        return changes;
    }
    // Paths with their entries, as `ls-files` and `ls-tree` list them.
    QMap<QString, QString> entries(const QStringList& command) const {
        QMap<QString, QString> all;
        // Git would otherwise write "é" as quoted octal numbers, and the path would not match.
        // What follows the first tab is the key, the mode, hash and stage before it are the value.
        for (const QString& line : repo.git(QStringList{"-c", "core.quotePath=false"} + command).split('\n', Qt::SkipEmptyParts))
            all[line.section('\t', 1)] = line.section('\t', 0, 0);
        return all;
    }
    QMap<QString, QString> committed() const {
        // The 0 stands for the stage that ls-files prints, so that values of committed() and
        // staged() can be compared as they are.
        return entries({"ls-tree", "-r", "--format=%(objectmode) %(objectname) 0%x09%(path)", "HEAD"});
    }
    QMap<QString, QString> staged() const { return entries({"ls-files", "--stage"}); }

    const test::SoundRepository repo;
    const Location here = repo.location();
    Random random{1};
};

// Those that have nothing to do with the given ones, not even as a folder in the place of a file.
QMap<QString, QString> without(QMap<QString, QString> entries, const QStringList& paths) {
    // For the path "a/b" this drops "a", "a/b" and "a/b/c" and keeps "d". Git can't hold a file
    // and a folder of one name, so adding one removes the other.
    entries.removeIf([&](const auto& entry) {
        return std::ranges::any_of(paths, [&](const QString& path) {
            return entry.key() == path || isInside(entry.key(), path) || isInside(path, entry.key());
        });
    });
    return entries;
}

TEST_F(RandomWork, SurvivesAHardReset) {
    HeadMove move;
    const auto reset = [&] {
        move = Git::reset("HEAD~1", ResetMode::hard, here);
        return move.snapshot.value_or("HEAD");
    };
    expectSurvival(reset, [&] { Git::undo(move, here); });
}

TEST_F(RandomWork, IsCommittedAsTicked) {
    int commits = 0;
    for (int round = 0; round < 40 && !HasFailure(); round++) {
        SCOPED_TRACE(round);
        change();
        repo.commit("x");
        change();
        const QList<FileChange> changes = ticked();
        const QStringList paths = WorkingTree::touchedPaths(changes);
        const auto before = filesOnDisk(), last = committed(), index = staged();
        try {
            const WorkingTree::CommitResult result = WorkingTree::commitFiles(changes, "some", false, here);
            commits++;
            EXPECT_EQ(without(committed(), paths), without(last, paths));
            EXPECT_EQ(without(staged(), paths), without(index, paths));
            for (const QString& path : paths) {
                EXPECT_EQ(staged().value(path), committed().value(path)) << qPrintable(path);
                // In the last commit but taken out of the index, as by rm --cached: ticking it
                // commits the removal, though the file may still be on disk.
                const bool wasUntracked = last.contains(path) && !index.contains(path);
                if (wasUntracked)
                    EXPECT_FALSE(committed().contains(path)) << qPrintable(path);
                else if (before.contains(path))
                    EXPECT_EQ(repo.git({"cat-file", "blob", "HEAD:" + path}), before[path]) << qPrintable(path);
            }
            WorkingTree::undoCommit(result, here);
            EXPECT_EQ(committed(), last);
        } catch (const Error&) {
            // A refused commit must leave HEAD and index alone; the files are compared below in
            // either case.
            EXPECT_EQ(committed(), last);
            EXPECT_EQ(staged(), index);
        }
        EXPECT_EQ(filesOnDisk(), before);
    }
    EXPECT_GT(commits, 20);
}

TEST_F(RandomWork, IsStagedAsTicked) {
    for (int round = 0; round < 40 && !HasFailure(); round++) {
        SCOPED_TRACE(round);
        change();
        repo.commit("x");
        change();
        const QList<FileChange> changes = ticked();
        const QStringList paths = WorkingTree::touchedPaths(changes);
        const auto before = filesOnDisk(), last = committed(), index = staged();
        // Both operations start from the same index, as writeIndexEntries puts it back after each.
        for (const auto operation : {WorkingTree::stage, WorkingTree::unstage}) {
            const WorkingTree::IndexSnapshot step = operation(changes, here);
            EXPECT_EQ(without(staged(), paths), without(index, paths));
            if (operation == WorkingTree::unstage)
                for (const QString& path : paths) EXPECT_EQ(staged().value(path), last.value(path)) << qPrintable(path);
            WorkingTree::writeIndexEntries(step.before, here);
            EXPECT_EQ(staged(), index);
        }
        EXPECT_EQ(filesOnDisk(), before);
    }
}

TEST_F(RandomWork, SurvivesAFullDisk) {
    if (!test::canMount()) GTEST_SKIP();
    const test::SmallDisk disk(4'000'000);
    repo.write("old", QByteArray(20'000, 'x'));
    repo.commit("base");
    repo.git({"clone", "--quiet", repo.path(), disk.path("repo")});
    const Location small = disk.location().child("repo");
    const auto status = [&] { return Git::run({"status", "--porcelain"}, small); };
    const auto tip = [&] { return Git::run({"rev-parse", "HEAD"}, small); };
    int commits = 0;
    for (int pages = 0; pages < 60 && commits < 4; pages++) {
        SCOPED_TRACE(pages);
        QByteArray noise(20'000, 0);               // does not shrink when Git packs it
        for (char& byte : noise) byte = char(random());
        disk.write("repo/old", noise);
        disk.write("repo/new " + QString::number(pages), noise);
        const QString before = status(), last = tip();
        const QList<FileChange> changes = Git::status({}, false, small).changes;
        disk.fill();
        const qint64 size = files::info(disk.path("filler"))->size;
        // Gives back one page more in each round: nothing in round 0, 20,480 bytes in round 5,
        // hardly more than one of the two files. So the space runs out at ever later points of the
        // commit, until it fits.
        EXPECT_EQ(truncate(qPrintable(disk.path("filler")), size - 4096 * pages), 0);
        try {
            const WorkingTree::CommitResult result = WorkingTree::commitFiles(changes, "full", false, small);
            commits++;
            disk.remove("filler");
            EXPECT_NE(tip(), last);
            // The commit may stand though the index could not follow on the full disk. That is
            // made up for once there is room, and only then must the status be empty.
            WorkingTree::resetIndex(result.outdated, small);
            EXPECT_EQ(status(), "");
        } catch (const Error&) {
            disk.remove("filler");
            EXPECT_EQ(tip(), last);
            EXPECT_EQ(status(), before);
        }
    }
    EXPECT_EQ(commits, 4);
    // Objects left behind by commits that failed are no damage, hence --no-dangling.
    EXPECT_EQ(Git::run({"fsck", "--no-dangling", "--no-progress"}, small), "");
}

TEST_F(RandomWork, SurvivesTheStash) {
    std::optional<StashEntry> entry;
    const auto stash = [&] {
        // With nothing to stash there is no entry: pop then does nothing, and the files are still
        // in place.
        entry = Git::stash("", upTo(1, random), here);
        return entry ? entry->hash : "HEAD";
    };
    const auto pop = [&] {
        if (entry) Git::applyStash(*entry, true, here);
    };
    expectSurvival(stash, pop);
}

}  // namespace
}  // namespace qorv
