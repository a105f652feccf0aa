/*
 * Puts the places of each layer in an order in which few lines cross. fewCrossings takes a first
 * order, brings the members of clusters together, and then improves it by sweeps and by exchanges
 * of neighbours, keeping the best order it meets. bordered takes that order, adds the two borders
 * of each cluster on each of its ranks, and lets places step around clusters where this saves
 * crossings. Layers and positions are two views of one state: means and counts read positions, so
 * whatever changes a layer has to renew them before the next step.
 */
#include "mermaid/layered/Ordering.h"

#include "platform/tasks/stop.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace qorv::Layered {

namespace {

// Sweeping ends after four sweeps in a row without a gain. The last limit holds both for passes of
// exchanges and for passes beside clusters.
constexpr int mostSweeps = 24, vainSweeps = 4, mostExchanges = 8;
// 100,000 places get 20 sweeps, 1,000 get the full 24, and huge graphs still get two, one in each
// direction.
constexpr int mostWork = 2'000'000;                // sweeps times places
// With more places than this, bordered leaves out besideClusters.
constexpr int mostToMove = 5000;                   // places beside clusters

// Renews the entries of this layer alone; those of other layers stay valid.
void note(const std::vector<int>& layer, std::vector<int>& positions) {
    for (size_t i = 0; i < layer.size(); i++) positions[size_t(layer[i])] = int(i);
}

void findSorted(std::vector<int>& result, const std::vector<int>& neighbors, const std::vector<int>& positions) {
    result.clear();
    for (int neighbor : neighbors) result.push_back(positions[size_t(neighbor)]);
    std::sort(result.begin(), result.end());
}

struct Crossings {                                 // of the lines of two neighbours, as they stand and after an exchange
    // Lines that end at the same place count in neither, as they meet without crossing.
    qint64 now = 0, then = 0;
};

// Nearly all places have one line on each side, a few have thousands.
Crossings crossingsOf(const std::vector<int>& left, const std::vector<int>& right, const std::vector<int>& positions) {
    Crossings count;
    // For few pairs, comparing them all is cheaper than sorting. With ends at {1, 3} on the left
    // and {2} on the right, the pair 3 and 2 crosses now and the pair 1 and 2 would cross after an
    // exchange: 1 and 1.
    if (left.size() * right.size() <= 32) {
        for (int a : left) {
            for (int b : right) {
                count.now += positions[size_t(b)] < positions[size_t(a)];
                count.then += positions[size_t(b)] > positions[size_t(a)];
            }
        }
        return count;
    }
    // Kept between calls to spare allocations, one pair for each thread.
    static thread_local std::vector<int> ofLeft, ofRight;
    findSorted(ofLeft, left, positions);
    findSorted(ofRight, right, positions);
    // Both marks just move forward because the left ends rise too, so the counting is linear after
    // the sorting. For right ends {2, 2, 5} and a left end at 2, smaller is 0 and notGreater 2:
    // nothing crosses now, one line would afterwards.
    size_t smaller = 0, notGreater = 0;
    for (int position : ofLeft) {
        while (smaller < ofRight.size() && ofRight[smaller] < position) smaller++;
        while (notGreater < ofRight.size() && ofRight[notGreater] <= position) notGreater++;
        count.now += qint64(smaller);
        count.then += qint64(ofRight.size() - notGreater);
    }
    return count;
}

double meanPosition(const std::vector<int>& neighbors, const std::vector<int>& positions, int own) {
    // Without neighbours on this side nothing pulls, so the place keeps its position as its value.
    if (neighbors.empty()) return own;
    double sum = 0;
    for (int neighbor : neighbors) sum += positions[size_t(neighbor)];
    return sum / double(neighbors.size());
}

}  // namespace

std::vector<int> positionsIn(const Layers& layers, int count) {
    // One list serves all layers, as a place stands in just one of them. Places not in the layers
    // get 0.
    std::vector<int> positions(size_t(count), 0);
    for (const std::vector<int>& layer : layers) {
        for (size_t i = 0; i < layer.size(); i++) positions[size_t(layer[i])] = int(i);
    }
    return positions;
}

Ordering::Ordering(const Places& places, const std::vector<Cluster>& clusters, const std::vector<RankSpan>& spans)
    : places(places), clusters(clusters), spans(spans), listOf(clusters.size()) {
    // Without places there is still one layer, so the lists by rank are not empty.
    const int lastRank = places.rank.empty() ? 0 : *std::max_element(places.rank.begin(), places.rank.end());
    clustersAt.resize(size_t(lastRank) + 1);
    for (int cluster = 0; cluster < int(clusters.size()); cluster++) {
        const auto [first, last] = spans[size_t(cluster)];
        // Cut at the last rank in use. Clusters enter each rank by rising index.
        for (int rank = first; rank <= std::min(last, lastRank); rank++) clustersAt[size_t(rank)].push_back(cluster);
    }
}

// Follows the links from the upper ranks downwards, so that what hangs together stands together.
Layers Ordering::firstOrder(Start start) const {
    Layers layers(clustersAt.size());
    std::vector<int> all(size_t(places.count()));
    for (int i = 0; i < places.count(); i++) all[size_t(i)] = i;
    if (start == Start::byIndex) {
        for (int place : all) layers[size_t(places.rank[size_t(place)])].push_back(place);
        return layers;
    }
    // Stable, so the search begins in the uppermost rank and with the lowest index there.
    std::stable_sort(all.begin(), all.end(), [&](int a, int b) { return places.rank[size_t(a)] < places.rank[size_t(b)]; });
    std::vector<bool> isPlaced(all.size());
    for (int first : all) {
        // Depth first with a stack of its own, so that long chains do not use up the call stack.
        std::vector<int> open = {first};
        while (!open.empty()) {
            const int place = open.back();
            open.pop_back();
            // A place with several upper neighbours can be on the stack more than once; the first
            // visit decides where it stands.
            if (isPlaced[size_t(place)]) continue;
            isPlaced[size_t(place)] = true;
            layers[size_t(places.rank[size_t(place)])].push_back(place);
            const std::vector<int>& next = places.down[size_t(place)];
            // The stack gives back last what went in first. For lower neighbours {4, 7}, pushing
            // in order follows 7 first, and pushing in reverse follows 4 first.
            if (start == Start::lastNeighbor) {
                open.insert(open.end(), next.begin(), next.end());
            } else {
                open.insert(open.end(), next.rbegin(), next.rend());
            }
        }
    }
    return layers;
}

// The mean position over all ranks of what is in a cluster at any depth. As one number for the
// whole cluster, it can order siblings alike on each rank. A cluster without places gets 0.
std::vector<double> Ordering::clusterPlaces(const Layers& layers) const {
    std::vector<double> sum(clusters.size(), 0), count(clusters.size(), 0);
    for (const std::vector<int>& layer : layers) {
        for (size_t i = 0; i < layer.size(); i++) {
            for (int c = places.group[size_t(layer[i])]; c >= 0; c = clusters[size_t(c)].parent) {
                sum[size_t(c)] += double(i);
                count[size_t(c)]++;
            }
        }
    }
    for (size_t c = 0; c < sum.size(); c++) sum[c] = count[c] > 0 ? sum[c] / count[c] : 0;
    return sum;
}

// By value, with the members of each cluster together. Clusters side by side keep one order on all ranks, or their boxes
// would cross.
std::vector<int> Ordering::sorted(const std::vector<int>& layer, int rank, const std::vector<double>& values,
                                  const std::vector<double>& clusterPlaces, const std::vector<int>* firstBorders) {
    struct Entry {
        double value;
        int place, cluster;                        // one of them
    };
    struct List {
        std::vector<Entry> entries;
        double sum = 0, count = 0;                 // of all places inside
    };
    const std::vector<int>& present = clustersAt[size_t(rank)];
    std::vector<List> lists(present.size() + 1);   // the last one is outside all clusters
    // Valid for this rank until the next call. A parent has to be present wherever its child or a
    // member is, or inside() would find a list left from another rank.
    for (size_t i = 0; i < present.size(); i++) listOf[size_t(present[i])] = i;
    const auto inside = [&](int cluster) -> List& { return cluster < 0 ? lists.back() : lists[listOf[size_t(cluster)]]; };

    for (int place : layer) {
        // A place counts for each cluster around it, so an outer cluster is drawn by what lies
        // deeper in it too.
        for (int c = places.group[size_t(place)]; c >= 0; c = clusters[size_t(c)].parent) {
            inside(c).sum += values[size_t(place)];
            inside(c).count++;
        }
    }
    for (int c : present) {
        const List& own = inside(c);
        // A cluster can span a rank on which it has no place. It still gets an entry, so that its
        // box keeps room there and its borders are written.
        const double value = own.count > 0 ? own.sum / own.count : clusterPlaces[size_t(c)];
        inside(clusters[size_t(c)].parent).entries.push_back({value, -1, c});
    }
    // Clusters went in before places, so at equal values the stable sort puts a cluster first.
    // Among places with equal values the order of the layer decides, which sweep makes use of.
    for (int place : layer) inside(places.group[size_t(place)]).entries.push_back({values[size_t(place)], place, -1});

    for (List& list : lists) {
        std::stable_sort(list.entries.begin(), list.entries.end(),
                         [](const Entry& a, const Entry& b) { return a.value < b.value; });
        std::vector<int> siblings;
        for (const Entry& entry : list.entries) {
            if (entry.cluster >= 0) siblings.push_back(entry.cluster);
        }
        // The values decide which slots go to clusters, the places common to all ranks decide
        // which cluster gets which slot. Say the values give cluster 3, place 8, cluster 1, and
        // the cluster places are 5 for 3 and 2 for 1: the result is cluster 1, place 8, cluster 3.
        // The index breaks ties.
        std::sort(siblings.begin(), siblings.end(), [&](int a, int b) {
            return std::pair(clusterPlaces[size_t(a)], a) < std::pair(clusterPlaces[size_t(b)], b);
        });
        auto next = siblings.begin();
        for (Entry& entry : list.entries) {
            if (entry.cluster >= 0) entry.cluster = *next++;
        }
    }

    std::vector<int> result;
    result.reserve(layer.size());
    const std::function<void(const List&)> write = [&](const List& list) {
        for (const auto& [value, place, cluster] : list.entries) {
            if (cluster < 0) {
                result.push_back(place);
                continue;
            }
            // The borders of a cluster are numbered in pairs, rank by rank. With first border 100
            // and a span from rank 2, rank 4 has 104 at the left and 105 at the right.
            // leaveClusters finds one border from the other by this.
            const int left = firstBorders ? (*firstBorders)[size_t(cluster)] + 2 * (rank - spans[size_t(cluster)].first) : -1;
            if (firstBorders) result.push_back(left);
            write(inside(cluster));
            if (firstBorders) result.push_back(left + 1);
        }
    };
    write(lists.back());
    return result;
}

// The borders need indexes below places.count() and must not be in order.layers yet, or they would
// stand there twice. Positions serve as values, so that sorting holds to the order found before.
Layers Ordering::bordered(const Order& order, const std::vector<int>& firstBorders) {
    const std::vector<int> positions = positionsIn(order.layers, places.count());
    const std::vector<double> values(positions.begin(), positions.end());
    Layers result;
    for (size_t rank = 0; rank < order.layers.size(); rank++) {
        result.push_back(sorted(order.layers[rank], int(rank), values, order.clusterPlaces, &firstBorders));
    }
    return clusters.empty() || places.count() > mostToMove ? result : besideClusters(std::move(result));
}

// So far the boxes of clusters did not count: a line could go through one and back, to a place behind it.
Layers Ordering::besideClusters(Layers best) const {
    Layers layers = best;
    std::vector<int> positions = positionsIn(layers, places.count());
    qint64 fewest = crossings(layers, positions);
    // Goes on until a pass downwards and a pass upwards in a row bring nothing. After a gain in
    // pass 2, passes 3 and 4 are still tried.
    for (int pass = 0, improved = 0; pass < mostExchanges && pass < improved + 2; pass++) {
        const bool downwards = pass % 2 == 0;
        for (size_t i = 0; i < layers.size(); i++) {
            leaveClusters(layers[downwards ? i : layers.size() - 1 - i], positions, downwards);
        }
        const qint64 count = crossings(layers, positions);
        // The next pass continues from these layers even if they are no better, while best keeps
        // the earlier ones.
        if (count >= fewest) continue;
        fewest = count;
        best = layers;
        improved = pass + 1;
    }
    return best;
}

// Moves places to the other side of the cluster next to them. A long line moves step by step, each place to where the one
// before it went.
void Ordering::leaveClusters(std::vector<int>& layer, std::vector<int>& positions, bool downwards) const {
    // Compares the place with what it would jump over, since the order of other pairs stays the
    // same.
    const auto crossesLess = [&](int place, auto from, auto to, bool isLeft) {
        qint64 above = 0, below = 0;
        for (; from != to; ++from) {
            const int left = isLeft ? place : *from, right = isLeft ? *from : place;
            const Crossings up = crossingsOf(places.up[size_t(left)], places.up[size_t(right)], positions);
            const Crossings down = crossingsOf(places.down[size_t(left)], places.down[size_t(right)], positions);
            above += up.now - up.then;
            below += down.now - down.then;
        }
        // With no gain in total, the side the pass comes from decides. Going downwards, one
        // crossing less above and one more below is a move: the line follows its upper part, and
        // the next layer can make up for the loss. Going upwards the same move is refused.
        return above + below > 0 || (above + below == 0 && (downwards ? above : below) > 0);
    };
    const auto isSibling = [&](int border, int place) {
        // The place has to lie directly in the parent of the cluster, so that it stays in its own
        // group on the other side.
        return clusters[size_t(places.group[size_t(border)])].parent == places.group[size_t(place)];
    };
    // A copy, because the layer is turned about during the loop; the current position is looked up
    // anew for each place.
    const std::vector<int> before = layer;
    for (int place : before) {
        if (places.isBorder(place)) continue;
        const auto at = layer.begin() + positions[size_t(place)];
        const bool isAtLeft = at + 1 != layer.end() && places.kind[size_t(*(at + 1))] == Places::leftBorder;
        const bool isAtRight = at != layer.begin() && places.kind[size_t(*(at - 1))] == Places::rightBorder;
        if (isAtLeft && isSibling(*(at + 1), place)) {
            // The right border has the index after the left one, so the range ends just behind the
            // cluster.
            const auto end = layer.begin() + positions[size_t(*(at + 1) + 1)] + 1;
            if (crossesLess(place, at + 1, end, true)) {
                // The cluster moves one step to the left and the place goes behind it. Positions
                // must be renewed at once, as the next place is found by them.
                std::rotate(at, at + 1, end);
                note(layer, positions);
                continue;
            }
        }
        if (isAtRight && isSibling(*(at - 1), place)) {
            // The other way round: from the right border to the left one, the range to pass over
            // begins at the cluster's left edge.
            const auto begin = layer.begin() + positions[size_t(*(at - 1) - 1)];
            if (!crossesLess(place, begin, at, false)) continue;
            std::rotate(begin, at, at + 1);
            note(layer, positions);
        }
    }
}

// Counts with a tree of sums over the lower layer, after Barth, Jünger and Mutzel ("Simple and efficient bilayer cross
// counting").
qint64 Ordering::crossings(const Layers& layers, const std::vector<int>& positions) const {
    qint64 count = 0;
    std::vector<int> ends;
    for (size_t rank = 0; rank + 1 < layers.size(); rank++) {
        // The tree counts from 1, so position p is entry p + 1. This relies on lower neighbours
        // being in the very next layer.
        std::vector<int> tree(layers[rank + 1].size() + 1, 0);
        int ended = 0;
        for (int place : layers[rank]) {
            findSorted(ends, places.down[size_t(place)], positions);
            // Lines of one place are counted before they are entered, as they do not cross each
            // other. If the first place ends at 2 and the second at 0 and 2, the end at 0 finds
            // one line further right and the end at 2 none: one crossing.
            for (int end : ends) {                 // lines that began further left and end further right
                int notRight = 0;
                for (size_t i = size_t(end) + 1; i > 0; i &= i - 1) notRight += tree[i];
                count += ended - notRight;
            }
            for (int end : ends) {
                for (size_t i = size_t(end) + 1; i < tree.size(); i += i & -i) tree[i]++;
                ended++;
            }
        }
    }
    return count;
}

void Ordering::sweep(Layers& layers, std::vector<int>& positions, const std::vector<double>& clusterPlaces, bool downwards,
                     bool swapsEqual) {
    std::vector<double> values(size_t(places.count()), 0);
    const int last = int(layers.size()) - 1;
    // The first layer in the direction of the sweep stays as it is and the others follow it. With
    // four layers the ranks are 1, 2, 3 downwards and 2, 1, 0 upwards.
    for (int i = 1; i <= last; i++) {
        const int rank = downwards ? i : last - i;
        std::vector<int>& layer = layers[size_t(rank)];
        for (int place : layer) {
            const std::vector<int>& neighbors = downwards ? places.up[size_t(place)] : places.down[size_t(place)];
            values[size_t(place)] = meanPosition(neighbors, positions, positions[size_t(place)]);
        }
        // The sort that follows is stable, so turning the layer about exchanges places of equal
        // value and leaves the rest to the values.
        if (swapsEqual) std::reverse(layer.begin(), layer.end());
        layer = sorted(layer, rank, values, clusterPlaces);
        // The next layer takes its means from these positions.
        note(layer, positions);
    }
}

bool Ordering::exchangeNeighbors(std::vector<int>& layer, std::vector<int>& positions, bool swapsEqual) const {
    bool changes = false;
    for (size_t i = 0; i + 1 < layer.size(); i++) {
        const int left = layer[i], right = layer[i + 1];
        // An exchange across groups could tear a cluster apart.
        if (places.group[size_t(left)] != places.group[size_t(right)]) continue;
        const Crossings above = crossingsOf(places.up[size_t(left)], places.up[size_t(right)], positions);
        const Crossings below = crossingsOf(places.down[size_t(left)], places.down[size_t(right)], positions);
        // Just this pair changes its order, so the difference is exact for the whole graph. With 3
        // now and 1 then above, 0 now and 1 then below, the gain is 1.
        const qint64 gain = above.now + below.now - above.then - below.then;
        if (gain < 0 || (gain == 0 && !swapsEqual)) continue;
        std::swap(layer[i], layer[i + 1]);
        std::swap(positions[size_t(left)], positions[size_t(right)]);
        changes = true;
    }
    return changes;
}

void Ordering::exchangeNeighbors(Layers& layers, std::vector<int>& positions, bool swapsEqual) const {
    for (int pass = 0; pass < mostExchanges; pass++) {
        bool changes = false;
        // Equal exchanges are allowed in the first pass alone; otherwise such pairs could change
        // back and forth until the limit.
        for (std::vector<int>& layer : layers) changes |= exchangeNeighbors(layer, positions, swapsEqual && pass == 0);
        if (!changes) return;
    }
}

Order Ordering::fewCrossings(Start start) {
    Layers layers = firstOrder(start);
    std::vector<int> positions = positionsIn(layers, places.count());
    std::vector<double> clusterAt = clusterPlaces(layers);
    const std::vector<double> values(positions.begin(), positions.end());
    for (size_t rank = 0; rank < layers.size(); rank++) {           // brings the members of each cluster together
        layers[rank] = sorted(layers[rank], int(rank), values, clusterAt);
    }
    // Sorting has moved places, so the old positions would give a wrong count.
    positions = positionsIn(layers, places.count());

    Order best = {layers, {}, crossings(layers, positions)};
    const int sweeps = std::clamp(mostWork / std::max(places.count(), 1), 2, mostSweeps);
    for (int i = 0, improved = 0; i < sweeps && best.crossings > 0 && i < improved + vainSweeps; i++) {
        checkStop();
        // From this start, sweeps 2 and 3 of each four turn equal places about, one downwards and
        // one upwards, to get away from an order that no strict gain would leave.
        const bool swapsEqual = start == Start::swapEqual && i % 4 >= 2;
        sweep(layers, positions, clusterAt, i % 2 == 0, swapsEqual);
        exchangeNeighbors(layers, positions, swapsEqual);
        // Renewed between sweeps, not within one: siblings may change their order, but for all
        // ranks together.
        clusterAt = clusterPlaces(layers);
        const qint64 count = crossings(layers, positions);
        if (count >= best.crossings) continue;
        best = {layers, {}, count};
        improved = i + 1;
    }
    // Taken from the best layers, since clusterAt belongs to the last sweep, which may have been a
    // worse one. bordered orders the clusters by it.
    best.clusterPlaces = clusterPlaces(best.layers);
    return best;
}

}  // namespace qorv::Layered
