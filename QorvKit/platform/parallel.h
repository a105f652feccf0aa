// How an engine function does several things at the same time. The main thread has `together` and `background` for that.

#pragma once

#include "platform/stop.h"

#include <future>
#include <tuple>
#include <type_traits>

namespace qorv {

// Runs each function in a thread of its own, under the stop of the caller, and returns their results when all have ended.
// The first failure, in the order of the arguments, is thrown then.
template <class... F>
std::tuple<std::invoke_result_t<F>...> inParallel(F... work) {
    const auto stop = currentStop();
    auto start = [&stop](auto& function) {
        return std::async(std::launch::async, [&function, &stop] {
            StopScope scope(stop);
            return function();
        });
    };
    std::tuple<std::future<std::invoke_result_t<F>>...> running{start(work)...};
    return std::apply([](auto&... each) { return std::tuple<std::invoke_result_t<F>...>{each.get()...}; }, running);
}

}  // namespace qorv
