// Marks the words that differ inside the changed lines of a hunk. Lines without a similar partner on the other side stay
// unmarked: they changed as a whole. So do those of hunks that are too long, too different or have nothing in common.

#pragma once

#include "diff/Hunk.h"

#include <QStringList>

namespace qorv::InlineDiff {

// Fills the highlights of every hunk of at most 200 lines a side. `left` and `right` are the whole texts.
void annotateHunks(QList<Hunk>& hunks, const QStringList& left, const QStringList& right, bool ignoreWhitespace);

}  // namespace qorv::InlineDiff
