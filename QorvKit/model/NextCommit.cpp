#include "model/NextCommit.h"

#include "model/ChangeTree.h"

namespace qorv {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

TickRules::TickRules(const RepoStatus& status, bool isStaging, const CommitChoices& choices)
    : isStaging(isStaging), isTakingIn(status.operation && status.operation != RepoOperation::rebase), choices(choices) {}

// What has nothing to do with a merge, pick or revert stays out of its commit. A rebase begins with clean files.
bool TickRules::isDefault(const FileChange& change) const {
    if (change.kind == Kind::untracked) return false;
    if (!isTakingIn) return !change.isBehind && !change.isOnlyInside;
    return change.kind == Kind::conflicted || change.indexState != u' ';
}

bool TickRules::isAlways(const FileChange& change) const {
    const bool isTracked = change.kind != Kind::untracked && change.kind != Kind::conflicted;
    return isTakingIn && !isStaging && isTracked && change.indexState != u' ' && change.worktreeState == u' ';
}

bool TickRules::includes(const FileChange& change) const {
    if (isStaging) return choices.ticks.value(change.path, change.stage == Stage::staged);
    if (isAlways(change)) return true;
    return choices.ticks.isEmpty() ? isDefault(change) : choices.ticks.value(change.path, isDefault(change));
}

// A deleted file has no parts.
const SeenChange* TickRules::partLeftOut(const FileChange& change) const {
    if (isStaging || choices.leftOut.isEmpty() || change.kind == Kind::deleted) return nullptr;
    const auto found = choices.leftOut.constFind(change.path);
    return found == choices.leftOut.cend() || !found->isPart() ? nullptr : &*found;
}

Inclusion TickRules::of(const FileChange& change) const {
    if (!includes(change)) return Inclusion::off;
    return partLeftOut(change) ? Inclusion::mixed : Inclusion::on;
}

NextCommit TickRules::sumUp(const QList<FileChange>& all, const QList<FileChange>& listed) const {
    NextCommit sum;
    for (const FileChange& change : all) {
        const bool isIncluded = includes(change);
        sum.hasConflict |= change.kind == Kind::conflicted && (isIncluded || isStaging);
        if (!isIncluded) continue;
        sum.files++;
        sum.isEmpty &= change.isOnlyInside;
        sum.additions += change.additions.value_or(0);
        sum.deletions += change.deletions.value_or(0);
        const SeenChange* part = partLeftOut(change);
        if (!part) continue;
        sum.inPart++;
        for (const SeenLine& line : part->lines) (line.isRemoved ? sum.deletions : sum.additions) -= line.isOut;
    }
    sum.additions = std::max(0, sum.additions);
    sum.deletions = std::max(0, sum.deletions);
    sum.folders = ChangeTree::inclusions(listed, [this](const FileChange& change) { return of(change); });
    return sum;
}

QList<FileChange> TickRules::tick(bool include, const QList<FileChange>& changes, CommitChoices& chosen) const {
    QList<FileChange> toTrack;
    for (const FileChange& change : changes) {
        if (!include && isAlways(change)) continue;            // else its lines would be left out one by one
        // What was asked for a moment ago may be on its way, though the status does not show it yet.
        const bool isNew = change.kind == Kind::untracked || change.kind == Kind::added;
        const bool changesBack = isNew && chosen.ticks.value(change.path, include) != include;
        // Without a difference the choices stay the very same ones.
        const auto before = std::as_const(chosen.ticks).find(change.path);
        const bool isDiffering = include != isDefault(change), wasDiffering = before != chosen.ticks.cend();
        if (isDiffering && !(wasDiffering && *before == include)) chosen.ticks[change.path] = include;
        if (!isDiffering && wasDiffering) chosen.ticks.remove(change.path);
        if (chosen.leftOut.contains(change.path)) chosen.leftOut.remove(change.path);
        if (changesBack || change.kind == (include ? Kind::untracked : Kind::added)) toTrack.append(change);
    }
    return toTrack;
}

// Only of files that are in: what is left out by default, as during a merge or before Git knows a file, may be ticked later.
CommitChoices TickRules::withoutDefaults(const QList<FileChange>& changes) const {
    CommitChoices left = choices;
    if (isTakingIn || std::ranges::none_of(choices.ticks, std::identity())) return left;
    for (const FileChange& change : changes)
        if (choices.ticks.value(change.path) && isDefault(change)) left.ticks.remove(change.path);
    return left;
}

}  // namespace qorv
