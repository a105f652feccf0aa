/*
 * Prepares the `SeenChange` of one large document at a time on a worker, and falls back to making
 * it on the spot. There is a single slot, which a newer large document takes over. It refers to
 * its document weakly, so it doesn't keep a closed one alive.
 */
#include "model/ReadySeenChange.h"

#include "platform/tasks/tasks.h"

namespace qorv {

namespace {

struct Ready {
    std::weak_ptr<DiffDocument> document;
    std::optional<SeenChange> seen;                // none: still being made
};
Ready latest;

}  // namespace

void makeSeenChangeReady(const PickableChange& shown) {
    constexpr int many = 1000;
    int lines = 0;
    for (const Hunk& hunk : shown.document->hunks) lines += hunk.leftCount + hunk.rightCount;
    // Both sides count: 600 removed and 400 added lines reach the limit. Asking again for the same
    // document starts no second worker.
    if (lines < many || latest.document.lock() == shown.document) return;
    latest = {shown.document, {}};
    spawn([document = std::weak_ptr(shown.document), sides = shown.sides()]() -> Task<> {
        SeenChange seen = co_await background([&] { return SeenChange::of(sides, {}); });
        // Another document may have taken the slot while the worker ran, and must not get this
        // result.
        if (latest.document.lock() == document.lock()) latest.seen = std::move(seen);
    });
}

SeenChange seenChange(const PickableChange& shown) {
    const bool isReady = latest.seen && latest.document.lock() == shown.document;
    return isReady ? *latest.seen : SeenChange::of(shown.sides(), {});
}

}  // namespace qorv
