#include "git/committing/Continuing.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/WorkingTree.h"
#include "git/branches/Snapshot.h"
#include "git/branches/Stash.h"
#include "git/committing/IndexEntries.h"
#include "git/committing/Staging.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

namespace qorv::WorkingTree {

namespace {

// Edits that are not staged, against the index. A stash has them too until they are back, should all of this be killed.
struct Rest {
    QByteArray patch;
    StashEntry copy;
};

std::optional<Rest> putRestAside(const Location& repo) {
    refreshIndex(repo);
    const QByteArray patch = Git::runData({"diff-files", "--patch", "--binary", "--full-index", "--ignore-submodules=all"}, repo);
    if (patch.isEmpty()) return {};
    const QSet<QString> unstaged = unstagedChanges(repo);
    IndexEntryMap edited = indexEntries(unstaged.values(), repo);
    edited.removeIf([](const auto& entry) { return !entry.value() || entry.value()->startsWith("160000,"); });
    const Rest rest{patch, {.hash = Git::stashOfFiles(edited.keys(), repo), .message = "Changes beside a rebase"}};
    Git::storeStash(rest.copy, repo);
    writeFilesFromIndex(edited.keys(), repo);
    return rest;
}

// Change by change: whole files would take back what the later commits have brought. The index has no part in it, and may be in conflict.
std::optional<QString> bringBack(const Rest& rest, const Location& repo) {
    try {
        Git::runData({"apply", "--whitespace=nowarn", "-"}, repo, {.input = rest.patch});
    } catch (const Error&) {
        return fill(say("Some of your own changes clash with it. They are in git's stash: “%1”.", "你自己的部分改动与它冲突，它们保存在贮藏里：“%1”。"),
                    rest.copy.message);
    }
    Git::dropStash(rest.copy, repo);
    return {};
}

}  // namespace

std::optional<QString> continueWith(const QList<FileChange>& whole, const QList<PartialFile>& partial, RepoOperation operation, const Location& repo) {
    const Shield shield;
    QList<FileChange> changes = whole;
    for (const PartialFile& file : partial) changes.append(file.change);
    const IndexEntryMap before = indexState(touchedPaths(changes), repo);
    const auto last = head(repo);
    const bool isRebase = operation == RepoOperation::rebase;
    std::optional<Rest> rest;
    try {
        // Between two commits, where a "break" stops, a rebase refuses whatever is staged.
        if (!isRebase || Git::resolveCommit("REBASE_HEAD", repo)) addToMerge(whole, partial, repo);
        if (isRebase) rest = putRestAside(repo);
        Git::continueOperation(operation, repo);
    } catch (Error& error) {
        const auto kept = rest ? bringBack(*rest, repo) : std::nullopt;
        if (kept) error.text += '\n' + *kept;
        // What stays staged goes when the operation is aborted. At the next conflict all of it is in a commit.
        if (head(repo) == last && Git::unmergedFiles(repo).isEmpty()) {
            quietly([&] { writeIndexEntries(before, repo); });
            quietly([&] { refreshIndex(repo); });
        }
        throw;
    }
    return rest ? bringBack(*rest, repo) : std::nullopt;
}

}  // namespace qorv::WorkingTree
