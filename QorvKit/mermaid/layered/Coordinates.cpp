/*
 * Finds the x of each place in a layered drawing. `coordinates` first marks the lines that may not
 * align their ends, then builds four placements, each from another corner, shifts them onto the
 * narrowest and takes a middle value for each place. `straightened` is a separate pass over
 * finished positions: it moves the bends of long lines towards a straight course while the order
 * and distances in each layer hold them back. Positions are centers, and `separation` is the
 * distance from a place's center to that of its right neighbour.
 */
#include "mermaid/layered/Coordinates.h"

#include "platform/tasks/stop.h"

#include <algorithm>
#include <array>
#include <limits>

namespace qorv::Layered {

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double least = 0.5;                      // shorter moves are not worth it

// For each place and each of its upper neighbours whether the line between them must not decide where they stand: it crosses
// a long line or the side of a cluster, and those are to be straight.
using Marks = std::vector<std::vector<bool>>;

// `marks[place][k]` belongs to `places.up[place][k]`, so the two lists must keep the same order.
// `take` moves the result out and can be called once.
class Conflicts {
   public:
    Conflicts(const Places& places, const Layers& layers, const std::vector<int>& position)
        : places(places), position(position), marks(size_t(places.count())) {
        for (size_t place = 0; place < marks.size(); place++) marks[place].resize(places.up[place].size());
        for (size_t rank = 0; rank + 1 < layers.size(); rank++) {
            markAtLongLines(layers[rank], layers[rank + 1]);
            markAtBorders(layers[rank], layers[rank + 1]);
        }
    }

    Marks take() { return std::move(marks); }

   private:
    // Borders of clusters count as bends here, as does anything else that is not an item.
    bool isBend(int place) const { return places.kind[size_t(place)] != Places::item; }

    // Sweeps both layers from the left. Each piece from bend to bend is a fence, and the places
    // between two fences may only reach up to neighbours between the same two. If a bend's upper
    // end is at position 2, a place to its left with a neighbour at 3 crosses it, and that line is
    // marked.
    void markAtLongLines(const std::vector<int>& upper, const std::vector<int>& lower) {
        int leftEnd = 0;
        size_t next = 0;
        for (size_t i = 0; i < lower.size(); i++) {
            // -1 means that no fence ends here. The last place closes the final stretch, with the
            // end of the upper layer as its limit unless it has a fence of its own.
            int rightEnd = i + 1 == lower.size() ? int(upper.size()) : -1;
            if (isBend(lower[i])) {
                const std::vector<int>& up = places.up[size_t(lower[i])];
                const auto bend = std::find_if(up.begin(), up.end(), [&](int place) { return isBend(place); });
                if (bend != up.end()) rightEnd = position[size_t(*bend)];
            }
            if (rightEnd < 0) continue;
            for (; next <= i; next++) {
                const int place = lower[next];
                const std::vector<int>& up = places.up[size_t(place)];
                for (size_t k = 0; k < up.size(); k++) {
                    const int at = position[size_t(up[k])];
                    // A piece of a long line is never marked here, even where it crosses another.
                    const bool isInner = isBend(up[k]) && isBend(place);
                    if ((at < leftEnd || at > rightEnd) && !isInner) marks[size_t(place)][k] = true;
                }
            }
            leftEnd = rightEnd;
        }
    }

    // The sides of clusters never cross each other. So a line crosses one of them where it has more of them to its left at one
    // end than at the other.
    void markAtBorders(const std::vector<int>& upper, const std::vector<int>& lower) {
        std::vector<int> leftOf(upper.size());
        int sides = 0;
        for (size_t i = 0; i < upper.size(); i++) {
            leftOf[i] = sides;
            // Counted after the entry is set, so a side is not to its own left. Sides that end in
            // this layer are left out, as the lower layer has no partner for them.
            sides += places.isBorder(upper[i]) && !places.down[size_t(upper[i])].empty();
        }
        sides = 0;
        for (int place : lower) {
            const std::vector<int>& up = places.up[size_t(place)];
            for (size_t k = 0; k < up.size(); k++) {
                // With the upper layer {side, A} and the lower {B, side}, A has one side to its
                // left and B none, so the line from A to B is marked.
                if (leftOf[size_t(position[size_t(up[k])])] != sides) marks[size_t(place)][k] = true;
            }
            sides += places.isBorder(place) && !up.empty();
        }
    }

    const Places& places;
    const std::vector<int>& position;
    Marks marks;
};

// One of four placements: each layer taken from the left or from the right, aligned with the layer above or below.
class Candidate {
   public:
    Candidate(const Places& places, const Layers& layers, const std::vector<int>& position, const Marks& marks,
              const std::vector<double>& separation, bool fromBelow, bool fromRight)
        : places(places), layers(layers), position(position), marks(marks), separation(separation), fromBelow(fromBelow),
          fromRight(fromRight), root(position.size()), next(position.size()) {}

    // Compaction works on whole blocks and sets x for the first place of each; the others copy it.
    // From the right it works on a mirrored axis, so the signs are turned back last.
    std::vector<double> place() {
        align();
        std::vector<double> x = compacted();
        for (size_t i = 0; i < x.size(); i++) {
            if (size_t(root[i]) != i) x[i] = x[size_t(root[i])];
        }
        if (fromRight) {
            for (double& value : x) value = -value;
        }
        return x;
    }

   private:
    struct Neighbor {
        int place, position;
        bool isMarked;
    };

    // A neighbour's position as this candidate counts, that is perhaps from the right.
    int counted(int place) const { return fromRight ? -position[size_t(place)] : position[size_t(place)]; }

    void findNeighbors(int place) {
        neighbors.clear();
        const std::vector<int>& all = fromBelow ? places.down[size_t(place)] : places.up[size_t(place)];
        for (size_t k = 0; k < all.size(); k++) {
            // Marks are stored with the lower end of a line, so from below they have to be looked
            // up there.
            neighbors.push_back({all[k], counted(all[k]), fromBelow ? isMarkedBelow(place, all[k]) : marks[size_t(place)][k]});
        }
        std::stable_sort(neighbors.begin(), neighbors.end(),
                         [](const Neighbor& a, const Neighbor& b) { return a.position < b.position; });
    }

    bool isMarkedBelow(int upper, int lower) const {
        const std::vector<int>& up = places.up[size_t(lower)];
        // Relies on `up` and `down` mirroring each other: `upper` must be in the list.
        return marks[size_t(lower)][size_t(std::find(up.begin(), up.end(), upper) - up.begin())];
    }

    // Joins places into blocks that stand exactly above each other: each one with the middle one of its neighbours.
    void align() {
        // At first each place is a block of its own, which is its own root and its own successor.
        for (size_t i = 0; i < root.size(); i++) root[i] = next[i] = int(i);
        for (size_t i = 0; i < layers.size(); i++) {
            const std::vector<int>& layer = layers[fromBelow ? layers.size() - 1 - i : i];
            // Positions counted from the right are zero or negative, so the start must lie below
            // all of them.
            int last = std::numeric_limits<int>::min();
            for (size_t k = 0; k < layer.size(); k++) {
                const int place = layer[fromRight ? layer.size() - 1 - k : k];
                findNeighbors(place);
                if (neighbors.empty()) continue;
                const size_t count = neighbors.size();
                // An even count has two middles: 4 neighbours try 1 and then 2, while 3 try just
                // 1. The second is tried only in case the first was refused.
                for (size_t middle = (count - 1) / 2; middle <= count / 2; middle++) {
                    const Neighbor& neighbor = neighbors[middle];
                    // `last` must grow along the layer. This keeps blocks from crossing and lets a
                    // neighbour be joined to just one place of this layer.
                    if (next[size_t(place)] != place || neighbor.isMarked || neighbor.position <= last) continue;
                    // The place goes to the end of the neighbour's block and closes the ring back
                    // to its root. The neighbour's layer was handled earlier, so its root is
                    // already final.
                    next[size_t(neighbor.place)] = place;
                    root[size_t(place)] = root[size_t(neighbor.place)];
                    next[size_t(place)] = root[size_t(place)];
                    last = neighbor.position;
                }
            }
        }
    }

    struct Constraint {                            // between blocks
        int left, right;
        double distance;
    };

    // Each block as far left as it can stand, then as near to its right neighbours as they allow.
    std::vector<double> compacted() const {
        const size_t count = root.size();
        std::vector<Constraint> constraints;
        std::vector<int> waiting(count, 0);
        // Groups the constraints by their left block without a list for each: `of` holds their
        // numbers, and those of block b stand from `first[b]` up to `first[b + 1]`.
        std::vector<size_t> first(count + 1, 0);
        for (const std::vector<int>& layer : layers) {
            for (size_t i = 0; i + 1 < layer.size(); i++) {
                const int a = root[size_t(layer[i])], b = root[size_t(layer[i + 1])];
                constraints.push_back({fromRight ? b : a, fromRight ? a : b, separation[size_t(layer[i])]});
            }
        }
        for (const Constraint& c : constraints) {
            waiting[size_t(c.right)]++;
            first[size_t(c.left) + 1]++;
        }
        for (size_t i = 0; i < count; i++) first[i + 1] += first[i];
        std::vector<size_t> of(constraints.size()), used = first;
        for (size_t i = 0; i < constraints.size(); i++) of[used[size_t(constraints[i].left)]++] = i;

        std::vector<int> order;
        for (size_t i = 0; i < count; i++) {
            // Only roots stand for blocks. Those with nothing to their left start at 0.
            if (size_t(root[i]) == i && waiting[i] == 0) order.push_back(int(i));
        }
        std::vector<double> x(count, 0);
        for (size_t i = 0; i < order.size(); i++) {
            const size_t block = size_t(order[i]);
            for (size_t k = first[block]; k < first[block + 1]; k++) {
                const Constraint& c = constraints[of[k]];
                // The most demanding left neighbour wins: blocks at 0 and 50 with distances 80 and
                // 40 put this one at 90. It joins the order only when its last constraint is
                // counted, so its x is final by then.
                x[size_t(c.right)] = std::max(x[size_t(c.right)], x[block] + c.distance);
                if (--waiting[size_t(c.right)] == 0) order.push_back(c.right);
            }
        }
        const Places::Kind movable = fromRight ? Places::rightBorder : Places::leftBorder;  // the other one stays at its members
        for (auto block = order.rbegin(); block != order.rend(); ++block) {
            if (places.isBorder(*block) && places.kind[size_t(*block)] != movable) continue;
            double most = infinity;
            for (size_t k = first[size_t(*block)]; k < first[size_t(*block) + 1]; k++) {
                const Constraint& c = constraints[of[k]];
                // Right neighbours were settled earlier in this pass. With one at 100 and a
                // distance of 40, a block at 0 may move up to 60.
                most = std::min(most, x[size_t(c.right)] - c.distance);
            }
            // A block with nothing to its right stays where it is, and none moves back to the
            // left.
            if (most < infinity) x[size_t(*block)] = std::max(x[size_t(*block)], most);
        }
        return x;
    }

    const Places& places;
    const Layers& layers;
    const std::vector<int>& position;
    const Marks& marks;
    const std::vector<double>& separation;
    const bool fromBelow, fromRight;
    std::vector<int> root, next;                   // a block's first place; the next one in it, at its end the first again
    std::vector<Neighbor> neighbors;
};

// Allows 0.01 for rounding, so that sums of doubles do not fail a placement that is just tight
// enough.
bool keepsSeparation(const std::vector<double>& x, const Layers& layers, const std::vector<double>& separation) {
    for (const std::vector<int>& layer : layers) {
        for (size_t i = 0; i + 1 < layer.size(); i++) {
            if (x[size_t(layer[i + 1])] - x[size_t(layer[i])] < separation[size_t(layer[i])] - 0.01) return false;
        }
    }
    return true;
}

// Measured at the outer edges, not the centers, so wide places at the sides count in full.
double widthOf(const std::vector<double>& x, const Places& places) {
    double left = infinity, right = -infinity;
    for (size_t i = 0; i < x.size(); i++) {
        left = std::min(left, x[i] - places.w[i] / 2);
        right = std::max(right, x[i] + places.w[i] / 2);
    }
    return right - left;
}

}  // namespace

std::vector<double> coordinates(const Places& places, const Layers& layers, const std::vector<double>& separation) {
    if (places.count() == 0) return {};
    const std::vector<int> position = positionsIn(layers, places.count());
    const Marks marks = Conflicts(places, layers, position).take();

    std::array<std::vector<double>, 4> all;
    size_t narrowest = 0;
    for (size_t i = 0; i < all.size(); i++) {
        checkStop();
        // The order is above and left, above and right, below and left, below and right. Odd
        // numbers are thus the ones taken from the right, which the shift below relies on.
        all[i] = Candidate(places, layers, position, marks, separation, i >= 2, i % 2 == 1).place();
        if (widthOf(all[i], places) < widthOf(all[narrowest], places)) narrowest = i;
    }
    const auto [low, high] = std::minmax_element(all[narrowest].begin(), all[narrowest].end());
    // Copied as values because the loop below shifts the very list that the iterators point into.
    const double left = *low, right = *high;
    for (size_t i = 0; i < all.size(); i++) {
        const auto [ownLow, ownHigh] = std::minmax_element(all[i].begin(), all[i].end());
        // Each candidate is lined up at the side it was packed from. If the narrowest runs from 0
        // to 100, one from the right at -150 to -20 moves by 120 to -30 to 100.
        const double shift = i % 2 == 1 ? right - *ownHigh : left - *ownLow;
        for (double& x : all[i]) x += shift;
    }

    std::vector<double> middle(all[0].size()), mean(all[0].size());
    for (size_t i = 0; i < middle.size(); i++) {
        std::array<double, 4> values = {all[0][i], all[1][i], all[2][i], all[3][i]};
        std::sort(values.begin(), values.end());
        // Leaving out the two extremes keeps one odd placement from pulling a place away: 10, 12,
        // 20 and 90 give 16, while their mean is 33.
        middle[i] = (values[1] + values[2]) / 2;
        mean[i] = (values[0] + values[1] + values[2] + values[3]) / 4;
    }
    // If four placements each keep a distance, so does their mean, which makes it the fallback.
    return keepsSeparation(middle, layers, separation) ? middle : mean;
}

// Each path lists the places of one line from end to end. The two ends stay fixed and only the
// places between them move, so a path of two places changes nothing.
std::vector<double> straightened(std::vector<double> x, const std::vector<std::vector<int>>& paths, const Places& places,
                                 const Layers& layers, const std::vector<double>& separation) {
    const std::vector<int> position = positionsIn(layers, places.count());
    // As near to `wanted` as the neighbours allow.
    const auto move = [&](int place, double wanted) {
        double& own = x[size_t(place)];
        if (std::abs(wanted - own) < least) return false;
        const std::vector<int>& layer = layers[size_t(places.rank[size_t(place)])];
        const size_t at = size_t(position[size_t(place)]);
        // The distance to the left is stored with the left neighbour, the one to the right with
        // the place itself. At the edge of a layer there is no limit.
        const double left = at == 0 ? -infinity : x[size_t(layer[at - 1])] + separation[size_t(layer[at - 1])];
        const double right = at + 1 == layer.size() ? infinity : x[size_t(layer[at + 1])] - separation[size_t(place)];
        // The limits are widened to include the present position. A place at 10 whose left limit
        // is 12 may stay or go right, but is not pushed, and the lower limit cannot exceed the
        // upper one, as `clamp` requires.
        const double free = std::clamp(wanted, std::min(own, left), std::max(own, right));
        if (std::abs(free - own) < least) return false;
        own = free;
        return true;
    };
    // Moves all bends until nothing changes.
    const auto repeat = [&](int most, const auto& wanted) {
        // Moves take effect at once, so later bends in a round see the new positions. The number
        // of rounds is capped because bends can go on nudging each other for long.
        for (bool changes = true; changes && most > 0; most--) {
            checkStop();
            changes = false;
            for (const std::vector<int>& path : paths) {
                for (size_t i = 1; i + 1 < path.size(); i++) changes |= move(path[i], wanted(path, i));
            }
        }
    };
    // First, bends that swing out beyond both ends are brought back between them: with ends at 20
    // and 50, a bend at 90 aims for 50.
    repeat(8, [&](const std::vector<int>& path, size_t i) {
        const auto [low, high] = std::minmax(x[size_t(path.front())], x[size_t(path.back())]);
        return std::clamp(x[size_t(path[i])], low, high);
    });
    // Then each bend aims for the middle of the places before and after it, which evens out the
    // line step by step: between 0 and 30 it goes to 15.
    repeat(16, [&](const std::vector<int>& path, size_t i) { return (x[size_t(path[i - 1])] + x[size_t(path[i + 1])]) / 2; });
    return x;
}

}  // namespace qorv::Layered
