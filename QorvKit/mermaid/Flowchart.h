// Flowcharts: `flowchart LR`, nodes in many shapes, links, subgraphs.

#pragma once

#include "mermaid/DiagramText.h"
#include "mermaid/NodeShapes.h"
#include "mermaid/layered/Graph.h"

namespace qorv::Mermaid::Flowchart {

using Layered::Direction;

struct Node {
    QString id;
    Label label;
    NodeShape shape = NodeShape::rect;
    int subgraph = -1;                             // the innermost
    QStringList classes = {};
    Style style = {};
};

enum class Stroke { normal, thick, dotted, invisible };

struct Link {
    Layered::End from, to;                         // nodes or whole subgraphs
    Label label;
    Stroke stroke = Stroke::normal;
    Ends ends;
    int length = 1;
    Style style = {};
};

struct Subgraph {
    QString id;
    Label title;
    int parent = -1;
    std::optional<Direction> direction = {};
    QStringList classes = {};
    Style style = {};
};

struct Chart {
    Direction direction = Direction::down;
    std::vector<Node> nodes;                       // by first mention
    std::vector<Link> links;
    std::vector<Subgraph> subgraphs;
    ClassDefinitions classes;
};

Chart read(const NumberedLines&);                  // throws MermaidError
Drawing draw(const Chart&, const Fonts&);          // throws Layered::TooLarge

}  // namespace qorv::Mermaid::Flowchart
