// Lines that are marked as changed and read the same: what else has changed in the file.

#pragma once

#include "diff/Hunk.h"

#include <QByteArray>
#include <QStringList>

#include <optional>

namespace qorv {

// "Line endings: CR LF → LF". None: some of the marked lines differ as text, so that everybody sees why.
std::optional<QString> unseenChange(const QByteArray& left, const QByteArray& right, const QList<Hunk>& hunks,
                                    const QStringList& leftLines, const QStringList& rightLines);

// The side whose last line has no line feed, while the other's has.
std::optional<Side> sideWithoutEnd(const QByteArray& left, const QByteArray& right);

}  // namespace qorv
