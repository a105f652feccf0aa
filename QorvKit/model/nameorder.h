// Trees of files stand in a file manager's order. What has equal names stays in the order that it came in.

#pragma once

#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

// The last component. Git writes another repository inside this one with a "/" at the end.
inline QStringView fileName(QStringView path) {
    if (path.endsWith('/')) path.chop(1);
    return path.sliced(path.lastIndexOf('/') + 1);
}

template <class List, class Name>
void sortByName(List& list, Name name) {
    constexpr auto isBefore = [](QStringView a, QStringView b) { return compareNames(a, b) < 0; };
    if (!std::ranges::is_sorted(list, isBefore, name)) std::ranges::stable_sort(list, isBefore, name);     // it mostly is
}

}  // namespace qorv
