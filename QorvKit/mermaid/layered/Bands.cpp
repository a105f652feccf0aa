/*
 * Ranks the items of a scope so that clusters linked to each other, or to an item beside them,
 * take separate bands of ranks. Each link is first lifted to the pair of units it joins, and one
 * direction is settled per pair, without cycles. These directions then become distance rules
 * between the items and the top and bottom of each cluster, which `cheapestRanks` solves. The
 * constructor settles the directions, so `ranks` only reads them.
 */
#include "mermaid/layered/Ranking.h"

#include <algorithm>
#include <climits>
#include <map>
#include <numeric>

namespace qorv::Layered {

namespace {

// A unit is an item or a whole cluster. A link joins the two units that hold its ends and stand in the same cluster.
class Bands {
   public:
    explicit Bands(const Scope& scope) : scope(scope), items(int(scope.sizes.size())), firstItem(scope.clusters.size(), INT_MAX) {
        // Going backwards leaves the lowest item in each cluster around it. A cluster without
        // items keeps INT_MAX and so sorts last.
        for (int item = items - 1; item >= 0; item--) {
            for (int c = scope.groups[size_t(item)]; c >= 0; c = scope.clusters[size_t(c)].parent) firstItem[size_t(c)] = item;
        }
        for (const Link& link : scope.links) units.push_back(unitsOf(link));
        findDirections();
    }

    // Needs at least one item. `reversed` has one entry for each link, in the order of the links.
    Ranks ranks() const {
        Ranks result;
        std::vector<RankEdge> edges;
        for (size_t i = 0; i < units.size(); i++) {
            const Link& link = scope.links[i];
            const bool isReversed = !runsForward.at(units[i]);
            result.reversed.push_back(isReversed);
            // A link of length 1 spans two ranks in this scale, the same step as the gap of 2
            // between units below.
            edges.push_back({isReversed ? link.to : link.from, isReversed ? link.from : link.to, 2 * link.length, link.weight});
        }
        for (int item = 0; item < items; item++) enclose(item, item, scope.groups[size_t(item)], edges);
        for (int c = 0; c < int(scope.clusters.size()); c++) {
            edges.push_back({top(c), bottom(c), 0, 1});            // keeps it flat
            enclose(top(c), bottom(c), scope.clusters[size_t(c)].parent, edges);
        }
        for (const auto& [pair, forward] : runsForward) {
            const auto [from, to] = pair;
            // The end of one unit must lie above the start of the next. With 3 items, cluster 0
            // has its top at 3 and its bottom at 4, so the pair (3, 2) asks for item 2 at least
            // two ranks below 4. Weight 0 sets the limit without pulling them together. Two plain
            // items have their own link for this.
            if (forward && (from >= items || to >= items)) edges.push_back({lastOf(from), firstOf(to), 2, 0});
        }
        result.rank = cheapestRanks(items + 2 * int(scope.clusters.size()), edges);
        result.rank.resize(size_t(items));
        // Taken after the tops and bottoms are cut off, so that the first item, not a border, gets
        // rank 0.
        const int lowest = *std::min_element(result.rank.begin(), result.rank.end());
        for (int& rank : result.rank) rank -= lowest;
        return result;
    }

   private:
    using Pair = std::pair<int, int>;              // of units: items, then clusters

    int top(int cluster) const { return items + 2 * cluster; }
    int bottom(int cluster) const { return items + 2 * cluster + 1; }
    int firstOf(int unit) const { return unit < items ? unit : top(unit - items); }
    int lastOf(int unit) const { return unit < items ? unit : bottom(unit - items); }
    int firstMention(int unit) const { return unit < items ? unit : firstItem[size_t(unit - items)]; }

    // Holds an item, or an inner cluster from top to bottom, between the borders of `cluster`. A
    // negative number means that nothing encloses it.
    void enclose(int first, int last, int cluster, std::vector<RankEdge>& edges) const {
        if (cluster < 0) return;
        edges.push_back({top(cluster), first, 0, 0});
        edges.push_back({last, bottom(cluster), 0, 0});
    }

    Pair unitsOf(const Link& link) const {
        std::vector<int> from = scope.enclosing(scope.groups[size_t(link.from)]),
                         to = scope.enclosing(scope.groups[size_t(link.to)]);
        int fromUnit = link.from, toUnit = link.to;
        // The outermost cluster is at the back. For an item in cluster 1 inside 0 and another
        // directly in 0, the lists are {1, 0} and {0}: the shared 0 goes, and the units are
        // cluster 1 and the second item.
        while (!from.empty() && !to.empty() && from.back() == to.back()) {
            from.pop_back();
            to.pop_back();
        }
        if (!from.empty()) fromUnit = items + from.back();
        if (!to.empty()) toUnit = items + to.back();
        return {fromUnit, toUnit};
    }

    // Between two units all links run one way: that of the most, else away from the one mentioned first. Then cycles of units
    // are broken as those of items.
    void findDirections() {
        std::map<Pair, int> count;
        std::vector<Pair> inOrder;
        for (const Pair& pair : units) {
            // The map sorts its pairs, so the order of the links is kept separately.
            if (count[pair]++ == 0) inOrder.push_back(pair);
        }
        std::vector<Pair> chosen;
        for (const Pair& pair : inOrder) {
            const Pair opposite = {pair.second, pair.first};
            const auto back = count.find(opposite);
            // Three links one way and one back give 2 and -2, so just the first pair is chosen. On
            // a tie the unit mentioned first leads.
            const int more = back == count.end() ? 1 : count[pair] - back->second;
            const bool isChosen = more > 0 || (more == 0 && firstMention(pair.first) < firstMention(pair.second));
            runsForward[pair] = isChosen;
            if (isChosen) chosen.push_back(pair);
        }

        const int all = items + int(scope.clusters.size());
        std::vector<int> byMention(size_t(all), 0), place(size_t(all), 0);
        std::iota(byMention.begin(), byMention.end(), 0);
        std::stable_sort(byMention.begin(), byMention.end(), [&](int a, int b) { return firstMention(a) < firstMention(b); });
        // Units are renumbered by first mention, since their own numbers put clusters behind all
        // items. An item that ties with its cluster stays in front of it.
        for (int i = 0; i < all; i++) place[size_t(byMention[size_t(i)])] = i;
        std::vector<Pair> links;
        for (const auto& [from, to] : chosen) links.push_back({place[size_t(from)], place[size_t(to)]});
        const std::vector<bool> back = backLinks(all, links);
        for (size_t i = 0; i < chosen.size(); i++) {
            if (!back[i]) continue;
            runsForward[chosen[i]] = false;
            // The opposite pair may have no links and no entry yet, but `ranks` takes its gaps
            // from the forward pairs and needs it.
            runsForward[{chosen[i].second, chosen[i].first}] = true;
        }
    }

    const Scope& scope;
    const int items;
    std::vector<int> firstItem;                    // inside each cluster
    std::vector<Pair> units;                       // of the links
    std::map<Pair, bool> runsForward;
};

}  // namespace

Ranks rankInBands(const Scope& scope) { return Bands(scope).ranks(); }

}  // namespace qorv::Layered
