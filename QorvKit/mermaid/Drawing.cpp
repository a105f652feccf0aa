/*
 * Collects shapes in the order in which they are painted, and breaks edges, markers and blocks of
 * text down into plain geometry. An edge is a shortened, smoothed path with its markers laid over
 * it. Coordinates may lie anywhere, even below zero, until `framed` measures all shapes and moves
 * them inside the margin. `title` measures in the same way, so it has to come after the shapes it
 * stands above. A group must be added before the grounds that are to look like it.
 */
#include "mermaid/Drawing.h"

#include "platform/text/text.h"

#include <algorithm>
#include <cmath>

namespace qorv::Mermaid {

namespace {

constexpr double margin = 8;

// A quarter turn that keeps the length: (1, 0) becomes (0, 1).
QPointF leftOf(QPointF direction) { return {-direction.y(), direction.x()}; }

// How far the line ends before the tip, so that it does not shine through the marker.
double inset(Marker marker, double size) {
    // The numbers follow the shapes in `Drawing::marker`: a triangle is 1.3 sizes long, a diamond
    // 2, and a circle ends at 0.4 + 0.4 = 0.8. An arrow is 1 long but takes only 0.9, so that the
    // line reaches a little into it and no gap shows. For the others the line runs on to the tip.
    // Change both places together.
    switch (marker) {
        case Marker::arrow: return 0.9 * size;
        case Marker::circle:
        case Marker::lollipop: return 0.8 * size;
        case Marker::triangle: return 1.3 * size;
        case Marker::diamond:
        case Marker::hollowDiamond: return 2 * size;
        default: return 0;
    }
}

// A uniform B-spline: it begins and ends at the first and last point and passes near the others.
MermaidPath smoothPath(const Points& points) {
    MermaidPath path;
    if (points.empty()) return path;
    path.steps.push_back({MermaidStep::move, points[0]});
    if (points.size() > 2) {
        // This is where the first piece of the spline starts when the first point counts as its
        // own predecessor. For points at 0, 6 and 12 the path goes straight to 1, curves to 6 and
        // then to 11, and ends with a straight line to 12.
        path.steps.push_back({MermaidStep::line, (5 * points[0] + points[1]) / 6});
        for (size_t i = 0; i + 1 < points.size(); i++) {
            // At the last piece there is no point after `b`, so the last point is used twice.
            const QPointF a = points[i], b = points[i + 1], c = points[std::min(i + 2, points.size() - 1)];
            path.steps.push_back({MermaidStep::curve, (a + 4 * b + c) / 6, (2 * a + b) / 3, (a + 2 * b) / 3});
        }
    }
    if (points.size() > 1) path.steps.push_back({MermaidStep::line, points.back()});
    return path;
}

// Control points count too: the curve never leaves the box around them.
struct Measuring {
    Extent& extent;
    void operator()(const MermaidBox& box) const { extent.add(box.rect); }
    void operator()(const MermaidEllipse& e) const {
        extent.add(QRectF(e.center.x() - e.rx, e.center.y() - e.ry, 2 * e.rx, 2 * e.ry));
    }
    void operator()(const MermaidPolygon& polygon) const {
        for (QPointF p : polygon.points) extent.add(p);
    }
    void operator()(const MermaidPath& path) const {
        for (const MermaidStep& step : path.steps) {
            // A closing step has no point of its own; its `to` would stretch the box for nothing.
            if (step.kind != MermaidStep::close) extent.add(step.to);
            if (step.kind != MermaidStep::curve) continue;
            extent.add(step.leaving);
            extent.add(step.arriving);
        }
    }
    void operator()(const MermaidText& text) const {
        // `x` is the anchor of the text and not its left edge: a text 40 wide at x = 100 reaches
        // from 80 to 120 when it is centred, and from 60 to 100 when it ends there.
        const double left = text.align == MermaidAlign::start    ? 0
                            : text.align == MermaidAlign::middle ? text.width() / 2
                                                                 : text.width();
        extent.add(QRectF(text.x - left, text.y, text.width(), double(text.lines.size()) * text.lineHeight));
    }
};

// Shifts the points of a geometry and leaves its sizes and radii alone. Control points move with
// the steps, or curves would change their form.
struct Moving {
    QPointF by;
    void operator()(MermaidBox& box) const { box.rect.translate(by); }
    void operator()(MermaidEllipse& ellipse) const { ellipse.center += by; }
    void operator()(MermaidPolygon& polygon) const {
        for (QPointF& p : polygon.points) p += by;
    }
    void operator()(MermaidPath& path) const {
        for (MermaidStep& step : path.steps) {
            step.to += by;
            step.leaving += by;
            step.arriving += by;
        }
    }
    void operator()(MermaidText& text) const {
        text.x += by.x();
        text.y += by.y();
    }
};

bool isOfOneStyle(const Block& block) {
    // Needs a first line with at least one run, which `Drawing::text` makes sure of. A later line
    // without runs makes the answer false, so such a block is drawn run by run.
    const Span& first = block.lines[0].runs[0].span;
    return std::all_of(block.lines.begin(), block.lines.end(), [&](const BlockLine& line) {
        return line.runs.size() == 1 && line.runs[0].span.bold == first.bold && line.runs[0].span.italic == first.italic;
    });
}

}  // namespace

Look lookOf(const Style& style, MermaidRole fill, MermaidRole stroke) {
    Look look{style.fill.value_or(fill),
              {style.stroke.value_or(stroke), style.strokeWidth.value_or(1), style.dash.value_or(std::vector<double>())}};
    // The author's text colour comes first. Otherwise a fixed fill chooses one that can be read on
    // it, and a fill by role leaves the choice open.
    look.text = style.color ? style.color : textPaintOn(look.fill);
    return look;
}

void Drawing::add(MermaidGeometry geometry, const MermaidPaint& fill, const Line& outline) {
    shapes.push_back(
        {std::move(geometry), fill, outline.width > 0 ? outline.paint : MermaidPaint(), outline.width, outline.dash});
}

void Drawing::group(const QRectF& box, double radius, const MermaidPaint& fill, const Line& outline) {
    add(MermaidBox{box, radius}, fill, outline);
    groups.push_back({box, fill});
}

void Drawing::ground(const QRectF& place, MermaidRole paper) {
    add(MermaidBox{place, 2}, paper);
    // The paper lies below because a group's fill may be translucent. The fills then follow in the
    // order in which the groups were added, so nested groups add up as they do around the text. A
    // group that holds only a part of the place is left out.
    for (const auto& [box, fill] : groups) {
        if (box.contains(place)) add(MermaidBox{place, 2}, fill);
    }
}

void Drawing::stroke(const Points& points, const Line& line) {
    MermaidPath path;
    for (QPointF p : points) path.steps.push_back({path.steps.empty() ? MermaidStep::move : MermaidStep::line, p});
    add(std::move(path), {}, line);
}

void Drawing::text(const Block& block, double x, double y, MermaidAlign align, const MermaidPaint& paint, bool underline) {
    if (block.isEmpty() || block.lines[0].runs.empty()) return;
    MermaidText text{.x = x, .y = y, .align = align, .size = block.size, .lineHeight = block.lineHeight,
                     .underline = underline};
    // A block in one style stays a single shape with all its lines, and the anchor does the
    // aligning. A mixed one needs a shape for each run.
    if (isOfOneStyle(block)) {
        for (const BlockLine& line : block.lines) {
            text.lines.append(line.runs[0].span.text);
            text.widths.push_back(line.width);
        }
        text.bold = block.lines[0].runs[0].span.bold;
        text.italic = block.lines[0].runs[0].span.italic;
        add(text, paint);
        return;
    }
    text.align = MermaidAlign::start;
    for (const BlockLine& line : block.lines) {
        // Each run is placed by hand from the left end of its line. A centred line of width 50 at
        // x = 100, with runs of 30 and 20, starts at 75, and its second run at 105.
        text.x = align == MermaidAlign::start ? x : align == MermaidAlign::middle ? x - line.width / 2 : x - line.width;
        for (const Run& run : line.runs) {
            text.lines = {run.span.text};
            text.widths = {run.width};
            text.bold = run.span.bold;
            text.italic = run.span.italic;
            add(text, paint);
            text.x += run.width;
        }
        text.y += block.lineHeight;
    }
}

void Drawing::centered(const Block& block, QPointF center, const MermaidPaint& paint) {
    text(block, center.x(), center.y() - block.height / 2, MermaidAlign::middle, paint);
}

void Drawing::edge(const Points& route, const Ends& ends, const Line& line, double markerSize) {
    // One point gives no direction for a marker.
    if (route.size() < 2) return;
    // Markers grow more slowly than their line: a width of 1 gives 0.97 times the size, a width of
    // 4 gives 1.33, and from about 4.6 on it stays at 1.4.
    const double size = markerSize * std::min(1.4, 0.85 + 0.12 * line.width);
    add(smoothPath(shortened(route, inset(ends.start, size), inset(ends.end, size))), {}, line);
    // Tips and directions come from the full route, since the shortened one no longer reaches the
    // tip. The markers are added after the path and so cover it.
    marker(ends.end, route.back(), direction(route[route.size() - 2], route.back()), size, line);
    marker(ends.start, route[0], direction(route[1], route[0]), size, line);
}

void Drawing::marker(Marker marker, QPointF tip, QPointF way, double s, const Line& edge) {
    // Places are given in marker sizes, backwards from the tip and to the side; `way` points
    // towards the tip and has length 1. With the tip at (100, 50), way (1, 0) and size 10, at(1,
    // 0.42) is (90, 54.2).
    const auto at = [&](double back, double aside) { return tip - back * s * way + aside * s * leftOf(way); };
    // Leaves out the dash, so that the markers of a dashed line are drawn solid.
    const auto outline = [&](double width) { return Line{edge.paint, width}; };
    const auto ring = [&](double back, double radius, const MermaidPaint& fill, double width) {
        add(MermaidEllipse{at(back, 0), radius * s, radius * s}, fill, outline(width));
    };
    const auto bar = [&](double back) { stroke({at(back, 0.6), at(back, -0.6)}, outline(edge.width)); };
    const auto foot = [&] {
        for (double aside : {-0.65, 0.0, 0.65}) stroke({at(1.2, 0), at(0, aside)}, outline(edge.width));
    };
    // Filled with the background, and not left empty, so that the line beneath does not show
    // inside the marker.
    const MermaidPaint hollow = MermaidRole::background;
    const double atLeastOne = std::max(1.0, edge.width);

    switch (marker) {
        case Marker::none: break;
        case Marker::arrow:
            add(MermaidPolygon{{tip, at(1, 0.42), at(1, -0.42)}}, edge.paint, outline(std::min(1.0, edge.width)));
            break;
        case Marker::openArrow: stroke({at(1, 0.45), tip, at(1, -0.45)}, outline(atLeastOne)); break;
        case Marker::circle: ring(0.4, 0.4, edge.paint, std::min(1.0, edge.width)); break;
        case Marker::cross:
            stroke({at(0.27, 0.48), at(1.23, -0.48)}, outline(std::max(1.5, edge.width)));
            stroke({at(0.27, -0.48), at(1.23, 0.48)}, outline(std::max(1.5, edge.width)));
            break;
        case Marker::triangle: add(MermaidPolygon{{tip, at(1.3, 0.7), at(1.3, -0.7)}}, hollow, outline(atLeastOne)); break;
        case Marker::diamond:
        case Marker::hollowDiamond:
            add(MermaidPolygon{{tip, at(1, 0.55), at(2, 0), at(1, -0.55)}}, marker == Marker::diamond ? edge.paint : hollow,
                outline(atLeastOne));
            break;
        case Marker::lollipop: ring(0.4, 0.4, hollow, atLeastOne); break;
        case Marker::one:
            bar(0.6);
            bar(1.1);
            break;
        case Marker::zeroOrOne:
            bar(0.6);
            // The ring reaches from 1.10 to 1.94 sizes behind the tip and so clears the bar at
            // 0.6. The one further below starts at 1.60, behind the foot, which ends at 1.2.
            ring(1.52, 0.42, hollow, edge.width);
            break;
        case Marker::oneOrMore:
            foot();
            bar(1.6);
            break;
        case Marker::zeroOrMore:
            foot();
            ring(2.02, 0.42, hollow, edge.width);
            break;
    }
}

void Drawing::title(const std::optional<QString>& title, const Fonts& fonts) {
    if (!title) return;
    const Block block = fonts.block(parseLabel(*title), std::round(1.2 * fonts.size), {}, true);
    // Taken before the title is added, so it is centred over the drawing alone. Its place may well
    // be above zero; `framed` brings it back.
    const QRectF all = bounds();
    text(block, all.center().x(), all.top() - block.height - 0.8 * fonts.size, MermaidAlign::middle, MermaidRole::text);
}

QRectF Drawing::bounds() const {
    Extent extent;
    for (const MermaidShape& shape : shapes) {
        if (const auto own = boundsOf(shape)) extent.add(*own);
    }
    return extent.rect();
}

std::optional<QRectF> boundsOf(const MermaidShape& shape) {
    Extent own;
    std::visit(Measuring{own}, shape.geometry);
    // Half of an outline lies outside its geometry: a width of 4 adds 2 on each side.
    const double around = shape.stroke.isNone() ? 0 : shape.strokeWidth / 2;
    return own.isEmpty() ? std::nullopt : std::optional(own.rect().adjusted(-around, -around, around, around));
}

MermaidDiagram Drawing::framed() && {
    if (shapes.empty()) return {};
    const QRectF all = bounds();
    const Moving move{QPointF(margin, margin) - all.topLeft()};
    for (MermaidShape& shape : shapes) std::visit(move, shape.geometry);
    // Bounds from (-20, 5) with a size of 100.4 by 50 are moved by (28, 3) and give a diagram of
    // 117 by 66. The shapes are handed over and the groups have not moved along, so nothing can be
    // added to this drawing afterwards.
    return {std::ceil(all.width() + 2 * margin), std::ceil(all.height() + 2 * margin), std::move(shapes)};
}

std::optional<MermaidPaint> textPaintOn(const MermaidPaint& fill) {
    const auto color = fill.fixedColor();
    // The lowest byte is the opacity. Below 0x99 too much of what lies beneath shows through for
    // the fill to decide about the text.
    if (!color || (*color & 0xff) < 0x99) return {};
    constexpr double light = 145;                  // pure green is
    return MermaidPaint::rgb(brightness(*color) > light ? 0x1f2328 : 0xf5f7fa);
}

}  // namespace qorv::Mermaid
