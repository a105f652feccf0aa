// What a double click selects.

#pragma once

#include <QString>

#include <utility>

namespace qorv {

// The word around a column; a blank or sign stands alone.
std::pair<int, int> wordRange(const QString& text, int at);

}  // namespace qorv
