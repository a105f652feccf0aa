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
    struct Part {
        int column;                                // in the first line
        qsizetype length;                          // of what goes there
    };
    std::optional<Part> part = {};                 // ours has changed other words of these lines, which stay
};

// In the order of the text; each fits as long as those before it are still to come. What was done to different words of a line
// goes together. Where both have added something, theirs comes first, and ours behind it. Formatting stays out of lines that are
// being written: it comes again with the next save. None when the texts have too little in common.
std::optional<QList<TheirChange>> theirChanges(const QStringList& base, const QStringList& ours, const QStringList& theirs,
                                               std::optional<LinePosition> caret);

QStringList withChanges(QStringList lines, const QList<TheirChange>& changes);

// Both versions of a file in one. None: they have changed the same lines in different ways, or are no texts.
std::optional<QByteArray> joinedVersions(const QByteArray& base, const QByteArray& ours, const QByteArray& theirs);
// How many characters have come or gone. Quick in long texts that differ in one place.
qsizetype differenceBetween(QByteArrayView before, QByteArrayView after);

}  // namespace qorv
