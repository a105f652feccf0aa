// Places the nodes, clusters and lines of a graph in layers, so that lines run one way and cross little.
//
// Everything is referred to by its index; -1 is none. The same graph always gives the same layout: ties go by index, and
// limits count steps, never time.

#pragma once

#include "mermaid/Outlines.h"

#include <QSizeF>
#include <QStringView>

#include <optional>
#include <vector>

namespace qorv::Layered {

using Mermaid::Points;

enum class Direction { down, up, right, left };
std::optional<Direction> parseDirection(QStringView);              // "TB", "td", "LR", …

struct End {                                       // of a line: a node, or a whole cluster
    enum Kind { node, cluster } kind = node;
    int index = 0;
    bool operator==(const End&) const = default;
};

struct Node {
    QSizeF size;
    int cluster = -1;                              // the innermost
};

struct Edge {
    End from, to;
    int length = 1;                                // least distance in layers
    int weight = 1;                                // how strongly it pulls its ends together
    std::optional<QSizeF> label = {};
};

struct Cluster {
    int parent = -1;
    std::optional<Direction> direction = {};       // counts when no line crosses its border
    QSizeF title = {};
    double padding = 0;
    double top() const { return title.height() > 0 ? 1.5 * padding + title.height() : padding; }
};

struct Spacing {
    double nodes = 0, ranks = 0;                   // between neighbours in a layer, and between layers
    double edges = 0;                              // around a line that passes a layer
    double loop = 0;                               // room for each line from a node to itself
};

struct Graph {
    Direction direction = Direction::down;
    Spacing spacing;
    std::vector<Node> nodes;
    std::vector<Edge> edges;
    std::vector<Cluster> clusters;
};

struct Route {
    Points points;                                 // from centre to centre; none: the line is not drawn
    std::optional<QPointF> label = {};             // its centre
};

struct Layout {
    QSizeF size;
    std::vector<QRectF> nodes, clusters;
    std::vector<Route> edges;
};

struct TooLarge {};                                // thrown: the lines would take too many layers

Layout layOut(const Graph&);
std::vector<Direction> directionsInside(const Graph&);         // of each cluster: its own counts only when no line crosses it

}  // namespace qorv::Layered
