// Marks the words that differ inside the changed lines of a hunk. Lines without a similar partner on the other side stay
// unmarked: they changed as a whole.

#pragma once

#include "diff/Hunk.h"

#include <QStringList>

#include <optional>

namespace qorv::InlineDiff {

struct Words {
    QList<QList<Range>> left, right;               // the ranges of each line
};

// Fills the highlights of every hunk of at most 200 lines a side. `left` and `right` are the whole texts.
void annotateHunks(QList<Hunk>& hunks, const QStringList& left, const QStringList& right, bool ignoreWhitespace);

// The lines of one hunk; none when they are too many, too different or have nothing in common.
std::optional<Words> compare(const QStringList& left, const QStringList& right, bool ignoreWhitespace);

}  // namespace qorv::InlineDiff
