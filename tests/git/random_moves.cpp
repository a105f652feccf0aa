// Random history is joined, replayed and reset beside random local work. Taken back, refused or aborted, all is as it was; and
// where it has gone through conflicts, no line is lost that was never committed.
//
// QORV_MOVES_SEED begins at another random number, QORV_MOVES makes more rounds.

#include "git/Git.h"
#include "git/Repositories.h"
#include "git/branches/HeadMove.h"
#include "git/branches/Merging.h"
#include "git/branches/Replaying.h"
#include "git/committing/Committing.h"
#include "git/committing/Continuing.h"
#include "sound_repository.h"
#include "support/random_text.h"

namespace qorv {
namespace {

using test::Random;
using test::upTo;

class RandomMoves : public testing::Test {
   protected:
    // Each line that is ever written is another one, since no merge can tell equal ones apart.
    void edit(bool isLocal) {
        static const char* const names[] = {"a", "b", "c/d", "c/e", "f g"};
        const QString name = names[upTo(4, random)];
        QByteArrayList lines = repo.has(name) ? repo.read(name).split('\n') : QByteArrayList();
        if (!lines.isEmpty() && !isLocal && upTo(6, random) == 0) return repo.remove(name);
        if (lines.isEmpty())
            for (int i = 0; i < 30; i++) lines.append("line " + QByteArray::number(last++));
        lines[upTo(int(lines.size()) - 2, random)] = (isLocal ? "own " : "edit ") + QByteArray::number(last++) + ';';
        repo.write(name, lines.join('\n'));
        if (isLocal && upTo(2, random) == 0) repo.git({"add", "--", name});
    }
    void commits() {
        for (int i = upTo(2, random) + 1; i > 0; i--) {
            edit(false);
            repo.commit("x");
        }
    }
    // "side" and the branch that is checked out, both from one commit, and some local work.
    void begin() {
        repo.git({"switch", "--quiet", "--orphan", fill("main%1", last++)});
        repo.git({"clean", "--quiet", "--force", "-d"});
        for (int i = 0; i < 3; i++) edit(false);
        repo.commit("base");
        const QString branch = repo.git({"branch", "--show-current"});
        repo.git({"switch", "--quiet", "--force-create", "side"});
        commits();
        repo.git({"switch", "--quiet", branch});
        commits();
        repo.commit("last", "last", "1\n");
        for (int i = upTo(4, random); i > 0; i--) edit(true);
    }
    HeadMove move() {
        const bool autostash = upTo(3, random) > 0;
        const QString before = repo.git({"rev-parse", "HEAD~1"}), side = repo.git({"rev-parse", "side"});
        switch (const int kind = upTo(8, random)) {
            case 0: return Git::merge("refs/heads/side", autostash, here).move;
            case 1: return Git::rebase("refs/heads/side", autostash, here);
            case 2: return Git::dropCommit(before, autostash, here);
            case 3: return Git::cherryPick({side}, here);
            case 4: return Git::revert({before}, here);
            default: return Git::reset(upTo(1, random) ? side : before, ResetMode(kind - 5), here);
        }
    }

    std::optional<RepoOperation> operation() const { return Git::currentOperation(here.child(".git")); }
    void goOn(RepoOperation stopped) {
        for (int i = 0; i < 9 && operation(); i++) {
            for (const QString& path : Git::unmergedFiles(here)) repo.git({"add", "--all", "--", path});
            try {
                if (stopped == RepoOperation::merge) WorkingTree::commitMerge({}, {}, "Merge", here);
                else if (upTo(2, random) == 0 || Git::bringsNothingNew(here)) Git::skip(stopped, here);
                else WorkingTree::continueWith({}, stopped, here);
            } catch (const Error&) {               // at the next conflict
            }
        }
        EXPECT_FALSE(operation());
    }

    QStringList stashes() const { return repo.git({"stash", "list", "--format=%H"}).split('\n', Qt::SkipEmptyParts); }
    void expectNothingLost(const QString& before) const {
        QString all = repo.state() + repo.git({"diff", "--cached"});
        for (const QString& stash : stashes()) all += repo.git({"diff", stash + "^1", stash}) + repo.git({"show", stash + "^2"});
        for (const QString& line : before.split('\n'))
            if (line.startsWith("own ")) EXPECT_TRUE(all.contains(line)) << qPrintable(line);
    }

    const test::SoundRepository repo;
    const Location here = repo.location();
    Random random;
    int last = 0;                                  // number that was used
};

TEST_F(RandomMoves, LoseNoLocalWork) {
    const int first = qEnvironmentVariableIntValue("QORV_MOVES_SEED"), more = qEnvironmentVariableIntValue("QORV_MOVES");
    for (int seed = first; seed < first + (more ? more : 24) && !HasFailure(); seed++) {
        SCOPED_TRACE(seed);
        random.seed(unsigned(seed));
        begin();
        const QString head = repo.head(), state = repo.state();
        bool isBack = true;
        try {
            const HeadMove done = move();
            isBack = stashes().isEmpty();          // else some of it clashes
            if (isBack) Git::undo(done, here);
        } catch (const Error&) {
            const auto stopped = operation();
            isBack = !stopped || upTo(1, random);
            if (stopped) isBack ? void(Git::abortOperation(*stopped, here)) : goOn(*stopped);
        }
        if (isBack) {
            EXPECT_EQ(repo.head(), head);
            EXPECT_EQ(repo.state(), state);
            EXPECT_EQ(stashes(), QStringList());
        }
        expectNothingLost(state);
        repo.git({"reset", "--quiet", "--hard"});
        repo.git({"stash", "clear"});
    }
}

}  // namespace
}  // namespace qorv
