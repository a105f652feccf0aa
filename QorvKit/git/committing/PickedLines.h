// Lines that the user picked among the changes of a file: finding them again in a later version of the file, and building the
// file that has just those changes. Bytes are only ever copied, so encoding and line endings stay as they are.

#pragma once

#include "diff/Hunk.h"
#include "git/committing/ChangeLine.h"

#include <QByteArray>
#include <QList>
#include <QSet>
#include <QStringList>

#include <optional>

namespace qorv::WorkingTree {

// Two versions of a file and what changed between them.
struct Sides {
    QByteArray oldBytes, newBytes;
    QStringList oldText, newText;
    QList<Hunk> hunks;
};

QSet<ChangeLine> changeLines(const Sides&);        // every changed line

// Lines that are no longer changed drop out silently; `lost` counts those that cannot be placed.
struct CarriedLines {
    QSet<ChangeLine> lines;
    int lost = 0;
};
CarriedLines remap(const QSet<ChangeLine>& lines, const QStringList& oldText, const QStringList& newText,
                   const QList<Hunk>& hunks);

// A hunk in parts, of which each has its lines side by side. Where a whole file was written anew, say with tabs, those stand for
// each other that say the same, whatever is new between them.
QList<Hunk> partsOf(const Hunk&, const Sides&);

// The new version with the changes of some lines taken back. None when a line or a hunk does not fit, and for UTF-16.
std::optional<QByteArray> compose(const Sides&, const QSet<ChangeLine>& excluded);

// The new version with the lines of the old one in place of the hunk's. None when it does not fit.
std::optional<QByteArray> revertingHunk(const Hunk& hunk, const QByteArray& oldBytes, const QByteArray& newBytes);

}  // namespace qorv::WorkingTree
