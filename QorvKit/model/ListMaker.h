// How a list of files follows what the user and Git say. What it shows is made in one way: of few files at once, of many on a
// worker, since thousands of rows take longer than a frame. The latest wins: what was overtaken is never shown.
//
//     list.ask([&](auto& asked) { asked.filter = text; });              // `list.shown` follows
//
// `Asked` tells by `size()` how many files it is about, and by `onlyFolds` whether other rows are closed and nothing else is new:
// that is quick however long the list is, and the next key has to find the new rows. `Shown` holds what it was made `of`, and
// tells by `listsSame` whether its files and rows are the very same ones. Main thread only.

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

    Observed<Asked, Always> asked;                 // what was said last: for those who say it, as the field of the filter
    Observed<Shown> shown;                         // what panels draw, and what actions and menus go by
    std::function<void()> onShown;

    // `shown`, for whoever reads only its files and rows: hears of no tick.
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
        asked.modify([&](Asked& now) { now = made.of; });                // the same lists, which are quickly compared
        shown.set(std::move(made));
        if (!shown.peek().listsSame(before.shown)) timesListed.set(timesListed.peek() + 1);
        if (onShown) onShown();
        free(std::move(before));
    }

    const Make make;
    int timesAsked = 0, timesShown = 0;            // the first as it was when `shown` was asked for
    Observed<int> timesListed = 0;
    TaskSlot making;
    Job latest;
};

}  // namespace qorv
