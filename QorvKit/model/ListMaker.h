// A list of files, made anew whenever the user or Git asks for another one: by a filter, a tick, a new status. Short lists are
// made at once. Long ones take longer than a frame, so a worker makes them, and only the latest is ever shown.
//
//     list.ask([&](auto& asked) { asked.filter = text; });              // `list.shown` follows
//
// `Asked` is all that the list is made of. Its `size()` is the number of files. Its `onlyFolds` tells whether nothing but other
// rows are closed: that is quick for a long list, too, and the next key needs the new rows. `Shown` is what was made, with what
// it was made `of`; `listsSame` compares files and rows quickly, by their shared memory. Main thread only.

#pragma once

#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"

namespace qorv {

template <class Asked, class Shown>
class ListMaker {
   public:
    // On any thread; what has not changed is taken from `before`.
    using Make = std::function<Shown(const Asked&, const Shown& before)>;
    explicit ListMaker(Make make) : make(std::move(make)) {}
    ~ListMaker() { free({asked.peek(), shown.peek()}); }
    ListMaker(const ListMaker&) = delete;
    ListMaker& operator=(const ListMaker&) = delete;

    // The latest wish, perhaps ahead of `shown`: only for what sets it, such as the field of the filter.
    Observed<Asked, Always> asked;
    Observed<Shown> shown;                         // for all else: panels, actions and menus go by what the user sees
    std::function<void()> onShown;

    // `shown`, for views that need only its files and rows: they are not built anew for each tick.
    const Shown& listed() const {
        timesListed.get();
        return shown.peek();
    }

    template <class F>
    void ask(F change) {                           // change(Asked&)
        asked.modify(std::move(change));
        timesAsked++;
        const bool isQuick = asked.peek().size() < many || (!isBehind() && asked.peek().onlyFolds(shown.peek()));
        if (isQuick) return show(make(asked.peek(), shown.peek()));
        latest = making.queue([this]() -> Task<> {
            const int began = timesAsked;
            if (began == timesShown) co_return;
            Shown made = co_await background([now = asked.peek(), before = shown.peek(), make = make] {
                return make(now, before);
            });
            began == timesAsked ? show(std::move(made)) : free({{}, std::move(made)});
        });
    }
    bool isBehind() const { return latest.running(); }
    Task<> settled() const {                       // until `shown` is what was asked for
        while (latest.running()) co_await latest.ended();
    }

    static constexpr qsizetype many = 1000;

   private:
    struct Old {
        Asked asked;
        Shown shown;
    };
    static void free(Old old) {
        if (std::max(old.asked.size(), old.shown.of.size()) >= many) freeOnWorker(std::move(old));
    }

    void show(Shown made) {
        timesShown = timesAsked;
        Old before{asked.peek(), shown.peek()};
        // Its lists are the ones of `made` now, which makes comparing them quick.
        asked.modify([&](Asked& now) { now = made.of; });
        shown.set(std::move(made));
        if (!shown.peek().listsSame(before.shown)) timesListed.set(timesListed.peek() + 1);
        if (onShown) onShown();
        free(std::move(before));
    }

    const Make make;
    int timesAsked = 0, timesShown = 0;            // how many wishes came, and how many of them `shown` has
    Observed<int> timesListed = 0;
    TaskSlot making;
    Job latest;
};

}  // namespace qorv
