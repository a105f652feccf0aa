// Numbers as text and back, free of the process locale.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

std::optional<qint64> parseInt(QStringView);       // the whole text: an optional sign and ASCII digits in the 64-bit range
std::optional<double> parseDouble(QStringView);    // the whole text; beyond the range gives infinity

enum class Point { Needed, Always };               // Always keeps ".0"
QString shortest(double, Point = Point::Needed);   // fewest digits that read back equal, never an exponent
QString fixed(double, int digits);
QString trimmed(double, int digits);               // `fixed` without trailing zeros
QString byteCountText(qint64 bytes);               // "Zero KB", "84 KB", "12.6 MB"

double rounded(double);                            // halves away from zero
int toInt(double);                                 // rounds towards zero and saturates; NaN gives 0

}  // namespace qorv
