#include "editing/JoinedHistory.h"

#include "editing/KeptSelection.h"

#include <algorithm>
#include <limits>

namespace qorv {

namespace {

using Change = EditorSession::Change;
using Group = EditorSession::Group;
using Author = Group::Author;

constexpr int lineEnd = std::numeric_limits<int>::max();               // a column; whoever applies a change clamps it

// The lines that a change replaces, without those that it only ends at.
LineEdit linesOf(const Change& change) {
    const int removed = change.removedEnd.row - change.from.row, inserted = change.insertedEnd.row - change.from.row;
    if (change.from.column == lineEnd) return {change.from.row + 1, removed, inserted};
    const bool areWhole = change.from.column == 0 && change.removedEnd.column == 0 && change.insertedEnd.column == 0;
    return areWhole ? LineEdit{change.from.row, removed, inserted} : LineEdit{change.from.row, removed + 1, inserted + 1};
}

void shift(Change& change, int rows) {
    for (TextPosition* place : {&change.from, &change.removedEnd, &change.insertedEnd}) place->row += rows;
}

struct Place {
    TheirChange change;
    int lineCount = 0;                             // of the text that it was made in, with the change
};

enum class Way { Undo, Redo };

// A change that was made after a step (or, where that may be done again, in its place) and one that was made the other way round
// lead to the same text when they lie in different lines. Moves the step past it; none: it stays as it was.
std::optional<Place> pass(Group& step, Place theirs, Way way) {
    const bool isStoredOtherwise = step.storage && (step.storage->first.crlf || step.storage->second.crlf);
    if (isStoredOtherwise) return {};
    LineEdit& lines = theirs.change.lines;
    const int entered = lines.start;
    const qsizetype count = step.changes.size();
    std::vector<int> shifts(static_cast<size_t>(count));
    for (qsizetype i = 0; i < count; ++i) {
        const qsizetype at = way == Way::Undo ? count - 1 - i : i;
        const Change& change = step.changes.at(at);
        if (!change.removedEndings.isEmpty()) return {};
        const LineEdit own = linesOf(change);
        const int here = way == Way::Undo ? own.inserted : own.removed, beyond = own.removed + own.inserted - here;
        int& rows = shifts[size_t(at)];
        if (lines.start + lines.removed <= own.start)
            rows = lines.growth();
        else if (lines.start >= own.start + here)
            lines.start += beyond - here;
        else
            return {};
        // Both ends of the change still need a line to stand in.
        const int last = way == Way::Undo ? change.insertedEnd.row : change.removedEnd.row;
        if (change.from.row + rows < 0 || last + rows >= theirs.lineCount) return {};
        theirs.lineCount += beyond - here;
    }
    for (qsizetype i = 0; i < count; ++i) shift(step.changes[i], shifts[size_t(i)]);
    const auto keep = [&](EditorSession::Selection& mark, int start) {
        mark = keptSelection(mark, theirs.change.gone, theirs.change.text, start);
    };
    keep(step.selectionAfter, way == Way::Undo ? entered : lines.start);
    keep(step.selectionBefore, way == Way::Undo ? lines.start : entered);
    return theirs;
}

}  // namespace

Change lineChange(const TheirChange& change, int lineCount) {
    const auto& [start, removed, inserted] = change.lines;
    const QStringList& gone = change.gone;
    const QString before = gone.join(u'\n'), after = change.text.join(u'\n');
    const auto endOf = [start](const QStringList& lines) {
        return TextPosition{start + int(lines.size()) - 1, lines.isEmpty() ? lineEnd : int(lines.last().size())};
    };
    if ((removed > 0 && inserted > 0) || removed == lineCount)
        return {.from = {start, 0}, .removedEnd = endOf(gone),
                .insertedEnd = inserted > 0 ? endOf(change.text) : TextPosition{start, 0},
                .removed = before, .inserted = after};
    // Behind the line above, so that whoever keeps a line at its height knows that the next one has moved.
    if (start > 0)
        return {.from = {start - 1, lineEnd}, .removedEnd = endOf(gone), .insertedEnd = endOf(change.text),
                .removed = removed > 0 ? u'\n' + before : QString(), .inserted = inserted > 0 ? u'\n' + after : QString()};
    return {.from = {0, 0}, .removedEnd = {removed, 0}, .insertedEnd = {inserted, 0},
            .removed = removed > 0 ? before + u'\n' : QString(), .inserted = inserted > 0 ? after + u'\n' : QString()};
}

Change changeBetween(const QStringList& before, const QStringList& after) {
    const int most = int(std::min(before.size(), after.size()));
    int start = 0, end = 0;
    while (start < most && before[start] == after[start]) ++start;
    while (end < most - start && before[before.size() - 1 - end] == after[after.size() - 1 - end]) ++end;
    const int removed = int(before.size()) - start - end, inserted = int(after.size()) - start - end;
    return lineChange({{start, removed, inserted}, before.mid(start, removed), after.mid(start, inserted)}, int(before.size()));
}

void sinkChange(const TheirChange& change, int lineCount, QList<Group>& undo, QList<Group>& redo) {
    Place place{change, lineCount};
    for (qsizetype next = redo.size() - 1; next >= 0; --next) {
        if (const auto behind = pass(redo[next], place, Way::Redo)) {
            place = *behind;
            continue;
        }
        redo.remove(0, next + 1);
        break;
    }

    place = {change, lineCount};
    for (qsizetype last = undo.size() - 1; last >= 0; --last) {
        Group& step = undo[last];
        if (const auto below = pass(step, place, Way::Undo)) {
            place = *below;
            continue;
        }
        const LineEdit& lines = place.change.lines;
        const Change recorded = lineChange(place.change, place.lineCount - lines.growth());
        // What a formatter does to one's own words goes with them, and another program's work on the same lines is one step.
        if (change.kind == TheirChange::Kind::Formatting || step.author == Author::Elsewhere) {
            step.changes.append(recorded);
            step.selectionAfter = keptSelection(step.selectionAfter, change.gone, change.text, lines.start);
        } else {
            const TextPosition start{lines.start, 0};
            const EditorSession::Selection caret{start, start};
            undo.insert(last + 1,
                        {.changes = {recorded}, .selectionBefore = caret, .selectionAfter = caret, .author = Author::Elsewhere});
        }
        return;
    }
}

}  // namespace qorv
