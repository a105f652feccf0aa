// Divides a graph into scopes. A cluster that no line enters or leaves is laid out by itself, in its own direction, and then
// stands in its surroundings as one box.

#include "mermaid/layered/Ranking.h"
#include "mermaid/layered/ScopeLayout.h"

#include "mermaid/DiagramText.h"

#include <algorithm>
#include <climits>

namespace qorv::Layered {

namespace {

// Limit handed to layOut for one scope. If no try gives a layout, bestLayout throws TooLarge.
constexpr int mostPlaces = 100'000;
// Holds when the first try already gave a layout: the second may then fail at little cost, and the
// first is kept.
constexpr int mostPlacesForSecondTry = 20'000;

// Serves for one run: the constructor settles which clusters are scopes, run() lays these out from
// the inside outwards and moves the result away. Until the end of run() each box and line has the
// coordinates of its own scope, not of the whole drawing.
class Engine {
   public:
    explicit Engine(const Graph& graph)
        : graph(graph), isCrossed(graph.clusters.size()), isDropped(graph.edges.size()), firstNode(graph.clusters.size(), -1),
          firstCluster(graph.clusters.size(), -1), edgeScope(graph.edges.size(), -1), origin(graph.clusters.size()) {
        // This has to be done for all edges before the first call of scopesAround: one later edge
        // can still turn a scope into a crossed cluster, and the lists made before would be wrong.
        for (size_t i = 0; i < graph.edges.size(); i++) prepare(i);
        for (size_t i = 0; i < graph.nodes.size(); i++) {
            for (int c : enclosing(graph.nodes[i].cluster)) {
                // Nodes come by rising index, so the first to write is the lowest one. The whole
                // chain of parents is walked, which makes a node count for outer clusters too.
                if (firstNode[size_t(c)] < 0) firstNode[size_t(c)] = int(i);
            }
            scopesAroundNode.push_back(scopesAround(graph.nodes[i].cluster));
        }
        for (size_t i = 0; i < graph.clusters.size(); i++) {
            // Begins at the parent, so that a cluster is not its own first cluster. resolved()
            // relies on this to get further inwards with each step when a cluster has no nodes.
            for (int c : enclosing(graph.clusters[i].parent)) {
                if (firstCluster[size_t(c)] < 0) firstCluster[size_t(c)] = int(i);
            }
            scopesAroundCluster.push_back(scopesAround(int(i)));
        }
        result.nodes.resize(graph.nodes.size());
        result.clusters.resize(graph.clusters.size());
        result.edges.resize(graph.edges.size());
    }

    Layout run() {
        result.size = layOutScope(-1, graph.direction);
        // Shifting waits until the outermost scope is laid out, since the origin of a scope is
        // known only when the scope around it is done. A node in scope 2, itself in scope 0, moves
        // by origin[2] + origin[0].
        for (size_t i = 0; i < result.nodes.size(); i++) result.nodes[i].translate(offset(scopesAroundNode[i]));
        for (size_t i = 0; i < result.clusters.size(); i++) {
            std::vector<int> around = scopesAroundCluster[i];
            // The list of a scope begins with itself, but its own origin is for what is in it. The
            // box of scope 2 in scope 0 moves by origin[0] alone. A crossed cluster is not in its
            // list, so nothing is taken out.
            if (!isCrossed[i]) around.erase(around.begin());       // its box stands in the scope around it
            result.clusters[i].translate(offset(around));
        }
        for (size_t i = 0; i < result.edges.size(); i++) {
            // For the outermost scope and for edges without a route the index is -1; the list is
            // then empty and the shift zero.
            const QPointF by = offset(scopesAround(edgeScope[i]));
            for (QPointF& point : result.edges[i].points) point += by;
            if (result.edges[i].label) *result.edges[i].label += by;
        }
        return std::move(result);
    }

    // Needs the constructor's work but not run(). The first scope with a direction of its own
    // wins, from the inside outwards, just as contentOf hands the direction down. Directions of
    // crossed clusters are passed over, as these are not in the lists.
    std::vector<Direction> directions() const {
        std::vector<Direction> result;
        for (const std::vector<int>& scopes : scopesAroundCluster) {
            const auto own = std::find_if(scopes.begin(), scopes.end(),
                                          [&](int c) { return graph.clusters[size_t(c)].direction.has_value(); });
            result.push_back(own == scopes.end() ? graph.direction : *graph.clusters[size_t(*own)].direction);
        }
        return result;
    }

   private:
    // Innermost first, itself included.
    std::vector<int> enclosing(int cluster) const {
        std::vector<int> all;
        for (; cluster >= 0; cluster = graph.clusters[size_t(cluster)].parent) all.push_back(cluster);
        return all;
    }

    std::vector<int> scopesAround(int cluster) const {
        std::vector<int> all = enclosing(cluster);
        std::erase_if(all, [&](int c) { return isCrossed[size_t(c)]; });
        return all;
    }

    QPointF offset(const std::vector<int>& scopes) const {
        QPointF sum;
        for (int scope : scopes) sum += origin[size_t(scope)];
        return sum;
    }

    // A line between a cluster and something inside it is not drawn.
    void prepare(size_t edge) {
        const auto& [from, to, length, weight, label] = graph.edges[edge];
        const auto around = [&](const End& end) {
            return enclosing(end.kind == End::node ? graph.nodes[size_t(end.index)].cluster
                                                   : graph.clusters[size_t(end.index)].parent);
        };
        const auto holds = [](const std::vector<int>& all, int c) { return std::find(all.begin(), all.end(), c) != all.end(); };
        const std::vector<int> aroundFrom = around(from), aroundTo = around(to);
        // The clusters around a cluster begin with its parent, so a line from a cluster to itself
        // has to be asked for separately. A node linked to itself is not dropped; addEdges makes
        // it a loop.
        isDropped[edge] = (from.kind == End::cluster && (holds(aroundTo, from.index) || from == to)) ||
                          (to.kind == End::cluster && holds(aroundFrom, to.index));
        // Leaves before anything is marked: a line that is not drawn must not keep a cluster from
        // being a scope.
        if (isDropped[edge]) return;
        // A cluster around one end but not around the other is crossed. With clusters 1 and 2 both
        // in 0, a line from a node in 1 to a node in 2 crosses 1 and 2, but not 0. A line that
        // ends at the cluster itself does not cross it.
        for (int c : aroundFrom) {
            if (!holds(aroundTo, c)) isCrossed[size_t(c)] = true;
        }
        for (int c : aroundTo) {
            if (!holds(aroundFrom, c)) isCrossed[size_t(c)] = true;
        }
    }

    // What stands for an end in a scope: a node, or the box of an inner scope. A cluster that is no box is met at the first
    // node in it.
    std::optional<End> resolved(const End& end, int scope) const {
        const std::vector<int>& around = (end.kind == End::node ? scopesAroundNode : scopesAroundCluster)[size_t(end.index)];
        // For the outermost scope the end of the list stands for a match, as if -1 came after the
        // last scope.
        const auto own = scope < 0 ? around.end() : std::find(around.begin(), around.end(), scope);
        if (scope >= 0 && own == around.end()) return {};
        // The entry before the match is the next scope inwards, whose box hides the end. With
        // around = {5, 2}, a node is met as box 2 in the outermost scope, as box 5 in scope 2, and
        // as itself in scope 5.
        if (own != around.begin()) return End{End::cluster, *(own - 1)};
        if (end.kind == End::node) return end;
        // Here the scope asked for is the cluster itself, and its own box does not stand inside
        // it.
        if (!isCrossed[size_t(end.index)]) return {};
        // The node may lie in a scope further in; the second call then answers with the box of
        // that scope.
        if (const int node = firstNode[size_t(end.index)]; node >= 0) return resolved({End::node, node}, scope);
        if (const int inner = firstCluster[size_t(end.index)]; inner >= 0) return resolved({End::cluster, inner}, scope);
        return {};
    }

    // The title widens the box if it is wider than the content. With content of 100 by 50, a title
    // of 40 by 20 and padding 10, top() is 35 and the box is 120 by 95. layOutScope places the
    // content by the same top().
    QSizeF boxSize(int cluster, QSizeF content) const {
        const Cluster& c = graph.clusters[size_t(cluster)];
        return {std::max(content.width(), c.title.width()) + 2 * c.padding, content.height() + c.top() + c.padding};
    }

    bool isDirectlyIn(const std::vector<int>& scopes, int scope) const {
        return scope < 0 ? scopes.empty() : !scopes.empty() && scopes[0] == scope;
    }

    struct Item {
        End what;
        // INT_MAX for a cluster without nodes, which puts it last.
        int mention;  // the first node in it: items stand in the order of the text where nothing else counts
        QSizeF content;                            // of a cluster
    };

    // What lies directly in a scope.
    struct Content {
        std::vector<int> clusters;                 // those that lines cross; all others are items
        std::vector<Item> items;
        std::vector<int> clusterPlace, nodePlace, boxPlace;        // of the graph's clusters and nodes in the lists; -1: in none

        int placeOfCluster(int cluster) const { return cluster < 0 ? -1 : clusterPlace[size_t(cluster)]; }
        // Expects an end from resolved() for the same scope; others may give -1.
        int placeOfItem(const End& end) const { return (end.kind == End::node ? nodePlace : boxPlace)[size_t(end.index)]; }
    };

    // Lays out the scopes inside, to know the sizes of their boxes.
    Content contentOf(int scope, Direction direction) {
        const std::vector<int> nowhere(graph.clusters.size(), -1);
        Content content{{}, {}, nowhere, std::vector<int>(graph.nodes.size(), -1), nowhere};
        for (int c = 0; c < int(graph.clusters.size()); c++) {
            if (isCrossed[size_t(c)]) {
                // A crossed cluster has no layout of its own. It belongs to the nearest scope
                // around it, however many crossed clusters lie between.
                if (!isDirectlyIn(scopesAroundCluster[size_t(c)], scope)) continue;
                content.clusterPlace[size_t(c)] = int(content.clusters.size());
                content.clusters.push_back(c);
            } else if (isDirectlyIn(scopesAround(graph.clusters[size_t(c)].parent), scope)) {
                // The recursion comes before the sizes are asked for: withoutLinks needs the
                // finished content size for the box. A cluster without a direction takes over that
                // of the scope around it.
                const QSizeF inside = layOutScope(c, graph.clusters[size_t(c)].direction.value_or(direction));
                content.items.push_back({{End::cluster, c}, firstNode[size_t(c)] < 0 ? INT_MAX : firstNode[size_t(c)], inside});
            }
        }
        for (int node = 0; node < int(graph.nodes.size()); node++) {
            if (isDirectlyIn(scopesAroundNode[size_t(node)], scope)) content.items.push_back({{End::node, node}, node, {}});
        }
        // Ties arise just between clusters without nodes, and these stay in the order of their
        // index.
        std::stable_sort(content.items.begin(), content.items.end(),
                         [](const Item& a, const Item& b) { return a.mention < b.mention; });
        // Places are given after sorting, as links and groups refer to the final order.
        for (size_t i = 0; i < content.items.size(); i++) {
            const End& end = content.items[i].what;
            (end.kind == End::node ? content.nodePlace : content.boxPlace)[size_t(end.index)] = int(i);
        }
        return content;
    }

    Scope withoutLinks(const Content& content, Direction direction) const {
        Scope scope{.direction = direction,
                    .spacing = graph.spacing,
                    .sizes = {},
                    .groups = {},
                    .clusters = {},
                    .links = {},
                    .loops = {}};
        for (int c : content.clusters) {
            scope.clusters.push_back(graph.clusters[size_t(c)]);
            // Translates the parent from an index of the graph to one of this scope. If the parent
            // is the scope itself, it has no place in the list and becomes -1, outermost.
            scope.clusters.back().parent = content.placeOfCluster(graph.clusters[size_t(c)].parent);
        }
        for (const auto& [end, mention, inside] : content.items) {
            const bool isNode = end.kind == End::node;
            scope.sizes.push_back(isNode ? graph.nodes[size_t(end.index)].size : boxSize(end.index, inside));
            scope.groups.push_back(content.placeOfCluster(isNode ? graph.nodes[size_t(end.index)].cluster
                                                                 : graph.clusters[size_t(end.index)].parent));
        }
        return scope;
    }

    // Answers the graph's edges behind the links of the scope, then those behind its loops.
    std::vector<int> addEdges(Scope& work, const Content& content, int scope) const {
        std::vector<int> links, loops;
        for (int e = 0; e < int(graph.edges.size()); e++) {
            if (isDropped[size_t(e)]) continue;
            const Edge& edge = graph.edges[size_t(e)];
            // A line gets its route in the innermost scope around both ends. Further in, one of
            // them is not found; further out, both are the same box, which is neither a link nor a
            // loop here.
            const auto from = resolved(edge.from, scope), to = resolved(edge.to, scope);
            if (!from || !to) continue;
            if (*from != *to) {
                // Tells the layout that a line is meant for a whole crossed cluster, though it is
                // tied to a node or box in it. Nodes and boxes of scopes give -1.
                const auto clusterAt = [&](const End& end) {
                    return end.kind == End::cluster ? content.placeOfCluster(end.index) : -1;
                };
                // A length below 1 would allow both ends in one layer, and a negative weight would
                // push them apart.
                work.links.push_back({content.placeOfItem(*from), content.placeOfItem(*to), std::max(edge.length, 1),
                                      std::max(edge.weight, 0), edge.label, clusterAt(edge.from), clusterAt(edge.to)});
                links.push_back(e);
            } else if (from->kind == End::node && edge.from == edge.to) {
                work.loops.push_back({content.placeOfItem(*from), edge.label});
                loops.push_back(e);
            }
        }
        // Links before loops is the order in which layOutScope reads the routes of the layout; a
        // change here would hand routes to the wrong edges.
        links.insert(links.end(), loops.begin(), loops.end());
        return links;
    }

    QSizeF layOutScope(int scope, Direction direction) {
        const Content content = contentOf(scope, direction);
        Scope work = withoutLinks(content, direction);
        const std::vector<int> edges = addEdges(work, content, scope);

        Layout layout = bestLayout(work);
        for (size_t i = 0; i < content.items.size(); i++) {
            const auto& [end, mention, inside] = content.items[i];
            const QRectF& box = layout.nodes[i];
            (end.kind == End::node ? result.nodes : result.clusters)[size_t(end.index)] = box;
            if (end.kind == End::node) continue;
            // Centres the content under a wider title: content of 100 in a box of 160 begins 30
            // from the left. The value is relative to the surrounding scope; run() adds the rest.
            origin[size_t(end.index)] = {box.x() + (box.width() - inside.width()) / 2,
                                         box.y() + graph.clusters[size_t(end.index)].top()};
        }
        for (size_t i = 0; i < content.clusters.size(); i++) result.clusters[size_t(content.clusters[i])] = layout.clusters[i];
        for (size_t i = 0; i < edges.size(); i++) {
            result.edges[size_t(edges[i])] = std::move(layout.edges[i]);
            edgeScope[size_t(edges[i])] = scope;
        }
        return layout.size;
    }

    // Bands suit layers of an architecture, single links suit flows to and fro between clusters: whichever draws better.
    static Layout bestLayout(const Scope& scope) {
        const Ranks byLinks = rankByLinks(scope);
        auto plain = layOut(scope, byLinks, mostPlaces);
        if (scope.clusters.empty() || scope.sizes.empty()) {
            // Without clusters or places no second way of ranking is tried, so a failure is final.
            if (!plain) throw TooLarge();
            return std::move(plain->layout);
        }
        const Ranks inBands = rankInBands(scope);
        // Equal ranks with the same lines reversed would give the same drawing again, so the
        // second try is spared.
        if (plain && inBands.rank == byLinks.rank && inBands.reversed == byLinks.reversed) return std::move(plain->layout);
        auto bands = layOut(scope, inBands, plain ? mostPlacesForSecondTry : mostPlaces);
        if (!plain && !bands) throw TooLarge();
        // At equal cost the plain layout wins, which keeps the choice the same on each run.
        return std::move((plain && (!bands || plain->cost <= bands->cost) ? plain : bands)->layout);
    }

    // Held by reference, so the graph has to outlive the engine.
    const Graph& graph;
    std::vector<bool> isCrossed;                   // clusters that a line enters or leaves; the others are scopes
    std::vector<bool> isDropped;                   // edges
    std::vector<std::vector<int>> scopesAroundNode, scopesAroundCluster;   // innermost first; a scope is around itself
    std::vector<int> firstNode, firstCluster;      // in each cluster, at any depth
    // Set in layOutScope; stays -1 for edges that get no route.
    std::vector<int> edgeScope;
    std::vector<QPointF> origin;                   // of the content of each scope, in the scope around it
    Layout result;
};

}  // namespace

// Case and surrounding space do not count, so " Lr " gives right. Unknown or empty text gives no
// value, and the choice of a default is left to the caller.
std::optional<Direction> parseDirection(QStringView text) {
    const QString name = Mermaid::asciiLowercased(trim(text));
    if (name == u"tb" || name == u"td" || name == u"v") return Direction::down;
    if (name == u"bt" || name == u"^") return Direction::up;
    if (name == u"lr" || name == u">") return Direction::right;
    if (name == u"rl" || name == u"<") return Direction::left;
    return {};
}

Layout layOut(const Graph& graph) { return Engine(graph).run(); }

std::vector<Direction> directionsInside(const Graph& graph) { return Engine(graph).directions(); }

}  // namespace qorv::Layered
