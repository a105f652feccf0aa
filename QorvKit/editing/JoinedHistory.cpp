#include "editing/JoinedHistory.h"

#include "diff/commonends.h"
#include "editing/KeptSelection.h"

#include <algorithm>
#include <ranges>

namespace qorv {

namespace {

using Change = EditorSession::Change;
using Group = EditorSession::Group;
using Author = Group::Author;

// Where a text ends that begins at this place.
TextPosition endOf(TextPosition from, QStringView text) {
    const qsizetype lastBreak = text.lastIndexOf(u'\n');
    const int column = int(text.size() - lastBreak - 1);
    return lastBreak < 0 ? TextPosition{from.row, from.column + column} : TextPosition{from.row + int(text.count(u'\n')), column};
}

void place(Change& change, TextPosition from) {
    change.from = from;
    change.removedEnd = endOf(from, change.removed);
    change.insertedEnd = endOf(from, change.inserted);
}

// Where a place goes when the text in front of it ends elsewhere.
TextPosition moved(TextPosition place, TextPosition before, TextPosition after) {
    const int columns = place.row == before.row ? after.column - before.column : 0;
    return {place.row + after.row - before.row, place.column + columns};
}

void move(PlacedChange& placed, TextPosition from) {
    placed.change.lines.start += from.row - placed.made.from.row;
    place(placed.made, from);
}

// The first one ends with a line, or the second begins with a new one, so neither touches the other's words.
bool isLineBetween(const Change& first, const Change& second) {
    const auto ends = [](const QString& text) { return text.isEmpty() || text.endsWith(u'\n'); };
    const auto begins = [](const QString& text) { return text.isEmpty() || text.startsWith(u'\n'); };
    return (ends(first.removed) && ends(first.inserted)) || (begins(second.removed) && begins(second.inserted));
}

enum class Way { Undo, Redo };

// Exchanges the order of a step and of another program's change that came after it: both are given the places that they would
// have had. None where one lies within the other; then nothing changes. With `Way::Redo` the step has been undone, and could be
// done again in the place of that change.
std::optional<PlacedChange> pass(Group& step, PlacedChange theirs, Way way) {
    const bool isStoredOtherwise = step.storage && (step.storage->first.crlf || step.storage->second.crlf);
    if (isStoredOtherwise) return {};
    QList<Change> changes = step.changes;
    const PlacedChange entered = theirs;
    const qsizetype count = changes.size();
    for (qsizetype i = 0; i < count; ++i) {
        Change& own = changes[way == Way::Undo ? count - 1 - i : i];
        if (!own.removedEndings.isEmpty()) return {};
        const TextPosition here = way == Way::Undo ? own.insertedEnd : own.removedEnd;
        const TextPosition beyond = way == Way::Undo ? own.removedEnd : own.insertedEnd;
        const Change& made = theirs.made;
        const bool isOfOtherWords = made.removed.isEmpty() || theirs.change.part;
        if (made.removedEnd < own.from || (made.removedEnd == own.from && (isOfOtherWords || isLineBetween(made, own))))
            place(own, moved(own.from, made.removedEnd, made.insertedEnd));
        else if (made.from > here || (made.from == here && (isOfOtherWords || isLineBetween(own, made))))
            move(theirs, moved(made.from, here, beyond));
        else
            return {};
    }
    step.changes = changes;
    step.selectionAfter = keptSelection(step.selectionAfter, way == Way::Undo ? entered : theirs);
    step.selectionBefore = keptSelection(step.selectionBefore, way == Way::Undo ? theirs : entered);
    return theirs;
}

// Of a line that was written anew, only the words that are others now.
PlacedChange withoutCommonWords(PlacedChange placed) {
    auto& [change, made] = placed;
    if (change.part || change.lines.removed != 1 || change.lines.inserted != 1) return placed;
    const QString &before = change.gone.first(), &after = change.text.first();
    auto [start, end] = commonEnds(before, after);
    const auto isInWord = [&](qsizetype at) {
        return at > 0 && at < before.size() && before[at - 1].isLetterOrNumber() && before[at].isLetterOrNumber();
    };
    while (start > 0 && isInWord(start)) --start;
    while (end > 0 && isInWord(before.size() - end)) --end;
    if (start + end == 0) return placed;
    change.part = TheirChange::Part{start, before.size() - start - end};
    made = lineChange(change, {});
    return placed;
}

// What was done between the lines of their change, such as an empty one taken away there, has touched none of them.
QList<PlacedChange> lineByLine(const PlacedChange& placed) {
    constexpr int mostLines = 100;
    const TheirChange& change = placed.change;
    if (change.part || change.lines.removed != change.lines.inserted || change.lines.removed > mostLines) return {placed};
    QList<PlacedChange> all;
    for (int i = 0; i < change.lines.removed; ++i) {
        const TheirChange line{{change.lines.start + i, 1, 1}, {change.gone[i]}, {change.text[i]}, change.kind};
        all.append({line, lineChange(line, {})});
    }
    return all;
}

// Down the steps from that one on. Where it can't pass as a whole its lines try, the lowest first; `stop` gets what can't pass.
// It may add or remove steps.
template <class Stop>
void passDown(QList<Group>& steps, qsizetype from, PlacedChange theirs, Way way, const Stop& stop) {
    if (way == Way::Redo) theirs = withoutCommonWords(std::move(theirs));
    for (qsizetype at = from; at >= 0; --at) {
        if (const auto behind = pass(steps[at], theirs, way)) {
            theirs = *behind;
            continue;
        }
        const auto lines = lineByLine(theirs);
        if (lines.size() == 1) return stop(at, theirs);
        for (const PlacedChange& line : lines | std::views::reverse) {
            const qsizetype count = steps.size();
            passDown(steps, at, line, way, stop);
            at += steps.size() - count;
        }
        return;
    }
}

}  // namespace

Change lineChange(const TheirChange& change, const QStringList& lines) {
    const auto& [start, removed, inserted] = change.lines;
    const QString before = change.gone.join(u'\n'), after = change.text.join(u'\n');
    const auto made = [](TextPosition from, const QString& removed, const QString& inserted) {
        Change change{.removed = removed, .inserted = inserted};
        place(change, from);
        return change;
    };
    if (const auto part = change.part) {
        const qsizetype length = after.size() - before.size() + part->length;
        return made({start, part->column}, before.sliced(part->column, part->length), after.sliced(part->column, length));
    }
    if ((removed > 0 && inserted > 0) || removed == lines.size()) return made({start, 0}, before, after);
    // Behind the line above, so that whoever keeps a line at its height knows that the next one has moved.
    const auto whole = [&](int count, const QString& text) {
        if (count == 0) return QString();
        return start > 0 ? u'\n' + text : text + u'\n';
    };
    const TextPosition from = start > 0 ? TextPosition{start - 1, int(lines[start - 1].size())} : TextPosition();
    return made(from, whole(removed, before), whole(inserted, after));
}

Change changeBetween(const QStringList& before, const QStringList& after) {
    const auto [start, end] = commonEnds(before, after);
    const int removed = int(before.size()) - start - end, inserted = int(after.size()) - start - end;
    return lineChange({{start, removed, inserted}, before.mid(start, removed), after.mid(start, inserted)}, before);
}

EditorSession::Selection keptSelection(const EditorSession::Selection& selection, const PlacedChange& placed) {
    const auto& [change, made] = placed;
    const bool onlyRemoves = made.inserted.isEmpty();
    if (!change.part && !onlyRemoves) return keptSelection(selection, change.gone, change.text, change.lines.start);
    const auto kept = [&](TextPosition at) {
        if (at < made.from) return at;
        return at < made.removedEnd ? made.from : moved(at, made.removedEnd, made.insertedEnd);
    };
    return {kept(selection.anchor), kept(selection.head)};
}

void sinkChange(const PlacedChange& latest, QList<Group>& undo, QList<Group>& redo,
                const std::optional<EditorSession::Selection>& selection) {
    passDown(redo, redo.size() - 1, latest, Way::Redo, [&](qsizetype at, const PlacedChange&) { redo.remove(0, at + 1); });
    passDown(undo, undo.size() - 1, latest, Way::Undo, [&](qsizetype at, const PlacedChange& theirs) {
        Group& step = undo[at];
        // A formatter's work on what was typed is undone together with it, and so is all that other programs did to the same
        // lines.
        if (theirs.change.kind == TheirChange::Kind::Formatting || step.author == Author::Elsewhere) {
            step.changes.append(theirs.made);
            step.selectionAfter = keptSelection(step.selectionAfter, theirs);
            return;
        }
        const auto before = [&made = theirs.made](TextPosition at) {
            if (at < made.from) return at;
            return at < made.insertedEnd ? made.removedEnd : moved(at, made.insertedEnd, made.removedEnd);
        };
        Group* above = at + 1 < undo.size() ? &undo[at + 1] : nullptr;
        const TextPosition start{theirs.change.lines.start, 0};
        const auto after = above ? above->selectionBefore : selection.value_or(EditorSession::Selection{start, start});
        const EditorSession::Selection selectionBefore{before(after.anchor), before(after.head)};
        if (above && above->author == Author::Elsewhere && !above->hidesUnsaved) {
            above->changes.prepend(theirs.made);
            above->selectionBefore = selectionBefore;
            return;
        }
        Group alone{.changes = {theirs.made}, .selectionBefore = selectionBefore, .selectionAfter = after};
        alone.author = Author::Elsewhere;
        alone.isInConflict = step.isInConflict && !step.stays;
        undo.insert(at + 1, alone);
    });
}

}  // namespace qorv
