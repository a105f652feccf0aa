// Commits of what is staged and of ticked files, what hooks do to them, and concluding a merge.

#include "git/committing/Committing.h"

#include "git/Git.h"
#include "git/WorkingTree.h"
#include "git/committing/CommitSummary.h"
#include "git/committing/IndexEntries.h"
#include "git/leaving_out.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/hash.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <thread>

namespace qorv {
namespace {

using Kind = FileChange::Kind;
using WorkingTree::CommitResult;

// Polls every 10 ms for up to 30 seconds. The assertion leaves only this function, so a caller's
// next line runs even after a timeout. Threads that set a stop flag afterwards rely on that, or
// the commit they watch would go on waiting for its hook.
void waitUntil(const std::function<bool()>& done) {
    for (int i = 0; i < 3000 && !done(); i++) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    ASSERT_TRUE(done());
}

class Committing : public testing::Test {
   protected:
    // The mode matters: Git passes over hooks that are not executable.
    void hook(const QString& name, const QByteArray& script) const {
        const QString file = ".git/hooks/" + name;
        repo.write(file, "#!/bin/sh\n" + script);
        chmod(qPrintable(repo.path(file)), 0755);
    }
    // Lists what HEAD changed against its first parent, which gives a merge a plain list as well.
    // A rename appears as one deletion and one addition.
    QString committed() const {
        return repo.git(
            {"-c", "core.quotePath=false", "show", "--format=", "--name-status", "--no-renames", "--first-parent", "HEAD"});
    }
    // Looks up each path as it is at the time of the call, so files must be written before this
    // and not between looking up and committing.
    CommitResult commit(const QStringList& paths, const QString& message = "Tick") const {
        QList<FileChange> changes;
        for (const QString& path : paths) changes.append(repo.change(path));
        return WorkingTree::commitFiles(changes, message, false, here);
    }
    void expectNoScratchFolder() const {
        const auto entries = files::list(processTemporaryFolder()).value();
        EXPECT_TRUE(entries.empty());
    }

    const test::SoundRepository repo;
    const Location here = repo.location();
};

// The first round makes the very first commit, the second one goes by way of the host with a name
// that needs quoting. The file differs on the disk from what is staged, so a commit that read the
// disk would show.
TEST_F(Committing, TakesWhatIsStaged) {
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        const bool isFirst = !WorkingTree::head(location);
        const QString name = isFirst ? "first" : "sécond \"file\"";
        repo.write(name, "staged\n");
        repo.git({"add", name});
        repo.write(name, "not staged\n");
        const CommitResult result = WorkingTree::commitStaged("\n  Tell\n\nmore  \n ", false, location);
        // Blank space around the message goes, the empty line within it stays.
        EXPECT_EQ(result, (CommitResult{.hash = repo.head(), .fileCount = 1, .message = "Tell\n\nmore"}));
        EXPECT_EQ(repo.git({"log", "-1", "--format=%B"}), "Tell\n\nmore\n");
        EXPECT_EQ(repo.git({"show", "HEAD:" + name}), "staged");
        repo.git({"checkout", "--", name});

        const CommitResult amended = WorkingTree::commitStaged("Better", true, location);
        // An amended commit names the one it replaced. No file count is expected, since nothing
        // new was staged.
        EXPECT_EQ(amended, (CommitResult{.hash = repo.head(), .message = "Better", .amended = result.hash}));
    }
    expectNoScratchFolder();
}

// Shows which complaint comes first when several apply: a missing message goes before missing
// files and before a missing commit to amend. None of the refused calls may have staged the file.
TEST_F(Committing, SaysWhatIsMissing) {
    const QList<FileChange> file = {{.path = "file", .kind = Kind::untracked}};
    repo.write("file", "x");
    const QString noCommit = "There is no commit to amend yet.", noMessage = "Write a commit message first.";
    EXPECT_EQ(refusal([&] { WorkingTree::commitStaged(" \n", false, here); }), noMessage);
    EXPECT_EQ(refusal([&] { WorkingTree::commitFiles({}, "\t", true, here); }), noMessage);
    EXPECT_EQ(refusal([&] { WorkingTree::commitStaged("x", false, here); }), "Stage the files to commit first.");
    EXPECT_EQ(refusal([&] { WorkingTree::commitFiles({}, "x", false, here); }), "Tick the files to commit first.");
    EXPECT_EQ(refusal([&] { WorkingTree::commitStaged("x", true, here); }), noCommit);
    EXPECT_EQ(refusal([&] { WorkingTree::commitFiles(file, "x", true, here); }), noCommit);
    EXPECT_EQ(refusal([&] { WorkingTree::commitPartial(file, {}, "x", true, here); }), noCommit);
    EXPECT_EQ(repo.changes(), "?? file");
}

// The index knows only the new name, HEAD only the old one, and the disk neither. The commit has
// to delete the old name, and the new one must leave the index.
TEST_F(Committing, DeletesFilesThatWereRenamedBefore) {
    repo.commit("base", "old", "1\n");
    repo.git({"mv", "old", "new"});
    repo.remove("new");
    WorkingTree::commitFiles(repo.allChanges(), "Delete", false, here);
    EXPECT_EQ(committed(), "D\told");
    EXPECT_EQ(repo.changes(), "");
}

TEST_F(Committing, TakesTickedFilesAndNothingElse) {
    // A name with a leading dash, pattern characters, a line break and a byte that is not valid
    // UTF-8, so it survives only if paths are passed on as bytes and taken literally.
    const QString odd = pathFromBytes("-[a]*\n\xe9");
    for (const QString& name : {u"changed"_qs, u"gone"_qs, u"old"_qs, u"other"_qs, u"untracked later"_qs, odd})
        repo.write(name, name.toUtf8());
    repo.commit("base");
    repo.write("other", "staged");
    repo.git({"add", "other"});
    repo.write("other", "on disk");
    repo.write("changed", "1");
    repo.write(odd, "1");
    repo.remove("gone");
    repo.git({"mv", "old", "new"});
    repo.git({"rm", "--quiet", "--cached", "untracked later"});
    // Written after the base commit, so that files Git knows, or is told to take, are now among
    // the ignored ones. It also keeps "untracked later", which stays on the disk, out of the final
    // status.
    repo.write(".git/info/exclude", "new*\nuntracked*\n");
    repo.write("new file", "1");
    repo.git({"add", "--intent-to-add", "--force", "new file"});
    const QByteArray left = "MM other";

    const test::Host host;
    const QString base = repo.head();
    const QList<FileChange> all = repo.allChanges();
    // Every round needs the same start. The index is put back byte for byte together with HEAD,
    // while the files on the disk are not touched.
    const QByteArray index = repo.read(".git/index");
    for (const Location& location : {here, host.location(repo.path())}) {
        QList<FileChange> ticked = all;
        ticked.removeIf([](const FileChange& change) { return change.path == "other"; });
        const CommitResult result = WorkingTree::commitFiles(ticked, "Tick", false, location);
        // Six changes: "changed", "gone", the rename, "untracked later", the odd name and "new
        // file". `committed` shows the rename as two lines, which makes seven lines with six
        // breaks between them.
        EXPECT_EQ(result, (CommitResult{.hash = repo.head(), .fileCount = 6, .message = "Tick"}));
        EXPECT_EQ(committed().count('\n'), 6);
        EXPECT_EQ(repo.changes(), left);
        EXPECT_EQ(repo.git({"show", ":other"}), "staged");
        EXPECT_TRUE(repo.has("untracked later"));
        // The file is still on the disk, but the commit must have dropped it; 128 is how Git ends
        // when it cannot find the object.
        EXPECT_EQ(repo.status({"cat-file", "-e", "HEAD:untracked later"}), 128);
        repo.git({"update-ref", "HEAD", base});
        repo.write(".git/index", index);
    }
    // The same one by one, so that each takes the way that suits it.
    for (const FileChange& change : all) {
        if (change.path != "other") WorkingTree::commitFiles({change}, "One", false, here);
    }
    EXPECT_EQ(repo.changes(), left);
    EXPECT_EQ(repo.git({"diff", "--stat", base, "HEAD", "--", "other"}), "");
    expectNoScratchFolder();
}

// The deleted paths are now taken by something else: `file` is a folder, for instance. Each commit
// must record the deletion alone and leave the newcomer untracked.
TEST_F(Committing, TakesDeletionsWhereSomethingElseStandsNow) {
    repo.replaceFilesAndFolders();
    for (const char* name : {"file", "folder/x", "linked/x"}) {
        commit({name});
        EXPECT_EQ(committed(), QString("D\t") + name);
    }
    EXPECT_EQ(repo.changes(), "?? elsewhere/x\n?? file/in\n?? folder\n?? linked");
}

// An index cannot hold both `file` and `file/in`, so what is gone has to leave it before the new
// entries come in.
TEST_F(Committing, TakesEverythingThoughFilesAndFoldersChangedPlaces) {
    repo.replaceFilesAndFolders();
    repo.write("staged", "x");
    repo.git({"add", "staged"});
    WorkingTree::commitFiles(repo.allChanges(), "All", false, here);
    EXPECT_EQ(repo.changes(), "");
    EXPECT_EQ(repo.git({"show", "HEAD:staged"}), "x");
}

// There is no HEAD to compare with at first, and 600 paths are handed over in one call.
TEST_F(Committing, TakesTheFirstCommitAndManyFiles) {
    QList<FileChange> changes;
    for (int i = 0; i < 600; i++) {
        changes.append({.path = QString("folder/%1").arg(i), .kind = Kind::untracked});
        repo.write(changes.last().path, "1");
    }
    WorkingTree::commitFiles(changes, "First", false, here);
    EXPECT_EQ(repo.changes(), "");
    for (FileChange& change : changes) {
        change.kind = Kind::modified;
        repo.write(change.path, "2");              // as long as before and within the same second
    }
    const CommitResult second = WorkingTree::commitFiles(changes, "Second", false, here);
    EXPECT_EQ(second.fileCount, 600);
    EXPECT_EQ(repo.changes(), "");
    // Without any files, amending changes just the message, so the trees before and after are
    // equal.
    const CommitResult amended = WorkingTree::commitFiles({}, "Only the message", true, here);
    EXPECT_EQ(amended.amended, second.hash);
    EXPECT_EQ(repo.git({"diff", second.hash, "HEAD"}), "");
}

TEST_F(Committing, LeavesEverythingAsItWasWhenAHookRefuses) {
    repo.commit("base", "tracked", "1\n");
    repo.write("tracked", "2\n");
    repo.write("new", "new\n");
    // Like a formatter that wants the user to look at its work.
    hook("pre-commit", "echo formatted >new\ngit add new\necho 'Please look again' >&2\nexit 1\n");
    const test::Host host;
    const QString head = repo.head();
    for (const Location& location : {here, host.location(repo.path())}) {
        const QList<FileChange> both = {repo.change("new"), repo.change("tracked")};
        // The hook has run `git add new` by the time it refuses. That must not reach the
        // repository's own index, or `new` would no longer be untracked in the status below.
        EXPECT_EQ(refusal([&] { WorkingTree::commitFiles(both, "x", false, location); }), "Please look again");
        // Only "tracked" is ticked now, yet the hook adds `new` all the same.
        EXPECT_EQ(refusal([&] { WorkingTree::commitFiles({both[1]}, "x", false, location); }), "Please look again");
        EXPECT_EQ(repo.changes(), " M tracked\n?? new");
    }
    EXPECT_EQ(repo.head(), head);
    expectNoScratchFolder();
}

TEST_F(Committing, CountsWhatHooksAddToTheCommit) {
    repo.commit("base", "a.txt", "1\n");
    // The hook refuses unless a .txt file is staged, so it has to see the index of this very
    // commit. It then adds a line to the text files and writes `generated` from the nanoseconds,
    // so that there is something new in each commit.
    hook("pre-commit", "git diff --cached --name-only -- '*.txt' | grep -q . || exit 1\n"
                       "for f in *.txt; do grep -q formatted $f || echo formatted >>$f; done\n"
                       "date +%N >generated\ngit add *.txt generated\n");
    repo.write("a.txt", "2\n");
    commit({"a.txt"});
    EXPECT_EQ(committed(), "M\ta.txt\nA\tgenerated");
    // A clean status means that the repository's index has also taken in what the hook staged, and
    // not just the ticked file.
    EXPECT_EQ(repo.changes(), "");
    repo.write("b.txt", "new\n");
    commit({"b.txt"});
    EXPECT_EQ(committed(), "A\tb.txt\nM\tgenerated");
    EXPECT_EQ(repo.changes(), "");
}

// Git tells them by a variable where the index is. Only its own place means the same in every repository.
TEST_F(Committing, LeavesLastHooksFreeToCommitElsewhere) {
    repo.commit("base", "file", "1\n");
    const test::Repository other;
    other.commit("base", "theirs", "1\n");
    hook("pre-commit", ": >.git/reached\n");
    hook("post-commit", "cp file '" + other.path().toUtf8() + "/copy' && cd '" + other.path().toUtf8() + "' && " +
                            "git add copy && git commit --quiet --message=Copy\n");
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        // The file grows in each round, so that the copy in the other repository differs and the
        // commit there has something to take.
        repo.write("file", repo.read("file") + "more\n");
        WorkingTree::commitFiles({repo.change("file")}, "Ours", false, location);
        EXPECT_EQ(repo.changes(), "");
        // Shows that the first hook ran too. It is removed so that the next round has to prove it
        // again.
        EXPECT_TRUE(repo.has(".git/reached"));
        repo.remove(".git/reached");
        EXPECT_EQ(other.git({"show", "--format=%s", "--name-only", "HEAD"}), "Copy\n\ncopy");
    }
}

// Git tidies up after some commits, and finds old objects that no index seems to need.
TEST_F(Committing, KeepsWhatIsOnlyStagedForLong) {
    for (const char* name : {"file", "staged"}) repo.write(name, "1\n");
    repo.commit("base");
    repo.write("staged", "nowhere else\n");
    repo.git({"add", "staged"});
    // From here on the staged text is nowhere but in its object, which only the index refers to.
    repo.write("staged", "2\n");
    const QString object = repo.git({"rev-parse", ":staged"});
    constexpr qint64 second = 1'000'000'000;
    // In nanoseconds, 10^18 is 10^9 seconds after 1970, so in 2001. That is old enough for Git to
    // prune the object if it believes that nobody needs it.
    files::setTime(repo.path(".git/objects/" + object.left(2) + '/' + object.mid(2)), second * second);
    // Makes Git tidy up at the slightest cause, and in the foreground, so that it is done when the
    // commit returns.
    for (const auto& [name, value] : {std::pair("gc.auto", "1"), {"gc.autoDetach", "false"}, {"maintenance.auto", "true"}})
        repo.git({"config", name, value});
    for (int i = 0, found = 0; found < 3; i++) {       // it counts the objects whose names begin so
        if (!blobName(QByteArray::number(i), 40).startsWith("17")) continue;
        repo.git({"hash-object", "-w", "--stdin"}, QByteArray::number(i));
        found++;
    }
    repo.write("file", "2\n");
    commit({"file"});
    // One pack proves that Git did tidy up. Without this the test would pass even if nothing had
    // happened to the objects.
    EXPECT_NE(repo.git({"count-objects", "-v"}).indexOf("packs: 1"), -1);
    EXPECT_EQ(repo.git({"show", ":staged"}), "nowhere else");
}

TEST_F(Committing, SucceedsWhenGitEndsAfterTheCommit) {
    repo.commit("base", "old", "1");
    // The parent of the hook is the Git that commits. It is killed when the commit exists already,
    // so its bad ending must not be reported as a failure.
    hook("post-commit", "kill -9 $PPID\n");
    for (const char* name : {"old", "new"}) {
        repo.write(name, "2");
        const CommitResult result = commit({name});
        EXPECT_EQ(result.hash, repo.head());
        EXPECT_EQ(repo.changes(), "");
    }
    // A commit that somebody else made meanwhile is not ours.
    repo.remove(".git/hooks/post-commit");
    // On its first run the hook moves HEAD to a commit of its own with the same tree and then
    // refuses. HEAD has moved although our commit failed, so a new HEAD alone must not be taken
    // for success.
    hook("pre-commit", "unset GIT_INDEX_FILE\n[ -e .git/once ] && exit 0\ntouch .git/once\n"
                       "git update-ref HEAD $(git commit-tree -p HEAD -m Foreign HEAD^{tree})\nexit 1\n");
    repo.write("new", "3");
    EXPECT_THROW(commit({"new"}), Git::Failure);
    EXPECT_EQ(repo.changes(), " M new");
}

// The commit exists once the last hook runs. A stop at that point ends the waiting, but the result
// must be the commit and not `Cancelled`.
TEST_F(Committing, SurvivesACancelDuringTheLastHook) {
    repo.commit("base", "file", "1");
    hook("post-commit", "touch .git/reached\nsleep 60\n");
    repo.write("file", "2");
    const QList<FileChange> changes = {repo.change("file")};
    const auto stop = std::make_shared<std::atomic<bool>>(false);
    std::thread user([&] {
        waitUntil([&] { return repo.has(".git/reached"); });
        *stop = true;
    });
    const CommitResult result = [&] {
        // The stop applies only within this lambda. The Git calls of the checks below come after
        // it and are not stopped.
        const StopScope scope(stop);
        return WorkingTree::commitFiles(changes, "Patience", false, here);
    }();
    user.join();
    EXPECT_EQ(result.hash, repo.head());
    EXPECT_EQ(repo.changes(), "");
}

// Git reads the index again after the hook. Without one it would commit that all files are gone.
TEST_F(Committing, EndsInGoodOrderWithoutTheProgram) {
    repo.commit("base", "file", "1");
    // The hook waits until it is told to go on. It also ends when .git is gone, so that a failed
    // test leaves no endless loop behind.
    hook("pre-commit", "touch .git/reached\nwhile [ -d .git -a ! -e .git/go-on ]; do sleep 0.01; done\n");
    const test::Host host;
    const QString temporary = processTemporaryFolder();
    for (const auto& [name, place] : {std::pair("here", here), std::pair("there", host.location(repo.path()))}) {
        repo.write(name, "1");
        const QList<FileChange> changes = {repo.change(name)};
        // The commit runs in a process of its own that can be killed in the middle of the hook.
        // Should it return after all, `_exit` keeps the child from going on with the rest of the
        // test.
        const pid_t program = fork();
        if (program == 0) {
            WorkingTree::commitFiles(changes, "Alone", false, place);
            _exit(1);
        }
        waitUntil([&] { return repo.has(".git/reached"); });
        kill(program, SIGKILL);
        waitpid(program, nullptr, 0);
        const auto left = files::list(temporary).value();
        // Takes away the scratch files of the killed program. What Git still needs after the hook
        // must therefore be elsewhere.
        for (const auto& entry : left) files::removeItem(join(temporary, entry.name));
        repo.write(".git/go-on", "");
        // Git ends on its own now, so the outcome has to be awaited. `name` is copied because
        // lambdas could not capture structured bindings before C++20.
        waitUntil([&, name = name] { return committed() == QString("A\t") + name && repo.changes().isEmpty(); });
        repo.remove(".git/reached");
        repo.remove(".git/go-on");
    }
}

TEST_F(Committing, WaitsForTheIndexAndThenHasItToItself) {
    repo.commit("base", "file", "1");
    repo.write("new", "1");
    repo.write(".git/next-index.lock.lock", "");   // a Git was killed there
    repo.write(".git/index.lock", "");
    {
        // Frees the index after 300 ms, so the commit below succeeds only if it waits. The thread
        // is joined at the end of the block.
        const std::jthread other([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(300));
            repo.remove(".git/index.lock");
        });
        commit({"new"});
    }
    EXPECT_EQ(repo.changes(), "");

    repo.write("newer", "1");
    repo.write(".git/index.lock", "");
    // Nobody removes the lock this time, so the waiting has to end with a message.
    EXPECT_TRUE(refusal([&] { commit({"newer"}); }).startsWith("Another program is using the repository"));
    repo.remove(".git/index.lock");
    // Puts a folder in place of the lock, so the index cannot be replaced any more although the
    // commit itself succeeds. The paths for which the index lags behind are then in `outdated`,
    // and `resetIndex` brings them up to date.
    hook("commit-msg", "rm .git/index.lock; mkdir .git/index.lock\n");
    const CommitResult result = commit({"newer"});
    EXPECT_EQ(result.outdated, QStringList("newer"));
    repo.remove(".git/index.lock");
    WorkingTree::resetIndex(result.outdated, here);
    EXPECT_EQ(repo.changes(), "");
}

// Git holds the index while its hooks run, and the next commit waits for that.
TEST_F(Committing, TakesNothingBackOfACommitThatWasMadeMeanwhile) {
    const QByteArray lines = "1\n2\n3\n4\n5\n6\n7\n8\n";
    const auto with = [&](QByteArray before, QByteArray after) { return QByteArray(lines).replace(before, after); };
    // Slow only where SLOW is set, which is the other commit. Ours runs the same hook without a
    // pause.
    hook("pre-commit", "[ -z \"$SLOW\" ] || { touch .git/reached; sleep 0.5; }\n");
    const auto part = [&] {
        const FileChange change = repo.change("ours");
        return WorkingTree::PartialFile{change, test::leavingOut({{false, 7, "eight"}, {true, 7, "8"}}, change, here)};
    };
    using Make = std::function<void(const FileChange& ours, const FileChange& theirs, const WorkingTree::PartialFile& part)>;
    const struct {
        const char* how;
        // Whether our commit is to come about after the other one, or be refused because it was
        // meant for the former HEAD.
        bool isMade;
        Make make;
    } cases[] = {
        {"whole", true, [&](auto& ours, auto&, auto&) { WorkingTree::commitFiles({ours}, "Ours", false, here); }},
        {"in part", true, [&](auto&, auto&, auto& part) { WorkingTree::commitPartial({}, {part}, "Ours", false, here); }},
        {"the same file", false, [&](auto&, auto& theirs, auto&) { WorkingTree::commitFiles({theirs}, "Ours", false, here); }},
        {"amended", false, [&](auto& ours, auto&, auto&) { WorkingTree::commitFiles({ours}, "Ours", true, here); }},
        {"amended as staged", false, [&](auto&, auto&, auto&) { WorkingTree::commitStaged("Ours", true, here); }},
    };
    for (const auto& [how, isMade, make] : cases) {
        SCOPED_TRACE(how);
        for (const char* name : {"ours", "theirs"}) repo.write(name, lines);
        repo.git({"add", "."});
        // May be empty, as an earlier case can have left just these contents in HEAD.
        repo.git({"commit", "--quiet", "--allow-empty", "-m", "base"});
        repo.write("ours", with("1", "one").replace("8", "eight"));
        repo.write("theirs", with("2", "two"));
        repo.git({"add", "theirs"});
        // Looked up before the other commit begins, so all of this is outdated by the time it is
        // used.
        const FileChange ours = repo.change("ours"), theirs = repo.change("theirs");
        const auto inPart = part();
        const std::jthread other([&] {
            EXPECT_EQ(system(qPrintable("cd '" + repo.path() + "' && SLOW=1 git commit --quiet -m Theirs -- theirs")), 0);
        });
        // From here on the other Git is in its hook and holds the index, so ours meets it half-way
        // through.
        waitUntil([&] { return repo.has(".git/reached"); });
        repo.remove(".git/reached");
        isMade ? make(ours, theirs, inPart) : void(refusal([&] { make(ours, theirs, inPart); }));
        // An amendment was meant for "base" and would now replace "Theirs", so it must be refused.
        // Whatever the case, the change of the other commit has to be in HEAD.
        EXPECT_EQ(repo.git({"log", "-2", "--format=%s"}), isMade ? "Ours\nTheirs" : "Theirs\nbase");
        EXPECT_EQ(repo.git({"show", "HEAD:theirs"}) + '\n', QString(with("2", "two")));
    }
}

// Between the first look at the index and the lock.
TEST_F(Committing, LeavesToOthersWhatTheyStageMeanwhile) {
    repo.write("ours", "1\n2\n3\n4\n5\n");
    repo.commit("base", "theirs", "1\n");
    // The other program begins 0, 3, 6 and up to 57 ms after the start, to hit different moments
    // of our commit.
    for (int round = 0; round < 20; round++) {
        const QByteArray now = QByteArray::number(round);
        repo.write("ours", "one " + now + "\n2\n3\n4\nfive " + now + '\n');
        repo.write("theirs", now);
        const FileChange ours = repo.change("ours");
        const WorkingTree::PartialFile part = {ours, test::leavingOut({{true, 4, "5"}, {false, 4, "five " + now}}, ours, here)};
        {
            const std::jthread other([&] {
                std::this_thread::sleep_for(std::chrono::milliseconds(3 * round));
                // Tries again for as long as our commit holds the index.
                while (repo.status({"add", "theirs"}) != 0) {}
            });
            WorkingTree::commitPartial({}, {part}, "Ours", false, here);
        }
        ASSERT_EQ(committed(), "M\tours");
        // What the other program staged must be neither in our commit nor lost from the index.
        ASSERT_EQ(repo.git({"diff", "--cached", "--name-only"}), "theirs");
        repo.git({"reset", "--quiet"});
    }
}

// As a rebase of hundreds of commits in a terminal.
TEST_F(Committing, EndsBesideAProgramThatCommitsAllTheTime) {
    repo.commit("base", "file", "1\n");
    repo.write("file", "2\n");
    const test::Folder tools;
    // Stands in for Git on the host and adds a commit with the same tree before each `diff
    // --cached`, so HEAD has moved whenever the program looks. It calls the real Git by its full
    // path, or it would call itself.
    tools.write("git", "#!/bin/sh\ncase \"$*\" in *diff*--cached*)\n"
                       "next=$(/usr/bin/git commit-tree -p HEAD -m Theirs 'HEAD^{tree}') && /usr/bin/git update-ref HEAD $next\n"
                       "esac\nexec /usr/bin/git \"$@\"\n");
    chmod(qPrintable(tools.path("git")), 0755);
    const test::Host host;
    files::writeAtomic(host.home() + "/.profile", "export PATH=" + tools.path().toUtf8() + ":$PATH\n");
    const QList<FileChange> changes = {repo.change("file")};
    const QString said = refusal([&] { WorkingTree::commitFiles(changes, "Ours", false, host.location(repo.path())); });
    // The attempts must end with a message at some point, without a commit of ours and with the
    // file as it was.
    EXPECT_TRUE(said.startsWith("Another program keeps changing the repository")) << qPrintable(said);
    EXPECT_EQ(repo.git({"log", "-1", "--format=%s"}), "Theirs");
    EXPECT_EQ(repo.changes(), " M file");
}

// A hook that hangs is ended by a stop, and nothing of the commit is left.
TEST_F(Committing, CanBeStopped) {
    repo.commit("base", "file", "1");
    repo.write("file", "2");
    hook("pre-commit", "touch .git/reached\nsleep 60\n");
    const QString head = repo.head();
    const QList<FileChange> changes = {repo.change("file")};
    for (const bool isStaged : {false, true}) {
        if (isStaged) repo.git({"add", "file"});
        // A new flag for each round, as the old one stays set.
        const auto stop = std::make_shared<std::atomic<bool>>(false);
        std::thread user([&] {
            waitUntil([&] { return repo.has(".git/reached"); });
            *stop = true;
        });
        const StopScope scope(stop);
        const auto make = [&] {
            isStaged ? WorkingTree::commitStaged("x", false, here) : WorkingTree::commitFiles(changes, "x", false, here);
        };
        EXPECT_THROW(make(), Cancelled);
        user.join();
        repo.remove(".git/reached");
        EXPECT_FALSE(repo.has(".git/index.lock"));
    }
    EXPECT_EQ(repo.head(), head);
    // Staged by the second round itself, before the commit. The stop must not take that back.
    EXPECT_EQ(repo.changes(), "M  file");
    expectNoScratchFolder();
}

// With a file of that name, Git refuses a bare `HEAD` as ambiguous between revision and path,
// unless `--` tells them apart.
TEST_F(Committing, IsNotConfusedByAFileCalledHEAD) {
    repo.commit("base", "HEAD", "1");
    repo.write("HEAD", "2");
    repo.write("new", "1");
    const CommitResult result = commit({"HEAD", "new"});
    EXPECT_EQ(result, (CommitResult{.hash = repo.head(), .fileCount = 2, .message = "Tick"}));
    EXPECT_EQ(repo.changes(), "");
}

TEST_F(Committing, WritesMessagesAsTheyWereTyped) {
    // The message has to be recorded in this encoding or Git could not turn it back into the same
    // text below.
    repo.git({"config", "i18n.commitEncoding", "GB18030"});
    // With `strip`, Git drops lines that begin with `#`, which would leave these messages empty.
    repo.git({"config", "commit.cleanup", "strip"});
    repo.write("file", "x");
    commit({"file"}, "#12 说明");
    EXPECT_EQ(repo.git({"log", "-1", "--format=%s", "--encoding=UTF-8"}), "#12 说明");
    repo.write("file", "y");
    repo.git({"add", "file"});
    WorkingTree::commitStaged("#13 说明", false, here);
    EXPECT_EQ(repo.git({"log", "-1", "--format=%s", "--encoding=UTF-8"}), "#13 说明");
}

TEST_F(Committing, ConcludesAMerge) {
    const test::Host host;
    repo.makeConflict();
    repo.write("file.txt", "both\n");
    repo.write("more", "x");
    const QList<FileChange> changes = repo.allChanges();
    const QString whole = "A merge or cherry-pick is in progress. It can only be committed whole.";
    EXPECT_EQ(refusal([&] { WorkingTree::commitPartial(changes, {}, "x", false, here); }), whole);

    const QList<FileChange> gone = {{.path = "known to nobody", .kind = Kind::modified}};
    // A path that neither Git nor the disk knows must not keep the merge from being concluded.
    const CommitResult result = WorkingTree::commitMerge(changes + gone, {}, "Merge it", host.location(repo.path()));
    EXPECT_EQ(result, (CommitResult{.hash = repo.head(), .fileCount = 3, .message = "Merge it"}));
    // The hashes of two parents have one space between them.
    EXPECT_EQ(repo.git({"show", "-s", "--format=%P"}).count(' '), 1);
    EXPECT_EQ(repo.changes(), "");

    WorkingTree::undoCommit(result, here);
    // Undoing goes back to the first parent and leaves the whole outcome of the merge staged.
    EXPECT_EQ(repo.changes(), "M  file.txt\nA  more");
}

TEST_F(Committing, RefusesFilesInConflictWhateverTheyComeFrom) {
    repo.commit("base", "file", "1\n");
    repo.write("file", "stashed\n");
    repo.git({"stash"});
    repo.commit("ours", "file", "ours\n");
    repo.write("other", "1\n");
    // A stash that does not apply cleanly leaves files in conflict without a merge in progress, so
    // looking for a merge would not find them.
    EXPECT_EQ(repo.status({"stash", "pop"}), 1);
    EXPECT_EQ(refusal([&] { commit({"file"}); }), "Resolve the conflicts first.");
    const QString conflict = repo.git({"ls-files", "--unmerged"});
    commit({"other"});
    EXPECT_EQ(committed(), "A\tother");
    // Committing another file must leave the three versions of the conflicting one in the index,
    // or the conflict could no longer be resolved from them.
    EXPECT_EQ(repo.git({"ls-files", "--unmerged"}), conflict);
}

// What `git commit` takes of a merge: all that it has staged. What lies on the disk in its place is not the user's doing.
TEST_F(Committing, ConcludesAMergeAsItWasMerged) {
    const test::Repository part;
    const QString one = part.commit("one", "x", "1\n"), two = part.commit("two", "x", "2\n");
    // A repository within the repository. Git records just the hash of its commit, which is `one`
    // in the base and `two` on the side.
    repo.git({"clone", "--quiet", part.path(), repo.path("part")});
    repo.git({"-C", "part", "checkout", "--quiet", one});
    for (const char* name : {"build", "clash", "in/x", "mine", "out/x", "picked"}) repo.write(name, "1\n2\n3\n4\n5\n");
    repo.commit("base");
    repo.write("theirs", "changed\n");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.git({"rm", "--quiet", "--cached", "build"});
    repo.git({"-C", "part", "checkout", "--quiet", two});
    repo.git({"add", "part"});
    for (const char* name : {"clash", "out/x"}) {
        repo.write(name, "theirs\n");
        repo.git({"add", name});
    }
    repo.git({"commit", "--quiet", "--message=theirs"});
    // Untracked on the side, it would stand in the way of switching back to main, which has the
    // file.
    repo.remove("build");
    repo.git({"switch", "--quiet", "main"});
    // Switching branches leaves the inner repository where it is. Unless it goes back by hand,
    // "ours" would record `two` as well.
    repo.git({"-C", "part", "checkout", "--quiet", one});
    repo.commit("ours", "clash", "ours\n");
    // Takes out/x off the disk. The change that the merge brings to it is then in the index alone.
    repo.git({"sparse-checkout", "set", "--cone", "in"});
    EXPECT_EQ(repo.status({"merge", "side"}), 1);
    // The merge deletes this file, and now an untracked one lies in its place. The commit must
    // record the deletion and leave the new file alone.
    repo.write("build", "made again\n");
    repo.write("clash", "both\n");
    repo.write("picked", "one\n2\n3\n4\nfive\n");
    repo.write("mine", "not for this commit\n");

    QList<FileChange> whole = repo.allChanges();
    whole.removeIf([](const FileChange& change) {
        return change.kind == Kind::untracked || change.path == "mine" || change.path == "picked";
    });
    const QList<WorkingTree::PartialFile> partial = {
        {repo.change("picked"), test::leavingOut({{true, 4, "5"}, {false, 4, "five"}}, repo.change("picked"), here)}};
    WorkingTree::commitMerge(whole, partial, "Merge", here);
    EXPECT_EQ(committed(), "D\tbuild\nM\tclash\nM\tout/x\nM\tpart\nM\tpicked");
    // The inner repository still has `one` checked out, but the merge has staged `two`, and that
    // is what counts.
    EXPECT_EQ(repo.git({"rev-parse", "HEAD:part"}), two);
    EXPECT_EQ(repo.git({"show", "HEAD:picked"}), "one\n2\n3\n4\n5");
    EXPECT_EQ(repo.read("build"), "made again\n");
    repo.remove("part");
}

// Else it would be gone with the merge, should that be aborted now.
TEST_F(Committing, StagesNothingForAMergeThatIsRefused) {
    repo.write("mine", "1\n");
    repo.commit("base");
    repo.git({"switch", "--quiet", "-c", "side"});
    repo.commit("theirs", "theirs", "1\n");
    repo.git({"switch", "--quiet", "main"});
    repo.commit("ours", "ours", "1\n");
    // Leaves the merge open although there is no conflict, so that `commitMerge` has to conclude
    // it.
    repo.git({"merge", "--quiet", "--no-commit", "side"});
    repo.write("mine", "2\n");
    repo.write("new", "2\n");
    repo.write(".git/hooks/pre-commit", "#!/bin/sh\nexit 1\n");
    chmod(qPrintable(repo.path(".git/hooks/pre-commit")), 0755);
    const QString before = repo.state();
    EXPECT_THROW(WorkingTree::commitMerge(repo.allChanges(), {}, "Merge", here), Git::Failure);
    // Neither "mine" nor "new" may remain staged after the hook has refused.
    EXPECT_EQ(repo.state(), before);
}

// Files that are not checked out are in every commit all the same.
TEST_F(Committing, DeletesNothingThatIsNotCheckedOut) {
    for (const char* name : {"in/x", "marked", "out/x", "out/y"}) repo.write(name, "1\n");
    repo.write("out/x", "2\n");
    const QString first = repo.commit("first");
    repo.write("out/x", "3\n");
    repo.write("marked", "3\n");
    const QString second = repo.commit("second");
    repo.git({"config", "index.sparse", "true"});  // whole folders may be one entry
    repo.git({"sparse-checkout", "set", "--cone", "in"});
    const test::Host host;
    for (const Location& location : {here, host.location(repo.path())}) {
        // Only without the mark does the hard reset put the file back on the disk, where the
        // previous round removed it.
        repo.git({"update-index", "--no-skip-worktree", "marked"});
        repo.git({"reset", "--quiet", "--hard", second});
        // Moves HEAD alone, so the index still has the second commit. "marked" and "out/x" are
        // thereby staged changes whose contents are not on the disk.
        repo.git({"reset", "--quiet", "--soft", first});
        repo.git({"update-index", "--skip-worktree", "marked"});
        repo.remove("marked");
        repo.write("in/x", "2\n");
        repo.write("new", "new\n");
        const QString marks = repo.git({"ls-files", "-t", "out", "marked"});
        WorkingTree::commitFiles({repo.change("in/x")}, "Other files", false, location);
        // The other staged changes have to stay out of this commit, and the files that are absent
        // must not count as deleted.
        EXPECT_EQ(committed(), "M\tin/x");
        EXPECT_EQ(repo.git({"ls-files", "-t", "out", "marked"}), marks);
        WorkingTree::commitFiles(repo.allChanges(), "All", false, location);
        // Both absent files go in with their staged contents. "out/y" has not changed and must not
        // appear.
        EXPECT_EQ(committed(), "M\tmarked\nA\tnew\nM\tout/x");
        // Files marked as not checked out must keep that mark through both commits, or they would
        // look deleted afterwards.
        EXPECT_EQ(repo.git({"ls-files", "-t", "out", "marked"}), marks);
        EXPECT_EQ(repo.changes(), "");
    }
}

TEST_F(Committing, SummarisesTheNextCommit) {
    for (const char* format : {"--object-format=sha1", "--object-format=sha256"}) {
        // Hides the repository of the fixture, since the length of the hashes is fixed when a
        // repository is made.
        const test::SoundRepository repo({format});
        const Location here = repo.location();
        // Neither an external diff program, here one that just fails, nor colours may get into the
        // summary.
        repo.git({"config", "diff.external", "false"});
        repo.git({"config", "color.diff", "always"});
        repo.write("new", "one\n");
        const QList<FileChange> ticked = {repo.change("new")};
        EXPECT_EQ(WorkingTree::stagedSummary(false, here).beginning(), "");
        EXPECT_THAT(WorkingTree::tickedSummary(ticked, {}, false, here).beginning().toStdString(), testing::HasSubstr("+one"));
        repo.commit("first");
        EXPECT_EQ(WorkingTree::stagedSummary(false, here).beginning(), "");
        // Amending the first commit means comparing with nothing at all, so its whole content
        // appears.
        EXPECT_THAT(WorkingTree::stagedSummary(true, here).beginning().toStdString(), testing::HasSubstr("+one"));
        repo.commit("second", "other", "two\n");
        repo.git({"mv", "new", "renamed"});
        const std::string amended = WorkingTree::stagedSummary(true, here).beginning().toStdString();
        // An amendment covers the last commit and what is staged now. The renamed file has the
        // same content as before, so its text from the first commit must not appear.
        EXPECT_THAT(amended, testing::AllOf(testing::HasSubstr("+two"), testing::HasSubstr("rename from new"),
                                            testing::Not(testing::HasSubstr("one"))));
    }
    expectNoScratchFolder();
}

}  // namespace
}  // namespace qorv
