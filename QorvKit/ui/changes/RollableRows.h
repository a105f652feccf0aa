// Whether anything among selected rows can be rolled back, for buttons that ask with each move of the selection.

#pragma once

#include "model/ChangeTree.h"

namespace qorv {

// Mostly the first file tells: thousands may be selected, or stand below a selected row, and are not copied for this.
// `rows` are in sight, `open` are the same without closed folders.
bool canRollBack(QSet<QString> selected, const std::optional<QString>& shown, const QList<ChangeRow>& rows,
                 const QList<ChangeRow>& open);

}  // namespace qorv
