/*
 * Gives each commit its row of the graph: a lane for its node and the line segments around it.
 * `next` looks up the lane that waits for the commit, draws what comes in from above, then leads
 * lanes on to the parents. `lanes` and `targets` carry the state from one call to the next, so a
 * commit has to come before its parents.
 */
#include "git/GraphLayout.h"

#include <algorithm>

namespace qorv {

using Span = GraphRow::Segment::Span;

std::optional<int> GraphLayout::leadingTo(const QString& hash) const {
    const auto found = targets.find(hash);
    return found == targets.end() ? std::nullopt : std::optional(*found);
}

// The leftmost free lane, for a new line with a colour of its own. It stays free until it leads somewhere.
int GraphLayout::open() {
    int lane = 0;
    while (lane < count() && lanes[size_t(lane)].isBusy) lane++;
    if (lane == count()) lanes.emplace_back();
    lanes[size_t(lane)].color = nextColor++;
    return lane;
}

void GraphLayout::lead(int lane, const QString& hash) {
    lanes[size_t(lane)].isBusy = true;
    targets.insert(hash, lane);
}

void GraphLayout::end(int lane, const QString& hash) {
    lanes[size_t(lane)].isBusy = false;
    targets.remove(hash);
}

GraphRow GraphLayout::next(const Commit& commit) {
    const int widthAbove = count();
    const auto arriving = leadingTo(commit.hash);
    const int column = arriving ? *arriving : open();
    GraphRow row{.commit = commit, .column = column, .color = lanes[size_t(column)].color};

    for (int lane = 0; lane < count(); lane++) {
        const auto& [isBusy, color] = lanes[size_t(lane)];
        if (isBusy) row.segments.append({lane == column ? Span::intoNode : Span::through, lane, lane, color});
    }
    // Freed before the parents are placed, so that the first parent can go on in the same lane.
    if (arriving) end(column, commit.hash);

    for (qsizetype i = 0; i < commit.parents.size(); i++) {
        const QString& parent = commit.parents[i];
        const auto joined = leadingTo(parent);
        const int lane = joined ? *joined : i == 0 ? column : open();
        if (!joined) lead(lane, parent);
        // The first parent's line keeps the commit's colour even where it joins another lane;
        // further lines take the colour of the lane they reach.
        row.segments.append({Span::outOfNode, column, lane, i == 0 ? row.color : lanes[size_t(lane)].color});
    }
    while (!lanes.empty() && !lanes.back().isBusy) lanes.pop_back();
    row.width = std::max({widthAbove, count(), column + 1});
    return row;
}

}  // namespace qorv
