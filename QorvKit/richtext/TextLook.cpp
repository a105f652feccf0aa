/*
 * Keeps the looks of a text as runs that store only their ends, so a change first splits the runs
 * at both edges of its range and then touches whole runs.
 */
#include "richtext/TextLook.h"

#include <algorithm>

namespace qorv {

TextLooks::TextLooks(int length, Look look) : list{{length, std::move(look)}} {}

std::pair<size_t, size_t> TextLooks::cut(const Range& range) {
    const int from = std::clamp(range.from, 0, length()), to = std::clamp(range.to, from, length());
    if (from == to) return {0, 0};
    const auto runFrom = [this](int position) {    // after making one begin there
        const auto run = std::ranges::upper_bound(list, position, {}, &Run::end);
        const size_t index = size_t(run - list.begin());
        const int start = index > 0 ? list[index - 1].end : 0;
        if (run == list.end() || position == start) return index;
        list.insert(run, {position, run->look});
        return index + 1;
    };
    // `to` is looked up after `from` because its split lies behind `first` and leaves that index
    // right. With one run ending at 10, the range 3 to 7 gives the ends 3, 7, 10 and returns {1,
    // 2}.
    const size_t first = runFrom(from);
    return {first, runFrom(to)};
}

TextLooks::Look TextLooks::shared(size_t run, TextLook look) const {
    constexpr size_t near = 20;
    for (size_t before = run; before > 0 && run - before < near; --before) {
        if (*list[before - 1].look == look) return list[before - 1].look;
    }
    return std::make_shared<TextLook>(std::move(look));
}

void TextLooks::set(const Range& range, const Look& look) {
    const auto [first, last] = cut(range);
    if (first == last) return;
    list[first] = {list[last - 1].end, look};
    list.erase(list.begin() + qsizetype(first) + 1, list.begin() + qsizetype(last));
}

void TextLooks::append(const TextLooks& next) {
    const int before = length();
    // The run of an empty text covers no character, so it gives way to the runs that follow.
    if (before == 0) list.clear();
    for (const Run& run : next.list) list.push_back({before + run.end, run.look});
}

const TextLook& TextLooks::at(int position) const {
    const auto run = std::ranges::upper_bound(list, position, {}, &Run::end);
    return *(run == list.end() ? list.back() : *run).look;
}

}  // namespace qorv
