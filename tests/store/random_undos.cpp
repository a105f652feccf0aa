// Some random actions on random history and local work, and then Ctrl+Z for each: it brings back what was there before.
//
// QORV_MOVES_SEED begins at another random number, QORV_MOVES makes more rounds.

#include "git/branches/GitRef.h"
#include "git/branches/History.h"
#include "git/rewriting/HeadMove.h"
#include "model/Project.h"
#include "platform/text/text.h"
#include "store/IgnoringFiles.h"
#include "store/RenamingFiles.h"
#include "store/RollingBack.h"
#include "store/Staging.h"
#include "store/UndoItem.h"
#include "store/branches/Branches.h"
#include "store/rewriting/Dropping.h"
#include "store/rewriting/Merging.h"
#include "store/rewriting/Picking.h"
#include "store/rewriting/Resetting.h"
#include "store/stashes/Stashes.h"
#include "store/syncing_fixture.h"
#include "support/random_text.h"

#include <vector>

namespace qorv {
namespace {

using test::upTo;

// begin() builds a repository from a seed, act() does one random thing to it, and state() puts all
// that an undo has to bring back into one string. The test keeps these strings by the size of the
// undo stack and compares them on the way back.
class RandomUndos : public test::SyncingTest {
   protected:
    void edit() {
        const QString name = names[upTo(int(names.size()) - 1, random)];
        if (!repository.has(name)) return;
        QByteArrayList lines = repository.read(name).split('\n');
        // The files end with '\n', so the last piece is empty and size - 2 is the last real line.
        // The number makes each edit differ from the others.
        lines[upTo(int(lines.size()) - 2, random)] = "edit " + QByteArray::number(last++);
        repository.write(name, lines.join('\n'));
    }
    void commits() {
        for (int i = 0; i < 2; i++) {
            edit();
            repository.commit("x");
        }
    }
    // "side" and the branch that is checked out, both from one commit, and some local work.
    void begin(int seed) {
        // Seeding and counting begin anew for each round, so a round doesn't depend on those
        // before it. If seed 5 fails, QORV_MOVES_SEED=5 with QORV_MOVES=1 runs just that one.
        random.seed(unsigned(seed));
        last = 0;
        while (store->dialog.peek()) {             // of the round before
            store->answerDialog(false);
            settle();
        }
        // Goes first, because it also ends a merge with conflicts, with which Git would refuse to
        // switch branches.
        repository.git({"reset", "--quiet", "--hard"});
        repository.git({"clean", "--quiet", "--force", "-d", "-x"});
        repository.git({"stash", "clear"});
        const QString branch = fill("main%1", seed);
        // The history starts without a parent, and the seed in the name gives each round a branch
        // of its own.
        repository.git({"switch", "--quiet", "--orphan", branch});
        for (const char* name : names) {
            QByteArray lines;
            for (int i = 0; i < 30; i++) lines += "line " + QByteArray::number(last++) + '\n';
            repository.commit("x", name, lines);
        }
        // The branch may be left from the round before, and is then moved here.
        repository.git({"switch", "--quiet", "--force-create", "side"});
        commits();
        // Kept as an id, so that the commit can still be picked after the branch was removed.
        side = repository.git({"rev-parse", "HEAD"});
        repository.git({"switch", "--quiet", branch});
        commits();
        // Up to three edits, each followed by staging everything one time in three, so a file can
        // have staged and unstaged changes at once.
        for (int i = upTo(3, random); i > 0; i--) {
            edit();
            if (upTo(2, random) == 0) repository.git({"add", "--all"});
        }
        // The size of the stack is the key of the states, so each round has to start from an empty
        // one.
        store->undoStack.clear();
        refresh(*project);
    }

    QString state() const {
        QString text;
        for (const QStringList& command : QList<QStringList>{{"for-each-ref", "refs/heads/side"},
                                                             {"log", "--format=%H %D", "--max-count=1"},
                                                             {"ls-files", "--stage"},
                                                             {"status", "--porcelain", "--untracked-files=all"}})
            text += repository.git(command) + '\n';
        // The status tells that a file differs but not what is in it, so the contents are added.
        // Without an exclude option, --others lists ignored files too.
        for (const QString& path : repository.git({"ls-files", "--cached", "--others"}).split('\n'))
            if (repository.has(path)) text += path + ":\n" + QString::fromUtf8(repository.read(path));
        return text;
    }

    void act() {
        const auto commits = Git::log({"HEAD"}, 4, repository.location());
        const QList<FileChange> changes = project->allChanges();
        const QString name = fill("new%1", last++);
        switch (upTo(11, random)) {
            case 0: Merging::merge(*store, *project, {"refs/heads/side", "side"}); break;
            case 1: Merging::rebase(*store, *project, {"refs/heads/side", "side"}); break;
            case 2: Picking::revert(*store, *project, commits.mid(upTo(1, random), 1)); break;
            case 3: Picking::cherryPick(*store, *project, Git::log({side}, 1, repository.location())); break;
            case 4: Dropping::confirm(*store, *project, commits[upTo(1, random)]); break;
            // Index 0 is the commit that is checked out, so this goes back by one or two.
            case 5: Resetting::confirm(*store, *project, commits[1 + upTo(1, random)]); break;
            case 6: Stashes::ask(*store, *project); break;
            case 7: RollingBack::rollBack(*store, {{project, changes.mid(0, 1)}}); break;
            // Once "a" has been renamed, it is the turn of the folder "c", and the flag is true
            // only for that.
            case 8: RenamingFiles::rename(*store, repository.has("a") ? "a" : "c", name, !repository.has("a"), *project); break;
            case 9: IgnoringFiles::stopTracking(*store, "b", false, *project); break;
            case 10: Branches::remove(*store, *project, {.name = "refs/heads/side", .shortName = "side"}); break;
            default:
                if (!changes.isEmpty()) Staging::stageFiles(*store, {{project, changes.mid(0, 1)}}, true);
        }
        settle();
        // One action can ask several times in a row. The limit ends the loop even if a dialog
        // stays open.
        for (int i = 0; i < 3 && store->dialog.peek(); i++) {               // "Stash and Go On" comes second
            if (!store->dialog.peek()->choices.empty()) store->pickDialogChoice(int(ResetMode::hard) + upTo(1, random));
            confirm();
        }
    }
    // Conflicts count by themselves, as they can be there without an operation, for instance after
    // a stash was applied.
    bool hasStopped() const { return project->status.peek().operation || project->status.peek().conflictCount() > 0; }

    const std::vector<const char*> names = {"a", "b", "c/d", "c/e", "f g"};
    test::Random random;
    QString side;                                  // commit
    int last = 0;                                  // number that was used
};

TEST_F(RandomUndos, BringBackWhatWasThere) {
    const int first = qEnvironmentVariableIntValue("QORV_MOVES_SEED"), more = qEnvironmentVariableIntValue("QORV_MOVES");
    repository.commit("First", "first", "1\n");
    open({}, {});
    // Eight rounds unless QORV_MOVES gives a number: 3 with a first seed of 5 runs 5, 6 and 7.
    for (int seed = first; seed < first + (more ? more : 8) && !HasFailure(); seed++) {
        SCOPED_TRACE(seed);
        begin(seed);
        QMap<qsizetype, QString> states;             // by the number of steps that can be taken back
        for (int i = 0; i < 4 && !hasStopped(); i++) {
            // An action that adds no step leaves the size as it was, so the next state replaces
            // this one. What is kept is the state right before the step that was added at that
            // size.
            states[store->undoStack.size()] = state();
            act();
            // The rest is in the stash.
            if (toast().contains("clashes with it") || toast().startsWith("What fits is back")) states.clear();
        }
        if (const auto stopped = project->status.peek().operation) Git::abortOperation(*stopped, repository.location());
        while (!hasStopped() && !store->undoStack.empty()) {
            const auto steps = store->undoStack.size();
            const QString now = state();
            undo();
            // Either sign is enough: the step is still on the stack, or the message says so. A
            // refused undo must not have changed anything.
            const bool isRefused = store->undoStack.size() == steps || toast().startsWith("Not undone");
            if (isRefused) EXPECT_EQ(state(), now);
            // After an undo that was refused or left something out, the earlier states can't be
            // expected any more.
            if (isRefused || toast().startsWith("Undone, except")) break;
            // With two steps on the stack, the undo leaves one, and the state has to be that from
            // before the second action. There is none to compare with if the states were cleared.
            if (const auto before = states.find(store->undoStack.size()); before != states.end()) EXPECT_EQ(state(), *before);
        }
    }
}

}  // namespace
}  // namespace qorv
