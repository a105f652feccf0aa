#pragma once

#include "view/view.h"

#include <QList>

namespace qorv {

// A text with the characters marked that a fuzzy search has matched. `positions` count UTF-8 bytes in the string that was
// searched, where the text begins at `offset`. `size` is that of the marked ones at interface size 13.
StyledText highlightMatches(const QString& text, const QList<int>& positions, int offset, const QColor& color, double size);

}  // namespace qorv
