#include "git/committing/Committing.h"

#include "git/Git.h"
#include "git/Repositories.h"
#include "git/Revisions.h"
#include "git/WorkingTree.h"
#include "git/branches/History.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/OwnIndex.h"
#include "git/committing/PartialIndex.h"
#include "git/committing/Staging.h"
#include "git/history/Log.h"
#include "git/stashes/StagedAgain.h"
#include "platform/files/paths.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHError.h"
#include "remote/Scratch.h"

#include <algorithm>

#include <fcntl.h>

namespace qorv::WorkingTree {

namespace {

// What is known of a commit before it is made.
struct Draft {
    QString message;
    bool amends = false;
    std::optional<QString> last = {};              // the commit checked out so far
};

Draft draft(const QString& message, bool amend, const std::optional<QString>& last) {
    const QString trimmed = trim(message).toString();
    if (trimmed.isEmpty()) throw Failure{{say("Write a commit message first.", "先写提交说明。")}};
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
        return Git::message(*now, repo).contains(trim(draft.message.section('\n', 0, 0)));
    } catch (const Error&) {
        return false;
    }
}

QByteArray messageOf(const Draft& draft) { return pathToBytes(draft.message) + '\n'; }

CommitResult resultOf(const Draft& draft, qsizetype fileCount, const QString& hash) {
    return {.hash = hash,
            .fileCount = int(fileCount),
            .message = draft.message,
            .amended = draft.amends ? draft.last : std::nullopt};
}

CommitResult readBack(const Draft& draft, qsizetype fileCount, const Location& repo) {
    const Shield shield;
    for (int attempt = 0; attempt < 2; attempt++) {
        try {
            return resultOf(draft, fileCount, head(repo).value_or(QString()));
        } catch (const Error&) {                   // the commit exists all the same, only nothing takes it back
        }
    }
    return resultOf(draft, fileCount, {});
}

// Where only the message is corrected, an empty commit stays one: some have those to start a build.
QStringList optionsOf(const Draft& draft, qsizetype fileCount) {
    if (!draft.amends) return {};
    return fileCount == 0 ? QStringList{"--amend", "--allow-empty"} : QStringList("--amend");
}

// Of what the index holds. Throws only when there is no commit then.
CommitResult commitIndex(const Draft& draft, qsizetype fileCount, const Location& repo) {
    // The message is UTF-8, whatever encoding the user's other commits are in, and has no comments: "#12 Fix …" is a subject.
    const QStringList command = {"-c", "i18n.commitEncoding=UTF-8", "commit", "--quiet", "--cleanup=whitespace", "--file=-"};
    try {
        Git::runData(command + optionsOf(draft, fileCount), repo, {.input = messageOf(draft), .outlivesUs = true});
    } catch (...) {
        if (!wasMade(draft, repo)) throw;
    }
    return readBack(draft, fileCount, repo);
}

Descriptor openIndex(const Location& repo) {
    if (repo.isRemote()) return {};
    return Descriptor(open(pathToBytes(join(Git::gitFolder(repo.path()), "index")).constData(), O_PATH | O_CLOEXEC));
}

// In one exchange with a host.
Start start(const QStringList& comparison, const Location& repo) {
    Descriptor index = openIndex(repo);
    const auto answers = Git::runTogether({{"rev-parse", "--verify", "--quiet", "HEAD"}, comparison}, repo);
    if (answers[1].exit != process::Exit()) throw Git::failure(answers[1]);
    const QString last = decode(answers[0].out).trimmed();
    return {last.isEmpty() ? head(repo) : last, answers[1].out, std::move(index)};
}

// What Git would take for resolved by the mere commit: its file still has both versions.
void refuseConflicts(const QList<FileChange>& changes, const Location& repo) {
    const auto isConflicted = [](const FileChange& change) { return change.kind == FileChange::Kind::conflicted; };
    if (std::ranges::none_of(changes, isConflicted)) return;
    const bool isMerging = Git::resolveCommit("MERGE_HEAD", repo) || Git::resolveCommit("CHERRY_PICK_HEAD", repo);
    throw Failure{{isMerging ? onlyWhole() : say("Resolve the conflicts first.", "请先解决冲突。")}};
}

}  // namespace

CommitResult commitStaged(const QString& message, bool amend, const Location& repo) {
    const Start from = start({"diff", "--cached", "--name-only", "-z", "--find-renames"}, repo);
    const Draft next = draft(message, amend, from.last);
    const qsizetype count = from.staged.count('\0');
    if (count == 0 && !amend) throw Failure{{say("Stage the files to commit first.", "先暂存要提交的文件。")}};
    return commitIndex(next, count, repo);
}

CommitResult commitFiles(const QList<FileChange>& changes, const QString& message, bool amend, const Location& repo) {
    return commitPartial(changes, {}, message, amend, repo);
}

// Throws `OutdatedIndex` when another program has come in between.
static CommitResult commitTicked(const QList<FileChange>& changes, OwnIndex index, const Start& from, const Draft& next,
                                 const Location& repo) {
    const QStringList arguments = optionsOf(next, changes.size());
    std::optional<MadeCommit> made;
    try {
        made = commitFrom(index, from, messageOf(next), arguments, repo);
        if (!made) {
            const ScratchFolder scratch(repo);
            buildIndex(index, scratch.folder, repo);
            index.folder = scratch.folder.url;
            made = commitFrom(index, from, messageOf(next), arguments, repo);
        }
    } catch (const OutdatedIndex&) {
        throw;
    } catch (...) {
        if (!wasMade(next, repo)) throw;
        return readBack(next, changes.size(), repo);
    }
    CommitResult result = resultOf(next, changes.size(), made.value().hash);
    if (made->hasOutdatedIndex) result.outdated = touchedPaths(changes);
    return result;
}

CommitResult commitPartial(const QList<FileChange>& whole, const QList<PartialFile>& partial, const QString& message, bool amend,
                           const Location& repo) {
    QList<FileChange> changes = whole;
    for (const PartialFile& file : partial) changes.append(file.change);
    refuseConflicts(changes, repo);
    std::optional<QString> amended;
    constexpr int mostRounds = 20;                 // each begins with what there is then
    for (int round = 0; round < mostRounds; round++) {
        const Start from = start(stagedCommand({}), repo);
        const Draft next = draft(message, amend, from.last);
        if (changes.isEmpty() && !amend) throw Failure{{say("Tick the files to commit first.", "先勾选要提交的文件。")}};
        if (amended && from.last != amended)
            throw Failure{{say("There is a newer commit, so none was amended.", "已经有了更新的提交，所以没有修改。")}};
        if (amend) amended = from.last;
        const auto staged = parseStaged(from.staged);
        try {
            const IndexEntryMap parts = partialEntries(partial, staged, from.last, repo);
            const OwnIndex index = indexFor(touchedPaths(changes), parts, staged, repo);
            return commitTicked(changes, index, from, next, repo);
        } catch (const OutdatedIndex&) {
        }
    }
    throw Failure{{say("Another program keeps changing the repository, so there is no commit. Try again when it has ended.",
                       "另一个程序一直在改动这个仓库，所以没有提交。请等它结束后再试。")}};
}

// The operation has staged its own changes already. Whatever lies on the disk in their place has not been edited: a submodule
// that still is at its old commit, a file that the other side stopped tracking, one that is not checked out.
void addToMerge(const QList<FileChange>& whole, const QList<PartialFile>& partial,
                FileVersions (*versions)(const FileChange&, const Location&), const Location& repo) {
    const auto [staged, edited] = inParallel([&] { return stagedChanges("HEAD", repo); }, [&] { return unstagedChanges(repo); });
    QStringList added;
    for (const QString& path : touchedPaths(whole)) {
        const auto merged = staged.find(path);
        const bool isMerged = merged != staged.end();
        const bool isSubmodule = isMerged && merged->to && merged->to->startsWith("160000,");
        const bool isNew = !isMerged && !edited.contains(path);
        if (isNew || (edited.contains(path) && !isSubmodule)) added.append(path);
    }
    addToIndex(added, repo);
    IndexEntryMap entries;
    for (const PartialFile& file : partial)
        entries.insert(file.change.path, entryWithout(file, versions(file.change, repo), repo));
    writeIndexEntries(entries, repo);
}

CommitResult commitMerge(const QList<FileChange>& whole, const QList<PartialFile>& partial, const QString& message,
                         const Location& repo) {
    const Git::StagedAgain staged = Git::StagedAgain::ofStopped(repo);
    const Draft next = draft(message, false, head(repo));
    QList<FileChange> changes = whole;
    for (const PartialFile& file : partial) changes.append(file.change);
    const IndexEntryMap before = indexState(touchedPaths(changes), repo);
    try {
        addToMerge(whole, partial, versionsToMerge, repo);
        return commitIndex(next, changes.size(), repo);
    } catch (const SSHError&) {                    // Git may go on there
        throw;
    } catch (const GivenUp&) {
        throw;
    } catch (...) {
        // What stays staged goes when the merge is aborted.
        const Shield shield;
        quietly([&] { writeIndexEntries(before, repo); });
        quietly([&] { refreshIndex(repo); });
        throw;
    }
}

}  // namespace qorv::WorkingTree
