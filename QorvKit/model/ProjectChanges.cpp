// The local changes of a project as its list has them, and what the viewer shows of one.

#include "git/Git.h"
#include "git/comparing/DiffRequest.h"
#include "model/ChangeList.h"
#include "model/Project.h"
#include "model/Ticks.h"

namespace qorv {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

// Read from the listed state, so it agrees with the rows at hand.
bool Project::isStaging() const { return changes.listed().of.isStaging(); }

const QList<FileChange>& Project::allChanges() const { return changes.listed().of.changes(); }

void Project::filterFiles(const QString& part) {
    changes.filter(part);
    compared.filter(part);
}

// A path can be listed twice, once for its index half and once for the worktree, so the request's
// source decides which half is meant. A request for another root, or one that compares no local
// change, finds nothing.
std::optional<FileChange> Project::changeShownBy(const DiffRequest& request) const {
    const bool isStaged = std::holds_alternative<DiffRequest::Staged>(request.source);
    if (request.root != url || !(isStaged || request.comparesLocalChange())) return {};
    for (const FileChange& change : allChanges()) {
        if (change.path == request.path && change.isIndexHalf() == isStaged) return change;
    }
    return {};
}

DiffRequest Project::diffRequest(const FileChange& change, bool ignoreWhitespace) const {
    DiffRequest request{.root = url, .path = change.path, .kind = change.kind, .ignoreWhitespace = ignoreWhitespace};
    // Before the first commit HEAD names nothing, so an empty tree takes its place and every line
    // counts as added.
    const QString head = status->isInitial ? Git::emptyTree(change.indexHash.value_or(QString())) : "HEAD";
    const bool isInConflict = change.kind == Kind::conflicted;

    // Stage 0 of the index is the other side here. An untracked file has no entry there and a
    // conflicted one has no stage 0, so both go on below.
    if (change.stage == Stage::unstaged && change.kind != Kind::untracked && !isInConflict) {
        request.source = DiffRequest::Worktree{":0"};
        request.indexVersion = change.indexHash;
        return request;
    }
    request.oldPath = change.oldPath;
    if (change.isIndexHalf()) {
        request.source = DiffRequest::Staged{head};
        request.indexVersion = change.indexHash;
    } else if (isInConflict && *conflictBase != ConflictBase::head) {
        // During a conflict the index keeps the common base as stage 1 and the other side as stage
        // 3.
        request.source = DiffRequest::Worktree{*conflictBase == ConflictBase::base ? ":1" : ":3"};
    } else {
        request.source = DiffRequest::Worktree{isInConflict ? "HEAD" : head};
    }
    return request;
}

void Project::followList() {
    // The pair holds copies, so nothing that the calls below set off can change them under the
    // loop.
    const auto& [next, toTrack] = std::pair(changes.shown.peek().of.status, changes.shown.peek().toTrack);
    if (!next.changes.isSharedWith(status.peek().changes) || next != status.peek())
        status.modify([&](RepoStatus& status) { status = next; });
    for (const auto& [include, files] : toTrack) ticks.track(include, files);
}

}  // namespace qorv
