/*
 * Lays out a scope whose ranks are known: items, lines and cluster sides become places on the
 * ranks, are ordered to cross little, get x from the distances between neighbours and y from the
 * rows, and are then turned into the direction of the picture. `layOut` answers an empty scope
 * itself and otherwise checks `neededPlaces` before `finish`. The steps of `finish` share vectors
 * indexed by place and append to them, so their order is fixed and a `Run` serves for one layout.
 * Items take the first place numbers, then come the places of the links, then the cluster borders.
 */
#include "mermaid/layered/ScopeLayout.h"

#include "mermaid/layered/Coordinates.h"
#include "mermaid/layered/Routes.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numeric>

namespace qorv::Layered {

namespace {

// With more places than this the first start of the ordering is kept, however many crossings it
// has.
constexpr int mostPlacesForAllStarts = 5000;
constexpr int mostTitleRounds = 16;                // it never took more than three

struct Sides {                                     // the padding of a cluster's box
    double top, bottom, left, right;
};

// The title is to end at the top of the picture, whatever the direction.
Sides sidesOf(const Cluster& cluster, Direction direction) {
    const double padding = cluster.padding, titled = cluster.top();
    switch (direction) {
        case Direction::down: return {titled, padding, padding, padding};
        // For `up` the frame is flipped along y at the end, so its bottom becomes the top of the
        // picture.
        case Direction::up: return {padding, titled, padding, padding};
        // Sideways, x of the frame becomes y of the picture, so the left side ends at the top. The
        // flip for `left` changes y of the frame alone and leaves this side where it is.
        default: return {padding, padding, titled, padding};
    }
}

class Run {
   public:
    // Each span starts at {INT_MAX, 0}, so that the first item found in a cluster sets both ends.
    // Scope and ranks are kept by reference and must outlive the run.
    Run(const Scope& scope, const Ranks& ranks)
        : scope(scope), ranks(ranks), clusters(scope.clusters), spans(clusters.size(), {INT_MAX, 0}) {
        findSpans();
    }

    // Long lines take a place on each rank between their ends: a short text can ask for billions.
    qint64 neededPlaces() const {
        // A link from rank 0 to rank 4 adds 3 places, a cluster on ranks 1 to 3 adds 6 borders.
        // `nearestIn` can only shorten a line from a whole cluster, so the real number is not
        // higher.
        qint64 count = qint64(scope.sizes.size());
        for (const Link& link : scope.links) count += std::abs(ranks.rank[size_t(link.to)] - ranks.rank[size_t(link.from)]) - 1;
        for (const RankSpan& span : spans) count += 2 * (span.last - span.first + 1);
        return count;
    }

    ScopeLayout finish() {
        // Item i becomes place i. `reserveLoops`, `readsBackwards` and `boxes` use the one number
        // for the other, so nothing may be added to `places` before this loop.
        for (size_t i = 0; i < scope.sizes.size(); i++)
            places.add(Places::item, framed(scope.sizes[i]), scope.groups[i], ranks.rank[i]);
        for (size_t i = 0; i < scope.links.size(); i++) paths.push_back(addPath(scope.links[i], ranks.reversed[i]));
        reserveLoops();
        orderPlaces();
        for (const Cluster& cluster : clusters) sides.push_back(sidesOf(cluster, scope.direction));
        findInnerFirst();
        // Up and down, the title runs along x and must widen its cluster before the separations
        // are taken. Sideways it runs along y, which `findRows` sees to.
        if (!scope.isSideways()) widenForTitles();
        // The last place of a layer has no right neighbour and keeps 0.
        for (const std::vector<int>& layer : layers) {
            for (size_t i = 0; i + 1 < layer.size(); i++) separation[size_t(layer[i])] = separated(layer[i], layer[i + 1]);
        }
        x = straightened(coordinates(places, layers, separation), paths, places, layers, separation);
        findRows();
        return inPicture(boxes());
    }

   private:
    QSizeF framed(QSizeF size) const { return scope.isSideways() ? size.transposed() : size; }

    void findSpans() {
        for (size_t i = 0; i < scope.groups.size(); i++) {
            // An item counts for all clusters around it, so the span of an outer cluster covers
            // those of the inner ones.
            for (int c = scope.groups[i]; c >= 0; c = clusters[size_t(c)].parent) {
                RankSpan& span = spans[size_t(c)];
                span = {std::min(span.first, ranks.rank[i]), std::max(span.last, ranks.rank[i])};
            }
        }
        for (RankSpan& span : spans) {
            // A cluster without items still needs a pair of borders to get a box. INT_MAX as its
            // first rank would break the count of places and the index into the layers.
            if (span.first == INT_MAX) span = {0, 0};
        }
    }

    bool isIn(int cluster, int item) const {
        int around = scope.groups[size_t(item)];
        while (around >= 0 && around != cluster) around = clusters[size_t(around)].parent;
        return around == cluster;
    }

    // A line from a whole cluster begins at the item in it that is nearest to the other end.
    int nearestIn(int cluster, int item, int other, int length) const {
        if (cluster < 0) return item;
        const auto way = [&](int end) { return std::abs(ranks.rank[size_t(other)] - ranks.rank[size_t(end)]); };
        // The end may move within its cluster but must stay on the same side of the other end, or
        // the line would run against the direction that `reversed` tells.
        const bool isBefore = ranks.rank[size_t(item)] < ranks.rank[size_t(other)];
        int nearest = item;
        for (int i = 0; i < int(scope.sizes.size()); i++) {
            const bool isOnSameSide = (ranks.rank[size_t(i)] < ranks.rank[size_t(other)]) == isBefore;
            // With a length of 1, the other end on rank 6 and members on ranks 0, 2 and 5, the one
            // on rank 2 is taken: it is 4 ranks away, while rank 5 is too near to leave a rank for
            // the label. Of equally near members the given item, or else the first one found,
            // stays.
            if (isOnSameSide && way(i) >= 2 * length && way(i) < way(nearest) && isIn(cluster, i)) nearest = i;
        }
        return nearest;
    }

    // What is around a line where it begins. It leaves a whole cluster at once, or its label would stand in it without a line.
    std::vector<int> around(int item, int cluster) const {
        return scope.enclosing(cluster < 0 ? scope.groups[size_t(item)] : clusters[size_t(cluster)].parent);
    }

    std::vector<int> addPath(const Link& link, bool isReversed) {
        int from = nearestIn(link.fromCluster, link.from, link.to, link.length);
        // The second end is measured from the first one as already moved, so that the two together
        // do not come too close.
        int to = nearestIn(link.toCluster, link.to, from, link.length);
        std::vector<int> aroundFrom = around(from, link.fromCluster), aroundTo = around(to, link.toCluster);
        // Paths run from top to bottom. `boxes` turns the points of these links round again.
        if (isReversed) {
            std::swap(from, to);
            std::swap(aroundFrom, aroundTo);
        }
        // Ends on ranks 2 and 6 have their middle on 4, ends on 2 and 5 on 3. With two ranks or
        // more between the ends the middle is neither of them, so the loop below meets it and a
        // label finds its place.
        const int first = ranks.rank[size_t(from)], last = ranks.rank[size_t(to)], middle = first + (last - first) / 2;
        std::vector<int> path = {from};
        for (int rank = first + 1; rank < last; rank++) {
            const int group = groupOnTheWay(aroundFrom, aroundTo, first, last, rank);
            const bool holdsLabel = link.label && rank == middle;
            const int place = places.add(holdsLabel ? Places::label : Places::bend,
                                         holdsLabel ? framed(*link.label) : QSizeF(0, 0), group, rank);
            places.join(path.back(), place);
            path.push_back(place);
        }
        places.join(path.back(), to);
        path.push_back(to);
        return path;
    }

    // A line runs inside the clusters of its ends as far as they reach; where both do, the nearer end's counts.
    int groupOnTheWay(const std::vector<int>& aroundFrom, const std::vector<int>& aroundTo, int first, int last, int rank) const {
        const auto holds = [](const std::vector<int>& all, int c) { return std::find(all.begin(), all.end(), c) != all.end(); };
        // `aroundFrom` begins with the innermost cluster, so this finds the innermost one that
        // still reaches down to the rank and does not hold the other end too.
        const auto ofFrom = std::find_if(aroundFrom.begin(), aroundFrom.end(),
                                         [&](int c) { return !holds(aroundTo, c) && spans[size_t(c)].last >= rank; });
        const auto ofTo = std::find_if(aroundTo.begin(), aroundTo.end(),
                                       [&](int c) { return !holds(aroundFrom, c) && spans[size_t(c)].first <= rank; });
        // Take a line from rank 0 to 8 whose upper cluster ends on rank 5 and whose lower one
        // begins on rank 3. Ranks 3 and 4 go to the upper cluster, as a tie counts for it, and
        // rank 5 goes to the lower one.
        const bool isNearerToEnd = last - rank < rank - first;
        if (ofTo != aroundTo.end() && (isNearerToEnd || ofFrom == aroundFrom.end())) return *ofTo;
        if (ofFrom != aroundFrom.end()) return *ofFrom;
        // Between the two clusters the line lies in the innermost one that holds both ends, or in
        // none.
        const auto common = std::find_if(aroundFrom.begin(), aroundFrom.end(), [&](int c) { return holds(aroundTo, c); });
        return common == aroundFrom.end() ? -1 : *common;
    }

    void reserveLoops() {
        std::vector<int> count(scope.sizes.size(), 0);
        std::vector<double> labelWidth(scope.sizes.size(), 0), labels(scope.sizes.size(), 0);
        for (const Loop& loop : scope.loops) {
            count[size_t(loop.item)]++;
            if (!loop.label) continue;
            // Labels of loops stand one above the other: their heights add up, but only the widest
            // one counts for the width. Two labels of 30 and 50 by 20 ask for 58 in width and 48
            // in height.
            labelWidth[size_t(loop.item)] = std::max(labelWidth[size_t(loop.item)], framed(*loop.label).width() + 8);
            labels[size_t(loop.item)] += framed(*loop.label).height() + 4;
        }
        // The heights in `places` stay as they are, since the box of an item must not grow with
        // its loops. Only its row and the clusters around it do.
        neededHeight = places.h;
        for (size_t i = 0; i < count.size(); i++) {
            if (count[i] == 0) continue;
            const double loops = count[i] * scope.spacing.loop;
            places.loopRoom[i] = loops + labelWidth[i] + scope.spacing.nodes / 4;
            neededHeight[i] = std::max(places.h[i], labels[i]);
        }
    }

    void orderPlaces() {
        Ordering ordering(places, clusters, spans);
        Order order = ordering.fewCrossings(Start::firstNeighbor);
        for (Start start : {Start::lastNeighbor, Start::swapEqual, Start::byIndex}) {
            // No start can beat an order without crossings. On a tie the earlier start wins.
            if (order.crossings == 0 || places.count() > mostPlacesForAllStarts) break;
            Order other = ordering.fewCrossings(start);
            if (other.crossings < order.crossings) order = std::move(other);
        }
        // Charts with clusters are not mirrored.
        if (clusters.empty() && readsBackwards(order.layers)) {
            for (std::vector<int>& layer : order.layers) std::reverse(layer.begin(), layer.end());
        }
        crossings = double(order.crossings);
        // The borders join after the ordering, which has worked with the spans instead. Their
        // numbers must be known before `bordered` puts them into the layers.
        for (int c = 0; c < int(clusters.size()); c++) addBorders(c);
        layers = ordering.bordered(order, firstBorders);
        // The borders are new since `neededHeight` was filled. They need a height of 0 there, as
        // they must not make a row taller.
        separation.resize(size_t(places.count()), 0);
        neededHeight.resize(size_t(places.count()), 0);
    }

    // A mirrored chart crosses as little: of the two, people expect the one in which later items
    // stand further right.
    bool readsBackwards(const Layers& all) const {
        qint64 forward = 0;
        for (const std::vector<int>& layer : all) {
            std::vector<int> items;
            std::copy_if(layer.begin(), layer.end(), std::back_inserter(items),
                         [&](int p) { return places.kind[size_t(p)] == Places::item; });
            const qint64 count = qint64(items.size());
            // Three items in a layer weigh -2, 0 and 2, so items 5, 3, 4 give -10 + 0 + 8 = -2 and
            // read backwards. Mirroring a layer turns the sign of its sum, and a total of 0 leaves
            // the order alone.
            for (qint64 i = 0; i < count; i++) forward += (2 * i - count + 1) * items[size_t(i)];
        }
        return forward < 0;
    }

    void addBorders(int cluster) {
        const auto [first, last] = spans[size_t(cluster)];
        // The borders of a cluster are numbered in pairs, rank by rank: with 40 as the first and
        // ranks 2 to 4 they are 40 and 41, 42 and 43, 44 and 45. `heightInside`, `widenForTitles`
        // and `boxes` compute border numbers from this.
        firstBorders.push_back(places.count());
        for (int rank = first; rank <= last; rank++) {
            const int left = places.add(Places::leftBorder, {0, 0}, cluster, rank);
            const int right = places.add(Places::rightBorder, {0, 0}, cluster, rank);
            if (rank == first) continue;
            // Two back is the same side on the rank above, so each side forms a chain from the
            // first rank to the last.
            places.join(left - 2, left);
            places.join(right - 2, right);
        }
    }

    void findInnerFirst() {
        innerFirst.resize(clusters.size());
        std::iota(innerFirst.begin(), innerFirst.end(), 0);
        std::vector<size_t> depth;
        // The depth counts the cluster itself and all around it. The deepest come first, so
        // whatever is worked out for a cluster already knows those inside it.
        for (int c : innerFirst) depth.push_back(scope.enclosing(c).size());
        std::stable_sort(innerFirst.begin(), innerFirst.end(), [&](int a, int b) { return depth[size_t(a)] > depth[size_t(b)]; });
    }

    double separated(int left, int right) const {
        // This is the distance from centre to centre. The room for loops lies right of an item, so
        // only that of the left place counts.
        const double between = places.w[size_t(left)] / 2 + places.w[size_t(right)] / 2 + places.loopRoom[size_t(left)];
        // Each neighbour brings half the gap of its own kind. With 50 between nodes and 20 between
        // lines, a node 100 wide and a bend are 50 + 25 + 10 = 85 apart.
        const auto half = [&](int place) {
            const Places::Kind kind = places.kind[size_t(place)];
            return (kind == Places::bend || kind == Places::label ? scope.spacing.edges : scope.spacing.nodes) / 2;
        };
        // Next to the inner side of a border the padding takes the place of the gap. Where two
        // clusters begin side by side, one in the other, the padding is that of the outer one,
        // whose border stands on the left.
        if (places.kind[size_t(left)] == Places::leftBorder) {
            return between + sides[size_t(places.group[size_t(left)])].left + places.extra[size_t(left)];
        }
        if (places.kind[size_t(right)] == Places::rightBorder) {
            return between + sides[size_t(places.group[size_t(right)])].right + places.extra[size_t(right)];
        }
        return between + half(left) + half(right);
    }

    double neededWidth(const Cluster& cluster) const { return 2 * cluster.padding + cluster.title.width(); }

    void widenForTitles() {
        // An inner cluster that grows widens the outer one too, so it must have its `extra` before
        // the outer one is measured.
        for (int c : innerFirst) {
            const int left = firstBorders[size_t(c)], right = left + 1;
            const std::vector<int>& layer = layers[size_t(spans[size_t(c)].first)];
            double width = 0;
            // The separations from the left to the right border add up to the least width of the
            // box on its first rank. If that is 80 and the title needs 120, each side gets 20
            // more.
            for (auto place = std::find(layer.begin(), layer.end(), left); *place != right; ++place)
                width += separated(*place, *(place + 1));
            const double missing = neededWidth(clusters[size_t(c)]) - width;
            if (missing > 0) places.extra[size_t(left)] = places.extra[size_t(right)] = missing / 2;
        }
    }

    // The height of the members alone, so that a box does not grow with a tall neighbour outside.
    double heightInside(int cluster, int rank) const {
        const std::vector<int>& layer = layers[size_t(rank)];
        // The pairs of borders follow each other by rank, so this is the left one on `rank`, and
        // the right one is the next number.
        const int left = firstBorders[size_t(cluster)] + 2 * (rank - spans[size_t(cluster)].first);
        double height = 0;
        for (auto place = std::find(layer.begin(), layer.end(), left); *place != left + 1; ++place) {
            height = std::max(height, neededHeight[size_t(*place)]);
        }
        return height;
    }

    void findRows() {
        const size_t count = layers.size();
        rows.height.assign(count, 0);
        // A row is as high as the tallest place on its rank, with the labels of its loops.
        for (int place = 0; place < places.count(); place++) {
            double& height = rows.height[size_t(places.rank[size_t(place)])];
            height = std::max(height, neededHeight[size_t(place)]);
        }
        for (int c = 0; c < int(clusters.size()); c++) {
            firstHeight.push_back(heightInside(c, spans[size_t(c)].first));
            lastHeight.push_back(heightInside(c, spans[size_t(c)].last));
        }
        std::vector<double> forTitle(clusters.size(), 0);
        // Growing one cluster can push rows apart and so lengthen others, hence all are measured
        // again after each round. If a box is 140 long and its title needs 200, 30 are added above
        // and 30 below, on top of what earlier rounds gave.
        for (int round = 0; round < mostTitleRounds; round++) {
            placeRows(forTitle);
            if (!scope.isSideways()) return;
            bool isShort = false;                  // the title lies along the ranks
            for (size_t c = 0; c < clusters.size(); c++) {
                const double missing = neededWidth(clusters[c]) - (clusterBottom(c) - clusterTop(c));
                // The tolerance keeps rounding errors from asking for further rounds.
                if (missing <= 1e-6) continue;
                forTitle[c] += missing / 2;
                isShort = true;
            }
            if (!isShort) return;
        }
    }

    // Clusters that begin or end on the same rank, one in the other, add up their padding.
    void placeRows(const std::vector<double>& forTitle) {
        // Both start from 0 in each round, while `forTitle` carries over, so the padding is not
        // added twice.
        above.assign(clusters.size(), 0);
        below.assign(clusters.size(), 0);
        std::vector<double> aboveRank(layers.size(), 0), belowRank(layers.size(), 0);
        for (int c : innerFirst) {
            const size_t i = size_t(c);
            // By now `above` holds the most that any inner cluster beginning on the same rank
            // needs. With 20 for the inner and 30 for the outer cluster, the outer one comes to
            // 50; if it begins a rank earlier it stays at 30.
            above[i] += sides[i].top + forTitle[i];
            below[i] += sides[i].bottom + forTitle[i];
            const auto [first, last] = spans[i];
            aboveRank[size_t(first)] = std::max(aboveRank[size_t(first)], above[i]);
            belowRank[size_t(last)] = std::max(belowRank[size_t(last)], below[i]);
            const int parent = clusters[i].parent;
            if (parent < 0) continue;
            if (spans[size_t(parent)].first == first) above[size_t(parent)] = std::max(above[size_t(parent)], above[i]);
            if (spans[size_t(parent)].last == last) below[size_t(parent)] = std::max(below[size_t(parent)], below[i]);
        }
        rows.y.assign(layers.size(), 0);
        for (size_t rank = 0; rank < layers.size(); rank++) {
            // Half the spacing lies between neighbouring ranks because linked items are at least
            // two ranks apart and so get the whole of it.
            const double before = rank == 0 ? 0 : rows.bottom(int(rank) - 1) + belowRank[rank - 1] + scope.spacing.ranks / 2;
            rows.y[rank] = before + aboveRank[rank] + rows.height[rank] / 2;
        }
    }

    double clusterTop(size_t c) const { return rows.y[size_t(spans[c].first)] - firstHeight[c] / 2 - above[c]; }
    double clusterBottom(size_t c) const { return rows.y[size_t(spans[c].last)] + lastHeight[c] / 2 + below[c]; }

    QRectF boxOf(int place) const {
        const size_t i = size_t(place);
        // `x` and `rows.y` are centres, while the box is told by its top left corner.
        return {x[i] - places.w[i] / 2, rows.y[size_t(places.rank[i])] - places.h[i] / 2, places.w[i], places.h[i]};
    }

    Layout boxes() const {
        Layout result;
        for (int item = 0; item < int(scope.sizes.size()); item++) result.nodes.push_back(boxOf(item));
        for (size_t c = 0; c < clusters.size(); c++) {
            // The sides come from the borders of the first rank alone, so the box fits only if the
            // coordinates keep each side of a cluster at one x over all its ranks.
            const double left = x[size_t(firstBorders[c])], right = x[size_t(firstBorders[c]) + 1];
            result.clusters.push_back({left, clusterTop(c), right - left, clusterBottom(c) - clusterTop(c)});
        }
        const Routing routing(places, layers, x, rows);
        for (size_t i = 0; i < paths.size(); i++) {
            Route route = routing.along(paths[i]);
            if (ranks.reversed[i]) std::reverse(route.points.begin(), route.points.end());
            result.edges.push_back(std::move(route));
        }
        // Loops follow the links, so loop i is edge `links.size() + i`. `bounds` finds their
        // labels that way.
        for (Route& loop : routing.loops(scope)) result.edges.push_back(std::move(loop));
        return result;
    }

    QRectF bounds(const Layout& layout) const {
        Mermaid::Extent extent;
        for (int place = 0; place < places.count(); place++) {
            // A bend takes up no room itself; the points of the routes below tell where lines
            // really run. Labels of links count here by their places.
            if (places.kind[size_t(place)] != Places::bend)
                extent.add(boxOf(place).adjusted(0, 0, places.loopRoom[size_t(place)], 0));
        }
        for (const QRectF& box : layout.clusters) extent.add(box);
        for (const Route& route : layout.edges) {
            for (QPointF point : route.points) extent.add(point);
        }
        for (size_t i = 0; i < scope.loops.size(); i++) {
            if (!scope.loops[i].label) continue;
            const QSizeF size = framed(*scope.loops[i].label);
            // Labels of loops have no place of their own, so they are added around the centre that
            // the routing chose. A loop with a label must have come back with one.
            const QPointF center = *layout.edges[scope.links.size() + i].label;
            extent.add(QRectF(center - QPointF(size.width(), size.height()) / 2, size));
        }
        return extent.rect();
    }

    double costOf(const Layout& layout) const {
        double length = 0;
        for (const Route& route : layout.edges) {
            for (size_t i = 1; i < route.points.size(); i++) {
                const QPointF way = route.points[i] - route.points[i - 1];
                length += std::hypot(way.x(), way.y());
            }
        }
        const double reversed = double(std::count(ranks.reversed.begin(), ranks.reversed.end(), true));
        // A crossing and a link against the ranks cost 1 each. With 50 between nodes, 500 of line
        // cost as much. The lower bound of 1 keeps a spacing of 0 from dividing by zero.
        return crossings + reversed + length / (10 * std::max(scope.spacing.nodes, 1.0));
    }

    // From the frame of the layers to the picture.
    ScopeLayout inPicture(Layout layout) const {
        const double cost = costOf(layout);
        const QRectF all = bounds(layout);
        const bool isMirrored = scope.direction == Direction::up || scope.direction == Direction::left;
        const auto turned = [&](QPointF p) {
            // The corner moves to the origin first, then the flip, then the swap of axes. For
            // `left` and a frame 100 high, the point (10, 20) becomes (10, 80) and then (80, 10).
            p -= all.topLeft();
            if (isMirrored) p.setY(all.height() - p.y());
            return scope.isSideways() ? p.transposed() : p;
        };
        const auto turnedBox = [&](const QRectF& box) {
            // After a flip the two corners have changed places, which would give a box of negative
            // height without `normalized`.
            return QRectF(turned(box.topLeft()), turned(box.bottomRight())).normalized();
        };
        for (QRectF& box : layout.nodes) box = turnedBox(box);
        for (QRectF& box : layout.clusters) box = turnedBox(box);
        for (Route& route : layout.edges) {
            for (QPointF& point : route.points) point = turned(point);
            if (route.label) route.label = turned(*route.label);
        }
        // Swapping a second time brings the size back from the frame to the picture.
        layout.size = framed(all.size());
        return {std::move(layout), cost};
    }

    const Scope& scope;
    const Ranks& ranks;
    const std::vector<Cluster>& clusters;
    std::vector<RankSpan> spans;                   // of the clusters
    Places places;
    std::vector<std::vector<int>> paths;           // of the links, from top to bottom
    std::vector<double> neededHeight;              // of the places, with their loops
    Layers layers;
    double crossings = 0;
    std::vector<int> firstBorders;                 // of the clusters; see Ordering::bordered
    std::vector<Sides> sides;
    std::vector<int> innerFirst;                   // the clusters
    // `separation` runs from the centre of a place to that of its right neighbour, `x` holds the
    // centres.
    std::vector<double> separation, x;             // of the places
    Rows rows;
    std::vector<double> firstHeight, lastHeight;   // of the members of each cluster, on its first and last rank
    std::vector<double> above, below;              // the room that a cluster takes around them, with those inside it
};

}  // namespace

std::optional<ScopeLayout> layOut(const Scope& scope, const Ranks& ranks, int mostPlaces) {
    if (scope.sizes.empty()) {
        ScopeLayout empty;
        // Each cluster still gets a box, an empty one, so that indexes of clusters stay valid in
        // the result.
        empty.layout.clusters.resize(scope.clusters.size());
        return empty;
    }
    Run run(scope, ranks);
    // The count comes first, as `finish` would already create all those places.
    return run.neededPlaces() > mostPlaces ? std::nullopt : std::optional(run.finish());
}

}  // namespace qorv::Layered
