// A mutex for tasks: lets one action in at a time.

#pragma once

#include "platform/tasks/task.h"

#include <deque>
#include <memory>
#include <optional>

namespace qorv {

class Gate {
   public:
    class Hold;                                    // leaves when it is destroyed, on every path
    std::optional<Hold> tryEnter();                // test and entry are one step
    Task<Hold> enter();                            // first come, first served
    bool busy() const { return inside->held; }

   private:
    struct Place;
    struct Inside {
        bool held = false;
        std::deque<Place*> waiting;
    };
    static Task<Hold> enter(std::shared_ptr<Inside>);
    std::shared_ptr<Inside> inside = std::make_shared<Inside>();
};

class [[nodiscard]] Gate::Hold {
   public:
    Hold(Hold&&) = default;
    Hold& operator=(Hold&& other) noexcept {
        std::swap(inside, other.inside);
        return *this;
    }
    ~Hold();

   private:
    friend class Gate;
    explicit Hold(std::shared_ptr<Inside> inside) : inside(std::move(inside)) {}
    std::shared_ptr<Inside> inside;
};

}  // namespace qorv
