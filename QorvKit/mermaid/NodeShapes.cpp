/*
 * Gives nodes their size, outline and drawing, depending on their shape. `boxSize` finds the box
 * that a label needs, and the box, once placed, is drawn by `drawNode` and yields through
 * `outline` the points at which lines end. These functions share the same proportions, such as the
 * slant of a polygon or the tilt of a cylinder. Whoever changes one of them has to change the
 * others, or labels stick out and lines end beside the shape.
 */
#include "mermaid/NodeShapes.h"

#include <QHash>

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid {

namespace {

constexpr double corner = 0.3, roundCorner = 0.78;             // radii, in units
constexpr double subroutineInset = 0.5, ringGap = 0.36;

// Grows ever more slowly with the width and stays below 25: a width of 100 gives 50 / 4.5 = 11.1.
double cylinderTilt(double width) { return (width / 2) / (2.5 + width / 50); }         // half the height of its top

// Relies on the order of the enum: `asymmetric` is the first polygon, and only polygons may follow
// it.
bool isPolygon(NodeShape shape) { return shape >= NodeShape::asymmetric; }

// With a unit of 10, a `rect` gets a radius of 3 and a `round` 7.8. Half the height turns the ends
// of a `stadium` into half circles.
double cornerRadius(const NodeBox& box, double unit) {
    if (box.shape == NodeShape::stadium) return box.rect.height() / 2;
    return box.shape == NodeShape::round ? roundCorner * unit : box.shape == NodeShape::subroutine ? 0 : corner * unit;
}

// The points go clockwise on the screen. Slants and tips depend on the height alone, so wide nodes
// keep the angles of narrow ones: a height of 40 gives a slant of 16 and a tip of 10.
Points polygon(NodeShape shape, const QRectF& r) {
    const double left = r.left(), right = r.right(), top = r.top(), bottom = r.bottom(), middle = r.center().y();
    const double slant = 0.4 * r.height(), tip = 0.25 * r.height();
    switch (shape) {
        // The last point lies inside the box and makes the notch on the left, so this outline
        // isn't convex.
        case NodeShape::asymmetric: return {r.topLeft(), r.topRight(), r.bottomRight(), r.bottomLeft(), {left + tip, middle}};
        case NodeShape::rhombus: return {{r.center().x(), top}, {right, middle}, {r.center().x(), bottom}, {left, middle}};
        case NodeShape::hexagon:
            return {{left + tip, top},     {right - tip, top},   {right, middle},
                    {right - tip, bottom}, {left + tip, bottom}, {left, middle}};
        case NodeShape::leanRight: return {{left + slant, top}, r.topRight(), {right - slant, bottom}, r.bottomLeft()};
        case NodeShape::leanLeft: return {r.topLeft(), {right - slant, top}, r.bottomRight(), {left + slant, bottom}};
        case NodeShape::trapezoid: return {{left + slant, top}, {right - slant, top}, r.bottomRight(), r.bottomLeft()};
        case NodeShape::invTrapezoid: return {r.topLeft(), r.topRight(), {right - slant, bottom}, {left + slant, bottom}};
        // Other shapes have no corners to list; callers ask `isPolygon` first.
        default: return {};
    }
}

// Half an ellipse from left to right (`up` above its middle line) as two curves; `forward` false draws it the other way.
void addHalfEllipse(MermaidPath& path, QPointF center, double rx, double ry, bool forward) {
    constexpr double k = 0.5522848;                // makes a cubic curve a quarter of a circle
    // The path must already stand at `start`, because a curve step holds only its end and its
    // control points. As y grows downwards, a negative `ry` gives the upper half.
    const double side = forward ? -1 : 1;
    const QPointF start = center + QPointF(side * rx, 0), middle = center + QPointF(0, ry), end = center - QPointF(side * rx, 0);
    path.steps.push_back({MermaidStep::curve, middle, start + QPointF(0, k * ry), middle + QPointF(side * k * rx, 0)});
    path.steps.push_back({MermaidStep::curve, end, middle - QPointF(side * k * rx, 0), end + QPointF(0, k * ry)});
}

void drawCylinder(Drawing& drawing, const QRectF& r, const MermaidPaint& fill, const Line& outline) {
    const double rx = r.width() / 2, ry = cylinderTilt(r.width());
    const QPointF top(r.center().x(), r.top() + ry), bottom(r.center().x(), r.bottom() - ry);
    const QPointF aside(rx, 0);
    // Runs over the top from left to right, down the right side and back along the bottom; closing
    // the path draws the left side.
    MermaidPath body{{{MermaidStep::move, top - aside}}};
    addHalfEllipse(body, top, rx, -ry, true);
    body.steps.push_back({MermaidStep::line, bottom + aside});
    addHalfEllipse(body, bottom, rx, ry, false);
    body.steps.push_back({MermaidStep::close});
    // The front rim of the top is a path of its own without a fill. It comes after the body, whose
    // fill would otherwise cover it.
    MermaidPath front{{{MermaidStep::move, top - aside}}};
    addHalfEllipse(front, top, rx, ry, true);
    drawing.add(body, fill, outline);
    drawing.add(front, {}, outline);
}

}  // namespace

// The comparison is exact, including case; an unknown name gives none and leaves the choice to the
// caller.
std::optional<NodeShape> shapeNamed(QStringView name) {
    using enum NodeShape;
    static const QHash<QString, NodeShape> shapes = {
        {"rect", rect}, {"rectangle", rect}, {"proc", rect}, {"process", rect}, {"rounded", round}, {"event", round},
        {"stadium", stadium}, {"pill", stadium}, {"terminal", stadium}, {"subroutine", subroutine}, {"subproc", subroutine},
        {"subprocess", subroutine}, {"fr-rect", subroutine}, {"framed-rectangle", subroutine}, {"cyl", cylinder},
        {"cylinder", cylinder}, {"db", cylinder}, {"database", cylinder}, {"circle", circle}, {"circ", circle},
        {"sm-circ", circle}, {"small-circle", circle}, {"start", circle}, {"dbl-circ", doubleCircle},
        {"double-circle", doubleCircle}, {"fr-circ", doubleCircle}, {"framed-circle", doubleCircle}, {"stop", doubleCircle},
        {"odd", asymmetric}, {"asymmetric", asymmetric}, {"diam", rhombus}, {"diamond", rhombus}, {"decision", rhombus},
        {"question", rhombus}, {"hex", hexagon}, {"hexagon", hexagon}, {"prepare", hexagon}, {"lean-r", leanRight},
        {"lean-right", leanRight}, {"in-out", leanRight}, {"lean-l", leanLeft}, {"lean-left", leanLeft}, {"out-in", leanLeft},
        {"trap-b", trapezoid}, {"trapezoid", trapezoid}, {"trapezoid-bottom", trapezoid}, {"priority", trapezoid},
        {"trap-t", invTrapezoid}, {"trapezoid-top", invTrapezoid}, {"inv-trapezoid", invTrapezoid}, {"manual", invTrapezoid}};
    const auto found = shapes.constFind(name.toString());
    return found == shapes.cend() ? std::nullopt : std::optional(*found);
}

// For a `doubleCircle` this is the outer ring. The radius must be the one `drawNode` uses, so that
// lines meet the visible corner.
Points NodeBox::outline(double unit) const {
    if (isPolygon(shape)) return polygon(shape, rect);
    if (shape == NodeShape::circle || shape == NodeShape::doubleCircle) {
        return ellipsePoints(rect.center(), rect.width() / 2, rect.height() / 2);
    }
    if (shape != NodeShape::cylinder) return roundedCorners(rect, cornerRadius(*this, unit));
    const double ry = cylinderTilt(rect.width());
    Points points;                                 // clockwise: the lower half, then the upper one
    // An ellipse around y = 0 is cut in two, and its halves are moved to the bottom and the top.
    // With a tilt of 10, y = 10 lands on the bottom edge and y = -10 on the top edge; the straight
    // sides arise between the halves.
    for (QPointF p : ellipsePoints({rect.center().x(), 0}, rect.width() / 2, ry)) {
        points.push_back({p.x(), p.y() >= 0 ? rect.bottom() - ry + p.y() : rect.top() + ry + p.y()});
    }
    return points;
}

// In a cylinder, the free room reaches from the lowest point of the front rim (two tilts below the
// top) to one tilt above the bottom. Its middle is half a tilt below that of the box.
QPointF NodeBox::labelCenter() const {
    return shape == NodeShape::cylinder ? rect.center() + QPointF(0, cylinderTilt(rect.width()) / 2) : rect.center();
}

QSizeF boxSize(NodeShape shape, QSizeF label, double unit) {
    const double padX = unit, padY = 0.6 * unit;
    const double width = label.width() + 2 * padX, height = label.height() + 2 * padY;
    // A circle around the label has to reach its corners, so its diameter starts from the
    // diagonal: a label of 40 by 30 needs 50 before padding.
    const double diagonal = std::hypot(label.width(), label.height());
    switch (shape) {
        case NodeShape::rect:
        case NodeShape::round: return {width, height};
        // The extra unit of width leaves half a unit on each side for the inner lines.
        case NodeShape::subroutine: return {width + padX, height};
        case NodeShape::cylinder: return {width, height + 2 * cylinderTilt(width)};
        case NodeShape::circle: return {diagonal + padY, diagonal + padY};
        case NodeShape::doubleCircle: return {diagonal + 2 * padY, diagonal + 2 * padY};
        case NodeShape::asymmetric:
        case NodeShape::hexagon: return {width + 0.25 * height, height};
        case NodeShape::leanRight:
        case NodeShape::leanLeft: return {width + 0.4 * height, height};
        case NodeShape::stadium:
        case NodeShape::trapezoid:
        case NodeShape::invTrapezoid: return {width + 0.5 * height, height};
        case NodeShape::rhombus: {                 // holds the label in its middle
            const double w = label.width() + padX, h = label.height() + padY;
            // The first line picks a height, the second the width at which a box of w by h just
            // touches the slanted sides. With w = 100 and h = 20, half the height is 35 and half
            // the width 50 / (1 - 20 / 70) = 70. `max` keeps the rhombus at least as wide as high.
            const double halfHeight = 0.12 * w + 1.15 * h;
            return {2 * std::max(halfHeight, 0.5 * w / (1 - h / (2 * halfHeight))), 2 * halfHeight};
        }
    }
    return {width, height};
}

void drawNode(Drawing& drawing, const NodeBox& box, const Look& look, double unit) {
    const auto& [fill, outline, text] = look;
    const auto& [shape, r] = box;
    if (isPolygon(shape)) return drawing.add(MermaidPolygon{polygon(shape, r)}, fill, outline);
    if (shape == NodeShape::cylinder) return drawCylinder(drawing, r, fill, outline);
    if (shape == NodeShape::circle || shape == NodeShape::doubleCircle) {
        const double rx = r.width() / 2, ry = r.height() / 2, gap = ringGap * unit;
        drawing.add(MermaidEllipse{r.center(), rx, ry}, fill, outline);
        // The inner ring has no fill, so the one of the outer ellipse shows through.
        if (shape == NodeShape::doubleCircle) drawing.add(MermaidEllipse{r.center(), rx - gap, ry - gap}, {}, outline);
        return;
    }
    drawing.add(MermaidBox{r, cornerRadius(box, unit)}, fill, outline);
    if (shape != NodeShape::subroutine) return;
    // Drawn after the box, whose fill would hide the lines.
    for (double x : {r.left() + subroutineInset * unit, r.right() - subroutineInset * unit}) {
        drawing.stroke({{x, r.top()}, {x, r.bottom()}}, outline);
    }
}

}  // namespace qorv::Mermaid
