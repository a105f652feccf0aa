// What diagrams of boxes and lines draw alike: boxes with a title around parts of them, labels of lines, notes.

#pragma once

#include "mermaid/Drawing.h"
#include "mermaid/layered/Graph.h"

namespace qorv::Mermaid {

std::vector<int> outermostFirst(const std::vector<Layered::Cluster>&);         // so that inner boxes are painted over outer ones

Look clusterLook(const Style& = {});
void drawCluster(Drawing&, const QRectF&, const Look&, double unit);
// After the lines: where there is no place without one, the title covers them. Answers where it stands.
QRectF drawClusterTitle(Drawing&, const Block& title, const QRectF& box, const Look&, const std::vector<Layered::Route>&,
                        double unit);

// Labels of lines stand on a ground of their own.
Block lineLabel(const QString&, const Fonts&);
Block lineLabel(const Label&, const Fonts&);
QSizeF lineLabelSize(const Block&, double unit);
void drawLineLabel(Drawing&, const Block&, QPointF center, const MermaidPaint& color, double unit);

void drawNote(Drawing&, const Block&, const QRectF& box);

}  // namespace qorv::Mermaid
