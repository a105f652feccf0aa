/*
 * Finds the lines of the older text that a range of lines in the newer one comes from, counted
 * from 0 and with the last line included. It walks the hunks in order, moves the unchanged lines
 * between them by the current shift, and returns the smallest range around everything found.
 */
#include "git/comparing/LineRange.h"

#include <algorithm>
#include <limits>

namespace qorv {

namespace {

class Found {
   public:
    void add(qint64 from, qint64 to) {
        if (from > to) return;
        first = std::min(first, from);
        last = std::max(last, to);
    }

    std::optional<std::pair<int, int>> within(int lineCount) const {
        const qint64 from = std::max(first, qint64(0)), to = std::min(last, qint64(lineCount) - 1);
        return from <= to ? std::optional(std::pair(int(from), int(to))) : std::nullopt;
    }

   private:
    // The start values are crossed, so that within gives none if nothing was added.
    qint64 first = std::numeric_limits<qint64>::max(), last = std::numeric_limits<qint64>::min();
};

}  // namespace

std::optional<std::pair<int, int>> lineRange(int first, int last, const QList<Hunk>& hunks, int oldLineCount) {
    Found found;
    qint64 unchanged = 0;  // where the lines after the previous hunk begin in the newer text
    qint64 shift = 0;      // from there to the same line of the older text
    const auto addUnchanged = [&](qint64 end) {
        found.add(std::max<qint64>(unchanged, first) + shift, std::min<qint64>(end - 1, last) + shift);
    };
    for (const Hunk& hunk : hunks) {
        addUnchanged(hunk.rightStart);
        const bool isReplaced = hunk.leftCount > 0 && hunk.rightCount > 0;
        if (isReplaced && last >= hunk.rightStart && first < hunk.rightEnd()) found.add(hunk.leftStart, hunk.leftEnd() - 1);
        unchanged = hunk.rightEnd();
        shift = hunk.leftEnd() - hunk.rightEnd();
    }
    addUnchanged(std::numeric_limits<int>::max());
    return found.within(oldLineCount);
}

}  // namespace qorv
