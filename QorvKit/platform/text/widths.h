// How many columns a character takes in a terminal, or where a text is lined up: 0, 1 or 2, as the C library counts, code point
// by code point. Shells and editors place their cursor by that count, so nothing here looks at sequences, whatever they are drawn
// as.

#pragma once

#include <QStringView>

namespace qorv {

int columnsOf(char32_t);
int columnsOf(QStringView text);

}  // namespace qorv
