#include "editing/WordRange.h"

#include <algorithm>

namespace qorv {

std::pair<int, int> wordRange(const QString& text, int at) {
    if (text.isEmpty()) return {0, 0};
    const auto isInWord = [&](int index) {
        const char16_t unit = text[index].unicode();
        return unit >= 0x80 || unit == u'_' || QChar::isLetterOrNumber(unit);
    };
    at = std::clamp(at, 0, int(text.size()) - 1);
    if (!isInWord(at)) return {at, at + 1};
    int from = at, to = at + 1;
    while (from > 0 && isInWord(from - 1)) from--;
    while (to < text.size() && isInWord(to)) to++;
    return {from, to};
}

}  // namespace qorv
