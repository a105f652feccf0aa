/*
 * Chooses the limits for a text that was typed: the usual ones if it fits them, else none at all.
 */
#include "git/comparing/EditLimits.h"

#include "platform/text/utf8limit.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace qorv {

EditLimits EditLimits::with(const QStringList& typed) {
    const EditLimits usual;
    const auto sum = [&](auto length) {
        return std::accumulate(typed.begin(), typed.end(), qint64(0),
                               [&](qint64 all, const QString& line) { return all + length(line) + 1; });
    };
    // A UTF-16 unit takes at most three bytes in UTF-8. One line of 1'000'000 units counts as
    // 3'000'003, within 4'194'304, so its exact length is not needed.
    const bool isLarge = 3 * sum([](const QString& line) { return line.size(); }) > usual.bytes &&
                         sum([](const QString& line) { return utf8Length(line); }) > usual.bytes;
    const bool isWithin = !isLarge &&
                          std::ranges::none_of(typed, [&](const QString& line) { return isLongerInUTF8(line, usual.lineBytes); });
    return isWithin ? usual : EditLimits{std::numeric_limits<qint64>::max(), std::numeric_limits<qint64>::max()};
}

}  // namespace qorv
