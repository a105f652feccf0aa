#include "platform/tasks/gate.h"

#include "platform/tasks/taskrun.h"

namespace qorv {

// Of a task that waits; lives in its frame.
struct Gate::Place {
    std::shared_ptr<Inside> inside;
    std::optional<Hold> hold = {};                 // given by the one who left
    std::optional<Waker> wake = {};

    ~Place() { std::erase(inside->waiting, this); }
};

std::optional<Gate::Hold> Gate::tryEnter() {
    if (std::exchange(inside->held, true)) return {};
    return Hold(inside);
}

Task<Gate::Hold> Gate::enter() { return enter(inside); }

Task<Gate::Hold> Gate::enter(std::shared_ptr<Inside> inside) {
    if (!std::exchange(inside->held, true)) co_return Hold(inside);
    Place place{inside};
    co_await Pause{OnCancel::Resume, [&](Waker wake) {
        place.wake = std::move(wake);
        inside->waiting.push_back(&place);
    }};
    co_return std::move(*place.hold);
}

Gate::Hold::~Hold() {
    if (!inside) return;
    if (inside->waiting.empty()) {
        inside->held = false;
        return;
    }
    // Handed over at once, so that nobody slips in before the next one runs.
    auto* next = inside->waiting.front();
    inside->waiting.pop_front();
    next->hold = Hold(std::move(inside));
    (*next->wake)();
}

}  // namespace qorv
