// Decides which lines of a change stay out of the next commit, by those that did when it was last seen. A line that was there
// keeps its answer. A new one goes as the line whose place it has taken, or as those around it.

#pragma once

#include "git/committing/LinePairs.h"

#include <vector>

namespace qorv {

struct Verdict {
    bool isOut = false;
    bool isCertain = false;                        // the line is not new; else this is guessed from its neighbours
};

struct Verdicts {
    std::vector<Verdict> removed, added;           // the changed lines of either side, in their order

    // Both halves of a changed line go together, or the commit would have it twice or not at all. `mayChangeOld`: also where the
    // answer for one half is certain.
    void joinHalves(const WorkingTree::Sides&, bool mayChangeOld);
};

struct LeftOutBefore {
    QSet<quint64> words;                           // `sidedWords` of the lines that were left out, also of those that went since
    quint64 emptyLine;                             // the hash of one
    bool isAway;                                   // the file has none of those lines: new ones take nobody's place
};

Verdicts judge(const WorkingTree::Sides& now, const LinePairs& removed, const LinePairs& added, const LeftOutBefore&);

// The hash of a line's words, another one where the line is removed: when somebody has committed a line that was left out, taking
// it out again is a new change.
quint64 sidedWords(const SeenLine&);

}  // namespace qorv
