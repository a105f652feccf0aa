// What a piece of work ended with: a value, or what it threw.

#pragma once

#include <exception>
#include <type_traits>
#include <utility>
#include <variant>

namespace qorv {

// A variant cannot hold void, so an empty value takes its place.
template <class T>
using Stored = std::conditional_t<std::is_void_v<T>, std::monostate, T>;

template <class T>
class Outcome {
   public:
    // Set by index, not by type: for void, places 0 and 1 are both `std::monostate`.
    template <class... V>
    void set(V&&... value) { kept.template emplace<1>(std::forward<V>(value)...); }
    void fail(std::exception_ptr failure) { kept.template emplace<2>(std::move(failure)); }

    template <class F>
    void runAndKeep(F& fn) {
        try {
            if constexpr (std::is_void_v<T>) {
                fn();
                set();
            } else {
                set(fn());
            }
        } catch (...) {
            // Catches `Cancelled` too, so it reaches whoever takes the outcome.
            fail(std::current_exception());
        }
    }

    std::exception_ptr failure() const { return kept.index() == 2 ? std::get<2>(kept) : nullptr; }
    const Stored<T>& get() const {                 // or throws what was thrown
        if (auto thrown = failure()) std::rethrow_exception(thrown);
        // With nothing set yet, index 0 is active and this throws `std::bad_variant_access`.
        return std::get<1>(kept);
    }
    // `get` is called only to throw. The index stays 1 afterwards, so a second call gives a
    // moved-from value.
    Stored<T> take() {
        get();
        return std::move(std::get<1>(kept));
    }

   private:
    std::variant<std::monostate, Stored<T>, std::exception_ptr> kept;
};

}  // namespace qorv
