/*
 * Lays out graphs and checks the picture that comes back: boxes don't overlap, clusters hold what
 * belongs to them, and lines and labels keep clear of strange boxes. Random graphs, built from a
 * seed, go through layOut and then through one function that tests these rules, with a small
 * tolerance for rounding. The ranks found by cheapestRanks are measured against the best of a
 * plain search. Small graphs whose places are known or easily compared come last.
 */
#include "mermaid/layered/Graph.h"
#include "mermaid/layered/Ranking.h"

#include <gmock/gmock.h>

#include <random>

namespace qorv::Layered {

namespace {

constexpr double cornerOfTitle = 8;                // padding of the clusters below

struct RandomGraph {
    // The values are drawn from one generator, in order. A draw added or moved in the middle
    // changes the graphs of the seeds, so a seed noted from an earlier failure then stands for
    // another graph.
    explicit RandomGraph(unsigned seed) : random(seed) {
        graph.direction = Direction(pick(4));
        graph.spacing = {.nodes = 40, .ranks = 42, .edges = 16, .loop = 19};
        const int clusters = pick(3) == 0 ? 0 : pick(6), nodes = 1 + pick(22);
        for (int c = 0; c < clusters; c++) {
            const QSizeF title(pick(4) == 0 ? 300 : 40, pick(3) == 0 ? 0 : 18);
            // pick(c + 1) - 1 lies between -1 and c - 1, so a parent stands earlier in the list
            // and no cycle can arise: cluster 3 gets -1, for none, or 0 to 2.
            graph.clusters.push_back({c == 0 ? -1 : pick(c + 1) - 1, pick(2) ? std::optional(Direction(pick(4))) : std::nullopt,
                                      title, cornerOfTitle});
        }
        for (int n = 0; n < nodes; n++) graph.nodes.push_back({QSizeF(10 + pick(150), 10 + pick(90)), pick(clusters + 1) - 1});
        const int edges = pick(2 * nodes + 1);
        for (int e = 0; e < edges; e++) {
            Edge edge{end(), end(), 1 + (pick(6) == 0 ? pick(3) : 0)};
            if (pick(4) == 0) edge.to = edge.from;
            if (pick(2)) edge.label = QSizeF(10 + pick(90), 14 + pick(20));
            graph.edges.push_back(edge);
        }
    }

    int pick(int below) { return int(random() % unsigned(below)); }
    End end() {
        const bool isCluster = !graph.clusters.empty() && pick(8) == 0;
        return {isCluster ? End::cluster : End::node, pick(int(isCluster ? graph.clusters.size() : graph.nodes.size()))};
    }

    std::mt19937 random;
    Graph graph;
};

// Climbs from a cluster through its parents. A cluster counts as inside itself, and -1, which is
// no cluster, is inside none.
bool isInside(const Graph& graph, int cluster, int outer) {
    for (; cluster >= 0; cluster = graph.clusters[size_t(cluster)].parent) {
        if (cluster == outer) return true;
    }
    return false;
}

QRectF inner(const QRectF& box) { return box.adjusted(0.02, 0.02, -0.02, -0.02); }

bool touches(const Points& route, const QRectF& box) {
    for (size_t i = 1; i < route.size(); i++) {
        if (Mermaid::touches(route[i - 1], route[i], box)) return true;
    }
    return false;
}

// The label of a route is the centre of its box: at (50, 40) with a size of 30 by 14 the box runs
// from (35, 33) to (65, 47). Both optionals have to be set.
QRectF labelBox(const Edge& edge, const Route& route) {
    return QRectF(*route.label - QPointF(edge.label->width(), edge.label->height()) / 2, *edge.label);
}

void expectOrderly(const Graph& graph, const Layout& layout) {
    const QRectF all = QRectF(QPointF(), layout.size).adjusted(-0.01, -0.01, 0.01, 0.01);
    for (size_t a = 0; a < graph.nodes.size(); a++) {
        EXPECT_EQ(layout.nodes[a].size(), graph.nodes[a].size) << a;
        EXPECT_TRUE(all.contains(layout.nodes[a])) << a;
        for (size_t b = 0; b < a; b++)
            EXPECT_FALSE(inner(layout.nodes[a]).intersects(inner(layout.nodes[b]))) << a << " over " << b;
        for (size_t c = 0; c < graph.clusters.size(); c++) {
            const QRectF& box = layout.clusters[c];
            // isInside takes in the outer clusters too, so a node has to lie within each of them
            // and outside of the others.
            if (isInside(graph, graph.nodes[a].cluster, int(c)))
                EXPECT_TRUE(box.contains(inner(layout.nodes[a]))) << a << " outside " << c;
            else EXPECT_FALSE(inner(box).intersects(inner(layout.nodes[a]))) << a << " in strange " << c;
        }
    }
    for (size_t a = 0; a < graph.clusters.size(); a++) {
        const double title = graph.clusters[a].title.width();
        // A cluster has to be as wide as its title with the padding on both sides, also when it's
        // empty: a title of 300 needs 316, less 0.01 for rounding.
        EXPECT_GE(layout.clusters[a].width(), title + 2 * cornerOfTitle - 0.01) << a;
        for (size_t b = 0; b < a; b++) {
            const QRectF one = inner(layout.clusters[a]), other = inner(layout.clusters[b]);
            if (isInside(graph, int(a), int(b))) EXPECT_TRUE(other.contains(one)) << a << " outside " << b;
            else if (isInside(graph, int(b), int(a))) EXPECT_TRUE(one.contains(other)) << b << " outside " << a;
            else EXPECT_FALSE(one.intersects(other)) << a << " over " << b;
        }
    }
    std::vector<QRectF> labels;
    for (size_t e = 0; e < graph.edges.size(); e++) {
        const Route& route = layout.edges[e];
        // A line without points isn't drawn, as between a cluster and something in it; neither its
        // way nor its label is checked.
        if (route.points.empty()) continue;
        for (int n = 0; n < int(graph.nodes.size()); n++) {
            const auto isEnd = [&](const End& end) {
                // A line to a cluster may run over the nodes in it, so these count as its end.
                return end.kind == End::node ? end.index == n : isInside(graph, graph.nodes[size_t(n)].cluster, end.index);
            };
            if (isEnd(graph.edges[e].from) || isEnd(graph.edges[e].to)) continue;
            EXPECT_FALSE(touches(route.points, inner(layout.nodes[size_t(n)]))) << "line " << e << " through " << n;
        }
        EXPECT_EQ(route.label.has_value(), graph.edges[e].label.has_value()) << e;
        if (!route.label) continue;
        const QRectF label = labelBox(graph.edges[e], route);
        EXPECT_TRUE(all.contains(label)) << e;
        for (const QRectF& node : layout.nodes) EXPECT_FALSE(inner(label).intersects(inner(node))) << "label " << e;
        for (const QRectF& other : labels) EXPECT_FALSE(inner(label).intersects(inner(other))) << "label " << e;
        for (const End& end : {graph.edges[e].from, graph.edges[e].to}) {
            if (end.kind != End::cluster) continue;
            EXPECT_FALSE(inner(label).intersects(inner(layout.clusters[size_t(end.index)])))
                << "label " << e << " in its end, where no line is drawn";
        }
        labels.push_back(label);
    }
}

TEST(LayeredGraph, StaysOrderlyWhateverIsInIt) {
    // Stops at the first seed that fails, so its messages aren't buried under those of later ones.
    for (unsigned seed = 0; seed < 400 && !testing::Test::HasFailure(); seed++) {
        SCOPED_TRACE(seed);
        const Graph graph = RandomGraph(seed).graph;
        const Layout layout = layOut(graph), again = layOut(graph);
        expectOrderly(graph, layout);
        EXPECT_EQ(layout.nodes, again.nodes);
        for (size_t e = 0; e < graph.edges.size(); e++) {
            EXPECT_EQ(layout.edges[e].points, again.edges[e].points);
            const End &from = graph.edges[e].from, &to = graph.edges[e].to;
            if (from.kind != End::node || to.kind != End::node) continue;
            // ASSERT rather than EXPECT, as front and back below need points to exist.
            ASSERT_GE(layout.edges[e].points.size(), 2u) << e;
            EXPECT_TRUE(layout.nodes[size_t(from.index)].contains(layout.edges[e].points.front())) << e;
            EXPECT_TRUE(layout.nodes[size_t(to.index)].contains(layout.edges[e].points.back())) << e;
        }
    }
}

// ---- ranks

int cost(const std::vector<RankEdge>& edges, const std::vector<int>& ranks) {
    int sum = 0;
    for (const RankEdge& edge : edges) {
        const int length = ranks[size_t(edge.to)] - ranks[size_t(edge.from)];
        // -1 means that the ranks break a rule: an edge with length 2 from rank 0 to 1 is too
        // short. From 0 to 3 with weight 2 it adds 6.
        if (length < edge.length) return -1;
        sum += edge.weight * length;
    }
    return sum;
}

// Tries ranks 0 to 6 for each node in turn, 7^5 = 16,807 ways for five nodes, and returns the
// lowest cost, or -1 if none fits. ranks is working space and holds nothing useful afterwards.
int cheapest(const std::vector<RankEdge>& edges, std::vector<int>& ranks, size_t next) {
    if (next == ranks.size()) return cost(edges, ranks);
    int best = -1;
    for (ranks[next] = 0; ranks[next] < 7; ranks[next]++) {
        const int other = cheapest(edges, ranks, next + 1);
        if (other >= 0 && (best < 0 || other < best)) best = other;
    }
    return best;
}

TEST(Ranking, FindsTheShortestLines) {
    std::mt19937 random(7);
    for (int round = 0; round < 60; round++) {
        std::vector<RankEdge> edges;
        for (int e = 0; e < 7; e++) {
            const int from = int(random() % 5), to = int(random() % 5);
            if (from < to) edges.push_back({from, to, int(random() % 3), 1 + int(random() % 3)});
        }
        const std::vector<int> ranks = cheapestRanks(5, edges);
        std::vector<int> tried(5);
        // Costs are compared, not ranks, since several rankings may be equally cheap.
        EXPECT_EQ(cost(edges, ranks), cheapest(edges, tried, 0));
    }
}

TEST(Ranking, StartsEachPartAtTheTop) {
    EXPECT_EQ(cheapestRanks(0, {}), std::vector<int>());
    EXPECT_EQ(cheapestRanks(5, {{0, 1, 2, 1}, {1, 2, 2, 1}, {3, 4, 2, 1}}), (std::vector<int>{0, 2, 4, 0, 2}));
    // The source of the last link comes down to its only neighbour.
    EXPECT_EQ(cheapestRanks(5, {{0, 1, 2, 1}, {1, 2, 2, 1}, {2, 3, 2, 1}, {4, 3, 2, 1}}), (std::vector<int>{0, 2, 4, 6, 4}));
}

// ---- single cases

Graph chain(Direction direction, std::optional<QSizeF> label = {}) {
    Graph graph{.direction = direction,
                .spacing = {.nodes = 40, .ranks = 50, .edges = 16, .loop = 20},
                .nodes = {},
                .edges = {},
                .clusters = {}};
    graph.nodes = {{{40, 20}}, {{60, 20}}};
    graph.edges = {{{End::node, 0}, {End::node, 1}, 1, 1, label}};
    return graph;
}

TEST(LayeredGraph, RunsInFourDirections) {
    const Layout down = layOut(chain(Direction::down)), up = layOut(chain(Direction::up));
    const Layout right = layOut(chain(Direction::right)), left = layOut(chain(Direction::left));
    // Both nodes are centred on x = 30, half of the wider 60, so the first starts at 10. The
    // second begins at 20 + 50 = 70, below the first and the space between ranks.
    EXPECT_EQ(down.nodes, (std::vector<QRectF>{{10, 0, 40, 20}, {0, 70, 60, 20}}));
    EXPECT_EQ(up.nodes, (std::vector<QRectF>{{10, 70, 40, 20}, {0, 0, 60, 20}}));
    EXPECT_EQ(right.nodes, (std::vector<QRectF>{{0, 0, 40, 20}, {90, 0, 60, 20}}));
    EXPECT_EQ(left.nodes, (std::vector<QRectF>{{110, 0, 40, 20}, {0, 0, 60, 20}}));
    // The label takes room between the ranks: 20 + 50 + 14 + 20 = 104 downward, 40 + 50 + 30 + 60
    // = 180 to the right.
    EXPECT_EQ(layOut(chain(Direction::down, QSizeF(30, 14))).size, QSizeF(60, 104));
    EXPECT_EQ(layOut(chain(Direction::right, QSizeF(30, 14))).size, QSizeF(180, 20));
}

TEST(LayeredGraph, LaysOutAClusterInItsOwnDirectionUnlessLinesCrossIt) {
    Graph graph = chain(Direction::down);
    graph.clusters = {{-1, Direction::right, {20, 10}, 8}};
    for (Node& node : graph.nodes) node.cluster = 0;
    Layout layout = layOut(graph);
    EXPECT_EQ(layout.nodes[0].center().y(), layout.nodes[1].center().y());
    // The width is 40 + 50 + 60 = 150 for the nodes and their space, with 8 of padding on both
    // sides.
    EXPECT_EQ(layout.clusters[0], QRectF(0, 0, 150 + 16, 20 + 22 + 8));

    // A line from outside to a node inside crosses the border, so the cluster gives up its own
    // direction and runs down like the graph.
    graph.nodes.push_back({{10, 10}});
    graph.edges.push_back({{End::node, 2}, {End::node, 0}});
    layout = layOut(graph);
    EXPECT_LT(layout.nodes[0].bottom(), layout.nodes[1].top());
    EXPECT_EQ(directionsInside(graph), std::vector{Direction::down});
}

TEST(LayeredGraph, DropsLinesBetweenAClusterAndWhatIsInIt) {
    Graph graph = chain(Direction::down);
    graph.clusters = {{-1, {}, {}, 8}, {-1, {}, {}, 8}};
    graph.nodes[0].cluster = 0;
    graph.edges = {
        {{End::cluster, 0}, {End::node, 0}}, {{End::cluster, 0}, {End::cluster, 0}}, {{End::node, 1}, {End::cluster, 1}}};
    const Layout layout = layOut(graph);
    EXPECT_TRUE(layout.edges[0].points.empty());
    EXPECT_TRUE(layout.edges[1].points.empty());
    EXPECT_FALSE(layout.edges[2].points.empty());  // that one is empty, but stands outside
}

// Layers of an architecture, with one line back up: it must not tear the layers apart.
TEST(LayeredGraph, KeepsClustersInBands) {
    Graph graph{.direction = Direction::down,
                .spacing = {.nodes = 40, .ranks = 50, .edges = 16, .loop = 20},
                .nodes = {},
                .edges = {},
                .clusters = {}};
    for (int layer = 0; layer < 4; layer++) {
        graph.clusters.push_back({-1, {}, {40, 16}, 8});
        for (int i = 0; i < 3; i++) graph.nodes.push_back({{80, 30}, layer});
    }
    // Node i belongs to layer i / 3, so each line here leads to a node in the next layer; the one
    // from 7 to 2 runs from layer 2 back to layer 0.
    for (int i = 0; i < 9; i++) graph.edges.push_back({{End::node, i}, {End::node, i + 3}});
    graph.edges.push_back({{End::node, 7}, {End::node, 2}});
    const Layout layout = layOut(graph);
    for (int layer = 0; layer + 1 < 4; layer++)
        EXPECT_LT(layout.clusters[size_t(layer)].bottom(), layout.clusters[size_t(layer) + 1].top());
    // Two ranks would take at least 30 + 50 + 30 = 110.
    EXPECT_LT(layout.clusters[2].height(), 70);   // one rank high
}

// Lines into a wide row come from the side and turn down to its boxes.
TEST(LayeredGraph, LeavesRoomForAnArrowBehindABend) {
    Graph graph{.direction = Direction::down, .spacing = {.nodes = 42, .ranks = 42, .edges = 17, .loop = 19},
                .nodes = std::vector<Node>(11, Node{{40, 40}}), .edges = {}, .clusters = {}};
    for (int i = 1; i <= 10; i++) graph.edges.push_back({{End::node, 0}, {End::node, i}});
    const Layout layout = layOut(graph);
    int bends = 0;
    for (int i = 1; i <= 10; i++) {
        const Points& route = layout.edges[size_t(i) - 1].points;
        const QPointF end = route[route.size() - 2], bend = route[route.size() - 3];
        // Measures routes whose third last and second last points share an x, that is, lines that
        // come down vertically towards the box; others have no such bend.
        if (route.size() < 5 || end.x() != bend.x()) continue;
        bends++;
        EXPECT_GT(layout.nodes[size_t(i)].top() - bend.y(), 12);
    }
    EXPECT_GT(bends, 0);
}

TEST(LayeredGraph, RefusesWhatWouldTakeTooLong) {
    Graph graph = chain(Direction::down);
    // This length forces the two nodes 60,000 ranks apart; layOut has to refuse it with an
    // exception.
    graph.edges[0].length = 60'000;
    EXPECT_THROW(layOut(graph), TooLarge);
}

}  // namespace
}  // namespace qorv::Layered
