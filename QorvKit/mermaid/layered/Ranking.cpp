// The network simplex method after Gansner, Koutsofios, North and Vo ("A technique for drawing directed graphs"): a spanning
// tree of edges without slack is improved until no exchange of two edges makes the ranks cheaper.

#include "mermaid/layered/Ranking.h"

#include "platform/tasks/stop.h"

#include <algorithm>
#include <map>
#include <numeric>

namespace qorv::Layered {

namespace {

constexpr qint64 mostWork = 10'000'000;            // exchanges times size; the ranks of that moment are valid too

// Holds ranks in which no edge is shorter than its length, and a spanning tree whose edges are
// exactly that long. It needs a connected graph without cycles, with at most one edge between two
// nodes; `cheapestRanks` sees to the connection and `merged` to the duplicates. Node 0 is the root
// of the tree.
class Simplex {
   public:
    Simplex(int count, std::vector<RankEdge> all)
        : count(count), edges(std::move(all)), touching(size_t(count)), rank(size_t(count)), isInTree(edges.size()),
          parent(size_t(count)), parentEdge(size_t(count)), low(size_t(count)), last(size_t(count)), cut(size_t(count)),
          branches(size_t(count)) {
        for (int e = 0; e < int(edges.size()); e++) {
            touching[size_t(edges[size_t(e)].from)].push_back(e);
            touching[size_t(edges[size_t(e)].to)].push_back(e);
        }
    }

    // The order matters: the tree grows on valid ranks, the numbers need the tree, and the cut
    // values need the numbers. Each round then swaps one tree edge for another and derives the
    // rest anew.
    std::vector<int> run() {
        rankByLongestPath();
        growTree();
        numberTree();
        findCutValues();
        const qint64 size = count + qint64(edges.size());
        // Small graphs are bound by their node count, large ones by the total work: 3000 nodes and
        // 7000 edges give min(150100, 1000) = 1000 exchanges.
        for (qint64 left = std::min<qint64>(50 * count + 100, mostWork / size); left > 0; left--) {
            if (left % 64 == 0) checkStop();
            const int node = leavingNode();
            const int entering = node < 0 ? -1 : enteringEdge(node);
            if (entering < 0) break;
            // This has to come before `numberTree`, which overwrites `parentEdge`.
            isInTree[size_t(parentEdge[size_t(node)])] = false;
            isInTree[size_t(entering)] = true;
            numberTree();
            findCutValues();
            rankByTree();
        }
        return rank;
    }

   private:
    int slack(const RankEdge& e) const { return rank[size_t(e.to)] - rank[size_t(e.from)] - e.length; }
    static int otherEnd(const RankEdge& e, int node) { return e.from == node ? e.to : e.from; }

    // Visits a node once its last incoming edge is done, so its rank is final before others build
    // on it. Nodes without incoming edges stay at 0.
    void rankByLongestPath() {
        std::vector<int> waiting(size_t(count), 0), queue;
        for (const RankEdge& e : edges) waiting[size_t(e.to)]++;
        for (int node = 0; node < count; node++) {
            if (waiting[size_t(node)] == 0) queue.push_back(node);
        }
        for (size_t i = 0; i < queue.size(); i++) {
            for (int e : touching[size_t(queue[i])]) {
                const auto& [from, to, length, weight] = edges[size_t(e)];
                if (from != queue[i]) continue;
                // With a→b, b→c and a→c, each of length 2, c first gets 2 from a and then 4 by way
                // of b.
                rank[size_t(to)] = std::max(rank[size_t(to)], rank[size_t(from)] + length);
                if (--waiting[size_t(to)] == 0) queue.push_back(to);
            }
        }
    }

    // Joins all that hangs together without slack, then moves the tree to its nearest neighbour, until it holds everything.
    void growTree() {
        std::vector<bool> isInside(size_t(count), false);
        std::vector<int> inside = {0}, open = {0};
        isInside[0] = true;
        while (true) {
            while (!open.empty()) {
                const int node = open.back();
                open.pop_back();
                for (int e : touching[size_t(node)]) {
                    const int other = otherEnd(edges[size_t(e)], node);
                    // Skipping nodes that are already inside also keeps the tree free of cycles.
                    if (isInside[size_t(other)] || slack(edges[size_t(e)]) != 0) continue;
                    isInside[size_t(other)] = isInTree[size_t(e)] = true;
                    inside.push_back(other);
                    open.push_back(other);
                }
            }
            if (int(inside.size()) == count) return;
            const RankEdge* nearest = nullptr;
            for (const RankEdge& e : edges) {
                // An edge with both ends on the same side cannot extend the tree.
                if (isInside[size_t(e.from)] == isInside[size_t(e.to)]) continue;
                if (!nearest || slack(e) < slack(*nearest)) nearest = &e;
            }
            if (!nearest) return;
            // The sign depends on which end moves. With `from` inside at rank 0, `to` at 4 and
            // length 2, the slack is 2 and the inside moves down to 2; with `to` inside it moves
            // up instead. As no other edge across has less slack, none becomes too short.
            const int shift = isInside[size_t(nearest->from)] ? slack(*nearest) : -slack(*nearest);
            for (int node : inside) rank[size_t(node)] += shift;
            // The shift changed the slack of the edges that lead out, so the nodes found earlier
            // must be looked at again.
            open = inside;
        }
    }

    // Post-order numbers: the nodes below a node are those with numbers from its `low` to its `last`.
    void numberTree() {
        for (std::vector<int>& some : branches) some.clear();
        for (int e = 0; e < int(edges.size()); e++) {
            if (!isInTree[size_t(e)]) continue;
            branches[size_t(edges[size_t(e)].from)].push_back(e);
            branches[size_t(edges[size_t(e)].to)].push_back(e);
        }
        struct Visit {
            int node;
            size_t next;
            int low;
        };
        // An explicit stack in place of recursion, so a long chain cannot exhaust the call stack.
        // On the chain 0-1-2 node 2 gets low 1 and last 1, node 1 gets 1 and 2, the root 1 and 3.
        std::vector<Visit> path = {{0, 0, 1}};
        parent.assign(size_t(count), -1);
        parentEdge.assign(size_t(count), -1);
        order.clear();
        int number = 1;
        while (!path.empty()) {
            // References into the top of the stack: the `push_back` below invalidates them, so it
            // must remain the last step of the round.
            auto& [node, next, lowest] = path.back();
            if (next == branches[size_t(node)].size()) {
                low[size_t(node)] = lowest;
                last[size_t(node)] = number++;
                order.push_back(node);
                path.pop_back();
                continue;
            }
            const int e = branches[size_t(node)][next++];
            if (e == parentEdge[size_t(node)]) continue;
            const int child = otherEnd(edges[size_t(e)], node);
            parent[size_t(child)] = node;
            parentEdge[size_t(child)] = e;
            path.push_back({child, 0, number});
        }
    }

    // What it costs to lengthen a tree edge by one rank, found from the leaves to the root.
    void findCutValues() {
        // A cut value is the weight of the edges that cross between the two halves of the tree in
        // the direction of the tree edge, minus that of those crossing the other way. Below zero,
        // lengthening the edge makes the ranks cheaper.
        for (int node : order) {
            const int above = parentEdge[size_t(node)];
            if (above < 0) continue;
            const bool leaves = edges[size_t(above)].from == node;
            int value = edges[size_t(above)].weight;
            for (int e : touching[size_t(node)]) {
                const RankEdge& edge = edges[size_t(e)];
                const int other = otherEnd(edge, node);
                // The second test relies on there being one edge at most between two nodes: a
                // parallel one to the parent would be lost here.
                if (e == above || other == parent[size_t(node)]) continue;
                const int sign = (edge.from == node) == leaves ? 1 : -1;
                value += sign * edge.weight;
                // The child's value already counts what crosses out of its subtree. Take a→b and
                // b→c of weight 1, a→c of weight 3, and a as root: c gets 1 + 3 = 4, then b gets 1
                // - 1 + 4 = 4, which is a→b plus a→c.
                if (parentEdge[size_t(other)] == e) value -= sign * cut[size_t(other)];
            }
            cut[size_t(node)] = value;
        }
    }

    // Names a tree edge by its lower node. The root has no edge above it, and a value of 0 is
    // passed over since lengthening would gain nothing.
    int leavingNode() const {
        for (int node = 0; node < count; node++) {
            if (parentEdge[size_t(node)] >= 0 && cut[size_t(node)] < 0) return node;
        }
        return -1;
    }

    // The tightest edge that joins both halves the other way round than the tree edge above `node`.
    int enteringEdge(int node) const {
        const auto isBelow = [&](int other) {
            return last[size_t(other)] >= low[size_t(node)] && last[size_t(other)] <= last[size_t(node)];
        };
        const int leaving = parentEdge[size_t(node)];
        // If the tree edge points down into the subtree, its replacement must lead out of it, and
        // the reverse.
        const bool comesFromBelow = edges[size_t(leaving)].to == node;
        int best = -1;
        for (int e = 0; e < int(edges.size()); e++) {
            const RankEdge& edge = edges[size_t(e)];
            if (isInTree[size_t(e)] || isBelow(edge.from) != comesFromBelow || isBelow(edge.to) == comesFromBelow) continue;
            // The leaving edge grows by the slack of the entering one, and the others in this
            // direction lose as much. A larger choice than the smallest would make one of them too
            // short.
            if (best < 0 || slack(edge) < slack(edges[size_t(best)])) best = e;
        }
        return best;
    }

    // Backwards through the post-order, so a parent has its new rank before its children read it.
    // The root keeps its rank. With a parent at 4 and length 2, a child gets 2 if the edge starts
    // at it, else 6.
    void rankByTree() {
        for (auto node = order.rbegin(); node != order.rend(); ++node) {
            const int above = parentEdge[size_t(*node)];
            if (above < 0) continue;
            const RankEdge& edge = edges[size_t(above)];
            rank[size_t(*node)] = rank[size_t(parent[size_t(*node)])] + (edge.from == *node ? -edge.length : edge.length);
        }
    }

    const int count;
    // Must stay declared before `isInTree`, whose size is read from it during construction.
    const std::vector<RankEdge> edges;
    std::vector<std::vector<int>> touching;        // edges of each node
    // May fall below 0 on the way; `cheapestRanks` moves the result back.
    std::vector<int> rank;
    std::vector<bool> isInTree;                    // for each edge
    // Indexed by node; `cut` belongs to the edge above it. Both parents are -1 for the root.
    std::vector<int> parent, parentEdge, low, last, cut;
    std::vector<int> order;                        // children before their parents
    std::vector<std::vector<int>> branches;        // tree edges of each node
};

// Edges between the same two nodes as one: the longest, with the sum of the weights.
std::vector<RankEdge> merged(const std::vector<RankEdge>& edges) {
    std::vector<RankEdge> result;
    // Keeps indexes, since `result` may move its elements as it grows. The direction is part of
    // the key: a→b and b→a stay apart.
    std::map<std::pair<int, int>, size_t> known;
    for (const RankEdge& edge : edges) {
        if (edge.from == edge.to) continue;
        const auto [found, isNew] = known.try_emplace({edge.from, edge.to}, result.size());
        if (isNew) {
            result.push_back(edge);
        } else {
            RankEdge& one = result[found->second];
            // Both lengths must hold, so the larger one decides, while each edge costs its own
            // weight per rank: lengths 2 and 4 with weights 1 and 2 become length 4 and weight 3.
            one.length = std::max(one.length, edge.length);
            one.weight += edge.weight;
        }
    }
    return result;
}

// Hangs nodes on their grandparents while it climbs, which shortens later searches. A root is its
// own parent.
int rootOf(std::vector<int>& parents, int node) {
    while (parents[size_t(node)] != node) node = parents[size_t(node)] = parents[size_t(parents[size_t(node)])];
    return node;
}

}  // namespace

// A depth-first search: a link to a node still on the current path closes a cycle. Of 0→1, 1→2,
// 2→0 the last is marked. A link from a node to itself is marked too.
std::vector<bool> backLinks(int count, const std::vector<std::pair<int, int>>& links) {
    std::vector<std::vector<int>> leaving{size_t(count)};
    for (int link = 0; link < int(links.size()); link++) leaving[size_t(links[size_t(link)].first)].push_back(link);
    enum State : char { fresh, onPath, finished };
    std::vector<State> state(size_t(count), fresh);
    std::vector<bool> back(links.size());
    for (int start = 0; start < count; start++) {
        if (state[size_t(start)] != fresh) continue;
        std::vector<std::pair<int, size_t>> path = {{start, 0}};
        state[size_t(start)] = onPath;
        while (!path.empty()) {
            auto& [node, next] = path.back();
            if (next == leaving[size_t(node)].size()) {
                state[size_t(node)] = finished;
                path.pop_back();
                continue;
            }
            const int link = leaving[size_t(node)][next++];
            const int to = links[size_t(link)].second;
            // A finished node cannot lead back to the path, so links to it stay as they are.
            if (state[size_t(to)] == onPath) back[size_t(link)] = true;
            if (state[size_t(to)] != fresh) continue;
            state[size_t(to)] = onPath;
            path.push_back({to, 0});
        }
    }
    return back;
}

std::vector<int> cheapestRanks(int count, const std::vector<RankEdge>& all) {
    if (count == 0) return {};
    std::vector<RankEdge> edges = merged(all);
    std::vector<int> part(size_t(count), 0);
    std::iota(part.begin(), part.end(), 0);
    // The parts must be found before the extra node joins them all into one.
    for (const RankEdge& edge : edges) part[size_t(rootOf(part, edge.from))] = rootOf(part, edge.to);

    // One more node before all others makes the graph connected; its edges cost nothing.
    for (int node = 0; node < count; node++) edges.push_back({count, node, 0, 0});
    std::vector<int> ranks = Simplex(count + 1, std::move(edges)).run();
    // Drops the rank of the extra node, which has the last index.
    ranks.resize(size_t(count));

    std::vector<int> lowest = ranks;
    for (int node = 0; node < count; node++) {
        // The minimum gathers at the root of each part; the entries of other nodes are not read
        // afterwards.
        int& first = lowest[size_t(rootOf(part, node))];
        first = std::min(first, ranks[size_t(node)]);
    }
    // A part with ranks 4, 6 and 8 becomes 0, 2 and 4; its inner distances stay the same.
    for (int node = 0; node < count; node++) ranks[size_t(node)] -= lowest[size_t(rootOf(part, node))];
    return ranks;
}

Ranks rankByLinks(const Scope& scope) {
    const int count = int(scope.sizes.size());
    std::vector<std::pair<int, int>> ends;
    for (const Link& link : scope.links) ends.push_back({link.from, link.to});
    const std::vector<bool> reversed = backLinks(count, ends);
    std::vector<RankEdge> edges;
    for (size_t i = 0; i < ends.size(); i++) {
        // A turned link swaps its ends but keeps length and weight, so the edges given to
        // `cheapestRanks` have no cycle besides links from an item to itself, which `merged`
        // drops.
        const auto [from, to] = reversed[i] ? std::pair(ends[i].second, ends[i].first) : ends[i];
        // Doubled, so that a link of length 1 spans at least two ranks and leaves one free between
        // its ends.
        edges.push_back({from, to, 2 * scope.links[i].length, scope.links[i].weight});
    }
    return {cheapestRanks(count, edges), reversed};
}

}  // namespace qorv::Layered
