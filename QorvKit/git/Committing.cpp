#include "git/Committing.h"

#include "git/Changes.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/IndexEntries.h"
#include "git/PartialIndex.h"
#include "git/Revisions.h"
#include "git/Staging.h"
#include "git/WorkingTree.h"
#include "platform/language.h"
#include "platform/paths.h"
#include "platform/stop.h"
#include "platform/text.h"
#include "remote/SSHLocation.h"
#include "remote/Scratch.h"

#include <algorithm>
#include <chrono>
#include <thread>

namespace qorv::WorkingTree {

namespace {

// Above this, Git takes longer to find the ticked paths among all others than to do anything else.
constexpr qsizetype mostPathsForGit = 500;

// What is known of a commit before it is made.
struct Draft {
    QString message;
    bool amends = false;
    std::optional<QString> before = {};            // the commit checked out
};

Draft draft(const QString& message, bool amend, const Location& repo) {
    const QString trimmed = trim(message).toString();
    if (trimmed.isEmpty()) throw Failure{{say("Write a commit message first.", "先写提交说明。")}};
    Draft draft{trimmed, amend, head(repo)};
    if (amend && !draft.before) throw Failure{{say("There is no commit to amend yet.", "还没有可以修改的提交。")}};
    return draft;
}

// Git may fail after it has made the commit: ended during the last hook, or unable to write its index on a full disk. Another
// program's commit may have come in between as well, hence the look at the message, which hooks may have added to.
bool wasMade(const Draft& draft, const Location& repo) {
    const Shield shield;
    try {
        const auto now = head(repo);
        if (!now || now == draft.before) return false;
        const auto commit = Git::commit(*now, repo);
        return commit && commit->subject.contains(trim(draft.message.section('\n', 0, 0)));
    } catch (const Error&) {
        return false;
    }
}

// The commit that is checked out now, and its parents. Empty when nobody answers.
QStringList readBack(const Location& repo) {
    for (int attempt = 0; attempt < 2; attempt++) {
        try {
            return Git::run({"rev-list", "--parents", "--max-count=1", "HEAD"}, repo).trimmed().split(' ', Qt::SkipEmptyParts);
        } catch (const Error&) {
        }
    }
    return {};
}

// Runs `git commit`. From then on nothing may throw: the commit exists.
CommitResult commit(const Draft& draft, const QStringList& arguments, int fileCount, const ScratchFolder& scratch, const Location& repo,
                    const Environment& environment = {}) {
    const QString file = hostPath(scratch.folder.write("message", pathToBytes(draft.message) + '\n'));
    // The file is UTF-8, whatever encoding the user's other commits are in.
    QStringList command = {"-c", "i18n.commitEncoding=UTF-8", "commit", "--quiet", "--file=" + file};
    if (draft.amends) command += "--amend";
    try {
        Git::runData(command + arguments, repo, {.environment = environment});
    } catch (...) {
        if (!wasMade(draft, repo)) throw;
    }
    const Shield shield;
    const QStringList commits = readBack(repo);
    return {.hash = commits.value(0),
            .isRoot = commits.size() == 1,
            .fileCount = fileCount,
            .message = draft.message,
            .amended = draft.amends ? draft.before : std::nullopt};
}

// Git refuses to commit a part while it merges, but does not know that our index is one.
void refuseDuringMerge(const Location& repo) {
    const QString names = "MERGE_HEAD\nCHERRY_PICK_HEAD\n";
    const QString answer = Git::run({"cat-file", "--batch-check=%(objectname)"}, repo, {.input = names.toUtf8()});
    if (answer.count(" missing\n") == 2) return;
    throw Failure{{say("A merge or cherry-pick is in progress. It can only be committed whole.", "正在进行合并或 cherry-pick，只能整个提交。")}};
}

// After a commit that was not made from the index: committed files would look as if the opposite were staged, and the next commit
// would take them back. The same goes for what hooks added to the commit. Answers with the paths for which it failed.
QStringList updateIndex(const QStringList& ticked, const Draft& draft, const CommitResult& result, const Location& repo) {
    using namespace std::chrono_literals;
    const Shield shield;
    const QSet<QString> tickedPaths(ticked.begin(), ticked.end());
    const auto limit = std::chrono::steady_clock::now() + 2s;
    QStringList outdated = ticked;
    while (true) {
        try {
            const QMap<QString, EntryChange> staged = stagedChanges(repo);
            if (staged.isEmpty()) return {};
            const auto committed = changesBetween(draft.before.value_or(Git::emptyTree(result.hash)), result.hash, repo);
            IndexEntryMap entries;
            for (const auto& [path, entry] : staged.asKeyValueRange()) {
                const auto found = committed.find(path);
                const bool isOfHook = found != committed.end() && found->from == entry.to && !entry.inConflict;
                if (isOfHook || tickedPaths.contains(path)) entries.insert(path, entry.from);
            }
            if (entries.isEmpty()) return {};
            outdated = entries.keys();
            writeIndexEntries(entries, repo);
            Git::runData({"update-index", "-q", "--refresh"}, repo, {.okStatuses = {0, 1}});
            return {};
        } catch (const Error& error) {
            const bool isLocked = error.text.contains("index.lock");
            if (!isLocked || std::chrono::steady_clock::now() > limit) return outdated;
        }
        std::this_thread::sleep_for(50ms);
    }
}

// Whether Git can commit the files by itself. It cannot take new ones, which would have to be staged before and, after a failure,
// taken out again; and it would bring back a file that the user stopped tracking.
bool suitsGit(const QList<FileChange>& changes, const QStringList& paths, const Location& repo) {
    if (paths.size() > mostPathsForGit) return false;
    if (std::ranges::any_of(changes, [](const FileChange& change) { return change.kind == FileChange::Kind::untracked; })) return false;
    return paths.isEmpty() || !stagedDeletions(repo).intersects(QSet<QString>(paths.begin(), paths.end()));
}

}  // namespace

CommitResult commitStaged(const QString& message, bool amend, const Location& repo) {
    const Draft next = draft(message, amend, repo);
    const QByteArray staged = Git::runData({"diff", "--cached", "--name-only", "-z", "--no-renames"}, repo);
    if (staged.isEmpty() && !amend) throw Failure{{say("Stage the files to commit first.", "先暂存要提交的文件。")}};
    return commit(next, {}, int(staged.count('\0')), ScratchFolder(repo), repo);
}

CommitResult commitFiles(const QList<FileChange>& changes, const QString& message, bool amend, const Location& repo) {
    const Draft next = draft(message, amend, repo);
    if (changes.isEmpty() && !amend) throw Failure{{say("Tick the files to commit first.", "先勾选要提交的文件。")}};
    const QStringList paths = touchedPaths(changes);
    if (!suitsGit(changes, paths, repo)) return commitPartial(changes, {}, message, amend, repo);

    const ScratchFolder scratch(repo);
    QStringList arguments = {"--only"};
    if (!paths.isEmpty()) {
        // The option for literal paths would reach the hooks, which name files by patterns.
        QByteArray list;
        for (const QString& path : paths) list += ":(literal)" + pathToBytes(path) + '\0';
        arguments += {"--pathspec-from-file=" + hostPath(scratch.folder.write("paths", list)), "--pathspec-file-nul"};
    }
    CommitResult result = commit(next, arguments, int(changes.size()), scratch, repo);
    result.outdated = updateIndex(paths, next, result, repo);
    return result;
}

CommitResult commitPartial(const QList<FileChange>& whole, const QList<PartialFile>& partial, const QString& message, bool amend,
                           const Location& repo) {
    const Draft next = draft(message, amend, repo);
    refuseDuringMerge(repo);
    const ScratchFolder scratch(repo);
    const PartialIndex index = buildPartialIndex(whole, partial, scratch.folder, repo);
    CommitResult result = commit(next, {}, int(whole.size() + partial.size()), scratch, repo, index.environment);
    result.outdated = updateIndex(index.paths, next, result, repo);
    return result;
}

CommitResult commitMerge(const QList<FileChange>& changes, const QString& message, const Location& repo) {
    const Draft next = draft(message, false, repo);
    const ScratchFolder scratch(repo);
    addToIndex(touchedPaths(changes), repo);
    return commit(next, {}, int(changes.size()), scratch, repo);
}

}  // namespace qorv::WorkingTree
