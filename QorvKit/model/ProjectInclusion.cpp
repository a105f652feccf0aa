// What the next commit takes. With the staging area that is the index; without it files are ticked, and lines of them left out.

#include "git/Git.h"
#include "git/committing/PickedLines.h"
#include "model/ChangeList.h"
#include "model/PickableChange.h"
#include "model/Project.h"

namespace qorv {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

// ---------------------------------------------------------------------------------------------------- What the list shows

bool Project::isStaging() const { return changes.listed().of.isStaging(); }

const QList<FileChange>& Project::allChanges() const { return changes.listed().of.changes(); }

QList<FileChange> Project::includedChanges() const {
    QList<FileChange> included;
    std::ranges::copy_if(allChanges(), std::back_inserter(included),
                         [now = changes.shown->of.rules()](const FileChange& change) { return now.includes(change); });
    return included;
}

bool Project::isIncluded(const FileChange& change) const { return changes.shown->of.rules().includes(change); }
bool Project::isAlwaysIncluded(const FileChange& change) const { return changes.shown->of.rules().isAlways(change); }
Inclusion Project::inclusion(const FileChange& change) const { return changes.shown->of.rules().of(change); }

void Project::filterFiles(const QString& part) {
    changes.filter(part);
    compared.filter(part);
}

// The viewer shows one file, whose latest ticks are there at once.
CommitTicks Project::commitTicks(const FileChange& change) const {
    const ChangesAsked& now = changes.asked.peek();
    CommitTicks ticks{.included = now.rules().includes(change)};
    if (now.isStaging()) return ticks;
    for (const ChangeLine& excluded : now.choices.leftOut.value(change.path)) {
        (excluded.removed ? ticks.removed : ticks.added).insert(excluded.line);
    }
    return ticks;
}

// ---------------------------------------------------------------------------------------------------- Ticking

bool Project::isTicking() const { return changes.isBehind(); }

const CommitChoices& Project::choices() const { return changes.asked.peek().choices; }

void Project::choose(const CommitChoices& next) {
    changes.ask([&](ChangesAsked& asked) { asked.choices = next; });
}

void Project::setIncluded(bool include, const QList<FileChange>& files) {
    if (!isStaging()) return track(include, changes.tick({include, files}));
    if (onStage) onStage(include, files);
}

void Project::track(bool include, const QList<FileChange>& files) const {
    if (!files.isEmpty() && onTrack) onTrack(include, files);
}

// After a refresh: a tick may have become the default, and the choice for a file that was committed elsewhere has served.
Task<> Project::pruneInclusion() {
    const auto lastHead = std::exchange(headOfList, status.peek().headOID);
    for (;;) {
        const CommitChoices before = choices();
        if (before.ticks.isEmpty() && before.leftOut.isEmpty()) co_return absent.clear();
        const auto prune = [before, changes = status.peek().changes, rules = changes.asked.peek().rules(), forgets = ticksOnTheirWay == 0, known = absent,
                            lastHead, head = headOfList, time = seconds()] {
            QHash<QString, bool> defaults;
            for (const FileChange& change : changes) {
                const bool matters = before.ticks.contains(change.path) || before.leftOut.contains(change.path);
                if (matters && !defaults.contains(change.path)) defaults[change.path] = rules.isDefault(change);
            }
            CommitChoices left = before;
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
            qsizetype served = forgets ? left.ticks.removeIf(isDefault) : 0;
            served += left.leftOut.removeIf([&](const auto& entry) { return !defaults.contains(entry.key()) && hasServed(entry.key()); });
            return std::pair(served > 0 ? left : before, away);
        };
        std::pair<CommitChoices, QHash<QString, Absence>> pruned;
        if (changes.asked.peek().size() < ChangeList::many) pruned = prune();
        else pruned = co_await background(prune);
        if (!choices().isSharedWith(before)) continue;                   // ticked meanwhile
        absent = pruned.second;
        if (!pruned.first.isSharedWith(before)) choose(pruned.first);
        co_return;
    }
}

void Project::restoreChoices(const CommitChoices& former, const QStringList& paths) {
    CommitChoices next = choices();
    for (const QString& path : paths) {
        if (former.ticks.contains(path)) next.ticks[path] = former.ticks[path];
        if (former.leftOut.contains(path)) next.leftOut[path] = former.leftOut[path];
    }
    if (next != choices()) choose(next);
}

void Project::forgetChoices(const QList<FileChange>& files) {
    CommitChoices next = choices();
    for (const auto& file : files) {
        next.ticks.remove(file.path);
        next.leftOut.remove(file.path);
    }
    if (next != choices()) choose(next);
}

QSet<ChangeLine> Project::leftOutLines(const PickableChange& shown) const {
    const ChangesAsked& now = changes.asked.peek();
    return now.rules().includes(shown.change) ? now.choices.leftOut.value(shown.change.path) : shown.lines();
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
    if (!changes.asked.peek().rules().includes(change)) setIncluded(true, {change});
    leaveOut(change.path, leftOut);
}

void Project::moveExcludedLines(const PickableChange& shown) {
    const QString& path = shown.change.path;
    const QSet<ChangeLine> lines = choices().leftOut.value(path);
    const DiffDocument& document = *shown.document;
    auto [found, lost] = WorkingTree::remap(lines, document.left->lines, document.right->lines, document.hunks);
    if (lost > 0) {                                // rewritten elsewhere: without its new half the old one would come back beside it
        QList<SourceLine> old;
        for (const ChangeLine& line : found) {
            if (line.removed) old.append({Side::left, line.line});
        }
        found.unite(shown.linesAt(old));
    }
    leaveOut(path, found);
}

void Project::moveExcludedLines(const QString& path, const QList<LineEdit>& edits, const QStringList& newText) {
    const QSet<ChangeLine> lines = choices().leftOut.value(path);
    if (!lines.isEmpty()) leaveOut(path, WorkingTree::follow(lines, edits, newText));
}

void Project::leaveOut(const QString& path, const QSet<ChangeLine>& lines) {
    if (choices().leftOut.value(path) == lines) return;
    CommitChoices next = choices();
    if (lines.isEmpty()) next.leftOut.remove(path);
    else next.leftOut[path] = lines;
    choose(next);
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
