// Boxes with a title around parts of a diagram: subgraphs, namespaces.

#pragma once

#include "mermaid/Drawing.h"
#include "mermaid/layered/Graph.h"

namespace qorv::Mermaid {

std::vector<int> outermostFirst(const std::vector<Layered::Cluster>&);         // so that inner boxes are painted over outer ones

struct ClusterLook {
    MermaidPaint fill = MermaidRole::clusterFill;
    Line outline = {.paint = MermaidRole::clusterStroke};
    std::optional<MermaidPaint> textColor = {};    // none: whatever is readable
};
void drawCluster(Drawing&, const QRectF&, const ClusterLook&, double unit);
// After the lines: where there is no place without one, the title covers them.
void drawClusterTitle(Drawing&, const Block& title, const QRectF& box, const ClusterLook&, const std::vector<Layered::Route>&, double unit);

// A label of a line, on a ground of its own.
QSizeF lineLabelSize(const Block&, double unit);
void drawLineLabel(Drawing&, const Block&, QPointF center, const MermaidPaint& color, double unit);

}  // namespace qorv::Mermaid
