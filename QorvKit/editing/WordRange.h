// Double and triple clicks, and what a double click selects.

#pragma once

#include <QString>

#include <utility>

class QMouseEvent;

namespace qorv {

int clicksOf(const QMouseEvent& press);            // 1, 2, 3 …

// The word around a column; a blank or sign stands alone.
std::pair<int, int> wordRange(const QString& text, int at);

}  // namespace qorv
