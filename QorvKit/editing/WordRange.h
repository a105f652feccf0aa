// What a double click selects.

#pragma once

#include <QString>

#include <utility>

namespace qorv {

// Letters, digits, "_" and everything beyond ASCII around a column belong together; any other character stands alone.
std::pair<int, int> wordRange(const QString& text, int at);

}  // namespace qorv
