#include "model/NextCommit.h"

#include "model/ChangeTree.h"

namespace qorv {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

TickRules::TickRules(const RepoStatus& status, bool isStaging, const CommitChoices& choices, bool amends)
    : isStaging(isStaging), isInCommit(status.isInCommit()), amends(amends && !status.operation), choices(choices) {}

//                                           by itself     without its tick     without some lines     without any line
//
//   changed, deleted, renamed, added        in            out                  in part                out
//   new, and not known to Git               out           out
//   submodule that only lags behind, or     out           out
//   has changes that only it can commit
//
// A merge, pick, revert or rebase commits all that Git has brought, whatever the user leaves out of other commits. Its files may
// be corrected, though nothing beside them:
//
//   as Git has staged it, or in conflict    in            in                   in                     in
//   edited since                            in            in as it was staged  in part                in as it was staged
//   any other                               out           out                  in part when ticked    out
//
// With the staging area the index decides. An amendment goes without the lines that its commit was made without, too.
TickRules::Answer TickRules::of(const FileChange& change) const {
    if (isStaging)
        return {choices.ticks.value(change.path, change.stage == Stage::staged) ? Inclusion::on : Inclusion::off};
    const bool isBrought = isOfGit(change);
    if (isBrought && (change.isOfOperation || change.kind == Kind::added)) return {Inclusion::on, true};
    const Inclusion least = isBrought ? Inclusion::mixed : Inclusion::off;
    if (!ownTick(change).value_or(isDefault(change))) return {least};
    const SeenChange without = linesLeftOut(change);
    if (!without.isPart()) return {Inclusion::on};
    return {without.isAllOut() ? least : Inclusion::mixed, false, without};
}

// Git has brought the change, for the merge or the like that is under way. A new file may also be one that the user has ticked.
bool TickRules::isOfGit(const FileChange& change) const {
    if (!isInCommit || change.kind == Kind::untracked) return false;
    return change.kind == Kind::conflicted || (change.indexState != u' ' && !(change.kind == Kind::added && ownTick(change)));
}

static bool isDefaultOtherwise(const FileChange& change) {
    return change.kind != Kind::untracked && !change.isBehind && !change.isOnlyInside;
}

bool TickRules::isDefault(const FileChange& change) const {
    if (!isInCommit) return isDefaultOtherwise(change);
    return isOfGit(change) || change.kind == Kind::added;
}

// What the user has decided. None: nothing, or it was about a change that is away, say in a stash, and another one is in the
// file.
std::optional<bool> TickRules::ownTick(const FileChange& change) const {
    const auto tick = choices.ticks.constFind(change.path);
    if (tick == choices.ticks.cend()) return {};
    const auto seen = *tick ? choices.leftOut.cend() : choices.leftOut.constFind(change.path);
    return seen != choices.leftOut.cend() && seen->awaySince != 0 ? std::nullopt : std::optional(*tick);
}

// A deleted file has no parts.
SeenChange TickRules::linesLeftOut(const FileChange& change) const {
    if (change.kind == Kind::deleted || (choices.leftOut.isEmpty() && !amends)) return {};
    const SeenChange own = choices.leftOut.value(change.path);
    return amends ? own.with(choices.leftOutOfLast.value(change.path)) : own;
}

NextCommit TickRules::sumUp(const QList<FileChange>& all, const QList<FileChange>& listed) const {
    NextCommit sum;
    for (const FileChange& change : all) {
        const Answer answer = of(change);
        const bool isIncluded = answer.inclusion != Inclusion::off;
        sum.hasConflict |= change.kind == Kind::conflicted && (isIncluded || isStaging);
        if (!isIncluded) continue;
        sum.files++;
        sum.isEmpty &= change.isOnlyInside;
        sum.additions += change.additions.value_or(0);
        sum.deletions += change.deletions.value_or(0);
        if (answer.inclusion == Inclusion::on) continue;
        sum.inPart++;
        for (const SeenLine& line : answer.without.lines) (line.isRemoved ? sum.deletions : sum.additions) -= line.isOut;
    }
    sum.additions = std::max(0, sum.additions);
    sum.deletions = std::max(0, sum.deletions);
    sum.folders = ChangeTree::inclusions(listed, [this](const FileChange& change) { return of(change).inclusion; });
    return sum;
}

QList<FileChange> TickRules::tick(bool include, const QList<FileChange>& changes, CommitChoices& chosen) const {
    QList<FileChange> toTrack;
    for (const FileChange& change : changes) {
        if (of(change).isFixed) continue;
        // What was asked for a moment ago may be on its way, though the status does not show it yet.
        const bool isNew = change.kind == Kind::untracked || change.kind == Kind::added;
        const bool changesBack = isNew && chosen.ticks.value(change.path, include) != include;
        // Without a difference the choices stay the very same ones. What is left out during a merge stays out after it.
        const auto before = std::as_const(chosen.ticks).find(change.path);
        const bool isDiffering = include ? !isDefault(change) : isDefault(change) || isDefaultOtherwise(change);
        const bool wasDiffering = before != chosen.ticks.cend();
        if (isDiffering && !(wasDiffering && *before == include)) chosen.ticks[change.path] = include;
        if (!isDiffering && wasDiffering) chosen.ticks.remove(change.path);
        chosen.forgetLeftOut(change.path);
        if (amends && include && chosen.leftOutOfLast.contains(change.path)) chosen.leftOutOfLast.remove(change.path);
        if (changesBack || change.kind == (include ? Kind::untracked : Kind::added)) toTrack.append(change);
    }
    return toTrack;
}

// Only of files that are in: what is left out by default, as during a merge or before Git knows a file, may be ticked later.
CommitChoices TickRules::withoutDefaults(const QList<FileChange>& changes) const {
    CommitChoices left = choices;
    if (isInCommit || std::ranges::none_of(choices.ticks, std::identity())) return left;
    for (const FileChange& change : changes)
        if (choices.ticks.value(change.path) && isDefault(change)) left.ticks.remove(change.path);
    return left;
}

}  // namespace qorv
