// Finds the changed lines of a file among those that it has later, after somebody has edited or formatted it.
//
// Lines that differ from all others are paired first, then their neighbours, and brackets last: any of them would do, and taken
// first they tear functions apart.

#pragma once

#include "git/committing/SeenChange.h"

#include <optional>
#include <vector>

namespace qorv {

bool isOfSameHunk(const SeenLine& a, const SeenLine& b);

class LinePairs {
   public:
    // Either the removed lines of a change or its added ones. `newOldText`: the hashes of all lines of the committed text, where
    // that has changed in between.
    LinePairs(std::vector<SeenLine> before, std::vector<SeenLine> now, const std::optional<QSet<quint64>>& newOldText);

    const std::vector<SeenLine> before, now;

    // These take places in `now`.
    bool isFound(size_t line) const { return partners[line] != none; }
    bool wasOut(size_t line) const { return before[size_t(partners[line])].isOut; }
    // The lines of `before` whose place these new ones have taken.
    std::vector<SeenLine> replacedBy(size_t start, size_t end) const;

    QSet<quint64> newTexts() const;                // of lines that were not there before, but for short ones such as "return;"

   private:
    static constexpr int none = -1;
    using Hash = quint64 SeenLine::*;              // by which two lines are compared: `text` or `words`

    void pair(size_t line, size_t old);
    void pairRemovedByNumber();
    void pairUnique(Hash);
    void pairNeighbours(Hash);
    void pairBetween(Hash);
    void partChancePairs(const std::optional<QSet<quint64>>& newOldText);

    const bool hasSameOldText;
    std::vector<int> partners;                     // for each line of `now` its place in `before`
    std::vector<bool> isTaken;                     // the lines of `before` that have a partner
};

}  // namespace qorv
