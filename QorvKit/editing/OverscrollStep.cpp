/*
 * Turns pushes past the end of a file into a bar that fills and at last a trigger. Wheel turns
 * come in through `step`, touch events through `pull`, and `tick` lets time pass between them. All
 * three work on one `held` push, whose time `advance` counts; when it breaks off, `endHold` makes
 * a `retreat` of it that shrinks until it is gone or `hold` takes it up again. `held` and
 * `retreat` are never both set.
 */
#include "editing/OverscrollStep.h"

#include <algorithm>
#include <cmath>

namespace qorv {

namespace {

constexpr double fillTime = 0.6, slideTime = 0.12;             // until the neighbour opens; until the bar has come in
constexpr double wheelCarry = 0.15;                            // one turn of a wheel counts for so long
constexpr double wheelPause = 0.25;                            // a longer pause begins another gesture
constexpr double retreatPause = 0.1;
constexpr double pullDistance = 6, wheelTolerance = 0.5;

}  // namespace

// After a turn of the wheel at most 0.15 s count, however late the next one comes; a touch counts
// up to now.
double OverscrollStep::Hold::limit(double now) const { return isWheel ? std::min(lastTurn + wheelCarry, now) : now; }

void OverscrollStep::Hold::countTo(double now) {
    // Only time after `countedTo` is added, so ticks and events may both call this without
    // counting anything twice.
    elapsed += std::max(0.0, limit(now) - countedTo);
    countedTo = std::max(countedTo, limit(now));
}

// Stands still for 0.1 s, then shrinks as fast as time passes: 0.3 s held until 10.0 leave 0.2 at
// 10.2. The result may fall below 0, which callers must expect.
double OverscrollStep::Retreat::left(double now) const { return elapsed - std::max(0.0, now - since - retreatPause); }

std::optional<OverscrollStep::Edge> OverscrollStep::overscrolledEdge(Place place) {
    if (place.offset <= -pullDistance) return Edge::top;
    if (place.offset - place.most >= pullDistance) return Edge::bottom;
    return {};
}

OverscrollStep::Outcome OverscrollStep::step(const std::function<void()>& scroll, const Neighbour& neighbour,
                                             double dx, double dy, double now, Place place) {
    consumed = false;
    // A push by touch cannot go on with the wheel, since the two count time differently.
    if (held && !held->isWheel) endHold(now);
    if (lastWheelTime && now - *lastWheelTime >= wheelPause) {
        wheelConsumed = false;
        endHold(now);
    }
    // Set for swallowed turns too, so after a trigger the wheel must rest for 0.25 s before it
    // does anything again.
    lastWheelTime = now;
    if (wheelConsumed) return {.forward = false};
    scroll();

    // `place` is where the content was before `scroll`, so the turn that only just reaches the end
    // does not yet begin a push.
    const bool isUpright = std::abs(dy) >= std::abs(dx);
    std::optional<Edge> edge;
    if (dy < 0 && isUpright && place.offset >= place.most - wheelTolerance) edge = Edge::bottom;
    if (dy > 0 && isUpright && place.offset <= wheelTolerance) edge = Edge::top;
    if (!edge) {
        endHold(now);
        return {.hint = retreatHint(now)};
    }
    if (held && held->edge == *edge) {
        held->countTo(now);
        // The gap beyond the carried time is dropped: turns at 0 and 0.2 count 0.15, and counting
        // goes on from 0.2.
        held->lastTurn = held->countedTo = now;
    } else {
        hold(*edge, true, neighbour, now);
    }
    return advance(now);
}

OverscrollStep::Outcome OverscrollStep::pull(const std::function<Place()>& scroll, const Neighbour& neighbour, Gesture gesture,
                                             double now) {
    lastWheelTime.reset();
    wheelConsumed = false;
    if (held && held->isWheel) endHold(now);
    if (gesture.phase == Gesture::began) {
        consumed = false;
        endHold(now);
    }
    // The end of the gesture still reaches `scroll`, so that content pulled past its end can come
    // back.
    if (consumed && gesture.phase != Gesture::ended) return {.forward = false};
    const Place place = scroll();
    if (consumed) return {};
    if (gesture.momentum || gesture.phase == Gesture::ended) {
        endHold(now);
        return {.hint = retreatHint(now)};
    }
    // A push begins 6 points past the end but goes on for as long as the content is past it at
    // all.
    if (held && (held->edge == Edge::top ? place.offset < 0 : place.offset > place.most)) return advance(now);
    endHold(now);
    const auto edge = overscrolledEdge(place);
    if (!edge) return {.hint = retreatHint(now)};
    hold(*edge, false, neighbour, now);
    return advance(now);
}

OverscrollStep::Outcome OverscrollStep::tick(double now, Place place) {
    if (held) {
        // A wheel that rests keeps its bar up to 0.25 s, though its time stops counting after 0.15
        // s.
        const bool goesOn = held->isWheel                ? now - held->lastTurn < wheelPause
                            : held->edge == Edge::top    ? place.offset < 0
                                                         : place.offset > place.most;
        if (goesOn) return advance(now);
        endHold(now);
    }
    return {.hint = retreatHint(now)};
}

void OverscrollStep::forget() {
    // `consumed` and `wheelConsumed` are left as they are; clearing them would let the same
    // gesture open one file after another.
    held.reset();
    retreat.reset();
}

// Goes on where a hint at the same edge is just shrinking.
void OverscrollStep::hold(Edge edge, bool isWheel, const Neighbour& neighbour, double now) {
    // Must come before `retreat` is read, since it may replace it.
    endHold(now);
    Hold next{edge, {}, isWheel, 0, now, now};
    if (retreat && retreat->edge == edge) {
        next.neighbour = retreat->neighbour;
        next.elapsed = std::max(0.0, retreat->left(now));
    } else {
        next.neighbour = neighbour(edge);
    }
    held = std::move(next);
    retreat.reset();
}

void OverscrollStep::endHold(double now) {
    if (!held) return;
    const Hold ended = *std::exchange(held, {});
    // Takes in the time since the last count. For a wheel this ends 0.15 s after the last turn,
    // which may lie in the past; with the pause of 0.1 s the bar begins to shrink 0.25 s after
    // that turn.
    const double counted = std::max(ended.countedTo, ended.limit(now)), total = ended.elapsed + counted - ended.countedTo;
    // Without a neighbour no bar was shown, so none has to shrink. A total above 0 also keeps
    // `retreatHint` from dividing by 0.
    if (ended.neighbour && total > 0) retreat = Retreat{ended.edge, *ended.neighbour, total, std::min(counted, now)};
}

OverscrollStep::Outcome OverscrollStep::advance(double now) {
    if (!held) return {};
    held->countTo(now);
    if (!held->neighbour) return {};
    if (held->elapsed < fillTime) {
        // After 0.06 s the bar is half in and a tenth full; after 0.3 s it is all in and half
        // full.
        const double shown = std::min(held->elapsed / slideTime, 1.0);
        return {.hint = Hint{held->edge, shown, held->elapsed / fillTime, 1, *held->neighbour}};
    }
    (held->isWheel ? wheelConsumed : consumed) = true;
    return {.trigger = std::exchange(held, {})->edge};
}

std::optional<OverscrollStep::Hint> OverscrollStep::retreatHint(double now) {
    if (!retreat) return {};
    const double left = retreat->left(now);
    if (left <= 0) {
        retreat.reset();
        return {};
    }
    const double shown = std::min(left / slideTime, 1.0), progress = std::min(left / fillTime, 1.0);
    return Hint{retreat->edge, shown, progress, left / retreat->elapsed, retreat->neighbour};
}

}  // namespace qorv
