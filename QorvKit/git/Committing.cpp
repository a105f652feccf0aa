#include "git/Committing.h"

#include "git/Git.h"
#include "git/History.h"
#include "git/IndexEntries.h"
#include "git/PartialIndex.h"
#include "git/Revisions.h"
#include "git/Staging.h"
#include "git/WorkingTree.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/Scratch.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace qorv::WorkingTree {

namespace {

// What is known of a commit before it is made.
struct Draft {
    QString message;
    bool amends = false;
    std::optional<QString> last = {};              // the commit checked out so far
};

Draft draft(const QString& message, bool amend, const Location& repo) {
    const QString trimmed = trim(message).toString();
    if (trimmed.isEmpty()) throw Failure{{say("Write a commit message first.", "先写提交说明。")}};
    const auto last = head(repo);
    if (amend && !last) throw Failure{{say("There is no commit to amend yet.", "还没有可以修改的提交。")}};
    return {trimmed, amend, last};
}

// Git may fail after it has made the commit: ended during the last hook, or unable to write its index on a full disk. But another
// program's commit may have come in between as well, hence the look at the message, to which hooks may have added.
bool wasMade(const Draft& draft, const Location& repo) {
    const Shield shield;
    try {
        const auto now = head(repo);
        if (!now || now == draft.last) return false;
        const auto commit = Git::commit(*now, repo);
        return commit && commit->subject.contains(trim(draft.message.section('\n', 0, 0)));
    } catch (const Error&) {
        return false;
    }
}

// Commits from an index of our own. Git reads it once more after the hooks, when this program may have ended or lost the host: an
// index that is gone by then counts as empty, and the commit would delete every file. So it belongs to the shell that runs Git.
// That also brings the repository's own index up to date when nobody listens any more, which on a host it cannot know: there it
// writes into a file. While that index is locked, there is no commit, just as with `git commit` alone.
const char commitFromOwnIndex[] = R"sh(alias.commit-own-index=!run() {
    lock=$(git rev-parse --git-path index.lock)
    if [ -e "$lock" ]; then
        echo "Another program is using the repository, or has crashed there. In that case, remove this file: $lock" >&2
        exit 128
    fi
    own=$(mktemp -d "${TMPDIR:-/tmp}/qorvel.XXXXXX") || exit
    trap 'rm -rf "$own"' EXIT
    trap 'exit 1' HUP INT TERM
    mv "${GIT_INDEX_FILE%/*}" "$own/commit" || exit
    GIT_INDEX_FILE=$own/commit/index
    last=$(git rev-parse --verify --quiet HEAD || git hash-object -t tree /dev/null)
    git diff-index --cached --name-only --no-renames -z "$last" >"$own/paths"
    git commit "$@" || exit
    trap '' PIPE
    [ ! -f /dev/stdout ] && echo 2>/dev/null && exit
    [ -s "$own/paths" ] || exit 0                  # without paths, all would be unstaged
    unset GIT_INDEX_FILE
    for try in 1 2 3 4; do
        git --literal-pathspecs reset --quiet --pathspec-from-file="$own/paths" --pathspec-file-nul 2>/dev/null
        [ $? = 128 ] || break                      # somebody has it locked
        sleep 1
    done
    exit 0
}; run)sh";

// Runs `git commit`, and throws only when there is no commit then.
void makeCommit(const Draft& draft, const QStringList& arguments, const Location& repo, const Environment& environment = {}) {
    // The message is UTF-8, whatever encoding the user's other commits are in.
    QStringList command = {"-c", "i18n.commitEncoding=UTF-8"};
    command += environment.contains("GIT_INDEX_FILE") ? QStringList{"-c", commitFromOwnIndex, "commit-own-index"} : QStringList("commit");
    command += {"--quiet", "--file=-"};
    if (draft.amends) command += "--amend";
    try {
        Git::runData(command + arguments, repo, {.environment = environment, .input = pathToBytes(draft.message) + '\n'});
    } catch (...) {
        if (!wasMade(draft, repo)) throw;
    }
}

CommitResult readBack(const Draft& draft, qsizetype fileCount, const Location& repo) {
    const Shield shield;
    CommitResult result{.fileCount = int(fileCount), .message = draft.message, .amended = draft.amends ? draft.last : std::nullopt};
    for (int attempt = 0; attempt < 2 && result.hash.isEmpty(); attempt++) {
        try {
            const QStringList commits = Git::withParents("HEAD", repo);
            result.hash = commits.first();
            result.isRoot = commits.size() == 1;
        } catch (const Error&) {                   // the commit exists all the same, only nothing takes it back
        }
    }
    return result;
}

// The entries of the index that the commit has made old: those of the ticked paths, and those of files that hooks added to it.
IndexEntryMap outdatedEntries(const QSet<QString>& ticked, const std::optional<QString>& last, const Location& repo) {
    const QMap<QString, EntryChange> staged = stagedChanges("HEAD", repo);
    if (staged.isEmpty()) return {};
    const QMap<QString, EntryChange> committed = changesBetween(last ? *last : Git::emptyTree(head(repo).value()), "HEAD", repo);
    IndexEntryMap entries;
    for (const auto& [path, entry] : staged.asKeyValueRange()) {
        const auto found = committed.find(path);
        const bool isOfHook = found != committed.end() && found->from == entry.to && !entry.inConflict;
        if (isOfHook || ticked.contains(path)) entries.insert(path, entry.from);
    }
    return entries;
}

// After a commit that was not made from the index. Without this, committed files look as if the opposite were staged, and the next
// commit takes them back. Answers with the paths for which it failed.
QStringList updateIndex(const QStringList& ticked, const std::optional<QString>& last, const Location& repo) {
    using namespace std::chrono_literals;
    const Shield shield;
    const auto limit = std::chrono::steady_clock::now() + 2s;
    QStringList outdated = ticked;
    while (true) {
        try {
            const IndexEntryMap entries = outdatedEntries(QSet<QString>(ticked.begin(), ticked.end()), last, repo);
            if (entries.isEmpty()) return {};
            outdated = entries.keys();
            writeIndexEntries(entries, repo);
            // Else every later status reads these files again.
            refreshIndex(repo);
            return {};
        } catch (const Error& error) {
            const bool isLocked = error.text.contains("index.lock");
            if (!isLocked || std::chrono::steady_clock::now() > limit) return outdated;
        }
        std::this_thread::sleep_for(50ms);
    }
}

CommitResult finish(const Draft& draft, const QStringList& ticked, qsizetype fileCount, const Location& repo) {
    const Shield shield;
    auto [result, outdated] =
        inParallel([&] { return readBack(draft, fileCount, repo); }, [&] { return updateIndex(ticked, draft.last, repo); });
    result.outdated = outdated;
    return result;
}

// Whether Git can commit the files by itself. New ones would have to be staged before and, after a failure, taken out again. Of
// deleted ones it takes whatever stands in their place now, or behind a link. And many take it longer than everything else together.
bool suitsGit(const QList<FileChange>& changes) {
    constexpr qsizetype mostFiles = 300;
    return changes.size() <= mostFiles && std::ranges::all_of(changes, [](const FileChange& change) {
               return change.kind == FileChange::Kind::modified || change.kind == FileChange::Kind::added;
           });
}

// Git refuses to commit a part while it merges, but cannot know that an index of ours is one.
void refuseDuringMerge(const Location& repo) {
    const QByteArray names = "MERGE_HEAD\nCHERRY_PICK_HEAD\n";
    const QString answer = Git::run({"cat-file", "--batch-check=%(objectname)"}, repo, {.input = names});
    if (answer.count(" missing\n") == 2) return;
    throw Failure{{say("A merge or cherry-pick is in progress. It can only be committed whole.", "正在进行合并或 cherry-pick，只能整个提交。")}};
}

}  // namespace

CommitResult commitStaged(const QString& message, bool amend, const Location& repo) {
    const Draft next = draft(message, amend, repo);
    const qsizetype count = Git::runData({"diff", "--cached", "--name-only", "-z", "--no-renames"}, repo).count('\0');
    if (count == 0 && !amend) throw Failure{{say("Stage the files to commit first.", "先暂存要提交的文件。")}};
    makeCommit(next, {}, repo);
    return readBack(next, count, repo);
}

CommitResult commitFiles(const QList<FileChange>& changes, const QString& message, bool amend, const Location& repo) {
    const Draft next = draft(message, amend, repo);
    if (changes.isEmpty() && !amend) throw Failure{{say("Tick the files to commit first.", "先勾选要提交的文件。")}};
    if (!suitsGit(changes)) return commitPartial(changes, {}, message, amend, repo);

    // The option for literal paths would reach the hooks, which name files by patterns.
    const QStringList paths = touchedPaths(changes);
    QStringList arguments = {"--only", "--"};
    for (const QString& path : paths) arguments += ":(literal)" + path;
    makeCommit(next, arguments, repo);
    return finish(next, paths, changes.size(), repo);
}

CommitResult commitPartial(const QList<FileChange>& whole, const QList<PartialFile>& partial, const QString& message, bool amend,
                           const Location& repo) {
    const Draft next = draft(message, amend, repo);
    refuseDuringMerge(repo);
    const ScratchFolder scratch(repo);
    const PartialIndex index = buildPartialIndex(whole, partial, next.last, scratch.folder, repo);
    makeCommit(next, {}, repo, index.environment);
    return finish(next, index.paths, whole.size() + partial.size(), repo);
}

CommitResult commitMerge(const QList<FileChange>& changes, const QString& message, const Location& repo) {
    const Draft next = draft(message, false, repo);
    addToIndex(touchedPaths(changes), repo);
    makeCommit(next, {}, repo);
    return readBack(next, changes.size(), repo);
}

}  // namespace qorv::WorkingTree
