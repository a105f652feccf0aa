// What the next commit takes. With the staging area that is the index; without it files are ticked, and lines of them left out.

#include "git/Git.h"
#include "git/PickedLines.h"
#include "model/Project.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

bool isTickedByDefault(const FileChange& change) { return change.kind != Kind::untracked; }

}  // namespace

QSet<ChangeLine> changeLines(const QList<Hunk>& hunks, const DiffDocument& document) {
    QSet<ChangeLine> found;
    const auto add = [&](bool removed, const QStringList& lines, int from, int to) {
        for (int line = from; line < qMin(to, int(lines.size())); line++) found.insert({removed, line, lines[line]});
    };
    for (const Hunk& hunk : hunks) {
        add(true, document.left->lines, hunk.leftStart, hunk.leftEnd());
        add(false, document.right->lines, hunk.rightStart, hunk.rightEnd());
    }
    return found;
}

bool Project::isStaging() const { return usesStagingArea && status->isSplit; }

QList<FileChange> Project::allChanges() const { return isStaging() ? status->staged + status->unstaged : status->changes; }

QList<FileChange> Project::includedChanges() const {
    QList<FileChange> all = allChanges();
    all.removeIf([this](const FileChange& change) { return !isIncluded(change); });
    return all;
}

bool Project::isIncluded(const FileChange& change) const {
    if (isStaging()) return change.stage == Stage::staged;
    return commitOverrides->value(change.path, isTickedByDefault(change));
}

Inclusion Project::inclusion(const FileChange& change) const {
    if (!isIncluded(change)) return Inclusion::off;
    return !isStaging() && excludedLines->contains(change.path) ? Inclusion::mixed : Inclusion::on;
}

CommitTicks Project::commitTicks(const FileChange& change) const {
    CommitTicks ticks{.included = isIncluded(change)};
    if (isStaging()) return ticks;
    for (const ChangeLine& line : excludedLines->value(change.path)) (line.removed ? ticks.removed : ticks.added).insert(line.line);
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
        if (include == isTickedByDefault(change)) {
            overrides.remove(change.path);
        } else {
            overrides[change.path] = include;
        }
        lines.remove(change.path);
        if (change.kind == (include ? Kind::untracked : Kind::added)) toTrack.append(change);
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
        if (!defaults.contains(change.path)) defaults[change.path] = isTickedByDefault(change);
    }
    auto overrides = commitOverrides.peek();
    overrides.removeIf([&](const auto& entry) { return defaults.value(entry.key(), entry.value()) == entry.value(); });
    if (overrides != commitOverrides.peek()) commitOverrides.set(std::move(overrides));

    auto lines = excludedLines.peek();
    if (lines.removeIf([&](const auto& entry) { return !defaults.contains(entry.key()); })) excludedLines.set(std::move(lines));
}

void Project::toggleHunk(int hunk, const FileChange& change, const DiffDocument& document) {
    if (hunk < 0 || hunk >= document.hunks.size()) return;
    const QSet<ChangeLine> lines = changeLines({document.hunks[hunk]}, document);
    const bool isLeftOut = !isIncluded(change) || excludedLines.peek().value(change.path).contains(lines);
    includeLines(isLeftOut, lines, change, document);
}

void Project::includeLines(bool include, const QSet<ChangeLine>& lines, const FileChange& change, const DiffDocument& document) {
    QSet<ChangeLine> leftOut = isIncluded(change) ? excludedLines.peek().value(change.path) : changeLines(document.hunks, document);
    setExcludedLines(include ? leftOut.subtract(lines) : leftOut.unite(lines), change, document);
}

// A file of which nothing is left is simply not ticked.
void Project::setExcludedLines(const QSet<ChangeLine>& lines, const FileChange& change, const DiffDocument& document) {
    if (lines.contains(changeLines(document.hunks, document))) {
        setIncluded(false, {change});
        return;
    }
    if (!isIncluded(change)) setIncluded(true, {change});
    keepExcludedLines(change.path, lines);
}

void Project::keepExcludedLines(const QString& path, const QSet<ChangeLine>& lines) {
    if (excludedLines.peek().value(path) == lines) return;
    auto all = excludedLines.peek();
    if (lines.isEmpty()) {
        all.remove(path);
    } else {
        all[path] = lines;
    }
    excludedLines.set(std::move(all));
}

void Project::moveExcludedLines(const FileChange& change, const DiffDocument& document) {
    const QSet<ChangeLine> lines = excludedLines.peek().value(change.path);
    if (lines.isEmpty()) return;
    keepExcludedLines(change.path, WorkingTree::remap(lines, document.left->lines, document.right->lines, document.hunks).lines);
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
