// What the next commit takes. With the staging area that is the index; without it files are ticked, and lines of them left out.

#include "git/Git.h"
#include "model/ChangeList.h"
#include "model/FollowedChoices.h"
#include "model/KeptChoices.h"
#include "model/PickableChange.h"
#include "model/Project.h"
#include "model/ReadySeenChange.h"

namespace qorv {

using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

// ---------------------------------------------------------------------------------------------------- What the list shows

bool Project::isStaging() const { return changes.listed().of.isStaging(); }

const QList<FileChange>& Project::allChanges() const { return changes.listed().of.changes(); }

// The rules are fetched once for the whole list. They come from the shown state, so the result
// agrees with the ticks in the rows.
QList<FileChange> Project::includedChanges() const {
    QList<FileChange> included;
    std::ranges::copy_if(allChanges(), std::back_inserter(included),
                         [now = changes.shown->of.rules()](const FileChange& change) { return now.includes(change); });
    return included;
}

// Goes by what the list shows, which may lag behind the latest tick. `commitTicks` goes by what
// was asked last.
bool Project::isIncluded(const FileChange& change) const { return changes.shown->of.rules().includes(change); }
Inclusion Project::inclusion(const FileChange& change) const { return changes.shown->of.rules().of(change).inclusion; }

void Project::filterFiles(const QString& part) {
    changes.filter(part);
    compared.filter(part);
}

// The viewer shows one file, whose latest ticks are there at once.
CommitTicks Project::commitTicks(const PickableChange& shown) const {
    const ChangesAsked& now = changes.asked.peek();
    const TickRules::Answer answer = now.rules().of(shown.change);
    // In a file of which each line is left out, others may come that the list does not know yet.
    CommitTicks ticks{.included = answer.inclusion != Inclusion::off || !answer.without.lines.isEmpty()};
    // With a staging area, or for a file that stays out, there are no single lines to tell of.
    if (now.isStaging() || !ticks.included) return ticks;
    for (const ChangeLine& line : leftOutLines(shown)) (line.removed ? ticks.removed : ticks.added).insert(line.line);
    return ticks;
}

// ---------------------------------------------------------------------------------------------------- Ticking

bool Project::isTicking() const { return changes.isBehind(); }

const CommitChoices& Project::choices() const { return changes.asked.peek().choices; }

// The way by which this file replaces choices as a whole. The list is asked anew each time, which
// is why the callers compare first and skip it when nothing differs.
void Project::choose(const CommitChoices& next) {
    changes.ask([&](ChangesAsked& asked) { asked.choices = next; });
}

// With a staging area the index has to change, which is left to `onStage`. Without it the tick is
// kept in the list, and `track` passes on the files that `tick` returns.
void Project::setIncluded(bool include, const QList<FileChange>& files) {
    if (!isStaging()) return track(include, changes.tick({include, files}));
    if (onStage) onStage(include, files);
}

void Project::track(bool include, const QList<FileChange>& files) const {
    if (!files.isEmpty() && onTrack) onTrack(include, files);
}

// Carries the choices over to another status. Nothing is stored here; the caller decides whether
// the result still fits.
Task<CommitChoices> Project::choicesFor(const RepoStatus& next) const {
    co_await keptChoices->load();
    for (;;) {
        const CommitChoices before = choices();
        if (before.isEmpty()) co_return before;
        // `ticksOnTheirWay` is read here and not in the background. As long as there are some,
        // entries that merely repeat the default are kept.
        CommitChoices now = co_await background([before, next, mayForget = ticksOnTheirWay == 0, repo = url] {
            const CommitChoices now = followed(before, next, repo);
            return mayForget ? TickRules(next, false, now).withoutDefaults(next.changes) : now;
        });
        // Had something been ticked during the wait, this result would undo it. So it starts over
        // from the new choices.
        if (choices().isSharedWith(before)) co_return now;               // else something was ticked meanwhile
    }
}

void Project::rememberLeftOut() {
    if (!hasLoaded.peek() || choices().isEmpty()) return;
    remembering.queue(weak_from_this(), [this]() -> Task<> {
        const int timesStill = work->timesStill();
        const CommitChoices now = co_await choicesFor(status.peek());
        // The result rests on the status from before the wait. If work is going on, or the count
        // went from 3 to 4 because some came and went, that status may be outdated and the result
        // is dropped.
        if (!work->isStill() && timesStill == work->timesStill() && !isRefreshing.peek() && !now.isSharedWith(choices()))
            choose(now);
    });
}

// Puts back the former choices of these paths only; what was chosen for others since then stays.
// Removing comes first, so a path that had no choice before has none again.
void Project::restoreChoices(const CommitChoices& former, const QStringList& paths) {
    CommitChoices next = choices();
    for (const QString& path : paths) {
        next.ticks.remove(path);
        next.leftOut.remove(path);
        if (former.ticks.contains(path)) next.ticks[path] = former.ticks[path];
        if (former.leftOut.contains(path)) next.leftOut[path] = former.leftOut[path];
    }
    if (next != choices()) choose(next);
}

// A change that is away stays remembered: it is not the one that was committed.
static void forget(const QString& path, CommitChoices& choices) {
    if (choices.leftOut.value(path).awaySince != 0) return;
    choices.ticks.remove(path);
    choices.forgetLeftOut(path);
}

// Compares before choosing, so files without a choice of their own don't set the list to work.
void Project::forgetChoices(const QList<FileChange>& files) {
    CommitChoices next = choices();
    for (const FileChange& file : files) forget(file.path, next);
    if (next != choices()) choose(next);
}

// `asked` is the state that the commit was made from, while `choices()` may have moved on. What
// the commit left out is remembered for an amend, and the choices it has used up are forgotten.
void Project::goOnAfterCommit(const QList<FileChange>& files, const ChangesAsked& asked) {
    CommitChoices next = choices();
    const TickRules rules = asked.rules();
    // While hooks were running, the user may have left out more.
    const auto isChosenSince = [&](const QString& path) {
        // A missing tick counts as ticked. No entry then and true now is no change, but no entry
        // then and false now is one.
        return next.ticks.value(path, true) != asked.choices.ticks.value(path, true) ||
               next.leftOut.value(path).lines != asked.choices.leftOut.value(path).lines;
    };
    // When amending, files that this commit did not touch keep what was left out of them before.
    if (!asked.amends) next.leftOutOfLast.clear();
    for (const FileChange& file : files) {
        SeenChange leftOut = rules.of(file).without;
        leftOut.besideTakenBack.clear();           // by now the commit has it
        leftOut.waiting.clear();
        if (leftOut.isPart()) next.leftOutOfLast[file.path] = leftOut;
        else next.leftOutOfLast.remove(file.path);
        // A choice made while the commit ran is meant for the next one and stays.
        if (!isChosenSince(file.path)) forget(file.path, next);
    }
    if (next != choices()) choose(next);
}

// Lines left out of the last commit become lines left out of the next. A path that already has a
// choice of its own keeps it.
void Project::goOnWithoutLeftOut() {
    CommitChoices next = choices();
    for (const auto& [path, seen] : choices().leftOutOfLast.asKeyValueRange())
        if (!next.ticks.contains(path) && !next.leftOut.contains(path)) next.leftOut.insert(path, seen);
    if (next != choices()) choose(next);
}

// The reverse of `goOnWithoutLeftOut`: takes its entries out again where the lines are still the
// same.
void Project::goOnWithLeftOut() {
    CommitChoices next = choices();
    for (const auto& [path, seen] : choices().leftOutOfLast.asKeyValueRange())
        if (next.leftOut.value(path).lines == seen.lines) next.leftOut.remove(path);   // else the user has left out more since
    if (next != choices()) choose(next);
}

// Whether the shown change is the one that was seen, line for line. If not, its left-out lines have to be found again, which in a
// very long change takes longer than a frame.
static bool isStill(const SeenChange& seen, const WorkingTree::Sides& sides) {
    // The cheap tests come first and spare most changed files the walk through the lines.
    if (seen.awaySince != 0 || seen.oldSize != sides.oldText.size()) return false;
    auto known = seen.lines.cbegin();
    for (const Hunk& hunk : sides.hunks) {
        for (const Side side : {Side::left, Side::right}) {
            const QStringList& text = side == Side::left ? sides.oldText : sides.newText;
            for (int line = hunk.lines(side).from; line < hunk.lines(side).to; line++, ++known) {
                if (known == seen.lines.cend() || known->line != line || known->isRemoved != (side == Side::left)) return false;
                // Only the text of left-out lines has to agree. Another text in an included line
                // changes nothing about what stays out.
                if (known->isOut && SeenLine::of(text.value(line), seen.key).text != known->text) return false;
            }
        }
    }
    // Seen lines left over mean that the change has become shorter.
    return known == seen.lines.cend();
}

static SeenChange leavingOut(const QSet<ChangeLine>& lines, SeenChange seen) {
    QSet<int> removed, added;
    for (const ChangeLine& line : lines) (line.removed ? removed : added).insert(line.line);
    // Sets the mark of each line afresh, so `lines` must be the whole set that stays out and not
    // just an addition.
    for (SeenLine& line : seen.lines) line.isOut = (line.isRemoved ? removed : added).contains(line.line);
    seen.version = 0;
    seen.besideTakenBack.clear();                  // lines are picked as they are seen
    return seen;
}

// If the change is still the same, the marks are read off directly. Otherwise the lines are first
// found again in the present text.
static QSet<ChangeLine> linesOf(const SeenChange& seen, const WorkingTree::Sides& sides) {
    if (!seen.isPart()) return {};
    return isStill(seen, sides) ? seen.leftOut(sides) : seen.in(sides).leftOut(sides);
}

QSet<ChangeLine> Project::leftOutLines(const PickableChange& shown) const {
    const TickRules::Answer answer = changes.asked.peek().rules().of(shown.change);
    // A file that is off with no lines on record is out as a whole. With lines on record, these
    // alone decide.
    if (answer.inclusion == Inclusion::off && answer.without.lines.isEmpty()) return shown.lines();
    return linesOf(answer.without, shown.sides());
}

void Project::toggleHunk(int hunk, const PickableChange& shown) {
    const QSet<ChangeLine> lines = shown.linesOfHunk(hunk);
    // A hunk is taken in only if all of its lines are out. With 3 of 5 out, the first click leaves
    // out all 5 and the next one takes all 5 in.
    includeLines(leftOutLines(shown).contains(lines), lines, shown);
}

void Project::includeLines(bool include, const QSet<ChangeLine>& lines, const PickableChange& shown) {
    const FileChange& change = shown.change;
    // Must be read before the file is ticked below. In an unticked file with 10 changed lines all
    // 10 are out; including 2 of them leaves 8, and these stay out once the file is ticked.
    QSet<ChangeLine> leftOut = leftOutLines(shown);
    if (include) {
        leftOut.subtract(lines);
    } else {
        leftOut.unite(lines);
    }
    // A new file can't be committed without all of its lines, so then it is unticked instead.
    const bool hasParts = change.kind == Kind::modified || change.kind == Kind::renamed;
    if (!hasParts && shown.isWholeIn(leftOut)) return setIncluded(false, {change});
    if (!commitTicks(shown).included) setIncluded(true, {change});
    leaveOut(leftOut, shown);
}

// Records exactly these lines as left out of the path. While amending, they are divided between
// the last commit and the next one.
void Project::leaveOut(const QSet<ChangeLine>& lines, const PickableChange& shown) {
    const QString& path = shown.change.path;
    CommitChoices next = choices();
    const SeenChange ofLast = changes.asked.peek().amends ? next.leftOutOfLast.value(path) : SeenChange();
    // Nothing is left out and nothing is on record that would have to go.
    if (lines.isEmpty() && !next.leftOut.contains(path) && !ofLast.isPart()) return;
    // The file was unticked, and its change has given way to another one. Of this one only these lines stay out.
    if (next.leftOut.value(path).awaySince != 0 && !next.ticks.value(path, true)) next.ticks.remove(path);
    const WorkingTree::Sides sides = shown.sides();
    const auto keep = [&](const QSet<ChangeLine>& lines, QHash<QString, SeenChange>& all) {
        const SeenChange before = all.value(path);
        // Records of the path whose change is away travel along as `waiting`. The entry is removed
        // only if there are none of these and no lines either.
        const QList<SeenChange> away = before.allAway();
        if (lines.isEmpty() && away.isEmpty()) return void(all.remove(path));
        // The former record serves as long as it fits the change line for line; otherwise a new
        // one is made from what is shown.
        SeenChange seen = leavingOut(lines, isStill(before, sides) ? before : seenChange(shown));
        seen.waiting = away;
        all[path] = seen.against(status.peek().headOID.value_or(QString()), shown.change.committedPath());
    };
    QSet<ChangeLine> own = lines;
    if (ofLast.isPart()) {  // lines that only the last commit has left out are not left out of the next one
        QSet<ChangeLine> alone = linesOf(ofLast, sides);
        keep(QSet(alone) & lines, next.leftOutOfLast);
        own.subtract(alone.subtract(linesOf(next.leftOut.value(path), sides)));
    }
    keep(own, next.leftOut);
    choose(next);
}

// Both halves of a file share its path, so the half has to match as well.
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
    const QString head = status->isInitial ? Git::emptyTree(change.indexHash.value_or(QString())) : "HEAD";
    const bool isInConflict = change.kind == Kind::conflicted;

    // These are compared with the index and return early, which leaves `oldPath` unset.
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
        request.source = DiffRequest::Worktree{*conflictBase == ConflictBase::base ? ":1" : ":3"};
    } else {
        request.source = DiffRequest::Worktree{isInConflict ? "HEAD" : head};
    }
    return request;
}

void Project::followList() {
    const auto& [next, toTrack] = std::pair(changes.shown.peek().of.status, changes.shown.peek().toTrack);
    // Equal changes held in separate copies are replaced too, so that afterwards the status shares
    // its data with the list.
    if (!next.changes.isSharedWith(status.peek().changes) || next != status.peek())
        status.modify([&](RepoStatus& status) { status = next; });
    for (const auto& [include, files] : toTrack) track(include, files);
}

}  // namespace qorv
