#include "canvas/CommitTicks.h"

#include <algorithm>

namespace qorv {

namespace {

// The range may be a whole file and the set a few lines, or the other way round.
int countIn(const QSet<int>& lines, int start, int count) {
    if (count >= lines.size()) {
        return int(std::count_if(lines.begin(), lines.end(), [&](int line) { return start <= line && line < start + count; }));
    }
    int found = 0;
    for (int line = start; line < start + count; line++) found += lines.contains(line);
    return found;
}

}  // namespace

Inclusion CommitTicks::inclusionOf(const Hunk& hunk) const {
    if (!included) return Inclusion::off;
    const int leftOut = countIn(removed, hunk.leftStart, hunk.leftCount) + countIn(added, hunk.rightStart, hunk.rightCount);
    if (leftOut == 0) return Inclusion::on;
    return leftOut == hunk.leftCount + hunk.rightCount ? Inclusion::off : Inclusion::mixed;
}

CommitTicks CommitTicks::after(const QList<LineEdit>& edits) const {
    // Most keystrokes neither add nor remove a line.
    if (added.isEmpty() || std::ranges::all_of(edits, [](const LineEdit& edit) { return edit.growth() == 0; })) return *this;
    CommitTicks moved{.included = included, .removed = removed};
    for (int line : added) {
        for (const LineEdit& edit : edits) line = edit.moved(line, line);
        moved.added.insert(line);
    }
    return moved;
}

}  // namespace qorv
