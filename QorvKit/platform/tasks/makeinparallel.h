#pragma once

#include "platform/tasks/parallel.h"

#include <algorithm>
#include <iterator>

namespace qorv {

// What `make(place)` gives for each place from 0 to `count`, in their order. All cores share the work, with no fewer than `least`
// each.
template <class F>
auto makeInParallel(qsizetype count, qsizetype least, const F& make) {
    using Items = std::vector<std::invoke_result_t<const F&, qsizetype>>;
    auto parts = inStretches(count, least, [&](qsizetype from, qsizetype to) {
        Items some;
        some.reserve(size_t(to - from));
        for (qsizetype place = from; place < to; place++) some.push_back(make(place));
        return some;
    });
    Items all;
    all.reserve(size_t(count));
    for (auto& some : parts) std::ranges::move(some, std::back_inserter(all));
    return all;
}

}  // namespace qorv
