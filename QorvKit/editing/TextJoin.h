// Two programs have changed one text. Says which lines of the other's version go into ours, after what both began with.

#pragma once

#include "diff/EditableText.h"

namespace qorv {

struct TheirChange {
    enum class Kind {
        Plain,
        Formatting,  // only the way in which the lines are written differs
        Contested,   // ours has changed the same lines, in another way
    };
    LineEdit lines;                                // of our text as it is before any of them
    QStringList gone, text;                        // what these lines read before, and in their version
    Kind kind = Kind::Plain;
    std::optional<int> column = {};                // both have only added to one line: from here on theirs stands in it
};

// In the order of the text; each fits as long as those before it are still to come. Where both have only added, both stay:
// theirs first, and ours behind it. Formatting stays out of lines that are being written: it comes again with the next save.
// None when the texts have too little in common.
std::optional<QList<TheirChange>> theirChanges(const QStringList& base, const QStringList& ours, const QStringList& theirs,
                                               std::optional<LinePosition> caret);

struct Addition {
    qsizetype at;                                  // in the text as it was before
    QString text;
};
// None: something was taken away as well.
std::optional<QList<Addition>> additions(QStringView before, QStringView after);

}  // namespace qorv
