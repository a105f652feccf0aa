// Entity-relationship diagrams: tables with their columns, and how many rows of one belong to how many of another.

#pragma once

#include "mermaid/DiagramText.h"
#include "mermaid/Drawing.h"
#include "mermaid/layered/Graph.h"

namespace qorv::Mermaid::ErDiagram {

using Layered::Direction;

struct Attribute {
    QString type, name;
    QStringList keys;                              // PK, FK, UK
    QString comment;
    bool operator==(const Attribute&) const = default;
};

struct Entity {
    QString id;
    QString name;                                  // the id, until it gets one
    std::vector<Attribute> attributes = {};
    QStringList classes = {};
    Style style = {};
};

struct Relationship {                              // between indices of entities
    int from = 0, to = 0;
    Ends ends;
    bool isIdentifying = true;                     // a solid line
    QString label;
};

struct Model {
    Direction direction = Direction::down;
    std::vector<Entity> entities;
    std::vector<Relationship> relationships;
    ClassDefinitions classes;
};

Model read(const NumberedLines&);                  // throws MermaidError
Drawing draw(const Model&, const Fonts&);          // throws Layered::TooLarge

// Where the lines of each side of a box end: near `wanted`, but apart.
std::vector<double> spread(std::vector<double> wanted, double from, double to, double gap);

}  // namespace qorv::Mermaid::ErDiagram
