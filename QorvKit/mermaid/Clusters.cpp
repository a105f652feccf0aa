/*
 * Paints the titled boxes around parts of a diagram and the labels that sit on its lines. Outer
 * boxes go first, since their fill would hide the inner ones; titles go after the lines, because
 * their place depends on the routes. Margins are multiples of `unit`.
 */
#include "mermaid/Clusters.h"

#include <algorithm>
#include <numeric>

namespace qorv::Mermaid {

std::vector<int> outermostFirst(const std::vector<Layered::Cluster>& clusters) {
    std::vector<int> order(clusters.size()), depth(clusters.size(), 0);
    std::iota(order.begin(), order.end(), 0);
    for (size_t i = 0; i < clusters.size(); i++) {
        for (int parent = clusters[i].parent; parent >= 0; parent = clusters[size_t(parent)].parent) depth[i]++;
    }
    // Parents -1, 0, -1 have the depths 0, 1, 0 and give the order 0, 2, 1; equally deep clusters
    // keep their sequence. A chain of parents must end in a negative index.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return depth[size_t(a)] < depth[size_t(b)]; });
    return order;
}

void drawCluster(Drawing& drawing, const QRectF& box, const ClusterLook& look, double unit) {
    drawing.add(MermaidBox{box, 0.3 * unit}, look.fill, look.outline);
}

void drawClusterTitle(Drawing& drawing, const Block& title, const QRectF& box, const ClusterLook& look,
                      const std::vector<Layered::Route>& routes, double unit) {
    if (title.isEmpty()) return;
    const double top = box.top() + 0.45 * unit, aside = 0.9 * unit + title.width / 2;
    const auto area = [&](double center) { return QRectF(center - title.width / 2 - 3, top - 1, title.width + 6, title.height + 2); };
    const auto isFree = [&](double center) {
        return std::none_of(routes.begin(), routes.end(), [&](const Layered::Route& r) { return touches(r.points, area(center)); });
    };
    // In the middle if no line crosses there, else 0.9 units in from the left edge, else from the
    // right.
    const double centers[] = {box.center().x(), box.left() + aside, box.right() - aside};
    const auto free = std::find_if(std::begin(centers), std::end(centers), isFree);
    const double center = free == std::end(centers) ? centers[0] : *free;
    // The background hides the lines, which would shine through a translucent fill alone; the fill
    // then gives the place the colour of its box again.
    if (free == std::end(centers)) {
        drawing.add(MermaidBox{area(center), 2}, MermaidRole::background);
        drawing.add(MermaidBox{area(center), 2}, look.fill);
    }
    drawing.text(title, center, top, MermaidAlign::middle, look.textColor.value_or(textPaintOn(look.fill).value_or(MermaidRole::text)));
}

QSizeF lineLabelSize(const Block& label, double unit) { return {label.width + 0.6 * unit, label.height + 0.24 * unit}; }

void drawLineLabel(Drawing& drawing, const Block& label, QPointF center, const MermaidPaint& color, double unit) {
    const QSizeF size = lineLabelSize(label, unit);
    const QRectF ground(center - QPointF(size.width(), size.height()) / 2, size);
    drawing.add(MermaidBox{ground, 2}, MermaidRole::edgeLabelBackground);
    drawing.centered(label, center, color);
}

}  // namespace qorv::Mermaid
