// The outlines that a node of a flowchart can have. `unit` is the size of its text.

#pragma once

#include "mermaid/Drawing.h"

namespace qorv::Mermaid {

enum class NodeShape {
    rect, round, stadium, subroutine, cylinder, circle, doubleCircle,
    asymmetric, rhombus, hexagon, leanRight, leanLeft, trapezoid, invTrapezoid,
};

std::optional<NodeShape> shapeNamed(QStringView);              // as in `@{ shape: diamond }`

struct NodeBox {
    NodeShape shape = NodeShape::rect;
    QRectF rect = {};

    Points outline(double unit) const;             // where lines end
    QPointF labelCenter() const;
};
QSizeF boxSize(NodeShape, QSizeF label, double unit);          // around a label
void drawNode(Drawing&, const NodeBox&, const Look&, double unit);

}  // namespace qorv::Mermaid
