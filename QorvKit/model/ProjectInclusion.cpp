// What the next commit takes. With the staging area that is the index; without it files are ticked, and lines of them left out.

#include "git/Git.h"
#include "git/committing/PickedLines.h"
#include "model/PickableChange.h"
#include "model/ProjectTicks.h"
#include "settings/ChangesSettings.h"

namespace qorv {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

// ---------------------------------------------------------------------------------------------------- What decides about ticks

Project::Ticks::Ticks(const RepoStatus& status, bool usesStagingArea, const QHash<QString, bool>& overrides,
                      const QHash<QString, QSet<ChangeLine>>& leftOut)
    : isStaging(usesStagingArea && status.isSplit), isTakingIn(status.operation && status.operation != RepoOperation::rebase), overrides(overrides), leftOut(leftOut) {}

// What has nothing to do with a merge, pick or revert stays out of its commit. A rebase begins with clean files.
bool Project::Ticks::isDefault(const FileChange& change) const {
    if (change.kind == Kind::untracked) return false;
    if (!isTakingIn) return !change.isBehind && !change.isOnlyInside;
    return change.kind == Kind::conflicted || change.indexState != u' ';
}

bool Project::Ticks::isAlways(const FileChange& change) const {
    const bool isTracked = change.kind != Kind::untracked && change.kind != Kind::conflicted;
    return isTakingIn && !isStaging && isTracked && change.indexState != u' ' && change.worktreeState == u' ';
}

bool Project::Ticks::includes(const FileChange& change) const {
    if (isStaging) return change.stage == Stage::staged;
    if (isAlways(change)) return true;
    return overrides.isEmpty() ? isDefault(change) : overrides.value(change.path, isDefault(change));
}

const QSet<ChangeLine>* Project::Ticks::linesLeftOut(const FileChange& change) const {
    if (isStaging || leftOut.isEmpty()) return nullptr;
    const auto found = leftOut.constFind(change.path);
    return found == leftOut.cend() ? nullptr : &*found;
}

Inclusion Project::Ticks::of(const FileChange& change) const {
    if (!includes(change)) return Inclusion::off;
    return linesLeftOut(change) ? Inclusion::mixed : Inclusion::on;
}

Project::NextCommit Project::Ticks::sumUp(const QList<FileChange>& all, const QList<FileChange>& shown) const {
    NextCommit sum;
    for (const FileChange& change : all) {
        const bool isIncluded = includes(change);
        sum.hasConflict |= change.kind == Kind::conflicted && (isIncluded || isStaging);
        if (!isIncluded) continue;
        sum.files++;
        sum.isEmpty &= change.isOnlyInside;
        sum.additions += change.additions.value_or(0);
        sum.deletions += change.deletions.value_or(0);
        const auto* lines = linesLeftOut(change);
        if (!lines) continue;
        sum.inPart++;
        for (const ChangeLine& line : *lines) (line.removed ? sum.deletions : sum.additions)--;
    }
    sum.additions = std::max(0, sum.additions);
    sum.deletions = std::max(0, sum.deletions);
    sum.folders = ChangeTree::inclusions(shown, [this](const FileChange& change) { return of(change); });
    return sum;
}

Project::Ticks Project::ticks() const { return {status, usesStagingArea, commitOverrides, excludedLines}; }

bool Project::isStaging() const { return usesStagingArea && status->isSplit; }

const QList<FileChange>& Project::allChanges() const { return isStaging() ? status->halves : status->changes; }

QList<FileChange> Project::includedChanges() const {
    QList<FileChange> included;
    std::ranges::copy_if(allChanges(), std::back_inserter(included), [now = ticks()](const FileChange& change) { return now.includes(change); });
    return included;
}

bool Project::isIncluded(const FileChange& change) const { return ticks().includes(change); }
bool Project::isAlwaysIncluded(const FileChange& change) const { return ticks().isAlways(change); }
Inclusion Project::inclusion(const FileChange& change) const { return ticks().of(change); }

Inclusion Project::inclusion(const ChangeRow& row) const {
    return row.file() ? inclusion(*row.file()) : nextCommit->folders.value(row.id);
}

Project::NextCommit Project::makeNextCommit() const {
    const NextCommit& made = *preparedCommit;
    const QList<FileChange>& all = allChanges();
    const QList<FileChange>& shown = changeListing->shown;
    const bool isMade = all.size() >= thousands && prepared.input.changes.isSharedWith(all) && prepared.listing.shown.isSharedWith(shown);
    return isMade ? made : ticks().sumUp(all, shown);
}

ChangeListing Project::listing(const QList<FileChange>& changes, const QSet<QString>& closed) const {
    const ListingInput input{listedFilter, Settings::shared().changes.flatList, closed, changes};
    return input == prepared.input ? prepared.listing : ChangeTree::listing(input);
}

CommitTicks Project::commitTicks(const FileChange& change) const {
    CommitTicks ticks{.included = isIncluded(change)};
    if (isStaging()) return ticks;
    for (const ChangeLine& excluded : excludedLines->value(change.path)) {
        (excluded.removed ? ticks.removed : ticks.added).insert(excluded.line);
    }
    return ticks;
}

// ---------------------------------------------------------------------------------------------------- Ticking

struct Project::Ticked {
    QHash<QString, bool> overrides;
    QHash<QString, QSet<ChangeLine>> leftOut;
    QList<FileChange> toTrack = {};                // Git learns of a new file when it is ticked, and forgets it again
    bool isNew = false;
};

static void tick(bool include, const QList<FileChange>& changes, const auto& ticks, auto& ticked) {
    for (const FileChange& change : changes) {
        // What was asked for a moment ago may be on its way, though the status does not show it yet.
        const bool isNew = change.kind == Kind::untracked || change.kind == Kind::added;
        const bool changesBack = isNew && ticked.overrides.value(change.path, include) != include;
        if (include == ticks.isDefault(change)) {
            ticked.isNew |= ticked.overrides.remove(change.path);
        } else {
            const qsizetype count = ticked.overrides.size();
            bool& override = ticked.overrides[change.path];
            ticked.isNew |= override != include || ticked.overrides.size() > count;
            override = include;
        }
        ticked.isNew |= ticked.leftOut.remove(change.path);
        if (changesBack || change.kind == (include ? Kind::untracked : Kind::added)) ticked.toTrack.append(change);
    }
}

void Project::setIncluded(bool include, const QList<FileChange>& changes) {
    if (isStaging()) {
        if (onStage) onStage(include, changes);
        return;
    }
    const bool areFew = changes.size() < thousands && commitOverrides.peek().size() < thousands;
    if (areFew && !ticking.running()) {
        Ticked ticked{commitOverrides.peek(), excludedLines.peek()};
        tick(include, changes, ticks(), ticked);
        showTicked(ticked);
        return track(include, ticked.toTrack);
    }
    waitingTicks.append({include, changes});
    if (ticking.running()) return;
    ticking = spawn(weak_from_this(), [this]() -> Task<> {
        while (!waitingTicks.isEmpty()) {
            const auto [include, changes] = waitingTicks.first();
            const Ticked before{commitOverrides.peek(), excludedLines.peek()};
            Ticked ticked = co_await background([=, now = ticks()] {
                Ticked ticked = before;
                tick(include, changes, now, ticked);
                return ticked;
            });
            if (!isCurrent(before)) continue;
            waitingTicks.removeFirst();
            showTicked(ticked);
            track(include, ticked.toTrack);
        }
    });
}

bool Project::isCurrent(const Ticked& ticked) const {
    return commitOverrides.peek().isSharedWith(ticked.overrides) && excludedLines.peek().isSharedWith(ticked.leftOut);
}

void Project::showTicked(Ticked& ticked) {
    if (!ticked.isNew) return;
    commitOverrides.modify([&](auto& overrides) { std::swap(overrides, ticked.overrides); });
    excludedLines.modify([&](auto& lines) { std::swap(lines, ticked.leftOut); });
    freeOnWorker(std::move(ticked.overrides));
}

void Project::track(bool include, const QList<FileChange>& changes) const {
    if (!changes.isEmpty() && onTrack) onTrack(include, changes);
}

// After a refresh: a tick may have become the default, and the choice for a file that was committed elsewhere has served.
Task<> Project::pruneInclusion() {
    const auto lastHead = std::exchange(headOfList, status.peek().headOID);
    for (;;) {
        const Ticked before{commitOverrides.peek(), excludedLines.peek()};
        if (before.overrides.isEmpty() && before.leftOut.isEmpty()) co_return absent.clear();
        const auto prune = [before, changes = status.peek().changes, now = ticks(), forgets = tracking == 0, known = absent, lastHead,
                            head = headOfList, time = seconds()] {
            QHash<QString, bool> defaults;
            for (const FileChange& change : changes) {
                const bool matters = before.overrides.contains(change.path) || before.leftOut.contains(change.path);
                if (matters && !defaults.contains(change.path)) defaults[change.path] = now.isDefault(change);
            }
            Ticked left = before;
            QHash<QString, Absence> away;
            constexpr double patience = 600;       // for hooks; then somebody has taken the change back
            const auto hasServed = [&](const QString& path) {
                const Absence absence = known.value(path, {lastHead, time});
                if (absence.head != head || time - absence.began > patience) return true;
                away[path] = absence;
                return false;
            };
            const auto isDefault = [&](const auto& entry) {
                const auto found = defaults.constFind(entry.key());
                return found == defaults.cend() ? hasServed(entry.key()) : *found == entry.value();
            };
            if (forgets) left.isNew |= left.overrides.removeIf(isDefault) > 0;
            left.isNew |= left.leftOut.removeIf([&](const auto& entry) { return !defaults.contains(entry.key()) && hasServed(entry.key()); }) > 0;
            return std::pair(left, away);
        };
        const bool areFew = status.peek().changes.size() < thousands && before.overrides.size() < thousands;
        std::pair<Ticked, QHash<QString, Absence>> pruned;
        if (areFew) pruned = prune();
        else pruned = co_await background(prune);
        if (!isCurrent(before)) continue;          // ticked meanwhile
        absent = pruned.second;
        co_return showTicked(pruned.first);
    }
}

CommitChoices Project::choices() const { return {commitOverrides.peek(), excludedLines.peek()}; }

void Project::restoreChoices(const CommitChoices& former, const QStringList& paths) {
    auto overrides = commitOverrides.peek();
    auto lines = excludedLines.peek();
    for (const QString& path : paths) {
        if (former.ticks.contains(path)) overrides[path] = former.ticks[path];
        if (former.leftOut.contains(path)) lines[path] = former.leftOut[path];
    }
    if (overrides != commitOverrides.peek()) commitOverrides.set(std::move(overrides));
    if (lines != excludedLines.peek()) excludedLines.set(std::move(lines));
}

void Project::forgetChoices(const QList<FileChange>& changes) {
    auto [ticks, lines] = choices();
    for (const auto& change : changes) {
        ticks.remove(change.path);
        lines.remove(change.path);
    }
    if (ticks != commitOverrides.peek()) commitOverrides.set(ticks);
    if (lines != excludedLines.peek()) excludedLines.set(lines);
}

QSet<ChangeLine> Project::leftOutLines(const PickableChange& shown) const {
    return isIncluded(shown.change) ? excludedLines->value(shown.change.path) : shown.lines();
}

void Project::toggleHunk(int hunk, const PickableChange& shown) {
    const QSet<ChangeLine> lines = shown.linesOfHunk(hunk);
    includeLines(leftOutLines(shown).contains(lines), lines, shown);
}

void Project::includeLines(bool include, const QSet<ChangeLine>& lines, const PickableChange& shown) {
    const FileChange& change = shown.change;
    QSet<ChangeLine> leftOut = leftOutLines(shown);
    if (include) {
        leftOut.subtract(lines);
    } else {
        leftOut.unite(lines);
    }
    if (shown.isWholeIn(leftOut)) {         // a file of which nothing is left is simply not ticked
        setIncluded(false, {change});
        return;
    }
    if (!isIncluded(change)) setIncluded(true, {change});
    setExcludedLines(change.path, leftOut);
}

void Project::moveExcludedLines(const PickableChange& shown) {
    const QString& path = shown.change.path;
    const QSet<ChangeLine> lines = excludedLines.peek().value(path);
    const DiffDocument& document = *shown.document;
    auto [found, lost] = WorkingTree::remap(lines, document.left->lines, document.right->lines, document.hunks);
    if (lost > 0) {                                // rewritten elsewhere: without its new half the old one would come back beside it
        QList<SourceLine> old;
        for (const ChangeLine& line : found) {
            if (line.removed) old.append({Side::left, line.line});
        }
        found.unite(shown.linesAt(old));
    }
    setExcludedLines(path, found);
}

void Project::moveExcludedLines(const QString& path, const QList<LineEdit>& edits, const QStringList& newText) {
    const QSet<ChangeLine> lines = excludedLines.peek().value(path);
    if (!lines.isEmpty()) setExcludedLines(path, WorkingTree::follow(lines, edits, newText));
}

void Project::setExcludedLines(const QString& path, const QSet<ChangeLine>& lines) {
    if (excludedLines.peek().value(path) == lines) return;
    auto all = excludedLines.peek();
    if (lines.isEmpty()) {
        all.remove(path);
    } else {
        all[path] = lines;
    }
    excludedLines.set(std::move(all));
}

std::optional<FileChange> Project::changeShownBy(const DiffRequest& request) const {
    const bool isStaged = std::holds_alternative<DiffRequest::Staged>(request.source);
    if (request.root != url || !(isStaged || request.comparesLocalChange())) return {};
    for (const FileChange& change : allChanges()) {
        if (change.path == request.path && (change.stage == Stage::staged) == isStaged) return change;
    }
    return {};
}

DiffRequest Project::diffRequest(const FileChange& change, bool ignoreWhitespace) const {
    DiffRequest request{.root = url, .path = change.path, .kind = change.kind, .ignoreWhitespace = ignoreWhitespace};
    const QString head = status->isInitial ? Git::emptyTree(change.indexHash.value_or(QString())) : "HEAD";
    const bool isInConflict = change.kind == Kind::conflicted;

    if (change.stage == Stage::unstaged && change.kind != Kind::untracked && !isInConflict) {
        request.source = DiffRequest::Worktree{":0"};
        request.indexVersion = change.indexHash;
        return request;
    }
    request.oldPath = change.oldPath;
    if (change.stage == Stage::staged) {
        request.source = DiffRequest::Staged{head};
        request.indexVersion = change.indexHash;
    } else if (isInConflict && *conflictBase != ConflictBase::head) {
        request.source = DiffRequest::Worktree{*conflictBase == ConflictBase::base ? ":1" : ":3"};
    } else {
        request.source = DiffRequest::Worktree{isInConflict ? "HEAD" : head};
    }
    return request;
}

}  // namespace qorv
