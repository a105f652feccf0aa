// Values that views and derived values follow. Main thread only.
//
//     Observed<QString> filter;                                         // a field of a model
//     Derived<int> hits{[this] { return count(filter); }};              // computed when read, kept while nothing it read changes
//     Reader view{[this] { askForRebuild(); }};
//
//     view.track([this] { paint(filter, hits); });                      // a change of either calls askForRebuild, once
//
// A reader only hears that it is stale; when to build again is its owner's business. Plain members are never observed.

#pragma once

#include "platform/tasks/mainthread.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace qorv {

struct Subscription;

// Knows what a view or a derived value has read.
class Reader {
   public:
    explicit Reader(std::function<void()> stale) : stale(std::move(stale)) {}
    ~Reader() { forget(); }
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    // Runs `build` and subscribes to all that it reads, in place of what was read before. After the first change `stale` is
    // called, once, within the write; the next `track` listens anew.
    template <class F>
    auto track(F&& build) {
        forget();
        QScopedValueRollback<Reader*> reading(current, this);
        return build();
    }

    // For objects that are made on first use, which may be in the middle of a view: nothing in `make` concerns that view.
    template <class F>
    static decltype(auto) apart(F&& make) {
        QScopedValueRollback<Reader*> nobody(current, nullptr);
        return make();
    }

   private:
    friend class Source;
    void forget();

    std::function<void()> stale;
    Subscription* subscriptions = nullptr;
    static inline Reader* current = nullptr;       // the one being built
};

// What a reader can subscribe to: the common part of `Observed` and `Derived`.
class Source {
   protected:
    Source() = default;
    ~Source();
    Source(const Source&) = delete;
    Source& operator=(const Source&) = delete;

    void subscribeReader() const;
    void tell();

   private:
    mutable Subscription* subscribers = nullptr;
};

// Keeps a listener registered; may outlive the signal.
class [[nodiscard]] Listening {
   public:
    Listening() = default;

   private:
    template <class... A>
    friend class Signal;
    explicit Listening(std::shared_ptr<void> listener) : listener(std::move(listener)) {}
    std::shared_ptr<void> listener;
};

// A notification that anybody may hear: theme changed, keymap changed.
template <class... A>
class Signal {
   public:
    [[nodiscard]] Listening listen(std::function<void(A...)> fn) {
        std::erase_if(listeners, [](auto& listener) { return listener.expired(); });
        auto listener = std::make_shared<std::function<void(A...)>>(std::move(fn));
        listeners.push_back(listener);
        return Listening(listener);
    }
    bool isHeard() const {
        return std::ranges::any_of(listeners, [](auto& listener) { return !listener.expired(); });
    }
    // Calls the listeners at once, in the order of their registration. One that is unregistered meanwhile is not called any
    // more, one that is added meanwhile hears of the next post.
    void post(A... values) {
        Q_ASSERT(isMainThread());
        auto now = listeners;
        for (auto& listener : now) {
            if (auto fn = listener.lock()) (*fn)(values...);
        }
    }

   private:
    std::vector<std::weak_ptr<std::function<void(A...)>>> listeners;
};

struct OnChange {};                                // a write is told when the value differs by its own ==, so a NaN always is
struct Always {};                                  // every write is told

// Reading: `*field`, `field->member` (of what it points to, for pointers and optionals), or simply `field` where a T is wanted
// or in a condition. Reading subscribes the reader being built; `peek` does not.
template <class T, class Tell = OnChange>
class Observed : Source {
   public:
    Observed() : value() {}
    Observed(T initial) : value(std::move(initial)) {}

    const T& get() const {
        subscribeReader();
        return value;
    }
    const T& peek() const { return value; }
    const T& operator*() const { return get(); }
    operator const T&() const { return get(); }
    explicit operator bool() const
        requires(std::is_class_v<T> && std::constructible_from<bool, const T&>)
    {
        return bool(get());
    }
    decltype(auto) operator->() const {
        if constexpr (std::is_pointer_v<T>) {
            return T(get());
        } else if constexpr (requires(const T& t) { t.operator->(); }) {
            return get();
        } else {
            return &get();
        }
    }

    void set(T next) {                             // always stores
        bool tells = differs(next);
        T old = std::exchange(value, std::move(next));
        if (tells) tell();
        react(old);
    }
    template <class F>
    void modify(F change) {                        // in place: change(T&); always tells
        std::optional<T> old;
        if constexpr (std::copy_constructible<T>) {
            if (written && written->isHeard()) old = value;
        }
        change(value);
        tell();
        if (old) react(*old);
    }

    // `reaction` runs at once on every write, also of an equal value. What it writes to this field does
    // not run it again, but others.
    [[nodiscard]] Listening onWrite(std::function<void(const T& old)> reaction) {
        if (!written) written = std::make_unique<Signal<const T&>>();
        return written->listen([reaction = std::move(reaction), isReacting = false](const T& old) mutable {
            if (isReacting) return;
            QScopedValueRollback<bool> now(isReacting, true);
            reaction(old);
        });
    }

   private:
    bool differs(const T& next) const {
        if constexpr (std::same_as<Tell, OnChange> && std::equality_comparable<T>) {
            return !(value == next);
        } else {
            return true;
        }
    }
    void react(const T& old) {
        if (written) written->post(old);
    }

    T value;
    std::unique_ptr<Signal<const T&>> written;     // made for the first who listens
};

// A computed value. What it reads counts for its own readers too.
template <class T>
class Derived : Source {
   public:
    template <std::invocable F>
    Derived(F compute) : compute(std::move(compute)) {}

    const T& get() const {
        const T& result = peek();
        subscribeReader();
        return result;
    }
    const T& peek() const {
        if (!fresh) {
            value = reader.track(compute);
            fresh = true;
        }
        return *value;
    }
    const T& operator*() const { return get(); }
    const T* operator->() const { return &get(); }
    operator const T&() const { return get(); }

   private:
    void becomeStale() {
        fresh = false;
        tell();
    }

    std::function<T()> compute;
    mutable std::optional<T> value;
    mutable bool fresh = false;
    mutable Reader reader{[this] { becomeStale(); }};
};

}  // namespace qorv
