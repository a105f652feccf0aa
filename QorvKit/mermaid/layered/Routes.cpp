#include "mermaid/layered/Routes.h"

#include <algorithm>
#include <cmath>

namespace qorv::Layered {

namespace {

constexpr double clearance = 3;                    // between a line and a box that it passes
constexpr double labelGap = 4;                     // around the labels of lines from an item to itself

// Near a bend, on its longer side: else the curve would cut the corner so widely that nothing is left of the short one, and an
// arrow there would stand across its line.
QPointF beside(QPointF bend, QPointF next, double leg) {
    const QPointF way = next - bend;
    const double length = std::hypot(way.x(), way.y());
    const double near = 2.5 * leg;
    return bend + way * (length > 2 * near ? near / length : 0.5);
}

}  // namespace

Routing::Routing(const Places& places, const Layers& layers, const std::vector<double>& x, const Rows& rows)
    : places(places), x(x), rows(rows) {
    for (const std::vector<int>& layer : layers) {
        std::vector<int>& own = items.emplace_back();
        std::copy_if(layer.begin(), layer.end(), std::back_inserter(own),
                     [&](int p) { return places.kind[size_t(p)] == Places::item; });
    }
}

bool Routing::isBlocked(int rank, int except, QPointF from, QPointF to) const {
    const std::vector<int>& row = items[size_t(rank)];
    const auto [left, right] = std::minmax({from.x(), to.x()});
    const auto first = std::partition_point(row.begin(), row.end(), [&, left = left](int item) {
        return x[size_t(item)] + places.w[size_t(item)] / 2 + clearance < left;
    });
    for (auto item = first; item != row.end(); ++item) {
        const double halfWidth = places.w[size_t(*item)] / 2 + clearance, halfHeight = places.h[size_t(*item)] / 2 + clearance;
        const QPointF at = center(*item);
        if (at.x() - halfWidth > right) return false;
        if (*item == except) continue;
        if (Mermaid::touches(from, to, QRectF(at.x() - halfWidth, at.y() - halfHeight, 2 * halfWidth, 2 * halfHeight)))
            return true;
    }
    return false;
}

// Where a line that has to bend leaves the side of an item: towards its next place, but not at a corner.
double Routing::port(int place, QPointF toward, double y) const {
    const QPointF own = center(place);
    if (places.kind[size_t(place)] != Places::item) return own.x();
    const double width = places.w[size_t(place)];
    const double reach = std::max(0.0, width / 2 - std::min(12.0, 0.2 * width));
    const double way = toward.y() - own.y();
    const double part = std::abs(way) > 0.001 ? (y - own.y()) / way : 0;
    return own.x() + std::clamp((toward.x() - own.x()) * part, -reach, reach);
}

// Straight from place to place; a step that would cut through a neighbour first leaves its own layer upright.
Route Routing::along(const std::vector<int>& path) const {
    Route route{{center(path[0])}};
    std::vector<size_t> centers = {0};             // of the places, among its points
    const auto inside = [&](int place) {           // how far the upright part reaches into an item
        const double height = places.h[size_t(place)];
        return height / 2 - std::min(height / 4, 4.0);
    };
    for (size_t i = 0; i + 1 < path.size(); i++) {
        const int upper = path[i], lower = path[i + 1];
        const int upperRank = places.rank[size_t(upper)], lowerRank = places.rank[size_t(lower)];
        const QPointF from = center(upper), to = center(lower);
        const double bottom = rows.bottom(upperRank), top = rows.top(lowerRank), gap = std::max(top - bottom, 0.0);
        const bool isCurvedAbove = isBlocked(upperRank, upper, from, to), isCurvedBelow = isBlocked(lowerRank, lower, from, to);
        const double leg = (isCurvedAbove && isCurvedBelow ? 0.4 : 0.7) * gap;
        const QPointF leaving(port(upper, to, bottom), bottom + leg), arriving(port(lower, from, top), top - leg);
        if (isCurvedAbove) {
            const double start = places.kind[size_t(upper)] == Places::item ? from.y() + inside(upper) : bottom;
            const QPointF next = isCurvedBelow ? arriving : to;
            route.points.insert(route.points.end(), {{leaving.x(), start}, leaving, beside(leaving, next, leg)});
        }
        if (isCurvedBelow) {
            const double end = places.kind[size_t(lower)] == Places::item ? to.y() - inside(lower) : top;
            const QPointF previous = isCurvedAbove ? leaving : from;
            route.points.insert(route.points.end(), {beside(arriving, previous, leg), arriving, {arriving.x(), end}});
        }
        centers.push_back(route.points.size());
        route.points.push_back(to);
        if (places.kind[size_t(lower)] == Places::label) route.label = to;
    }
    for (size_t i = path.size() - 2; i > 0; i--) {
        if (places.kind[size_t(path[i])] == Places::label) leadThrough(route.points, centers[i], path, i);
    }
    return route;
}

// A curve cuts the corner at a label that it turns at. Where it would pass far from it, it goes upright through it.
void Routing::leadThrough(Points& points, size_t at, const std::vector<int>& path, size_t label) const {
    const QPointF before = points[at - 1], own = points[at], next = points[at + 1];
    const double cut = std::abs(before.x() + next.x() - 2 * own.x()) / 6, half = places.h[size_t(path[label])] / 2;
    const QPointF above = own - QPointF(0, half), below = own + QPointF(0, half);
    const auto isFree = [&](int other, QPointF from, QPointF to) {
        return !isBlocked(places.rank[size_t(path[label])], path[label], from, to) &&
               !isBlocked(places.rank[size_t(other)], other, from, to);
    };
    const double reach = places.w[size_t(path[label])] / 2 + 10;
    if (cut < reach || !isFree(path[label - 1], before, above) ||
        !isFree(path[label + 1], below, next))
        return;
    points.insert(points.begin() + long(at) + 1, {below, beside(below, next, half)});
    points.insert(points.begin() + long(at), {beside(above, before, half), above});
}

// They leave an item upright, with room for arrows, and each further one reaches further out. Their labels stand in a column
// beside the last one.
std::vector<Route> Routing::loops(const Scope& scope) const {
    struct Loops {
        int count = 0, drawn = 0;
        double labels = 0;                         // the height of the column
        double next = 0;
    };
    std::vector<Loops> all(scope.sizes.size());
    const auto labelSize = [&](const Loop& loop) { return scope.isSideways() ? loop.label->transposed() : *loop.label; };
    for (const Loop& loop : scope.loops) {
        Loops& own = all[size_t(loop.item)];
        own.count++;
        if (loop.label) own.labels += labelSize(loop).height() + labelGap;
    }
    std::vector<Route> routes;
    for (const Loop& loop : scope.loops) {
        Loops& own = all[size_t(loop.item)];
        const QPointF at = center(loop.item);
        const double w = places.w[size_t(loop.item)], h = places.h[size_t(loop.item)];
        own.drawn++;
        const double reach = own.drawn * scope.spacing.loop, right = at.x() + w / 2 + reach;
        const double halfHeight = 0.3 * h * (1 + 0.4 * (2 * own.drawn - own.count - 1) / own.count);
        const double bend = right - 0.4 * scope.spacing.loop, top = at.y() - halfHeight, bottom = at.y() + halfHeight;
        Route route{{{at.x(), top}, {bend, top}, {right, top}, {right, bottom}, {bend, bottom}, {at.x(), bottom}}};
        if (loop.label) {
            const QSizeF size = labelSize(loop);
            const double beside = at.x() + w / 2 + own.count * scope.spacing.loop + labelGap;
            route.label = QPointF(beside + size.width() / 2, at.y() - own.labels / 2 + own.next + (size.height() + labelGap) / 2);
            own.next += size.height() + labelGap;
        }
        routes.push_back(route);
    }
    return routes;
}

}  // namespace qorv::Layered
