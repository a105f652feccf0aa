#include "git/rewriting/OwnWork.h"

#include "git/Git.h"
#include "git/Revisions.h"
#include "git/WorkingTree.h"
#include "git/branches/AssumedFiles.h"
#include "git/committing/IndexEntries.h"
#include "git/conflicts/OwnLines.h"
#include "git/history/Changes.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

// What the merge, or the commit at which it has stopped, brings.
struct Taken {
    QSet<QString> paths, versions;                 // `versions`: "100644,<object>"
};

const char* headOf(RepoOperation operation) {
    switch (operation) {
        case RepoOperation::merge: return "MERGE_HEAD";
        case RepoOperation::rebase: return "REBASE_HEAD";
        case RepoOperation::cherryPick: return "CHERRY_PICK_HEAD";
        case RepoOperation::revert: break;
    }
    return "REVERT_HEAD";
}

Taken takenBy(RepoOperation operation, const Location& repo) {
    const auto commit = resolveCommit(headOf(operation), repo);
    if (!commit) return {};
    const QString base = operation == RepoOperation::merge
                             ? run({"merge-base", "HEAD", *commit}, repo, {.okStatuses = {0, 1}}).trimmed()
                             : resolveCommit(*commit + '^', repo).value_or(QString());
    const QString from = base.isEmpty() ? emptyTree(*commit) : base;
    Taken taken;
    for (const auto& [path, change] : WorkingTree::changesBetween(from, *commit, repo).asKeyValueRange()) {
        taken.paths.insert(path);
        for (const auto& version : {change.from, change.to})
            if (version) taken.versions.insert(*version);
    }
    // Where HEAD has renamed a file, its changes arrive under the new name.
    for (const auto& [before, now] : renamesBetween(from, "HEAD", repo).asKeyValueRange())
        if (taken.paths.contains(before)) taken.paths.insert(now);
    return taken;
}

struct OwnWork {
    QList<FileChange> edits;
    QList<FileChange> corrected;                   // files that the operation has changed, edited after that was staged
    QStringList staged;                            // files that are as the operation has staged them
};

OwnWork ownWork(RepoOperation operation, const Location& repo) {
    const QList<FileChange> edits = ownEdits(repo);
    if (edits.isEmpty()) return {};
    const auto staged = WorkingTree::stagedChanges("HEAD", repo);
    const QSet<QString> unstaged = WorkingTree::unstagedChanges(repo);
    const Taken taken = takenBy(operation, repo);
    OwnWork own;
    for (FileChange edit : edits) {
        const auto version = staged.value(edit.path).to;
        const bool isTaken = taken.paths.contains(edit.path) ||
                             (!unstaged.contains(edit.path) && taken.versions.contains(version.value_or(QString())));
        const bool isDeletion = !version;                    // may have come from the operation, so it counts as its own
        // Where nothing is staged the operation has changed nothing: HEAD had the same already.
        if (!staged.contains(edit.path) || (!isTaken && !isDeletion)) {
            own.edits.append(edit);
        } else if (unstaged.contains(edit.path)) {
            edit.stage = FileChange::Stage::unstaged;
            own.corrected.append(edit);
        } else {
            own.staged.append(edit.path);
        }
    }
    return own;
}

}  // namespace

void keepingOwnWork(RepoOperation operation, const std::function<void()>& step, const Location& repo) {
    const AssumedUnchanged assumed(repo);
    const OwnWork own = ownWork(operation, repo);
    const OwnLines ownLines(repo, own.staged);
    const QString name = gitCommand(operation);
    std::optional<Aside> corrections;              // Git refuses to abort a merge as long as there are any
    if (!own.corrected.isEmpty()) corrections = putAside(own.corrected, fill("Corrections made during a %1", name), repo);
    const Carried carried = carryEdits(own.edits, fill("changes beside a %1", name), step, repo);
    if (carried.refusal) {
        if (corrections) bringBack(*corrections, repo);
        throw *carried.refusal;
    }
    if (corrections) corrections->record.discard();
}

}  // namespace qorv::Git
