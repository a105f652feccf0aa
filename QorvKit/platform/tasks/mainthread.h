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

// A member of an object that no shared pointer owns: alive([this] { … }) gives a function that does nothing once the object has
// gone. A copy of the object has one of its own.
class Alive {
   public:
    Alive() = default;
    Alive(const Alive&) {}
    Alive& operator=(const Alive&) { return *this; }

    template <class F>
    auto operator()(F fn) const {
        if (!token) token = std::make_shared<char>();
        return [token = std::weak_ptr(token), fn = std::move(fn)](auto&&... values) mutable
            requires std::invocable<F&, decltype(values)...>
        {
            if (!token.expired()) fn(std::forward<decltype(values)>(values)...);
        };
    }

   private:
    mutable std::shared_ptr<char> token;
};

}  // namespace qorv
