// A diagram as one SVG element, to stand in an HTML page.

#include "mermaid/MermaidDiagram.h"

#include "platform/text/numbers.h"

#include <cmath>

namespace qorv {

namespace {

// Two decimals are enough for a drawing and keep the text short: 12.3456 becomes 12.35.
QString number(double value) { return trimmed(std::round(value * 100) / 100, 2); }

// The value is written as it stands, without escaping. That suits the numbers, colors and fixed
// words passed in this code; a caller with foreign text must escape it first.
QString attribute(const char* name, const QString& value) { return QString(" %1=\"").arg(QLatin1String(name)) + value + u'"'; }
QString attribute(const char* name, double value) { return attribute(name, number(value)); }

// The color lies in the upper 24 bits, the alpha in the lowest 8. 0x0000ff80 gives "#0000ff",
// where the padding restores the leading zeros, and an opacity of 128 / 255, about 0.5. An opaque
// color needs no second attribute.
QString colorAttributes(const char* name, quint32 rgba) {
    const QString color = attribute(name, "#" + QString::number(rgba >> 8, 16).rightJustified(6, u'0'));
    const quint32 alpha = rgba & 0xff;
    return alpha == 0xff ? color : color + attribute((std::string(name) + "-opacity").c_str(), alpha / 255.0);
}

QString colorAttributes(const char* name, const MermaidPaint& paint, const MermaidTheme& theme) {
    const auto color = paint.color(theme);
    // "none" has to be written out, since SVG fills a shape in black when it has no fill
    // attribute.
    return color ? colorAttributes(name, *color) : attribute(name, "none");
}

QString paintAttributes(const MermaidShape& shape, const MermaidTheme& theme) {
    const QString fill = colorAttributes("fill", shape.fill, theme);
    // Without a visible line, its width and dashes are left out as well.
    if (shape.strokeWidth <= 0 || shape.stroke.isNone()) return fill + attribute("stroke", "none");
    QStringList dash;
    for (double length : shape.dash) dash.append(number(length));
    return fill + colorAttributes("stroke", shape.stroke, theme) + attribute("stroke-width", shape.strokeWidth) +
           (dash.isEmpty() ? QString() : attribute("stroke-dasharray", dash.join(u' ')));
}

QString escaped(const QString& text) {
    QString result;
    for (QChar c : text) {
        // Control characters are dropped, line breaks and tabs included, since most of them are
        // not allowed in XML even when escaped. Lines must therefore be split before they come
        // here.
        if (c >= u' ') result += c;
    }
    return result.toHtmlEscaped();
}

// Capital letters mean absolute coordinates, so each step can be written without knowing the one
// before.
QString pathData(const MermaidPath& path) {
    const auto point = [](QPointF p) { return number(p.x()) + u' ' + number(p.y()); };
    QString data;
    for (const MermaidStep& step : path.steps) {
        switch (step.kind) {
            case MermaidStep::move: data += u'M' + point(step.to); break;
            case MermaidStep::line: data += u'L' + point(step.to); break;
            case MermaidStep::curve:
                // SVG wants both control points ahead of the end point: first the one at the start
                // of the curve, then the one at its end.
                data += u'C' + point(step.leaving) + u' ' + point(step.arriving) + u' ' + point(step.to);
                break;
            case MermaidStep::close: data += u'Z'; break;
        }
    }
    return data;
}

// Browsers fold blanks away at both ends of a text, but in a line of several styles they stand between the words. The reader's
// font may be wider than ours: each line takes its room all the same, or it would leave its box or meet the next run. The printer
// obeys that only where it stands with the line itself.
QString element(const MermaidText& text, const MermaidShape& shape, const MermaidTheme& theme) {
    // Text is drawn by its fill alone here, so without one there is nothing to write.
    if (shape.fill.isNone()) return {};
    // Indexed by the value of `align`, so the order must match that enum, and a new alignment
    // needs an entry here.
    constexpr const char* anchors[] = {"start", "middle", "end"};
    QString result = "<text" + attribute("font-size", text.size) + attribute("text-anchor", anchors[int(text.align)]) +
                     attribute("dominant-baseline", "central") + colorAttributes("fill", shape.fill, theme);
    if (text.bold) result += attribute("font-weight", "bold");
    if (text.italic) result += attribute("font-style", "italic");
    if (text.underline) result += attribute("text-decoration", "underline");
    result += attribute("style", "white-space:pre") + u'>';
    for (qsizetype i = 0; i < text.lines.size(); i++) {
        // Each line is placed on its own, by its middle. With y = 10 and a line height of 20, the
        // first two lines are centered at 20 and 40.
        result += "<tspan" + attribute("x", text.x) + attribute("y", text.y + (double(i) + 0.5) * text.lineHeight) +
                  attribute("dominant-baseline", "central");
        // There may be fewer widths than lines. A line without a width, or with 0, keeps its
        // natural length.
        const double width = size_t(i) < text.widths.size() ? text.widths[size_t(i)] : 0;
        if (width > 0) result += attribute("textLength", width) + attribute("lengthAdjust", "spacingAndGlyphs");
        result += u'>' + escaped(text.lines[i]) + "</tspan>";
    }
    return result + "</text>";
}

QString element(const MermaidBox& box, const MermaidShape& shape, const MermaidTheme& theme) {
    const double radius = box.shownRadius();
    // A negative width or height is an error in SVG, so both stop at 0. `rx` is enough for round
    // corners, because `ry` follows it when left out.
    return "<rect" + attribute("x", box.rect.x()) + attribute("y", box.rect.y()) +
           attribute("width", std::max(0.0, box.rect.width())) + attribute("height", std::max(0.0, box.rect.height())) +
           (radius > 0 ? attribute("rx", radius) : QString()) + paintAttributes(shape, theme) + "/>";
}

QString element(const MermaidEllipse& ellipse, const MermaidShape& shape, const MermaidTheme& theme) {
    return "<ellipse" + attribute("cx", ellipse.center.x()) + attribute("cy", ellipse.center.y()) + attribute("rx", ellipse.rx) +
           attribute("ry", ellipse.ry) + paintAttributes(shape, theme) + "/>";
}

QString element(const MermaidPolygon& polygon, const MermaidShape& shape, const MermaidTheme& theme) {
    QStringList points;
    // The first point is not repeated at the end: a polygon closes itself.
    for (QPointF p : polygon.points) points.append(number(p.x()) + u',' + number(p.y()));
    return "<polygon" + attribute("points", points.join(u' ')) + paintAttributes(shape, theme) + "/>";
}

QString element(const MermaidPath& path, const MermaidShape& shape, const MermaidTheme& theme) {
    return "<path" + attribute("d", pathData(path)) + paintAttributes(shape, theme) + "/>";
}

}  // namespace

QString MermaidDiagram::svg(const MermaidTheme& theme) const {
    // The view box equals the size, so one unit of the diagram is one pixel until the page scales
    // the element. The font names stand in single quotes because double ones would end the
    // attribute.
    QString result = "<svg" + attribute("xmlns", "http://www.w3.org/2000/svg") + attribute("width", width) +
                     attribute("height", height) + attribute("viewBox", "0 0 " + number(width) + u' ' + number(height)) +
                     attribute("font-family", "system-ui, -apple-system, 'Segoe UI', Roboto, sans-serif") + u'>';
    for (const MermaidShape& shape : shapes) {
        // The type of the geometry picks the overload of `element`, so a new kind of shape does
        // not compile until it has one. Shapes are written in their given order, and later ones
        // cover earlier ones.
        result += std::visit([&](const auto& geometry) { return element(geometry, shape, theme); }, shape.geometry);
    }
    return result + "</svg>";
}

}  // namespace qorv
