/*
 * Lays out a commit graph row by row. A lane is busy while it leads to a commit still to come, and
 * `targets` finds that lane by the hash. `next` ends the lane that arrives at its commit, then
 * lets the parents continue in it or in others. Rows build on the ones before, so commits have to
 * come in order, children first, which `childrenFirst` arranges within a page.
 */
#include "git/history/GraphLayout.h"

#include <algorithm>

namespace qorv {

using Span = GraphRow::Segment::Span;

QList<Commit> childrenFirst(const QList<Commit>& page) {
    QHash<QString, qsizetype> places;
    places.reserve(page.size());
    for (qsizetype i = 0; i < page.size(); i++) places.insert(page[i].hash, i);
    std::vector<int> children(size_t(page.size()));
    bool isInOrder = true;
    for (qsizetype i = 0; i < page.size(); i++) {
        for (const QString& parent : page[i].parents) {
            const qsizetype place = places.value(parent, -1);
            if (place < 0) continue;
            children[size_t(place)]++;
            isInOrder = isInOrder && place > i;
        }
    }
    if (isInOrder) return page;

    QList<Commit> sorted;
    sorted.reserve(page.size());
    std::vector<qsizetype> next;
    // A commit waits until its children in the page are put. With a parent P at 0 and its child C
    // at 1, P is passed over first; putting C brings P's count to zero, and P follows at once,
    // since 0 <= 1.
    for (qsizetype i = 0; i < page.size(); i++) {
        if (children[size_t(i)] == 0) next.push_back(i);
        while (!next.empty()) {
            const qsizetype place = next.back();
            next.pop_back();
            children[size_t(place)] = -1;          // put
            for (const QString& parent : page[place].parents) {
                const qsizetype waiting = places.value(parent, -1);
                if (waiting < 0 || --children[size_t(waiting)] > 0) continue;
                if (waiting <= i) next.push_back(waiting);       // its own turn has passed
            }
            sorted.append(page[place]);
        }
    }
    return sorted.size() == page.size() ? sorted : page;         // grafts can make a ring
}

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
    // Freed after the segments above are recorded and before the parents are placed, so that the
    // first parent can go on in the same lane and colour.
    if (arriving) end(column, commit.hash);

    done.insert(commit.hash);
    for (qsizetype i = 0; i < commit.parents.size(); i++) {
        const QString& parent = commit.parents[i];
        // A line to a commit that already had its row would keep its lane busy, with no row left
        // to end it.
        if (done.contains(parent)) continue;
        const auto joined = leadingTo(parent);
        const int lane = joined ? *joined : i == 0 ? column : open();
        if (!joined) lead(lane, parent);
        row.segments.append({Span::outOfNode, column, lane, i == 0 ? row.color : lanes[size_t(lane)].color});
    }
    while (!lanes.empty() && !lanes.back().isBusy) lanes.pop_back();
    // A root commit that no lane leads to still needs room for its node: in an empty layout this
    // is max(0, 0, 1) = 1.
    row.width = std::max({widthAbove, count(), column + 1});
    return row;
}

}  // namespace qorv
