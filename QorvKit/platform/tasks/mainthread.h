// The main thread, where everything lives that has to do with windows, models and timers.

#pragma once

#include <functional>
#include <memory>
#include <utility>

namespace qorv {

bool isMainThread();

// Runs `fn` on the main thread, from the event loop. From any thread; calls from one thread keep their order.
void onMain(std::move_only_function<void()> fn);

// For callbacks of menus, dialogs, notices and timers: does nothing once the owner is gone, and keeps it while `fn` runs.
template <class O, class F>
auto weakly(const std::shared_ptr<O>& owner, F fn) {
    return [owner = std::weak_ptr<O>(owner), fn = std::move(fn)](auto&&... values) mutable
        requires std::invocable<F&, decltype(values)...>
    {
        if (auto kept = owner.lock()) fn(std::forward<decltype(values)>(values)...);
    };
}

}  // namespace qorv
