// Random history is joined, replayed and reset beside random local work, while hooks and somebody else write into the same files.
// Plain Git does the same in a copy: both must agree. Taken back or aborted, all is as it was, with what was written since. No
// line is lost that was never committed.
//
// QORV_MOVES_SEED begins at another random number, QORV_MOVES makes more rounds.

#include "git/Git.h"
#include "git/branches/LocalChanges.h"
#include "git/committing/Committing.h"
#include "git/committing/Continuing.h"
#include "git/rewriting/HeadMove.h"
#include "git/rewriting/Merging.h"
#include "git/rewriting/Replaying.h"
#include "git/rewriting/StoppedMove.h"
#include "sound_repository.h"
#include "support/random_text.h"

#include <sys/stat.h>

namespace qorv {
namespace {

using test::upTo;

// The literal 4 in the draws below is the last index of this array, so another name needs those
// changed too. "c/d" and "c/e" share a folder, and the space in "f g" is why the hook script
// quotes its file.
const char* const names[] = {"a", "b", "c/d", "c/e", "f g"};

// One round for one seed. The constructor builds the history and copies it to the twin, begin
// takes the same step in both, then repo alone goes on, is aborted or undone, and
// expectNothingLost looks for the lines in own. All choices come from one generator in a fixed
// order, so a seed repeats its round, and an additional draw shifts those after it.
class Round {
   public:
    explicit Round(unsigned seed) : random(seed) {
        for (const char* name : names) edit(name, false);
        repo.commit("base");
        repo.git({"switch", "--quiet", "-c", "side"});
        commits();
        repo.git({"switch", "--quiet", "main"});
        commits();
        // With this commit on top, HEAD~1 is a random commit of main, and side..main~1 holds one
        // to three commits to revert. The side branch does not touch this file.
        repo.commit("last", "last", "1\n");
        if (upTo(3, random) == 0) repo.git({"config", "rebase.backend", "apply"});
        if (upTo(2, random) == 0) letAHookWrite();
        typeOn(4);
        before = repo.state();
        twin.remove(".git");
        process::run({.program = "/bin/cp", .args = {"-a", repo.path() + "/.", twin.path()}});
        twin.status({"update-index", "-q", "--refresh"});    // or Git takes the copies for changed files
    }

    void run() {
        HeadMove done;
        if (!begin(done)) return;
        const auto stopped = operation();
        // A move that ran through is undone. One that stopped is aborted or gone on with, at an
        // even chance; isBack is false only for the latter.
        const bool isBack = !stopped || upTo(1, random);
        const bool hasTyped = upTo(2, random) > 0 && typeOn(3);
        if (stopped && !isBack) done = goOn(*stopped);
        const bool isAborted = stopped && isBack;
        story += isAborted ? "\nabort" : "\nundo";
        if (!takeBack([&] { isAborted ? Git::abortOperation(*stopped, here) : void(Git::undo(done, here)); })) return;
        EXPECT_EQ(repo.git({"rev-parse", "main"}), head);
        // An exact comparison holds only if nothing was written since begin: typeOn and hooks add
        // lines, and goOn may call typeOn itself. Then no stash may be left over either.
        if (isBack && !hasTyped && !hasHook) {
            EXPECT_EQ(repo.state(), before);
            EXPECT_EQ(repo.git({"stash", "list", "--patch"}), "");
        }
        expectNothingLost();
    }

    QString story;

   private:
    // Each line that is ever written is another one, since no merge can tell equal ones apart.
    void edit(const QString& name, bool isLocal) {
        QByteArrayList lines = repo.has(name) ? repo.read(name).split('\n') : QByteArrayList();
        if (!lines.isEmpty() && !isLocal && upTo(6, random) == 0) return repo.remove(name);
        // Keeps size - 2 below from turning negative; a file with a single line starts anew. With
        // 30 lines the draw gives 0 to 28, so the last one stays as it is.
        if (lines.size() < 2) lines.clear();
        if (lines.isEmpty())
            for (int i = 0; i < 30; i++) lines.append("line " + QByteArray::number(last++));
        QByteArray& line = lines[upTo(int(lines.size()) - 2, random)];
        // A local line that is overwritten here is gone by the test's own doing and must not be
        // looked for.
        own.remove(line);
        // The semicolon ends the number: without it "own 1" would be found in "own 12" and its
        // loss go unseen.
        line = (isLocal ? "own " : "edit ") + QByteArray::number(last++) + ';';
        if (isLocal) own.insert(line);
        if (isLocal) story += fill(" %1=%2", name, QString::fromLatin1(line));
        repo.write(name, lines.join('\n'));
    }
    void commits() {
        for (int i = upTo(2, random) + 1; i > 0; i--) {
            edit(names[upTo(4, random)], false);
            repo.commit("x" + QString::number(last++));
        }
    }
    bool typeOn(int most) {
        const int count = upTo(most, random);
        for (int i = 0; i < count; i++) {
            const QString name = names[upTo(4, random)];
            edit(name, true);
            // During a stopped operation git add would mark a conflicted file as resolved, so
            // nothing is staged then.
            if (!operation() && upTo(2, random) == 0) repo.git({"add", "--", name});
        }
        return count > 0;
    }
    // As formatters and package managers do.
    void letAHookWrite() {
        hasHook = true;
        const char* const hooks[] = {"post-merge", "post-commit", "post-checkout", "post-rewrite", "post-applypatch"};
        const QString hook = fill(".git/hooks/%1", hooks[upTo(4, random)]);
        const QString file = names[upTo(4, random)];
        // The marker .git/written lets the hook write once, at whichever run comes first. The twin
        // makes a marker of its own, because the hook is copied before it has run.
        const QString script = fill("[ -e .git/written ] || echo 'made by a hook' >>'%1'\ntouch .git/written\n", file);
        repo.write(hook, "#!/bin/sh\n" + script.toUtf8());
        chmod(qPrintable(repo.path(hook)), 0755);
        story += fill(" %1 writes %2", hook, file);
    }

    // The same step by this program and by Git. False: it was refused, and nothing has changed.
    bool begin(HeadMove& done) {
        const bool autostash = upTo(3, random) > 0;
        const QString dropped = repo.git({"rev-parse", "HEAD~1"}), side = repo.git({"rev-parse", "side"});
        const QString target = upTo(1, random) ? side : dropped;
        const QStringList picked = repo.git({"rev-list", "--reverse", "main..side"}).split('\n');
        const QStringList reverted = repo.git({"rev-list", "side..main~1"}).split('\n');
        const QStringList aside = autostash ? QStringList("--autostash") : QStringList();
        struct Move {
            QStringList command;
            std::function<HeadMove()> run;
        };
        // Copies option and mode, which are gone when the returned Move runs. The other moves may
        // refer to locals of begin, as they run before it ends.
        const auto reset = [&](const char* option, ResetMode mode) {
            return Move{{"reset", "--quiet", option, target}, [=, this] { return Git::reset(target, mode, here); }};
        };
        const Move moves[] = {
            {QStringList{"merge", "--no-edit"} + aside + QStringList("side"),
             [&] { return Git::merge("refs/heads/side", autostash, here).move; }},
            {QStringList("rebase") + aside + QStringList("side"),
             [&] { return Git::rebase("refs/heads/side", autostash, here); }},
            {QStringList("rebase") + aside + QStringList{"--onto", dropped + '^', dropped},
             [&] { return Git::dropCommit(dropped, autostash, here); }},
            {QStringList("cherry-pick") + picked, [&] { return Git::cherryPick(picked, here); }},
            {QStringList{"revert", "--no-edit"} + reverted, [&] { return Git::revert(reverted, here); }},
            reset("--soft", ResetMode::soft),
            reset("--mixed", ResetMode::mixed),
            reset("--hard", ResetMode::hard),
            reset("--keep", ResetMode::keep),
        };
        const Move& move = moves[upTo(std::size(moves) - 1, random)];
        head = repo.head();
        story += "\n" + move.command.join(' ');
        try {
            done = move.run();
        } catch (const Error& error) {
            story += ": " + error.text.trimmed().section('\n', -1);
            // An error with no operation going on is a refusal: head and files must be untouched,
            // and the twin is left out. With an operation going on it is a stop that Git must
            // reach too.
            if (!operation()) EXPECT_EQ(repo.head() + repo.state(), head + before);
            if (!operation()) return false;
        }
        // Git fails as well when it stops at a conflict, so the status only goes into the message.
        const int status = twin.status(move.command);
        EXPECT_EQ(Git::currentOperation(twin.location().child(".git")), operation()) << status;
        EXPECT_EQ(result(twin), result(repo));
        return true;
    }
    static bool isMarker(const QByteArray& line) { return line.startsWith(">>>>>>>") || line.startsWith("<<<<<<<"); }
    // Its commits by what they hold, the conflicts, and the files. Names of commits stand in the markers.
    static QString result(const test::SoundRepository& repo) {
        // Trees and subjects, not hashes of commits, since those contain the time and can differ
        // between repo and twin.
        QString text = repo.git({"log", "--format=%T %s", "--max-count=9"}) + '\n';
        text += repo.git({"diff", "--name-only", "--diff-filter=U"});
        for (const char* name : names) {
            if (!repo.has(name)) continue;
            const QByteArrayList lines = repo.read(name).split('\n');
            text += fill("\n%1: %2 lines", name, int(lines.size()));
            for (const QByteArray& line : lines)
                if (!line.startsWith("line ")) text += ' ' + QString::fromLatin1(isMarker(line) ? line.first(7) : line);
        }
        return text;
    }

    std::optional<RepoOperation> operation() const { return Git::currentOperation(here.child(".git")); }
    HeadMove goOn(RepoOperation stopped) {
        // Both are taken before the first try, since the loop moves HEAD and may change the
        // stashes. withEnd makes of them the move that run undoes.
        const HeadMove begun = Git::stoppedMove(stopped, here);
        const Git::StashesBefore stashesBefore(here);
        for (int i = 0; i < 9 && operation(); i++) {
            // Conflicts are resolved by adding the files as they are, markers included; --all also
            // takes a file that is gone from disk.
            for (const QString& path : Git::unmergedFiles(here)) repo.git({"add", "--all", "--", path});
            const bool isInTheWay = i > 4;         // own edits keep a commit from being applied, however often one tries
            // Tries 5 to 8 skip, which is room for four commits. No list is longer: a rebase of
            // main replays at most three random commits and "last". A merge has nothing to skip.
            const bool isSkipped =
                stopped != RepoOperation::merge && (upTo(2, random) == 0 || isInTheWay || Git::bringsNothingNew(here));
            story += isSkipped ? "\nskip" : "\ncontinue";
            try {
                if (stopped == RepoOperation::merge) WorkingTree::commitMerge({}, {}, "Merge", here);
                else if (isSkipped) Git::skip(stopped, here);
                else WorkingTree::continueWith({}, stopped, here);
            } catch (const Error& error) {         // at the next conflict
                story += ": " + error.text.trimmed().section('\n', -1);
            }
            if (upTo(3, random) == 0) typeOn(1);
        }
        EXPECT_FALSE(operation());
        return Git::withEnd(begun, stashesBefore, here);
    }
    // False: somebody has put a new file where one comes back, or has conflicts between his edits and what has come.
    bool takeBack(const std::function<void()>& step) {
        // What a refused step must leave behind. After false, run ends the round, as nothing was
        // taken back that it could check.
        const QString present = repo.state();
        const auto stopped = operation();
        try {
            step();
            return true;
        } catch (const Error& error) {
            const bool hasConflicts = !Git::unmergedFiles(here).isEmpty();
            EXPECT_TRUE(hasConflicts || Git::areUnknownFilesInTheWay(error.text)) << qPrintable(error.text);
            EXPECT_EQ(repo.state(), present);
            EXPECT_EQ(operation(), stopped);
            return false;
        }
    }

    QStringList stashes() const { return repo.git({"stash", "list", "--format=%H"}).split('\n', Qt::SkipEmptyParts); }
    // A line may be in the files, in the index, in a commit that only the reflog knows, or in a
    // stash, whose second parent holds the index. Without -m the log would show no patch for
    // merges.
    void expectNothingLost() const {
        QString all = repo.state() + repo.git({"diff", "--cached"}) + repo.git({"log", "-m", "--patch", "--reflog"});
        for (const QString& stash : stashes()) all += repo.git({"diff", stash + "^1", stash}) + repo.git({"show", stash + "^2"});
        for (const QByteArray& line : own) EXPECT_TRUE(all.contains(QString::fromLatin1(line))) << line.constData() << " is gone";
    }

    const test::SoundRepository repo, twin;
    const Location here = repo.location();
    test::Random random;
    QString head, before;
    QSet<QByteArray> own;                          // lines that nobody has committed
    bool hasHook = false;
    int last = 0;                                  // number that was used
};

TEST(RandomMoves, AgreeWithGitAndLoseNoLocalWork) {
    const int first = qEnvironmentVariableIntValue("QORV_MOVES_SEED"), more = qEnvironmentVariableIntValue("QORV_MOVES");
    // Unset variables read as 0, which gives the seeds 0 to 23. QORV_MOVES_SEED=7 with
    // QORV_MOVES=1 repeats seed 7 alone.
    for (int seed = first; seed < first + (more ? more : 24) && !testing::Test::HasFailure(); seed++) {
        Round round(static_cast<unsigned>(seed));
        try {
            round.run();
        } catch (const Error& error) {
            ADD_FAILURE() << qPrintable(error.text);
        }
        if (testing::Test::HasFailure()) ADD_FAILURE() << "seed " << seed << qPrintable(round.story);
    }
}

}  // namespace
}  // namespace qorv
