// What two texts, or two lists of lines, have in common at both ends. Whatever differs lies between.

#pragma once

#include <algorithm>

namespace qorv {

struct CommonEnds {
    int start = 0, end = 0;                        // letters or lines, none of them counted twice
};

template <class Text>
CommonEnds commonEnds(const Text& one, const Text& other) {
    const auto start = std::ranges::mismatch(one, other).in1 - one.begin();
    const auto rest = std::min(one.size(), other.size()) - start;
    const auto end = std::mismatch(one.rbegin(), one.rbegin() + rest, other.rbegin()).first - one.rbegin();
    return {int(start), int(end)};
}

}  // namespace qorv
