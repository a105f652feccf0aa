// Two programs have changed one text. Says which lines of the other's version go into ours, after what both began with.

#pragma once

#include "diff/EditableText.h"

namespace qorv {

struct TheirChange {
    enum class Kind {
        Plain,
        Blanks,     // nothing but blanks and line breaks differ
        Contested,  // ours has changed the same lines, in another way
    };
    LineEdit lines;                                // of our text as it is before any of them
    QStringList text;                              // what these lines read in their version
    Kind kind = Kind::Plain;
};

// In the order of the text. Blanks in front of the caret stay: the next word would stick to the last one.
// None when the texts have too little in common.
std::optional<QList<TheirChange>> theirChanges(const QStringList& base, const QStringList& ours, const QStringList& theirs,
                                               std::optional<LinePosition> caret);

}  // namespace qorv
