// One scope of a graph: the top, or a cluster that no line enters or leaves. Its items are nodes and such clusters as boxes.
// The work on it goes from ranks over orders to coordinates.
//
// Until the last step everything stands in a frame of its own: layers follow each other along y, items of a layer along x.
// For `right` and `left` all sizes are swapped meanwhile.

#pragma once

#include "mermaid/layered/Graph.h"

#include <QtGlobal>

namespace qorv::Layered {

struct Link {                                      // between two different items
    int from = 0, to = 0;
    int length = 1, weight = 1;
    std::optional<QSizeF> label = {};
    int fromCluster = -1, toCluster = -1;          // an end that is a whole cluster; the item is the first one in it
};

struct Loop {                                      // from an item to itself
    int item = 0;
    std::optional<QSizeF> label = {};
};

struct Scope {
    Direction direction = Direction::down;
    Spacing spacing;
    std::vector<QSizeF> sizes;                     // of the items
    std::vector<int> groups;                       // the innermost of `clusters` around each item
    std::vector<Cluster> clusters;
    std::vector<Link> links;
    std::vector<Loop> loops;

    bool isSideways() const { return direction == Direction::right || direction == Direction::left; }
    std::vector<int> enclosing(int cluster) const {        // itself first, the outermost last
        std::vector<int> result;
        for (; cluster >= 0; cluster = clusters[size_t(cluster)].parent) result.push_back(cluster);
        return result;
    }
};

// Linked items are at least two ranks apart, so that each line has a rank in its middle for its label.
struct Ranks {
    std::vector<int> rank;                         // of the items
    std::vector<bool> reversed;                    // links that run against the ranks
};

// The nodes of all layers: items, the places where lines pass a layer, and both sides of each cluster on each of its ranks.
struct Places {
    enum Kind : quint8 { item, bend, label, leftBorder, rightBorder };

    std::vector<double> w, h;
    std::vector<Kind> kind;
    std::vector<int> group;                        // the innermost cluster
    std::vector<int> rank;
    std::vector<std::vector<int>> up, down;        // neighbours on the next ranks
    std::vector<double> loopRoom;                  // kept free on the right for lines to itself
    std::vector<double> extra;                     // widens a cluster for its title

    int count() const { return int(kind.size()); }
    bool isBorder(int place) const { return kind[size_t(place)] == leftBorder || kind[size_t(place)] == rightBorder; }
    int add(Kind newKind, QSizeF size, int newGroup, int newRank) {
        w.push_back(size.width());
        h.push_back(size.height());
        kind.push_back(newKind);
        group.push_back(newGroup);
        rank.push_back(newRank);
        up.emplace_back();
        down.emplace_back();
        loopRoom.push_back(0);
        extra.push_back(0);
        return count() - 1;
    }
    void join(int upper, int lower) {
        down[size_t(upper)].push_back(lower);
        up[size_t(lower)].push_back(upper);
    }
};

using Layers = std::vector<std::vector<int>>;      // places from left to right, for each rank
std::vector<int> positionsIn(const Layers&, int count);        // of each place in its layer

struct RankSpan {                                  // of a cluster
    int first = 0, last = 0;
};

}  // namespace qorv::Layered
