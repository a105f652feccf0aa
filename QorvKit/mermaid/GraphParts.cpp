/*
 * Draws the parts that diagrams of boxes and lines share, and orders clusters for painting. The
 * title of a cluster depends on the finished routes: passing() finds where each piece of line
 * crosses the strip of the title, freeCenter() looks for the best gap between those stretches, and
 * drawClusterTitle() puts the title there or covers the lines.
 */
#include "mermaid/GraphParts.h"

#include <algorithm>
#include <numeric>

namespace qorv::Mermaid {

std::vector<int> outermostFirst(const std::vector<Layered::Cluster>& clusters) {
    std::vector<int> order(clusters.size()), depth(clusters.size(), 0);
    std::iota(order.begin(), order.end(), 0);
    for (size_t i = 0; i < clusters.size(); i++) {
        // The depth is the number of parents above; a chain has to end in a negative parent or
        // this never stops. Parents {1, -1, 1} give depths {1, 0, 1} and the order 1, 0, 2, as
        // equals keep their places.
        for (int parent = clusters[i].parent; parent >= 0; parent = clusters[size_t(parent)].parent) depth[i]++;
    }
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return depth[size_t(a)] < depth[size_t(b)]; });
    return order;
}

// Lines of the theme run over a cluster, so its colour gives way to them unless the author chose the text's too.
Look clusterLook(const Style& style) {
    Look look = lookOf(style, MermaidRole::clusterFill, MermaidRole::clusterStroke);
    if (style.color) return look;
    look.fill = look.fill.behindText();
    // Without a colour here drawClusterTitle() falls back to the role for text.
    look.text.reset();
    return look;
}

void drawCluster(Drawing& drawing, const QRectF& box, const Look& look, double unit) {
    drawing.group(box, 0.3 * unit, look.fill, look.outline);
}

namespace {

struct Stretch {                                   // from left to right
    double from = 0, to = 0;
};

// The part of a line at the height of a band, if it passes there.
std::optional<Stretch> passing(QPointF a, QPointF b, const QRectF& band) {
    if (a.y() > b.y()) std::swap(a, b);
    if (b.y() < band.top() || a.y() > band.bottom()) return {};
    // Only asked for when the line crosses an edge of the band, so its ends differ in height and a
    // level line causes no division by zero.
    const auto at = [&](double y) { return a.x() + (b.x() - a.x()) * (y - a.y()) / (b.y() - a.y()); };
    const double enters = a.y() < band.top() ? at(band.top()) : a.x(), leaves = b.y() > band.bottom() ? at(band.bottom()) : b.x();
    const auto [from, to] = std::minmax(enters, leaves);
    return to < band.left() || from > band.right() ? std::nullopt : std::optional(Stretch{from, to});
}

// The place in a band nearest to its middle that no line passes.
std::optional<double> freeCenter(const QRectF& band, double width, const std::vector<Layered::Route>& routes) {
    std::vector<Stretch> taken;
    for (const Layered::Route& route : routes) {
        for (size_t i = 1; i < route.points.size(); i++) {
            if (const auto stretch = passing(route.points[i - 1], route.points[i], band)) taken.push_back(*stretch);
        }
    }
    std::sort(taken.begin(), taken.end(), [](const Stretch& a, const Stretch& b) { return a.from < b.from; });
    // Closes the last gap. It may follow the sorting, since passing() drops stretches that begin
    // right of the band.
    taken.push_back({band.right(), band.right()});
    const double middle = band.center().x();
    std::optional<double> best;
    double free = band.left();
    for (const auto& [from, to] : taken) {
        if (from - free >= width) {
            // As near to the middle as the gap allows: in a band from 0 to 100 with a line at 50,
            // a width of 30 gets 35 on the left and 65 on the right. The left one wins the tie.
            const double center = std::clamp(middle, free + width / 2, from - width / 2);
            if (!best || std::abs(center - middle) < std::abs(*best - middle)) best = center;
        }
        // A stretch may end inside an earlier, wider one, so the edge must not move back.
        free = std::max(free, to);
    }
    return best;
}

}  // namespace

QRectF drawClusterTitle(Drawing& drawing, const Block& title, const QRectF& box, const Look& look,
                        const std::vector<Layered::Route>& routes, double unit) {
    if (title.isEmpty()) return {};
    // The width includes half a unit of air on each side; the answer below leaves it out.
    const double top = box.top() + 0.45 * unit, width = title.width + unit;
    const QRectF band(box.left() + 0.9 * unit - 3, top - 1, box.width() - 1.8 * unit + 6, title.height + 2);
    const auto free = freeCenter(band, width, routes);
    const double center = free.value_or(box.center().x());
    if (!free) drawing.ground({center - width / 2, band.top(), width, band.height()}, MermaidRole::background);
    drawing.text(title, center, top, MermaidAlign::middle, look.text.value_or(MermaidRole::text));
    return {center - title.width / 2, top, title.width, title.height};
}

Block lineLabel(const Label& label, const Fonts& fonts) { return fonts.block(label, 0.92 * fonts.size, 12.5 * fonts.size); }

Block lineLabel(const QString& text, const Fonts& fonts) { return lineLabel(parseLabel(text), fonts); }

// drawLineLabel() paints its ground at this size, so room reserved by it fits what is drawn.
QSizeF lineLabelSize(const Block& label, double unit) { return {label.width + 0.6 * unit, label.height + 0.24 * unit}; }

void drawLineLabel(Drawing& drawing, const Block& label, QPointF center, const MermaidPaint& color, double unit) {
    const QSizeF size = lineLabelSize(label, unit);
    drawing.ground({center - QPointF(size.width(), size.height()) / 2, size}, MermaidRole::edgeLabelBackground);
    drawing.centered(label, center, color);
}

// The box is not fitted to the text here; the caller has to size it.
void drawNote(Drawing& drawing, const Block& text, const QRectF& box) {
    drawing.add(MermaidBox{box, 2}, MermaidRole::noteFill, {MermaidRole::noteStroke, 1});
    drawing.centered(text, box.center(), MermaidRole::noteText);
}

}  // namespace qorv::Mermaid
