// Random local work is put aside or thrown away, and must come back as it was: every file, and what of it was staged. Where Git
// cannot do that, nothing may be lost.

#include "git/Git.h"
#include "git/HeadMove.h"
#include "git/Stash.h"
#include "platform/files.h"
#include "sound_repository.h"
#include "support/random_text.h"

#include <unistd.h>

#include <functional>

namespace qorv {
namespace {

using test::Random;
using test::upTo;

// Names that get in each other's way as files and folders. Those with an "i" are ignored.
const char* const names[] = {"a", "a/b", "a/b/c", "a/i", "d", "d/e", "i", "i/x", " f*", "é"};

class RandomWork : public testing::Test {
   protected:
    RandomWork() { repo.write(".git/info/exclude", "i\n"); }

    void putFile(const QString& name) {
        for (QString above = name; above.contains('/');) {
            above = above.section('/', 0, -2);
            if (repo.has(above) && files::info(repo.path(above))->kind != files::Kind::Folder) repo.remove(above);
        }
        if (repo.has(name)) repo.remove(name);
        repo.write(name, QByteArray::number(upTo(3, random)) + '\n');
        if (upTo(5, random) > 0) return;
        repo.remove(name);
        EXPECT_EQ(symlink(upTo(1, random) ? "d" : "nowhere", qPrintable(repo.path(name))), 0);
    }
    void change() {
        for (int i = 0; i < 8; i++) {
            const QString name = names[upTo(std::size(names) - 1, random)];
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
            all[name] = link ? *link : repo.read(name).trimmed();
        }
        return all;
    }
    QString index() const { return repo.git({"ls-files", "--stage"}); }

    void expectBack(const QMap<QString, QString>& before) const {
        const QMap<QString, QString> now = filesOnDisk();
        for (const auto& [name, text] : before.asKeyValueRange()) EXPECT_EQ(now.value(name), text) << qPrintable(name);
    }
    // Each file is there or in the stash.
    void expectNothingLost(const QMap<QString, QString>& before, const QString& stash) const {
        const QMap<QString, QString> now = filesOnDisk();
        for (const auto& [name, text] : before.asKeyValueRange()) {
            if (now.value(name) == text) continue;
            const bool inStash = repo.status({"cat-file", "-e", stash + ':' + name}) == 0;
            EXPECT_EQ(repo.git({"cat-file", "blob", stash + (inStash ? ":" : "^3:") + name}), text) << qPrintable(name);
        }
    }

    // `away` takes the work out of sight and names the stash that it is in.
    void expectSurvival(const std::function<QString()>& away, const std::function<void()>& back) {
        int refusals = 0;
        for (int round = 0; round < 12 && !HasFailure(); round++) {
            SCOPED_TRACE(round);
            for (int i = 0; i < 2; i++) {
                change();
                repo.commit("x");
            }
            change();
            const auto before = filesOnDisk();
            const QString staged = index();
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
        EXPECT_LT(refusals, 10);
    }

    const test::SoundRepository repo;
    const Location here = repo.location();
    Random random{1};
};

TEST_F(RandomWork, SurvivesAHardReset) {
    HeadMove move;
    const auto reset = [&] {
        move = Git::reset("HEAD~1", ResetMode::hard, here);
        return move.snapshot.value_or("HEAD");
    };
    expectSurvival(reset, [&] { Git::undo(move, here); });
}

TEST_F(RandomWork, SurvivesTheStash) {
    std::optional<StashEntry> entry;
    const auto stash = [&] {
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
