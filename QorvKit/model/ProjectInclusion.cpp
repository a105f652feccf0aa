// What the next commit takes. With the staging area that is the index; without it files are ticked, and lines of them left out.

#include "git/Git.h"
#include "git/committing/PickedLines.h"
#include "model/PickableChange.h"
#include "model/Project.h"
#include "settings/Settings.h"

namespace qorv {

namespace {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

// A merge commit holds it whatever is ticked.
bool isMerged(const FileChange& change) {
    return change.kind != Kind::untracked && change.kind != Kind::conflicted && change.indexState != u' ' && change.worktreeState == u' ';
}

}  // namespace

// What has nothing to do with a merge stays out of its commit.
bool Project::isTickedByDefault(const FileChange& change) const {
    if (change.kind == Kind::untracked) return false;
    if (status->operation != RepoOperation::merge) return !change.isBehind && !change.isOnlyInside;
    return change.kind == Kind::conflicted || change.indexState != u' ';
}

bool Project::isStaging() const { return usesStagingArea && status->isSplit; }

const QList<FileChange> Project::allChanges() const { return isStaging() ? status->staged + status->unstaged : status->changes; }

QList<FileChange> Project::includedChanges() const {
    QList<FileChange> included;
    std::ranges::copy_if(allChanges(), std::back_inserter(included), [this](const FileChange& change) { return isIncluded(change); });
    return included;
}

bool Project::isIncluded(const FileChange& change) const {
    if (isStaging()) return change.stage == Stage::staged;
    if (status->operation == RepoOperation::merge && isMerged(change)) return true;
    return commitOverrides->value(change.path, isTickedByDefault(change));
}

Inclusion Project::inclusion(const FileChange& change) const {
    if (!isIncluded(change)) return Inclusion::off;
    return !isStaging() && excludedLines->contains(change.path) ? Inclusion::mixed : Inclusion::on;
}

Inclusion Project::inclusion(const ChangeRow& row) const {
    return row.file() ? inclusion(*row.file()) : folderInclusions->value(row.id);
}

ChangeListing Project::listing(const QList<FileChange>& changes, const QSet<QString>& closed) const {
    const ListingInput input{listedFilter, Settings::shared().flatList, closed, changes};
    return input == prepared.input ? prepared.listing : ChangeTree::listing(input);
}

std::function<Project::PreparedListing(const RepoStatus&)> Project::listingMaker(const QString& filter) const {
    ListingInput input{filter, Settings::shared().flatList.peek(), collapsed.peek()};
    return [input, staging = usesStagingArea.peek()](const RepoStatus& status) {
        ListingInput whole = input;
        whole.changes = staging && status.isSplit ? status.staged + status.unstaged : status.changes;
        return PreparedListing{whole, ChangeTree::listing(whole)};
    };
}

CommitTicks Project::commitTicks(const FileChange& change) const {
    CommitTicks ticks{.included = isIncluded(change)};
    if (isStaging()) return ticks;
    for (const ChangeLine& excluded : excludedLines->value(change.path)) {
        (excluded.removed ? ticks.removed : ticks.added).insert(excluded.line);
    }
    return ticks;
}

void Project::setIncluded(bool include, const QList<FileChange>& changes) {
    if (isStaging()) {
        if (onStage) onStage(include, changes);
        return;
    }
    auto overrides = commitOverrides.peek();
    auto lines = excludedLines.peek();
    QList<FileChange> toTrack;                     // Git learns of a new file when it is ticked, and forgets it again
    for (const FileChange& change : changes) {
        // What was asked for a moment ago may be on its way, though the status does not show it yet.
        const bool isNew = change.kind == Kind::untracked || change.kind == Kind::added;
        const bool changesBack = isNew && overrides.value(change.path, include) != include;
        if (include == isTickedByDefault(change)) {
            overrides.remove(change.path);
        } else {
            overrides[change.path] = include;
        }
        lines.remove(change.path);
        if (changesBack || change.kind == (include ? Kind::untracked : Kind::added)) toTrack.append(change);
    }
    if (overrides != commitOverrides.peek()) commitOverrides.set(std::move(overrides));
    if (lines != excludedLines.peek()) excludedLines.set(std::move(lines));
    if (!toTrack.isEmpty() && onTrack) onTrack(include, toTrack);
}

// After a refresh: files that have left the list take their choices along, and a tick may have become the default.
void Project::pruneInclusion() {
    if (commitOverrides.peek().isEmpty() && excludedLines.peek().isEmpty()) return;
    QHash<QString, bool> defaults;
    for (const FileChange& change : status.peek().changes) {
        const bool matters = commitOverrides.peek().contains(change.path) || excludedLines.peek().contains(change.path);
        if (matters && !defaults.contains(change.path)) defaults[change.path] = isTickedByDefault(change);
    }
    auto overrides = commitOverrides.peek();
    if (tracking == 0) overrides.removeIf([&](const auto& entry) { return defaults.value(entry.key(), entry.value()) == entry.value(); });
    if (overrides != commitOverrides.peek()) commitOverrides.set(std::move(overrides));

    auto lines = excludedLines.peek();
    if (lines.removeIf([&](const auto& entry) { return !defaults.contains(entry.key()); })) excludedLines.set(std::move(lines));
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
    if (leftOut.contains(shown.lines())) {         // a file of which nothing is left is simply not ticked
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
