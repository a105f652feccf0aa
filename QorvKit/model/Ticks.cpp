#include "model/Ticks.h"

#include "model/ChangeList.h"
#include "model/FollowedChoices.h"
#include "model/KeptChoices.h"
#include "model/PickableChange.h"
#include "model/Project.h"
#include "model/ReadySeenChange.h"

namespace qorv {

using Kind = FileChange::Kind;

Ticks::Ticks(Project& project) : project(project), kept(KeptChoices::of(project.url)) {
    reactions.push_back(project.changes.asked.onWrite([this](const ChangesAsked& before) {
        if (this->project.changes.asked.peek().ticksSame(before)) return;
        // What another window has chosen is remembered there. This one may be hidden and not know the latest changes: both would
        // correct each other for ever.
        const bool isFromElsewhere = choices().isSharedWith(kept->now.peek());
        kept->keep(choices());
        if (!isFromElsewhere) rememberLeftOut();
        if (onChanged) onChanged();
    }));
    if (project.key != project.url.projectKey()) kept->takeOver(project.key);
    choose(kept->now.peek());
    reactions.push_back(kept->now.onWrite([this](const auto&) {          // in another window
        if (!kept->now.peek().isSharedWith(choices())) choose(kept->now.peek());
    }));
}

Ticks::~Ticks() = default;

QList<FileChange> Ticks::includedChanges() const {
    QList<FileChange> included;
    std::ranges::copy_if(project.allChanges(), std::back_inserter(included),
                         [now = project.changes.shown->of.rules()](const FileChange& change) { return now.includes(change); });
    return included;
}

bool Ticks::isIncluded(const FileChange& change) const { return project.changes.shown->of.rules().includes(change); }
Inclusion Ticks::inclusion(const FileChange& change) const { return project.changes.shown->of.rules().of(change).inclusion; }

// The viewer shows one file, whose latest ticks are there at once.
CommitTicks Ticks::of(const PickableChange& shown) const {
    const ChangesAsked& now = project.changes.asked.peek();
    const TickRules::Answer answer = now.rules().of(shown.change);
    // In a file of which each line is left out, others may come that the list does not know yet.
    CommitTicks ticks{.included = answer.inclusion != Inclusion::off || !answer.without.lines.isEmpty()};
    if (now.isStaging() || !ticks.included) return ticks;
    for (const ChangeLine& line : leftOutLines(shown)) (line.removed ? ticks.removed : ticks.added).insert(line.line);
    return ticks;
}

// ---------------------------------------------------------------------------------------------------- Ticking

bool Ticks::isTicking() const { return project.changes.isBehind(); }

const CommitChoices& Ticks::choices() const { return project.changes.asked.peek().choices; }

void Ticks::choose(const CommitChoices& next) {
    project.changes.ask([&](ChangesAsked& asked) { asked.choices = next; });
}

void Ticks::setIncluded(bool include, const QList<FileChange>& files) {
    if (!project.isStaging()) return track(include, project.changes.tick({include, files}));
    if (onStage) onStage(include, files);
}

void Ticks::track(bool include, const QList<FileChange>& files) const {
    if (!files.isEmpty() && onTrack) onTrack(include, files);
}

Task<CommitChoices> Ticks::choicesFor(const RepoStatus& next) const {
    co_await kept->load();
    for (;;) {
        const CommitChoices before = choices();
        if (before.isEmpty()) co_return before;
        CommitChoices now = co_await background([before, next, mayForget = onTheirWay == 0, repo = project.url] {
            const CommitChoices now = followed(before, next, repo);
            return mayForget ? TickRules(next, false, now).withoutDefaults(next.changes) : now;
        });
        if (choices().isSharedWith(before)) co_return now;               // else something was ticked meanwhile
    }
}

void Ticks::rememberLeftOut() {
    if (!project.hasLoaded.peek() || choices().isEmpty()) return;
    remembering.queue(project.weak_from_this(), [this]() -> Task<> {
        const int timesStill = project.work->timesStill();
        const CommitChoices now = co_await choicesFor(project.status.peek());
        if (project.work->isStill() || timesStill != project.work->timesStill() || project.isRefreshing.peek()) co_return;
        if (!now.isSharedWith(choices())) choose(now);
    });
}

void Ticks::restoreChoices(const CommitChoices& former, const QStringList& paths) {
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

void Ticks::forgetChoices(const QList<FileChange>& files) {
    CommitChoices next = choices();
    for (const FileChange& file : files) forget(file.path, next);
    if (next != choices()) choose(next);
}

void Ticks::goOnAfterCommit(const QList<FileChange>& files, const ChangesAsked& asked) {
    CommitChoices next = choices();
    const TickRules rules = asked.rules();
    // While hooks were running, the user may have left out more.
    const auto isChosenSince = [&](const QString& path) {
        return next.ticks.value(path, true) != asked.choices.ticks.value(path, true) ||
               next.leftOut.value(path).lines != asked.choices.leftOut.value(path).lines;
    };
    if (!asked.amends) next.leftOutOfLast.clear();
    for (const FileChange& file : files) {
        SeenChange leftOut = rules.of(file).without;
        leftOut.besideTakenBack.clear();           // by now the commit has it
        leftOut.waiting.clear();
        if (leftOut.isPart()) next.leftOutOfLast[file.path] = leftOut;
        else next.leftOutOfLast.remove(file.path);
        if (!isChosenSince(file.path)) forget(file.path, next);
    }
    if (next != choices()) choose(next);
}

void Ticks::goOnWithoutLeftOut() {
    CommitChoices next = choices();
    for (const auto& [path, seen] : choices().leftOutOfLast.asKeyValueRange())
        if (!next.ticks.contains(path) && !next.leftOut.contains(path)) next.leftOut.insert(path, seen);
    if (next != choices()) choose(next);
}

void Ticks::goOnWithLeftOut() {
    CommitChoices next = choices();
    for (const auto& [path, seen] : choices().leftOutOfLast.asKeyValueRange())
        if (next.leftOut.value(path).lines == seen.lines) next.leftOut.remove(path);   // else the user has left out more since
    if (next != choices()) choose(next);
}

// Whether the shown change is the one that was seen, line for line. If not, its left-out lines have to be found again, which in a
// very long change takes longer than a frame.
static bool isStill(const SeenChange& seen, const WorkingTree::Sides& sides) {
    if (seen.awaySince != 0 || seen.oldSize != sides.oldText.size()) return false;
    auto known = seen.lines.cbegin();
    for (const Hunk& hunk : sides.hunks) {
        for (const Side side : {Side::left, Side::right}) {
            const QStringList& text = side == Side::left ? sides.oldText : sides.newText;
            for (int line = hunk.lines(side).from; line < hunk.lines(side).to; line++, ++known) {
                if (known == seen.lines.cend() || known->line != line || known->isRemoved != (side == Side::left)) return false;
                if (known->isOut && SeenLine::of(text.value(line), seen.key).text != known->text) return false;
            }
        }
    }
    return known == seen.lines.cend();
}

static SeenChange leavingOut(const QSet<ChangeLine>& lines, SeenChange seen) {
    QSet<int> removed, added;
    for (const ChangeLine& line : lines) (line.removed ? removed : added).insert(line.line);
    for (SeenLine& line : seen.lines) line.isOut = (line.isRemoved ? removed : added).contains(line.line);
    seen.version = 0;
    seen.besideTakenBack.clear();                  // lines are picked as they are seen
    return seen;
}

static QSet<ChangeLine> linesOf(const SeenChange& seen, const WorkingTree::Sides& sides) {
    if (!seen.isPart()) return {};
    return isStill(seen, sides) ? seen.leftOut(sides) : seen.in(sides).leftOut(sides);
}

QSet<ChangeLine> Ticks::leftOutLines(const PickableChange& shown) const {
    const TickRules::Answer answer = project.changes.asked.peek().rules().of(shown.change);
    if (answer.inclusion == Inclusion::off && answer.without.lines.isEmpty()) return shown.lines();
    return linesOf(answer.without, shown.sides());
}

void Ticks::toggleHunk(int hunk, const PickableChange& shown) {
    const QSet<ChangeLine> lines = shown.linesOfHunk(hunk);
    includeLines(leftOutLines(shown).contains(lines), lines, shown);
}

void Ticks::includeLines(bool include, const QSet<ChangeLine>& lines, const PickableChange& shown) {
    const FileChange& change = shown.change;
    QSet<ChangeLine> leftOut = leftOutLines(shown);
    if (include) {
        leftOut.subtract(lines);
    } else {
        leftOut.unite(lines);
    }
    // A new file can't be committed without all of its lines, so then it is unticked instead.
    const bool hasParts = change.kind == Kind::modified || change.kind == Kind::renamed;
    if (!hasParts && shown.isWholeIn(leftOut)) return setIncluded(false, {change});
    if (!of(shown).included) setIncluded(true, {change});
    leaveOut(leftOut, shown);
}

void Ticks::leaveOut(const QSet<ChangeLine>& lines, const PickableChange& shown) {
    const QString& path = shown.change.path;
    CommitChoices next = choices();
    const SeenChange ofLast = project.changes.asked.peek().amends ? next.leftOutOfLast.value(path) : SeenChange();
    if (lines.isEmpty() && !next.leftOut.contains(path) && !ofLast.isPart()) return;
    // The file was unticked, and its change has given way to another one. Of this one only these lines stay out.
    if (next.leftOut.value(path).awaySince != 0 && !next.ticks.value(path, true)) next.ticks.remove(path);
    const WorkingTree::Sides sides = shown.sides();
    const auto keep = [&](const QSet<ChangeLine>& lines, QHash<QString, SeenChange>& all) {
        const SeenChange before = all.value(path);
        const QList<SeenChange> away = before.allAway();
        if (lines.isEmpty() && away.isEmpty()) return void(all.remove(path));
        SeenChange seen = leavingOut(lines, isStill(before, sides) ? before : seenChange(shown));
        seen.waiting = away;
        all[path] = seen.against(project.status.peek().headOID.value_or(QString()), shown.change.committedPath());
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

}  // namespace qorv
