/*
 * Geometry for the lines between shapes: it makes outlines as closed lists of points, cuts routes
 * off where they leave an outline, and shortens their ends. A route is usually clipped against the
 * outlines of both its nodes, then shortened to make room for what stands at its ends. Both steps
 * work on one end only and reverse the route to reach the other.
 */
#include "mermaid/Outlines.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace qorv::Mermaid {

namespace {

// Counts the sides that a ray to the right crosses; an odd number means inside. Horizontal sides
// are skipped by the first test, so the division never has a zero divisor.
bool isInside(const Points& outline, QPointF p) {
    bool inside = false;
    for (size_t i = 0; i < outline.size(); i++) {
        const QPointF a = outline[i], b = outline[(i + 1) % outline.size()];
        if ((a.y() > p.y()) == (b.y() > p.y())) continue;
        if (p.x() < a.x() + (p.y() - a.y()) / (b.y() - a.y()) * (b.x() - a.x())) inside = !inside;
    }
    return inside;
}

// Where a line leaves an outline for the last time.
std::optional<QPointF> lastCrossing(const Points& outline, QPointF from, QPointF to) {
    // The tolerance keeps a line that passes exactly through a corner from slipping between two
    // sides.
    constexpr double near = 1e-4;
    const QPointF way = to - from;
    double last = -1;
    for (size_t i = 0; i < outline.size(); i++) {
        const QPointF start = outline[i], side = outline[(i + 1) % outline.size()] - start, between = start - from;
        const double divisor = way.x() * side.y() - way.y() * side.x();
        if (std::abs(divisor) < 1e-9) continue;
        // `t` is the position on the line and `u` the one on the side, both from 0 to 1. The
        // largest `t` wins, since a line can cross an outline with a notch more than once.
        const double t = (side.y() * between.x() - side.x() * between.y()) / divisor;
        const double u = (way.y() * between.x() - way.x() * between.y()) / divisor;
        if (t < -near || t > 1 + near || u < -near || u > 1 + near) continue;
        last = std::max(last, t);
    }
    return last < -near ? std::nullopt : std::optional(from + last * way);
}

void clipStart(Points& route, const Points& outline) {
    if (route.size() < 2 || outline.size() < 3) return;
    const auto outside = std::find_if(route.begin(), route.end(), [&](QPointF p) { return !isInside(outline, p); });
    // A route that starts outside or never gets out stays as it is.
    if (outside == route.begin() || outside == route.end()) return;
    const auto crossing = lastCrossing(outline, *(outside - 1), *outside);
    if (!crossing) return;
    *(outside - 1) = *crossing;
    // The last point inside has become the crossing; those before it would lie under the shape.
    route.erase(route.begin(), outside - 1);
}

void shortenEnd(Points& route, double by) {
    if (route.size() < 2 || by <= 0) return;
    QPointF& last = route.back();
    const QPointF before = route[route.size() - 2];
    const double length = std::hypot(before.x() - last.x(), before.y() - last.y());
    // Takes at most nine tenths of the last piece, so that it keeps its direction: a piece of 10
    // shortened by 12 loses 9.
    last += std::min(by, 0.9 * length) * direction(last, before);
}

}  // namespace

Points corners(const QRectF& r) { return {r.topLeft(), r.topRight(), r.bottomRight(), r.bottomLeft()}; }

Points roundedCorners(const QRectF& r, double radius) {
    // Limits the radius to half the shorter side; what remains below 0.5 is drawn as plain
    // corners.
    radius = std::min({radius, r.width() / 2, r.height() / 2});
    if (radius < 0.5) return corners(r);
    const QRectF inner = r.adjusted(radius, radius, -radius, -radius);
    const QPointF centers[] = {inner.topRight(), inner.bottomRight(), inner.bottomLeft(), inner.topLeft()};
    Points points;
    for (int corner = 0; corner < 4; corner++) {
        for (int i = 0; i <= 4; i++) {
            // Each corner takes five points over a quarter turn, clockwise from the top right,
            // which starts at -90 degrees.
            const double angle = std::numbers::pi / 2 * (corner - 1 + i / 4.0);
            points.push_back(centers[corner] + radius * QPointF(std::cos(angle), std::sin(angle)));
        }
    }
    return points;
}

Points ellipsePoints(QPointF center, double rx, double ry) {
    Points points;
    for (int i = 0; i < 48; i++) {
        const double angle = 2 * std::numbers::pi * i / 48;
        points.push_back(center + QPointF(rx * std::cos(angle), ry * std::sin(angle)));
    }
    return points;
}

Points clipped(Points route, const Points& startOutline, const Points& endOutline) {
    clipStart(route, startOutline);
    std::reverse(route.begin(), route.end());
    clipStart(route, endOutline);
    std::reverse(route.begin(), route.end());
    return route;
}

Points shortened(Points route, double atStart, double atEnd) {
    shortenEnd(route, atEnd);
    std::reverse(route.begin(), route.end());
    shortenEnd(route, atStart);
    std::reverse(route.begin(), route.end());
    return route;
}

QPointF direction(QPointF from, QPointF to) {
    const QPointF way = to - from;
    const double length = std::hypot(way.x(), way.y());
    // Points that coincide have no direction; downwards stands in and avoids a division by zero.
    return length < 1e-4 ? QPointF(0, 1) : way / length;
}

bool touches(QPointF from, QPointF to, const QRectF& r) {
    const double dx = to.x() - from.x(), dy = to.y() - from.y();
    const std::pair<double, double> sides[] = {
        {-dx, from.x() - r.left()}, {dx, r.right() - from.x()}, {-dy, from.y() - r.top()}, {dy, r.bottom() - from.y()}};
    // The part of the line within the sides looked at so far. From (0, 5) to (10, 5), a rect with
    // x from 4 to 6 narrows it to 0.4 to 0.6. Touching an edge counts, as only `enters > leaves`
    // fails.
    double enters = 0, leaves = 1;
    for (const auto& [speed, distance] : sides) {
        // A line parallel to a side and beyond it can't be brought in by any position.
        if (speed == 0 && distance < 0) return false;
        if (speed < 0) enters = std::max(enters, distance / speed);
        if (speed > 0) leaves = std::min(leaves, distance / speed);
        if (enters > leaves) return false;
    }
    return true;
}

void Extent::add(QPointF p) {
    left = std::min(left, p.x());
    right = std::max(right, p.x());
    top = std::min(top, p.y());
    bottom = std::max(bottom, p.y());
}

// Two opposite corners are enough, even for a rect with negative sizes, because each point is
// compared with all four limits.
void Extent::add(const QRectF& rect) {
    add(rect.topLeft());
    add(rect.bottomRight());
}

}  // namespace qorv::Mermaid
